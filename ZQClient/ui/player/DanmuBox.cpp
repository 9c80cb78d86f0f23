/*
 * Draws the bullet comments and keeps them moving between the engine's reports. SetPosition notes
 * the reported time and how far the box's own clock is behind it; a timer calls Step, which
 * advances that clock and moves the tracks along. Adding, clearing, jumping and stepping go
 * through Change, which repaints what they touch. The timer runs only while the film plays, the
 * box is visible and there are comments, so whatever changes one of these must call UpdateTimer.
 */
#include "ZQClient/ui/player/DanmuBox.h"

#include <algorithm>
#include <cmath>

#include "uikit/core/TimerQueue.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/RenderContext.h"
#include "utility/Time.h"

namespace {

constexpr unsigned kStepMs = 16;
constexpr int kLaneHeight = 32;
constexpr int kMostLanes = 12;
constexpr int kTitleHeight = 56;
constexpr int kAboveMiddle = 32; // there are the side bar's button and the loading ring
constexpr int kShadow = 3;
constexpr int kJumpMs = 2000;      // further than this the film has not played, but was sought in
constexpr int kMostAheadMs = 1000; // of an engine that has fallen silent
constexpr double kMostCorrection = 0.1;

// Each is drawn once, and only moved from then on.
CDanmuTracks::Picture PaintComment(const std::wstring& text)
{
    constexpr const wchar_t* font = L"system_18";
    constexpr unsigned format = ui::DT_SINGLELINE | ui::DT_CENTER | ui::DT_VCENTER;
    const std::unique_ptr<ui::IRenderContext> context = ui::UiResources::CreateRenderContext();
    // The glow needs kShadow pixels on either side of the letters, so a text 100 wide gets a
    // picture 106 wide.
    const ui::UiRect place(0, 0, context->MeasureText(text, font, format).GetWidth() + 2 * kShadow, kLaneHeight);
    context->Resize(place.GetWidth(), place.GetHeight());
    context->DrawTextGlow(place, text, 0xC0000000, kShadow, {0, 1}, font, {}, format);
    context->DrawText(place, text, 0xFFEBEBEB, font, {}, format);
    return {context->DetachBitmap(), place.GetWidth()};
}

} // namespace

CDanmuBox::CDanmuBox() : tracks_(PaintComment)
{
    SetMouseEnabled(false);
}

void CDanmuBox::Add(const channel::DanmuMap& comments)
{
    Change([&] { tracks_.Add(comments); });
    UpdateTimer();
}

void CDanmuBox::Clear()
{
    Change([this] { tracks_.Clear(); });
    UpdateTimer();
}

// ---- Time

void CDanmuBox::SetPosition(int position_ms)
{
    told_ms_ = position_ms;
    lag_ms_ = position_ms - time_ms_;
    // A smaller lag is left for Step to make up. The limit grows with the rate: at double speed it
    // is 4000 ms. A hidden box only notes the position, and SetVisible jumps there later.
    if (IsOwnVisible() && (tracks_.IsEmpty() || std::abs(lag_ms_) >= kJumpMs * std::max(rate_, 1.0F)))
        JumpToFilm();
}

void CDanmuBox::JumpToFilm()
{
    time_ms_ = told_ms_;
    lag_ms_ = 0;
    Change([this] { tracks_.JumpTo(told_ms_); });
}

void CDanmuBox::SetPlaying(bool playing)
{
    is_playing_ = playing;
    UpdateTimer();
}

void CDanmuBox::SetVisible(bool visible)
{
    if (visible == IsOwnVisible())
        return;
    Control::SetVisible(visible);
    if (visible)
        JumpToFilm();
    UpdateTimer();
}

void CDanmuBox::UpdateTimer()
{
    timer_.Cancel();
    if (!is_playing_ || !IsOwnVisible() || tracks_.IsEmpty())
        return;
    // The count starts anew, or the first step after a pause would take the pause for time played.
    last_step_ = utility::time::GetTickCountInMS();
    ui::TimerQueue::Instance()->AddTimer(
        timer_.GetWeakFlag(), [this] { Step(); }, kStepMs, ui::TimerQueue::kForever);
}

void CDanmuBox::Step()
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    const double passed = static_cast<double>(now - std::exchange(last_step_, now)) * rate_;
    // The clock gains or loses at most a tenth of the time passed: 16 ms at normal speed allow 1.6
    // ms, so a lag of 160 ms is gone after 100 steps.
    const double correction = std::clamp(lag_ms_, -passed * kMostCorrection, passed * kMostCorrection);
    // Without new reports the clock stops one second of playing past the last one, and it does not
    // run backwards.
    const double time = std::min<double>(time_ms_ + passed + correction, told_ms_ + kMostAheadMs * double{rate_});
    if (time <= time_ms_)
        return;
    lag_ms_ -= correction;
    time_ms_ = time;
    Change([this] { tracks_.MoveTo(static_cast<int>(time_ms_)); });
}

// ---- Places

void CDanmuBox::SetPos(ui::UiRect rect)
{
    Control::SetPos(rect);
    const int black_bar = (rect.GetHeight() - rect.GetWidth() * 9 / 16) / 2; // over most films
    first_lane_top_ = std::max(kTitleHeight, black_bar + 12);
    // A box of 1280 by 720 has no black bar: the lanes start at 56, 360 - 32 - 56 leaves 272, and
    // that holds 8 lanes.
    const int room = rect.GetHeight() / 2 - kAboveMiddle - first_lane_top_;
    tracks_.SetRoom(rect.GetWidth(), std::min(room / kLaneHeight, kMostLanes));
}

ui::UiRect CDanmuBox::PlaceOf(const CDanmuTracks::Flight& flight) const
{
    const ui::UiRect room = GetPos();
    const int distance = tracks_.GetDistance(flight);
    const int left = IsMirror() ? room.left + distance - flight.picture.width : room.right - distance;
    return {{left, room.top + first_lane_top_ + flight.lane * kLaneHeight},
            ui::CSize{flight.picture.width, kLaneHeight}};
}

std::vector<ui::UiRect> CDanmuBox::GetPlaces() const
{
    std::vector<ui::UiRect> places;
    for (const CDanmuTracks::Flight& flight : tracks_.GetFlights())
        places.push_back(PlaceOf(flight));
    return places;
}

void CDanmuBox::Change(const std::function<void()>& change)
{
    // Old and new places both count, or a comment that moved would leave its old image behind.
    ui::UiRect changed;
    const auto add_places = [&] {
        for (const CDanmuTracks::Flight& flight : tracks_.GetFlights())
            changed.Union(PlaceOf(flight));
    };
    add_places();
    change();
    add_places();
    if (changed.Intersect(GetPos()))
        InvalidatePart(changed);
}

void CDanmuBox::PaintText(ui::IRenderContext& context)
{
    for (const CDanmuTracks::Flight& flight : tracks_.GetFlights())
        if (const ui::UiRect place = PlaceOf(flight); flight.picture.pixels && !context.IsClippedOut(place))
            context.DrawImage(GetPos(), flight.picture.pixels, true, place, {{0, 0}, place.GetSize()});
}
