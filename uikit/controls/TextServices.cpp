/*
 * Implements the editing behind a text field: the text with its undo steps, the caret, the
 * selection, scrolling and drawing, while an ITextHost supplies properties, timers, the caret and
 * the scroll bars. Messages enter through TxSendMessage. What the viewer types or pastes passes
 * Type and then Replace, which changes text_ and calls TextHasChanged; that drops the laid-out
 * lines, updates the view and notifies the host. Lines are laid out on demand by LayoutAt, so
 * whatever changes the text or its look must empty layouts_. The selection is the span between
 * anchor_ and caret_.position, in either order.
 */
#include "uikit/controls/TextServices.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "platform/window/Messages.h"
#include "platform/window/Window.h"
#include "uikit/controls/EditLayout.h"
#include "uikit/core/TextUtil.h"
#include "uikit/render/Font.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

// Scroll passes it as the target for the end, and UpdateView clamps it to the last real position.
constexpr int kBeyondText = 1 << 24; // a scroll position beyond every text's end
constexpr unsigned kDragTimer = 1;
constexpr unsigned kDragPeriod = 50;
constexpr unsigned kTripleClickTime = 400;

// One "\r" for every line break, and nothing that ends a text for others.
std::wstring WithParagraphs(std::wstring text)
{
    // The pair has to go first, or "a\r\nb" would end up with two breaks instead of one.
    TextUtil::ReplaceAll(L"\r\n", L"\r", text);
    std::replace(text.begin(), text.end(), L'\n', L'\r');
    std::erase(text, L'\0');
    return text;
}

bool IsControl(wchar_t character)
{
    // Covers tab and "\r" as well, so callers that want to keep those must exempt them.
    return character < 0x20 || (character >= 0x7F && character < 0xA0);
}

class TextServices : public ITextServices {
public:
    explicit TextServices(ITextHost& host) : host_(host) {}

    LRESULT TxSendMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    std::wstring GetText() const override { return text_.Get().text; }
    int GetTextLength() const override { return text_.Get().GetLength(); }
    void LoadText(const std::wstring& text) override;
    TextRange GetSelection() const override;
    int GetCaret() const override { return caret_.position; }
    void SetSelection(int start, int end) override;
    std::wstring GetSelectedText() const override;
    TextRange ReplaceSelection(const std::wstring& text, bool can_undo, const CharFormat* format) override;
    void SetSelectionFormat(const CharFormat& format) override;
    int CharFromPos(CPoint point) override { return CaretAt(point).position; }

    void ScrollTo(ScrollAxis axis, int position) override;
    void Scroll(ScrollAxis axis, ScrollStep step) override;

    void TxDraw(IRenderContext& context, const UiRect& bounds, const UiRect& update) override;
    CSize TxGetNaturalSize(int width) override;
    void OnTxPropertyBitsChange(unsigned mask, unsigned bits) override;

private:
    using Caret = EditLayout::Caret;
    using Change = EditText::Change;
    using LayoutPtr = std::shared_ptr<EditLayout>;
    // What a drag extends the selection by: single positions after a press, whole words after a
    // double click.
    enum class Drag { None, Characters, Words };

    bool Is(TextProperty property) const { return host_.TxGetPropertyBits(property) != 0; }

    // ---- Layout and view
    LayoutPtr LayoutAt(int width);
    LayoutPtr PlacedLayout();
    Caret CaretAt(CPoint point);
    void TextHasChanged();
    void UpdateView(bool follow_caret);
    void TellBar(ScrollAxis axis, int content, int view, int position);

    // ---- Caret and selection
    void MoveTo(Caret caret, bool extend);
    void SelectRange(TextRange range);
    void OnKeyDown(int key);
    bool OnCommandKey(int key, bool shift);
    bool OnMoveKey(int key, bool control, bool shift);
    void MoveByLines(int key, bool extend);

    // ---- What the viewer changes
    void Type(std::wstring text, Change kind);
    void Delete(int other_end);
    void Replace(TextRange range, const std::wstring& text, Change kind);
    void TakeBack(bool undo);
    void Copy();
    void OfferSelection();
    std::wstring CopiedText() const;
    CharFormat FormatAt(int position) const;

    // ---- Mouse
    void OnPress(CPoint point, bool extend);
    void OnDoubleClick(CPoint point);
    void OnDrag(CPoint point);
    void OnRelease();

