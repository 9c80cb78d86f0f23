/*
 * Gives a control or a box the behaviour of a button. HandleMessage consumes or rewrites the
 * messages that concern a button and leaves the rest to the base class, and Activate checks that
 * the button may act before Click sends the event.
 */
#include "uikit/controls/Button.h"

#include "platform/window/Messages.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/render/RenderContext.h"

namespace ui {

template <typename Base>
ButtonTemplate<Base>::ButtonTemplate()
{
    this->format_ |= DT_CENTER;
    this->mouse_enabled_ = true; // also when it is a box
}

template <typename Base>
UIAControlProvider* ButtonTemplate<Base>::GetUIAProvider()
{
    return this->template MakeUIAProvider<UIAButtonProvider>();
}

template <typename Base>
void ButtonTemplate<Base>::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"eachclick")
        each_click_ = ToBool(value);
    else
        LabelTemplate<Base>::SetAttribute(name, value);
}

template <typename Base>
std::uint32_t ButtonTemplate<Base>::GetControlFlags() const
{
    return this->IsKeyboardEnabled() && this->IsEnabled() ? Base::GetControlFlags() : 0;
}

template <typename Base>
bool ButtonTemplate<Base>::Click()
{
    return this->Notify(EventType::Click);
}

template <typename Base>
void ButtonTemplate<Base>::Activate()
{
    if (this->IsActivatable())
        Click();
}

template <typename Base>
void ButtonTemplate<Base>::HandleMessage(EventArgs& event)
{
    if (this->PassMouseOn(event))
        return;
    if (event.type == EventType::KeyDown && this->IsKeyboardEnabled() &&
        (event.key == VK_SPACE || event.key == VK_RETURN)) {
        constexpr LPARAM kHeld = 1 << 30; // it may have pressed another button, which has opened this window
        // Bit 30 of lParam is set on repeats of a key that is already down, so a Return that is
        // held clicks once.
        if (!(event.lParam & kHeld))
            this->Activate();
        return;
    }
    if (event.type == EventType::InternalContextMenu) {
        if (this->context_menu_used_)
            this->Notify(EventType::Menu, event.wParam, event.lParam);
        return;
    }
    // Only the type changes: the base then takes the second press for a fresh one, so two quick
    // clicks count as two.
    if (event.type == EventType::InternalDoubleClick && each_click_)
        event.type = EventType::ButtonDown;
    Base::HandleMessage(event);
}

// The bodies live here, so a further base needs its line here and an extern one in the header.
template class ButtonTemplate<Control>;
template class ButtonTemplate<Box>;

} // namespace ui
