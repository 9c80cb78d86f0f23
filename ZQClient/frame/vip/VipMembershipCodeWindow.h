#pragma once

#include "ZQClient/frame/vip/VipDialog.h"

class CFieldBox;
namespace ui {
class RichEdit;
}

// Takes a code that is worth days of membership. Accepted: the service has added them.
class CZimZimVIPMembershipCodeWindow : public CVipDialog {
public:
    CZimZimVIPMembershipCodeWindow() : CVipDialog(L"AppVIPMembershipCodeUI.xml", L"AppVIPMembershipCodeWindowClass") {}

    int GetDays() const { return days_; }

private:
    void InitWindow() override;
    void OnOpened() override;
    void OnRedeemClicked();
    void OnSubmitVipCodeResponse(int days, const std::wstring& refusal_id);

    CFieldBox* field_ = nullptr;
    ui::RichEdit* edit_ = nullptr;
    int days_ = 0;
};
