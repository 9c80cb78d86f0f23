/*
 * Lets the user edit text that is held by the text services inside a CTxtWinHost, and supplies
 * what surrounds it: attributes, events, focus, caret, scroll bars and painting. DoInit creates
 * the host; until then SetText keeps its text in text_ and coloured additions wait in
 * waiting_runs_. Input passes through HandleMessage, which turns some keys and clicks into events
 * of the control and sends others on as window messages. Settings such as the font and the
 * password mode are stored first and then announced to the services. Painting goes from the
 * background over the text to the caret, the children and the bars.
 */
#include "uikit/controls/RichEdit.h"

#include <algorithm>
#include <utility>

#include "platform/window/Messages.h"
#include "platform/window/Window.h"
#include "uikit/automation/OnScreenKeyboardManager.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/TxtWinHost.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

constexpr int kGreatestLength = 32767;
constexpr unsigned kBlinkPeriod = 500;
constexpr std::uint32_t kBlack = 0xFF000000;

} // namespace

// Members are initialised in the order of their declaration, so text_color_ must stay declared
// ahead of the two colours that copy it.
RichEdit::RichEdit()
    : max_length_(kGreatestLength),
      align_(UiResources::IsRightToLeft() ? TextAlign::Right : TextAlign::Left),
      text_color_(UiResources::GetDefaultTextColor()),
      normal_text_color_(text_color_),
      disabled_text_color_(text_color_),
      prompt_format_(DT_NOCLIP)
{
    SetCursorType(CursorType::IBeam);
}

RichEdit::~RichEdit()
{
    // A caller may still hold the host through Services() when the control goes, so the host has
    // to let go of the control it was made for.
    if (host_)
        host_->Detach();
}

void RichEdit::DoInit()
{
    // Init may run again; a second host would lose the text of the first.
    if (host_)
        return;
    host_ = std::make_shared<CTxtWinHost>(*this);
    if (!text_.empty())
        host_->GetTextServices().LoadText(text_);
    text_.clear();
    // The runs come after the loaded text, in the order in which they were asked for. The exchange
    // empties the member first, so the loop walks a list that no run can change.
    for (const auto& add : std::exchange(waiting_runs_, {}))
        add();
}

std::shared_ptr<ITextServices> RichEdit::Services() const
{
    // The pointer leads to the services but shares ownership of the host, so the host outlasts a
    // call whose handlers destroy this control.
    return host_ ? std::shared_ptr<ITextServices>(host_, &host_->GetTextServices()) : nullptr;
}

LRESULT RichEdit::TxSendMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const auto services = Services();
    return services ? services->TxSendMessage(message, wParam, lParam) : 1;
}

UIAControlProvider* RichEdit::GetUIAProvider()
{
    return MakeUIAProvider<UIARichEditProvider>();
}

// ---- Attributes

