#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "ZQClient/data/channel/SubscribeStruct.h"
#include "ZQClient/frame/account/EditBar.h"
#include "ZQClient/frame/account/ModuleGrid.h"
#include "ZQClient/frame/account/ServiceModuleWindow.h"
#include "uikit/controls/Option.h"

// The viewer's reminders on two tabs: titles that are not out yet, and those that are. The latter have an edit mode.
class CSubscribeModuleWindow : public CServiceModuleWindow {
public:
    using CServiceModuleWindow::CServiceModuleWindow;

    void Renew() override;

    std::wstring GetSkinFile() const override { return L"SubscribeModuleUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"SubscribeModuleWindow"; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    void Ask(const std::string& token, CPageLoad::Answer on_answer) override;
    bool Fill(const std::string& answer) override;
    void Clear() override;
    bool IsEmpty() const override { return not_launched_.IsEmpty() && launched_.IsEmpty(); }
    void ShowContent() override;

private:
    void ArrangeCards(int width);
    void OnDeleteBtnClicked();
    void DeleteTicked();
    void OnDeletionEnded(CModuleGrid::Deletion deletion);

    CModuleGrid not_launched_{"预约", 1.01, 16};
    CModuleGrid launched_{"预约", CModuleGrid::kTickCardRatio};
    std::vector<channel::SubscribeAlbumStruct> coming_; // on the first
    std::vector<channel::SubscribeAlbumStruct> out_;    // on the second
    std::set<std::uint64_t> taken_back_;                // titles whose reminders still stand on the first
    std::uint64_t renewal_due_ = 0;                     // of utility::time::GetTickCountInMS
    CEditBar edit_bar_;
    ui::Option* launched_tab_ = nullptr;
    ui::Control* ctrl_box_ = nullptr;
    nbase::WeakCallbackFlag renewal_; // of the cards that are there now
};
