#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/login/FormAnswer.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/RichEdit.h"

// An address or a phone number reads the same way in every language.
inline std::wstring KeepLeftToRight(const std::wstring& text)
{
    return L'\u2066' + text + L'\u2069';
}

// What the windows for signing in, for a new account and for a new password share: fields that Enter sends off, and one
// sentence under them that says what is wrong.
class CAccountFormWindow : public CDialogWindow {
public:
    std::wstring GetSkinFolder() const override { return L"login"; }

protected:
    virtual void Submit() = 0; // what the main button does

    // Each edit stands in a FieldBox that names the tip. Typing clears the tip.
    void InitForm(ui::Label* tip, std::vector<ui::RichEdit*> edits);
    void BindPasswordEye(ui::RichEdit* edit); // "show_passwd" and "hide_passwd"

    // The edit gets the warning line and the focus; none when no field is to blame. Always false.
    bool Complain(ui::RichEdit* edit, const std::wstring& text_id);
    void ComplainOf(const login::FormAnswer& answer, ui::RichEdit* edit); // in the service's words, if it gave any
    void ClearComplaint();
    bool CheckEmailFormat(ui::RichEdit* edit);

    // For a request: its answer counts while the window shows.
    template <class Window>
    std::function<void(const std::string&)> AnswerTo(void (Window::*handler)(const std::string&))
    {
        return ToWeakCallback([this, handler](const std::string& answer) {
            if (!HasEnded())
                (static_cast<Window*>(this)->*handler)(answer);
        });
    }

    LRESULT OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled) override;

private:
    ui::Label* tip_ = nullptr;
    std::vector<ui::RichEdit*> edits_;
};