void RichEdit::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using R = RichEdit;
    using V = const std::wstring;
    // Each scroll bar attribute hands on the other bar's present state, so turning one bar on or
    // off leaves the other as it is.
    static const AttributeTable<RichEdit> table = {
        {L"vscrollbar", [](R& r, V& v) { r.EnableScrollBar(ToBool(v), r.GetHorizontalScrollBar() != nullptr); }},
        {L"hscrollbar", [](R& r, V& v) { r.EnableScrollBar(r.GetVerticalScrollBar() != nullptr, ToBool(v)); }},
        {L"autovscroll", [](R&, V&) {}}, // the caret is always kept in view
        {L"autohscroll", [](R& r, V& v) { r.wide_lines_ = ToBool(v); }},
        {L"multiline", BoolAttribute<&R::SetMultiLine>},
        {L"readonly", BoolAttribute<&R::SetReadOnly>},
        {L"password", BoolAttribute<&R::SetPassword>},
        {L"number", BoolAttribute<&R::SetNumberOnly>},
        {L"rich", BoolAttribute<&R::SetRich>},
        {L"maxchar", IntAttribute<&R::SetLimitText>},
        {L"wanttab", BoolAttribute<&R::SetWantTab>},
        {L"wantreturnmsg", BoolAttribute<&R::SetWantReturnMsg>},
        {L"returnmsgwantctrl", BoolAttribute<&R::SetReturnMsgWantCtrl>},
        {L"align", TextAttribute<&R::SetAlign>},
        {L"font", TextAttribute<&R::SetFont>},
        {L"text", TextAttribute<&R::SetText>},
        {L"textid", TextAttribute<&R::SetTextId>},
        {L"normaltextcolor",
         [](R& r, V& v) {
             // The colour is kept in either state but used at once only if the control is enabled;
             // otherwise SetEnabled picks it up later.
             r.normal_text_color_ = ToColorText(v);
             if (r.IsEnabled())
                 r.SetTextColor(r.normal_text_color_);
         }},
        {L"disabledtextcolor",
         [](R& r, V& v) {
             r.disabled_text_color_ = ToColorText(v);
             if (!r.IsEnabled())
                 r.SetTextColor(r.disabled_text_color_);
         }},
        {L"caretcolor", ColorAttribute<&R::SetCaretColor>},
        {L"caretwidth", IntAttribute<&R::SetCaretWidth>},
        {L"caretheight", IntAttribute<&R::SetCaretHeight>},
        {L"promptmode", [](R&, V&) {}}, // accepted; nothing depends on it
        {L"promptcolor", [](R& r, V& v) { r.ChangeLook(r.prompt_color_, ToColorText(v)); }},
        {L"prompttext", TextAttribute<&R::SetPromptText>},
        {L"prompttextid", TextAttribute<&R::SetPromptTextId>},
        {L"promptalign", TextAttribute<&R::SetPromptAlign>},
        {L"promptendellipsis",
         [](R& r, V& v) { r.SetPromptFormat(DT_END_ELLIPSIS, ToBool(v) ? DT_END_ELLIPSIS : 0u); }},
        {L"promptsingleline", BoolAttribute<&R::SetPromptSingleLine>},
        {L"prompttextpadding", [](R& r, V& v) { r.SetPromptTextPadding(ToRect(v)); }},
        {L"focusedimage", TextAttribute<&R::SetFocusedImage>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Box::SetAttribute(name, value);
}

void RichEdit::SetAlign(const std::wstring& words)
{
    // Words are found anywhere in the string, so "left,vcenter" sets both axes, and an axis
    // without a word keeps its value. In a right-to-left interface "left" is stored as Right.
    const auto has = [&words](const wchar_t* word) { return words.find(word) != std::wstring::npos; };
    const bool rtl = UiResources::IsRightToLeft();
    if (has(L"left"))
        align_ = rtl ? TextAlign::Right : TextAlign::Left;
    if (has(L"hcenter"))
        align_ = TextAlign::Center;
    if (has(L"right"))
        align_ = rtl ? TextAlign::Left : TextAlign::Right;
    if (has(L"top"))
        text_ver_align_ = VerAlign::Top;
    if (has(L"vcenter"))
        text_ver_align_ = VerAlign::Center;
    if (has(L"bottom"))
        text_ver_align_ = VerAlign::Bottom;
    Invalidate();
}

void RichEdit::SetPromptAlign(const std::wstring& words)
{
    struct Step {
        const wchar_t* word;
        unsigned clear;
        unsigned set;
    };
    static constexpr Step steps[] = {
        {L"left", DT_CENTER | DT_RIGHT | DT_VCENTER | DT_SINGLELINE, 0},
        {L"center", DT_RIGHT, DT_CENTER},
        {L"right", DT_CENTER | DT_VCENTER | DT_SINGLELINE, DT_RIGHT},
        {L"top", DT_VCENTER | DT_BOTTOM, DT_SINGLELINE},
        {L"vcenter", DT_BOTTOM, DT_VCENTER | DT_SINGLELINE},
        {L"leftvcenter", DT_CENTER | DT_RIGHT | DT_BOTTOM, DT_VCENTER | DT_SINGLELINE},
        {L"bottom", DT_VCENTER, DT_BOTTOM | DT_SINGLELINE},
    };
    // The steps run in the table's order, not in that of the words. For "vcenter,right" the right
    // step clears DT_VCENTER and DT_SINGLELINE, and the later vcenter step sets them again.
    for (const Step& step : steps) {
        const std::size_t at = words.find(step.word);
        // The word "center" is also found inside "vcenter": there it stands at 1 and "vcenter" at
        // 0, so the step is skipped and the horizontal alignment stays.
        const bool tail = step.set == DT_CENTER && at > 0 && words.find(L"vcenter") == at - 1;
        if (at != std::wstring::npos && !tail)
            SetPromptFormat(step.clear, step.set);
    }
    Invalidate();
}

// ---- Text and selection

std::wstring RichEdit::GetText() const
{
    return host_ ? host_->GetTextServices().GetText() : std::wstring();
}

int RichEdit::GetTextLength() const
{
    return host_ ? host_->GetTextServices().GetTextLength() : 0;
}

void RichEdit::SetText(const std::wstring& text)
{
    const auto services = Services();
    if (!services) {
        text_ = text;
        // The new text replaces everything, and that includes the coloured runs still waiting
        // behind the old text.
        waiting_runs_.clear();
        return;
    }
    services->SetSelection(0, -1);
    services->ReplaceSelection(text, false);
}

void RichEdit::SetTextId(const std::wstring& id)
{
    // The id is not kept, so this text stays as it is when the language changes later, while the
    // prompt's id is looked up at each use.
    SetText(LangStrings::Instance()->GetText(id));
}

std::string RichEdit::GetUTF8Text() const
{
    return TextUtil::UnicodeToMBCS(GetText());
}

void RichEdit::SetUTF8Text(const std::string& text)
{
    SetText(TextUtil::MBCSToUnicode(text));
}

void RichEdit::AddColorText(const std::wstring& text, const std::wstring& color)
{
    const auto services = Services();
    // Text and colour are copied into the list until DoInit replays the call. rich_ is tested only
    // then, so SetRich may still follow.
    if (!services)
        return waiting_runs_.push_back([=, this] {
            SetSel(GetTextLength(), -1);
            AddColorText(text, color);
        });
    if (!rich_ || text.empty() || color.empty())
        return;
    const CharFormat format{nullptr, GetColor(color)};
    services->ReplaceSelection(text, false, &format);
    services->SetSelectionFormat({}); // what is typed next is not coloured
}

void RichEdit::AddColorTextWithFont(const std::wstring& text, const std::wstring& color, const std::wstring& font_id)
{
    const auto services = Services();
    // Shares the list with AddColorText, so both kinds of run keep the order of their calls.
    if (!services)
        return waiting_runs_.push_back([=, this] {
            SetSel(GetTextLength(), -1);
            AddColorTextWithFont(text, color, font_id);
        });
    if (!rich_ || text.empty() || color.empty())
        return;
    services->SetSelection(-1, 0);
    const CharFormat format{UiResources::GetFontHandle(font_id), GetColor(color)};
    services->ReplaceSelection(text, false, &format);
}

void RichEdit::SetSel(int start, int end)
{
    // Before DoInit the call is dropped, not kept for later.
    if (const auto services = Services())
        services->SetSelection(start, end);
}

void RichEdit::ReplaceSel(const std::wstring& text, bool can_undo)
{
    if (const auto services = Services())
        services->ReplaceSelection(text, can_undo);
}

TextRange RichEdit::GetSel() const
{
    return host_ ? host_->GetTextServices().GetSelection() : TextRange();
}

int RichEdit::GetCaret() const
{
    return host_ ? host_->GetTextServices().GetCaret() : 0;
}

std::wstring RichEdit::GetSelText() const
{
    return host_ ? host_->GetTextServices().GetSelectedText() : std::wstring();
}

void RichEdit::SetSelectionCharFormat(const CharFormat& format)
{
    if (const auto services = Services())
        services->SetSelectionFormat(format);
}

int RichEdit::CharFromPos(CPoint point) const
{
    return host_ ? host_->GetTextServices().CharFromPos(point) : 0;
}

void RichEdit::OnTxTextChanged()
{
    if (GetFixedWidth() == kAuto || GetFixedHeight() == kAuto)
        ArrangeAncestor();
    if (Notify(EventType::TextChange) && uia_provider_)
        uia_provider_->RaiseValueChanged();
}

// ---- Settings

void RichEdit::PropertiesChanged(unsigned properties)
{
    // The bits name the settings that were touched, not their new values: ChangeProperty sends the
    // same bit for on and off.
    if (const auto services = Services())
        services->OnTxPropertyBitsChange(properties, properties);
}

void RichEdit::ChangeProperty(bool& stored, bool value, unsigned property)
{
    // The new value is stored before the services hear of it, so they find it if they ask back.
    if (std::exchange(stored, value) != value)
        PropertiesChanged(property);
}

void RichEdit::SetPassword(bool value)
{
    ChangeProperty(password_, value, TXTBIT_USEPASSWORD);
    // With the focus, the input method has to change at once; otherwise OnFocus sets it when the
    // focus comes.
    if (IsFocused())
        platform::SetInputMethodEnabled(window_->GetHWND(), !value);
}

void RichEdit::SetLimitText(int length)
{
    // Zero and negative lengths mean the greatest length, not an edit that takes nothing.
    max_length_ = length < 1 ? kGreatestLength : length;
}

void RichEdit::SetFont(const std::wstring& font_id)
{
    font_id_ = font_id;
    PropertiesChanged(TXTBIT_CHARFORMATCHANGE);
    ArrangeOrInvalidate();
}

void RichEdit::SetTextColor(const std::wstring& color)
{
    if (text_color_ == color)
        return;
    text_color_ = color;
    Invalidate();
}

void RichEdit::SetEnabled(bool value)
{
    if (enabled_ == value)
        return;
    enabled_ = value;
    PrivateSetState(value ? kNormal : kDisabled);
    SetTextColor(value ? normal_text_color_ : disabled_text_color_);
    Invalidate();
    if (uia_provider_)
        uia_provider_->RaiseEnabled(value);
    // Losing the focus comes back as an event, which HandleMessage lets through although the
    // control is already disabled.
    if (!value && IsFocused())
        window_->SetFocusControl(nullptr);
}

std::wstring RichEdit::GetPromptText() const
{
    if (prompt_text_.empty() && !prompt_text_id_.empty())
        return LangStrings::Instance()->GetText(prompt_text_id_);
    return prompt_text_;
}

void RichEdit::SetPromptTextPadding(UiRect padding)
{
    DpiScaler::Instance()->ScaleRect(padding);
    ChangeLook(prompt_padding_, IsMirror() ? MirrorSides(padding) : padding);
}

void RichEdit::SetFocusedImage(const std::wstring& image)
{
    if (!focused_image_)
        focused_image_ = std::make_unique<Image>();
    focused_image_->SetImageString(image);
    Invalidate();
}

void RichEdit::ClearImageCache()
{
    ScrollableBox::ClearImageCache();
    if (focused_image_)
        focused_image_->ClearCache();
}

// ---- Size and place

CSize RichEdit::GetNaturalSize(int width)
{
    if (!host_)
        return {};
    const CSize text = host_->GetTextServices().TxGetNaturalSize(width);
    return {text.cx + 1, text.cy + 1}; // as texts are measured everywhere
}

CSize RichEdit::EstimateSize(CSize available)
{
    CSize size = fixed_size_;
    // Without a kAuto side nothing is measured, and kStretch goes back to the layout unchanged.
    if (size.cx != kAuto && size.cy != kAuto)
        return size;
    const UiRect padding = layout_->GetPadding();
    const int sides = padding.left + padding.right;
    const int room = (size.cx > 0 ? size.cx : available.cx) - sides;
    CSize text = GetNaturalSize(size.cx == kAuto ? 0 : room);
    if (size.cx == kAuto) {
        // With 10 pixels of padding, a text 300 wide and a maximum of 200, the width becomes 200.
        // The text is then measured again at 190, since lines that wrap there make it higher.
        size.cx = std::min(sides + text.cx, std::max(0, GetMaxWidth()));
        text = GetNaturalSize(size.cx - sides);
    }
    if (size.cy == kAuto)
        size.cy = padding.top + padding.bottom + text.cy;
    return size;
}

void RichEdit::SetPos(UiRect rect)
{
    // Placing can run handlers that destroy the control, so the flag is tested before members are
    // used again.
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetPos(rect);
    if (alive.expired())
        return;

    UiRect text = WithoutPadding(item_rect_);
    if (IsVScrollBarValid())
        text.right -= GetVerticalScrollBar()->GetFixedWidth();
    if (IsHScrollBarValid())
        text.bottom -= GetHorizontalScrollBar()->GetFixedHeight();
    // A bar that comes or goes places everything anew.
    const int placement = ++placements_;
    // SetClientRect may show or hide a bar and so lead to SetPos again. If this call took number 5
    // and the inner one 6, the test below finds them different and leaves the inner placement
    // standing. The copy of host_ keeps the host alive meanwhile.
    if (const auto host = host_)
        host->SetClientRect(text);
    if (alive.expired() || placement != placements_)
        return;

    // The bar fills the strip cut off above: with the text ending at 290 and a bar 10 wide, it
    // lies from 290 to 300.
    if (IsVScrollBarValid())
        GetVerticalScrollBar()->SetPos(
            {text.right, text.top, text.right + GetVerticalScrollBar()->GetFixedWidth(), text.bottom});
    if (IsHScrollBarValid())
        GetHorizontalScrollBar()->SetPos(
            {text.left, text.bottom, text.right, text.bottom + GetHorizontalScrollBar()->GetFixedHeight()});
    // Flag and size are read anew at each turn, as placing a child may change the list or end the
    // control. Floating children are placed within the whole control, the others in the text area.
    for (std::size_t i = 0; !alive.expired() && i < items_.size(); ++i) {
        if (items_[i]->IsVisible() && items_[i]->IsFloat())
            Layout::SetFloatPos(items_[i], item_rect_);
        else if (items_[i]->IsVisible())
            items_[i]->SetPos(text);
    }
}

void RichEdit::SetScrollPos(CSize position)
{
    const auto services = Services();
    if (services && IsVScrollBarValid())
        services->ScrollTo(ScrollAxis::Vertical, position.cy);
    if (services && IsHScrollBarValid())
        services->ScrollTo(ScrollAxis::Horizontal, position.cx);
}

void RichEdit::Scroll(ScrollAxis axis, ScrollStep step)
{
    if (const auto services = Services())
        services->Scroll(axis, step);
}

// ---- Events

void RichEdit::HandleMessage(EventArgs& event)
{
    // An edit that was disabled while it had the focus must still hear that it has lost it.
    const bool focus_event = event.type == EventType::InternalSetFocus || event.type == EventType::InternalKillFocus;
    // A disabled edit that is read-only still handles its events; one that is not passes all but
    // the focus events to its parent.
    if ((IsMouseEvent(event.type) && !IsMouseEnabled()) || (!IsEnabled() && !read_only_ && !focus_event)) {
        PassToParent(event);
        return;
    }
    switch (event.type) {
    case EventType::SetCursor:
        platform::SetCursor(read_only_ ? platform::Cursor::Arrow : platform::Cursor::Text);
        return;
    case EventType::KeyDown:
    case EventType::Char:
        if (!OnKey(event))
            TxSendMessage(event.type == EventType::Char ? WM_CHAR : WM_KEYDOWN, event.wParam, event.lParam);
        return;
    case EventType::InternalSetFocus:
    case EventType::InternalKillFocus:
        OnFocus(event.type == EventType::InternalSetFocus);
        return;
    case EventType::ImeStartComposition:
    case EventType::ImeEndComposition:
        composing_ = event.type == EventType::ImeStartComposition;
        InvalidateCaret();
        return;
    case EventType::PointerDown:
        OnScreenKeyboardManager::Instance()->ShowOSK(true);
        [[fallthrough]];
    case EventType::ButtonDown:
        SendMouse(WM_LBUTTONDOWN, event);
        return;
    case EventType::ButtonUp:
    case EventType::PointerUp:
        // Click is raised before the text sees the button go up, and after a false result the
        // message is not sent.
        if (Notify(EventType::Click))
            SendMouse(WM_LBUTTONUP, event);
        return;
    case EventType::MButtonDown:
        SendMouse(WM_MBUTTONDOWN, event);
        return;
    case EventType::InternalDoubleClick:
        if (read_only_)
            SetSelAll();
        else
            SendMouse(WM_LBUTTONDBLCLK, event);
        return;
    case EventType::MouseMove:
        SendMouse(WM_MOUSEMOVE, event);
        return;
    case EventType::ScrollWheel:
        // With Ctrl held the wheel is swallowed: neither the text nor the base class gets it.
        if (platform::IsKeyDown(VK_CONTROL))
            return;
        break;
    default:
        break;
    }
    ScrollableBox::HandleMessage(event);
}

bool RichEdit::OnKey(EventArgs& event)
{
    if (event.type == EventType::Char) {
        // Unless want_tab_ is set, a tab is not written into the text but raised as an event.
        if (event.wParam != VK_TAB || want_tab_)
            return false;
        Notify(EventType::Tab);
        return true;
    }
    // With return_wants_control_ set, Ctrl+Enter raises the event and plain Enter goes to the
    // text; without it the two change roles. Enter with Shift goes to the text in both cases.
    const bool raises_return = event.wParam == VK_RETURN && want_return_ && !platform::IsKeyDown(VK_SHIFT) &&
                               platform::IsKeyDown(VK_CONTROL) == return_wants_control_;
    if (raises_return)
        Notify(EventType::Return);
    return raises_return;
}

void RichEdit::SendMouse(UINT message, const EventArgs& event)
{
    // The text is laid out as if no box around it had scrolled: with an offset of 40, a click at
    // 100 is sent as 140.
    const CPoint point = event.mouse_point + GetScrollOffset(); // a finger's lParam has its place on the screen
    TxSendMessage(message, event.wParam, MAKELPARAM(point.x, point.y));
}

void RichEdit::OnFocus(bool focused)
{
    TxSendMessage(focused ? WM_SETFOCUS : WM_KILLFOCUS);
    ShowCaret(focused && GetSelText().empty());
    if (!focused) {
        // A composition cut off by the loss of focus would otherwise keep the caret hidden next
        // time.
        composing_ = false;
        if (IsEnabled() && read_only_)
            SetSelNone();
        OnScreenKeyboardManager::Instance()->ShowOSK(false);
    }
    Invalidate();
    // What an input method sees it may learn and keep.
    if (window_)
        platform::SetInputMethodEnabled(window_->GetHWND(), focused && !password_ && !read_only_);
}

// ---- Caret and timers

void RichEdit::SetCaretPos(int x, int y)
{
    // The old place is redrawn before the position changes; ShowCaret sees to the new one and
    // starts the blinking afresh, so a moving caret stays visible.
    InvalidateCaret();
    caret_position_ = {x, y};
    ShowCaret(GetSelText().empty());
    if (uia_provider_)
        uia_provider_->RaiseCaretMoved();
    if (!window_)
        return;
    const CPoint place = caret_position_ - GetScrollOffset();
    // A caret scrolled out to the left or the top is reported at 1, not at a negative place.
    platform::SetInputMethodPosition(window_->GetHWND(), {std::max(1, place.x), std::max(1, place.y)},
                                     asked_caret_size_.cy);
}

void RichEdit::ShowCaret(bool show)
{
    caret_visible_ = show;
    // Without this, a second timer would run beside the first and both would toggle the caret.
    blink_timer_.Cancel();
    if (show)
        TimerQueue::Instance()->AddTimer(
            blink_timer_.GetWeakFlag(),
            [this] {
                caret_visible_ = !caret_visible_;
                InvalidateCaret();
            },
            kBlinkPeriod, TimerQueue::kForever);
    InvalidateCaret();
}

UiRect RichEdit::GetCaretRect() const
{
    const CSize size = caret_size_.cx > 0 && caret_size_.cy > 0 ? caret_size_ : asked_caret_size_;
    // A caret with a height of its own is centred on the height asked for: 12 within 20 moves it
    // down by 4.
    return {{caret_position_.x, caret_position_.y + (asked_caret_size_.cy - size.cy) / 2}, size};
}

void RichEdit::InvalidateCaret()
{
    if (!window_ || !IsVisible())
        return;
    UiRect rect = GetCaretRect();
    const CPoint offset = GetScrollOffset();
    rect.Offset(-offset.x, -offset.y);
    window_->Invalidate(rect);
}

void RichEdit::SetTimer(unsigned id, unsigned milliseconds)
{
    nbase::WeakCallbackFlag& timer = timers_[id];
    // There is one timer for each id, so setting an id again replaces its timer. It repeats until
    // it is cancelled.
    timer.Cancel();
    TimerQueue::Instance()->AddTimer(
        timer.GetWeakFlag(), [this, id] { TxSendMessage(WM_TIMER, id); }, milliseconds, TimerQueue::kForever);
}

// ---- Painting

void RichEdit::Paint(IRenderContext& context, const UiRect& update)
{
    if (Intersection(update, item_rect_).IsEmpty())
        return;
    Control::Paint(context, update);
    if (host_)
        host_->GetTextServices().TxDraw(context, host_->GetControlRect(), update);
    PaintForeColor(context);
}

void RichEdit::PaintStatusImage(IRenderContext& context)
{
    // A read-only edit shows neither a status image nor a prompt.
    if (read_only_)
        return;
    // With the focus only focused_image_ counts; if none was set, no status image is drawn.
    if (!IsFocused())
        ScrollableBox::PaintStatusImage(context);
    else if (focused_image_)
        DrawImage(context, *focused_image_);
    PaintPrompt(context);
}

void RichEdit::PaintPrompt(IRenderContext& context)
{
    const std::uint32_t color = GetColor(prompt_color_);
    if (!host_ || GetTextLength() > 0 || !color)
        return;
    // The text's own place, unless the prompt looks for its place itself.
    UiRect rect = prompt_format_ & (DT_VCENTER | DT_BOTTOM) ? host_->GetClientRect() : host_->GetControlRect();
    rect.Deflate(prompt_padding_);
    rect.right -= kCaretWidth;
    // Settled just before drawing, because SetPromptAlign also sets and clears DT_SINGLELINE;
    // prompt_single_line_ has the final word.
    SetPromptFormat(DT_SINGLELINE, prompt_single_line_ ? DT_SINGLELINE : 0u);
    context.DrawText(rect, GetPromptText(), color, font_id_, std::nullopt, prompt_format_);
}

void RichEdit::PaintChild(IRenderContext& context, const UiRect& update)
{
    if (Intersection(update, item_rect_).IsEmpty())
        return;
    const UiRect caret = GetCaretRect();
    // The middle of the caret's height is tested, so a line that is cut at its top or bottom can
    // still show its caret.
    const bool in_view = host_ && host_->GetClientRect().Contains({caret.left, caret.GetCenter().y}); // or scrolled out
    if (caret_visible_ && !composing_ && in_view)
        context.DrawColor(caret, caret_color_.empty() ? kBlack : GetColor(caret_color_));

    // Children that do not float are clipped to the text area; for floating ones the whole update
    // area counts.
    const UiRect text = host_ ? Intersection(host_->GetClientRect(), update) : UiRect();
    for (Control* item : items_) {
        if (!item->IsVisible())
            continue;
        const AutoClip clip(context, text, !item->IsFloat());
        PaintItem(*item, context, item->IsFloat() ? update : text);
    }
    // The bars come last and so lie over the children.
    for (Control* bar :
         {static_cast<Control*>(GetVerticalScrollBar()), static_cast<Control*>(GetHorizontalScrollBar())})
        if (bar && bar->IsVisible())
            bar->AlphaPaint(context, update);
}

} // namespace ui
