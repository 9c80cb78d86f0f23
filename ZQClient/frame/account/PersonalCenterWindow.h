#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/frame/account/EditBar.h"
#include "ZQClient/frame/account/ModuleWindow.h"
#include "ZQClient/frame/account/PersonalCenterHeader.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "uikit/controls/Option.h"

class CWindowBox;
struct ViewerChange;

// The page of what is the viewer's own: a header, tabs with their tools, and under them one module at a time. It is a
// child of the main window, whose interfaces it relies on.
class CPersonalCenterWindow : public IPersonalCenterWindow, public ui::WindowImplBase {
public:
    // Each time the page is shown. Where the viewer comes from is for usage events.
    void ShowWithSource(const std::string& channel, const std::string& page);
    // Chooses the PersonalModule that the next ShowWithSource loads.
    bool ShowModule(int module);
    int GetCurrentModule() const { return current_; }
    // At the main window: any of its cards may be clicked next, and goes on where the viewer stopped.
    void OnViewerHere();

    CRefreshMark refresh_mark;

    // ---- IPersonalCenterWindow
    void EnableClearHistory(bool enabled) override { clear_history_->SetEnabled(enabled); }
    void EnableEdit(bool enabled) override { edit_bar_.Enable(enabled); }
    void SetDeleteCount(int count) override { edit_bar_.SetCount(count); }
    void ShowDelSuccessToast() override;
    void SetDeleting(bool deleting) override { edit_bar_.SetDeleting(deleting); }
    void Refresh(bool with_loading_toast, bool with_result_toast) override;

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"PersonalCenterUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientPersonalCenterUI"; }
    ui::Control* CreateControl(const std::wstring& name) override;

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    struct Module {
        ui::Option* tab = nullptr;
        CModuleWindow* window = nullptr; // once it was needed
    };

    bool FindControls();
    void Listen();

    CModuleWindow* Make(int module); // unless it is there; none when that fails
    CModuleWindow* Shown() const;    // none while the viewer may not see the chosen one
    void Choose(int module);         // its tab and tools, over an empty place
    void FitTabRow();
    CModuleWindow* Attach(int module); // into that place
    void OnTabSelected(int module);
    bool MaySee(int module) const;
    void UpdateWayIn();
    void AskForWayIn(); // of the service, and offers one when that knows none
    void OnViewerTold();
    void OfferWayIn();
    void StartPurchase(const char* button);
    void SendPageView() const;

    void OnViewerChanged(const ViewerChange& change);
    void OnSignedOut();
    void OnClearHistoryClicked();
    void OnDeleteBtnClicked();

    std::array<Module, MODULE_COUNT> modules_; // by PersonalModule
    int current_ = 0;
    std::uint64_t wished_at_ = 0; // ticks; the chosen one, while the service is asked
    std::string source_channel_;
    std::string source_page_;

    CPersonalCenterHeader header_;
    CEditBar edit_bar_;
    ui::Button* clear_history_ = nullptr;
    ui::Control* tab_row_ = nullptr;
    ui::Control* edit_tools_ = nullptr;
    // In place of a module that the viewer may not see, or while nobody knows.
    ui::Control* members_only_ = nullptr;
    ui::Control* net_disconnect_box_ = nullptr;
    ui::Button* join_ = nullptr;
    CWindowBox* client_ = nullptr; // none when the skin lacks something
};
