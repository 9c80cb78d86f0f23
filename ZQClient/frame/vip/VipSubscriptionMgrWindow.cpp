/*
 * Lists the subscriptions and carries a cancellation through. A click on a row asks for
 * confirmation, then the request goes out under a loading cover; its answer updates the rows at
 * once, and a freshly requested list settles what is shown and which toast appears. The sign
 * number identifies the subscription all the way.
 */
#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/vip/VipSubscriptionItemBox.h"
#include "utility/String.h"

// The goods wait in goods_ until InitWindow has found the controls to show them.
CZimZimVIPSubscriptionMgrWindow::CZimZimVIPSubscriptionMgrWindow(List goods)
    : CVipDialog(L"VIPSubscriptionMgrUI.xml", L"VIPSubscriptionMgrWindowClass"), goods_(std::move(goods))
{
}

void CZimZimVIPSubscriptionMgrWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"tab", tab_}, {L"list", list_}}))
        return;
    SetSubscribedGoods(goods_);
    WhenSomebodyElseSignsIn([this] { PostMessage(WM_CLOSE); }); // after the window in which they did
}

void CZimZimVIPSubscriptionMgrWindow::SetSubscribedGoods(List goods)
{
    goods_ = std::move(goods);
    list_->RemoveAll();
    // Each row keeps its own copy of the sign number, since goods_ is replaced with every new
    // list.
    for (const pay::SubscribedGoods& one : goods_)
        list_->Add(new VipSubscriptionItemBox(one, [this, sign_no = one.signNo] { OnSubCancelLeave(sign_no); }));
    tab_->SelectItem(goods_.empty() ? L"empty_box" : L"list");
}

void CZimZimVIPSubscriptionMgrWindow::OnSubCancelLeave(const std::string& sign_no)
{
    (new CZimZimVIPSubscriptionMsgBox)->Open(GetHWND(), ToWeakCallback([this, sign_no](int result) {
                                                 if (result == Accepted)
                                                     SendSubCancelRequest(sign_no);
                                             }));
}

// Who does not wait for it has it stopped all the same.
void CZimZimVIPSubscriptionMgrWindow::SendSubCancelRequest(const std::string& sign_no)
{
    // Dismissing the cover only destroys it. The answer is tied to the window and still arrives,
    // and the expired flag then says that nobody waits.
    loading_ = std::make_unique<CLoadingCover>(GetHWND(), [this] { loading_.reset(); });
    CDataCenter::GetInstance().RequestCancelSubscription(
        GetViewerToken(), sign_no,
        ToWeakCallback([this, sign_no, waiting = loading_->GetWeakFlag()](const std::string& answer) {
            OnSubCancelResponse(answer, sign_no, waiting);
        }));
}

// The service's word counts. Without one the list tells what has ended.
void CZimZimVIPSubscriptionMgrWindow::OnSubCancelResponse(const std::string& answer, const std::string& sign_no,
                                                          const nbase::WeakFlag& waiting)
{
    const data::Judgement judgement =
        data::Judge({.parser = "CZimZimVIPSubscriptionMgrWindow::OnSubCancelResponse"}, answer);
    const data::Worth worth = data::WorthOf(answer);
    // Used for the list at hand and again for the fresh one. After a good answer the cancelled
    // entry is removed from both, even if the fresh list still has it.
    const auto show = [=, this](List goods) {
        if (worth == data::Worth::Good)
            std::erase_if(goods, [&](const pay::SubscribedGoods& one) { return one.signNo == sign_no; });
        if (waiting.expired())
            ShowByItself([this] { HoldClicks(GetHWND()); });
        SetSubscribedGoods(std::move(goods));
    };
    show(goods_);
    const auto on_list = [=, this, refusal = judgement.message,
                          why_not = data::WhyNot(answer)](const std::string& list) {
        // If the list cannot be read, goods_ stays as the first show left it, and the toast is
        // chosen from that.
        if (auto goods = pay::vip_pay_parser::ParseSubscribedVipGoods(list))
            show(std::move(*goods));
        // The flag belongs to this request's cover, so a cover put up by a later cancellation is
        // left alone.
        if (!waiting.expired())
            loading_.reset();
        // A refusal shows the service's message. Without a clear answer, an entry still listed
        // means failure and a missing one success.
        if (worth == data::Worth::Refused)
            ShowToast(why_not, utility::string::s2ws(refusal));
        else if (std::ranges::count(goods_, sign_no, &pay::SubscribedGoods::signNo))
            ShowToast(why_not);
        else
            ShowToast(L"STRID_UNSUBSCRIBE_SUCCESS");
    };
    CDataCenter::GetInstance().RequestSubscribeGoods(GetViewerToken(), ToWeakCallback(on_list));
}
