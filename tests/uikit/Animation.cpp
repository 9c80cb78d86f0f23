/*
 * Tests the timer queue and the animations that run on GLib's main loop. Time passes for them only
 * while RunFor or RunUntil turns the default main context, so a test decides when callbacks can
 * come. Where only the shape of an animation matters, Curve sets the elapsed time by hand and
 * reads the value at once. The tests that let real time pass hold the number of runs against the
 * clock.
 */
#include "uikit/core/AnimationPlayer.h"

#include <doctest/doctest.h>
#include <functional>
#include <glib.h>
#include <memory>
#include <vector>

#include "uikit/core/TimerQueue.h"

using namespace ui;

namespace {

void RunFor(int milliseconds)
{
    bool over = false;
    g_timeout_add(
        static_cast<guint>(milliseconds),
        [](gpointer data) -> gboolean {
            *static_cast<bool*>(data) = true;
            // Once only: a further run would write to a variable that is gone when RunFor has
            // returned.
            return G_SOURCE_REMOVE;
        },
        &over);
    // TRUE lets the loop sleep until something is due instead of spinning.
    while (!over)
        g_main_context_iteration(nullptr, TRUE);
}

// Gives up after some ten seconds.
bool RunUntil(const std::function<bool()>& condition)
{
    for (int step = 0; step < 1000 && !condition(); ++step)
        RunFor(10);
    // The condition is asked once more even after it has come true, so it must bear being called
    // again.
    return condition();
}

// Shows the curve without waiting for it.
class Curve : public AnimationPlayer {
public:
    Curve(int from, int to, int duration)
    {
        SetFromValue(from);
        SetToValue(to);
        SetDuration(duration);
        // The two ratios add up to 1: there is no stretch of even speed between speeding up and
        // slowing down.
        SetAccelRatio(0.3);
        SetDecelRatio(0.7);
    }

    void Start() { AnimationPlayer::Begin(); }
    int At(double milliseconds)
    {
        elapsed_ = milliseconds;
        return ValueNow();
    }
    int Duration() const { return duration_; }
};

} // namespace

TEST_CASE("Timers run as often as asked, and never for an owner that is gone")
{
    nbase::WeakCallbackFlag owner;
    int once = 0, three = 0, forever = 0, dropped = 0, at_once = 0;
    TimerQueue* queue = TimerQueue::Instance();
    // Read before the timers are added, so that the time measured is no shorter than theirs and
    // the upper bounds below hold.
    const gint64 start = g_get_monotonic_time();
    // The last two numbers are the interval in milliseconds and the count, where 0 runs once, as 1
    // would be expected to.
    queue->AddTimer(
        owner.GetWeakFlag(), [&] { ++once; }, 20, 0);
    queue->AddTimer(
        owner.GetWeakFlag(), [&] { ++three; }, 5, 3);
    queue->AddTimer(
        owner.GetWeakFlag(), [&] { ++forever; }, 20, TimerQueue::kForever);
    queue->AddTimer(
        owner.GetWeakFlag(), [&] { ++at_once; }, 0, TimerQueue::kForever);
    {
        // This owner is gone before the loop turns for the first time, so its timer is due only
        // when nobody is left to call.
        nbase::WeakCallbackFlag gone;
        queue->AddTimer(
            gone.GetWeakFlag(), [&] { ++dropped; }, 5);
    }
    CHECK(RunUntil([&] { return forever >= 10; }));
    const gint64 milliseconds = (g_get_monotonic_time() - start) / 1000;
    CHECK(once == 1);
    CHECK(three == 3);
    // After 205 ms at most 205 / 20 + 1 = 11 runs are allowed. A busy machine may make fewer, so
    // there is no lower bound.
    CHECK(forever <= milliseconds / 20 + 1);
    CHECK(at_once <= milliseconds / 15 + 1); // no more often than a frame
    CHECK(dropped == 0);

    owner.Cancel();
    const int before = forever;
    // Three intervals of the timer, enough for a run if it were still alive.
    RunFor(60);
    CHECK(forever == before);
}

TEST_CASE("A timer whose callback runs a loop of its own goes on in that loop")
{
    nbase::WeakCallbackFlag owner;
    int runs = 0;
    bool went_on = false;
    TimerQueue::Instance()->AddTimer(
        owner.GetWeakFlag(),
        [&] {
            // The first run stays in here until three more have come, which only the inner loop
            // can bring. Without them RunUntil gives up and went_on stays false.
            if (++runs == 1)
                went_on = RunUntil([&] { return runs >= 4; });
        },
        5, TimerQueue::kForever);
    RunUntil([&] { return runs > 0; });
    CHECK(went_on);
}

TEST_CASE("Animations speed up and slow down")
{
    Curve fade(0, 255, 250);
    fade.Start();
    // The values fit a speed that rises evenly for 0.3 * 250 = 75 ms and then falls evenly for 175
    // ms. Its peak is 2 * 255 / 250 = 2.04 per ms, so at 75 ms the way is 75 * 2.04 / 2 = 76.5,
    // cut to 76.
    const struct {
        double milliseconds;
        int value;
    } cases[] = {{50, 34}, {75, 76}, {100, 123}, {125, 163}, {200, 240}, {249, 254}, {250, 255}};
    for (const auto& [milliseconds, value] : cases)
        CHECK(fade.At(milliseconds) == value);

    SUBCASE("Turning round takes as long as the way so far")
    {
        fade.At(100);
        fade.PlayForward(); // it has run before
        fade.At(100);
        int first = -1;
        // Keeps the first value and ignores later ones; -1 means none yet. No loop runs before the
        // checks, so PlayBackward itself has to make this step.
        fade.SetStepCallback([&first](int value) { first = first < 0 ? value : first; });
        fade.PlayBackward();
        CHECK(first >= 57);
        CHECK(first <= 59);
    }
    SUBCASE("The duration follows from the distance")
    {
        Curve growth(0, 300, AnimationPlayer::kComputedDuration);
        growth.SetAccelFactor(0.00084);
        growth.Start();
        // This fits the square root of 300 / (0.3 * 0.00084), about 1091.1, cut to a whole number.
        CHECK(growth.Duration() == 1091);
    }
}

TEST_CASE("The end may start the animation again, or destroy it")
{
    auto player = std::make_unique<Curve>(0, 10, 30);
    std::vector<int> values;
    int ends = 0;
    player->SetStepCallback([&](int value) { values.push_back(value); });
    player->SetDoneCallback([&] {
        // The second end destroys the player while it is still making this call, so it must not
        // touch itself afterwards.
        if (++ends == 1)
            player->PlayFromStart();
        else
            player.reset();
    });
    player->PlayForward();
    CHECK(RunUntil([&] { return !player; }));
    CHECK(ends == 2);
    CHECK(values.back() == 10);
}
