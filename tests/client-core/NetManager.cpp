/*
 * Checks what a request leaves in the log when extra logging is on, and the text of the address
 * suffixes. No server is needed, as the request is meant to fail while connecting.
 */
#include "ZQClient/net/NetManager.h"

#include "tests/support/LoggedLines.h"

#include <doctest/doctest.h>

#include "ZQClient/data/env/EnvManager.h"

TEST_CASE("With extra logging every request is told as a whole, but for its secrets")
{
    LoggedLines log;
    std::string failure;
    CZQClientEnvManager::GetInstance().extra_log = true;
    CNetManager::GetInstance().Get("http://127.0.0.1:1/a?token=ghijkl", {{"token", "abcdef"}, {"lang", "en"}}, failure);
    // The manager is shared, so the switch is turned off again for later tests.
    CZQClientEnvManager::GetInstance().extra_log = false;
    CHECK(failure.starts_with("connect: "));
    const std::string line = log.Take();
    CHECK(line.find("http://127.0.0.1:1/a") != std::string::npos);
    CHECK(line.find("lang: en") != std::string::npos);
    CHECK(line.find(failure) != std::string::npos);
    // The token is hidden in both places: in the list of pairs and in the query of the address.
    CHECK(line.find("abcdef") == std::string::npos);
    CHECK(line.find("ghijkl") == std::string::npos);
}

TEST_CASE("Suffixes of the image service")
{
    CHECK(BuildImageThumbnailSuffix(".png", 450, 254) ==
          "?imageMogr2/thumbnail/450x254/format/png/ignore-error/1/quality/90!");
    // Without an extension the format is jpeg; a leading dot, as in .png, is dropped.
    CHECK(BuildImageThumbnailSuffix("", 1, 2) == "?imageMogr2/thumbnail/1x2/format/jpeg/ignore-error/1/quality/90!");
    CHECK(BuildSquareCropImageSuffix("jpg") ==
          "?imageMogr2/thumbnail/!112x112r/gravity/Center/crop/112x112/format/jpg/ignore-error/1/quality/90!");
    // An existing %20 is not escaped again, and the plus stays.
    CHECK(EscapeUrlSpaces("a b%20c+ ") == "a%20b%20c+%20");
}
