#pragma once

#include <memory>
#include <optional>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/pingback/PingbackEvents.h"
#include "ZQClient/ui/windows/LoadingCover.h"

class CZimZimVIPPayWindow;

// The way from any button that offers membership to the purchase window and back. There is one at a time; however it
// ends, everybody who has asked for it is told.
class CVipPurchase : public nbase::SupportWeakCallback {
public:
    struct Wish {
        HWND parent = nullptr; // none: the main window
        PingbackModularClickEvent entry;
        CMainInterface::BeforePurchase prepare;
        CMainInterface::AfterPurchase on_finished;
        pay::VipDiscountGoods discount;
        CMainInterface::PreferentialKey key;
    };

    CVipPurchase();
    void Request(Wish wish);
    void RunAfterwards(std::function<void()> then); // at once when there is none

private:
    void OnStock(vip::Stock stock);
    void ShowZimZimVIPPayWindow(vip::Stock stock);
    void OnPlayerClosed();
    void Finish();

    std::vector<Wish> wishes_;                // the first one is being served
    std::optional<CObscureCover> main_cover_; // also over the player: no pop-up comes by itself meanwhile
    std::unique_ptr<CLoadingCover> loading_;
    HWND window_ = nullptr;
};
