/*
 * Puts native windows over and beside the picture and keeps them in step with the player's window:
 * the cover, the side bar and what ends a trial. Playing state, title and button changes pass
 * through here to the cover on their way through the layers. Window messages are handled here
 * first, and what is not used up goes on to the layer before. The start creates the cover and then
 * the side bar, and both pointers stay null until their window exists, so the methods test them.
 * Windows that open over the player pause the film through a counted hold.
 */
#include "ZQClient/frame/player/PlayerWndChildWnd.h"

#include <algorithm>
#include <glog/logging.h>
#include <stdexcept>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/frame/player/TryWatchEndWindow.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/player/PlayerClick.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/DesktopState.h"
#include "platform/window/Window.h"

namespace {

// As popups these windows do not move with the player's window by themselves; OnWindowPosChanged
// has to take them along.
constexpr UINT kChildWindowStyle = WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN;

// The engine gives its text away with the message.
std::string TakeErrorText(WPARAM wParam)
{
    // Takes over the array, which is freed on return, so a message's text can be taken once only.
    const std::unique_ptr<char[]> text(reinterpret_cast<char*>(wParam));
    return text ? text.get() : "";
}

// Tells for which states wParam is a pointer to text. For the others it must not be read as one,
// nor freed.
bool CarriesText(LPARAM state)
{
    return state == player::Ended || state == player::Failed;
}

} // namespace

// ---- Start and end

bool CPlayerWndChildWnd::InitWnd_InitListener()
{
    WhenViewerChanges(*this, [this] { OnLoginStateChanged(IsViewerSignedIn()); });
    return CPlayerWndInternal::InitWnd_InitListener();
}

bool CPlayerWndChildWnd::InitWnd_InitPos()
{
    if (!CPlayerWndInternal::InitWnd_InitPos())
        return false;
    // A failed cover does not end the start. The side bar is then left out as well, since it is
    // created with the cover's window handle.
    if (CreateSimplifiedCoverWindow()) {
        player_client_->AttachCover(cover_->GetHWND());
        ShowMainFrameButton(true);
        CreateSidebarWindow();
    }
    return true;
}

bool CPlayerWndChildWnd::CreateSimplifiedCoverWindow()
{
    auto* cover = new CPlayerSimplifiedCoverWindow;
    if (!CreateWindowLogged(*cover, GetHWND(), L"PlayerSimplifiedCoverWindow", kChildWindowStyle,
                            "CPlayerWndChildWnd::CreateSimplifiedCoverWindow"))
        return false;
    // Set only after the window was created, so a cover_ that is not null has had a window.
    cover_ = cover;
    cover->SetVolume(preferred_volume_);
    return true;
}

void CPlayerWndChildWnd::CreateSidebarWindow()
{
    auto* sidebar = new CPlayerSidebarWindow;
    // Unlike a missing cover, which is only reported by false, a missing side bar throws out of
    // the start.
    if (!CreateWindowLogged(*sidebar, cover_->GetHWND(), L"ZQClientPlayerSidebar", kChildWindowStyle,
                            "CPlayerWndChildWnd::CreateSidebarWindow", false))
        throw std::runtime_error("player sidebar window create failed.");
    sidebar_ = sidebar;
    side_bar_client_->AttachWindow(sidebar->GetHWND());
}

HWND CPlayerWndChildWnd::GetCoverHWND()
{
    return cover_ ? cover_->GetHWND() : nullptr;
}

HWND CPlayerWndChildWnd::GetSidebarHWND()
{
    return sidebar_ ? sidebar_->GetHWND() : nullptr;
}

// Only the cover counts here, not the side bar or the windows that end a trial.
bool CPlayerWndChildWnd::IsChildWindowHandle(HWND window) const
{
    return cover_ && window == cover_->GetHWND();
}

// ---- Showing and hiding

