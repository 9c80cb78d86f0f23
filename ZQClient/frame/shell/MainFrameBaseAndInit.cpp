/*
 * Brings the main window up, keeps it within reach and takes it down. Start asks the service while
 * a splash shows; the end of the splash makes the main window, whose InitWindow sets up what works
 * without the service, and FinishNetInit adds the rest once the service has answered. Later the
 * tray, the window's messages and other processes' commands are handled here, with commands from
 * the pipe handed to the UI thread. is_initialised_, is_net_init_done_ and is_exiting_ record how
 * far this has got, and delayed tasks consult them. Exit hides the windows first and leaves the
 * final teardown to Quit.
 */
#include "ZQClient/frame/shell/MainFrameBaseAndInit.h"

#include <glog/logging.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <semaphore>
#include <stdexcept>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/player/PlayerWindow.h"
#include "ZQClient/frame/preview/HoverPopAlbumWindow.h"
#include "ZQClient/frame/preview/PreviewPlayer.h"
#include "ZQClient/frame/shell/StartingWindow.h"
#include "ZQClient/frame/shell/TrayMenuWindow.h"
#include "ZQClient/installer/CancelVip.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/ModalWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/DesktopState.h"
#include "platform/window/Window.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/FreeImageLibrary.h"
#include "uikit/render/RenderContext.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/LogFiles.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"
#include "utility/System.h"

using namespace std::chrono_literals;

using utility::fs::FileSystem;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

constexpr UINT kTrayIcon = 128;
constexpr UINT kTrayMessage = 0x8068;
constexpr int kTrayIconSize = 16;
constexpr UINT UWM_INSTALLER_CALL_QUIT = 0x8400; // from the installer, another process

constexpr int kSplashAttempts = 6;
constexpr auto kPlayerAfter = 80ms;    // the player and the icons are not to hold up the first posters
constexpr auto kPreviewsAfter = 700ms; // nor is the program of the previews
constexpr auto kPatience = 5s;         // of the splash, and again of the ring that follows it
constexpr auto kSplashAfter = 100ms;   // a quick start needs none
constexpr auto kLongestHandOver = 1s;  // less than a second start waits for its answer
constexpr auto kQuickPage = 60ms;      // how long the window stays unseen for its first page
constexpr auto kTrayDecides = 1s;      // after a start, whether it takes the icon
constexpr auto kPanelComes = 60s;      // at the latest, when the desktop starts it and us together
constexpr double kShareOfMonitor = 0.8333;

constexpr char kFailedStarts[] = "VEMO_FAILED_STARTS"; // the client that starts itself again tells the next one
constexpr int kMostFailedStarts = 2;

CZQClientEnvManager& Environment()
{
    return CZQClientEnvManager::GetInstance();
}

std::string IconFile()
{
    // The parts are joined without a separator, so the resource path has to end with one.
    return ws2s(ui::UiResources::GetResourcePath() + L"public/vemo.svg");
}

std::string ProgramFile(const char* name)
{
    // The name is appended as it stands, so here too the directory has to end with a separator.
    return ws2s(FileSystem::GetCurrentProcessDirectory()) + name;
}

bool HasService()
{
    // Worked out on the first call and kept for the life of the process, so Start, InitWindow and
    // FinishNetInit act on the same answer.
    static const bool has_service = utility::FindFault(utility::GetServiceConfig()).empty();
    return has_service;
}

bool IsStartedByDesktop()
{
    return Environment().launch_mode == LAUNCH_AUTORUN;
}

// Who has just signed in to the desktop may be typing in another program already.
int HowToShowAtStart()
{
    return IsStartedByDesktop() ? SW_SHOWNA : SW_SHOW;
}

int FailedStarts()
{
    // A missing variable counts as no failed start, and so does text that is no number, for which
    // atoi gives 0.
    const char* count = std::getenv(kFailedStarts);
    return count ? std::atoi(count) : 0;
}

} // namespace

CMainFrameBaseAndInit::CMainFrameBaseAndInit()
{
    // Steps are asked in the order they were added. A base constructor runs first, so this step
    // comes before those that a derived constructor adds.
    AddStartStep([this](StartStep::Then then) { RequestDomainConfig(std::move(then)); });
}

CMainFrameBaseAndInit::~CMainFrameBaseAndInit() = default;

// ---- The splash and what it waits for

void CMainFrameBaseAndInit::Start()
{
    if (!HasService()) // there is nothing to wait for
        return RunLater(0ms, [this] { CreateMainFrame(); });
    // With Failed as the goal, an answer of either kind is enough: the splash waits for answers,
    // not for success.
    AskUntil(StartStep::Failed); // first, so that the service works while the splash is made
    StartWithStartingWnd();
    for (const wchar_t* font : {L"system_14", L"system_bold_16"}) // and while the fonts are opened
        ui::UiResources::CreateRenderContext()->MeasureText(L"Vemo", font, 0);
}

