#pragma once

#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/frame/account/ModuleWindow.h"
#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/TabBox.h"

// The history in the personal centre: at once what this computer knows, then what the service adds. It is there from
// the start, and also while nobody sees it fetches the history of whoever signs in or comes back from the tray.
class CHistoryModuleWindow : public CModuleWindow {
public:
    explicit CHistoryModuleWindow(IPersonalCenterWindow* owner) : owner_(owner) {}

    void Refresh(bool with_loading_toast, bool with_result_toast) override;
    void Renew() override;
    void OnSignedIn() override;
    void OnSignedOut() override;
    void ClearHistory() override;

    std::wstring GetSkinFile() const override { return L"HistoryModuleUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"HistoryModuleWindow"; }
    ui::Control* CreateControl(const std::wstring& name) override;

protected:
    void InitWindow() override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    void Listen();
    void RequestHistoryData(bool with_loading_toast, bool with_result_toast);
    void OnHistoryResponse();

    void LoadHistoryData(); // from this computer, unless nobody would see it
    void RemoveAlbums(const history::Records& deleted);
    void UpdateView(); // the cards that show, or why there are none

    IPersonalCenterWindow* owner_;
    CPageLoad load_;
    CListPlace place_;
    bool is_clearing_ = false;
    ui::CSize card_{279, 207};
    int columns_ = 6;

    ui::TabBox* main_tab_ = nullptr;
    ui::ListBox* client_ = nullptr; // none when the skin lacks something
};
