#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"

#include <algorithm>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/vip/VipSubscriptionItemBox.h"
#include "utility/String.h"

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

// Whatever the answer, and whether it came: the list tells what has ended.
void CZimZimVIPSubscriptionMgrWindow::OnSubCancelResponse(const std::string& answer, const std::string& sign_no)
{
    const data::Judgement judgement =
        data::Judge({.parser = "CZimZimVIPSubscriptionMgrWindow::OnSubCancelResponse"}, answer);
    if (judgement.good) {
        std::erase_if(goods_, [&](const pay::SubscribedGoods& one) { return one.signNo == sign_no; });
        SetSubscribedGoods(goods_);
    }
    const bool is_refused = data::WorthOf(answer) == data::Worth::Refused;
    const std::wstring refusal = is_refused ? utility::string::s2ws(judgement.message) : L"";
    const auto on_list = [this, sign_no, refusal](const std::string& list) {
        if (std::optional<List> goods = ParseList(list))
            SetSubscribedGoods(std::move(*goods));
        loading_.reset();
        if (std::ranges::find(goods_, sign_no, &pay::SubscribedGoods::signNo) == goods_.end())
            ShowToast(L"STRID_UNSUBSCRIBE_SUCCESS");
        else
            ShowToast(L"STRID_NETWORK_FAILED", refusal);
    };
    CDataCenter::GetInstance().RequestSubscribeGoods(GetViewerToken(), loading_->ToWeakCallback(on_list));
}
