/*
 * Checks on a running desktop how dialogs are stacked, who gets the keys, and what happens when
 * windows are minimised or other programs step in. A Family is a window with a side bar, a cover
 * and a dialog, each in its own colour, so that one pixel tells which of them lies on top. The
 * window manager acts in its own time: the tests poll for what should happen, and where nothing
 * should happen they let events run for a while before they look.
 */
#include "platform/window/Dialogs.h"

#include <doctest/doctest.h>

#include "tests/desktop/OtherProgram.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

constexpr std::uint32_t Blue = 0xFF0000FF;
constexpr std::uint32_t Green = 0xFF00FF00;
constexpr std::uint32_t Red = 0xFFFF0000;
constexpr std::uint32_t White = 0xFFFFFFFF;

bool Shows(POINT place, std::uint32_t color)
{
    // The alpha byte is cut off, since the screen gives only red, green and blue.
    return WaitUntil([&] { return TheDesktop().ColorAt(place.x, place.y) == (color & 0xFFFFFF); });
}

// A window of the desktop with a side bar, and a dialog over a cover.
struct Family {
    // With {100, 100} the side bar covers x from 300 to 400 and the dialog 200 to 350. The point
    // in_dialog is {320, 250} and beside_it {380, 380}, so both lie over the side bar, and it
    // would turn them green if it came to the top.
    explicit Family(POINT at)
        : head({at.x, at.y, at.x + 300, at.y + 300}, Blue),
          side_bar({at.x + 200, at.y, at.x + 300, at.y + 300}, Green, WS_POPUP, 0, head),
          cover({at.x, at.y, at.x + 300, at.y + 300}, Red, WS_POPUP, 0, head),
          dialog({at.x + 100, at.y + 100, at.x + 250, at.y + 200}, White, WS_POPUP, 0, cover),
          in_dialog{at.x + 220, at.y + 150},
          beside_it{at.x + 280, at.y + 280}
    {
        head.Show();
        ShowWindow(side_bar, SW_SHOWNOACTIVATE);
    }
    void OpenDialog()
    {
        // The cover gets its place above the side bar before it is shown; the dialog follows
        // because the cover owns it.
        LieOverAll(cover);
        // With these three disabled, the dialog is the only one of the family that takes clicks
        // and keys.
        for (const HWND held : {HWND{cover}, HWND{side_bar}, HWND{head}})
            EnableWindow(held, false);
        ShowWindow(cover, SW_SHOWNOACTIVATE);
        dialog.Show();
        SetFocus(dialog);
    }
    bool ShowsDialog() const { return Shows(in_dialog, White) && Shows(beside_it, Red); }

    // Owners stand before what they own, so the owned windows are destroyed first.
    TestWindow head;
    TestWindow side_bar;
    TestWindow cover;
    TestWindow dialog;
    POINT in_dialog;
    POINT beside_it;
};

bool IsInFront(HWND window)
{
    // Both have to agree, as the window in front need not be the one with the keys.
    return WaitUntil([&] { return GetForegroundWindow() == window && GetFocus() == window; });
}

} // namespace

TEST_CASE("a dialog lies over all that is in its window, whatever comes or comes back")
{
    auto& screen = TheDesktop();
    Family player({100, 100});
    player.OpenDialog();
    CHECK(player.ShowsDialog());

    ShowWindow(player.side_bar, SW_HIDE);
    ShowWindow(player.side_bar, SW_SHOWNOACTIVATE);
    // The right picture is there already, so a check at once would pass before the side bar had a
    // chance to rise.
    desktop::RunFor(200);
    CHECK(player.ShowsDialog());

    ShowWindow(player.head, SW_MINIMIZE);
    CHECK(WaitUntil([&] { // or the click would follow the old picture
        const std::uint32_t color = 0xFF000000 | screen.ColorAt(player.in_dialog.x, player.in_dialog.y);
        return color != White && color != Red && color != Green && color != Blue;
    }));
    ShowWindow(player.head, SW_RESTORE);
    CHECK(player.ShowsDialog());
    screen.Click(player.in_dialog);
    CHECK(WaitUntil([&] { return player.dialog.Got(WM_LBUTTONDOWN); }));
}

TEST_CASE("who wants a window that a dialog holds from another one gets the dialog, with its window restored")
{
    auto& screen = TheDesktop();
    Family main({100, 100});
    Family player({500, 100});
    TestWindow notice({120, 350, 280, 390}, Red, WS_POPUP, 0, main.head);
    notice.Show(); // it asks for nothing
    player.OpenDialog();
    // Now the dialog of player holds main as well, though main does not own it.
    EnableWindow(main.head, false);
    REQUIRE(IsInFront(player.dialog));
    desktop::OtherProgram other;
    // The request is repeated in each round until this program has lost the keys.
    CHECK(WaitUntil([&] { return other.Activate(main.head), GetFocus() == nullptr; }));
    // For the desktop the disabled window is the active one, yet it got no focus in the check
    // before.
    CHECK(WaitUntil([&] { return other.ActiveWindow() == main.head; }));
    screen.Click({120, 120});
    CHECK(IsInFront(player.dialog));

    ShowWindow(player.head, SW_MINIMIZE);
    desktop::RunFor(700); // and it stays so, though the window manager turns to the other
    CHECK(IsIconic(player.head));
    // The click lands on main, which is disabled, and has to bring back the minimised player along
    // with its dialog.
    screen.Click({120, 120});
    CHECK(IsInFront(player.dialog));
    CHECK(player.ShowsDialog());

    ShowWindow(player.head, SW_MINIMIZE);
    // The same wish, this time from the program itself and not from the mouse.
    SetForegroundWindow(main.head);
    CHECK(IsInFront(player.dialog));
}

