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

constexpr int kStroke = 10;                   // pixels up or down that make a tap a stroke
constexpr std::uint32_t kDoubleTapTime = 400; // milliseconds from the first one's end
constexpr std::uint32_t kSlowTapTime = 600;   // of the slowest hand
constexpr int kDoubleTapDistance = 25;

// What a stroke that begins on this control scrolls; none when the control follows the finger itself.
ScrollableBox* ScrolledBy(Control* control)
{
    if (dynamic_cast<Slider*>(control) || dynamic_cast<ScrollBar*>(control))
        return nullptr;
    for (; control; control = control->GetParent())
        if (auto* box = dynamic_cast<ScrollableBox*>(control); box && box->IsVScrollBarValid())
            return box;
    return nullptr;
}

} // namespace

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

// As with the mouse: a double tap is one tap, and its second one is not for what the first one has laid bare.
Contact::Tap Contact::Judge(const Window& window, const Control& control, CPoint place) const
{
    const std::uint32_t pause = platform::GetTickCount() - lifted_at_;
    const bool is_quick = pause <= kSlowTapTime && std::abs(place.x - tapped_at_.x) <= kDoubleTapDistance &&
                          std::abs(place.y - tapped_at_.y) <= kDoubleTapDistance;
    if (!is_quick)
        return Tap::First;
    const CPoint before = platform::ScreenToClient(window.GetHWND(), tapped_at_);
    if (tapped_ && tapped_ != &control && window.FindControlAt(before) == tapped_)
        return Tap::First; // it is for a neighbour
    const bool is_same = tapped_ == &control || (tapped_in_ == window.GetHWND() && tapped_place_ == control.GetPos());
    return !is_same ? Tap::Stray : pause <= kDoubleTapTime ? Tap::Second : Tap::First;
}

bool Contact::Begin(Window& window, CPoint point, LPARAM lParam)
{
    Control* control = window.FindControlAt(point);
    if (!control || control->GetWindow() != &window)
        return false;
    const CPoint place = PointFromLParam(lParam);
    const Tap tap = Judge(window, *control, place);
    if (tap == Tap::Stray) {
        lifted_at_ = platform::GetTickCount(); // whoever goes on tapping has not looked yet
        return true;
    }
    was_second_ = tap == Tap::Second && !was_second_; // a third one is a new one
    tapped_ = control;
    tapped_in_ = window.GetHWND();
    tapped_place_ = control->GetPos();
    tapped_at_ = place;
    control_ = control;
    start_ = point;
    is_scrolling_ = false;
    const bool receives = control->IsReceivePointerMsg();
    window.FocusByPointer(*control);
    Send(was_second_ && receives ? EventType::InternalDoubleClick : EventType::PointerDown, point, lParam);
    return receives;
}

void Contact::Move(CPoint point)
{
    if (ScrollableBox* box = is_scrolling_ ? nullptr : ScrolledBy(control_)) {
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
    const Ref<Control> next = box;
    Cancel();
    control_ = next;
    Send(EventType::PointerDown, start_);
}

void Contact::Lift(CPoint point, LPARAM lParam)
{
    lifted_at_ = is_scrolling_ ? 0 : platform::GetTickCount(); // who strokes twice means both
    Control* control = std::exchange(control_, nullptr);       // first: a click may run a loop of its own
    if (control)
        control->SendEvent(EventType::PointerUp, 0, lParam, 0, point, platform::GetPointerInfo().pressure);
}

void Contact::Cancel()
{
    Lift(kFarAway, 0);
}

} // namespace ui
