#pragma once

#include <map>
#include <memory>
#include <string>

#include "uikit/controls/ScrollableBox.h"
#include "uikit/controls/TextServices.h"

namespace ui {

class CTxtWinHost;
class Image;

// A field to type in, or a text that can be selected. Its text lives in the engine behind ITextServices from the moment
// the edit is in its window; before that, texts only wait.
class RichEdit : public ScrollableBox {
public:
    RichEdit();
    ~RichEdit() override;

    std::wstring GetType() const override { return L"RichEdit"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    // ---- Text. Paragraphs end with one "\r"; positions count characters.
    std::wstring GetText() const;
    int GetTextLength() const;
    void SetText(const std::wstring& text); // raises one text change, also when the text stays the same
    void SetTextId(const std::wstring& id);
    virtual std::string GetUTF8Text() const;
    virtual void SetUTF8Text(const std::string& text);
    // In colour at the place of the selection, for edits that are rich.
    void AddColorText(const std::wstring& text, const std::wstring& color);
    void AddColorTextWithFont(const std::wstring& text, const std::wstring& color, const std::wstring& font_id);

    std::wstring GetWords(bool /*whole_only*/ = false) override { return read_only_ ? GetText() : GetPromptText(); }

    // ---- Selection
    void SetSel(int start, int end); // an end of -1 is the text's
    void SetSelAll() { SetSel(0, -1); }
    void SetSelNone() { SetSel(-1, 0); }
    void ReplaceSel(const std::wstring& text, bool can_undo);
    TextRange GetSel() const;
    int GetCaret() const; // at one end of the selection
    std::wstring GetSelText() const;
    void SetSelectionCharFormat(const CharFormat& format);
    int CharFromPos(CPoint point) const;

    // ---- What it accepts
    bool IsReadOnly() const { return read_only_; }
    void SetReadOnly(bool value) { ChangeProperty(read_only_, value, TXTBIT_READONLY); }
    bool IsPassword() const { return password_; }
    void SetPassword(bool value); // shown as dots, and given to nobody but the program
    bool IsMultiLine() const { return multi_line_; }
    void SetMultiLine(bool value) { ChangeProperty(multi_line_, value, TXTBIT_MULTILINE); }
    bool IsRich() const { return rich_; }
    void SetRich(bool value) { ChangeProperty(rich_, value, TXTBIT_RICHTEXT); }
    bool IsNumberOnly() const { return number_only_; }
    void SetNumberOnly(bool value) { number_only_ = value; }
    int GetLimitText() const { return max_length_; }
    void SetLimitText(int length); // for what is typed and pasted; below 1: the greatest
    bool IsWantTab() const { return want_tab_; }
    void SetWantTab(bool value) { want_tab_ = value; } // typed, instead of moving the focus
    void SetWantReturnMsg(bool value) { want_return_ = value; }
    void SetReturnMsgWantCtrl(bool value) { return_wants_control_ = value; }

    // ---- Look
    const std::wstring& GetFont() const { return font_id_; }
    void SetFont(const std::wstring& font_id);
    virtual void SetTextColor(const std::wstring& color);
    std::uint32_t GetTextColor() const { return GetColor(text_color_); }
    TextAlign GetTextAlign() const { return align_; }
    VerAlign GetTextVerAlignType() const { return text_ver_align_; }
    bool IsWordWrap() const { return !wide_lines_ && !GetHorizontalScrollBar(); }
    std::wstring GetPromptText() const;
    void SetPromptText(const std::wstring& text) { ChangeLook(prompt_text_, text); }
    void SetPromptTextId(const std::wstring& id) { ChangeLook(prompt_text_id_, id); }
    void SetPromptSingleLine(bool value) { ChangeLook(prompt_single_line_, value); }
    void SetPromptTextPadding(UiRect padding);
    void SetFocusedImage(const std::wstring& image);
    void SetCaretWidth(int width) { caret_size_.cx = width; } // both sizes must be set to count
    void SetCaretHeight(int height) { caret_size_.cy = height; }
    void SetCaretColor(const std::wstring& color) { caret_color_ = color; }
    void ShowCaret(bool show);
    // The text's size, as a label of that width would measure it; 0: without a limit.
    virtual CSize GetNaturalSize(int width);

    // ---- What the engine asks for
    virtual LRESULT TxSendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    virtual void OnTxTextChanged();
    void CreateCaret(int width, int height) { asked_caret_size_ = {width, height}; }
    void SetCaretPos(int x, int y);
    void SetTimer(unsigned id, unsigned milliseconds);
    void KillTimer(unsigned id) { timers_.erase(id); }

    void DoInit() override;
    CSize EstimateSize(CSize available) override;
    void SetPos(UiRect rect) override;
    void SetEnabled(bool value) override;
    std::uint32_t GetControlFlags() const override { return IsEnabled() && Control::GetControlFlags() ? 1 : 0; }
    void HandleMessage(EventArgs& event) override;
    void Paint(IRenderContext& context, const UiRect& update) override;
    void PaintChild(IRenderContext& context, const UiRect& update) override;
    void ClearImageCache() override;
    CPoint GetContentOffset() const override { return {}; } // children stand still over the text

    void SetScrollPos(CSize position) override;
    void PageUp() override { Scroll(ScrollAxis::Vertical, ScrollStep::PageBack); }
    void PageDown() override { Scroll(ScrollAxis::Vertical, ScrollStep::PageOn); }
    void HomeUp() override { Scroll(ScrollAxis::Vertical, ScrollStep::Start); }
    void PageLeft() override { Scroll(ScrollAxis::Horizontal, ScrollStep::PageBack); }
    void PageRight() override { Scroll(ScrollAxis::Horizontal, ScrollStep::PageOn); }
    void HomeLeft() override { Scroll(ScrollAxis::Horizontal, ScrollStep::Start); }
    void EndRight() override { Scroll(ScrollAxis::Horizontal, ScrollStep::End); }

protected:
    void PaintStatusImage(IRenderContext& context) override;

private:
    // Keeps the engine alive while it works, because a handler of the text change may destroy the edit.
    std::shared_ptr<ITextServices> Services() const;
    void ChangeProperty(bool& stored, bool value, unsigned property);
    void PropertiesChanged(unsigned properties);
    void Scroll(ScrollAxis axis, ScrollStep step);
    void SetAlign(const std::wstring& words);
    void SetPromptAlign(const std::wstring& words);
    void SetPromptFormat(unsigned clear, unsigned set) { prompt_format_ = (prompt_format_ & ~clear) | set; }

    bool OnKey(EventArgs& event); // true when it was no business of the text
    void OnFocus(bool focused);
    void SendMouse(UINT message, const EventArgs& event);
    void PaintPrompt(IRenderContext& context);
    UiRect GetCaretRect() const;
    void InvalidateCaret();

    std::shared_ptr<CTxtWinHost> host_;
    std::wstring text_; // before there is a host, and what is to be added to it in colour
    std::vector<std::function<void()>> waiting_runs_;
    int placements_ = 0;

    bool read_only_ = false;
    bool password_ = false;
    bool multi_line_ = false;
    bool rich_ = false;
    bool number_only_ = false;
    bool wide_lines_ = false; // scrolled sideways instead of broken
    bool want_tab_ = true;
    bool want_return_ = false;
    bool return_wants_control_ = false;
    int max_length_;

    TextAlign align_;
    VerAlign text_ver_align_ = VerAlign::Top;
    std::wstring font_id_, text_color_, normal_text_color_, disabled_text_color_;
    std::wstring prompt_text_, prompt_text_id_, prompt_color_;
    unsigned prompt_format_;
    UiRect prompt_padding_;
    bool prompt_single_line_ = true;
    std::unique_ptr<Image> focused_image_;

    CPoint caret_position_;
    CSize caret_size_;
    CSize asked_caret_size_;
    std::wstring caret_color_;
    bool caret_visible_ = false; // changes while it blinks
    bool composing_ = false;
    nbase::WeakCallbackFlag blink_timer_;
    std::map<unsigned, nbase::WeakCallbackFlag> timers_;
};

} // namespace ui
