#include "uikit/controls/Attributes.h"

#include <cwctype>
#include <limits>

#include "uikit/controls/PlaceHolder.h"

namespace ui {
namespace {

// Takes a number off the front of the text.
int TakeInt(std::wstring_view& text)
{
    std::size_t at = 0;
    while (at < text.size() && std::iswspace(text[at]))
        ++at;
    bool negative = false;
    if (at < text.size() && (text[at] == L'-' || text[at] == L'+'))
        negative = text[at++] == L'-';

    constexpr long long limit = std::numeric_limits<int>::max();
    long long number = 0;
    for (; at < text.size() && text[at] >= L'0' && text[at] <= L'9'; ++at)
        number = std::min(limit, number * 10 + (text[at] - L'0'));
    text.remove_prefix(at);
    return static_cast<int>(negative ? -number : number);
}

void Skip(std::wstring_view& text)
{
    if (!text.empty())
        text.remove_prefix(1);
}

} // namespace

int ToInt(std::wstring_view text)
{
    return TakeInt(text);
}

UiRect ToRect(std::wstring_view text)
{
    int numbers[4] = {};
    for (int& number : numbers) {
        number = TakeInt(text);
        Skip(text);
    }
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

CSize ToSize(std::wstring_view text)
{
    UiRect rect = ToRect(text);
    return {rect.left, rect.top};
}

int ToLength(std::wstring_view text)
{
    if (text == L"stretch")
        return kStretch;
    if (text == L"auto")
        return kAuto;
    return ToInt(text);
}

std::wstring ToColorText(std::wstring_view text)
{
    while (!text.empty() && text.front() <= 32)
        text.remove_prefix(1);
    return std::wstring(text);
}

} // namespace ui
