#include "platform/window/x11/Clicks.h"

#include <algorithm>
#include <cstdlib>

#include "platform/window/x11/Table.h"

namespace platform::x11 {

namespace {

constexpr std::uint32_t kSlowClickTime = 600; // of the slowest hand

bool IsItself(const ClickTarget& target, const ClickTarget& other)
{
    return !target.object.owner_before(other.object) && !other.object.owner_before(target.object);
}

bool IsNear(POINT place, POINT other, int reach)
{
    return std::abs(place.x - other.x) <= reach && std::abs(place.y - other.y) <= reach;
}

} // namespace

Clicks::Kind Clicks::Judge(const Press& press, const Finder& find, std::uint32_t double_click_time)
{
    // A slow hand holds the button, and what it clicks on acts when it lets go.
    const bool is_quick = press.button == last_.button && IsNear(press.place, last_.place, press.reach) &&
                          press.time - released_at_ <= std::max(kSlowClickTime, double_click_time);
    const bool is_double = press.time - pressed_at_ <= double_click_time && kind_ == Kind::First;
    pressed_at_ = released_at_ = press.time; // of a stray one, too: whoever goes on clicking has not looked yet

    const ClickTarget target = find(press.place);
    const bool is_same_window = press.window == last_.window;
    const bool is_same = is_same_window && (IsItself(target, target_) || Same(target.place, target_.place));
    const bool is_neighbour = is_same_window && !is_same && IsItself(find(last_.place), target_);
    const bool hit_nothing = is_same_window && IsItself(target_, {}); // the last one
    if (is_quick && !is_same && !is_neighbour && (is_double || !hit_nothing))
        return kind_ = Kind::Stray;
    last_ = press;
    target_ = target;
    return kind_ = is_quick && is_same && is_double ? Kind::Second : Kind::First;
}

Clicks& GetClicks()
{
    static Clicks clicks;
    return clicks;
}

} // namespace platform::x11
