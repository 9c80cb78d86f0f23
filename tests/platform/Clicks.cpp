/*
 * Plays series of mouse presses into Clicks and checks whether each counts as a first press, the
 * second of a pair, or a stray one that nobody should get. The verdict depends on time, distance,
 * button, window and the thing that lies under the pointer, which Find supplies in place of real
 * windows. In the table each press is judged and then released, as the time of the release counts
 * for the next one; the second test leaves the releases out and uses Forget.
 */
#include "platform/window/x11/Clicks.h"

#include <doctest/doctest.h>

#include <memory>
#include <vector>

using namespace platform;
using x11::Clicks;

namespace {

// The order matters to Find: Arrow and Switched are used as indices, and the comparison with
// Poster takes in OtherWindow too.
enum Scene { Arrow, Switched, Poster, OtherWindow, Nothing };

struct Press {
    int at;   // milliseconds
    int held; // milliseconds
    int x;
    Scene scene; // as it is by then
    Clicks::Kind kind;
};

struct Case {
    const char* what;
    std::vector<Press> presses;
};

constexpr int kEdge = 100; // between the arrow and its neighbour

ClickTarget Find(Scene scene, int x)
{
    // Static, so that the same scene gives the same pointer in each call. Arrow and Switched
    // differ in the thing but share a rectangle, as when a button is swapped for its other state.
    static const std::shared_ptr<void> things[] = {std::make_shared<int>(), std::make_shared<int>(),
                                                   std::make_shared<int>(), std::make_shared<int>()};
    if (scene == Nothing)
        return {};
    if (scene >= Poster)
        return {things[2], {0, 0, 500, 500}};
    if (x >= kEdge)
        return {things[3], {kEdge, 0, 200, 50}};
    return {things[scene], {0, 0, kEdge, 50}};
}

} // namespace

TEST_CASE("Of two quick presses the second is for what lay there at the first one, or for nothing")
{
    constexpr auto First = Clicks::Kind::First;
    constexpr auto Second = Clicks::Kind::Second;
    constexpr auto Stray = Clicks::Kind::Stray;
    // The rows try the limits from both sides. A move from 50 to 60 still makes a pair, one to 61
    // does not; 97 and 103 are close but lie on two things. For strays the pause counts from the
    // last release: the slow hand lets go at 500 and presses at 1050, 550 later, while the look
    // lasts from 50 to 700. A stray press starts the pause anew, so the one at 1000 is stray again
    // after 450.
    const Case cases[] = {
        {"a double click", {{0, 50, 50, Arrow, First}, {200, 50, 60, Arrow, Second}}},
        {"a third one is new", {{0, 50, 50, Arrow, First}, {200, 50, 50, Arrow, Second}, {400, 50, 50, Arrow, First}}},
        {"two clicks", {{0, 50, 50, Arrow, First}, {450, 50, 50, Arrow, First}}},
        {"too far away for one", {{0, 50, 50, Arrow, First}, {200, 50, 61, Arrow, First}}},
        {"the neighbour, please", {{0, 50, 97, Arrow, First}, {200, 50, 103, Arrow, First}}},
        {"the other half of a switch", {{0, 50, 50, Arrow, First}, {200, 50, 50, Switched, Second}}},
        {"what the first one has laid bare", {{0, 50, 50, Arrow, First}, {200, 50, 50, Poster, Stray}}},
        {"that of a slow hand", {{0, 500, 50, Arrow, First}, {1050, 50, 50, Poster, Stray}}},
        {"that after a look", {{0, 50, 50, Arrow, First}, {700, 50, 50, Poster, First}}},
        {"who goes on has not looked",
         {{0, 50, 50, Arrow, First}, {500, 50, 50, Poster, Stray}, {1000, 50, 50, Poster, Stray}}},
        {"a window that was below", {{0, 50, 50, Poster, First}, {200, 50, 50, OtherWindow, Stray}}},
        {"the other half of one that nobody heard, and the next one",
         {{0, 50, 50, Nothing, First}, {200, 50, 50, Poster, Stray}, {400, 50, 50, Poster, First}}},
        {"two, of which nobody heard the first", {{0, 50, 50, Nothing, First}, {450, 50, 50, Poster, First}}},
    };
    for (const Case& row : cases) {
        Clicks clicks;
        int number = 0;
        for (const Press& press : row.presses) {
            CAPTURE(row.what);
            CAPTURE(++number);
            // A press at 200 gets 4294967196 and one at 400 gets 100; unsigned subtraction still
            // gives 200 between them.
            const auto time = static_cast<std::uint32_t>(press.at - 300); // it begins again at 0 now and then
            // Poster and OtherWindow show the same thing, so only this number tells them apart. It
            // is never used as a real window.
            const HWND window = reinterpret_cast<HWND>(press.scene == OtherWindow ? 2 : 1);
            const auto find = [&](POINT place) { return Find(press.scene, place.x); };
            CHECK(clicks.Judge({window, 1, {press.x, 20}, time, 10}, find) == press.kind);
            clicks.Release(time + static_cast<std::uint32_t>(press.held));
        }
    }
}

TEST_CASE(
    "After a stroke or a turn of the wheel a press in the same window is a new one, and so is one of another button")
{
    Clicks clicks;
    std::uint32_t time = 0;
    // Each press comes 100 ms after the last and at the same place, so only the button, the
    // window, the scene or Forget can make a difference.
    const auto press = [&](unsigned button, Scene scene) {
        const HWND window = reinterpret_cast<HWND>(scene == OtherWindow ? 2 : 1);
        return clicks.Judge({window, button, {}, time += 100, 10}, [&](POINT) { return Find(scene, 0); });
    };
    press(1, Arrow);
    CHECK(press(3, Arrow) == Clicks::Kind::First);
    clicks.Forget();
    CHECK(press(3, Arrow) == Clicks::Kind::First);
    CHECK(press(3, Arrow) == Clicks::Kind::Second);
    clicks.Forget();
    // Without the Forget before it, this press on a changed scene would be stray.
    CHECK(press(3, Poster) == Clicks::Kind::First);
    clicks.Forget();
    // Forget helps only within the same window; in another one the press is still stray.
    CHECK(press(3, OtherWindow) == Clicks::Kind::Stray);
}
