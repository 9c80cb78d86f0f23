/*
 * Declares the window that shows renewing subscriptions and cancels them after a confirmation.
 */
#pragma once

#include <memory>
#include <vector>

#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/vip/VipDialog.h"
#include "ZQClient/ui/windows/LoadingCover.h"
#include "uikit/controls/TabBox.h"

// Lists what renews by itself, and stops it.
class CZimZimVIPSubscriptionMgrWindow : public CVipDialog {
public:
    using List = std::vector<pay::SubscribedGoods>;

    explicit CZimZimVIPSubscriptionMgrWindow(List goods);

private:
    void InitWindow() override;
    void SetSubscribedGoods(List goods);
    void OnSubCancelLeave(const std::string& sign_no);
    void SendSubCancelRequest(const std::string& sign_no);
    void OnSubCancelResponse(const std::string& answer, const std::string& sign_no, const nbase::WeakFlag& waiting);

    // What the rows show now; also searched to tell whether a cancellation took effect.
    List goods_;
    ui::TabBox* tab_ = nullptr;
    ui::Box* list_ = nullptr;
    // Empty when no cancellation is waited for; its weak flag tells the answer whether the viewer
    // still waits.
    std::unique_ptr<CLoadingCover> loading_;
};
