#pragma once

#include <functional>

#include "ZQClient/data/login/SavedUserInfo.h"
#include "ZQClient/frame/vip/VipPurchase.h"
#include "uikit/controls/Button.h"

class CVipRechargeTipWindow;
struct ViewerChange;

// The main window's side of the membership: the purchase, the top bar's button with its card, and what comes by itself
// (the reminders of a membership that has ended, the news of a discount).
class CMembership : public nbase::SupportWeakCallback {
public:
    // What only the main window can do.
    struct Shell {
        std::function<void()> begin_popup_source;
        std::function<void()> finish_popup_source;
        std::function<void(HWND, std::function<int(const WINDOWPOS*, int offset)> place)> attach_popup;
    };

    // The counts are those of whoever is signed in.
    CMembership(Shell shell, login::VipLocalDiscountInfoStruct& counts);

    void AttachButton(ui::Button& button);
    CVipPurchase& GetPurchase() { return purchase_; }

    void ScheduleDiscountNews();
    void OnMainWindowShown(bool is_shown);

    bool CheckPlayDiscountQuota();
    void CountPlayDiscountShown();

private:
    void OnViewerChanged(const ViewerChange& change);
    void ShowVipRechargeTipWindow();
    void UpdateButton();
    void ShowVIPExpiredContinueTipWnd(const login::UserInfo& user);
    void ShowVIPExpiredContinueBigWnd();
    void ShowBanner();
    int PlaceBanner(const WINDOWPOS* position, int offset);
    void CheckVipDiscountNews();
    void OnDiscountNews(const std::string& answer, const login::UserInfo& viewer);
    void ShowVipDiscountNewsWnd(const pay::VipDiscountGoods& offer);
    void SaveCounts();

    Shell shell_;
    login::VipLocalDiscountInfoStruct& counts_;
    CVipPurchase purchase_;
    ui::Button* button_ = nullptr;
    CVipRechargeTipWindow* card_ = nullptr; // lives as long as the main window
    HWND banner_ = nullptr;
    nbase::WeakCallbackFlag banner_waits_;
    std::uint64_t last_user_ = 0; // who signed in last, also after signing out
};