void CMainFrameBaseAndInit::StartWithStartingWnd()
{
    for (int attempt = 0; attempt < kSplashAttempts; ++attempt) {
        // Each attempt gets a new window object. The callback makes the main window when the
        // splash is done, whether the service has answered or the patience has run out.
        auto* window = new CStartingWindow(ToWeakCallback([this] { CreateMainFrame(); }));
        starting_window_ = window->Create(nullptr, L"StartingWindow", WS_POPUP, WS_EX_TOOLWINDOW, true);
        if (platform::IsWindow(starting_window_)) {
            window->CenterWindow();
            RunLater(kSplashAfter, [this] { platform::ShowWindow(starting_window_, HowToShowAtStart()); });
            // A service that hangs is waited for in the main window.
            RunLater(kPatience, [this] { platform::PostMessage(starting_window_, WM_CLOSE, 0, 0); });
            return;
        }
        LOG(ERROR) << "CMainFrameBaseAndInit::StartWithStartingWnd Window create failed. error code:"
                   << GetLastCreateError();
    }
    throw std::runtime_error("starting window create failed.");
}

CMainFrameBaseAndInit::StartStep& CMainFrameBaseAndInit::AddStartStep(std::function<void(StartStep::Then)> ask)
{
    // Ask keeps a reference to a step until its answer comes. The container must therefore leave
    // its elements in place when it grows, or steps must not be added once asking has begun.
    return start_steps_.emplace_back(std::move(ask));
}

void CMainFrameBaseAndInit::Ask(StartStep& step)
{
    // Marks the step as asked, and leaves if a question is already under way, so two calls in a
    // row send one request. A step that has failed passes this test and is asked again.
    if (std::exchange(step.state, StartStep::Asked) == StartStep::Asked)
        return;
    step.ask(ToWeakCallback([this, &step](bool has_succeeded) {
        // The state changes at once, but what follows from it is run later. After a failure that
        // delay is the pause before the next try, and a success sets the pauses back to their
        // beginning.
        step.state = has_succeeded ? StartStep::Succeeded : StartStep::Failed;
        if (has_succeeded)
            start_pause_.Reset();
        RunLater(has_succeeded ? 0ms : start_pause_.Next(), [this] { FinishStartStep(); });
    }));
}

bool CMainFrameBaseAndInit::AskUntil(StartStep::State enough)
{
    // Relies on the order Asked < Failed < Succeeded. Say the first step has failed: with Failed
    // as the goal it counts as done and the second step is asked; with Succeeded it is asked again
    // and the second has to wait. So a step can rely on those before it having got as far as the
    // goal.
    for (StartStep& step : start_steps_) {
        if (step.state < enough)
            Ask(step);
        // Read again, because a step may answer before its ask returns.
        if (step.state < enough)
            return false;
    }
    return true;
}

void CMainFrameBaseAndInit::RequestDomainConfig(StartStep::Then then)
{
    CDataCenter::GetInstance().RequestHighDefenseDomains([then](const std::string& answer) {
        // The first row for this client's channel decides, and later rows for it are ignored. An
        // empty field leaves the configured value as it was.
        for (const dc::DomainInfo& row : dc::ParseDomainInfoArray(answer)) {
            if (row.clientType != Environment().GetChannel())
                continue;
            if (!row.i.empty())
                GetServerConfig().api_host = row.i;
            if (!row.s.empty())
                GetServerConfig().web_address = row.s;
            break;
        }
        // The host in force is tested, not the row, so an answer without a matching row still
        // succeeds when the configured host is usable.
        const bool has_host = utility::IsHost(GetServerConfig().api_host);
        // An empty answer says nothing about the host, so the fault is noted only when something
        // came back. SayWhyNothingComes shows the name noted here.
        if (!answer.empty() && !has_host)
            GetServerConfig().misfit = "api_host";
        then(!answer.empty() && has_host);
    });
}

void CMainFrameBaseAndInit::FinishStartStep()
{
    // What an answer leads to depends on the stage. With the main window ready, it tries the part
    // that needs the service. Before that, it waits until the steps have all answered, well or
    // not, and then closes the splash, which leads to CreateMainFrame. With neither window there,
    // the message loop ends.
    if (is_initialised_) {
        if (!FinishNetInit() && empty_box_->IsVisible())
            SayWhyNothingComes(); // it may be something else now
    } else if (!AskUntil(StartStep::Failed)) {
        return;
    } else if (platform::IsWindow(starting_window_)) {
        platform::PostMessage(starting_window_, WM_CLOSE, 0, 0);
    } else {
        platform::PostQuitMessage(0);
    }
}

bool CMainFrameBaseAndInit::FinishNetInit()
{
    // AskUntil stands last because it sends requests: the tests before it keep a finished, exiting
    // or unconfigured client from asking. As it asks failed steps again, each call is also the
    // next try. A call after the work is done returns true and does nothing.
    if (is_net_init_done_ || is_exiting_ || !HasService() || !AskUntil(StartStep::Succeeded))
        return is_net_init_done_;
    // SayWhyNothingComes may have put a fault here, so the usual text comes back.
    empty_box_tip_->SetTextId(L"STRID_EMPTY_PAGE");
    InitWnd_NeedNet();
    is_net_init_done_ = true;
    loading_box_->SetFadeVisible(false);
    return true;
}

