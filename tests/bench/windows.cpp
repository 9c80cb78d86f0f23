/*
 * Counts how often an idle process with one open window gives up the processor, then times 1000
 * windows from creation to destruction. The idle part runs first, before the mass of windows can
 * leave work behind.
 */
#include <glib.h>
#include <sys/resource.h>

#include <chrono>
#include <cstdio>

#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"

using namespace platform;

namespace {

HWND MakeWindow()
{
    const HWND window = CreateWindow({L"Bench"}, L"bench", WS_POPUP, 0, {100, 100, 500, 400}, nullptr, nullptr);
    ShowWindow(window, SW_SHOW);
    return window;
}

// Voluntary context switches of the whole process since its start, so only the difference of two
// calls says something.
long WakeUps()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_nvcsw;
}

// How often the process wakes while nobody touches its window.
void MeasureIdle()
{
    constexpr int seconds = 5;
    const HWND window = MakeWindow();
    desktop::RunFor(2000); // until the window manager has done its part
    // Ends RunMessageLoop below after the five seconds; the source removes itself, so it fires
    // once.
    g_timeout_add_seconds(
        seconds,
        [](gpointer) -> gboolean {
            PostQuitMessage(0);
            return G_SOURCE_REMOVE;
        },
        nullptr);
    const long before = WakeUps();
    RunMessageLoop();
    // The timer's own wake-up is taken off: 100 before and 111 after make (11 - 1) / 5 = 2.0 per
    // second.
    const long end_of_measurement = 1;
    std::printf("idle_wakeups_per_s %.1f 1/s\n", double(WakeUps() - before - end_of_measurement) / seconds);
    DestroyWindow(window);
}

void MeasureWindows()
{
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 1000; ++i)
        DestroyWindow(MakeWindow());
    GetCursorPos(); // the server has done everything when it answers
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - begin;
    std::printf("windows_1000_s %.2f s\n", passed.count());
}

} // namespace

int main()
{
    const desktop::Desktop screen;
    MeasureIdle();
    MeasureWindows();
}
