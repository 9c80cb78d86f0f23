/*
 * Checks how a language code is picked: ChooseLanguageCode weighs the viewer's choice against the
 * desktop's language number, which GetDesktopLanguage takes from the locale variables. The tests
 * change those variables for the whole process and do not put them back.
 */
#include "ZQClient/core/Language.h"

#include <doctest/doctest.h>

#include <cstdlib>

#include "utility/String.h"

using namespace lang;

TEST_CASE("The desktop's language decides when the viewer has not")
{
    // A choice outranks the desktop. One that is not offered, such as de, gives en and does not
    // fall back to the desktop's 0x0804, which alone would give zh_CN.
    const struct {
        const char* chosen;
        std::uint16_t desktop;
        const char* code;
    } cases[] = {
        {"", 0x0804, "zh_CN"}, {"", 0x0C04, "en"},   {"", 0x1000, "en"},   {"", 0x0401, "ar"},
        {"", 0, "en"},         {"fr", 0x0804, "fr"}, {"de", 0x0804, "en"},
    };
    for (const auto& row : cases) {
        CAPTURE(row.code);
        CHECK(utility::string::ws2s(ChooseLanguageCode(row.chosen, row.desktop)) == row.code);
    }
    CHECK(FindLanguage(L"EN").langid == 0);
    CHECK(FindLanguage(L"ms").name == L"Bahasa Melayu");
}

TEST_CASE("Locales of the desktop")
{
    const struct {
        const char* locale;
        const char* code;
    } cases[] = {
        {"zh_CN.UTF-8", "zh_CN"},
        {"zh_SG.UTF-8", "zh_CN"},
        {"zh_TW.UTF-8", "en"},
        {"en_GB.UTF-8", "en"},
        {"ms_MY.UTF-8", "ms"},
        {"id_ID.UTF-8", "in_ID"},
        {"th_TH.UTF-8", "th"},
        {"vi_VN", "vi"},
        {"fr_CA.UTF-8", "fr"},
        {"pt_BR.UTF-8", "pt"},
        {"es_UY.UTF-8@euro", "es"},
        {"ru_RU.UTF-8", "ru"},
        {"ar_EG.UTF-8", "ar"},
        {"de_DE.UTF-8", "en"},
        {"C", "en"},
    };
    // By the rules of gettext both variables outrank LC_MESSAGES, so a value left by the
    // surroundings could hide the locale of each row.
    unsetenv("LC_ALL");
    unsetenv("LANGUAGE");
    for (const auto& row : cases) {
        CAPTURE(row.locale);
        setenv("LC_MESSAGES", row.locale, 1);
        CHECK(utility::string::ws2s(ChooseLanguageCode("", GetDesktopLanguage())) == row.code);
    }
    setenv("LC_MESSAGES", "de_DE.UTF-8", 1);
    setenv("LANGUAGE", "de:th", 1); // the second choice is one of ours
    CHECK(ChooseLanguageCode("", GetDesktopLanguage()) == L"th");
}

TEST_CASE("Eleven languages to choose from")
{
    // One joined string fixes the order of the list as well as its content.
    std::string codes;
    for (const Language& language : GetLanguagesToChoose())
        codes += utility::string::ws2s(language.code) + " ";
    CHECK(codes == "zh_CN en ms in_ID th vi fr pt es ru ar ");
}
