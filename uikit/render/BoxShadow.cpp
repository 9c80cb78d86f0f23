/*
 * Reads a shadow's attribute text pair by pair into its fields; unknown keys are passed over, and
 * what stood before a malformed pair stays applied.
 */
#include "uikit/render/BoxShadow.h"

#include "uikit/render/AttributePairs.h"

namespace ui {

void BoxShadow::SetBoxShadowString(const std::wstring& text)
{
    // With offset='8' x becomes 8 and y keeps its value.
    ForEachPair(text, false, [this](std::wstring_view key, std::wstring_view value) {
        if (key == L"color" || key == L"res")
            color = value;
        else if (key == L"offset")
            ReadNumbers(value, {&offset.x, &offset.y});
        else if (key == L"blurradius")
            ReadNumbers(value, {&blur_radius});
        else if (key == L"blursize")
            ReadNumbers(value, {&blur_size});
        else if (key == L"spreadsize")
            ReadNumbers(value, {&spread_size});
        else if (key == L"exclude")
            exclude = value == L"true";
    });
}

} // namespace ui
