/*
 * Sets up the player window, turns its buttons and system messages into actions, and keeps the
 * play state and the viewer's place in a film. InitWindow must find the layout's controls before
 * anything else uses them. Window commands go through WM_SYSCOMMAND, so buttons and system menu
 * share one path. SetPlayState stores a state and tells the event bus; DescribePlace reads it
 * together with wish_, front_ and drama_detail_, and SaveHistory stores the result locally and
 * uploads it now and then.
 */
#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <glib.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/player/PlayerClick.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "uikit/core/UiResources.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

// Five sixths of each side: a monitor of 1920 by 1080 gives 1599.94 and 899.96, rounded to 1600 by
// 900.
constexpr double kShareOfMonitor = 0.8333;
// Counted in saves, not in time; a forced upload does not restart the count.
constexpr int kSavesUntilUpload = 30;

} // namespace

// ---- The window

std::wstring CPlayerWndBaseAndInit::GetSkinFile() const
{
    return ui::UiResources::IsRightToLeft() ? L"PlayerUI_Mirror.xml" : L"PlayerUI.xml";
}

ui::Control* CPlayerWndBaseAndInit::CreateControl(const std::wstring& name)
{
    return name == L"TransCoverWindowBox" ? new CWindowTransCoverBox : nullptr;
}

bool CPlayerWndBaseAndInit::FindControls()
{
    // Each name must match the layout in both skin files, since the mirrored one is searched with
    // the same list.
    return FindParts(GetRoot(), {{L"player_client", player_client_},
                                 {L"player_client2", player_client2_},
                                 {L"side_bar_client_parent", side_bar_client_parent_},
                                 {L"wnd_op_btn_box", wnd_op_btn_box_},
                                 {L"player_small_wnd_btn", player_small_wnd_btn_},
                                 {L"player_restore_wnd_btn", player_restore_wnd_btn_},
                                 {L"player_topmost_open_btn", player_topmost_open_btn_},
                                 {L"player_topmost_close_btn", player_topmost_close_btn_},
                                 {L"main_feedback_btn", main_feedback_btn_},
                                 {L"min_player_btn", min_player_btn_},
                                 {L"max_player_btn", max_player_btn_},
                                 {L"restore_player_btn", restore_player_btn_},
                                 {L"close_player_btn", close_player_btn_},
                                 {L"side_bar_client", side_bar_client_},
                                 {L"media_title_box", media_title_box_},
                                 {L"media_title", media_title_},
                                 {L"show_main_frame_box", show_main_frame_box_},
                                 {L"show_main_frame", show_main_frame_},
                                 {L"media_invalid_retry_box", media_invalid_retry_box_},
                                 {L"invalid_reason", invalid_reason_},
                                 {L"retry", retry_}});
}

void CPlayerWndBaseAndInit::InitWindow()
{
    // Without the full set of controls nothing is attached, as the lines below use the pointers
    // unchecked.
    if (!FindControls())
        return;
    for (ui::Button* button :
         {min_player_btn_, max_player_btn_, restore_player_btn_, close_player_btn_, player_topmost_open_btn_,
          player_topmost_close_btn_, player_small_wnd_btn_, player_restore_wnd_btn_, show_main_frame_})
        button->AttachClick([this](ui::EventArgs* event) { return OnButtonClicked(*event); });
    main_feedback_btn_->AttachClick([this](ui::EventArgs*) { return OnFeedbackClicked(); });
    retry_->AttachClick([this](ui::EventArgs*) { return RestartEpisode(); });
    // Each step runs only if the one before it succeeded, so the window gets no position without
    // its listeners.
    if (InitWnd_InitControl() && InitWnd_InitListener())
        InitWnd_InitPos();
}

