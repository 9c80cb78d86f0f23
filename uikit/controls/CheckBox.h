#pragma once

#include "uikit/controls/Button.h"

namespace ui {

// A button that is selected or not, with pictures, colours and fonts of its own while it is.
template <typename Base>
class CheckBoxTemplate : public ButtonTemplate<Base> {
public:
    CheckBoxTemplate();
    ~CheckBoxTemplate() override;

    std::wstring GetType() const override { return L"CheckBox"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    bool IsSelected() const { return selected_; }
    // notify: send "select" or "unselect".
    virtual void Selected(bool selected, bool notify = false);
    void Activate() override;

    void SetFont(const std::wstring& id) override;
    bool HasHotState() const override;
    void SetSelectedTextColor(int state, const std::wstring& color);
    void SetSelectedStateColor(int state, const std::wstring& color);
    void SetSelectedStateImage(int state, const std::wstring& image);
    void SetSelectedForeStateImage(int state, const std::wstring& image);
    void SetSelectedChildFont(int state, const std::wstring& value);
    std::wstring GetPaintSelectedTextColor(int state, int& used) const;
    std::optional<FontVariantKey> GetPaintSelectedChildFont(int state, int& used) const;

protected:
    Image* GetEstimateImage() override;
    void PaintStatusColor(IRenderContext& context) override;
    void PaintStatusImage(IRenderContext& context) override;
    void PaintText(IRenderContext& context) override;

    bool selected_ = false;

private:
    bool normal_first_ = false; // without a look of its own the selected control paints the normal one
    std::wstring selected_text_color_;
    std::unique_ptr<StateColors> selected_text_colors_;
    std::unique_ptr<StateColors> selected_colors_;
    typename LabelTemplate<Base>::FontMap selected_child_fonts_;
};

extern template class CheckBoxTemplate<Control>;
extern template class CheckBoxTemplate<Box>;

using CheckBox = CheckBoxTemplate<Control>;
using CheckBoxBox = CheckBoxTemplate<Box>;

} // namespace ui
