#include "ZQClient/frame/player/PlayerWndChildWnd.h"

#include <algorithm>
#include <glog/logging.h>
#include <stdexcept>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/ViewerVip.h"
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

constexpr UINT kChildWindowStyle = WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN;

// The engine gives its text away with the message.
std::string TakeErrorText(WPARAM wParam)
{
    const std::unique_ptr<char[]> text(reinterpret_cast<char*>(wParam));
    return text ? text.get() : "";
}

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
    if (CreateSimplifiedCoverWindow()) {
        player_client_->AttachCover(cover_window_);
        ShowMainFrameButton(true);
        CreateSidebarWindow();
    }
    return true;
}

bool CPlayerWndChildWnd::CreateSimplifiedCoverWindow()
{
    cover_ = new CPlayerSimplifiedCoverWindow;
    const bool created = CreateWindowLogged(*cover_, GetHWND(), L"PlayerSimplifiedCoverWindow", kChildWindowStyle,
                                            "CPlayerWndChildWnd::CreateSimplifiedCoverWindow");
    cover_window_ = created ? cover_->GetHWND() : nullptr;
    if (created)
        cover_->SetVolume(preferred_volume_);
    return created;
}

void CPlayerWndChildWnd::CreateSidebarWindow()
{
    sidebar_ = new CPlayerSidebarWindow;
    if (!CreateWindowLogged(*sidebar_, cover_window_, L"ZQClientPlayerSidebar", kChildWindowStyle,
                            "CPlayerWndChildWnd::CreateSidebarWindow", false))
        throw std::runtime_error("player sidebar window create failed.");
    sidebar_window_ = sidebar_->GetHWND();
    side_bar_client_->AttachWindow(sidebar_window_);
}

CPlayerSimplifiedCoverWindow* CPlayerWndChildWnd::Cover() const
{
    return platform::IsWindow(cover_window_) ? cover_ : nullptr;
}

CPlayerSidebarWindow* CPlayerWndChildWnd::Sidebar() const
{
    return platform::IsWindow(sidebar_window_) ? sidebar_ : nullptr;
}

HWND CPlayerWndChildWnd::GetCoverHWND()
{
    return Cover() ? cover_window_ : nullptr;
}

HWND CPlayerWndChildWnd::GetSidebarHWND()
{
    return Sidebar() ? sidebar_window_ : nullptr;
}

bool CPlayerWndChildWnd::IsChildWindowHandle(HWND window) const
{
    return Cover() && window == cover_window_;
}

// ---- Showing and hiding

void CPlayerWndChildWnd::ShowPlayerWindow(bool show_cover)
{
    if (!std::exchange(was_shown_, true)) {
        CenterWindow();
        ShowWindow();
    } else {
        platform::ShowWindow(GetHWND(), platform::IsIconic(GetHWND()) ? SW_RESTORE : SW_SHOW); // maximised when it was
    }
    platform::SetForegroundWindow(GetHWND());
    RelayoutWindow();
    player_client_->Show(false);
    UpdateAnchorLayout();
    if (display_mode_ == DISPLAY_MODE_NORMAL)
        ShowSidebarArea(true);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetSidebarShown(!is_sidebar_hidden_);
    ShowCoverWindow(show_cover);
}

void CPlayerWndChildWnd::ShowCoverWindow(bool show)
{
    CPlayerSimplifiedCoverWindow* cover = Cover();
    if (!cover)
        return;
    platform::ShowWindow(cover_window_, show ? SW_SHOW : SW_HIDE);
    if (!show)
        return cover->TogglePopup(false);
    platform::SetFocus(cover_window_);
}

void CPlayerWndChildWnd::StowCover(bool stow)
{
    CPlayerSimplifiedCoverWindow* cover = Cover();
    if (!cover)
        return;
    player_client_->AttachCover(stow ? nullptr : cover_window_);
    player_small_wnd_btn_->SetVisible(!stow); // the small window has its buttons on the cover
    if (!stow)
        return;
    cover->TogglePopup(false);
    const RECT player = platform::GetWindowRect(GetHWND());
    platform::SetWindowPos(cover_window_, nullptr, player.left, player.top, 1, 1, SWP_NOZORDER | SWP_NOACTIVATE);
}

void CPlayerWndChildWnd::HideAllWindows()
{
    HideTryWatchEndWindows();
    if (is_full_screen_)
        ExitFullScreen();
    platform::ShowWindow(sidebar_window_, SW_HIDE);
    ShowCoverWindow(false);
    platform::ShowWindow(front_.anchor_window, SW_HIDE);
    platform::ShowWindow(GetHWND(), SW_HIDE);
}

