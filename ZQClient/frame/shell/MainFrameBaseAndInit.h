#pragma once

#include <chrono>
#include <functional>
#include <list>
#include <set>
#include <string>
#include <vector>

#include "ZQClient/core/GrowingPause.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/frame/browse/ChannelPageWindow.h"
#include "ZQClient/pipe/PipeServer.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/Option.h"
#include "uikit/controls/RichEdit.h"

class CObscureCover;
class CTrayMenuWindow;
class CWindowBox;

// Pages that are no channels. Every id from kFirstPseudoPage on is one of them.
enum PageId : int {
    NO_PAGE = -1,
    FOLLOWING_PAGE_ID = 99999999,
    kFirstPseudoPage = 100000000,
    SEARCH_PAGE_ID = 100000001,
    PERSONAL_PAGE_ID = 100000002,
    CATEGORY_PAGE_ID = 100000003,
};

// The main window is one object of several layers, each a class that derives from the one before:
//
//     CMainFrameBaseAndInit   start-up, tray, requests of other processes, exit
//     CMainFramePopWnd        pop-ups that come by themselves, the cover, the loading toast
//     CMainFrameLoginAndVip   the signed-in viewer, membership, messages
//     CMainFrameChannel       the navigation bar and the pages
//     CMainFrameTopBar        search, history, settings, personal centre, timers
//     CMainFrame              the whole
//
// A layer adds to the steps below by overriding them, and calls the layer before it first.
//
// The start: while a splash window shows, the service is asked for what the client needs, one thing after another
// (StartStep). When all have been answered, well or not, the splash makes way for the main window. What failed is asked
// for again until it succeeds; then the part of the start that needs the service runs (InitWnd_NeedNet).
class CMainFrameBaseAndInit : public CChannelPageWindow,
                              public CModalParentWindow,
                              public CLoginInterface,
                              public CMainInterface {
public:
    CMainFrameBaseAndInit();
    ~CMainFrameBaseAndInit() override;

    void Start();

    // ---- The toolkit's window
    std::wstring GetWindowClassName() const override;
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override;
    ui::Control* CreateControl(const std::wstring& name) override;

    // ---- CMainInterface
    HWND GetHWND() override { return Window::GetHWND(); }
    void Exit() override;
    void Quit() override;
    void ReStart() override;
    void HideToTray() override;
    void ShowNormal() override;
    void ShowAndActivate() override;
    void MakePlayer() override;
    bool EnableForModal(bool enable) override;
    void OpenFeedBackWebPage() override;
    void OpenRechargeAgreement() override;
    bool HandleIPCMessage(const std::string& message) override;

    // ---- CModalParentWindow
    HWND GetParentHWND() override { return GetHWND(); }
    void DisableForModal() override;
    void EnableAfterModal() override;

protected:
    // Something that the start needs from the service. A layer has one by holding what AddStartStep returns; those of
    // the layers before it are asked first.
    struct StartStep {
        using Then = std::function<void(bool has_succeeded)>;
        std::function<void(Then then)> ask;
        enum State { New, Asked, Failed, Succeeded } state = New;
    };
    StartStep& AddStartStep(std::function<void(StartStep::Then)> ask);
    void Ask(StartStep& step); // unless its answer is on the way

    // ---- The steps by which the window is made, in their order
    virtual bool OnCreated();
    virtual bool InitControls(); // finds the controls of the skin and attaches their handlers
    virtual bool RegisterInterfaces();
    virtual bool InitWnd(); // the size; it shows when all of it stands
    virtual bool StartServices();
    virtual void InitWnd_NeedNet() {}

    // ---- What one layer asks of another
    virtual bool OnTimer(std::uintptr_t /*timer*/) { return false; } // true when it was this layer's
    virtual bool DoHandleIPCMessage(const std::string& message);
    virtual void OnMainShown() {} // again, after the tray
    virtual void RequestUninstallerCancelVip() = 0;
    virtual std::string GetPageName(int page_id, int kind) = 0; // as usage events call it
    virtual bool RefreshCurrentTopBarPage() = 0;
    virtual void RefreshAllTopBarPages(bool show_toast) = 0;
    virtual bool ShowSearchPage() = 0;
    virtual bool ShowPersonalCenterPage() = 0;

    // ---- For the layers
    void ComeUp(); // shows the window for the first time and starts what waits for that; later it does nothing
    // True once the part of the start that needs the service has run.
    bool IsNetInitDone() const { return is_net_init_done_; }
    // The event goes on to the handlers attached later only when IsNetInitDone.
    void AttachNetGate(ui::Control* control, ui::EventType type);
    bool IsExiting() const { return is_exiting_; }
    // Runs the function on the UI thread after the delay, if there is still a main window then.
    template <typename Function>
    void RunLater(std::chrono::milliseconds delay, Function&& function)
    {
        nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback(std::forward<Function>(function)), delay);
    }

    // Small windows along an edge of the main window. Each is told how much room those before it have taken, places
    // itself and returns the room that it takes. The position is null when the main window has not changed.
    using PlacePopup = std::function<int(const WINDOWPOS* position, int offset)>;
    void AttachPopupWindow(HWND window, PlacePopup place);
    void LayoutAttachedPopups(const WINDOWPOS* position = nullptr);
    void PlaceBeforeShowing(HWND window) { popups_to_show_.insert(window); } // in the next layout, though hidden

    bool IsPlayerWindowForeground() const;
    void WriteUninstallUserFile(); // what the uninstaller may ask the service for
    void RemoveTrayIcon();

    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    void OnFinalMessage(HWND window) override;

    // ---- Controls of the skin. They exist from InitControls on.
    ui::HBox* caption_box_ = nullptr;
    ui::HBox* caption_box_placeholder_ = nullptr;
    ui::HBox* caption_box_placeholder2_ = nullptr;
    ui::VBox* virtual_page_client_parent_ = nullptr;
    ui::Box* channel_page_client_ = nullptr;  // the list of the channel that shows
    CWindowBox* other_page_client_ = nullptr; // the pages that are windows
    ui::VBox* empty_box_ = nullptr;
    ui::Label* empty_box_tip_ = nullptr;
    ui::VBox* loading_box_ = nullptr;
    ui::ListBox* channel_list_box_ = nullptr; // the navigation bar
    ui::Option* all_category_opt_ = nullptr;
    ui::RichEdit* main_search_edit_ = nullptr;
    ui::Button* main_search_btn_ = nullptr;
    ui::Button* main_close_btn_ = nullptr;
    ui::Button* main_minbtn_ = nullptr;
    ui::Button* maxbtn_ = nullptr;
    ui::Button* restorebtn_ = nullptr;
    ui::Button* main_history_btn_ = nullptr;
    ui::Button* main_refresh_btn_ = nullptr;
    ui::Button* main_feedback_btn_ = nullptr;
    ui::Button* main_message_btn_ = nullptr;
    ui::Button* main_language_btn_ = nullptr;
    ui::Label* main_toast_ = nullptr;
    ui::Label* subscribe_tip_ = nullptr;

    bool uninstaller_cancel_vip_ = false; // the uninstaller asks to end the membership
    bool cancel_vip_pending_ = false;     // and the service has been asked

