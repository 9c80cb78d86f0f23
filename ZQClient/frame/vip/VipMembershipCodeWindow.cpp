/*
 * Sends a typed code to the service and closes with Accepted once days were added. That can be
 * learned in two ways: from the answer, or from the membership growing while the outcome is in
 * doubt. may_be_added_ links the two and both end in OnSubmitVipCodeResponse. A refusal keeps the
 * window open for another try.
 */
#include "ZQClient/frame/vip/VipMembershipCodeWindow.h"

#include <chrono>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/OffUntilAnswer.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"

namespace {

// This refusal leaves the outcome in doubt, as the code may have been taken by an earlier try
// whose answer was lost.
constexpr wchar_t kUsedBefore[] = L"STRID_VIP_REDEEM_ERR_2";

} // namespace

void CZimZimVIPMembershipCodeWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"code_edit_box", field_}, {L"code_edit", edit_}, {L"redeem_btn", redeem_}}))
        return;
    WhenClicked(*redeem_, [this] { OnRedeemClicked(); });
    When(*edit_, ui::EventType::Return, [this] { redeem_->Activate(); });
    WhenViewerChanges(*this, [this](const ViewerChange& change) { OnViewerChanged(change); });
}

void CZimZimVIPMembershipCodeWindow::OnOpened()
{
    if (edit_)
        edit_->SetFocus();
}

void CZimZimVIPMembershipCodeWindow::OnRedeemClicked()
{
    // Set before the request goes out, since the new time can show up ahead of the answer.
    may_be_added_ = true;
    const std::uint64_t user = GetViewer().userId;
    const auto on_answer = [this, user, alive = GetWeakFlag()](const std::string& answer) {
        std::wstring refusal_id;
        const int days = pay::vip_pay_parser::IsSubmitVipSuccess(answer, refusal_id);
        const bool is_lost = data::WorthOf(answer) == data::Worth::Missing;
        if (is_lost)
            refusal_id = data::WhyNot(answer);
        // The days are the viewer's also when the answer is lost, or comes too late for this window.
        const bool may_be_added = is_lost || refusal_id == kUsedBefore;
        if (days > 0 || may_be_added)
            vip::AwaitTime();
        // The answer can outlive the window, so members may be touched only below this check. What
        // stands above it uses locals alone.
        if (alive.expired())
            return;
        const bool is_own = GetViewer().userId == user; // somebody else may have signed in
        // After a plain refusal this turns false, so time that comes from elsewhere later is not
        // taken for this code's.
        may_be_added_ = may_be_added && is_own;
        if (is_own)
            OnSubmitVipCodeResponse(days, refusal_id);
    };
    CDataCenter::GetInstance().RequestSubmitVipCode(GetViewerToken(), {TypedText(*edit_), user},
                                                    OffUntilAnswer({redeem_}, on_answer));
}

void CZimZimVIPMembershipCodeWindow::OnViewerChanged(const ViewerChange& change)
{
    if (change.IsOtherViewer() && change.now.userId)
        field_->ClearError(); // that the sign-in has ended
    // Rounded to whole days: 29 days and 23 hours count as 30, while a gain of a few hours gives 0
    // and is ignored.
    const auto days = std::chrono::round<std::chrono::days>(vip::GetAddedTime(change));
    // HasEnded keeps a late change from ending the dialog a second time.
    if (may_be_added_ && !HasEnded() && days.count() > 0)
        OnSubmitVipCodeResponse(static_cast<int>(days.count()), {});
}

void CZimZimVIPMembershipCodeWindow::OnSubmitVipCodeResponse(int days, const std::wstring& refusal_id)
{
    if (days < 1) {
        edit_->SetFocus(); // another one can be typed at once
        return field_->ShowErrorId(refusal_id);
    }
    // Stored before End, so the number is there when the result is handled.
    days_ = days;
    End(Accepted);
}