void CPlayerWndChildWnd::ShowPlayerWindow(bool show_cover)
{
    // Only the first showing sets size and place; later ones keep what the viewer left. SW_SHOW
    // would leave a minimised window minimised, hence SW_RESTORE for that case.
    if (!std::exchange(was_shown_, true)) {
        TakeFirstSize();
        CenterWindow();
        ShowWindow();
    } else {
        platform::ShowWindow(GetHWND(), platform::IsIconic(GetHWND()) ? SW_RESTORE : SW_SHOW); // maximised when it was
    }
    platform::BringToThisDesktop(GetHWND());
    platform::SetForegroundWindow(GetHWND());
    RelayoutWindow();
    player_client_->Show(false);
    UpdateAnchorLayout();
    // Has to come after the window is shown: ShowSidebarArea shows the side bar's own window only
    // when the player is visible.
    if (display_mode_ == DISPLAY_MODE_NORMAL)
        ShowSidebarArea(true);
    // Comes last, because showing the cover also moves the keyboard focus to it.
    ShowCoverWindow(show_cover);
}

void CPlayerWndChildWnd::ShowCoverWindow(bool show)
{
    if (!cover_)
        return;
    platform::ShowWindow(cover_->GetHWND(), show ? SW_SHOW : SW_HIDE);
    if (!show)
        return cover_->TogglePopup(false);
    platform::SetFocus(cover_->GetHWND());
}

// Stowing detaches the cover from its box and shrinks it to one pixel at the player's top left
// corner, with its content invisible. Bringing it back attaches it again.
void CPlayerWndChildWnd::StowCover(bool stow)
{
    if (!cover_)
        return;
    cover_->GetRoot()->SetVisible(!stow); // a click into the corner where it lies would reach any of its buttons
    player_client_->AttachCover(stow ? nullptr : cover_->GetHWND());
    player_small_wnd_btn_->SetVisible(!stow); // the small window has its buttons on the cover
    if (!stow) {
        // Stowing may have left the focus on the player's window. If it is still there it goes
        // back to the picture; a focus elsewhere is left alone.
        if (platform::GetFocus() == GetHWND())
            FocusPicture();
        return;
    }
    cover_->TogglePopup(false);
    const RECT player = platform::GetWindowRect(GetHWND());
    platform::SetWindowPos(cover_->GetHWND(), nullptr, player.left, player.top, 1, 1, SWP_NOZORDER | SWP_NOACTIVATE);
    // The keys then arrive at the player's window, whose HandleMessage still offers them to the
    // cover.
    if (platform::GetFocus() == cover_->GetHWND())
        platform::SetFocus(GetHWND());
}

// Whatever lies over the picture gets the keys.
void CPlayerWndChildWnd::FocusPicture()
{
    // The window that ends a trial is asked first and wins when both are visible. With neither
    // visible the focus stays where it is.
    for (const CWindowTransCoverBox* box : {player_client2_, player_client_})
        if (platform::IsWindowVisible(box->GetCover()))
            return void(platform::SetFocus(box->GetCover()));
}

void CPlayerWndChildWnd::HideAllWindows()
{
    HideTryWatchEndWindows();
    platform::ShowWindow(GetSidebarHWND(), SW_HIDE);
    ShowCoverWindow(false);
    platform::ShowWindow(GetAnchorHWND(), SW_HIDE);
    platform::ShowWindow(GetHWND(), SW_HIDE);
}

void CPlayerWndChildWnd::SetPlayState(int state, int sub_state)
{
    // Uses the new state from the argument, before the base class tells the event bus.
    if (cover_)
        cover_->ShowLoading(IsLoading(state));
    CPlayerWndInternal::SetPlayState(state, sub_state);
}

void CPlayerWndChildWnd::SetMediaTitle(const std::wstring& title)
{
    CPlayerWndInternal::SetMediaTitle(title);
    if (cover_)
        cover_->SetTitle(title);
}

void CPlayerWndChildWnd::ShowTopmostButtons(bool topmost)
{
    CPlayerWndInternal::ShowTopmostButtons(topmost);
    if (cover_)
        cover_->ShowTopmostButtons(topmost);
}

void CPlayerWndChildWnd::ShowMainFrameButton(bool show)
{
    show_main_frame_box_->SetVisible(show);
    if (cover_)
        cover_->ShowMainFrameButton(show);
}

void CPlayerWndChildWnd::EnableChildWindows(bool enable)
{
    platform::EnableWindow(GetSidebarHWND(), enable);
    for (const auto& end : trial_ends_)
        if (end)
            platform::EnableWindow(end->GetHWND(), enable);
    platform::EnableWindow(GetCoverHWND(), enable);
}