    ITextHost& host_;
    EditText text_;
    // Emptied as a whole whenever the text, a format or a property other than the client rectangle
    // changes.
    std::array<LayoutPtr, 2> layouts_; // the edit's own and one that was only measured
    int anchor_ = 0;                   // where the selection began
    Caret caret_;
    std::optional<int> column_; // where the caret would like to be while it goes up and down
    std::optional<CharFormat> typing_format_;
    CPoint scroll_;
    bool at_beginning_ = true;                 // to be scrolled there when the lines are known
    std::array<std::array<int, 3>, 2> told_{}; // content, view and position of each bar
    // Counts the runs of UpdateView that reached the bars, so that an outer run notices when a
    // nested one has overtaken it.
    int updates_ = 0;
    bool focused_ = false;
    Drag drag_ = Drag::None;
    TextRange dragged_word_;
    CPoint drag_point_;
    std::uint32_t double_click_time_ = 0;
};

LRESULT TextServices::TxSendMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const CPoint point = PointFromLParam(lParam);
    switch (message) {
    case WM_KEYDOWN: {
        const TextRange before = GetSelection();
        OnKeyDown(static_cast<int>(wParam));
        // Keys that leave the selection as it was do not offer it again.
        if (GetSelection() != before)
            OfferSelection();
        return 0;
    }
    case WM_CHAR: {
        const auto character = static_cast<wchar_t>(wParam);
        // Return and Backspace also arrive as characters, but OnKeyDown has dealt with them; as
        // control characters they are dropped here. Tab is the one control character that gets in.
        if (!host_.TxIsKeyDown(VK_CONTROL) && (character == L'\t' || !IsControl(character)))
            Type(std::wstring(1, character), lParam > 1 ? Change::TypedAlong : Change::Typed);
        return 0;
    }
    case WM_LBUTTONDOWN:
        OnPress(point, wParam & MK_SHIFT);
        return 0;
    case WM_LBUTTONDBLCLK:
        OnDoubleClick(point);
        return 0;
    case WM_MOUSEMOVE:
        // The button may have been let go without a WM_LBUTTONUP reaching the edit; a move without
        // the button ends the drag then.
        if (drag_ != Drag::None && !(wParam & MK_LBUTTON))
            OnRelease();
        if (drag_ != Drag::None)
            OnDrag(point);
        return 0;
    case WM_LBUTTONUP:
        OnRelease();
        OfferSelection();
        return 0;
    case WM_MBUTTONDOWN:
        // MoveTo first drops the selection, so the text is inserted at the click instead of
        // replacing what was selected.
        MoveTo(CaretAt(point), false);
        Type(platform::GetSelectedText(), Change::Single);
        return 0;
    case WM_TIMER:
        // Repeats the last mouse point. The text has scrolled since, so the same point now lies on
        // another position and the selection grows.
        if (drag_ != Drag::None)
            OnDrag(drag_point_);
        return 0;
    case WM_SETFOCUS:
        focused_ = true;
        UpdateView(!host_.TxIsKeyDown(VK_LBUTTON)); // or the text would move away under the mouse
        host_.TxInvalidateRect();
        return 0;
    case WM_KILLFOCUS:
        OnRelease();
        focused_ = false;
        host_.TxInvalidateRect();
        return 0;
    default:
        return 0;
    }
}

// ---- Layout and view

TextServices::LayoutPtr TextServices::LayoutAt(int width)
{
    const bool multi_line = Is(TXTBIT_MULTILINE);
    // A single line that can be written in is as long as it is, and moves with the caret.
    const bool fits_width = Is(TXTBIT_WORDWRAP) && (multi_line || Is(TXTBIT_READONLY));
    // A wrap width of 0 stands for lines that are not wrapped. It is also the key of the cache, so
    // an unwrapped edit keeps its layout while its width changes.
    const int wrap_width = fits_width ? std::max(0, width) : 0;
    for (const LayoutPtr& layout : layouts_)
        if (layout && layout->GetWrapWidth() == wrap_width)
            return layout;
    // On a miss the older of the two layouts is given up: the swap moves the newer one to the
    // second place and the first is overwritten. Measuring at another width thus does not cost the
    // edit its own lines.
    std::swap(layouts_[0], layouts_[1]);
    const wchar_t mask = Is(TXTBIT_USEPASSWORD) ? host_.TxGetPasswordChar() : L'\0';
    layouts_[0] = std::make_shared<EditLayout>(
        text_.Get(), EditLayout::Style{host_.TxGetCharFormat(), wrap_width, multi_line, mask});
    return layouts_[0];
}

