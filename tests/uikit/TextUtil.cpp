/*
 * Checks helpers for paths, formats, splitting, trimming and encodings, and the language files
 * that LangStrings reads. Load writes a small file into the temporary folder, loads it into the
 * shared LangStrings instance and returns the text of KEY, so that a case is one file content and
 * one expected text. Much of the input is malformed and must still give a defined result.
 */
#include "uikit/core/TextUtil.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>

#include "uikit/core/LangStrings.h"

using namespace ui;

TEST_CASE("Paths from data files lose their back-slashes and empty steps")
{
    const struct {
        const wchar_t* written;
        const wchar_t* normal;
    } cases[] = {
        {L"ctx\\Card.xml", L"ctx/Card.xml"},
        {L"a//b", L"a/b"},
        {L"a\\\\/b", L"a/b"},
        {L"/tmp/a b", L"/tmp/a b"},
    };
    for (const auto& [written, normal] : cases)
        CHECK(TextUtil::NormalizeFilePath(written) == normal);
}

TEST_CASE("Formats of language files take what they are given")
{
    CHECK(TextUtil::Printf(L"%d of %s, %.1f%%", 3, L"电影", 12.34) == L"3 of 电影, 12.3%");
    CHECK(TextUtil::Printf(L"%02d:%02d", 4, 5) == L"04:05");
    // The argument decides how it is written, not the letter in the format, so a mismatch prints
    // the value.
    CHECK(TextUtil::Printf(L"%s", 7) == L"7"); // a wrong translation
    CHECK(TextUtil::Printf(L"%d", L"seven") == L"seven");
    // %n writes nothing and takes no argument: the a goes to the first %s, and the second stays
    // empty.
    CHECK(TextUtil::Printf(L"%n%s|%s|", L"a") == L"a||"); // too few arguments
    CHECK(TextUtil::Printf(L"%999999999d", 1).size() < 100);
    CHECK(TextUtil::Printf(L"%s", std::wstring(5000, L'x')).size() == 5000);
    CHECK(TextUtil::Printf(L"100%") == L"100");
}

TEST_CASE("Splitting, replacing and trimming")
{
    CHECK(TextUtil::Split(L"=a==b=", L"=") == std::vector<std::wstring>{L"a", L"b"});
    CHECK(TextUtil::Split(L"", L"=").empty());

    std::wstring text = L"aaa";
    CHECK(TextUtil::ReplaceAll(L"aa", L"b", text) == 1);
    CHECK(text == L"ba");

    text = L"\t \x1F x \r\n";
    TextUtil::TrimLeft(text);
    TextUtil::TrimRight(text);
    CHECK(text == L"\x1F x");
}

TEST_CASE("Bytes that are no text become replacement characters")
{
    const std::wstring wide = L"é中𝄞";
    CHECK(TextUtil::MBCSToUnicode(TextUtil::UnicodeToMBCS(wide)) == wide);
    CHECK(TextUtil::MBCSToUnicode("a\xFF") == L"a\xFFFD");
    CHECK(TextUtil::UnicodeToMBCS(L"\xD800") == "\xEF\xBF\xBD");
}

namespace {

std::wstring Load(const std::string& content)
{
    const std::string path = std::filesystem::temp_directory_path() / "strings-test.ini";
    // The temporary stream closes at the end of this statement, so the content is in the file
    // before it is loaded.
    std::ofstream(path, std::ios::binary) << content;
    const std::wstring wide = TextUtil::MBCSToUnicode(path);
    CHECK(LangStrings::Instance()->LoadFromFile(wide));
    std::filesystem::remove(path);
    return LangStrings::Instance()->GetText(L"KEY");
}

} // namespace

TEST_CASE("Language files")
{
    // Empty parts around the equals signs are dropped, but a second filled one, as in "KEY=a=b",
    // voids the value. Spaces at the ends are trimmed, and \s writes one that stays.
    const struct {
        const char* line;
        const wchar_t* text;
    } cases[] = {
        {"KEY = All\r\n", L"All"},
        {"KEY==All=\n", L"All"},
        {"KEY=a=b\n", L""},
        {"KEY=\n", L""},
        {"KEY\n", L""},
        {";KEY=a\n", L""},
        {"KEY=a\nKEY=b", L"b"},
        {"KEY=\\sAll\\s\n", L" All "},
        {"KEY=\\s\n", L" "},
        {"KEY=\\0\n", L""},
        {"KEY=a\\nb\\r\n", L"a\nb\r"},
        {"KEY=ZimZim zimzim zimZim\n", L"VEMO VEMO zimZim"},
        {"KEY=ZimZimZim\n", L"ZimVEMO"},
        {"KEY=\xE5\x85\xA8\xE9\x83\xA8\n", L"全部"},
    };
    for (const auto& [line, text] : cases) {
        CAPTURE(line);
        CHECK(Load(line) == text);
    }
    // The line is cut at 4095 characters, and "KEY=" takes 4 of them: 4095 - 4 = 4091.
    CHECK(Load("KEY=" + std::string(5000, 'x') + "\nOTHER=1").size() == 4091);

    CHECK_FALSE(LangStrings::Instance()->LoadFromFile(L"/nowhere/gdstrings.ini"));
    CHECK(LangStrings::Instance()->GetText(L"OTHER").empty());
}
