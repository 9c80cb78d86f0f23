#include "ZQClient/frame/account/SearchVIPActivityWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/Label.h"

void CSearchVIPActivityWindow::InitWindow()
{
    ui::Control* awarded = nullptr;
    ui::Control* participated = nullptr;
    ui::Control* general = nullptr;
    ui::Label* days = nullptr;
    ui::Label* why_unknown = nullptr;
    if (!FindParts(GetRoot(), {{L"vip_awarded_box", awarded},
                               {L"vip_participated_box", participated},
                               {L"vip_general_box", general},
                               {L"why_unknown", why_unknown},
                               {L"vip_awarded_days", days, SkinPart::Optional},
                               {L"ok_btn", ok_btn_}}))
        return;
    WhenClicked(*ok_btn_, [this] { OnOkClick(); });
    awarded->SetVisible(status_ == Status::Success);
    participated->SetVisible(status_ == Status::Received);
    general->SetVisible(status_ == Status::Unknown);
    why_unknown->SetTextId(why_unknown_);
    if (days && days_ > 0)
        days->SetText(std::to_wstring(days_));
}

void CSearchVIPActivityWindow::OnOpened()
{
    if (ok_btn_)
        ok_btn_->SetFocus();
}

void CSearchVIPActivityWindow::OnOkClick()
{
    // Forced when there is something new: the sign-in that came just before has asked too early for it.
    RefreshViewer(status_ == Status::Success);
    End(Accepted);
}
