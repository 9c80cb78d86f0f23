/*
 * Opens dialogs, drop-downs and count-downs on a test desktop and checks who gets the input, which
 * result comes back and when the window below can be used again. Each case gives its body to OnUi,
 * which runs it on the client's UI thread with a fresh Shell whose window is the owner. Results
 * come as tasks, so a case lets the loop run with WaitUntil or RunFor before it looks. The waits
 * are tuned to the delays under test; changing one can move a step to the other side of a limit.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <optional>

#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/ui/windows/CountDown.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/LoadingCover.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/shell/Shell.h"
#include "tests/support/ClientThreads.h"

namespace {

// Borrows a layout that contains close_btn. The cases look that control up by name and use it at
// once, so another skin would need one of the same name.
class Dialog : public CDialogWindow {
public:
    std::wstring GetSkinFile() const override { return L"LoadingToastUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"Dialog"; }
};

class DropDown : public CDropDownWindow {
public:
    // Far longer than the cases with a drop-down take, so this time does not run out while they
    // look.
    DropDown() { linger_ = 60000; }
    std::wstring GetSkinFile() const override { return L"NothingUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"DropDown"; }
};

// Being enabled is not enough: a cover may still lie over the window. The point 20 pixels in from
// the corner is away from the middle, where a dialog lies, so it tells whether the ground itself
// is reachable. For a Shell at 100, 100 it is 120, 120, the point the cases click as well.
bool IsFree(HWND window)
{
    const ui::UiRect place = platform::GetWindowRect(window);
    return platform::IsWindowEnabled(window) && platform::WindowFromPoint({place.left + 20, place.top + 20}) == window;
}

// Results come in tasks, which need the client's UI thread.
void OnUi(void (*body)(const Shell&))
{
    // The desktop is made on the calling thread before the client's threads start, so the Shell
    // built on the UI thread finds it ready.
    Shell::Screen();
    ClientThreads::Start();
    // The temporary Shell lives until the body returns, and its window is destroyed right after.
    // The body is a plain function pointer, so the lambda of a case cannot capture anything.
    ClientThreads::OnUi([body] { body(Shell()); });
}

} // namespace

TEST_CASE("However a dialog ends, there is one result and the window below is free again")
{
    OnUi([](const Shell& shell) {
        const struct {
            const char* name;
            std::function<void(Dialog&)> end;
            // Rows that name no result expect Cancelled. Only the first row gives one: its first
            // End wins, so 7 comes back and the 8 is ignored.
            int result = CDialogWindow::Cancelled;
        } cases[] = {
            {"twice", [](Dialog& dialog) { dialog.End(7), dialog.End(8); }, 7},
            {"Esc", [](Dialog&) { Shell::Screen().Key("Escape"); }},
            {"Esc after a click on the dimmed ground",
             [](Dialog&) {
                 // This point is on the owner but outside the dialog. The click must neither end
                 // the dialog nor keep the following Esc from it.
                 Shell::Screen().Click({120, 120}), Shell::Screen().Key("Escape");
             }},
            {"button",
             [](Dialog& dialog) {
                 Shell::Screen().Click(GetScreenRect(*dialog.FindControl(L"close_btn")).GetCenter());
             }},
            {"the desktop", [](Dialog& dialog) { dialog.PostMessage(WM_SYSCOMMAND, SC_CLOSE); }},
            {"destroyed", [](Dialog& dialog) { platform::DestroyWindow(dialog.GetHWND()); }},
        };
        for (const auto& row : cases) {
            INFO(std::string(row.name));
            std::vector<int> results;
            auto* dialog = new Dialog;
            CHECK(dialog->Open(shell.owner, [&](int result) { results.push_back(result); }));
            // The handle is taken now, because the dialog object must not be asked once it has
            // ended.
            const HWND window = dialog->GetHWND();
            CHECK_FALSE(IsFree(shell.owner));
            desktop::RunFor(400); // it fades in
            row.end(*dialog);
            CHECK(desktop::WaitUntil([&] { return !results.empty() && !platform::IsWindow(window); }));
            // Comparing the whole list catches a second result as well as a wrong one.
            CHECK(results == std::vector{row.result});
            CHECK(desktop::WaitUntil([&] { return IsFree(shell.owner); }));
        }
    });
}

TEST_CASE("What comes by itself takes no click and no key that was on its way to something else")
{
    OnUi([](const Shell& shell) {
        desktop::OtherProgram other;
        // Keys go to the active window, so the case starts only when another program, too, sees
        // the owner as active.
        REQUIRE(desktop::WaitUntil([&] { return other.ActiveWindow() == shell.owner; }));
        auto* dialog = new Dialog;
        int results = 0;
        // The owner is in front, so the dialog is already open when this call returns, as the next
        // line requires.
        ShowOnceSeen(shell.owner, [&] { dialog->Open(shell.owner, [&](int) { ++results; }); });
        REQUIRE(platform::IsWindowVisible(dialog->GetHWND()));
        // This key and the click come right after the dialog has appeared, as if meant for what
        // was there before. Both must be lost.
        Shell::Screen().Key("Escape");
        Shell::Screen().Click(GetScreenRect(*dialog->FindControl(L"close_btn")).GetCenter());
        // Long enough for the time in which input is dropped to pass, so the same key counts
        // afterwards.
        desktop::RunFor(600);
        CHECK(results == 0);
        // With no control in focus, a key that presses the focused button has nothing to press.
        CHECK_FALSE(dialog->GetFocusControl());
        Shell::Screen().Key("Escape");
        CHECK(desktop::WaitUntil([&] { return results == 1; }));
    });
}

TEST_CASE("What would end by itself waits for the dialog that lies over it")
{
    OnUi([](const Shell& shell) {
        auto* below = new Dialog;
        auto* above = new Dialog;
        int result = 0;
        REQUIRE(below->Open(shell.owner, [&](int code) { result = code; }));
        // The 100 milliseconds start before the second dialog opens, so they run out while it lies
        // on top.
        EndAfter(*below, 100, [&] { below->End(7); });
        REQUIRE(above->Open(below->GetHWND()));
        const HWND window = above->GetHWND();
        // Five times the delay has passed by the end of this, and the lower dialog still has no
        // result.
        desktop::RunFor(500);
        CHECK(result == 0);
        REQUIRE(platform::IsWindowVisible(window));
        above->End(CDialogWindow::Accepted);
        // The end that was put off is made up for once the upper dialog is gone, and it still
        // gives 7.
        CHECK(desktop::WaitUntil([&] { return result == 7; }, 5000));
    });
}

TEST_CASE("A dialog that follows another keeps the window below covered, and goes along when that grows")
{
    OnUi([](const Shell& shell) {
        auto* first = new Dialog;
        auto* second = new Dialog;
        // The second dialog opens inside the result callback of the first, so the owner must not
        // become free between the two.
        CHECK(first->Open(shell.owner, [&](int) { second->Open(shell.owner); }));
        first->End(0);
        desktop::RunFor(200);
        CHECK_FALSE(platform::IsWindowEnabled(shell.owner));
        CHECK(platform::GetFocus() == second->GetHWND());

        // MoveWindow takes a width and a height, the rectangle below a right and a bottom edge: 50
        // + 1000 = 1050 and 50 + 700 = 750. The window that owns the dialog must cover exactly
        // this, and the dialog's centre is then at 50 + 500 = 550 and 50 + 350 = 400.
        platform::MoveWindow(shell.owner, 50, 50, 1000, 700, true);
        CHECK(ui::UiRect(platform::GetWindowRect(platform::GetOwner(second->GetHWND()))) ==
              ui::UiRect(50, 50, 1050, 750));
        CHECK(GetContentRect(second->GetHWND()).GetCenter() == ui::CPoint(550, 400));
        second->End(0);
        CHECK(desktop::WaitUntil([&] { return IsFree(shell.owner); }));
    });
}

TEST_CASE("What nobody asked for waits while the viewer is elsewhere, in a dialog or a drop-down, or typing")
{
    OnUi([](const Shell& shell) {
        // How long a case watches for something that must not appear. Where nothing else holds a
        // pop-up back, WaitUntil sees it come.
        constexpr int kLook = 1300; // milliseconds
        int shown = 0;
        desktop::OtherProgram other;
        REQUIRE(desktop::WaitUntil([&] { return other.ActiveWindow() == shell.owner; }));
        // The owner reaches from 100 to 900, so this window begins at its right edge and leaves it
        // uncovered.
        const HWND elsewhere = other.Open({900, 100, 1200, 400}, 0x123456);
        // Activation is asked for again at each look, and the value after the comma decides
        // whether to go on.
        CHECK(desktop::WaitUntil([&] { return other.Activate(elsewhere), !IsInFront(shell.owner); }));
        // This one request stays open through the next three obstacles: another program in front,
        // a dialog, and typing.
        ShowUninvited(shell.owner, [&] { ++shown; });
        desktop::RunFor(kLook);
        CHECK(shown == 0);

        // The click brings the owner back to the front, so from here on only the dialog is in the
        // way.
        Shell::Screen().Click({120, 120});
        auto* dialog = new Dialog;
        CHECK(dialog->Open(shell.owner));
        desktop::RunFor(kLook);
        CHECK(shown == 0);

        // Typing holds a pop-up back for longer than kLook. The dialog ends 50 milliseconds after
        // the key, yet nothing has come after another 1300; only the wait that follows sees it.
        Shell::Screen().Key("a");
        desktop::RunFor(50);
        dialog->End(0);
        desktop::RunFor(kLook);
        CHECK(shown == 0);
        CHECK(desktop::WaitUntil([&] { return shown == 1; }));

        auto* menu = new DropDown;
        CHECK(menu->ShowUnder(*ui::Window::FromHandle(shell.owner)->GetRoot()));
        ShowUninvited(shell.owner, [&] { ++shown; });
        desktop::RunFor(kLook);
        CHECK(shown == 1);
        menu->Hide();
        CHECK(desktop::WaitUntil([&] { return shown == 2; }));

        Shell::Screen().MoveMouse({120, 120});
        // While the button is down, none of the four ways to show something may do so. After the
        // release each of them shows once, which takes the count from 2 to 6.
        Shell::Screen().Press(); // and drags a scroll bar, perhaps
        desktop::RunFor(50);
        for (const auto show : {ShowUninvited, ShowOnceSeen, ShowOnceOnTop, ShowOnceLetGo})
            show(shell.owner, [&] { ++shown; });
        desktop::RunFor(kLook);
        CHECK(shown == 2);
        Shell::Screen().Release();
        CHECK(desktop::WaitUntil([&] { return shown == 6; }));
    });
}

TEST_CASE("What goes by itself stays while the mouse comes to it, and a click that is late for it hits nothing else")
{
    OnUi([](const Shell& shell) {
        int clicks_below = 0;
        // Counts the presses that get through to the window below the dialog.
        When(*ui::Window::FromHandle(shell.owner)->FindControl(L"veil"), ui::EventType::ButtonDown,
             [&] { ++clicks_below; });
        std::optional<int> result;
        POINT button;
        // The old result is cleared first, so that a wait cannot take the last dialog's result for
        // the new one's. The position of the button is stored for the steps that follow.
        const auto open = [&] {
            result.reset();
            auto* dialog = new Dialog;
            REQUIRE(dialog->Open(shell.owner, [&](int given) { result = given; }));
            desktop::RunFor(300); // it is laid out
            button = GetScreenRect(*dialog->FindControl(L"close_btn")).GetCenter();
            return dialog;
        };
        const auto end_after = [](Dialog* dialog, int milliseconds) {
            EndAfter(*dialog, milliseconds, [dialog] { dialog->End(7); });
        };
        Shell::Screen().MoveMouse({120, 120});
        // The dialog would end after 800 milliseconds. The mouse reaches the button at 600, so at
        // 1300 it is still open, and the click gives Cancelled instead of 7.
        end_after(open(), 800);
        desktop::RunFor(600);
        Shell::Screen().MoveMouse(button);
        desktop::RunFor(700);
        CHECK_FALSE(result);
        Shell::Screen().Click(button);
        CHECK(desktop::WaitUntil([&] { return result == CDialogWindow::Cancelled; }));

        end_after(open(), 1500); // the mouse rests there
        // A mouse that was there before the dialog opened does not hold it, so it ends in its own
        // time.
        CHECK(desktop::WaitUntil([&] { return result == 7; }, 1900));
        const auto ended = std::chrono::steady_clock::now();
        desktop::RunFor(100);
        Shell::Screen().Click(button);
        desktop::RunFor(100);
        // The click is meant to fall into the short time after the end in which presses are
        // dropped. On a slow machine it may come later and rightly count, so the check applies
        // only below 450 milliseconds.
        if (std::chrono::steady_clock::now() - ended < std::chrono::milliseconds(450))
            CHECK(clicks_below == 0);
        desktop::RunFor(700);
        // The click before may have counted on a slow machine, so the count starts again. By now a
        // click on the same spot must reach the window below.
        clicks_below = 0;
        Shell::Screen().Click(button);
        CHECK(desktop::WaitUntil([&] { return clicks_below == 1; }));

        end_after(open(), 300);
        Shell::Screen().MoveMouse({120, 120}); // it has left
        CHECK(desktop::WaitUntil([&] { return result == 7; }, 1500));
    });
}

TEST_CASE("A window with others to hold is told of its dialog, and again when that goes")
{
    OnUi([](const Shell& shell) {
        struct Parent : CNothingWindow, CModalParentWindow {
            Parent() : CNothingWindow(MainCover) {}
            HWND GetParentHWND() override { return GetHWND(); }
            void DisableForModal() override { ++disabled; }
            void EnableAfterModal() override { --disabled; }
            // A counter rather than a flag, so that a second call of either kind shows.
            int disabled = 0;
        };
        auto* parent = new Parent;
        REQUIRE(CreateWindowLogged(*parent, shell.owner, L"parent", kPopupStyle, "test"));
        auto* dialog = new Dialog;
        CHECK(dialog->Open(parent->GetHWND()));
        CHECK(parent->disabled == 1);
        dialog->End(0);
        // No loop runs between End and this check, so the parent must be told before End returns.
        CHECK(parent->disabled == 0);
    });
}

TEST_CASE("A dialog for a window that another one holds lies over that one")
{
    OnUi([](const Shell& shell) {
        auto* first = new Dialog;
        auto* second = new Dialog;
        CHECK(first->Open(shell.owner));
        // It asks for the same owner, but the first dialog already holds that window, so this one
        // is attached to the first.
        CHECK(second->Open(shell.owner));
        CHECK(BelongsTo(second->GetHWND(), first->GetHWND()));
        CHECK_FALSE(platform::IsWindowEnabled(first->GetHWND()));
        second->End(0);
        // The lower dialog must be usable and have the focus as soon as End returns, before any
        // task runs.
        CHECK(platform::IsWindowEnabled(first->GetHWND()));
        CHECK(platform::GetFocus() == first->GetHWND());
        first->End(0);
        CHECK(desktop::WaitUntil([&] { return IsFree(shell.owner); }));

        auto loading = std::make_unique<CLoadingCover>(shell.owner);
        auto* third = new Dialog; // stays when that goes
        CHECK(third->Open(shell.owner));
        // The cover goes before the dialog that was opened over it, and must not take the dialog
        // or its focus along.
        loading.reset();
        desktop::RunFor(100);
        CHECK(platform::GetFocus() == third->GetHWND());
        third->End(0);
        CHECK(desktop::WaitUntil([&] { return IsFree(shell.owner); }));
    });
}

TEST_CASE("A dialog over a window that is gone is cancelled, and Esc answers a question with no")
{
    OnUi([](const Shell& shell) {
        int result = -1;
        // Open returns false, and the callback still gets its result, so a caller that waits for
        // an answer is not left without one.
        CHECK_FALSE((new Dialog)->Open(nullptr, [&](int given) { result = given; }));
        CHECK(desktop::WaitUntil([&] { return result == CDialogWindow::Cancelled; }));

        std::string answer;
        Confirm(
            shell.owner, {L"STRID_CONFIRM_LOGOUT"}, [&] { answer += "yes"; }, [&] { answer += "no"; });
        // The key goes to whatever has the focus after half a second, which by then is the
        // question. Collecting the answers in one string would also show a second one, as in
        // "nono".
        Soon(500, [] { platform::PostMessage(platform::GetFocus(), WM_KEYDOWN, VK_ESCAPE, 0); });
        CHECK(desktop::WaitUntil([&] { return answer == "no" && IsFree(shell.owner); }));
    });
}

TEST_CASE("A drop-down takes the place of the one before it")
{
    OnUi([](const Shell& shell) {
        // The root control stands for the button that the list belongs to, so the button is as
        // large as the owner.
        const ui::Control& button = *ui::Window::FromHandle(shell.owner)->GetRoot();
        auto* first = new DropDown;
        auto* second = new DropDown;
        CHECK(first->ShowUnder(button));
        CHECK(second->ShowUnder(button));
        CHECK_FALSE(first->IsShown());
        CHECK(second->IsShown());
    });
}

TEST_CASE("A drop-down opens where the screen has room for it")
{
    OnUi([](const Shell& shell) {
        const ui::Control& button = *ui::Window::FromHandle(shell.owner)->GetRoot();
        auto* list = new DropDown;
        // Prepare comes first because the loop sizes the list's window before it is shown.
        REQUIRE(list->Prepare(button));
        const ui::UiRect screen = platform::MonitorFromWindow(shell.owner).work_area;
        // At 100 the list fits below the button. At 100 above the lower edge the button, 40 high,
        // leaves 60 pixels below it, too few for a list of 300, so the list must go above.
        for (const int top : {100, screen.bottom - 100}) {
            platform::SetWindowPos(shell.owner, nullptr, 100, top, 400, 40, SWP_NOZORDER);
            platform::SetWindowPos(list->GetHWND(), nullptr, 0, 0, 200, 300, SWP_NOZORDER | SWP_NOMOVE);
            CHECK(list->ShowUnder(button));
            const ui::UiRect place = GetContentRect(list->GetHWND());
            CHECK(screen.Contains(place));
            CHECK(ui::Intersection(place, GetScreenRect(button)).IsEmpty());
            list->Hide();
        }

        // One that can scroll is no higher than the room.
        const ui::UiRect box{100, 400, 300, 440};
        // Below the box there are 800 - 440 = 360 pixels and above it 400, both too few for 500.
        // The larger side wins, and with 8 pixels kept free the list reaches from 0 to 392.
        CHECK(PlaceList(box, {200, 500}, {0, 0, 1000, 800}) == ui::UiRect(100, 0, 300, 392));
    });
}

TEST_CASE("A count-down goes by the clock and ends once")
{
    OnUi([](const Shell&) {
        CCountDown count_down;
        std::vector<std::int64_t> ticks;
        int ends = 0;
        count_down.Start(
            2300, [&](std::int64_t seconds) { ticks.push_back(seconds); }, [&] { ++ends; });
        CHECK(desktop::WaitUntil([&] { return !count_down.IsRunning(); }));
        // Whole seconds are told, rounded down, so 2300 milliseconds begin with 2.
        CHECK(ticks.front() == 2);
        // The numbers may not rise; the same number twice would pass.
        CHECK(std::ranges::is_sorted(ticks, std::greater()));
        CHECK(ends == 1);
        CHECK_FALSE(count_down.StartUntil(1'900'000'000'000, {}, {})); // no answer has told the service's clock
        // 93784 seconds are one day (86400), two hours (7200), three minutes (180) and 4 seconds.
        CHECK(CCountDown::Format(93784) == L"01:02:03:04");
    });
}
