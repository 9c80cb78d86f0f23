/*
 * Decides in which language the client runs and how its texts look and count there.
 * GetDesktopLanguage turns the desktop's locale names into a number, ChooseLanguageCode turns this
 * number or the viewer's own choice into a code, and PrepareInterface and CountText work from such
 * a code. The look-ups share one constant table in which several rows can have the same code or
 * number; they take the first match, so the order of the rows matters.
 */
#include "ZQClient/core/Language.h"

#include <glib.h>

#include <algorithm>
#include <iterator>
#include <string_view>

#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/Font.h"
#include "utility/String.h"

namespace lang {

namespace {

constexpr wchar_t kSimplifiedChinese[] = L"Noto Sans CJK SC";
constexpr wchar_t kThai[] = L"Noto Sans Thai";
constexpr wchar_t kOthers[] = L"Noto Sans";
constexpr bool kRightToLeft = true;

// The desktop's languages under their numbers. A region that has no row of its own gets that of its language;
// traditional Chinese has numbers too, or it would be taken for simplified.
constexpr struct {
    std::string_view locale;
    std::uint16_t langid;
} kLocales[] = {
    {"C", 0x0409},  {"POSIX", 0x0409}, {"en", 0x0409}, {"zh_TW", 0x0404}, {"zh_HK", 0x0C04}, {"zh_MO", 0x1404},
    {"zh", 0x0804}, {"ms_BN", 0x083E}, {"ms", 0x043E}, {"id", 0x0421},    {"th", 0x041E},    {"vi", 0x042A},
    {"fr", 0x040C}, {"pt_BR", 0x0416}, {"pt", 0x0816}, {"es", 0x0C0A},    {"ru", 0x0419},    {"ar", 0x0401},
};

// Gives the index of the form, from 0. Arabic has five: for 1, for 2, then by the last two digits
// for 3 to 10, for 11 to 99, and for the rest. So 103 gives 2, 111 gives 3, and 0, 100 and 102
// give 4. A language without a branch of its own gets 0 for a count of one and 1 otherwise, even
// if it has a single form; CountText limits the index to the forms there are.
std::size_t ChoosePluralForm(const std::wstring& code, std::uint64_t count)
{
    const std::uint64_t last = count % 10;
    const std::uint64_t last_two = count % 100;
    if (code == L"ar") {
        if (count == 1 || count == 2)
            return count - 1;
        return last_two >= 3 ? (last_two <= 10 ? 2 : 3) : 4;
    }
    if (code == L"ru") {
        // The tens digit singles out 10 to 19, which take the last form whatever their last digit:
        // 11 gives 2, but 21 gives 0 and 22 gives 1.
        if (last == 0 || last > 4 || last_two / 10 == 1)
            return 2;
        return last == 1 ? 0 : 1;
    }
    return count == 1 ? 0 : 1;
}

} // namespace

std::span<const Language> GetLanguageTable()
{
    // Never deleted, so the spans handed out stay valid until the process ends. Moving rows
    // changes results: the number 0x1000, for one, finds the English row because that stands
    // before the Arabic ones.
    static const std::vector<Language>& table = *new std::vector<Language>{
        // clang-format off
        {0x0804, L"简体中文", L"zh_CN", kSimplifiedChinese},
        {0x0409, L"English", L"en", kOthers},
        {0x0809, L"English", L"en", kOthers},
        {0x1000, L"English", L"en", kOthers},
        {0x003E, L"Bahasa Melayu", L"ms", kOthers},
        {0x083E, L"Brunei Darussalam", L"ms", kOthers},
        {0x043E, L"Malaysia", L"ms", kOthers},
        {0x0421, L"Bahasa indonesia", L"in_ID", kOthers},
        {0x041E, L"ภาษาไทย", L"th", kThai},
        {0x042A, L"Tiếng Việt", L"vi", kOthers},
        {0x040C, L"Français", L"fr", kOthers},
        {0x0C0C, L"Français", L"fr", kOthers},
        {0x080C, L"Français", L"fr", kOthers},
        {0x100C, L"Français", L"fr", kOthers},
        {0x140C, L"Français", L"fr", kOthers},
        {0x180C, L"Français", L"fr", kOthers},
        {0x0816, L"Português", L"pt", kOthers},
        {0x0416, L"Português", L"pt", kOthers},
        {0x0C0A, L"Español", L"es", kOthers},
        {0x040A, L"Español", L"es", kOthers},
        {0x080A, L"Español", L"es", kOthers},
        {0x2C0A, L"Español", L"es", kOthers},
        {0x240A, L"Español", L"es", kOthers},
        {0x340A, L"Español", L"es", kOthers},
        {0x280A, L"Español", L"es", kOthers},
        {0x200A, L"Español", L"es", kOthers},
        {0x540A, L"Español", L"es", kOthers},
        {0x0419, L"Русский язык", L"ru", kOthers},
        {0x0001, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1401, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x3C01, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x0C01, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x0801, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x2C01, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x3401, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x3001, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1001, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1801, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x2001, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x4001, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x0401, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x2801, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1C01, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x3801, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x1000, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        {0x2401, L"اللغة العربية", L"ar", kOthers, kRightToLeft},
        // clang-format on
    };
    return table;
}

Language FindLanguage(const std::wstring& code)
{
    const auto table = GetLanguageTable();
    const auto found = std::ranges::find(table, code, &Language::code);
    return found == table.end() ? Language() : *found;
}

std::vector<Language> GetLanguagesToChoose()
{
    std::vector<Language> languages;
    for (const Language& row : GetLanguageTable()) {
        // Keeps the first row of a code, and with it the name that the viewer reads: for ms that
        // is "Bahasa Melayu" of 0x003E, not the names of the two regions after it.
        if (std::ranges::find(languages, row.code, &Language::code) == languages.end())
            languages.push_back(row);
    }
    return languages;
}

std::uint16_t GetDesktopLanguage()
{
    // The first of the viewer's languages that we know; each comes with and without its region.
    for (const char* const* name = g_get_language_names(); *name; ++name) {
        // The names must match exactly. GLib puts "C" at the end of its list, so a German desktop
        // passes de_DE and de without a match and ends at 0x0409.
        const auto row =
            std::ranges::find(kLocales, std::string_view(*name), [](const auto& row) { return row.locale; });
        if (row != std::end(kLocales))
            return row->langid;
    }
    return 0;
}

std::wstring ChooseLanguageCode(const std::string& chosen, std::uint16_t desktop_language)
{
    const auto table = GetLanguageTable();
    // A choice that the table lacks leads to the default code, not to the desktop's language. The
    // numbers of traditional Chinese, such as 0x0404, have no row either and lead there too.
    const auto found = chosen.empty() ? std::ranges::find(table, desktop_language, &Language::langid)
                                      : std::ranges::find(table, utility::string::s2ws(chosen), &Language::code);
    return found == table.end() ? kDefaultLanguageCode : found->code;
}

void PrepareInterface(const std::wstring& code)
{
    // An unknown code gives an empty row: the toolkit then keeps its font, but its direction is
    // still set, to left to right.
    const Language language = FindLanguage(code);
    if (!language.font.empty())
        ui::UiResources::SetLanguageFontName(language.font);
    ui::UiResources::SetRightToLeft(language.right_to_left);
}

std::wstring CountText(const std::wstring& forms, const std::wstring& code, std::uint64_t count)
{
    const std::vector<std::wstring> all = ui::TextUtil::Split(forms, L"|");
    if (all.empty())
        return std::to_wstring(count);
    // With a single form, a count of 3 gives index 1, which is cut to 0. The check for an empty
    // list must come first, or size() - 1 would wrap round to a huge index.
    std::wstring text = all[std::min(ChoosePluralForm(code, count), all.size() - 1)];
    ui::TextUtil::ReplaceAll(L"{}", std::to_wstring(count), text);
    return text;
}

std::wstring NameEpisode(int number)
{
    const ui::LangStrings& texts = *ui::LangStrings::Instance();
    // One text goes before the number and one after it, so that a language can put its words on
    // either side.
    return texts.GetText(L"STRID_EPISODE") + std::to_wstring(number) + texts.GetText(L"STRID_EPISODE_BACK");
}

} // namespace lang