HWND CPlayerWndChildWnd::GetParentHWND()
{
    // Until the front side has an anchor, the player's window itself is the parent.
    return front_.anchor ? front_.anchor->GetHWND() : GetHWND();
}

void CPlayerWndChildWnd::DisableForModal()
{
    EnableChildWindows(false);
    if (CMainInterface* main = GetMainInterface())
        main->EnableForModal(false);
    platform::EnableWindow(GetAnchorHWND(), false);
    HoldInput(GetHWND());
}

void CPlayerWndChildWnd::EnableAfterModal()
{
    // Done for each dialog that closes, as the counterpart of DisableForModal, and therefore
    // before the early return below.
    if (CMainInterface* main = GetMainInterface())
        main->EnableForModal(true);
    ReleaseInput(GetHWND());
    if (!platform::IsWindowEnabled(GetHWND()))
        return; // another dialog is still open
    EnableChildWindows(true);
    platform::EnableWindow(GetAnchorHWND(), true);
    // If this is the last copy of a hold from HoldFilm, ReleaseFilm runs here and may start the
    // film, so the windows take input again first.
    login_hold_.reset();
    if (platform::IsWindowVisible(GetHWND()))
        platform::SetFocus(GetHWND());
}

// ---- Windows that hold the film

std::shared_ptr<void> CPlayerWndChildWnd::HoldFilm()
{
    // The returned pointer owns no memory: when its last copy goes, the deleter calls ReleaseFilm.
    // With two holds the count is 2; the first release brings it to 1 and the film stays paused,
    // the second brings it to 0 and the film may go on.
    ++film_holds_;
    Pause(PLAY_STATE_PAUSED_FOR_POPUP);
    return {this, [player = ui::Ref(this)](void*) {
                if (player)
                    player->ReleaseFilm();
            }};
}

void CPlayerWndChildWnd::ReleaseFilm()
{
    if (--film_holds_ > 0)
        return;
    // Ends only the pause that a hold has asked for. If the wish holds another kind of pause by
    // now, the film stays paused.
    if (wish_.pause == PLAY_STATE_PAUSED_FOR_POPUP)
        Start();
    OnLoginStateChanged(IsViewerSignedIn()); // the viewer may have signed in or paid there
}

bool CPlayerWndChildWnd::IsHeldFromAbove() const
{
    // A hold alone is not enough: the player's window must also be disabled, as it is under a
    // modal dialog.
    return film_holds_ > 0 && !platform::IsWindowEnabled(Window::GetHWND());
}

// ---- The side bar

void CPlayerWndChildWnd::ShowSidebarArea(bool show)
{
    show = show && front_.record.isOnline; // of a file there is nothing to tell
    is_sidebar_hidden_ = !show;
    if (cover_)
        cover_->SetSidebarShown(show);
    side_bar_client_parent_->SetVisible(show);
    side_bar_client_->SetVisible(show);
    if (!show)
        side_bar_client_->Hide(false);
    // The layout comes before the side bar is shown, so that it appears at its new place.
    RelayoutWindow();
    if (show && platform::IsWindowVisible(GetHWND()))
        side_bar_client_->Show(false);
}

void CPlayerWndChildWnd::ShowSidebar(bool show)
{
    // In full screen the cover shows the side bar. Neither the display mode nor is_sidebar_hidden_
    // changes, so the choice made outside full screen is kept.
    if (is_full_screen_) {
        if (cover_)
            cover_->ShowFullScreenSidebar(show);
        return;
    }
    ShowSidebarArea(show);
    // Stores the choice even when a file kept the area hidden.
    SetDisplayMode(show ? DISPLAY_MODE_NORMAL : DISPLAY_MODE_NO_SIDEBAR);
}

bool CPlayerWndChildWnd::IsSidebarHidden()
{
    if (!is_full_screen_)
        return is_sidebar_hidden_;
    // Without a cover the answer in full screen is false.
    return cover_ && !cover_->IsFullScreenSidebarShown();
}

int CPlayerWndChildWnd::ShowSidebarSelector()
{
    return sidebar_ && sidebar_->SetPanel(CPlayerSidebarWindow::PANEL_SELECTOR);
}

int CPlayerWndChildWnd::ShowSidebarTrailer()
{
    return sidebar_ && sidebar_->SetPanel(CPlayerSidebarWindow::PANEL_TRAILER);
}