void CPlayerWndChildWnd::SetPlayState(int state, int sub_state)
{
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->ShowLoading(IsLoading(state));
    CPlayerWndInternal::SetPlayState(state, sub_state);
}

void CPlayerWndChildWnd::SetMediaTitle(const std::wstring& title)
{
    CPlayerWndInternal::SetMediaTitle(title);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetTitle(title);
}

void CPlayerWndChildWnd::ShowTopmostButtons(bool topmost)
{
    CPlayerWndInternal::ShowTopmostButtons(topmost);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->ShowTopmostButtons(topmost);
}

void CPlayerWndChildWnd::ShowMainFrameButton(bool show)
{
    show_main_frame_box_->SetVisible(show);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->ShowMainFrameButton(show);
}

void CPlayerWndChildWnd::EnableChildWindows(bool enable)
{
    platform::EnableWindow(sidebar_window_, enable);
    for (const TrialEndEntry& end : trial_ends_)
        if (platform::IsWindowVisible(end.handle))
            platform::EnableWindow(end.handle, enable);
    platform::EnableWindow(cover_window_, enable);
}

HWND CPlayerWndChildWnd::GetParentHWND()
{
    return platform::IsWindow(front_.anchor_window) ? front_.anchor_window : GetHWND();
}

void CPlayerWndChildWnd::DisableForModal()
{
    EnableChildWindows(false);
    if (CMainInterface* main = GetMainInterface())
        main->EnableForModal(false);
    platform::EnableWindow(front_.anchor_window, false);
    HoldInput(GetHWND());
}

void CPlayerWndChildWnd::EnableAfterModal()
{
    if (CMainInterface* main = GetMainInterface())
        main->EnableForModal(true);
    ReleaseInput(GetHWND());
    if (!platform::IsWindowEnabled(GetHWND()))
        return; // another dialog is still open
    EnableChildWindows(true);
    platform::EnableWindow(front_.anchor_window, true);
    if (play_state_ == PLAY_STATE_PAUSED_FOR_LOGIN)
        Start();
    if (platform::IsWindowVisible(GetHWND()))
        platform::SetFocus(GetHWND());
}

// ---- The side bar

void CPlayerWndChildWnd::ShowSidebarArea(bool show)
{
    show = show && front_.record.isOnline; // of a file there is nothing to tell
    is_sidebar_hidden_ = !show;
    side_bar_client_parent_->SetVisible(show);
    side_bar_client_->SetVisible(show);
    if (!show)
        side_bar_client_->Hide(false);
    RelayoutWindow();
    if (show && platform::IsWindowVisible(GetHWND()))
        side_bar_client_->Show(false);
}

void CPlayerWndChildWnd::ShowSidebar(bool show)
{
    CPlayerSimplifiedCoverWindow* cover = Cover();
    if (is_full_screen_) {
        if (cover)
            cover->ShowFullScreenSidebar(show);
        return;
    }
    ShowSidebarArea(show);
    SetDisplayMode(show ? DISPLAY_MODE_NORMAL : DISPLAY_MODE_NO_SIDEBAR);
    if (cover)
        cover->SetSidebarShown(!is_sidebar_hidden_);
}

bool CPlayerWndChildWnd::IsSidebarHidden()
{
    if (!is_full_screen_)
        return is_sidebar_hidden_;
    const CPlayerSimplifiedCoverWindow* cover = Cover();
    return cover && !cover->IsFullScreenSidebarShown();
}

int CPlayerWndChildWnd::ShowSidebarSelector()
{
    return Sidebar() && Sidebar()->SetPanel(CPlayerSidebarWindow::PANEL_SELECTOR);
}

int CPlayerWndChildWnd::ShowSidebarTrailer()
{
    return Sidebar() && Sidebar()->SetPanel(CPlayerSidebarWindow::PANEL_TRAILER);
}

void CPlayerWndChildWnd::LoadSidebar(const channel::DramaDetailStruct& detail, const std::string& episode_id)
{
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetNextEnabled(detail.episodeVo.size() > 1 && detail.episodeVo.back().id != episode_id);
    if (CPlayerSidebarWindow* sidebar = Sidebar()) {
        sidebar->SetDramaDetail(detail, episode_id);
        sidebar->Refresh();
        sidebar->SetDownloadEnabled(true);
    }
}

