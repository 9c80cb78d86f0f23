/*
 * Lays the player's side bar over the picture in full screen and takes it off again.
 * ShowFullScreenSidebar does the work and keeps is_sidebar_shown_, which MustKeepBars reads to
 * hold the bars and CloseWhatLiesOver reads to tell whether it closed something. The episodes
 * button changes nothing here by itself: it asks the player for the opposite of that flag.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrFullScreenWnd.h"

#include "ZQClient/ui/windows/WindowBox.h"
#include "platform/window/Window.h"

std::vector<SkinPart> CPlayerSimplCvrFullScreenWnd::GetParts()
{
    std::vector<SkinPart> parts = CPlayerSimplCvrNormalWnd::GetParts();
    parts.insert(parts.end(), {{L"title_line", title_line_},
                               {L"full_screen_episodes", episodes_},
                               {L"full_screen_side_bar", sidebar_place_}});
    return parts;
}

void CPlayerSimplCvrFullScreenWnd::AttachHandlers()
{
    CPlayerSimplCvrNormalWnd::AttachHandlers();
    WhenClicked(*episodes_, [this] {
        if (CPlayerInterface* player = GetPlayerInterface())
            player->ShowSidebar(!is_sidebar_shown_);
    });
}

void CPlayerSimplCvrFullScreenWnd::UpdateMode()
{
    CPlayerSimplCvrNormalWnd::UpdateMode();
    const bool is_full_screen = display_mode_ == DISPLAY_MODE_FULL_SCREEN;
    title_line_->SetMouseEnabled(!is_full_screen); // elsewhere it moves the window
    episodes_->SetVisible(is_full_screen && is_online_);
}

bool CPlayerSimplCvrFullScreenWnd::MustKeepBars() const
{
    return is_sidebar_shown_ || CPlayerSimplCvrNormalWnd::MustKeepBars();
}

bool CPlayerSimplCvrFullScreenWnd::CloseWhatLiesOver()
{
    // One thing goes at a time: with a list open as well, the first click closes the list and the
    // next one the side bar.
    if (CPlayerSimplCvrNormalWnd::CloseWhatLiesOver())
        return true;
    // Read first, since the call below clears the flag.
    const bool was_shown = is_sidebar_shown_;
    ShowFullScreenSidebar(false);
    return was_shown;
}

void CPlayerSimplCvrFullScreenWnd::ShowFullScreenSidebar(bool show)
{
    CPlayerInterface* player = GetPlayerInterface();
    // Hiding is let through in every display mode, so the side bar can still go once full screen
    // has ended.
    if (!is_complete_ || !player || show == is_sidebar_shown_ || (show && display_mode_ != DISPLAY_MODE_FULL_SCREEN))
        return;
    is_sidebar_shown_ = show;
    sidebar_place_->SetVisible(show);
    if (!show) {
        // Otherwise the player shows it in its own place next. Windows that hide for a moment only may stay away.
        if (player->IsFullScreen())
            sidebar_place_->Hide();
        sidebar_place_->AttachWindow(nullptr);
        return;
    }
    Paint(); // lays the place out
    sidebar_place_->AttachWindow(player->GetSidebarHWND());
    sidebar_place_->Show();
    // Raised above its sibling windows, with size, position and activation left alone.
    platform::SetWindowPos(player->GetSidebarHWND(), HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}
