/*
 * Finds and closes what lies over the main window, changes the language, and tries the settings
 * and the refresh button. CloseWindows works in turns: it brings the windows forward, lists the
 * visible close buttons with what covers them, and clicks one that can be reached. Windows are
 * known both to the desktop and to the reader of controls, and names and rectangles link the two
 * views. Failures throw by Expect, with the names of the buttons concerned.
 */
#include "tests/soak/Checks.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <tuple>

#include "platform/window/Window.h"
#include "tests/e2e/Pages.h"
#include "utility/String.h"

using e2e::MiddleOf;
using e2e::WaitUntil;

namespace soak {

namespace {

// The order matters: CloseWindows searches from the end, so within one window later names are
// clicked before earlier ones, and OK before Cancel.
constexpr const char* kClosers[] = {"msg_box_btn_cancel", "msg_box_btn_ok", "wnd_close", "btn_close",
                                    "closebtn",           "close_btn",      "close",     "small_window_close",
                                    "close_player_btn"};

struct Closer {
    std::string name;
    POINT place;
    std::string covered_by; // another window, which a click there reaches

    // covered_by is left out, so a button that merely comes free is neither new nor a sign that a
    // click has worked.
    bool operator==(const Closer& other) const
    {
        return std::tie(name, place.x, place.y) == std::tie(other.name, other.place.x, other.place.y);
    }
};

bool IsSame(const RECT& a, const RECT& b)
{
    return std::tie(a.left, a.top, a.right, a.bottom) == std::tie(b.left, b.top, b.right, b.bottom);
}

// Empty when a click on the button's middle reaches its own window. Other windows are compared by
// name first; only then do rectangles decide, beginning with the parents of the button.
std::string WhatCovers(const Run& run, const desktop::Element& window, const desktop::Element& button)
{
    const HWND reached = run.desk.WindowAt(MiddleOf(button));
    const std::vector<desktop::Element> windows = run.viewer.reader.Windows();
    const auto is_reached = [&](const desktop::Element& other) { // two may have the same place
        return other.Id() != window.Id() && platform::FindWindow(utility::string::s2ws(other.Id()), {}) == reached;
    };
    if (const auto other = std::ranges::find_if(windows, is_reached); other != windows.end())
        return other->Id();
    const RECT place = platform::GetWindowRect(reached);
    for (desktop::Element above = button.Parent(); above; above = above.Parent())
        if (IsSame(above.Place(), place))
            return {};
    // Nothing in the button's own line of parents fits, so a window of the same size and place is
    // blamed, or else something that the reader does not list.
    const auto other = std::ranges::find_if(windows, [&](const auto& other) { return IsSame(other.Place(), place); });
    return other != windows.end() ? other->Id() : "another program";
}

// The newest window last.
std::vector<Closer> FindClosers(const Run& run)
{
    std::vector<Closer> closers;
    for (const desktop::Element& window : run.viewer.reader.Windows())
        for (const char* name : kClosers)
            for (const desktop::Element& button : window.FindAll(name))
                if (button.Has("showing"))
                    closers.push_back({window.Id() + "'s " + name, MiddleOf(button), WhatCovers(run, window, button)});
    return closers;
}

// Only a player that the desktop lists and that covers exactly 1920 by 1080 counts.
bool FillsScreen(const Run& run)
{
    const HWND player = run.Listed(kPlayer);
    return player && IsSame(platform::GetWindowRect(player), {0, 0, 1920, 1080});
}

// The player over the main window, with its bars, and what tells us of faults over both.
void ShowWindows(Run& run)
{
    for (const wchar_t* name : {kMainWindow, kPlayer, L"ZQClientReportUI"}) {
        const HWND window = run.Listed(name);
        if (!window)
            continue;
        // The later names end up above the earlier ones. The mouse goes to two points, so it moves
        // inside the window even if it was resting on the first.
        run.desk.Activate(window);
        WaitUntil([&] { return run.desk.ActiveWindow() == window; }, 2000);
        const RECT place = platform::GetWindowRect(window);
        run.viewer.screen.MoveMouse({place.left + 150, place.top + 60});
        run.viewer.screen.MoveMouse({place.left + 155, place.top + 65});
    }
}

// Beginnings of English sentences, so these failures are recognised only while the client speaks
// English.
constexpr const char* kFailures[] = {"The page did not load", "The service does not answer", "No connection",
                                     "That did not work"};

std::string SentenceOfFailure(const Run& run)
{
    for (const desktop::Element& window : run.viewer.reader.Windows())
        for (const desktop::Element& control : window.FindShowing())
            for (const std::string text = control.Text(); const char* failure : kFailures)
                if (text.starts_with(failure))
                    return text;
    return {};
}

} // namespace

// Ends when no close button shows and the desktop lists no player. Each of the 60 tries presses
// Escape, waits for new buttons to settle, or clicks one.
void CloseWindows(Run& run)
{
    std::vector<Closer> known;
    int escapes = 0;
    for (int tries = 0; tries < 60; ++tries) {
        ShowWindows(run);
        const std::vector<Closer> closers = FindClosers(run);
        if (closers.empty() && !run.Listed(kPlayer))
            return;
        // Escape is limited to five tries while buttons show in full screen; after that the
        // buttons are used. Without any button it is pressed each time.
        if (closers.empty() || (FillsScreen(run) && escapes++ < 5)) { // in full screen it has no such button
            run.viewer.screen.Key("Escape");
            WaitUntil([&] { return !FillsScreen(run); }, 1000);
            continue;
        }
        // What has come by itself takes no click in its first moment.
        const auto is_known = [&](const Closer& closer) { return std::ranges::count(known, closer) > 0; };
        // With A and B known, closing B lets A be clicked in the next try. If C comes instead, all
        // are noted and looked at again after 600 milliseconds. A button that has moved counts as
        // new.
        if (!std::ranges::all_of(closers, is_known)) {
            known = closers;
            std::this_thread::sleep_for(std::chrono::milliseconds(600));
            continue;
        }
        // Backwards, so the newest window with a free button goes first; a dialog has to go before
        // what lies under it.
        const auto closer = std::ranges::find(closers.rbegin(), closers.rend(), "", &Closer::covered_by);
        std::string covered;
        for (const Closer& other : closers)
            if (!other.covered_by.empty())
                covered += "; " + other.name + " lies under " + other.covered_by;
        const bool can_close = closer != closers.rend();
        if (can_close) {
            run.Say("close by " + closer->name);
            run.viewer.screen.Click(closer->place);
        }
        // Any change in the list will do, not only the loss of the clicked button. When all are
        // covered nothing is clicked, but they still get 10 seconds to change.
        Expect(WaitUntil([&] { return FindClosers(run) != closers; }, 10000), // some close by themselves
               (can_close ? closer->name + " does nothing" : "nothing can be closed") + covered);
    }
    Expect(false, "windows keep coming");
}

void SpeakLanguage(Run& run, const std::string& code)
{
    // The two sides agree when the language is right already. For any code but "en", every text
    // other than English passes as spoken, so a third language would need another test.
    const bool is_spoken = (run.Seen("main_language_btn", 3000).Text() == "English") == (code == "en");
    if (is_spoken || !run.Click("main_language_btn", 3000) || !run.Seen("languages", 3000))
        return;
    run.Say("choose language " + code);
    run.viewer.reader.FindNow("language_" + code).Press(); // it may have to be scrolled into sight
    // The choice makes the client end. StartClient needs that end to follow the restart; too
    // early, it would take the client for a running one and make a second start.
    WaitUntil([&] { return !run.client->IsRunning(); }, 20000);
    run.StartClient();
}

void SpeakEnglish(Run& run)
{
    // Asked again after the change, because SpeakLanguage returns without a word when its button
    // or list does not come.
    const auto is_english = [&] { return run.Seen("main_language_btn", 60000).Text() == "English"; };
    if (!is_english())
        SpeakLanguage(run, "en");
    Expect(is_english(), "the client does not go back to English");
}

void UseSettings(Run& run)
{
    // A click that opens nothing within 2 seconds is repeated until the 10 seconds are over.
    Expect(WaitUntil([&] { return run.Click("main_setting_btn") && run.Seen("wnd_close", 2000); }, 10000),
           "Settings do not open");
    Expect(run.Click("wnd_close") && WaitUntil([&] { return !run.Seen("wnd_close"); }, 10000), "Settings do not close");
}

void RefreshPage(Run& run)
{
    Expect(run.Click("navigator_101", 30000), "the channels do not come");
    Expect(run.Click("main_refresh_btn"), "there is no refresh button");
    // A poster alone is not enough, as a message of failure may stand beside it; that has to go
    // within the next 15 seconds.
    Expect(static_cast<bool>(run.Seen("poster", 30000)), "the first page stays empty");
    std::string failure;
    Expect(WaitUntil([&] { return (failure = SentenceOfFailure(run)).empty(); }, 15000), "it still says: " + failure);
}

} // namespace soak
