/*
 * Swaps the usual bars for those of the small window and decides which of start, pause and exit
 * shows. ShowStartOrPause makes that choice from must_leave_ and CPlayerCtrlBox::CanPause, and
 * runs again when the mode, the play state or must_leave_ changes.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrSmallWnd.h"

std::vector<SkinPart> CPlayerSimplCvrSmallWnd::GetParts()
{
    std::vector<SkinPart> parts = CPlayerSimplCvrFullScreenWnd::GetParts();
    parts.insert(parts.end(), {{L"normal_bars", normal_bars_},
                               {L"small_window_bars", small_bars_},
                               {L"small_window_restore", restore_window_},
                               {L"small_window_close", close_window_},
                               {L"small_window_start", start_},
                               {L"small_window_pause", pause_},
                               {L"exit_small_window", exit_}});
    return parts;
}

void CPlayerSimplCvrSmallWnd::AttachHandlers()
{
    CPlayerSimplCvrFullScreenWnd::AttachHandlers();
    for (ui::Button* button : {restore_window_, close_window_, start_, pause_, exit_})
        SendToPlayer(button);
}

void CPlayerSimplCvrSmallWnd::UpdateMode()
{
    CPlayerSimplCvrFullScreenWnd::UpdateMode();
    const bool is_small = display_mode_ == DISPLAY_MODE_SMALL_WINDOW;
    normal_bars_->SetVisible(!is_small);
    small_bars_->SetVisible(is_small);
    // Taller than the window, 9999 turns the whole picture into caption; otherwise the top 48 do.
    SetCaptionRect({0, 0, 0, is_small ? 9999 : 48}); // what moves the window
    ShowStartOrPause();
}

void CPlayerSimplCvrSmallWnd::ShowExitSmallWindow(bool show)
{
    // Set before the check, so a call that comes early still counts when InitWindow runs
    // UpdateMode.
    must_leave_ = show;
    if (!is_complete_)
        return;
    ShowStartOrPause();
    WakeBars();
}

void CPlayerSimplCvrSmallWnd::ShowStartOrPause()
{
    const bool can_pause = CPlayerCtrlBox::CanPause();
    // One of the three shows: with must_leave_ set it is exit_, whatever can_pause says.
    start_->SetVisible(!must_leave_ && !can_pause);
    pause_->SetVisible(!must_leave_ && can_pause);
    exit_->SetVisible(must_leave_);
}
