#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "uikit/controls/Box.h"
#include "uikit/render/Font.h"

namespace ui {

class TextStateColors;

// A text over a control, or over a box. The text is given, or looked up in the language strings by its id; an id may
// hold literal text: "[LABEL_EPISODE]: [LABEL_NEW]".
template <typename Base>
class LabelTemplate : public Base {
public:
    LabelTemplate();
    ~LabelTemplate() override;

    std::wstring GetType() const override { return L"Label"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    virtual std::wstring GetText() const;
    virtual void SetText(const std::wstring& text); // an empty one shows the text id again
    virtual std::string GetUTF8Text() const;
    virtual void SetUTF8Text(const std::string& text);
    virtual void SetTextId(const std::wstring& id);
    virtual void SetUTF8TextId(const std::string& id);

    const std::wstring& GetFont() const { return font_; }
    virtual void SetFont(const std::wstring& id);
    std::uint32_t GetTextFormat() const { return format_; } // DT_ flags
    void SetSingleLine(bool value) { this->ChangeLook(single_line_, value); }
    UiRect GetTextPadding() const { return text_padding_; }
    void SetTextPadding(UiRect padding);
    void SetAutoToolTip(bool value); // the tooltip shows only while the text is cut off
    void UpdateAutoToolTip();

    std::wstring GetStateTextColor(int state) const;
    void SetStateTextColor(int state, const std::wstring& color);
    void SetStateTextColor2(int state, const std::wstring& color); // with it the text is a gradient
    void SetStateTextColor2Angle(int state, const std::wstring& degrees);
    void SetStateTextGlowColor(int state, const std::wstring& color);
    std::optional<FontVariantKey> GetChildFont(int state) const;
    void SetChildFont(int state, const std::wstring& value); // the first one of a state stays

    // What a state is painted with; a state without an entry of its own takes another's, told in used.
    std::wstring GetPaintStateTextColor(int state, int& used) const;
    std::wstring GetPaintStateTextGlowColor(int state, int& used) const;
    std::wstring GetPaintStateTextColor2(int state, int& used) const;
    double GetPaintStateTextColor2Angle(int state, int& used) const;
    std::optional<FontVariantKey> GetPaintStateChildFont(int state, int& used) const;

    std::wstring GetWords(bool whole_only = false) override;
    void SetPos(UiRect rect) override;
    UiRect GetDrawnRect() const override;
    CSize EstimateText(CSize available, bool& re_estimate) override;
    bool HasHotState() const override;

    // Pieces of text side by side, each in a colour of its own, in place of the label's text.
    bool use_color_segments = false;
    std::vector<std::wstring> segment_texts;
    std::vector<std::uint32_t> segment_colors;
    std::vector<std::uint32_t> segment_hot_colors;

protected:
    void PaintText(IRenderContext& context) override;

    using FontMap = std::map<int, FontVariantKey>;
    void AddChildFont(FontMap& fonts, int state, const std::wstring& value);
    virtual UiRect GetTextRect() const; // the control without the text padding
    std::uint32_t CurrentFormat();      // with the single-line flag written into it

    std::wstring font_;
    std::uint32_t format_;
    bool single_line_ = true;
    bool line_limit_ = false;
    float line_spacing_ = 1.0f;

private:
    struct TextLook; // all that one drawing of the text needs

    bool IsCut();
    void ParseTextId(const std::wstring& id);
    void SetAlign(const std::wstring& words);
    UiRect Measure(const std::wstring& text, int width);
    TextLook GetLook(int state) const;
    void PaintLook(IRenderContext& context, const UiRect& rect, const std::wstring& text, const TextLook& look);
    void PaintCrossFade(IRenderContext& context, const UiRect& rect, const std::wstring& text);
    void PaintSegments(IRenderContext& context, const UiRect& rect, const TextLook& look);

    FontMap child_fonts_;
    std::wstring remembered_tooltip_;
    bool auto_tooltip_ = false;
    bool fill_path_ = false;
    UiRect text_padding_;
    std::wstring text_;
    std::wstring text_id_;
    std::vector<std::wstring> id_pieces_;
    std::vector<std::wstring> literal_pieces_;
    std::unique_ptr<TextStateColors> text_colors_;
    int glow_radius_ = 0;
    CPoint glow_offset_;
};

// The state whose look is painted when the asked one has none: pushed, then hot, then normal; disabled, then normal.
template <typename HasEntry>
int FallBackState(int state, HasEntry has_entry)
{
    if (state == kPushed && !has_entry(kPushed))
        state = kHot;
    if (state == kHot && !has_entry(kHot))
        state = kNormal;
    if (state == kDisabled && !has_entry(kDisabled))
        state = kNormal;
    return state;
}

extern template class LabelTemplate<Control>;
extern template class LabelTemplate<Box>;

using Label = LabelTemplate<Control>;
using LabelBox = LabelTemplate<Box>;

} // namespace ui