private:
    void InitWindow() override;
    void StartWithStartingWnd();
    bool AskUntil(StartStep::State enough); // true when all steps have come so far
    void FinishStartStep();
    void CreateMainFrame();
    bool FinishNetInit();
    void SayWhyNothingComes();
    void RequestDomainConfig(StartStep::Then then);

    bool OnCopyData(const COPYDATASTRUCT& data);
    void OnTray(UINT mouse_message);
    void ShowTrayMenu();
    void CheckTrayMenuHover();
    void ShowFromTray();
    void CloseByViewer();
    void ExitIfOutOfReach();

    using Clock = std::chrono::steady_clock;
    const Clock::time_point started_at_ = Clock::now();
    std::list<StartStep> start_steps_;
    HWND starting_window_ = nullptr;
    bool is_initialised_ = false;
    bool is_net_init_done_ = false;
    bool has_come_up_ = false;
    bool is_exiting_ = false;
    GrowingPause start_pause_{std::chrono::milliseconds(400), std::chrono::seconds(5)}; // between two tries

    CPipeServer pipe_server_;
    HWND tray_menu_ = nullptr;
    POINT tray_click_;

    struct AttachedPopup {
        HWND window = nullptr;
        PlacePopup place;
    };
    std::vector<AttachedPopup> attached_popups_;
    std::set<HWND> popups_to_show_;
};
