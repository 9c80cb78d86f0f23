#include "ZQClient/frame/account/AccountFormWindow.h"

#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "utility/String.h"

namespace {

CFieldBox* FieldOf(ui::RichEdit* edit)
{
    return edit ? dynamic_cast<CFieldBox*>(edit->GetParent()) : nullptr;
}

} // namespace

void CAccountFormWindow::InitForm(ui::Label* tip, std::vector<ui::RichEdit*> edits)
{
    tip_ = tip;
    edits_ = std::move(edits);
    for (ui::RichEdit* edit : edits_)
        When(*edit, ui::EventType::TextChange, [this] { ClearComplaint(); });
}

void CAccountFormWindow::BindPasswordEye(ui::RichEdit* edit)
{
    ui::Control* show = nullptr;
    ui::Control* hide = nullptr;
    if (!FindParts(GetRoot(), {{L"show_passwd", show}, {L"hide_passwd", hide}}))
        return;
    const auto reveal = [=](bool is_plain) {
        edit->SetPassword(!is_plain);
        edit->SetFocus();
        show->SetVisible(!is_plain);
        hide->SetVisible(is_plain);
    };
    WhenClicked(*show, [reveal] { reveal(true); });
    WhenClicked(*hide, [reveal] { reveal(false); });
}

bool CAccountFormWindow::Complain(ui::RichEdit* edit, const std::wstring& text_id)
{
    ClearComplaint();
    if (CFieldBox* field = FieldOf(edit)) {
        field->ShowErrorId(text_id);
        if (edit->IsVisible())
            edit->SetFocus();
    }
    tip_->SetTextId(text_id);
    tip_->SetVisible(true);
    return false;
}

void CAccountFormWindow::ComplainOf(const login::FormAnswer& answer, ui::RichEdit* edit)
{
    Complain(answer.message.empty() ? nullptr : edit, answer.why_not);
    tip_->SetText(utility::string::s2ws(answer.message)); // the id shows while this is empty
}

void CAccountFormWindow::ClearComplaint()
{
    for (ui::RichEdit* edit : edits_)
        if (CFieldBox* field = FieldOf(edit))
            field->ClearError();
    tip_->SetText({});
    tip_->SetTextId({});
    tip_->SetVisible(false);
}

bool CAccountFormWindow::CheckEmailFormat(ui::RichEdit* edit)
{
    const std::string text = TypedText(*edit);
    if (text.empty())
        return Complain(edit, L"STRID_LOGIN_ERROR_TIP_NO_EMAIL");
    const std::size_t at = text.find('@');
    return (at != 0 && at != std::string::npos && at + 1 < text.size()) ||
           Complain(edit, L"STRID_LOGIN_ERROR_TIP_WRONG_EMAIL_FORMAT");
}

LRESULT CAccountFormWindow::OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled)
{
    const ui::Control* focus = GetFocusControl();
    const bool is_on_button = focus && focus->IsKeyboardEnabled() && !dynamic_cast<const ui::RichEdit*>(focus);
    if (key != VK_RETURN || is_on_button || !tip_)
        return CDialogWindow::OnKeyDown(message, key, lParam, handled);
    Submit();
    return 0;
}
