/*
 * Chooses which buttons for the side bar and the window the cover shows. UpdateMode works it out
 * from the display mode, is_online_ and is_sidebar_hidden_, which SetSidebarShown keeps. A click
 * is merely passed to the player; the buttons follow when SetSidebarShown is called or the mode is
 * updated.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrNormalWnd.h"

std::vector<SkinPart> CPlayerSimplCvrNormalWnd::GetParts()
{
    std::vector<SkinPart> parts = CPlayerSimplCvrDanmuWnd::GetParts();
    parts.insert(parts.end(), {{L"show_side_bar_btn", show_sidebar_},
                               {L"hide_side_bar_btn", hide_sidebar_},
                               {L"wnd_op_btn_box", window_buttons_},
                               {L"main_feedback_btn", feedback_},
                               {L"player_small_wnd_btn", small_window_},
                               {L"min_player_btn", minimize_},
                               {L"close_player_btn", close_}});
    return parts;
}

void CPlayerSimplCvrNormalWnd::AttachHandlers()
{
    CPlayerSimplCvrDanmuWnd::AttachHandlers();
    for (ui::Button* button : {feedback_, small_window_, minimize_, close_})
        SendToPlayer(button);
    for (const bool show : {true, false})
        WhenClicked(show ? *show_sidebar_ : *hide_sidebar_, [show] {
            if (CPlayerInterface* player = GetPlayerInterface())
                player->ShowSidebar(show);
        });
}

void CPlayerSimplCvrNormalWnd::SetSidebarShown(bool shown)
{
    // Kept even before the layout is complete, as InitWindow ends with UpdateMode, which reads it.
    is_sidebar_hidden_ = !shown;
    if (is_complete_)
        UpdateMode();
}

void CPlayerSimplCvrNormalWnd::UpdateMode()
{
    CPlayerSimplCvrDanmuWnd::UpdateMode();
    const bool is_normal = display_mode_ == DISPLAY_MODE_NORMAL || display_mode_ == DISPLAY_MODE_NO_SIDEBAR;
    show_sidebar_->SetVisible(is_normal && is_online_ && is_sidebar_hidden_);
    hide_sidebar_->SetVisible(is_normal && is_online_ && !is_sidebar_hidden_);
    // A file that plays gets these too: is_online_ counts for the two side bar buttons, not here.
    window_buttons_->SetVisible(is_normal && is_sidebar_hidden_);
}