// The questions go on, and their first answer takes this away.
void CMainFrameBaseAndInit::SayWhyNothingComes()
{
    if (is_net_init_done_)
        return;
    loading_box_->SetFadeVisible(false);
    empty_box_->SetFadeVisible(true);
    empty_box_tip_->SetTextId(GetServerConfig().refuses_us ? L"STRID_SERVICE_REFUSES" : L"STRID_SERVICE_SILENT");
    const utility::ServiceConfig& config = utility::GetServiceConfig();
    const char* misfit = GetServerConfig().misfit;
    // A fault found in the service's answer goes before one in the configuration. With neither,
    // the text about a silent or refusing service stays.
    const std::string member = misfit ? misfit : utility::FindFault(config);
    if (member.empty())
        return;
    const bool has_file = !config.file.empty();
    std::wstring text = TextOf(has_file ? L"STRID_SERVICE_FILE_FAULT" : L"STRID_NO_SERVICE_FILE");
    // With a file, the lines added are the faulty member and the file's path; without one, they
    // are the places where a file is looked for.
    for (const std::wstring& line :
         has_file ? std::vector{s2ws(member), config.file} : utility::GetServiceConfigFiles())
        text += L"\n\u200E" + line; // without the mark a path's first slash stands at its end in Arabic
    if (text == empty_box_tip_->GetText())
        return;
    empty_box_tip_->SetText(text);
    LOG(ERROR) << "CMainFrameBaseAndInit::SayWhyNothingComes " << ws2s(text);
}

// ---- The main window

void CMainFrameBaseAndInit::CreateMainFrame()
{
    constexpr UINT style = WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN;
    if (CreateWindowLogged(*this, nullptr, ipc::kMainWindowTitle, style, "CMainFrameBaseAndInit::CreateMainFrame",
                           false)) {
        // The window exists, so the count starts afresh. Otherwise a later restart, after a change
        // of language for instance, would inherit it.
        unsetenv(kFailedStarts);
        // A service that has been quicker than the splash sends the page sooner than its grey shapes are drawn.
        if (is_net_init_done_ && !platform::IsWindowVisible(starting_window_))
            RunLater(kQuickPage, [this] { ComeUp(); });
        else
            ComeUp();
        return;
    }
    // With a limit of 2, the first process finds 0 and hands on 1, the second finds 1 and hands on
    // 2, and the third finds 2 and gives up. That makes three tries in all, not an endless chain
    // of new starts.
    if (FailedStarts() >= kMostFailedStarts) {
        LOG(ERROR) << "CMainFrameBaseAndInit::CreateMainFrame gives up after " << FailedStarts() << " new starts.";
        Quit();
        return;
    }
    // Has to be set before ReStart, because the new process takes over the environment as it is
    // when it is started.
    setenv(kFailedStarts, std::to_string(FailedStarts() + 1).c_str(), 1);
    ReStart();
}

void CMainFrameBaseAndInit::ComeUp()
{
    // The flag is set even when one of the other tests ends the call, so a second call does
    // nothing in any case.
    if (std::exchange(has_come_up_, true) || !is_initialised_ || is_exiting_)
        return;
    // A client started to open a file leaves its main window hidden and makes the player without
    // the usual delay. The tray icon comes in both cases.
    if (Environment().launch_mode != LAUNCH_FILE_OPEN) {
        platform::ShowWindow(GetHWND(), HowToShowAtStart());
        DrawAhead(); // while the window manager and the decoders of the posters work
    }
    RunLater(Environment().launch_mode == LAUNCH_FILE_OPEN ? 0ms : kPlayerAfter, [this] {
        if (is_exiting_)
            return;
        platform::SetWindowIcon(GetHWND(), IconFile());
        platform::AddTrayIcon(GetHWND(), kTrayIcon, kTrayMessage, IconFile(), L"Vemo", CTrayMenuWindow::Entries());
        MakePlayer();
    });
    RunLater(kPreviewsAfter, [this] { CPreviewPlayer::GetInstance().StartPreviewPlayer(GetHWND()); });
    nbase::PostDelayedTaskToThread(uthread::DEFAULT, ui::StartFreeImage, ui::kFreeImageAfter);
}

void CMainFrameBaseAndInit::MakePlayer()
{
    // May be called repeatedly: an existing player is kept, and none is made once the exit has
    // begun.
    if (!GetPlayerInterface() && !is_exiting_)
        CPlayerWindow::CreatePlayerWindow();
}

std::wstring CMainFrameBaseAndInit::GetWindowClassName() const
{
    return ipc::kMainWindowClass;
}

std::wstring CMainFrameBaseAndInit::GetSkinFile() const
{
    // Both layouts must hold the controls that InitControls asks for, or the start ends with its
    // exception.
    return ui::UiResources::IsRightToLeft() ? L"MainUI_Mirror.xml" : L"MainUI.xml";
}

