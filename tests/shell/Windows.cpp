/*
 * Checks message boxes, toasts and the short time in which clicks are ignored after something has
 * moved. Ask runs a loop of its own and returns only with an answer, so a case arranges the answer
 * with Soon before it calls Ask. The toasts and clicks have no such loop; there the case runs it
 * with WaitUntil or RunFor.
 */
#include <doctest/doctest.h>

#include "ZQClient/ui/windows/LoadingToastWindow.h"
#include "ZQClient/ui/windows/MessageBoxWindow.h"
#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "tests/shell/Shell.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/ScrollableBox.h"

namespace {

ui::CSize ContentSize(const ui::Window& window)
{
    return window.GetWindowPos().GetSize();
}

} // namespace

TEST_CASE("A message box gives the viewer's answer, blocks its owner meanwhile and leaves nothing")
{
    const Shell shell;
    const struct {
        const char* name;
        void (*answer)(CMessageBoxWindow&);
        bool is_ok;
    } cases[] = {
        {"OK", [](CMessageBoxWindow& box) { box.FindControl(L"msg_box_btn_ok")->SendEvent(ui::EventType::Click); },
         true},
        {"Cancel",
         [](CMessageBoxWindow& box) { box.FindControl(L"msg_box_btn_cancel")->SendEvent(ui::EventType::Click); },
         false},
        {"closed by the system", [](CMessageBoxWindow& box) { box.PostMessage(WM_SYSCOMMAND, SC_CLOSE); }, false},
        {"destroyed", [](CMessageBoxWindow& box) { platform::DestroyWindow(box.GetHWND()); }, false},
        {"the client quits", [](CMessageBoxWindow&) { CHECK(CModalWindow::CancelAll()); }, false},
    };
    for (const auto& row : cases) {
        CAPTURE(row.name);
        std::string called;
        auto* box = new CMessageBoxWindow(
            CMessageBoxWindow::OkCancel, L"STRID_SURE_CLEAR_WATCH_HISTORY", L"", L"", L"", [&] { called = "ok"; },
            [&] { called = "cancel"; });
        HWND window = nullptr;
        // This runs inside the loop of Ask, which is why it can see the owner disabled. The
        // captured locals are still there, since Ask has not returned.
        Soon(50, [&] {
            window = box->GetHWND();
            CHECK_FALSE(platform::IsWindowEnabled(shell.owner));
            row.answer(*box);
        });
        CHECK(CMessageBoxWindow::Ask(box, shell.owner) == row.is_ok);
        // Rules out the wrong callback only; a box that ends without calling either one passes.
        CHECK(called != (row.is_ok ? "cancel" : "ok"));
        CHECK(platform::IsWindowEnabled(shell.owner));
        // After Ask only the handle is used, because the window is gone.
        CHECK_FALSE(platform::IsWindow(window));
    }
    // False means that there was no modal window left to cancel.
    CHECK_FALSE(CModalWindow::CancelAll());
}

TEST_CASE("A question that nobody has answered when the session ends means no")
{
    const Shell shell;
    auto* box = new CMessageBoxWindow(L"STRID_SURE_CLEAR_WATCH_HISTORY");
    // The quit arrives while the box is open, so Ask has to end without an answer.
    Soon(50, [] { platform::PostQuitMessage(0); });
    CHECK_FALSE(CMessageBoxWindow::Ask(box, shell.owner));
    MSG message;
    // Ask must leave the quit for the loop around it. If it kept the message to itself, this loop
    // would go on waiting.
    while (platform::GetMessage(message)) // the loop further out ends, too
        platform::DispatchMessage(message);
}

TEST_CASE("A message box stays over the middle of a window that gets another size")
{
    const Shell shell;
    auto* box = new CMessageBoxWindow(L"STRID_SURE_DELETE");
    Soon(50, [&] {
        // The owner's centre moves to 40 + 350 = 390 and 40 + 250 = 290. The box is checked at
        // once, so it has to move along with the owner and not in a later task.
        platform::SetWindowPos(shell.owner, nullptr, 40, 40, 700, 500, SWP_NOZORDER);
        const ui::UiRect owner = platform::GetWindowRect(shell.owner);
        CHECK(ui::UiRect(platform::GetWindowRect(box->GetHWND())).GetCenter() == owner.GetCenter());
        box->PostMessage(WM_SYSCOMMAND, SC_CLOSE);
    });
    CHECK_FALSE(CMessageBoxWindow::Ask(box, shell.owner));
}

TEST_CASE("A loop inside another one keeps the outer one's answer")
{
    const Shell shell;
    auto* outer = new CMessageBoxWindow(L"STRID_SURE_DELETE");
    bool inner_answer = true;
    Soon(50, [&] {
        auto* inner = new CMessageBoxWindow(L"STRID_SURE_DELETE_ALL");
        Soon(50, [&, inner] {
            // The outer box gets its OK while the inner loop is still running, and the inner one
            // is cancelled 50 milliseconds later. If both shared one answer, the later no would
            // replace the outer yes. The event is sent directly, as the outer window takes no
            // clicks meanwhile.
            outer->FindControl(L"msg_box_btn_ok")->SendEvent(ui::EventType::Click);
            Soon(50, [inner] { inner->FindControl(L"msg_box_btn_cancel")->SendEvent(ui::EventType::Click); });
        });
        inner_answer = CMessageBoxWindow::Ask(inner, outer->GetHWND());
    });
    CHECK(CMessageBoxWindow::Ask(outer, shell.owner));
    CHECK_FALSE(inner_answer);
}