void CPlayerWndChildWnd::LoadSidebar(const channel::DramaDetailStruct& detail, const std::string& episode_id)
{
    // The size test also keeps back() from being called on an empty list. With episodes a, b and c
    // the button works for a and b but not for c; with a single episode it is off.
    if (cover_)
        cover_->SetNextEnabled(detail.episodeVo.size() > 1 && detail.episodeVo.back().id != episode_id);
    if (sidebar_) {
        sidebar_->SetDramaDetail(detail, episode_id);
        sidebar_->ShowAlbum(IsViewerVip());
        sidebar_->SetDownloadEnabled(true);
    }
}

void CPlayerWndChildWnd::ResetSidebar()
{
    if (sidebar_)
        sidebar_->Reset();
    // Empty details turn off the button for the next episode, and the side bar loses its album.
    LoadSidebar({}, {});
}

void CPlayerWndChildWnd::SetSimilarAlbumCollected(const std::string& album_id, int collected)
{
    // Changes only the copy of the details kept here. Ids are compared as decimal text, and an
    // unknown one changes nothing.
    for (channel::LikeDramaStruct& album : drama_detail_.likeList)
        if (std::to_string(album.id) == album_id)
            album.collect = collected != 0;
}

int CPlayerWndChildWnd::CheckDanmuInput(const std::wstring& text)
{
    return cover_ ? cover_->CheckDanmuInput(text) : 0;
}

void CPlayerWndChildWnd::SetCoverFlag(int flag)
{
    if (cover_)
        cover_->SetFlag(flag);
}

// ---- Closing

void CPlayerWndChildWnd::DoClosePlayer(bool by_viewer)
{
    CPlayerWndInternal::DoClosePlayer(by_viewer);
    ExitFullScreen();
    LeaveSmallWindow(true); // the next film begins as large as ever
    // Comes last, so that whatever leaving the two modes may have shown is hidden too.
    HideAllWindows();
}

void CPlayerWndChildWnd::ResetPlayData()
{
    CPlayerWndInternal::ResetPlayData();
    ResetSidebar();
    if (cover_)
        cover_->ClearDanmu();
}

// ---- Buttons

bool CPlayerWndChildWnd::OnButtonClicked(const ui::EventArgs& args)
{
    struct Action {
        const wchar_t* button;
        void (*act)(CPlayerWndChildWnd& player);
        const char* name; // in the usage event; none: no event
        const char* module = "主页面操作";
    };
    constexpr const char* small_window = "小窗口操作";
    // Lambdas without captures convert to the plain function pointers of Action, and inside this
    // method they may call protected members.
    static const Action actions[] = {
        {L"close_player_btn", [](auto& player) { player.OnCloseWnd(); }, nullptr},
        {L"show_main_frame", [](auto& player) { player.OnShowMainFrame(); }, "返回主界面"},
        {L"player_small_wnd_btn", [](auto& player) { player.EnterSmallWindowMode(); }, "小窗口模式"},
        {L"player_restore_wnd_btn", [](auto& player) { player.LeaveSmallWindow(false); }, "退出小窗口"},
        {L"small_window_restore", [](auto& player) { player.LeaveSmallWindow(false); }, "退出小窗口"},
        {L"small_window_close", [](auto& player) { player.CloseSmallWindow(); }, nullptr},
        {L"small_window_start", [](auto& player) { player.Start(); }, "播放", small_window},
        {L"small_window_pause", [](auto& player) { player.Pause(PLAY_STATE_PAUSED); }, "暂停", small_window},
        {L"exit_small_window", [](auto& player) { player.LeaveSmallWindow(false); }, nullptr},
    };
    if (!args.sender)
        return false;
    const std::wstring name = args.sender->GetName();
    // Its answer is not used: with a sender this method returns true, whether or not a button was
    // recognised.
    CPlayerWndInternal::OnButtonClicked(args);
    for (const Action& action : actions) {
        if (name != action.button)
            continue;
        action.act(*this);
        if (action.name)
            SendPlayerClick(action.name, action.module);
    }
    if (cover_)
        cover_->OnMaxRestoreClick(name);
    return true;
}

void CPlayerWndChildWnd::CloseSmallWindow()
{
    DoClosePlayer(true);
    if (CMainInterface* main = GetMainInterface())
        main->ShowNormal();
}