ui::Control* CMainFrameBaseAndInit::CreateControl(const std::wstring& name)
{
    if (name == L"WindowBox")
        return new CWindowBox;
    return nullptr;
}

void CMainFrameBaseAndInit::InitWindow()
{
    // The order matters, as later steps use the controls and interfaces of earlier ones. The first
    // step to return false leaves is_initialised_ false, and then ComeUp does not show the window.
    if (!OnCreated() || !InitControls() || !RegisterInterfaces() || !InitWnd() || !StartServices())
        return;
    is_initialised_ = true;
    loading_box_->SetFadeVisible(true);
    CHoverPopAlbumWindow::OfferToCards();
    // Without a usable configuration no answer can come, so the reason is given at once and not
    // after five seconds.
    RunLater(HasService() ? kPatience : 0s, [this] { SayWhyNothingComes(); });
    // The service may have answered during the splash. Nothing else would bring that answer in
    // here, as FinishStartStep has already run for it.
    FinishNetInit();
}

bool CMainFrameBaseAndInit::OnCreated()
{
    CLocalData::GetInstance().Init();
    platform::AllowForeignMessages(UWM_INSTALLER_CALL_QUIT, UWM_INSTALLER_CALL_QUIT);
    WhenAnnounced(*this, EVENT_ID_PLAYER_STATE_CHANGED, [this](void* state) {
        // Run later, so that the announcement has reached its other listeners before the client
        // looks at which windows are left.
        if (CEventBus::Number(state) == PLAY_STATE_CLOSED)
            RunLater(0ms, [this] { ExitIfOutOfReach(); });
    });
    return true;
}

bool CMainFrameBaseAndInit::InitControls()
{
    const bool complete = FindParts(GetRoot(), {{L"caption_box", caption_box_},
                                                {L"caption_box_placeholder", caption_box_placeholder_},
                                                {L"caption_box_placeholder2", caption_box_placeholder2_},
                                                {L"virtual_page_client_parent", virtual_page_client_parent_},
                                                {L"channel_page_client", channel_page_client_},
                                                {L"other_page_client", other_page_client_},
                                                {L"empty_box", empty_box_},
                                                {L"empty_box_tip", empty_box_tip_},
                                                {L"loading_box", loading_box_},
                                                {L"channel_list_box", channel_list_box_},
                                                {L"all_category_opt", all_category_opt_},
                                                {L"main_search_edit", main_search_edit_},
                                                {L"main_search_btn", main_search_btn_},
                                                {L"main_close_btn", main_close_btn_},
                                                {L"main_minbtn", main_minbtn_},
                                                {L"maxbtn", maxbtn_},
                                                {L"restorebtn", restorebtn_},
                                                {L"main_history_btn", main_history_btn_},
                                                {L"main_refresh_btn", main_refresh_btn_},
                                                {L"main_feedback_btn", main_feedback_btn_},
                                                {L"main_message_btn", main_message_btn_},
                                                {L"main_language_btn", main_language_btn_},
                                                {L"main_toast", main_toast_},
                                                {L"subscribe_tip", subscribe_tip_}});
    // Much of the later code uses these members without a test, so a layout that lacks one must
    // not get past this point.
    if (!complete)
        throw std::runtime_error("main client init failed.");

    WhenClicked(*main_close_btn_, [this] { CloseByViewer(); });
    WhenClicked(*main_minbtn_, [this] {
        // As in HideToTray, the focus is taken away, or a key pressed after the window's return
        // would reach this button again.
        SetFocusControl(nullptr);
        SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
    });
    return true;
}

void CMainFrameBaseAndInit::AttachNetGate(ui::Control* control, ui::EventType type)
{
    // The handler only returns whether the part that needs the service is done; until then it
    // answers the event with false.
    control->AttachEvent(type, [this](ui::EventArgs*) { return IsNetInitDone(); });
}

bool CMainFrameBaseAndInit::RegisterInterfaces()
{
    // The casts choose which base's address is registered, as these can differ in an object with
    // several bases.
    CInterfaceComponent::GetInstance().Register("main", static_cast<CMainInterface*>(this));
    CInterfaceComponent::GetInstance().Register("login", static_cast<CLoginInterface*>(this));
    // A start by the uninstaller leaves the same mark as the command that reaches a client already
    // running, in DoHandleIPCMessage.
    uninstaller_cancel_vip_ = Environment().mode_argument == "uninstaller";
    return true;
}

bool CMainFrameBaseAndInit::InitWnd()
{
    const ui::UiRect monitor = platform::MonitorFromWindow(GetHWND()).area;
    // On a monitor of 1920 by 1080 the products are 1599.936 and 899.964, which round to a window
    // of 1600 by 900.
    const int width = static_cast<int>(std::lround(monitor.GetWidth() * kShareOfMonitor));
    const int height = static_cast<int>(std::lround(monitor.GetHeight() * kShareOfMonitor));
    // A monitor that reports no size leaves the window as it was made.
    if (width && height)
        platform::SetWindowPos(GetHWND(), nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER);
    CenterWindow(); // before there are pages in it
    return true;
}

