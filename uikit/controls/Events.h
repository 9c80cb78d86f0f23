#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/nbase/WeakCallback.h"
#include "uikit/core/Geometry.h"

// What happens to a control, and who is told.
namespace ui {

class Control;

// The numbers are part of the toolkit's interface; a layout file names some of them (EventTypeFromName).
enum class EventType : int {
    InternalDoubleClick = 0, // the first four go to the control itself, never to handlers
    InternalContextMenu = 1,
    InternalSetFocus = 2,
    InternalKillFocus = 3,
    Empty = 4,
    All = 6, // handlers attached to it see every event

    KeyDown = 8,
    KeyUp = 9,
    Char = 10,
    SysKey = 11,

    MouseMove = 14,
    MouseEnter = 15,
    MouseLeave = 16,
    MouseHover = 17,
    ButtonDown = 18,
    ButtonUp = 19,
    RButtonDown = 20,
    RButtonUp = 21,
    DoubleClick = 22,
    Menu = 23,
    ScrollWheel = 24, // wParam: the signed turn, 120 a notch, positive away from the user
    MButtonDown = 25,
    MButtonUp = 26,

    TouchDown = 27,
    TouchMove = 28,
    TouchUp = 29,
    PointerDown = 32,
    PointerMove = 33,
    PointerUp = 34,

    SetFocus = 36,
    KillFocus = 37,
    WindowSize = 38,
    WindowClose = 39,
    WindowPaint = 40,
    SetCursor = 41,

    Click = 42,
    Select = 43, // lists and tabs: wParam the new index, lParam the old one
    Unselect = 44,
    Expand = 45,
    Unexpand = 46,
    TextChange = 47,
    Return = 48,
    Tab = 49,
    LinkClick = 50, // wParam: const std::wstring*, the link's text
    ImeStartComposition = 51,
    ImeEndComposition = 52,
    ScrollChange = 53, // wParam 1: vertical position changed; lParam 1: horizontal position changed
    ValueChange = 54,
    PositionChange = 55,
    VisibleChange = 57,
    LastEvent = 58, // the control is being destroyed
};

constexpr bool IsInternalEvent(EventType type)
{
    return type >= EventType::InternalDoubleClick && type <= EventType::InternalKillFocus;
}
constexpr bool IsMouseEvent(EventType type)
{
    return type >= EventType::MouseMove && type <= EventType::MButtonUp;
}

// Empty for a name that layout files cannot use; names are compared exactly.
EventType EventTypeFromName(const std::wstring& name);

struct EventArgs {
    EventArgs() = default;
    EventArgs(EventType type, Control* sender);

    EventType type = EventType::Empty;
    Control* sender = nullptr; // stays the same while the event climbs to the sender's parents
    std::uint32_t timestamp = 0;
    CPoint mouse_point; // client coordinates of the window
    wchar_t key = 0;    // a character, or a VK_ code
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    float pressure = 0;

    // A handler may destroy the control that sent the event; nobody else hears of it then.
    bool IsSenderGone() const { return sender_flag_ && sender_flag_->expired(); }

private:
    std::optional<nbase::WeakFlag> sender_flag_;
};

// Returning false ends the handling of the event.
using EventCallback = std::function<bool(EventArgs*)>;

// Handlers in the order in which they were attached. A handler may attach others or destroy the list's owner: the run
// goes over the handlers that were there when it began, and ends when the sender is gone.
class CEventSource {
public:
    CEventSource& operator+=(EventCallback callback);
    // False as soon as a handler returns false.
    bool operator()(EventArgs* event) const;
    bool IsEmpty() const { return !callbacks_ || callbacks_->empty(); }

private:
    std::shared_ptr<std::vector<EventCallback>> callbacks_;
};

using EventMap = std::map<EventType, CEventSource>;

} // namespace ui