TextServices::LayoutPtr TextServices::PlacedLayout()
{
    const int width = host_.TxGetClientRect().GetWidth();
    LayoutPtr layout = LayoutAt(width);
    // The caret has its place too, at either end of a line.
    layout->Place(std::max(width - kCaretWidth, layout->GetWidth()), host_.TxGetParaAlign());
    // The flag stays set until there is a width to scroll in. If the caret of position 0 stands at
    // 500, as it can in a right-to-left line, a width of 200 gives a scroll position of 300; in a
    // left-to-right line it usually gives 0.
    if (width > 0 && std::exchange(at_beginning_, false))
        scroll_ = {std::max(0, layout->GetCaretRect({}).left - width), 0};
    return layout;
}

CSize TextServices::TxGetNaturalSize(int width)
{
    const LayoutPtr layout = LayoutAt(width);
    return {layout->GetWidth(), layout->GetHeight()};
}

void TextServices::OnTxPropertyBitsChange(unsigned mask, unsigned /*bits*/)
{
    if (mask & TXTBIT_MAXLENGTHCHANGE)
        return;
    // A new client rectangle alone leaves the text's look unchanged, and LayoutAt finds out by
    // itself whether the wrap width still fits.
    if (mask != TXTBIT_CLIENTRECTCHANGE) {
        layouts_ = {};
        host_.TxInvalidateRect();
    }
    if (!focused_ && !Is(TXTBIT_MULTILINE))
        at_beginning_ = true;
    UpdateView(focused_);
}

void TextServices::TextHasChanged()
{
    // The old lines must be gone before UpdateView asks for the caret's place. The host is
    // notified last, when text, caret and view agree again.
    layouts_ = {};
    column_.reset();
    at_beginning_ = !focused_;
    UpdateView(focused_);
    host_.TxInvalidateRect();
    host_.TxNotify();
}

void TextServices::UpdateView(bool follow_caret)
{
    const UiRect client = host_.TxGetClientRect();
    if (client.IsEmpty())
        return;
    const bool has_bars = host_.TxHasScrollBar(ScrollAxis::Vertical) || host_.TxHasScrollBar(ScrollAxis::Horizontal);
    if (!follow_caret && !has_bars && !focused_)
        return; // nobody needs the lines before they are drawn

    const LayoutPtr layout = PlacedLayout();
    const CSize view = client.GetSize();
    // The width is at least that of the view, which keeps the upper bound of the horizontal clamp
    // below from going negative; the height gets the same care in its own clamp.
    const CSize content{std::max(view.cx, layout->GetWidth() + kCaretWidth), layout->GetHeight()};
    const CPoint before = scroll_;
    const UiRect caret = layout->GetCaretRect(caret_);
    if (follow_caret) {
        scroll_.x = std::clamp(scroll_.x, caret.left + kCaretWidth - view.cx, caret.left);
        // Scrolls no further than needed: with a view 100 high and a caret from 230 to 250,
        // scroll_.y must lie in 150 to 230, so 0 becomes 150 and 300 becomes 230. A caret taller
        // than the view would cross these bounds, which std::clamp does not allow, so its top is
        // shown instead.
        if (caret.GetHeight() <= view.cy)
            scroll_.y = std::clamp(scroll_.y, caret.bottom - view.cy, caret.top);
        else
            scroll_.y = caret.top;
    }
    scroll_.x = std::clamp(scroll_.x, 0, content.cx - view.cx);
    scroll_.y = std::clamp(scroll_.y, 0, std::max(0, content.cy - view.cy));
    if (scroll_ != before)
        host_.TxInvalidateRect();
    if (focused_) {
        host_.TxCreateCaret(kCaretWidth, caret.GetHeight());
        host_.TxSetCaretPos(client.left + caret.left - scroll_.x, client.top + caret.top - scroll_.y);
    }
    const int update = ++updates_;
    if (has_bars)
        TellBar(ScrollAxis::Vertical, content.cy, view.cy, scroll_.y);
    // If telling the vertical bar led to a nested update, that one has already told the horizontal
    // bar newer values, and those held here are stale.
    if (has_bars && update == updates_)
        TellBar(ScrollAxis::Horizontal, content.cx, view.cx, scroll_.x);
}