bool CPlayerWndBaseAndInit::InitWnd_InitControl()
{
    // The title and the button to the main window exclude each other: right-to-left layouts show
    // the title, the others the button.
    const bool mirrored = ui::UiResources::IsRightToLeft();
    media_title_box_->SetVisible(mirrored);
    media_title_->SetVisible(mirrored);
    show_main_frame_->SetVisible(!mirrored);
    platform::SetWindowIcon(GetHWND(), utility::string::ws2s(ui::UiResources::GetResourcePath() + L"public/vemo.svg"));
    return true;
}

void CPlayerWndBaseAndInit::TakeFirstSize()
{
    CMainInterface* main = GetMainInterface();
    // The main window decides which monitor is used; before it exists, a null handle leaves that
    // choice to the platform call.
    const ui::UiRect monitor = platform::MonitorFromWindow(main ? main->GetHWND() : nullptr).area;
    const long width = std::lround(monitor.GetWidth() * kShareOfMonitor);
    const long height = std::lround(monitor.GetHeight() * kShareOfMonitor);
    // A monitor reported without width or height leaves the window's size as it was.
    if (width != 0 && height != 0)
        platform::SetWindowPos(GetHWND(), nullptr, monitor.left, monitor.top, static_cast<int>(width),
                               static_cast<int>(height), SWP_NOZORDER | SWP_NOACTIVATE);
}

void CPlayerWndBaseAndInit::OnFinalMessage(HWND window)
{
    // Must come before the base call, after which this object may be deleted; nobody can then look
    // up a dead player.
    CInterfaceComponent::GetInstance().Unregister("player");
    WindowImplBase::OnFinalMessage(window);
}

void CPlayerWndBaseAndInit::RunLater(std::chrono::milliseconds delay, std::function<void()> function,
                                     nbase::WeakCallbackFlag* flag)
{
    // Wrapped weakly, so a task that comes due after the window is gone does nothing. A caller's
    // flag adds a second condition, which lets it call off its own tasks while the window lives
    // on.
    nbase::Task task = ToWeakCallback(std::move(function));
    if (flag)
        task = flag->ToWeakCallback(std::move(task));
    nbase::PostDelayedTaskToThread(uthread::UI, std::move(task), delay);
}