bool CMainFrameBaseAndInit::StartServices()
{
    // Init runs on the pipe's own thread. A failure is logged and does not stop the start, since
    // this method returns true before the outcome is known.
    nbase::PostTaskToThread(uthread::PIPE_SERVER, ToWeakCallback([this] {
                                if (!pipe_server_.Init(ipc::kSocketName))
                                    LOG(ERROR) << "CMainFrameBaseAndInit::StartPipeServer init pipe server failed.";
                            }));
    return true;
}

// ---- Messages

LRESULT CMainFrameBaseAndInit::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    CPreviewPlayer::GetInstance().MainWndHandleMessage(message, wParam, lParam);
    switch (message) {
    case WM_WINDOWPOSCHANGING:
    case WM_WINDOWPOSCHANGED: {
        const auto* position = reinterpret_cast<const WINDOWPOS*>(lParam);
        if (!position)
            break;
        // Messages arrive before InitControls has found the page, hence the test for null. Setting
        // the page to its own position has it laid out again when the window's size changes.
        if (!(position->flags & SWP_NOSIZE) && other_page_client_ && other_page_client_->IsVisible())
            other_page_client_->SetPos(other_page_client_->GetPos());
        LayoutAttachedPopups(position);
        break;
    }
    case WM_COPYDATA:
        return OnCopyData(*reinterpret_cast<const COPYDATASTRUCT*>(lParam));
    case WM_TIMER:
        if (OnTimer(wParam))
            return 0;
        break;
    case kTrayMessage:
        // For the tray's message, lParam carries the mouse message that the icon received.
        OnTray(static_cast<UINT>(lParam));
        return 0;
    case UWM_INSTALLER_CALL_QUIT:
        LOG(INFO) << "CMainFrameBaseAndInit::HandleMessage UWM_INSTALLER_CALL_QUIT got, quiting...";
        Quit();
        return 0;
    default:
        break;
    }
    return CChannelPageWindow::HandleMessage(message, wParam, lParam);
}

LRESULT CMainFrameBaseAndInit::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The buttons are still null for sizes that come before InitControls. Minimising changes
    // neither, so the right one shows when the window returns.
    if (maxbtn_ && restorebtn_ && (wParam == SIZE_MAXIMIZED || wParam == SIZE_RESTORED)) {
        maxbtn_->SetFadeVisible(wParam == SIZE_RESTORED);
        restorebtn_->SetFadeVisible(wParam == SIZE_MAXIMIZED);
    }
    const LRESULT result = CChannelPageWindow::OnSize(message, wParam, lParam, handled);
    // Done after the base class has handled the new size, so that the square corners are the last
    // word.
    if (wParam == SIZE_MAXIMIZED) // no desktop shows through its corners
        platform::SetRoundCorners(GetHWND(), {});
    return result;
}

LRESULT CMainFrameBaseAndInit::OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The low four bits of wParam belong to the system and must be masked off before comparing:
    // 0xF063, for example, becomes 0xF060.
    if ((wParam & 0xFFF0) != SC_CLOSE)
        return CChannelPageWindow::OnSysCommand(message, wParam, lParam, handled);
    CloseByViewer();
    return 0;
}

LRESULT CMainFrameBaseAndInit::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    // A request to close only hides the window. Whether the client ends as well is left to
    // ExitIfOutOfReach.
    CloseByViewer();
    return 0;
}

void CMainFrameBaseAndInit::OnFinalMessage(HWND window)
{
    CInterfaceComponent::GetInstance().Unregister("login");
    CInterfaceComponent::GetInstance().Unregister("main");
    RemoveTrayIcon();
    // Last, because the object deletes itself once its native window has gone, and the lines above
    // still use it.
    CChannelPageWindow::OnFinalMessage(window);
}

// ---- Requests of other processes

bool CMainFrameBaseAndInit::OnCopyData(const COPYDATASTRUCT& data)
{
    // Built with the length, as the data need not end with a zero. It must be copied, because the
    // sender's block is valid only while this message is handled.
    const std::string text(static_cast<const char*>(data.lpData), data.cbData);
    LOG(INFO) << "CMainFrameBaseAndInit::OnCopyData copy cmd:" << text;
    if (GetAppGlobalState().quitting)
        return false;
    // The command runs after the reply, so the sending process does not wait while a window or the
    // player is opened.
    RunLater(0ms, [this, text] { DoHandleIPCMessage(text); });
    return true;
}

