#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/vip/VipSubscriptionItemBox.h"

using namespace pay::vip_pay_parser;

std::optional<CZimZimVIPSubscriptionMgrWindow::List>
CZimZimVIPSubscriptionMgrWindow::ParseList(const std::string& answer)
{
    // An answer that reports success is told by the same sign as that of a cancellation.
    if (!IsSubscribedVipGoodCancelSuccess(answer))
        return {};
    return ParseSubscribedVipGoods(answer);
}

CZimZimVIPSubscriptionMgrWindow::CZimZimVIPSubscriptionMgrWindow(List goods)
    : CVipDialog(L"VIPSubscriptionMgrUI.xml", L"VIPSubscriptionMgrWindowClass"), goods_(std::move(goods))
{
}

void CZimZimVIPSubscriptionMgrWindow::InitWindow()
{
    if (FindParts(GetRoot(), {{L"tab", tab_}, {L"list", list_}}))
        SetSubscribedGoods(goods_);
}

void CZimZimVIPSubscriptionMgrWindow::SetSubscribedGoods(List goods)
{
    goods_ = std::move(goods);
    list_->RemoveAll();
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

void CZimZimVIPSubscriptionMgrWindow::SendSubCancelRequest(const std::string& sign_no)
{
    loading_ = std::make_unique<CLoadingCover>(GetHWND(), [this] { loading_.reset(); });
    CDataCenter::GetInstance().RequestCancelSubscription(
        GetViewerToken(), sign_no,
        loading_->ToWeakCallback([this, sign_no](const std::string& answer) { OnSubCancelResponse(answer, sign_no); }));
}

void CZimZimVIPSubscriptionMgrWindow::OnSubCancelResponse(const std::string& answer, const std::string& sign_no)
{
    if (!IsSubscribedVipGoodCancelSuccess(answer))
        return RequestEnd(L"STRID_NETWORK_FAILED");
    // It has ended, whatever becomes of the question for the new list.
    std::erase_if(goods_, [&](const pay::SubscribedGoods& one) { return one.signNo == sign_no; });
    SetSubscribedGoods(goods_);
    CDataCenter::GetInstance().RequestSubscribeGoods(
        GetViewerToken(),
        loading_->ToWeakCallback([this](const std::string& list) { OnSubscribedGoodsResponse(list); }));
}

void CZimZimVIPSubscriptionMgrWindow::OnSubscribedGoodsResponse(const std::string& answer)
{
    if (std::optional<List> goods = ParseList(answer))
        SetSubscribedGoods(std::move(*goods));
    RequestEnd(L"STRID_UNSUBSCRIBE_SUCCESS");
}

void CZimZimVIPSubscriptionMgrWindow::RequestEnd(const std::wstring& text_id)
{
    loading_.reset();
    ShowToast(text_id);
}
