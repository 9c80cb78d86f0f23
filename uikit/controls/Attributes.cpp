#include "uikit/controls/Attributes.h"

#include "uikit/controls/PlaceHolder.h"
#include "uikit/render/AttributePairs.h"

namespace ui {

UiRect ToRect(std::wstring_view text)
{
    UiRect rect;
    ReadNumbers(text, {&rect.left, &rect.top, &rect.right, &rect.bottom});
    return rect;
}

CSize ToSize(std::wstring_view text)
{
    CSize size;
    ReadNumbers(text, {&size.cx, &size.cy});
    return size;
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
