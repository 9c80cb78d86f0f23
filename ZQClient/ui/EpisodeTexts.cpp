/*
 * Builds the short texts about an album: episode counts, score and subscribers. Most functions
 * return text with "[KEY]" markers left in, while GroupDigits and FormatSubscribers look their
 * words up at once through TextOf.
 */
#include "ZQClient/ui/EpisodeTexts.h"

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cwchar>
#include <cwctype>
#include <iterator>

#include "ZQClient/data/channel/AlbumStruct.h"
#include "ZQClient/ui/windows/Skin.h"
#include "utility/String.h"

namespace {

std::wstring UpdatedTo(const std::wstring& count)
{
    return L"[STRID_ALBUM_EPISOEDS_UPDATE_FORE]" + count + L"[STRID_ALBUM_EPISOEDS_UPDATE_BACK]";
}

std::wstring AllOf(const std::wstring& count)
{
    if (count == L"1")
        return L"[STRID_ALBUM_ONE_EPISODE]";
    return L"[STRID_ALBUM_EPISODES_ALL_FORE]" + count + L"[STRID_ALBUM_EPISODES_ALL_BACK]";
}

} // namespace

std::wstring FormatEpisodeCountText(int kind, int count)
{
    if (count <= 0 || (kind != EPISODES_UPDATING && kind != EPISODES_ALL))
        return {};
    return kind == EPISODES_UPDATING ? UpdatedTo(std::to_wstring(count)) : AllOf(std::to_wstring(count));
}

std::wstring FormatAlbumEpisodeStatusText(int status, int count)
{
    // Takes nine characters and the null. A count of ten digits leaves the number empty between
    // the markers.
    wchar_t number[10];
    FormatIntoShortBuffer(number, L"%d", count);
    switch (status) {
    case 1:
        return L"[STRID_ALBUM_EPISODES_COMING]";
    case 2:
    case 3:
        return L"[STRID_DRAMA_UPDATING] \u00B7 " + UpdatedTo(number);
    case 4:
        return AllOf(number) + L" \u00B7[STRID_DRAMA_COMPLETED]";
    default:
        return {};
    }
}

std::wstring FormatScore(float score)
{
    char text[64];
    // to_chars ignores the locale, so 9.1 never becomes "9,1". Even the largest float, with 39
    // digits before the point, fits into 64 characters.
    const auto [end, error] = std::to_chars(text, std::end(text), double{score}, std::chars_format::fixed, 1);
    return {text, end};
}

std::wstring FormatScoreId(float score)
{
    return score > 0 ? FormatScore(score) + L"[STRID_ALBUM_SCORE]" : L"";
}

std::wstring GroupDigits(std::wstring number)
{
    if (number.find_first_not_of(L"-0123456789,") != std::wstring::npos)
        return number;
    std::erase(number, L','); // the service groups some of its counts
    std::wstring mark = TextOf(L"STRID_THOUSANDS");
    std::ranges::replace(mark, L' ', L'\u00A0'); // a line doesn't break there
    // Works from the right: "1234567" becomes "1234,567" and then "1,234,567". The digit test
    // stops at a minus sign, so "-123" doesn't turn into "-,123".
    for (std::size_t at = number.size(); at > 3 && std::iswdigit(number[at - 4]);)
        number.insert(at -= 3, mark);
    return number;
}

std::wstring FormatSubscribers(const std::string& count)
{
    // The default of a fresh record also counts as no number.
    if (count.empty() || count == channel::AlbumStruct().reserveNum)
        return {};
    return GroupDigits(utility::string::s2ws(count)) + L" " + TextOf(L"STRID_ALREADY_SUBSCRIBE");
}

int FormatIntoShortBuffer(wchar_t (&buffer)[10], const wchar_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int written = std::vswprintf(buffer, std::size(buffer), format, arguments);
    va_end(arguments);
    // vswprintf returns a negative value when the text doesn't fit, and the buffer can't be relied
    // on then.
    if (written < 0)
        buffer[0] = 0;
    return written;
}
