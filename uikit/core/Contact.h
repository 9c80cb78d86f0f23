#pragma once

#include "uikit/controls/Events.h"
#include "uikit/core/Ref.h"

namespace ui {

class Control;
class ScrollableBox;
class Window;

// Where the mouse or a finger is said to be lifted when what it had begun does not count.
inline constexpr CPoint kFarAway{-32000, -32000};

// What a stroke that begins on this control scrolls, or the wheel; none when the control follows them itself.
ScrollableBox* FindScrolled(Control* control);

// The finger or pen that is down, and the control that hears of it. Only one counts at a time.
class Contact {
public:
    static Contact& Instance();

    bool IsIn(const Window* window) const;
    bool IsScrolling() const { return is_scrolling_; }

    // False when the mouse is to do it: nothing is there, or it has "receivepointer" switched off.
    bool Begin(Window& window, CPoint point, bool is_second, LPARAM lParam);
    void Move(CPoint point);
    void Lift(CPoint point, LPARAM lParam);
    void Cancel(); // as if it was lifted far away

private:
    void Send(EventType type, CPoint point, LPARAM lParam = 0);
    void HandOver(ScrollableBox* box);

    Ref<Control> control_;
    CPoint start_;
    bool is_scrolling_ = false;
};

} // namespace ui
