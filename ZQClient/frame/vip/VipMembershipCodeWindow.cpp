#include "ZQClient/frame/vip/VipMembershipCodeWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"

void CZimZimVIPMembershipCodeWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"code_edit_box", field_}, {L"code_edit", edit_}}))
        return;
    WhenClicked(GetRoot(), L"redeem_btn", [this] { OnRedeemClicked(); });
    When(*edit_, ui::EventType::Return, [this] { OnRedeemClicked(); });
}

void CZimZimVIPMembershipCodeWindow::OnOpened()
{
    if (edit_)
        edit_->SetFocus();
}

void CZimZimVIPMembershipCodeWindow::OnRedeemClicked()
{
    CLoginInterface* login = GetLoginInterface();
    if (!login)
        return;
    CDataCenter::GetInstance().RequestSubmitVipCode(
        login->GetToken(), {edit_->GetUTF8Text(), login->GetUserInfo().userId},
        [this, alive = GetWeakFlag()](const std::string& answer) {
            std::wstring refusal_id;
            const int days = pay::vip_pay_parser::IsSubmitVipSuccess(answer, refusal_id);
            // The days are the viewer's also when they have not waited for the answer.
            if (CLoginInterface* viewer = GetLoginInterface(); viewer && days > 0)
                viewer->RefreshUserInfo(true, 10000);
            if (!alive.expired())
                OnSubmitVipCodeResponse(days, refusal_id);
        });
}

void CZimZimVIPMembershipCodeWindow::OnSubmitVipCodeResponse(int days, const std::wstring& refusal_id)
{
    if (days < 1)
        return field_->ShowErrorId(refusal_id);
    days_ = days;
    End(Accepted);
}
