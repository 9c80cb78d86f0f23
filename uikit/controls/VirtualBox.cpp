#include "uikit/controls/VirtualBox.h"

#include "platform/window/Messages.h"

namespace ui {

void VirtualBox::SetDataProvider(VirtualDataProvider* provider)
{
    provider_ = provider;
    FillAgain();
    if (provider_)
        provider_->RegNotifys(ToWeakCallback([this] { Rebuild(); }),
                              ToWeakCallback([this](int first, int last) { OnDataChanged(first, last); }));
}

int VirtualBox::SetElementCount(int count)
{
    count = std::clamp(count, 0, GetDataCount());
    while (GetCount() > count)
        RemoveAt(GetCount() - 1);
    int made = 0;
    for (; GetCount() < count; ++made) {
        Control* element = provider_->CreateElement();
        if (!element || !Add(element))
            break;
    }
    shown_.assign(items_.size(), -1); // another number of elements deals the data anew
    return made;
}

void VirtualBox::OnDataChanged(int first, int last)
{
    for (std::size_t i = 0; i < shown_.size(); ++i)
        if (shown_[i] >= first && shown_[i] <= last)
            provider_->FillElement(items_[i], static_cast<unsigned>(shown_[i]));
}

void VirtualBox::PlaceElements()
{
    const int count = static_cast<int>(shown_.size());
    const int data_count = GetDataCount();
    if (count == 0 || count != GetCount())
        return;
    const int first = std::max(GetFirstIndex(), 0);
    for (int index = first; index < first + count; ++index) {
        Control* element = items_[index % count];
        if (element->IsOwnVisible() != (index < data_count))
            element->SetFadeVisible(index < data_count);
        if (index >= data_count)
            continue;
        if (std::exchange(shown_[index % count], index) != index)
            provider_->FillElement(element, static_cast<unsigned>(index));
        element->SetPos(GetElementRect(index));
    }
}

CSize VirtualBox::CalcRequiredSize(UiRect content)
{
    PlaceElements();
    return GetContentSize(content.GetSize());
}

void VirtualBox::SetPos(UiRect rect)
{
    const bool resized = rect.GetSize() != GetPos().GetSize();
    const nbase::WeakFlag alive = GetWeakFlag();
    ListBox::SetPos(rect);
    if (resized && !alive.expired())
        Rebuild();
}

void VirtualBox::SetScrollPos(CSize position)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    ListBox::SetScrollPos(position);
    if (!alive.expired())
        PlaceElements();
}

void VirtualBox::RemoveAll()
{
    shown_.clear();
    ListBox::RemoveAll();
    ListBox::SetScrollPos({});
}

void VirtualBox::HandleMessage(EventArgs& event)
{
    if (PassMouseOn(event))
        return;
    const bool arrow = event.key == VK_UP || event.key == VK_DOWN;
    if (event.type == EventType::KeyUp && arrow) {
        OnKeyUp(event.key);
        return;
    }
    if (event.type == EventType::KeyDown) {
        if (arrow) {
            OnKeyDown(event.key);
            return;
        }
        if (event.key == VK_HOME || event.key == VK_END) {
            const CSize end = event.key == VK_END ? GetScrollRange() : CSize();
            IsVertical() ? SetScrollPosY(end.cy) : SetScrollPosX(end.cx);
            return;
        }
    }
    ListBox::HandleMessage(event);
}

} // namespace ui
