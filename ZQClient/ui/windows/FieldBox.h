#pragma once

#include <string>

#include "uikit/controls/Box.h"
#include "uikit/controls/Label.h"

namespace ui {
class RichEdit;
}

// The box around an edit. It has an accent line while that has the focus; when what was typed is wrong, a warning line
// and one sentence in a label, until the next change of the text.
//
//     <FieldBox name="code_box" class="field" errorlabel="code_error"><RichEdit class="edit" .../></FieldBox>
//     <Label name="code_error" class="field_error"/>
class CFieldBox : public ui::HBox {
public:
    std::wstring GetType() const override { return L"FieldBox"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;
    void DoInit() override;

    void ShowErrorId(const std::wstring& text_id);
    void ClearError();

private:
    ui::Label* MarkWrong(bool is_wrong); // gives the label, emptied
    void UpdateLine();

    std::wstring error_label_;
    bool has_focus_ = false;
    bool is_wrong_ = false;
};

// An address, a code or a number, without the blanks and the invisible marks that people copy along or put between
// groups, and in the letters and digits that the service reads.
std::string TypedText(const ui::RichEdit& edit);
