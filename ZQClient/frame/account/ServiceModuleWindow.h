#pragma once

#include <functional>
#include <string>

#include "ZQClient/frame/account/ModuleWindow.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/TabBox.h"

// A module that shows what the service keeps for the signed-in viewer: favourites, reminders, the account. Its layout
// has a "main_tab" with the pages "empty_box" and "loading_box", and main/PageFailed.xml over it.
class CServiceModuleWindow : public CModuleWindow {
public:
    explicit CServiceModuleWindow(IPersonalCenterWindow* owner) : owner_(owner) {}

    void Refresh(bool with_loading_toast, bool with_result_toast) override;
    void OnSignedOut() override;

protected:
    virtual void Ask(const std::string& token, CPageLoad::Answer on_answer) = 0;
    // In place of what is shown, unless it asks on; false when it can't be read.
    virtual bool Fill(const std::string& answer) = 0;
    virtual void Clear() = 0;
    virtual bool IsEmpty() const = 0;
    virtual void ShowContent() = 0; // the page of "main_tab" for what there is

    bool InitModule(); // last in InitWindow; until it has succeeded nothing of the above is called
    bool IsBuilt() const { return main_tab_ != nullptr; }
    void ShowPage(const std::wstring& name) { main_tab_->SelectItem(name); }
    void ShowFailureToast();

    IPersonalCenterWindow* owner_;
    CPageLoad load_;

private:
    void OnFailed(bool was_asked);
    void ShowFailure();
    void CoverPage(bool cover); // by "net_disconnect_box"
    void OnNetRefreshClicked();

    ui::TabBox* main_tab_ = nullptr;
    ui::Control* net_disconnect_box_ = nullptr;
    ui::Label* failure_ = nullptr;
    bool has_failed_ = false;
};
