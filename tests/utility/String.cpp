#include "utility/String.h"

#include <doctest/doctest.h>

using namespace utility::string;

TEST_CASE("UTF-8 and wide text")
{
    struct Case {
        std::string utf8;
        std::wstring wide;
    };
    const Case same[] = {{"", L""},
                         {"a\xC3\xA9\xE4\xB8\xAD\xF0\x9F\x8E\xAC", L"a\u00E9\u4E2D\U0001F3AC"},
                         {std::string("a\0b", 3), std::wstring(L"a\0b", 3)}};
    for (const auto& [utf8, wide] : same) {
        CHECK(s2ws(utf8) == wide);
        CHECK(ws2s(wide) == utf8);
    }
    const Case malformed[] = {
        {"\xC3\x28", L"\uFFFD("},
        {"\xE4\xB8", L"\uFFFD"},
        {"\xC0\xAF", L"\uFFFD\uFFFD"},
        {"\xED\xA0\x80", L"\uFFFD\uFFFD\uFFFD"},
        {"\xF0\x9F\x8Ex", L"\uFFFDx"},
        {"\xF4\x90\x80\x80", L"\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"\xFF\x80"
         "a",
         L"\uFFFD\uFFFDa"},
    };
    for (const auto& [utf8, wide] : malformed)
        CHECK(s2ws(utf8) == wide);
    CHECK(ws2s(std::wstring{static_cast<wchar_t>(0xD800), static_cast<wchar_t>(0x110000)}) == "\uFFFD\uFFFD");
}

TEST_CASE("Trimming")
{
    struct Case {
        std::wstring copied;
        std::wstring text;
    };
    const Case cases[] = {
        {L"\t a b\r\n", L"a b"},
        {L" \t ", L""},
        {L"\u00A0code\u00A0", L"code"},
        {L"\u200Ecode\u200E", L"code"},
        {L"\uFEFFcode\u200B", L"code"},
        {L"\u2066code\u2069", L"code"},
        {L"\u200Fمی\u200Cخواهم\u200F", L"می\u200Cخواهم"}, // within a word it tells how letters join
        {L"👩\u200D🚀 ", L"👩\u200D🚀"},
        {L"❤\uFE0F", L"❤\uFE0F"},
    };
    for (const Case& test : cases)
        CHECK(trim(test.copied) == test.text);
}

TEST_CASE("Command line")
{
    using Switches = std::map<std::wstring, std::wstring>;
    struct Case {
        std::wstring line;
        Switches switches;
    };
    const Case cases[] = {
        {L"", {}},
        {L"app --mode=fsopen --type", {{L"app", L""}, {L"mode", L"fsopen"}, {L"type", L""}}},
        {LR"(--file=D:\My Videos\a.mp4)", {{L"file", LR"(D:\My)"}}},
        {LR"(--file="/home/My Videos/a--b|c.mp4" --x=1)",
         {{L"file", LR"("/home/My Videos/a--b|c.mp4")"}, {L"x", L"1"}}},
        {LR"(--file="/a "b"--c.mp4")", {{L"file", LR"("/a "b"--c.mp4")"}}},
        {LR"(--file="open --x=1)", {{L"file", LR"("open)"}, {L"x", L"1"}}},
        {L"--a=1 --a=2", {{L"a", L"2"}}},
        {L"app ---a=1", {{L"app", L""}, {L"-a", L"1"}}},
        {L"app -- --b", {{L"app", L""}, {L" ", L""}, {L"b", L""}}},
        {L"--url=x?y=z", {{L"url", L"x?y=z"}}},
    };
    for (const auto& [line, switches] : cases) {
        CAPTURE(ws2s(line));
        CHECK(parse_cmdline(line) == switches);
    }
}

TEST_CASE("No part of a file's name is taken for a switch")
{
    for (const char* name : {R"(12" and 7" singles -- live.mkv)", "a b--type=renderer|c=d.mp4", R"("whole")"}) {
        const std::string file = std::string("--file=") + name;
        const char* arguments[] = {"/opt/my app--x/Vemo", "--mode=fsopen", file.c_str(), "--type"};
        CHECK(parse_cmdline(4, arguments) ==
              std::map<std::wstring, std::wstring>{{L"mode", L"fsopen"}, {L"file", s2ws(name)}, {L"type", L""}});
    }
    CHECK(unquote(L"\"") == L"\"");
}

TEST_CASE("Parameters of an address")
{
    const std::map<std::string, std::string> expected = {{"a", "3"}, {"b", ""}, {"c", ""}};
    CHECK(parse_url_params("a=1&b=&c&a=3") == expected);
    CHECK(parse_url_params("https://h/p?a=1&b=&&c&a=3") == expected);
    CHECK(parse_url_params("x=a%20b#f").at("x") == "a%20b#f");
}

TEST_CASE("Replacing runs from the end and always ends")
{
    auto replaced = [](std::string text, const std::string& search, const std::string& replacement) {
        replace_all(text, search, replacement);
        return text;
    };
    CHECK(replaced("aaa", "aa", "a") == "a");
    CHECK(replaced("a-b-c", "-", "--") == "a--b--c");
    CHECK(replaced("abab", "ab", "") == "");
    CHECK(replaced("abc", "", "x") == "abc");
}
