#include "uikit/controls/VirtualListBox.h"

#include "uikit/controls/Attributes.h"

namespace ui {

void VirtualListBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"vertical")
        SetDirection(ToBool(value));
    else
        VirtualBox::SetAttribute(name, value);
}

void VirtualListBox::SetDirection(bool vertical)
{
    vertical_ = vertical;
    Arrange();
}

int VirtualListBox::InitElement(int most)
{
    most_elements_ = most;
    const int made = SetElementCount(most);
    PlaceElements();
    Arrange();
    return made;
}

void VirtualListBox::Refresh()
{
    SetElementCount(most_elements_);
    PlaceElements();
    Arrange();
}

int VirtualListBox::GetFirstIndex() const
{
    if (element_length_ < 1)
        return 0;
    const CSize position = GetScrollPos();
    return std::min((vertical_ ? position.cy : position.cx) / element_length_, GetDataCount() - GetCount());
}

UiRect VirtualListBox::GetElementRect(int index) const
{
    UiRect rect = GetPaddingPos();
    const int start = index * element_length_;
    if (vertical_) {
        rect.top += start;
        rect.bottom = rect.top + element_length_;
    } else if (IsMirror()) {
        rect.right -= start;
        rect.left = rect.right - element_length_;
    } else {
        rect.left += start;
        rect.right = rect.left + element_length_;
    }
    return rect;
}

CSize VirtualListBox::GetContentSize(CSize room) const
{
    const int length = GetDataCount() * element_length_;
    return vertical_ ? CSize(room.cx, length) : CSize(length, room.cy);
}

} // namespace ui
