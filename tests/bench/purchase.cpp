// From the click that asks for membership until the goods and the price stand on the screen: the middle one of nine.

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "tests/bench/Measure.h"
#include "tests/e2e/Viewer.h"

namespace {

constexpr std::uint32_t kGold = 0xEAC788; // the middle of the button that pays

// Clicks again until the card with the entry is there, giving it a second after each click and 20
// seconds in all.
bool OpenCard(e2e::Viewer& viewer)
{
    return e2e::WaitUntil([&] { return viewer.Click("vip_recharge_btn") && viewer.reader.Find("go_vip", 1000); },
                          20000);
}

// Done only when the pay button is gone, not as soon as the click is made.
bool Leave(e2e::Viewer& viewer)
{
    return viewer.Click("wnd_close") && e2e::WaitUntil([&] { return !viewer.reader.Find("pay_btn", 0); });
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    e2e::Client client;
    // The first time only tells where to look.
    if (!viewer.MainWindow() || !OpenCard(viewer) || !viewer.Click("go_vip") || !viewer.reader.Find("pay_btn_price"))
        return 1;
    // Found once and used for all rounds, so the window has to open in the same place each time.
    const RECT button = viewer.reader.Find("pay_btn").Place();
    const int middle = (button.left + button.right) / 2;
    // One pixel near the button's upper edge, within 16 of the gold, is quick to read and needs no
    // search through the controls.
    const auto stands = [&] {
        return desktop::IsNear(viewer.screen.Look({middle, button.top + 4, middle + 1, button.top + 5}).At(0, 0), kGold,
                               16);
    };

    std::vector<double> times;
    while (times.size() < 9) {
        // The gold must have left the screen first, or the old window would end the next
        // measurement at once.
        if (!Leave(viewer) || !e2e::WaitUntil([&] { return !stands(); }) || !OpenCard(viewer))
            return 1;
        const RECT entry = viewer.reader.Find("go_vip").Place();
        viewer.screen.MoveMouse({entry.left + 20, entry.top + 10});
        viewer.screen.Press();
        // The clock starts between press and release, since it is the release that completes the
        // click.
        const auto start = std::chrono::steady_clock::now();
        const auto passed = [&] {
            return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        };
        viewer.screen.Release();
        while (!stands()) {
            if (passed() > 10000)
                return 1;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        times.push_back(passed());
    }
    std::ranges::sort(times);
    bench::Print("purchase_window_ms", times[times.size() / 2], "ms");
}
