#include "ZQClient/net/NetManager.h"

#include <glog/logging.h>
#undef CHECK // the tests' own is meant

#include <doctest/doctest.h>

#include <vector>

#include "ZQClient/data/env/EnvManager.h"

namespace {

struct LogLines : google::LogSink {
    LogLines() { google::AddLogSink(this); }
    ~LogLines() override { google::RemoveLogSink(this); }
    void send(google::LogSeverity, const char*, const char*, int, const google::LogMessageTime&, const char* text,
              std::size_t size) override
    {
        lines.emplace_back(text, size);
    }
    std::vector<std::string> lines;
};

} // namespace

TEST_CASE("An error that repeats itself is logged once; with extra logging every request is, without its secrets")
{
    auto& manager = CNetManager::GetInstance();
    LogLines log;
    for (const char* errors : {"down", "down", "", "slow", "down"})
        manager.ExportErrorLog("curl", errors);
    REQUIRE(log.lines.size() == 3);
    CHECK(log.lines[1] == "CNetManager::ExportErrorLog http errors: slow");

    CZQClientEnvManager::GetInstance().extra_log = true;
    manager.ExportErrorLog("curl -H 'token: abcdef' https://host/a?token=ghijkl", "");
    CZQClientEnvManager::GetInstance().extra_log = false;
    REQUIRE(log.lines.size() == 4);
    CHECK(log.lines[3].find("https://host/a") != std::string::npos);
    CHECK(log.lines[3].find("abcdef") == std::string::npos);
    CHECK(log.lines[3].find("ghijkl") == std::string::npos);
}

TEST_CASE("Suffixes of the image service")
{
    CHECK(BuildImageThumbnailSuffix(".png", 450, 254) ==
          "?imageMogr2/thumbnail/450x254/format/png/ignore-error/1/quality/90!");
    CHECK(BuildImageThumbnailSuffix("", 1, 2) == "?imageMogr2/thumbnail/1x2/format/jpeg/ignore-error/1/quality/90!");
    CHECK(BuildSquareCropImageSuffix("jpg") ==
          "?imageMogr2/thumbnail/!112x112r/gravity/Center/crop/112x112/format/jpg/ignore-error/1/quality/90!");
    CHECK(EscapeUrlSpaces("a b%20c+ ") == "a%20b%20c+%20");
}
