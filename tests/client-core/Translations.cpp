/*
 * Holds the language files against the text ids that sources and layouts name, then tries number
 * grouping and plural forms on the real texts. The ids and the language files are both read from
 * the source tree. The later tests load one language after another into the one shared LangStrings
 * instance, so each row loads its own before it asks for a text.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>

#include "ZQClient/core/Language.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "uikit/core/LangStrings.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace fs = std::filesystem;

namespace {

// The resources beside a built program are a link into the source tree.
fs::path SourceTree()
{
    // Following the link first makes the parent the root of the source tree; without that it would
    // be the directory of the built program.
    return fs::canonical(fs::path(utility::fs::FileSystem::GetCurrentProcessDirectory()) / "resources").parent_path();
}

// Every text id that stands whole in code or layouts, with a file that uses it.
std::map<std::string, std::string> FindUsedIds()
{
    std::map<std::string, std::string> ids;
    for (const char* room : {"ZQClient", "SimplePlayer", "report", "resources/themes"}) {
        for (const auto& entry : fs::recursive_directory_iterator(SourceTree() / room)) {
            if (!std::set<fs::path>{".cpp", ".h", ".xml"}.contains(entry.path().extension()))
                continue;
            std::ifstream file(entry.path());
            const std::string text{std::istreambuf_iterator<char>(file), {}};
            for (const char* start : {"STRID_", "STRING_"}) {
                for (std::size_t at = text.find(start); at != std::string::npos; at = text.find(start, at + 1)) {
                    const std::size_t end = text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_", at);
                    // Only an id right after a quote or a bracket counts. One that ends in an
                    // underscore is the beginning of a name that is put together elsewhere, so no
                    // language file could hold it as it stands.
                    if ((text[at - 1] == '"' || text[at - 1] == '[') && text[end - 1] != '_')
                        ids[text.substr(at, end - at)] = entry.path().filename();
                }
            }
        }
    }
    return ids;
}

void LoadTexts(const std::string& code)
{
    const fs::path file = SourceTree() / "resources/lang" / code / "gdstrings.ini";
    REQUIRE(ui::LangStrings::Instance()->LoadFromFile(utility::string::s2ws(file.string())));
}

} // namespace

TEST_CASE("Every text that code or layouts name exists once in each of the eleven languages")
{
    const std::map<std::string, std::string> used = FindUsedIds();
    // If the scan found nothing, the loop below would check nothing and still pass.
    REQUIRE(used.size() > 200);
    int languages = 0;
    for (const auto& folder : fs::directory_iterator(SourceTree() / "resources/lang")) {
        ++languages;
        // A multiset, so that an id given twice counts 2 and fails, just as a lacking one does
        // with 0.
        std::multiset<std::string> given;
        std::ifstream file(folder.path() / "gdstrings.ini");
        for (std::string line; std::getline(file, line);) {
            if (std::ranges::count(line, '=') == 1) // the loader drops any other line
                given.insert(line.substr(0, line.find(" =")));
        }
        for (const auto& use : used)
            CHECK_MESSAGE(given.count(use.first) == 1, use.first, " of ", use.second, " in ", folder.path());
    }
    CHECK(languages == 11);
}

TEST_CASE("Counts are grouped as each language groups them")
{
    // A count may arrive with commas and is then grouped anew: Spanish makes "12.628" of "12,628".
    // What has a letter in it, such as "1.2K", stays as it is.
    const struct {
        const char* code;
        const wchar_t* count;
        const wchar_t* text;
    } cases[] = {
        {"en", L"117278", L"117,278"},
        {"en", L"-123", L"-123"},
        {"en", L"1.2K", L"1.2K"},
        {"es", L"12,628", L"12.628"},
        {"fr", L"1234567", L"1\u00A0234\u00A0567"},
    };
    for (const auto& row : cases) {
        LoadTexts(row.code);
        CHECK(GroupDigits(row.count) == row.text);
    }
}

TEST_CASE("Days are counted as each language counts them")
{
    // Russian goes by the last digits: 21 takes the form for one, 4 that for a few, 12 and 30 that
    // for many. Arabic writes 1 and 2 as words without a number and has further forms for 7, 30
    // and 100.
    const struct {
        const char* code;
        std::uint64_t days;
        const char* text;
    } cases[] = {
        {"en", 1, "1 day"},    {"en", 3, "3 days"},   {"ru", 21, "21 день"},  {"ru", 4, "4 дня"},
        {"ru", 12, "12 дней"}, {"ru", 30, "30 дней"}, {"ar", 1, "يوم واحد"},  {"ar", 2, "يومين"},
        {"ar", 7, "7 أيام"},   {"ar", 30, "30 يومًا"}, {"ar", 100, "100 يوم"}, {"zh_CN", 3, "3天"},
        {"fr", 2, "2 jours"},
    };
    for (const auto& row : cases) {
        CAPTURE(row.text);
        LoadTexts(row.code);
        // One text holds the forms of its language together; CountText picks one by language code
        // and number.
        const std::wstring forms = ui::LangStrings::Instance()->GetText(L"STRID_DAYS");
        CHECK(utility::string::ws2s(lang::CountText(forms, utility::string::s2ws(row.code), row.days)) == row.text);
    }
}
