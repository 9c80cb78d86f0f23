#pragma once

#include <memory>

#include "ZQClient/frame/shell/MainFrameBaseAndInit.h"
#include "ZQClient/frame/shell/PopupQueue.h"

class CHomeNews;
class CLoadingToastWindow;
class CNothingWindow;
class CUpdateCheck;

// The layer of the pop-ups: those that come by themselves, the cover behind a window over the main one, and the toast
// that says that something is being loaded.
class CMainFramePopWnd : public CMainFrameBaseAndInit {
public:
    CMainFramePopWnd();
    ~CMainFramePopWnd() override;

    void ClosePopupWindow() override;
    int DoModalWithObscureCover(CModalWindowImplBase* window) override;
    void OnServerCode(const std::string& code) override;
    void ShowAndSaveNews() override;

    bool ShowLoadingToast(bool show, std::function<void()> on_close) override;
    void ClearLoadingToastCallbacks() override;
    void CloseLoadingToast() override;
    void HideLoadingToastAndShowTipToast(const std::wstring& text_id) override;

    HWND GetPopupHwnd() override { return popup_window_; }
    void ClearPopupHwnd() override { popup_window_ = nullptr; }
    void BeginPopupBlock() override { queue_.Block(); }
    void EndPopupBlock() override { queue_.Unblock(); }
    void ShowOrQueuePopup(std::function<void()> show, int priority, bool exclusive) override;
    void ClearPopupQueue() override { queue_.Clear(); }

    bool ShowObscureCoverWindow(bool show_next_on_hide = true) override;
    void HideObscureCoverWindow() override;
    HWND GetObscureCoverHwnd() override;
    void SetObscureCoverOwner(HWND window) override;

protected:
    bool RegisterInterfaces() override;
    bool StartServices() override;
    void InitWnd_NeedNet() override;
    void OnMainShown() override;

    // Around a check that may end in a pop-up: while one runs, the others wait. It ends here, or by handing its pop-up
    // to ShowOrQueuePopup.
    void BeginPopupSource() { queue_.BeginSource(); }
    void FinishPopupSource();

private:
    void SchedulePopupChecks();
    void HandleServerCode(const std::string& code);
    void ShowNextPopup();
    bool CreateCover();
    void OnLoadingToastClosed();

    CPopupQueue queue_;
    std::unique_ptr<CUpdateCheck> update_;
    std::unique_ptr<CHomeNews> news_;
    ui::Ref<CNothingWindow> cover_; // lives as long as the main window
    HWND popup_window_ = nullptr;   // shown by DoModalWithObscureCover
    ui::Ref<CLoadingToastWindow> loading_toast_;
    nbase::WeakCallbackFlag next_popup_; // waits until the viewer is at this window
};