TEST_CASE("a dialog that comes while its window is not in front waits there for the keys")
{
    auto& screen = TheDesktop();
    desktop::OtherProgram other;
    // Turns away from the window, opens its dialog, makes sure that it takes neither the front nor
    // a place of its own among the managed windows, and then turns back. The pauses let the window
    // manager finish, so that a late change would be noticed.
    const auto go_on = [&](Family& late, const char* how, auto&& elsewhere, auto&& back) {
        INFO(std::string(how));
        elsewhere();
        desktop::RunFor(300);
        late.OpenDialog();
        desktop::RunFor(700);
        CHECK(GetForegroundWindow() != late.dialog);
        CHECK(std::ranges::count(other.ManagedWindows(), HWND{late.dialog}) == 0); // alone on the desktop
        back();
        CHECK(IsInFront(late.dialog));
        CHECK(late.ShowsDialog());
    };
    {
        // Each case has its own block, so its windows are gone before the next one starts. This
        // player begins at x 300 and leaves {120, 120} to main.
        Family main({100, 100});
        Family player({300, 100});
        go_on(
            main, "another window of ours", [&] { SetForegroundWindow(player.head); },
            [&] {
                screen.Click({120, 120});
            });
    }
    {
        Family main({100, 100});
        HWND editor = nullptr;
        go_on(
            main, "another program",
            [&] {
                editor = other.Open({300, 100, 700, 500}, 0x123456);
                // No window of this program is in front once the other one has taken over.
                CHECK(WaitUntil([&] { return other.Activate(editor), GetForegroundWindow() == nullptr; }));
            },
            [&] {
                CHECK(other.ActiveWindow() == editor);
                screen.Click({120, 120});
                // The editor covers both points that ShowsDialog looks at, so it has to go before
                // that check.
                other.Close(editor);
            });
    }
    {
        Family main({100, 100});
        go_on(
            main, "minimised", [&] { ShowWindow(main.head, SW_MINIMIZE); },
            [&] {
                CHECK_FALSE(screen.ColorAt(main.in_dialog.x, main.in_dialog.y) == 0xFFFFFF);
                ShowWindow(main.head, SW_RESTORE);
            });
    }
}

TEST_CASE("what lies over a dialog that reaches out of its window takes no keys from others, and lies below them")
{
    auto& screen = TheDesktop();
    desktop::OtherProgram other;
    // The purchase window reaches 100 beyond its owner on the left and on the right. The editor
    // lies inside it and leaves a border free, where {580, 380} can be clicked. The points {350,
    // 250} and {270, 250} are both under the editor, the first in the dialog and the second on the
    // cover, outside head.
    TestWindow head({300, 100, 500, 300}, Blue);
    TestWindow purchase({200, 100, 600, 400}, Green, WS_POPUP, 0, head);
    TestWindow cover({200, 100, 600, 400}, Red, WS_POPUP, 0, purchase);
    TestWindow sign_in({300, 200, 400, 300}, White, WS_POPUP, 0, cover);
    head.Show();
    purchase.Show();
    REQUIRE(IsInFront(purchase));
    const HWND editor = other.Open({250, 150, 550, 350}, 0x123456);
    const auto turn_to_editor = [&] {
        return WaitUntil([&] { return other.Activate(editor), GetForegroundWindow() == nullptr; });
    };
    CHECK(turn_to_editor());

    LieOverAll(cover);
    for (const HWND held : {HWND{cover}, HWND{purchase}, HWND{head}})
        EnableWindow(held, false);
    ShowWindow(cover, SW_SHOWNOACTIVATE);
    sign_in.Show();
    desktop::RunFor(700);
    // The new dialog must not have taken the keys from the editor.
    CHECK(other.ActiveWindow() == editor);

    // This hits the disabled cover, and the dialog comes to the front with all that belongs to it.
    screen.Click({580, 380});
    CHECK(IsInFront(sign_in));
    CHECK(Shows({350, 250}, White));
    CHECK(Shows({270, 250}, Red));
    CHECK(turn_to_editor());
    CHECK(Shows({350, 250}, 0x123456));
    CHECK(Shows({270, 250}, 0x123456));
}

TEST_CASE("a dialog that comes before a busy window manager has minimised its window does not bring that back")
{
    auto& screen = TheDesktop();
    Family main({100, 100});
    REQUIRE(IsInFront(main.head));
    desktop::RunFor(300); // until the window manager has nothing left to do
    // From here the request to minimise stays undone, so the dialog opens while its window is
    // still on the screen but due to go.
    screen.HoldManager();
    ShowWindow(main.head, SW_MINIMIZE);
    desktop::RunFor(300);
    main.OpenDialog();
    CHECK(GetForegroundWindow() != main.dialog);
    screen.LetManagerGo();
    // Gives the manager time to catch up; a dialog that asked for the front would bring the window
    // back now.
    desktop::RunFor(700);
    CHECK(IsIconic(main.head));
    CHECK(screen.ColorAt(main.in_dialog.x, main.in_dialog.y) != 0xFFFFFF);

    ShowWindow(main.head, SW_RESTORE);
    // The dialog has waited with its window and gets the keys without being opened again.
    CHECK(IsInFront(main.dialog));
    CHECK(main.ShowsDialog());
}