std::int64_t CPlayerWndBaseAndInit::NowInMs()
{
    using namespace std::chrono;
    // Wall-clock time since 1970, which jumps when the system clock is set; for measuring a span
    // OnCloseWnd uses the tick count instead.
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::string CPlayerWndBaseAndInit::FileAddress(const std::wstring& path)
{
    const std::string file = std::filesystem::absolute(utility::string::ws2s(path)).string();
    // GLib hands over ownership of the string, which has to go back through g_free; on failure it
    // is null and the caller gets an empty address.
    const std::unique_ptr<char, decltype(&g_free)> address(g_filename_to_uri(file.c_str(), nullptr, nullptr), g_free);
    return address ? address.get() : std::string();
}

// ---- Buttons

bool CPlayerWndBaseAndInit::OnButtonClicked(const ui::EventArgs& args)
{
    if (!args.sender)
        return false;
    const std::wstring& name = args.sender->GetName();
    if (name == L"min_player_btn")
        Minimize();
    else if (name == L"max_player_btn")
        SendMessage(WM_SYSCOMMAND, SC_MAXIMIZE);
    else if (name == L"restore_player_btn")
        SendMessage(WM_SYSCOMMAND, SC_RESTORE);
    else if (name == L"player_topmost_open_btn")
        SetTopmost(true);
    else if (name == L"player_topmost_close_btn")
        SetTopmost(false);
    else if (name == L"main_feedback_btn") {
        OnFeedbackClicked();
        SendPlayerClick("帮助反馈", "主页面操作");
    }
    return true;
}

void CPlayerWndBaseAndInit::SetTopmost(bool topmost)
{
    // The two flags make the zeros for position and size count for nothing; only the place in the
    // stacking order changes.
    platform::SetWindowPos(GetHWND(), topmost ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    if (topmost)
        platform::SetFocus(GetHWND());
    // A player held on top hides the way to the main window and offers it again once it is
    // released.
    ShowMainFrameButton(!topmost);
    ShowTopmostButtons(topmost);
    SendPlayerClick(topmost ? "置顶" : "取消置顶", "主页面操作");
}

void CPlayerWndBaseAndInit::ShowTopmostButtons(bool topmost)
{
    // Exactly one of the two buttons is visible, the one that leads to the other state.
    player_topmost_open_btn_->SetVisible(!topmost);
    player_topmost_close_btn_->SetVisible(topmost);
}

bool CPlayerWndBaseAndInit::OnFeedbackClicked()
{
    CMainInterface* main = GetMainInterface();
    // Asked once, so that the branch taken and the returned value agree. The result tells whether
    // the viewer is signed in, not whether a page opened: without a main window it is still true.
    const bool signed_in = IsViewerSignedIn();
    if (signed_in && main)
        main->OpenFeedBackWebPage();
    else if (!signed_in)
        ShowLogin(nullptr);
    return signed_in;
}

void CPlayerWndBaseAndInit::OnShowMainFrame()
{
    // Full screen is left first, because a player filling the monitor could cover the main window.
    if (IsFullScreen())
        ExitFullScreen();
    if (CMainInterface* main = GetMainInterface())
        main->ShowAndActivate();
}

int CPlayerWndBaseAndInit::Minimize()
{
    SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
    return 1;
}

int CPlayerWndBaseAndInit::MinimizeAfter(int ms)
{
    // Goes through RunLater, so closing the player within the delay is harmless to the waiting
    // call.
    RunLater(std::chrono::milliseconds(ms), [this] { Minimize(); });
    return 1;
}

// ---- Messages

LRESULT CPlayerWndBaseAndInit::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // The message carries the state in wParam and the sub-state in lParam. It ends here even when
    // it is ignored.
    if (message != UWM_SET_PLAY_STATE)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    if (IsStreaming(play_state_)) // else the play for which the engine has done it is over
        SetPlayState(static_cast<int>(wParam), static_cast<int>(lParam));
    return 0;
}

LRESULT CPlayerWndBaseAndInit::OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // In full screen the whole area counts as client area, so there is no edge to size by and no
    // caption to drag.
    return IsFullScreen() ? HTCLIENT : WindowImplBase::OnNcHitTest(message, wParam, lParam, handled);
}

LRESULT CPlayerWndBaseAndInit::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // Sizes can arrive before InitWindow has found the buttons, hence the null check. Minimising
    // changes neither button, so the right one is there when the window comes back.
    if (restore_player_btn_ && (wParam == SIZE_MAXIMIZED || wParam == SIZE_RESTORED)) {
        max_player_btn_->SetVisible(wParam == SIZE_RESTORED);
        restore_player_btn_->SetVisible(wParam == SIZE_MAXIMIZED);
    }
    return WindowImplBase::OnSize(message, wParam, lParam, handled);
}

LRESULT CPlayerWndBaseAndInit::OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The system uses the low four bits of wParam for itself, so they are masked off before
    // comparing: 0xF063 counts as SC_CLOSE, 0xF060, too.
    if ((wParam & ~WPARAM{0xF}) != SC_CLOSE)
        return WindowImplBase::OnSysCommand(message, wParam, lParam, handled);
    OnCloseWnd();
    return 0;
}

LRESULT CPlayerWndBaseAndInit::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    // The base class is not called, so the request itself destroys nothing; what closing means is
    // left to OnCloseWnd, as for SC_CLOSE.
    OnCloseWnd();
    return 0;
}

void CPlayerWndBaseAndInit::OnCloseWnd()
{
    PingbackPageEvent event(PINGBACK_PAGE_LEAVE);
    event.pageName = "详情播放页";
    // Milliseconds since page_view_start_ms_, which has to be set when the page is shown for the
    // figure to mean anything.
    event.duration = std::to_string(utility::time::GetTickCountInMS() - page_view_start_ms_);
    pingback::SendPage(event);
}

// ---- State

