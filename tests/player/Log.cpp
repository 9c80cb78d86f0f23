#include <doctest/doctest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "player/EngineLog.h"

TEST_CASE("an engine that says the same again and again does not hide what else it says")
{
    const std::string file = std::string(std::getenv("HOME")) + "/engine.log";
    {
        player::EngineLog log(nullptr, file);
        for (int i = 0; i < 5000; ++i) {
            log.Write("alsa error: no sound for block " + std::to_string(i), 60000 + i);
            if (i == 4000)
                log.Write("main error: the stream is lost", 60000 + i);
        }
        log.Write("alsa error: no sound for block 5000", 120000);
    }
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    CHECK(text.str().size() < 3000);
    CHECK(text.str().find("the stream is lost") != std::string::npos);
    CHECK(text.str().find("4980 more in this minute: alsa error: no sound for block") != std::string::npos);
    CHECK(text.str().find("block 5000") != std::string::npos);
}
