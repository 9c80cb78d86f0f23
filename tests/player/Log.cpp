/*
 * Feeds an engine log and reads back its file, to see that repeated messages shrink to a count and
 * that addresses lose their query. Each log lives in a block of its own, so it is destroyed, and
 * its file complete, before the reading starts.
 */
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
        // All 5000 messages fall into the minute from 60000 and differ only in their number, so
        // they count as the same one. Twenty are written out and 5000 - 20 = 4980 are summed up.
        for (int i = 0; i < 5000; ++i) {
            log.Write("alsa error: no sound for block " + std::to_string(i), 60000 + i);
            if (i == 4000)
                log.Write("main error: the stream is lost", 60000 + i);
        }
        // 120000 begins the next minute, in which the message is written in full again.
        log.Write("alsa error: no sound for block 5000", 120000);
    }
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    // Written out in full, the messages would take more than 150,000 characters.
    CHECK(text.str().size() < 3000);
    CHECK(text.str().find("the stream is lost") != std::string::npos);
    CHECK(text.str().find("4980 more in this minute: alsa error: no sound for block") != std::string::npos);
    CHECK(text.str().find("block 5000") != std::string::npos);
}

TEST_CASE("the engine's log has no address with what lets one watch")
{
    const std::string file = std::string(std::getenv("HOME")) + "/addresses.log";
    {
        player::EngineLog log(nullptr, file);
        // The query must go in three surroundings: at the end of a line, before a closing quote
        // and before a space. The text after it has to stay, as the last two checks show.
        log.Write("main debug: creating access: https://films/1.mkv?t=secret", 0);
        log.Write("main debug: `https://films/1.mkv?t=secret' gives access `https'", 0);
        log.Write("http debug: outgoing request:\nGET /1.mkv?t=secret HTTP/1.1\nHost: films", 0);
    }
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    CHECK(text.str().find("secret") == std::string::npos);
    CHECK(text.str().find("1.mkv' gives access") != std::string::npos);
    CHECK(text.str().find("1.mkv HTTP/1.1\nHost: films") != std::string::npos);
}