bool CMainFrameBaseAndInit::HandleIPCMessage(const std::string& message)
{
    LOG(INFO) << "CMainFrameBaseAndInit::HandleIPCMessage ipc message " << message;
    if (GetAppGlobalState().quitting)
        return false; // who asks takes this client's place in a moment
    // A UI thread that hangs takes nothing. Who asks comes again then, so what was not taken in time is dropped.
    struct HandOver {
        std::binary_semaphore taken{0};
        std::atomic<bool> is_settled = false;
    };
    // Shared with the task, which may still run after this method has timed out and returned.
    const auto hand_over = std::make_shared<HandOver>();
    // The caller waits for the UI thread, so this must not be called on that thread: the task
    // could not run during the wait, and the command would be dropped after a second.
    RunLater(0ms, [this, message, hand_over] {
        // Both sides try to set the flag, and the one that finds it false decides. If the UI
        // thread gets here after 1.2 seconds, the caller has settled it at 1 second and reported
        // failure, so the command is dropped and not carried out twice.
        if (hand_over->is_settled.exchange(true))
            return;
        hand_over->taken.release();
        DoHandleIPCMessage(message);
    });
    // When the time is up, a flag that was already set means that the UI thread has just taken the
    // command, which is a success. A flag that was still false is now set, and the task will find
    // it so.
    return hand_over->taken.try_acquire_for(kLongestHandOver) || hand_over->is_settled.exchange(true);
}

bool CMainFrameBaseAndInit::DoHandleIPCMessage(const std::string& message)
{
    const auto [command, parameter] = ipc::parse(message);
    LOG(INFO) << "CMainFrameBaseAndInit::DoHandleIPCMessage ipc message " << command << ":" << parameter;
    if (command == ipc::kOpen) {
        ShowFromTray();
        LOG(INFO) << "CMainFrameBaseAndInit::HandleOpenIPC open main window.";
        return true;
    }
    if (command == ipc::kPlay) {
        if (CPlayerInterface* player = NeedPlayer())
            player->DoBeforePlayLocalEpisode(s2ws(parameter), {});
        LOG(INFO) << "CMainFrameBaseAndInit::HandlePlayIPC play file " << parameter;
        return true;
    }
    if (command == ipc::kCancelVip) {
        uninstaller_cancel_vip_ = true;
        // A request under way is not doubled; the mark set above is enough for it.
        if (!cancel_vip_pending_)
            RequestUninstallerCancelVip();
        return true;
    }
    return false;
}

// ---- Tray

void CMainFrameBaseAndInit::OnTray(UINT mouse_message)
{
    if (mouse_message == WM_RBUTTONUP)
        ShowTrayMenu();
    if (mouse_message == WM_LBUTTONUP || mouse_message == WM_LBUTTONDBLCLK)
        ShowFromTray();
}

void CMainFrameBaseAndInit::ShowFromTray()
{
    // Taken before showing, as the answer is true afterwards in any case. A minimised window
    // counts as visible, so only a return from the tray is announced and reported as a hot start.
    const bool was_visible = platform::IsWindowVisible(GetHWND());
    if (!was_visible)
        platform::ShowWindow(GetHWND(), SW_SHOW);
    ShowAndActivate();
    if (was_visible)
        return;
    RunLater(200ms, [] { CEventBus::Instance().Notify(EVENT_ID_MAIN_WINDOW_RESTORED); });
    pingback::SendAppHotStart();
}

void CMainFrameBaseAndInit::ShowTrayMenu()
{
    // The menu window is made at the first click and used again for later ones.
    if (!platform::IsWindow(tray_menu_)) {
        // Nobody's pop-up: it belongs to the panel, wherever the main window is.
        tray_menu_ = (new CTrayMenuWindow)
                         ->Create(nullptr, L"ZQClientTrayMenuWindow", kPopupStyle, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE);
    }
    const POINT mouse = tray_click_ = platform::GetCursorPos();
    const ui::UiRect screen = platform::MonitorFromPoint(mouse).work_area;
    const ui::CSize menu = ui::UiRect(platform::GetWindowRect(tray_menu_)).GetSize();
    // The menu's left edge goes to the mouse, and its middle 24 pixels above it. With the mouse at
    // a height of 1000 and a menu 200 high, the top is wished at 1000 - 100 - 24 = 876, before the
    // menu is fitted into the work area.
    const ui::CPoint corner = screen.PlaceInside(menu, {mouse.x, mouse.y - menu.cy / 2 - 24});
    platform::SetWindowPos(tray_menu_, HWND_TOPMOST, corner.x, corner.y, 0, 0,
                           SWP_NOSIZE | SWP_SHOWWINDOW | SWP_NOACTIVATE);
    RunLater(1s, [this] { CheckTrayMenuHover(); });
}

// The menu stays while the mouse rests on the icon, which is where the viewer clicked: trays tell no places. Once the
// mouse has been in the menu, that hides itself.
void CMainFrameBaseAndInit::CheckTrayMenuHover()
{
    // With the mouse in the menu these checks end for good, as the menu then looks after itself.
    if (!platform::IsWindowVisible(tray_menu_) || IsMouseOverWindow(tray_menu_))
        return;
    const POINT mouse = platform::GetCursorPos();
    // The larger of the two distances counts, so the area is a square around the click: 15 pixels
    // away in both directions still keeps the menu, 16 in one direction hides it.
    if (std::max(std::abs(mouse.x - tray_click_.x), std::abs(mouse.y - tray_click_.y)) < kTrayIconSize)
        RunLater(1s, [this] { CheckTrayMenuHover(); });
    else
        platform::ShowWindow(tray_menu_, SW_HIDE);
}

