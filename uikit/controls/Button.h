#pragma once

#include "uikit/controls/Label.h"

namespace ui {

// A label that is clicked, with the mouse or with Space and Return. Some people double-click everything, and the second
// click on a switch would undo the first: a double click is one click, unless the layout says eachclick="true", as for
// an arrow that turns pages.
template <typename Base>
class ButtonTemplate : public LabelTemplate<Base> {
public:
    ButtonTemplate();

    std::wstring GetType() const override { return L"Button"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;
    std::uint32_t GetControlFlags() const override;
    void Activate() override;
    void HandleMessage(EventArgs& event) override;

protected:
    // Sends "click". False when a handler destroyed the control.
    bool Click();

private:
    bool each_click_ = false;
};

extern template class ButtonTemplate<Control>;
extern template class ButtonTemplate<Box>;

using Button = ButtonTemplate<Control>;
using ButtonBox = ButtonTemplate<Box>;

} // namespace ui
