#include "uikit/core/Contact.h"

#include <cstdlib>
#include <utility>

#include "platform/window/Touch.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/controls/Slider.h"
#include "uikit/core/Window.h"

namespace ui {

namespace {

constexpr int kStroke = 10; // pixels up or down that make a tap a stroke

} // namespace

ScrollableBox* FindScrolled(Control* control)
{
    if (dynamic_cast<Slider*>(control) || dynamic_cast<ScrollBar*>(control))
        return nullptr;
    for (; control; control = control->GetParent())
        if (auto* box = dynamic_cast<ScrollableBox*>(control); box && box->IsVScrollBarValid())
            return box;
    return nullptr;
}

Contact& Contact::Instance()
{
    static Contact instance;
    return instance;
}

bool Contact::IsIn(const Window* window) const
{
    return control_ && control_->GetWindow() == window;
}

void Contact::Send(EventType type, CPoint point, LPARAM lParam)
{
    if (control_)
        control_->SendEvent(type, 0, lParam, 0, point, platform::GetPointerInfo().pressure);
}

bool Contact::Begin(Window& window, CPoint point, bool is_second, LPARAM lParam)
{
    Control* control = window.FindControlAt(point);
    if (!control || control->GetWindow() != &window)
        return false;
    control_ = control;
    start_ = point;
    is_scrolling_ = false;
    const bool receives = control->IsReceivePointerMsg();
    window.FocusByPointer(*control);
    Send(is_second && receives ? EventType::InternalDoubleClick : EventType::PointerDown, point, lParam);
    return receives;
}

void Contact::Move(CPoint point)
{
    if (ScrollableBox* box = is_scrolling_ ? nullptr : FindScrolled(control_)) {
        if (std::abs(point.y - start_.y) < kStroke)
            return;
        HandOver(box);
    }
    Send(EventType::PointerMove, point);
}

// A page is all cards, so a stroke must be able to begin on one without clicking it.
void Contact::HandOver(ScrollableBox* box)
{
    is_scrolling_ = true;
    platform::ForgetPress();
    const Ref<Control> next = box;
    Cancel();
    control_ = next;
    Send(EventType::PointerDown, start_);
}

void Contact::Lift(CPoint point, LPARAM lParam)
{
    Control* control = std::exchange(control_, nullptr); // first: a click may run a loop of its own
    if (control)
        control->SendEvent(EventType::PointerUp, 0, lParam, 0, point, platform::GetPointerInfo().pressure);
}

void Contact::Cancel()
{
    Lift(kFarAway, 0);
}

} // namespace ui