void CMainFrameBaseAndInit::RemoveTrayIcon()
{
    // Exit, Quit and OnFinalMessage each come here, so both calls have to bear being repeated.
    platform::RemoveTrayIcon(GetHWND(), kTrayIcon);
    platform::DestroyWindow(tray_menu_);
}

// ---- Showing and hiding

void CMainFrameBaseAndInit::CloseByViewer()
{
    HideToTray();
    RunLater(kTrayDecides, [this] { ExitIfOutOfReach(); });
}

// Without a tray nothing could bring a client without windows back, or end it. A desktop that starts us starts its
// panel at the same time, so there the tray may be still to come.
void CMainFrameBaseAndInit::ExitIfOutOfReach()
{
    CPlayerInterface* player = GetPlayerInterface();
    // Each of these makes an exit wrong or needless: one has begun already, a window still shows,
    // or the tray offers a way back.
    if (is_exiting_ || platform::IsWindowVisible(GetHWND()) ||
        (player && platform::IsWindowVisible(player->GetHWND())) || platform::HasTray())
        return;
    // A client that the desktop started 20 seconds ago looks again in 40 seconds, and after the
    // full minute it exits. Rounding up turns a remainder of 0.4 ms into 1 ms; rounding down would
    // make it zero and end the wait early.
    const auto until_panel = std::chrono::ceil<std::chrono::milliseconds>(started_at_ + kPanelComes - Clock::now());
    if (IsStartedByDesktop() && until_panel > 0ms)
        RunLater(until_panel, [this] { ExitIfOutOfReach(); });
    else
        Exit();
}

void CMainFrameBaseAndInit::HideToTray()
{
    ClosePopupWindow();
    SetFocusControl(nullptr); // the first key after it has come back would press "Close" again
    platform::ShowWindow(GetHWND(), SW_HIDE);
}

void CMainFrameBaseAndInit::ShowNormal()
{
    // The two cases are separate because a minimised window counts as visible and needs restoring,
    // not showing.
    if (!platform::IsWindowVisible(GetHWND()))
        platform::ShowWindow(GetHWND(), SW_SHOW);
    else if (platform::IsIconic(GetHWND()))
        platform::ShowWindow(GetHWND(), SW_RESTORE); // maximised when it was
}

void CMainFrameBaseAndInit::ShowAndActivate()
{
    platform::BringToThisDesktop(GetHWND());
    ShowNormal();
    platform::SetForegroundWindow(GetHWND());
}

bool CMainFrameBaseAndInit::EnableForModal(bool enable)
{
    if (enable)
        EnableAfterModal();
    else
        DisableForModal();
    return true;
}

void CMainFrameBaseAndInit::DisableForModal()
{
    HoldInput(GetHWND());
}

void CMainFrameBaseAndInit::EnableAfterModal()
{
    ReleaseInput(GetHWND());
    CPlayerInterface* player = GetPlayerInterface();
    // A visible player gets the focus before the main window, so that keys go on reaching the film
    // after a dialog.
    if (player && platform::IsWindowVisible(player->GetHWND()))
        platform::SetFocus(player->GetHWND());
    else if (platform::IsWindowVisible(GetHWND()))
        platform::SetFocus(GetHWND());
}

bool CMainFrameBaseAndInit::IsPlayerWindowForeground() const
{
    CPlayerInterface* player = GetPlayerInterface();
    return player && IsInFront(player->GetHWND());
}

// ---- Attached pop-ups

void CMainFrameBaseAndInit::AttachPopupWindow(HWND window, PlacePopup place)
{
    // The order of this list is the order in which the pop-ups are stacked. place receives the
    // window's position and the offset so far, and returns how much to add for the next one.
    attached_popups_.push_back({window, std::move(place)});
    auto* tab_stops = new CWindowBox; // takes no room; by way of it Tab reaches the window's buttons
    tab_stops->SetFixedWidth(0);
    tab_stops->SetFixedHeight(0);
    caption_box_->GetParent()->Add(tab_stops);
    tab_stops->AttachWindow(window);
}

void CMainFrameBaseAndInit::LayoutAttachedPopups(const WINDOWPOS* position)
{
    std::vector<AttachedPopup> shown;
    std::vector<AttachedPopup> hidden;
    int offset = 0;
    // The list is emptied before the loop, so a pop-up that is attached while place runs lands in
    // the new list and does not disturb the iteration.
    for (AttachedPopup& popup : std::exchange(attached_popups_, {})) {
        // A pop-up whose window has been destroyed is left out here, which is how it leaves the
        // list.
        if (!platform::IsWindow(popup.window))
            continue;
        // popups_to_show_ holds windows that count as shown though they are not visible yet, so
        // that they get their place beforehand.
        const bool is_shown = platform::IsWindowVisible(popup.window) || popups_to_show_.contains(popup.window);
        // If the first pop-up returns 40, the second is placed with an offset of 40. Hidden ones
        // are not placed and take up nothing.
        if (is_shown)
            offset += popup.place(position, offset);
        (is_shown ? shown : hidden).push_back(std::move(popup));
    }
    // Shown pop-ups go before hidden ones, so one that appears later is stacked after those
    // already on the screen and does not push them away.
    shown.insert(shown.end(), std::make_move_iterator(hidden.begin()), std::make_move_iterator(hidden.end()));
    // Inserted at the front, so that those attached during the loop come last.
    attached_popups_.insert(attached_popups_.begin(), std::make_move_iterator(shown.begin()),
                            std::make_move_iterator(shown.end()));
    popups_to_show_.clear();
}

