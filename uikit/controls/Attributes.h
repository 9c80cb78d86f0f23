#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "uikit/core/Geometry.h"
#include "uikit/core/TextUtil.h"

// How the values of layout files are read, and the tables that say which operation a name stands for.
namespace ui {

inline bool ToBool(std::wstring_view text)
{
    return text == L"true";
}
using TextUtil::ToInt;
// Numbers with any one character between them; missing ones are 0.
UiRect ToRect(std::wstring_view text);
CSize ToSize(std::wstring_view text);
inline CPoint ToPoint(std::wstring_view text)
{
    CSize size = ToSize(text);
    return {size.cx, size.cy};
}
// "stretch", "auto" or pixels.
int ToLength(std::wstring_view text);
// A colour is kept as written, without the blanks before it.
std::wstring ToColorText(std::wstring_view text);

// Insets of a mirrored control: left and right change places.
constexpr UiRect MirrorSides(const UiRect& insets)
{
    return {insets.right, insets.top, insets.left, insets.bottom};
}

template <typename Type>
using AttributeTable = std::unordered_map<std::wstring_view, void (*)(Type&, const std::wstring&)>;

// False when the name is not in the table.
template <typename Type>
bool ApplyAttribute(const AttributeTable<Type>& table, Type& control, const std::wstring& name,
                    const std::wstring& value)
{
    auto found = table.find(name);
    if (found == table.end())
        return false;
    found->second(control, value);
    return true;
}

// Entries of such tables: {L"alpha", IntAttribute<&Control::SetAlpha>}.
template <auto Setter, typename Type>
void TextAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(value);
}
template <auto Setter, typename Type>
void BoolAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(ToBool(value));
}
template <auto Setter, typename Type>
void IntAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(ToInt(value));
}
template <auto Setter, typename Type>
void LengthAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(ToLength(value));
}
template <auto Setter, typename Type>
void ColorAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(ToColorText(value));
}
// A setter that takes a state before the text.
template <auto Setter, int State, typename Type>
void StateAttribute(Type& control, const std::wstring& value)
{
    (control.*Setter)(State, value);
}

} // namespace ui