void CPlayerWndChildWnd::ResetSidebar()
{
    if (CPlayerSidebarWindow* sidebar = Sidebar())
        sidebar->Reset();
    LoadSidebar({}, {});
}

void CPlayerWndChildWnd::SetSimilarAlbumCollected(const std::string& album_id, int collected)
{
    for (channel::LikeDramaStruct& album : drama_detail_.likeList)
        if (std::to_string(album.id) == album_id)
            album.collect = collected != 0;
}

int CPlayerWndChildWnd::CheckDanmuInput(const std::wstring& text)
{
    return Cover() ? Cover()->CheckDanmuInput(text) : 0;
}

void CPlayerWndChildWnd::SetCoverFlag(int flag)
{
    if (Cover())
        Cover()->SetFlag(flag);
}

// ---- Closing

void CPlayerWndChildWnd::DoClosePlayer(bool by_viewer)
{
    CPlayerWndInternal::DoClosePlayer(by_viewer);
    HideAllWindows();
}

void CPlayerWndChildWnd::ResetPlayData()
{
    CPlayerWndInternal::ResetPlayData();
    ResetSidebar();
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->ClearDanmu();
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
    CPlayerWndInternal::OnButtonClicked(args);
    for (const Action& action : actions) {
        if (name != action.button)
            continue;
        action.act(*this);
        if (action.name)
            SendPlayerClick(action.name, action.module);
    }
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->OnMaxRestoreClick(name);
    return true;
}

void CPlayerWndChildWnd::CloseSmallWindow()
{
    LeaveSmallWindow(true);
    DoClosePlayer(true);
    if (CMainInterface* main = GetMainInterface())
        main->ShowNormal();
}

// ---- Messages

LRESULT CPlayerWndChildWnd::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_ACTIVATE:
        if (LOWORD(wParam) != 0 && platform::IsWindowVisible(cover_window_))
            platform::SetFocus(cover_window_);
        break;
    case WM_WINDOWPOSCHANGED:
        if (lParam)
            OnWindowPosChanged(*reinterpret_cast<const WINDOWPOS*>(lParam));
        break;
    case WM_DESKTOPSTATECHANGED:
        FollowDesktop();
        return 0;
    case WM_KEYDOWN:
        if (!IsKeyOfFocus(wParam) && Cover() && Cover()->OnPlayerKeyDown(static_cast<int>(wParam)))
            return 0;
        break;
    case WM_KEYUP:
        if (OnKeyUp(static_cast<int>(wParam)))
            return 0;
        break;
    case UWM_PLAYER_STATE_CHANGED:
        OnPlayerStateChanged(static_cast<int>(lParam), CarriesText(lParam) ? TakeErrorText(wParam) : "");
        return 0;
    default:
        break;
    }
    return CPlayerWndInternal::HandleMessage(message, wParam, lParam);
}

bool CPlayerWndChildWnd::OnKeyUp(int key)
{
    if (Cover() && Cover()->OnPlayerKeyUp(key))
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
    if (!player_client_ || (position.flags & unmoved) == unmoved)
        return;
    if (!(position.flags & SWP_NOSIZE))
        RelayoutWindow();
    for (CWindowTransCoverBox* box : {player_client_, player_client2_, side_bar_client_})
        if (box->IsVisible())
            box->SetPos(box->GetPos());
    if (display_mode_ == DISPLAY_MODE_SMALL_WINDOW && !is_leaving_small_window_)
        small_window_rect_ = platform::GetWindowRect(GetHWND());
}

LRESULT CPlayerWndChildWnd::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    const LRESULT result = CPlayerWndInternal::OnSize(message, wParam, lParam, handled);
    if (CPlayerSimplifiedCoverWindow* cover = Cover(); cover && wParam != SIZE_MINIMIZED)
        cover->OnMaxRestoreClick(wParam == SIZE_MAXIMIZED ? L"max_player_btn" : L"restore_player_btn");
    return result;
}

LRESULT CPlayerWndChildWnd::OnMouseMove(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (sidebar_window_ && platform::GetFocus() == sidebar_window_)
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
    if (const TrialEndEntry& end = trial_ends_[0]; platform::IsWindow(end.handle))
        end.window->ShowLoginEntry(!signed_in);
    if (!signed_in || IsViewerVip()) {
        ClearVipDiscountOffer();
        ClearFavorableVipGoods();
    }
    if (CPlayerSidebarWindow* sidebar = Sidebar())
        sidebar->ShowVipBoxes(!IsViewerVip());
}