// ---- Pages outside

void CMainFrameBaseAndInit::OpenFeedBackWebPage()
{
    // Filled in once and kept, so later calls send the same code.
    if (Environment().version_code.empty())
        Environment().version_code = std::to_string(utility::client::GetClientVersion().minor);
    std::string url = GetServerConfig().web_address + "/win-feedback?&clientType=" + Environment().GetChannel() +
                      "&deviceId=" + utility::client::ReadClientID() + "&lang=" + Environment().GetLanguageCode() +
                      "&system=" + utility::system::GetSystemNumbers();
    if (IsLoggedIn())
        url += "&userId=" + std::to_string(GetUserInfo().userId);
    utility::system::OpenLink(url + "&versionCode=" + Environment().version_code);

    std::vector<std::string> report = {ProgramFile("Tindrel"), "--mode=FEEDBACK"};
    if (IsInFront(GetHWND())) // not when the player has been asked
        report.emplace_back("--over=client");
    // Zero means that the program was started. An error is only logged, as the web page has been
    // opened by then.
    if (const int error = utility::system::StartProgram(report))
        LOG(ERROR) << "CMainFrameBaseAndInit::OpenFeedBackWebPage run Tindrel failed:" << error;
}

void CMainFrameBaseAndInit::OpenRechargeAgreement()
{
    utility::system::OpenLink(GetServerConfig().web_address + "/in/art/PCvemorechargeservice-agreement");
}

void CMainFrameBaseAndInit::WriteUninstallUserFile()
{
    utility::fs::FileWriter::GetInstance().Write(
        FileSystem::get_appdata_dir() + installer::kRequestFile,
        installer::BuildUninstallCancelVIPRequest(installer::LEFT_FOR_UNINSTALLER));
}

// ---- The end

void CMainFrameBaseAndInit::Exit()
{
    LOG(INFO) << "CMainFrameBaseAndInit::Exit Exiting.";
    // Both marks come before the windows go: is_exiting_ stops delayed tasks from bringing
    // something back, and quitting makes the handlers of other processes' commands refuse new
    // ones.
    is_exiting_ = true;
    GetAppGlobalState().quitting = true;
    RemoveTrayIcon();
    HideToTray();
    CHoverPopAlbumWindow::CloseAll();
    CPreviewPlayer::GetInstance().ShutdownPreview();
    if (CPlayerInterface* player = GetPlayerInterface())
        player->StopAndQuit();
    // The windows are out of sight at once, while the player and the previews get 800 ms to finish
    // before the teardown.
    RunLater(800ms, [this] { Quit(); });
}

void CMainFrameBaseAndInit::Quit()
{
    // The windows belong to the UI thread, so a call from another thread is passed on to it.
    if (nbase::ThreadManager::QueryThreadId() != uthread::UI) {
        RunLater(0ms, [this] { Quit(); });
        return;
    }
    is_exiting_ = true;
    // Who runs a window modally still needs this one when that ends.
    if (CModalWindow::CancelAll()) {
        // Tried again every 20 ms until no modal window is left to cancel.
        RunLater(20ms, [this] { Quit(); });
        return;
    }
    LOG(INFO) << "CMainFrameBaseAndInit::Quit quiting.";
    if (CPlayerInterface* player = GetPlayerInterface())
        player->StopAndQuit(); // notes how far the film was watched
    // Stopped while the object still exists, as the server is a member and its thread hands
    // commands to this window.
    pipe_server_.Stop();
    HideToTray();
    RemoveTrayIcon();
    // No member may be used after this line; what follows is a free function.
    SendMessage(WM_CLOSE); // deletes this object
    platform::PostQuitMessage(0);
}

void CMainFrameBaseAndInit::ReStart()
{
    if (is_exiting_) // the viewer has left meanwhile
        return;
    // Comes before the writer finishes, so that what listeners still write is on the disk as well.
    CEventBus::Instance().Notify(EVENT_ID_CLIENT_RESTARTING);
    utility::fs::FileWriter::GetInstance().Finish(); // the next client reads the settings at once
    utility::log::LeaveLogFiles();
    // Must be free before the new process starts, which would otherwise find this client still
    // holding it.
    Environment().instance_mutex.Release();
    if (const int error = utility::system::StartProgram({ProgramFile("VemoClient")})) {
        // The new client did not start, so this one carries on: its log files come first, so that
        // the error lands in them, and then it takes the lock back.
        utility::log::StartLogFiles("VemoClient");
        LOG(ERROR) << "CMainFrameBaseAndInit::ReStart restart itself  failed:" << error;
        Environment().instance_mutex.Take(kInstanceLock);
        return;
    }
    Exit();
}