// The host may place the edit again in each of these calls, which comes back here with another view.
void TextServices::TellBar(ScrollAxis axis, int content, int view, int position)
{
    std::array<int, 3>& told = told_[static_cast<std::size_t>(axis)];
    const std::array<int, 3> now{content, view, position};
    // Stored before the host is called, so that a nested call compares with these values and not
    // with the ones before them.
    const std::array<int, 3> before = std::exchange(told, now);
    if (before[0] != content || before[1] != view) {
        host_.TxSetScrollRange(axis, 0, content);
        // Only at the step from too much content to enough room; a bar that had nothing to scroll
        // before is not disabled again.
        if (content <= view && before[0] > before[1])
            host_.TxEnableScrollBar(axis, false);
    }
    // Differs when a nested call has told the bar something newer, which must not be overwritten.
    if (told == now)
        host_.TxSetScrollPos(axis, position);
}

void TextServices::ScrollTo(ScrollAxis axis, int position)
{
    (axis == ScrollAxis::Vertical ? scroll_.y : scroll_.x) = position;
    const CPoint asked = scroll_;
    UpdateView(false);
    // If UpdateView had to clamp the position, it has asked for the repaint itself; otherwise it
    // saw no change and the repaint is asked for here.
    if (scroll_ == asked)
        host_.TxInvalidateRect();
}

void TextServices::Scroll(ScrollAxis axis, ScrollStep step)
{
    const CSize view = host_.TxGetClientRect().GetSize();
    const int page = axis == ScrollAxis::Vertical ? view.cy : view.cx;
    const int position = axis == ScrollAxis::Vertical ? scroll_.y : scroll_.x;
    // The order must match that of the ScrollStep values, which serve as the index. From position
    // 120 with a page of 100 the targets are 20, 220, 0 and the end.
    const int targets[] = {position - page, position + page, 0, kBeyondText};
    ScrollTo(axis, targets[static_cast<int>(step)]);
}

void TextServices::TxDraw(IRenderContext& context, const UiRect& bounds, const UiRect& update)
{
    const UiRect visible = Intersection(bounds, update);
    if (visible.IsEmpty())
        return;
    const AutoClip clip(context, bounds);
    const bool shows_selection = focused_ || !Is(TXTBIT_HIDESELECTION);
    // The text's origin is moved up and left by the scroll position: bounds starting at (10, 10)
    // and scrolled down by 30 put it at (10, -20). CaretAt does the reverse and must stay in step.
    PlacedLayout()->Draw(context.GetDC(), bounds.GetTopLeft() - scroll_, visible.top, visible.bottom,
                         shows_selection ? GetSelection() : TextRange(), host_.TxGetSelectionColor(),
                         host_.TxGetCharFormat().color);
}

// ---- Caret and selection

void TextServices::LoadText(const std::wstring& text)
{
    const StyledText loaded(WithParagraphs(text), {});
    // The program's own load neither notifies the host nor updates the view; the new lines are
    // laid out when something next asks for them.
    text_.Replace({0, GetTextLength()}, loaded, Change::Final);
    anchor_ = 0;
    caret_ = {};
    layouts_ = {};
}

TextRange TextServices::GetSelection() const
{
    return {std::min(anchor_, caret_.position), std::max(anchor_, caret_.position)};
}

std::wstring TextServices::GetSelectedText() const
{
    const TextRange selection = GetSelection();
    return text_.Get().Part(selection.start, selection.end).text;
}

void TextServices::SetSelection(int start, int end)
{
    const int length = GetTextLength();
    // A negative start drops the selection and leaves the caret at its end; a negative end means
    // the end of the text, so (0, -1) selects everything. A start behind the end is kept, with the
    // caret in front.
    if (start < 0) {
        start = end = GetSelection().end;
    } else if (end < 0) {
        end = length;
    }
    SelectRange({std::min(start, length), std::min(end, length)});
}

void TextServices::SelectRange(TextRange range)
{
    // The anchor has to be set first, because MoveTo leaves it alone when it extends. An end
    // before the start puts the caret at the front of the selection.
    anchor_ = range.start;
    MoveTo({range.end}, true);
}

