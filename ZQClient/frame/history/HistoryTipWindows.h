#pragma once

#include <vector>

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageViews.h"
#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/controls/ListBox.h"

// What hangs under the history button of the top bar. Both are filled after Prepare.

// The drop-down: what was watched in the last days, and the newest favourites.
class CHistoryTipWindow : public CDropDownWindow {
public:
    static constexpr int kMostRecords = 8;
    static constexpr int kMostFavourites = 10;

    void LoadHistoryData(history::Records records);
    void RequestFavourites(std::function<void()> on_answered = {});
    void ForgetFavourites();
    bool HasFavourites() const { return is_complete_ && collect_client_->GetCount() > 0; }

    std::wstring GetSkinFile() const override { return L"HistoryTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"HistoryTipWindow"; }

protected:
    void InitWindow() override;
    LRESULT OnLButtonDown(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    void LoadCollectData(const std::vector<channel::CollectAlbumStruct>& favourites);
    void ShowChosenList(); // or why there is nothing in it

    bool is_complete_ = false; // the skin
    ui::ListBox* history_client_ = nullptr;
    ui::ListBox* collect_client_ = nullptr;
    ui::Option* opt_collect_ = nullptr;
    ui::Label* empty_text_ = nullptr;
    CPageViews views_;
    CPageViews::View without_favourites_ = CPageViews::Empty;
    CPageLoad favourites_load_;
};

// Offers for five seconds what was watched last.
class CContinueWatchTipWindow : public CDropDownWindow {
public:
    // False when nothing was watched in the last seven days.
    bool LoadLastWatched();
    void Offer(const ui::Control& button);

    std::wstring GetSkinFile() const override { return L"ContinueWatchTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ContinueWatchTipWindow"; }

protected:
    void InitWindow() override;
    void OnHidden() override;
    LRESULT OnLButtonDown(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    nbase::WeakCallbackFlag shows_;
    ui::Box* client_ = nullptr;
};