TEST_CASE("A message box and toasts are as large as their text needs")
{
    const Shell shell;
    // Creates the window, reads its size and destroys it, so one that is passed in cannot be used
    // again.
    const auto size = [&](auto* window) {
        CreateWindowLogged(*window, shell.owner, L"test", kPopupStyle, "test");
        const ui::CSize content = ContentSize(*window);
        platform::DestroyWindow(window->GetHWND());
        return content;
    };
    const ui::CSize plain = size(new CMessageBoxWindow(L"STRID_SURE_CLEAR_WATCH_HISTORY"));
    const ui::CSize extra = size(new CMessageBoxWindow(0, L"STRID_SURE_CLEAR_WATCH_HISTORY",
                                                       L"STRID_SURE_CLEAR_WATCH_HISTORY_EX", L"", L"", {}, {}));
    CHECK(plain.cx == 437);
    CHECK(plain.cy > 136 + 16);
    // The second text makes the box higher by more than 16 + 14 = 30 pixels.
    CHECK(extra.cy > plain.cy + 16 + 14);

    CHECK(size(new CToastWindow(L"", L"Yes")) == ui::CSize(100, 38));
    const ui::CSize long_toast = size(new CToastWindow(L"", L"A text that needs more than one line of this toast"));
    // The toast grows to at most 168 + 32 = 200 pixels across; after that the text wraps, which
    // makes it higher than the 38 of a single line.
    CHECK(long_toast.cx <= 168 + 32);
    CHECK(long_toast.cy > 38);
    auto* without_icon = new CToastWithIconWindow(L"STRID_DELETE_SUCCESS", L"");
    // Set before the window is created, because the size follows from it: 72 high without the
    // icon, 144 with it.
    without_icon->noIcon = 1;
    CHECK(size(without_icon) == ui::CSize(144, 72));
    CHECK(size(new CToastWithIconWindow(L"STRID_DELETE_SUCCESS", L"")) == ui::CSize(144, 144));
}

TEST_CASE("A toast goes away by itself; a loading toast stays until somebody closes it")
{
    const Shell shell;
    auto* toast = new CToastWindow(L"STRID_DELETE_SUCCESS", L"", 300);
    CToastWindow::Show(toast, shell.owner);
    const HWND toast_window = toast->GetHWND();
    CHECK(platform::IsWindowVisible(toast_window));
    CHECK(desktop::WaitUntil([&] { return !platform::IsWindow(toast_window); }, 3000));

    std::string told;
    // The callback given here runs before those added to close_callbacks, and all have run when
    // the click event returns.
    auto* loading = new CLoadingToastWindow(true, L"STRID_LOADING", [&] { told += "first "; });
    loading->close_callbacks.push_back([&] { told += "second"; });
    CreateWindowLogged(*loading, shell.owner, L"loading", kPopupStyle, "test");
    loading->ShowWindow();
    const HWND window = loading->GetHWND();
    // Longer than the 300 milliseconds after which the toast above was due to go.
    desktop::RunFor(400);
    CHECK(platform::IsWindow(window));
    loading->FindControl(L"close_btn")->SendEvent(ui::EventType::Click);
    CHECK(told == "first second");
    CHECK(desktop::WaitUntil([&] { return !platform::IsWindow(window); }));
}

TEST_CASE("Half a second after something has moved clicks count again, but not the other half of one that was lost")
{
    const Shell shell;
    desktop::Desktop& screen = Shell::Screen();
    auto* part = new ui::VScrollableBox; // like the navigation bar
    auto* button = new ui::Button;
    part->ApplyAttributeList(LR"(width="stretch" height="stretch")");
    button->ApplyAttributeList(LR"(width="stretch" height="stretch" bkcolor="#FF3DDBC4")");
    part->Add(button);
    ui::Window::FromHandle(shell.owner)->GetRoot()->Add(part);
    int clicks = 0;
    // Counts and returns true in one expression, since the count is above zero after the
    // increment.
    button->AttachClick([&](ui::EventArgs*) { return ++clicks > 0; });
    // Waiting for the button's own colour makes sure that it is on the screen before the first
    // click.
    REQUIRE(desktop::WaitUntil([&] { return screen.ColorAt(300, 300) == 0x3DDBC4; }));
    screen.Click({300, 300});
    REQUIRE(desktop::WaitUntil([&] { return clicks == 1; }));

    // Three ways to hold clicks back: for one control, for the whole window and for an area of the
    // screen. The same presses must have the same effect with each.
    const std::pair<std::string, std::function<void()>> holds[] = {
        {"a part of the window", [&] { HoldClicks(*part); }},
        {"all of it", [&] { ShowByItself([&] { HoldClicks(shell.owner); }); }},
        {"what lay over it", [&] { platform::IgnorePresses(platform::GetWindowRect(shell.owner)); }}};
    for (const auto& [what, hold] : holds) {
        CAPTURE(what);
        desktop::RunFor(700); // or the next click belongs to the last one
        clicks = 0;
        hold();
        const auto press_after = [&](int milliseconds) {
            desktop::RunFor(milliseconds);
            screen.PressAgain();
            screen.Release();
        };
        // The first press comes 330 milliseconds after the hold, within the half second, and is
        // lost. The second comes at 550, when clicks count again, but only 220 after the first, so
        // it is the other half of a double click and does not count either.
        press_after(330);
        press_after(220);
        desktop::RunFor(300);
        CHECK(clicks == 0); // one half of a double click came too early, and the other is none
        // Another 300 milliseconds have passed since the last press, so this one starts a new
        // click and must arrive.
        press_after(0);
        CHECK(desktop::WaitUntil([&] { return clicks > 0; }, 3000));
    }
}