void TextServices::MoveTo(Caret caret, bool extend)
{
    const bool had_selection = anchor_ != caret_.position;
    caret_ = caret;
    if (!extend)
        anchor_ = caret.position;
    // A move ends what belonged to the old place: the wished-for column, the format chosen for
    // typing and the current undo step. MoveByLines has to put its column back afterwards.
    column_.reset();
    typing_format_.reset();
    text_.EndStep();
    if (had_selection || anchor_ != caret_.position)
        host_.TxInvalidateRect();
    if (focused_)
        UpdateView(true);
}

void TextServices::OnKeyDown(int key)
{
    const bool control = host_.TxIsKeyDown(VK_CONTROL);
    const bool shift = host_.TxIsKeyDown(VK_SHIFT);
    // Commands come first, then moves, then editing. A key with Control that is no command, such
    // as Backspace, goes on to the later steps.
    if (control && OnCommandKey(key, shift))
        return;
    if (OnMoveKey(key, control, shift))
        return;
    const bool plain = Is(TXTBIT_USEPASSWORD); // its words are nobody's business
    switch (key) {
    case VK_RETURN:
        if (Is(TXTBIT_MULTILINE))
            Type(L"\r", Change::Typed);
        break;
    case VK_BACK:
        if (control)
            Delete(plain ? 0 : PlacedLayout()->PreviousWordStart(caret_.position));
        else
            Delete(PlacedLayout()->BeforeBackspace(caret_.position));
        break;
    case VK_DELETE:
        if (shift) {
            Copy();
            // Copy takes nothing from a password, so cutting it would lose the text. Passing the
            // caret's own position makes Delete remove a selection and nothing else.
            if (!plain)
                Delete(caret_.position);
        } else if (control) {
            Delete(plain ? GetTextLength() : PlacedLayout()->NextWordEnd(caret_.position));
        } else {
            Delete(PlacedLayout()->Next(caret_.position));
        }
        break;
    case VK_INSERT:
        if (shift)
            Type(platform::GetClipboardText(), Change::Single);
        break;
    default:
        break;
    }
}

bool TextServices::OnCommandKey(int key, bool shift)
{
    switch (key) {
    case 'A':
        SelectRange({0, GetTextLength()});
        return true;
    case VK_INSERT:
    case 'C':
        Copy();
        return true;
    case 'X':
        Copy();
        if (!Is(TXTBIT_USEPASSWORD))
            Delete(caret_.position);
        return true;
    case 'V':
        Type(platform::GetClipboardText(), Change::Single);
        return true;
    case 'Z':
        TakeBack(!shift);
        return true;
    case 'Y':
        TakeBack(false);
        return true;
    default:
        return false;
    }
}

bool TextServices::OnMoveKey(int key, bool control, bool shift)
{
    const LayoutPtr layout = PlacedLayout();
    const TextRange selection = GetSelection();
    const int position = caret_.position;
    switch (key) {
    case VK_LEFT:
    case VK_RIGHT: {
        const bool right = key == VK_RIGHT;
        // True if the key leads onward in reading order: Right in left-to-right text, Left in
        // right-to-left text. Word jumps and the collapse of a selection go by this, while plain
        // steps go by what is seen on screen.
        const bool on = right != layout->IsRightToLeft(caret_);
        // Stopping at words would show where a password has its spaces, so Control jumps to either
        // end.
        if (control && Is(TXTBIT_USEPASSWORD))
            MoveTo({on ? GetTextLength() : 0}, shift);
        else if (control)
            MoveTo({on ? layout->NextWordEnd(position) : layout->PreviousWordStart(position)}, shift);
        else if (!shift && !selection.IsEmpty())
            MoveTo({on ? selection.end : selection.start}, false);
        else
            MoveTo({right ? layout->MoveRight(position) : layout->MoveLeft(position)}, shift);
        return true;
    }
    case VK_HOME:
        MoveTo(control ? Caret() : layout->LineStart(caret_), shift);
        return true;
    case VK_END:
        MoveTo(control ? Caret{GetTextLength()} : layout->LineEnd(caret_), shift);
        return true;
    case VK_UP:
    case VK_DOWN:
    case VK_PRIOR:
    case VK_NEXT:
        MoveByLines(key, shift);
        return true;
    default:
        return false;
    }
}

