/*
 * Translates event names into types, ties an event to its sender's lifetime and runs the attached
 * handlers in order. Runs share the handler list with its source, which is what lets a handler
 * attach others or destroy the source meanwhile.
 */
#include "uikit/controls/Events.h"

#include <unordered_map>

#include "platform/window/Window.h"
#include "uikit/controls/Control.h"

namespace ui {

EventType EventTypeFromName(const std::wstring& name)
{
    // Built at the first call and kept for later ones.
    static const std::unordered_map<std::wstring, EventType> names = {
        {L"all", EventType::All},
        {L"keydown", EventType::KeyDown},
        {L"keyup", EventType::KeyUp},
        {L"char", EventType::Char},
        {L"syskey", EventType::SysKey},
        {L"mousemove", EventType::MouseMove},
        {L"mouseenter", EventType::MouseEnter},
        {L"mouseleave", EventType::MouseLeave},
        {L"mousehover", EventType::MouseHover},
        {L"buttondown", EventType::ButtonDown},
        {L"buttonup", EventType::ButtonUp},
        {L"rbuttondown", EventType::RButtonDown},
        {L"doubleclick", EventType::DoubleClick},
        {L"menu", EventType::Menu},
        {L"scrollwheel", EventType::ScrollWheel},
        {L"setfocus", EventType::SetFocus},
        {L"killfocus", EventType::KillFocus},
        {L"windowclose", EventType::WindowClose},
        {L"setcursor", EventType::SetCursor},
        {L"select", EventType::Select},
        {L"unselect", EventType::Unselect},
        {L"expand", EventType::Expand},
        {L"unexpand", EventType::Unexpand},
        {L"return", EventType::Return},
        {L"tab", EventType::Tab},
        {L"scrollchange", EventType::ScrollChange},
        {L"valuechange", EventType::ValueChange},
    };
    auto found = names.find(name);
    return found == names.end() ? EventType::Empty : found->second;
}

EventArgs::EventArgs(EventType type, Control* sender) : type(type), sender(sender), timestamp(platform::GetTickCount())
{
    // The flag lets IsSenderGone answer without touching a destroyed control. An event without a
    // sender has none and never counts as gone.
    if (sender)
        sender_flag_ = sender->GetWeakFlag();
}

CEventSource& CEventSource::operator+=(EventCallback callback)
{
    // A run that is under way keeps the list that it began with.
    auto callbacks = std::make_shared<std::vector<EventCallback>>();
    // A sole owner means that no run holds the list, so it can grow in place. Otherwise the
    // handlers are copied, and the run's own vector stays as it is.
    if (callbacks_ && callbacks_.use_count() == 1)
        callbacks = std::move(callbacks_);
    else if (callbacks_)
        *callbacks = *callbacks_;
    callbacks->push_back(std::move(callback));
    callbacks_ = std::move(callbacks);
    return *this;
}

bool CEventSource::operator()(EventArgs* event) const
{
    const auto callbacks = callbacks_; // outlives this object
    if (!callbacks)
        return true;
    for (const EventCallback& callback : *callbacks) {
        if (!callback(event))
            return false;
        // The handler's own result was true, so a vanished sender ends the run but still returns
        // true. Later handlers are not called.
        if (event->IsSenderGone())
            break;
    }
    return true;
}

} // namespace ui