// ---- Messages

LRESULT CPlayerWndChildWnd::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_ACTIVATE:
        // The low word is 0 when the window loses activation. The high word tells whether it is
        // minimised and must not count.
        if (LOWORD(wParam) != 0 && platform::GetFocus() != GetHWND()) // else a button of this window has been pressed
            FocusPicture();
        break;
    case WM_WINDOWPOSCHANGED:
        if (lParam)
            OnWindowPosChanged(*reinterpret_cast<const WINDOWPOS*>(lParam));
        break;
    case WM_DESKTOPSTATECHANGED:
        FollowDesktop();
        return 0;
    case WM_KEYDOWN:
        // Keys that belong to the focused control, and those the cover declines, go on to the base
        // class.
        if (!IsKeyOfFocus(wParam) && cover_ && cover_->OnPlayerKeyDown(static_cast<int>(wParam)))
            return 0;
        break;
    case WM_KEYUP:
        if (OnKeyUp(static_cast<int>(wParam)))
            return 0;
        break;
    case UWM_PLAYER_STATE_CHANGED:
        // Taking the text here frees it whichever layer overrides the handler; the handler gets a
        // string of its own.
        OnPlayerStateChanged(static_cast<int>(lParam), CarriesText(lParam) ? TakeErrorText(wParam) : "");
        return 0;
    default:
        break;
    }
    return CPlayerWndInternal::HandleMessage(message, wParam, lParam);
}

bool CPlayerWndChildWnd::OnKeyUp(int key)
{
    // The cover comes first; the space bar toggles playing only when the cover has not used it.
    if (cover_ && cover_->OnPlayerKeyUp(key))
        return true;
    if (key != VK_SPACE)
        return false;
    CPlayerCtrlBox::TogglePlay();
    return true;
}

// The windows over the picture and beside it go along.
void CPlayerWndChildWnd::OnWindowPosChanged(const WINDOWPOS& position)
{
    constexpr UINT unmoved = SWP_NOSIZE | SWP_NOMOVE;
    // The message can come before the skin's controls are found. With both flags set neither place
    // nor size has changed, so there is nothing to follow.
    if (!player_client_ || (position.flags & unmoved) == unmoved)
        return;
    if (!(position.flags & SWP_NOSIZE))
        RelayoutWindow();
    // A mere move leaves the boxes' positions within the window as they were, yet their native
    // windows must move on the screen. Setting the same position again takes them there.
    for (CWindowTransCoverBox* box : {player_client_, player_client2_, side_bar_client_})
        if (box->IsVisible())
            box->SetPos(box->GetPos());
}

LRESULT CPlayerWndChildWnd::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    const LRESULT result = CPlayerWndInternal::OnSize(message, wParam, lParam, handled);
    // The size can change without a click on a button, so the cover is told by the name of the
    // button that would have done it. Minimising changes nothing there.
    if (cover_ && wParam != SIZE_MINIMIZED)
        cover_->OnMaxRestoreClick(wParam == SIZE_MAXIMIZED ? L"max_player_btn" : L"restore_player_btn");
    return result;
}

LRESULT CPlayerWndChildWnd::OnMouseMove(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // Once the mouse moves over the player's window, the side bar gives up the focus and the keys
    // reach the player again.
    if (sidebar_ && platform::GetFocus() == sidebar_->GetHWND())
        platform::SetFocus(GetHWND());
    return CPlayerWndInternal::OnMouseMove(message, wParam, lParam, handled);
}

void CPlayerWndChildWnd::OnPlayerStateChanged(int state, const std::string&)
{
    LOG(INFO) << "CPlayerWndChildWnd::OnPlayerStateChanged event type=" << state;
    if (state == player::SubtitleTrackAdded)
        AskSubtitleTracks();
}

void CPlayerWndChildWnd::OnLoginStateChanged(bool signed_in)
{
    if (trial_ends_[0])
        trial_ends_[0]->ShowLoginEntry(!signed_in);
    // The stored offers are kept only for a viewer who is signed in and no member; signing out or
    // becoming a member drops them.
    if (!signed_in || IsViewerVip()) {
        ClearVipDiscountOffer();
        ClearFavorableVipGoods();
    }
    if (sidebar_)
        sidebar_->ShowVipBoxes(!IsViewerVip());
}