void TextServices::MoveByLines(int key, bool extend)
{
    const LayoutPtr layout = PlacedLayout();
    const UiRect caret = layout->GetCaretRect(caret_);
    // One caret height less than the view, so that a line of the old page stays in sight. With a
    // caret from 40 to 60 and a view 200 high the page is 180: Down aims at 60, Up at 39, Page
    // Down at 220, and Page Up at -140, which becomes the start of the text.
    const int page = host_.TxGetClientRect().GetHeight() - caret.GetHeight();
    const int column = column_.value_or(caret.left);
    const int y = key == VK_UP      ? caret.top - 1
                  : key == VK_DOWN  ? caret.bottom
                  : key == VK_PRIOR ? caret.top - page
                                    : caret.top + page;
    if (y < 0)
        MoveTo({}, extend);
    else if (y >= layout->GetHeight())
        MoveTo({GetTextLength()}, extend);
    else
        MoveTo(layout->CaretAt({column, y}), extend);
    // MoveTo has just cleared it. Kept here, it brings the caret back to its old column after
    // passing a shorter line.
    column_ = column;
}

// ---- What the viewer changes

// Everything that was typed, pasted or composed comes through here.
void TextServices::Type(std::wstring text, Change kind)
{
    if (Is(TXTBIT_READONLY))
        return;
    text = WithParagraphs(std::move(text));
    if (!Is(TXTBIT_MULTILINE)) { // the first line that says something
        // "\rone\rtwo" becomes "one". Text made up of breaks alone becomes empty, as both searches
        // then find nothing.
        text.erase(0, text.find_first_not_of(L'\r'));
        text.resize(std::min(text.find(L'\r'), text.size()));
    }
    std::erase_if(text,
                  [](wchar_t character) { return IsControl(character) && character != L'\t' && character != L'\r'; });
    // Runs before the limit is applied, so the length is counted on what is left after the filter.
    host_.TxFilterInput(text);

    const TextRange selection = GetSelection();
    // The selection gives its room back: with a limit of 10, a length of 8 and 3 characters
    // selected, 5 more fit. A text already over the limit leaves no room, and if nothing is left
    // to insert the selection stays untouched.
    const int room = host_.TxGetMaxLength() - GetTextLength() + selection.end - selection.start;
    text.resize(std::min(text.size(), static_cast<std::size_t>(std::max(0, room))));
    if (!text.empty())
        Replace(selection, text, kind);
}

// The selection or, without one, what lies between the caret and the other end.
void TextServices::Delete(int other_end)
{
    if (Is(TXTBIT_READONLY))
        return;
    if (const TextRange selection = GetSelection(); !selection.IsEmpty())
        Replace(selection, {}, Change::Single);
    else if (other_end != caret_.position)
        Replace({std::min(caret_.position, other_end), std::max(caret_.position, other_end)}, {}, Change::Deleted);
}

CharFormat TextServices::FormatAt(int position) const
{
    if (typing_format_)
        return *typing_format_;
    const std::vector<CharFormat>& formats = text_.Get().formats;
    if (!Is(TXTBIT_RICHTEXT) || formats.empty())
        return {};
    // New text looks like the character before it: at position 5 that is formats[4], and at
    // position 0 the first character's own format.
    return formats[static_cast<std::size_t>(std::max(0, position - 1))];
}

void TextServices::Replace(TextRange range, const std::wstring& text, Change kind)
{
    const StyledText inserted(text, FormatAt(range.start));
    // The anchor and caret from before the change go along with it, so they must not be moved
    // until after this call.
    text_.Replace(range, inserted, kind, {anchor_, caret_.position});
    // Set directly and not through MoveTo, which would end the undo step after each character and
    // forget typing_format_. Replacing 2 to 5 with "xy" leaves the caret at 4.
    caret_ = {range.start + inserted.GetLength()};
    anchor_ = caret_.position;
    TextHasChanged();
}

// For the program: unlike Type it heeds neither the read-only property nor the filter nor the
// length limit. The range it gives back is that of the inserted text.
TextRange TextServices::ReplaceSelection(const std::wstring& text, bool can_undo, const CharFormat* format)
{
    if (format)
        typing_format_ = *format;
    const TextRange selection = GetSelection();
    const std::wstring inserted = WithParagraphs(text);
    if (!selection.IsEmpty() || !inserted.empty())
        Replace(selection, inserted, can_undo ? Change::Single : Change::Final);
    return {selection.start, selection.start + static_cast<int>(inserted.size())};
}

