#pragma once

#include "ZQClient/frame/vip/VipDialog.h"

class CFieldBox;
struct ViewerChange;
namespace ui {
class Control;
class RichEdit;
} // namespace ui

// Takes a code that is worth days of membership. Accepted: the service has added them.
class CZimZimVIPMembershipCodeWindow : public CVipDialog {
public:
    CZimZimVIPMembershipCodeWindow() : CVipDialog(L"AppVIPMembershipCodeUI.xml", L"AppVIPMembershipCodeWindowClass") {}

    int GetDays() const { return days_; }

private:
    void InitWindow() override;
    void OnOpened() override;
    void OnRedeemClicked();
    void OnViewerChanged(const ViewerChange& change); // tells of the days whose answer was lost
    void OnSubmitVipCodeResponse(int days, const std::wstring& refusal_id);

    CFieldBox* field_ = nullptr;
    ui::RichEdit* edit_ = nullptr;
    ui::Control* redeem_ = nullptr;
    bool may_be_added_ = false; // though no answer has said so
    int days_ = 0;
};
