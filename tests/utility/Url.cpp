/*
 * Pins the exact strings that utility::url builds and reads, and those that utility::log lets
 * through. The first half covers appended parameters, the text to be signed and zqspjump links;
 * the second covers the masking of secrets and the thinning out of repeated failures. FailureToSay
 * keeps state between calls, so its rows depend on their order.
 */
#include "utility/Url.h"

#include <doctest/doctest.h>

#include "utility/Log.h"

using namespace utility::url;

TEST_CASE("Parameters are appended in the order of their names")
{
    std::string url = "https://h/p";
    CHECK(UrlAppendParams(url, {{"b", "2 3"}, {"a", ""}}));
    // Values go in as they are: the space is not percent-encoded, and an empty value keeps its
    // equals sign.
    CHECK(url == "https://h/p?a=&b=2 3");
    url = "https://h/p";
    UrlAppendParams(url, {});
    // The question mark comes even when there is nothing to append.
    CHECK(url == "https://h/p?");
}

TEST_CASE("The text that a signature covers")
{
    const Params headers = {{"beta", "2"}, {"alpha", "1"}};
    const Params query = {{"b", "2"}, {"a", "1"}, {"c", ""}};
    // Headers and parameters are sorted by name, the address's own x=1 is left out, and an empty
    // value loses its equals sign, unlike in UrlAppendParams.
    CHECK(ExtractSignSource("https://host/a/b?x=1", "GET", headers, query) == "GET\nalpha:1\nbeta:2\n/a/b?a=1&b=2&c");
    CHECK(ExtractSignSource("https://host/a?x=1", "GET", {}, {}) == "GET\n/a");
    // Without a scheme, or without a path after the host, the result is empty, even though there
    // are headers and parameters to cover.
    for (const char* url : {"", "host/path", "https://host", "https://"})
        CHECK(ExtractSignSource(url, "GET", headers, query) == "");
}

TEST_CASE("Jump links")
{
    Params params = {{"kept", "1"}};
    CHECK(ParseZQSPJump("zqspjump://home", params) == "home");
    CHECK(ParseZQSPJump("zqspjump://x?a=1&&b&a=3", params) == "x");
    // What was in params stays, the later a wins over the earlier one, and neither the empty piece
    // nor the b without a value adds an entry.
    CHECK(params == Params{{"kept", "1"}, {"a", "3"}});
    CHECK(ParseZQSPJump("https://zqsp/?a=1", params) == "");
}

TEST_CASE("Secrets never reach the log")
{
    struct Case {
        const char* text;
        const char* masked;
    };
    // A value ends where its surroundings end it: at & or # in an address, at the closing quote in
    // a shell line, at the line break in a header, and past escaped quotes in JSON. A code such as
    // 00000 or A0802 stays readable, while VIP-2024-XY is masked.
    for (const auto& [text, masked] : {
             Case{"https://h/p?token=abc&a=1&sign=X%2F=#f", "https://h/p?token=***&a=1&sign=***#f"},
             {"--header 'token: eyJ.a b' \\\n--header 'lang: en' \\\n",
              "--header 'token: ***' \\\n--header 'lang: en' \\\n"},
             {"Cookie: a=b; c=d\r\nHost: h", "Cookie: ***\r\nHost: h"},
             {R"({"password":"a\"b'","user":"c"})", R"({"password":"***","user":"c"})"},
             {R"({"body":"{\"password\":\"ab\",\"x\":1}"})", R"({"body":"{\"password\":\"***\",\"x\":1}"})"},
             {R"({"code":"00000","data":{"jwtToken" : "x","newSign":"y"}})",
              R"({"code":"00000","data":{"jwtToken" : "***","newSign":"***"}})"},
             {R"({"code":"A0802"})", R"({"code":"A0802"})"},
             {R"({"code":"VIP-2024-XY","captcha":123456})", R"({"code":"***","captcha":***})"},
             {"/user/pc/qrcode/state?oauthKey=0a1b", "/user/pc/qrcode/state?oauthKey=***"},
             {"nothing to hide: keyboard, code", "nothing to hide: keyboard, code"},
         })
        CHECK(utility::log::Masked(text) == masked);
}

TEST_CASE("What fails again and again is said once a minute")
{
    using utility::log::FailureToSay;
    struct Case {
        const char* what;
        const char* reason;
        std::uint64_t now;
        const char* said;
    };
    // Reasons that differ only in a number count as the same failure, and each what is counted
    // apart. At 60'000 a minute has passed since 0, with the rows at 1'000 and 59'999 held back,
    // hence 2 more. The empty reason at 120'001 forgets the failure, so the next one is said at
    // once.
    for (const auto& [what, reason, now, said] : {
             Case{"a", "timed out after 10 ms", 0, "timed out after 10 ms"},
             {"a", "timed out after 11 ms", 1'000, ""},
             {"b", "timed out after 11 ms", 1'000, "timed out after 11 ms"},
             {"a", "refused", 2'000, "refused"},
             {"a", "timed out after 12 ms", 59'999, ""},
             {"a", "timed out after 13 ms", 60'000, "timed out after 13 ms (and 2 more like it)"},
             {"a", "timed out after 14 ms", 120'000, "timed out after 14 ms"},
             {"a", "", 120'001, ""}, // it works
             {"a", "timed out after 15 ms", 120'002, "timed out after 15 ms"},
         }) {
        CAPTURE(now);
        CHECK(FailureToSay(what, reason, now) == said);
    }
}