void CPlayerWndBaseAndInit::SetPlayState(int state, int sub_state)
{
    // Both fields are set before the bus is told, so a listener that asks the player sees the new
    // state. A sub-state of -1 keeps the old one.
    play_state_ = state;
    if (sub_state != -1)
        play_sub_state_ = sub_state;
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_STATE_CHANGED, state);
}

PlayerPlayInfo CPlayerWndBaseAndInit::GetPlayInfo()
{
    // Carries just the record and the definitions of front_; other fields of the info keep their
    // defaults.
    PlayerPlayInfo info;
    info.record = front_.record;
    info.definitions = front_.definitions;
    return info;
}

// ---- Watch progress

bool CPlayerWndBaseAndInit::IsBeingWatched() const
{
    // Either a first frame has been seen, or play carried on from before and counts without
    // waiting for one.
    return front_.record.firstFrameTime != 0 || front_.record.isContinuousPlay;
}

bool CPlayerWndBaseAndInit::IsPausedByTrial() const
{
    return wish_.pause == PLAY_STATE_PAUSED_FOR_VIP || wish_.pause == PLAY_STATE_PAUSED_FOR_LOGIN;
}

channel::HistoryAlbumStruct CPlayerWndBaseAndInit::DescribePlace() const
{
    const PlayRecord& record = front_.record;
    // Looked up by id in the album's list; an episode that is not in it, or an empty list, is
    // saved as number 1.
    const auto episode = std::ranges::find(drama_detail_.episodeVo, wish_.episode_id, &channel::EpisodeStruct::id);
    channel::HistoryAlbumStruct place;
    place.contentId = wish_.drama_id;
    place.contentEpisodeId = wish_.episode_id;
    place.contentTitle = drama_detail_.name;
    place.category = wish_.category;
    place.episodeNo = episode == drama_detail_.episodeVo.end() ? 1 : episode->seriesNo;
    // The upright cover steps in when the album has no horizontal one.
    place.horizontalUrl =
        drama_detail_.coverHorizontalUrl.empty() ? drama_detail_.coverVerticalUrl : drama_detail_.coverHorizontalUrl;
    place.totalDuration = front_.LengthMs() / 1000;
    // An ended film is saved at its full length, whatever the last position was. Otherwise a
    // negative position counts as 0 and parts of a second are cut off: 65900 ms gives 65.
    place.progress = HasEnded(play_state_) ? place.totalDuration : std::max(wish_.position_ms, 0) / 1000;
    // What a downloaded episode has is no choice for the next one from the service.
    place.definition =
        record.isOnline ? record.definition : CZQClientEnvManager::GetInstance().GetSettings().player.quality;
    place.rate = wish_.speed;
    place.cornerInfoList = drama_detail_.cornerInfoList;
    place.score = drama_detail_.score;
    return place;
}

void CPlayerWndBaseAndInit::SaveHistory(bool force_upload)
{
    const PlayRecord& record = front_.record;
    // A place needs both ids to be found again and a known length to be measured against; a length
    // below 1 ms means there is none yet.
    if (!record.isTracked || record.dramaId.empty() || record.episodeId.empty() || front_.LengthMs() < 1)
        return;
    if (channel::IsComing(drama_detail_)) // a trailer is no place in the film or series
        return;
    // Saved locally whether or not the viewer is signed in, and before any upload.
    place_.Save(DescribePlace());
    ++history_save_count_;
    // Saves made while signed out count as well. Without force the 30th, 60th and 90th save
    // upload, if the viewer is signed in at that moment.
    if (IsViewerSignedIn() && (force_upload || history_save_count_ % kSavesUntilUpload == 0))
        history::Upload();
}

int CPlayerWndBaseAndInit::GetLocalHistoryProgress(const std::string& episode_id) const
{
    const auto* row = CLocalData::GetInstance().GetWatchHistory().FindEpisode(episode_id);
    // Whole seconds, although the row gives milliseconds. 0 stands for an episode without a row
    // and also for one left within its first second.
    return row ? row->ProgressMs() / 1000 : 0;
}