void TextServices::SetSelectionFormat(const CharFormat& format)
{
    const TextRange selection = GetSelection();
    if (selection.IsEmpty()) {
        // Without a selection the format waits for the next insertion, and the next move of the
        // caret discards it.
        typing_format_ = format;
        return;
    }
    text_.SetFormat(selection, format);
    layouts_ = {};
    UpdateView(focused_);
    host_.TxInvalidateRect();
}

void TextServices::TakeBack(bool undo)
{
    TextRange selection;
    // With nothing to take back, the selection and the view stay as they are.
    if (Is(TXTBIT_READONLY) || !(undo ? text_.Undo(selection) : text_.Redo(selection)))
        return;
    anchor_ = selection.start;
    caret_ = {selection.end};
    TextHasChanged();
}

// A password leaves its field no other way than to the program.
std::wstring TextServices::CopiedText() const
{
    std::wstring text = Is(TXTBIT_USEPASSWORD) ? std::wstring() : GetSelectedText();
    // Inside, a line break is "\r"; what leaves the edit gets "\n".
    std::replace(text.begin(), text.end(), L'\r', L'\n');
    return text;
}

void TextServices::Copy()
{
    // An empty selection leaves the clipboard's content in place.
    if (const std::wstring text = CopiedText(); !text.empty())
        platform::SetClipboardText(text);
}

// To the middle button.
void TextServices::OfferSelection()
{
    if (const std::wstring text = CopiedText(); !text.empty())
        platform::SetSelectedText(text);
}

// ---- Mouse

TextServices::Caret TextServices::CaretAt(CPoint point)
{
    return PlacedLayout()->CaretAt(point - host_.TxGetClientRect().GetTopLeft() + scroll_);
}

void TextServices::OnPress(CPoint point, bool extend)
{
    drag_ = Drag::Characters;
    host_.TxSetCapture(true);
    const Caret caret = CaretAt(point);
    // A press soon after a double click, still in the word that one selected, counts as the third
    // click and selects the paragraph.
    const bool third_click = platform::GetTickCount() - double_click_time_ < kTripleClickTime &&
                             caret.position >= dragged_word_.start && caret.position <= dragged_word_.end;
    if (third_click)
        SelectRange(PlacedLayout()->ParagraphAt(caret.position));
    else
        MoveTo(caret, extend);
}

void TextServices::OnDoubleClick(CPoint point)
{
    drag_ = Drag::Words;
    host_.TxSetCapture(true);
    double_click_time_ = platform::GetTickCount();
    // The password counts as one word, so a double click does not show where its words end.
    dragged_word_ =
        Is(TXTBIT_USEPASSWORD) ? TextRange{0, GetTextLength()} : PlacedLayout()->WordAt(CaretAt(point).position);
    SelectRange(dragged_word_);
}

void TextServices::OnDrag(CPoint point)
{
    // Outside, the text goes on scrolling while the mouse rests.
    const bool outside = !host_.TxGetClientRect().Contains(point);
    if (outside)
        host_.TxSetTimer(kDragTimer, kDragPeriod);
    else
        host_.TxKillTimer(kDragTimer);
    drag_point_ = point;

    const Caret caret = CaretAt(point);
    if (drag_ == Drag::Characters) {
        MoveTo(caret, true);
        return;
    }
    const TextRange word = PlacedLayout()->WordAt(caret.position);
    // The word of the double click stays selected whichever way the mouse goes. If it spans 4 to
    // 7, dragging on into a word from 10 to 14 selects 4 to 14; dragging back into one from 0 to 3
    // puts the anchor at 7 and the caret at 0.
    if (caret.position < dragged_word_.start)
        SelectRange({dragged_word_.end, word.start});
    else
        SelectRange({dragged_word_.start, caret.position > dragged_word_.end ? word.end : dragged_word_.end});
}

void TextServices::OnRelease()
{
    // Cleared before the host is called, so that a release that comes again finds no drag and does
    // nothing.
    if (std::exchange(drag_, Drag::None) == Drag::None)
        return;
    host_.TxKillTimer(kDragTimer);
    host_.TxSetCapture(false);
}

} // namespace

// The result keeps a reference to the host, which therefore has to outlive it.
std::unique_ptr<ITextServices> CreateTextServices(ITextHost& host)
{
    return std::make_unique<TextServices>(host);
}

} // namespace ui
