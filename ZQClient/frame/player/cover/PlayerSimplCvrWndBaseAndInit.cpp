/*
 * Runs the window over the picture: it finds the parts of the layout, passes button clicks to the
 * player, tells a click on the picture from a double click, and hides the bars when nothing
 * happens. InitWindow collects the parts, then attaches handlers and sets the mode through virtual
 * calls, so derived layers join in; is_complete_ guards what touches the parts later. Mouse
 * movement reaches WatchMouse by way of the hit test, and WakeBars shows the bars and restarts
 * their timer. When that fires, HandleMessage hides them unless MustKeepBars objects.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrWndBaseAndInit.h"

#include "ZQClient/ui/player/PlayerSkipTip.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "platform/window/Window.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/core/TimerQueue.h"

namespace {

// Derived layers set timers on the same window, so a new one needs a number that no layer uses
// yet.
constexpr std::uintptr_t kHideTimer = 1201;
constexpr int kHideAfterMs = 3000;
constexpr std::uintptr_t kLoadingTimer = 1202;
constexpr int kLoadingAfterMs = 1000;
// A click waits this long before it toggles play. The system's own double click time may be
// longer, so the second click can come after the toggle; has_toggled_ covers that case.
constexpr unsigned kDoubleClickMs = 300;

} // namespace

// ---- Beginning

ui::Control* CPlayerSimplCvrWndBaseAndInit::CreateControl(const std::wstring& name)
{
    if (name == L"PlayerCtrlBox")
        return new CPlayerCtrlBox;
    if (name == L"PlayerSeekBar")
        return new CPlayerSeekBar;
    if (name == L"PlayerSkipTip")
        return new CPlayerSkipTip;
    return CreateSharedControl(name);
}

std::vector<SkinPart> CPlayerSimplCvrWndBaseAndInit::GetParts()
{
    return {{L"bars", bars_},
            {L"picture", picture_},
            {L"show_main_frame_box", show_main_frame_box_},
            {L"show_main_frame", show_main_frame_},
            {L"cover_title", title_},
            {L"small_window_title", small_title_},
            {L"player_topmost_open_btn", topmost_open_},
            {L"player_topmost_close_btn", topmost_close_},
            {L"max_player_btn", max_},
            {L"restore_player_btn", restore_},
            {L"loading_box", loading_}};
}

void CPlayerSimplCvrWndBaseAndInit::InitWindow()
{
    // GetParts is virtual and brings the parts of the derived layers too; the handlers and
    // UpdateMode then use them without further checks.
    is_complete_ = FindParts(GetRoot(), GetParts());
    if (!is_complete_)
        return;
    AttachHandlers();
    UpdateMode();
}

void CPlayerSimplCvrWndBaseAndInit::AttachHandlers()
{
    for (ui::Button* button : {show_main_frame_, topmost_open_, topmost_close_, max_, restore_})
        SendToPlayer(button);
    if (ui::Control* play = FindControl(L"play_ctrl")) // a click on either does the same
        picture_->GetUIAProvider()->SetLabelledBy(*play);
    WhenClicked(*picture_, [this] {
        // A toggle left from an earlier click must not be undone by the next double click.
        has_toggled_ = false;
        if (CloseWhatLiesOver())
            return;
        const auto toggle = [this] {
            has_toggled_ = true;
            CPlayerCtrlBox::TogglePlay();
        };
        // Second click after 200 ms: the timer is cancelled and play is never toggled. After 400
        // ms, if the system still calls it a double click, the toggle at 300 ms has run and is
        // reversed below.
        ui::TimerQueue::Instance()->AddTimer(click_.GetWeakFlag(), toggle, kDoubleClickMs);
    });
    When(*picture_, ui::EventType::DoubleClick, [this] {
        click_.Cancel();
        if (std::exchange(has_toggled_, false)) // the first click has done that already: it is taken back
            CPlayerCtrlBox::TogglePlay();
        CPlayerCtrlBox::ToggleFullScreen();
    });
}

void CPlayerSimplCvrWndBaseAndInit::SendToPlayer(ui::Control* button)
{
    button->AttachClick(ToWeakCallback([](ui::EventArgs* event) {
        CPlayerInterface* player = GetPlayerInterface();
        return player && player->OnButtonClicked(*event);
    }));
}

// ---- What the player tells

void CPlayerSimplCvrWndBaseAndInit::SetTitle(const std::wstring& title)
{
    if (!is_complete_)
        return;
    SetTitleText(title); // what shows here comes and goes
    title_->SetText(title);
    small_title_->SetText(title);
}

void CPlayerSimplCvrWndBaseAndInit::ShowTopmostButtons(bool topmost)
{
    if (!is_complete_)
        return;
    topmost_open_->SetVisible(!topmost);
    topmost_close_->SetVisible(topmost);
}

void CPlayerSimplCvrWndBaseAndInit::ShowMainFrameButton(bool show)
{
    has_main_frame_button_ = show;
    if (is_complete_)
        show_main_frame_box_->SetVisible(show && display_mode_ != DISPLAY_MODE_FULL_SCREEN);
}

void CPlayerSimplCvrWndBaseAndInit::OnMaxRestoreClick(const std::wstring& button)
{
    const bool maximised = button == L"max_player_btn";
    if (!is_complete_ || (!maximised && button != L"restore_player_btn"))
        return;
    max_->SetVisible(!maximised);
    restore_->SetVisible(maximised);
}

void CPlayerSimplCvrWndBaseAndInit::SetWindowMode(int display_mode)
{
    // Goes first: ShowMainFrameButton and the overrides of UpdateMode read it.
    display_mode_ = display_mode;
    if (!is_complete_)
        return;
    ShowMainFrameButton(has_main_frame_button_);
    picture_->SetVisible(display_mode != DISPLAY_MODE_SMALL_WINDOW); // there the picture moves the window
    UpdateMode();
    // Looked up after UpdateMode, which may have hidden the control that has the focus.
    const ui::Control* focus = GetFocusControl();
    if (!ui::AccessibilityBridge::IsHeard() || (focus && !focus->IsVisible()))
        SetFocusControl(nullptr); // bars that hold the focus never hide
    WakeBars();
}

void CPlayerSimplCvrWndBaseAndInit::ShowLoading(bool show)
{
    // A repeated call must not start the timer again: told to show every 500 ms, it would never
    // reach its 1000.
    if (!is_complete_ || std::exchange(is_loading_, show) == show)
        return;
    if (show)
        return platform::SetTimer(GetHWND(), kLoadingTimer, kLoadingAfterMs);
    platform::KillTimer(GetHWND(), kLoadingTimer);
    loading_->SetVisible(false);
}

void CPlayerSimplCvrWndBaseAndInit::ForgetPress()
{
    click_.Cancel();
    CancelPress();
}

// ---- Hiding

void CPlayerSimplCvrWndBaseAndInit::ShowBars(bool show)
{
    are_bars_shown_ = show;
    bars_->SetVisible(show);
    if (!show)
        HideTooltip();
}

void CPlayerSimplCvrWndBaseAndInit::WakeBars()
{
    if (!is_complete_)
        return;
    if (!are_bars_shown_)
        ShowBars(true);
    // Setting a timer that already runs replaces it, so the three seconds count from the latest
    // call.
    platform::SetTimer(GetHWND(), kHideTimer, kHideAfterMs);
}

// The system asks whom the mouse concerns at each of its steps, also where it then goes to the player window.
void CPlayerSimplCvrWndBaseAndInit::WatchMouse()
{
    const POINT mouse = platform::GetCursorPos();
    // It may have gone there and back between two looks.
    const bool rests = are_bars_shown_ && mouse.x == last_mouse_.x && mouse.y == last_mouse_.y;
    if (!is_complete_ || rests)
        return;
    // Noted even outside the window, so that coming back counts as a move.
    last_mouse_ = mouse;
    if (!ui::UiRect(platform::GetWindowRect(GetHWND())).Contains(mouse))
        return;
    WakeBars();
    OnMouseMoved();
}

bool CPlayerSimplCvrWndBaseAndInit::HideCursor() const
{
    return is_complete_ && !are_bars_shown_ && display_mode_ == DISPLAY_MODE_FULL_SCREEN;
}

// ---- Messages

LRESULT CPlayerSimplCvrWndBaseAndInit::OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // Stands before the early returns, as a mouse in full screen or on an edge must wake the bars
    // too.
    WatchMouse();
    if (display_mode_ == DISPLAY_MODE_FULL_SCREEN)
        return HTCLIENT;
    // The parent knows its edges; client and caption alike are then judged by this window's own
    // layout.
    const LRESULT frame = platform::SendMessage(platform::GetParent(GetHWND()), message, wParam, lParam);
    if (frame != HTCLIENT && frame != HTCAPTION)
        return frame; // an edge, by which the viewer sizes the player
    return WindowImplBase::OnNcHitTest(message, wParam, lParam, handled);
}

LRESULT CPlayerSimplCvrWndBaseAndInit::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_NCLBUTTONDBLCLK:
        if (display_mode_ == DISPLAY_MODE_SMALL_WINDOW)
            return 0;
        [[fallthrough]];
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
        // The parent is what moves or resizes. Posted, not sent, so this handler need not wait
        // until a drag ends.
        platform::PostMessage(platform::GetParent(GetHWND()), message, wParam, lParam);
        return 0;
    case WM_SETCURSOR:
        if (!HideCursor())
            break;
        platform::SetCursor(platform::Cursor::Hidden);
        // Ends the handling here; the default one would set a visible cursor again.
        return 1;
    case WM_SHOWWINDOW:
        if (wParam)
            WakeBars();
        break;
    case WM_TIMER:
        // While the bars must stay, the timer is left running and asks again three seconds later.
        if (wParam == kHideTimer && !MustKeepBars()) {
            platform::KillTimer(GetHWND(), kHideTimer);
            ShowBars(false);
            // A mouse at rest brings no WM_SETCURSOR, so the cursor is hidden here. HideCursor
            // reads are_bars_shown_, so ShowBars(false) has to come first.
            if (HideCursor())
                platform::SetCursor(platform::Cursor::Hidden);
        } else if (wParam == kLoadingTimer) {
            platform::KillTimer(GetHWND(), kLoadingTimer);
            loading_->SetVisible(true);
        }
        break;
    default:
        break;
    }
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
