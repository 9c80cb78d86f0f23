/*
 * Paints the frame of an input from two flags, the focus and a wrong entry, and drives the label
 * that explains the error. Events of the edits inside and calls from outside change the flags, and
 * UpdateLine turns them into a picture. The label is looked up by name in the window whenever the
 * mark changes, so it need not be a child of this box.
 */
#include "ZQClient/ui/windows/FieldBox.h"

#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"
#include "utility/String.h"

void CFieldBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"errorlabel")
        error_label_ = value;
    else
        HBox::SetAttribute(name, value);
}

void CFieldBox::DoInit()
{
    HBox::DoInit();
    const auto on_focus = [this](ui::EventArgs* event) {
        has_focus_ = event->type == ui::EventType::SetFocus;
        return UpdateLine(), true;
    };
    // Only direct children are looked at; an edit inside a nested box gets no handlers here.
    for (int index = 0; index < GetCount(); ++index) {
        auto* edit = dynamic_cast<ui::RichEdit*>(GetItemAt(index));
        if (!edit)
            continue;
        edit->AttachEvent(ui::EventType::SetFocus, on_focus);
        edit->AttachEvent(ui::EventType::KillFocus, on_focus);
        When(*edit, ui::EventType::TextChange, [this] { ClearError(); });
    }
}

void CFieldBox::ShowErrorId(const std::wstring& text_id)
{
    if (ui::Label* label = MarkWrong(true))
        label->SetTextId(text_id);
}

void CFieldBox::ClearError()
{
    // Without this test each change of the text would search for the label and empty it.
    if (is_wrong_)
        MarkWrong(false);
}

ui::Label* CFieldBox::MarkWrong(bool is_wrong)
{
    is_wrong_ = is_wrong;
    UpdateLine();
    auto* label = GetWindow() ? dynamic_cast<ui::Label*>(GetWindow()->FindControl(error_label_)) : nullptr;
    if (!label)
        return nullptr;
    label->SetTextId({});
    label->SetText({});
    label->SetVisible(is_wrong);
    return label;
}

void CFieldBox::UpdateLine()
{
    // A wrong entry outranks the focus, so the warning line stays while the viewer goes back into
    // the field.
    const std::wstring look = is_wrong_ ? L"_wrong" : has_focus_ ? L"_hot" : L"";
    SetBkImage(L"file='login/login_input_bg" + look + L".svg' corner='10,10,10,10'");
}

std::string TypedText(const ui::RichEdit& edit)
{
    std::wstring text = ui::TextUtil::MakePlainString(edit.GetText());
    // Here trim judges one letter at a time, so inner blanks go as well: "12 34" becomes "1234".
    std::erase_if(text, [](wchar_t letter) { return utility::string::trim({letter}).empty(); });
    return utility::string::ws2s(text);
}
