/*
 * Puts a text on a control or a box: it keeps the text or the string ids that make it up, measures
 * it, and paints it in the look of the current state. Attributes arrive by name and go through a
 * table to setters or straight into fields. Measuring and painting share the font, the line
 * spacing and format_, into which CurrentFormat must first write the separately kept single-line
 * flag. Painting takes one of three paths: coloured segments, a fade between the normal and the
 * hot look, or the look of one state.
 */
#include "uikit/controls/Label.h"

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/AttributePairs.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/StateImages.h"

namespace ui {

template <typename Base>
LabelTemplate<Base>::LabelTemplate()
    : format_(DT_VCENTER | DT_SINGLELINE | DT_NOCLIP | DT_END_ELLIPSIS),
      text_colors_(std::make_unique<TextStateColors>())
{
    text_colors_->text_colors.SetControl(this);
    // Normal is where the fallback of the other states ends, so its colour also serves hot and
    // pushed, which get no entry here.
    text_colors_->text_colors[kNormal] = UiResources::GetDefaultTextColor();
    text_colors_->text_colors[kDisabled] = UiResources::GetDefaultDisabledColor();
    // A plain label takes its size from its text, while a box keeps the sizing its base has set
    // up.
    if constexpr (std::is_same_v<Base, Control>)
        this->fixed_size_ = {kAuto, kAuto};
}

// Defined here because the header only forward-declares TextStateColors, and the unique_ptr needs
// the complete type to delete it.
template <typename Base>
LabelTemplate<Base>::~LabelTemplate() = default;

template <typename Base>
UIAControlProvider* LabelTemplate<Base>::GetUIAProvider()
{
    return this->template MakeUIAProvider<UIALabelProvider>();
}

template <typename Base>
void LabelTemplate<Base>::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using L = LabelTemplate;
    using V = const std::wstring;
    // Built once per base class, on the first call, and shared by all labels of that kind. That is
    // why the lambdas capture nothing and get the label as an argument. Names that the table does
    // not handle go on to the base.
    static const AttributeTable<LabelTemplate> table = {
        {L"align", TextAttribute<&L::SetAlign>},
        {L"endellipsis",
         [](L& l, V& v) { l.format_ = ToBool(v) ? l.format_ | DT_END_ELLIPSIS : l.format_ & ~DT_END_ELLIPSIS; }},
        {L"linespacing", [](L& l, V& v) { l.ChangeLook(l.line_spacing_, static_cast<float>(ToInt(v)) / 100); }},
        {L"linelimit", [](L& l, V& v) { l.ChangeLook(l.line_limit_, ToBool(v)); }},
        {L"singleline", BoolAttribute<&L::SetSingleLine>},
        {L"text", TextAttribute<&L::SetText>},
        {L"textid", TextAttribute<&L::SetTextId>},
        {L"autotooltip", BoolAttribute<&L::SetAutoToolTip>},
        {L"font", TextAttribute<&L::SetFont>},
        {L"normalchildfont", StateAttribute<&L::SetChildFont, kNormal>},
        {L"hotchildfont", StateAttribute<&L::SetChildFont, kHot>},
        {L"pushedchildfont", StateAttribute<&L::SetChildFont, kPushed>},
        {L"disabledchildfont", StateAttribute<&L::SetChildFont, kDisabled>},
        {L"normaltextcolor", StateAttribute<&L::SetStateTextColor, kNormal>},
        {L"hottextcolor", StateAttribute<&L::SetStateTextColor, kHot>},
        {L"pushedtextcolor", StateAttribute<&L::SetStateTextColor, kPushed>},
        {L"disabledtextcolor", StateAttribute<&L::SetStateTextColor, kDisabled>},
        {L"normaltextcolor2", StateAttribute<&L::SetStateTextColor2, kNormal>},
        {L"hottextcolor2", StateAttribute<&L::SetStateTextColor2, kHot>},
        {L"pushedtextcolor2", StateAttribute<&L::SetStateTextColor2, kPushed>},
        {L"disabledtextcolor2", StateAttribute<&L::SetStateTextColor2, kDisabled>},
        {L"normaltextcolor2angle", StateAttribute<&L::SetStateTextColor2Angle, kNormal>},
        {L"hottextcolor2angle", StateAttribute<&L::SetStateTextColor2Angle, kHot>},
        {L"pushedtextcolor2angle", StateAttribute<&L::SetStateTextColor2Angle, kPushed>},
        {L"disabledtextcolor2angle", StateAttribute<&L::SetStateTextColor2Angle, kDisabled>},
        {L"normaltextglowcolor", StateAttribute<&L::SetStateTextGlowColor, kNormal>},
        {L"hottextglowcolor", StateAttribute<&L::SetStateTextGlowColor, kHot>},
        {L"pushedtextglowcolor", StateAttribute<&L::SetStateTextGlowColor, kPushed>},
        {L"disabledtextglowcolor", StateAttribute<&L::SetStateTextGlowColor, kDisabled>},
        {L"textglowradius", [](L& l, V& v) { l.glow_radius_ = ToInt(v); }},
        {L"textglowoffset",
         [](L& l, V& v) {
             // The offset is flipped once, when it is set, so painting uses it as it is. The
             // mirror state has to be settled before this attribute is applied.
             l.glow_offset_ = ToPoint(v);
             if (l.IsMirror())
                 l.glow_offset_.x = -l.glow_offset_.x;
         }},
        {L"textpadding", [](L& l, V& v) { l.SetTextPadding(ToRect(v)); }},
        {L"drawtextfillpath", [](L& l, V& v) { l.fill_path_ = ToBool(v); }},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Base::SetAttribute(name, value);
}

// Turns words into DT_ flags and leaves an axis alone when no word names it. DT_LEFT and DT_TOP
// are zero, so "left" and "top" work by clearing the other flags of their axis. The tests run in a
// fixed order, so with several words for one axis the later test wins: "left" and "right" together
// give right.
template <typename Base>
void LabelTemplate<Base>::SetAlign(const std::wstring& words)
{
    auto has = [&words](const wchar_t* word) { return words.find(word) != std::wstring::npos; };
    auto set = [this](std::uint32_t on, std::uint32_t off) { format_ = (format_ & ~off) | on; };

    if (has(L"left"))
        set(0, DT_CENTER | DT_RIGHT);
    // The end of "vcenter" does not count.
    if (has(L"center") && (!has(L"vcenter") || words.find(L"center") != words.find(L"vcenter") + 1))
        set(DT_CENTER, DT_RIGHT);
    if (has(L"right"))
        set(DT_RIGHT, DT_CENTER);
    if (has(L"top"))
        set(0, DT_VCENTER | DT_BOTTOM);
    if (has(L"vcenter"))
        set(DT_VCENTER, DT_BOTTOM);
    if (has(L"bottom"))
        set(DT_BOTTOM, DT_VCENTER);
}

// ---- Text

template <typename Base>
std::wstring LabelTemplate<Base>::GetText() const
{
    // A text that was set directly hides the ids; they count only while text_ is empty.
    if (!text_.empty() || id_pieces_.empty())
        return text_;
    std::wstring text;
    // Literals and ids alternate, starting with a literal that may be empty. "[A]: [B]" is stored
    // as the literals "" and ": " and the ids A and B, and comes out as the text of A, then ": ",
    // then the text of B. An id without brackets has no literals, so its looked-up text stands
    // alone.
    auto literal = literal_pieces_.begin();
    for (const std::wstring& id : id_pieces_) {
        if (literal != literal_pieces_.end())
            text += *literal++;
        text += LangStrings::Instance()->GetText(id);
    }
    // Whatever literal follows the last id is added here.
    for (; literal != literal_pieces_.end(); ++literal)
        text += *literal;
    return text;
}

template <typename Base>
void LabelTemplate<Base>::SetText(const std::wstring& text)
{
    // Compared with the given text and not with what GetText shows, so setting an empty text on a
    // label that shows its id changes nothing.
    if (text == text_)
        return;
    text_ = text;
    // Told after text_ is stored, so that anyone who asks for the name in response reads the new
    // one.
    AccessibilityBridge::NameChanged(this);
    this->ArrangeOrInvalidate();
    UpdateAutoToolTip();
}

template <typename Base>
std::string LabelTemplate<Base>::GetUTF8Text() const
{
    return TextUtil::UnicodeToMBCS(GetText());
}

template <typename Base>
void LabelTemplate<Base>::SetUTF8Text(const std::string& text)
{
    SetText(TextUtil::MBCSToUnicode(text));
}

// The id is split once here, but the strings are looked up in each GetText call. A text set with
// SetText still takes precedence over the new id.
template <typename Base>
void LabelTemplate<Base>::SetTextId(const std::wstring& id)
{
    if (id == text_id_)
        return;
    text_id_ = id;
    ParseTextId(id);
    AccessibilityBridge::NameChanged(this);
    this->ArrangeOrInvalidate();
}

template <typename Base>
void LabelTemplate<Base>::SetUTF8TextId(const std::string& id)
{
    SetTextId(TextUtil::MBCSToUnicode(id));
}

// Ids stand in brackets between literal text; a doubled bracket is text. Without brackets the whole is one id.
template <typename Base>
void LabelTemplate<Base>::ParseTextId(const std::wstring& id)
{
    id_pieces_.clear();
    literal_pieces_.clear();
    if (id.find(L'[') == std::wstring::npos) {
        id_pieces_.push_back(id);
        return;
    }

    std::wstring piece;
    bool in_id = false;
    for (std::size_t i = 0; i < id.size(); ++i) {
        // The end of the string counts as "not doubled" for a closing bracket, so the last "]" can
        // close an id. An opening bracket in that place has nothing to open and is kept as text.
        const bool last = i + 1 == id.size();
        if (id[i] == L'[' && !last && id[i + 1] != L'[') {
            // The literal is stored even when it is empty, as before an id at the very start or
            // between two adjacent ids. Without it the literals and ids would no longer pair up in
            // GetText.
            if (!in_id)
                literal_pieces_.push_back(piece);
            piece.clear();
            in_id = true;
        } else if (id[i] == L']' && (last || id[i + 1] != L']')) {
            if (in_id)
                id_pieces_.push_back(piece);
            piece.clear();
            in_id = false;
        } else {
            // Of a doubled bracket one is kept and the second is skipped: "a[[b" becomes "a[b".
            piece += id[i];
            if (id[i] == L'[' || id[i] == L']')
                ++i;
        }
    }
    if (!in_id && !piece.empty())
        literal_pieces_.push_back(piece);
}

// ---- Fonts and colours

namespace {

// underline='true' strikeout='diff'
FontVariantKey ParseFontVariant(std::wstring_view text)
{
    // The words become numbers: true is 1, false is -1, diff is -1000, and anything else is 0. A
    // name that is missing from the text leaves its member at the default of the key.
    FontVariantKey key;
    ForEachPair(text, true, [&key](std::wstring_view name, std::wstring_view value) {
        const int change = value == L"true" ? 1 : value == L"false" ? -1 : value == L"diff" ? -1000 : 0;
        if (name == L"strikeout")
            key.strike_out = change;
        else if (name == L"underline")
            key.underline = change;
    });
    return key;
}

template <typename Map>
std::optional<FontVariantKey> FindFont(const Map& fonts, int state)
{
    auto found = fonts.find(state);
    return found == fonts.end() ? std::nullopt : std::optional(found->second);
}

} // namespace

template <typename Base>
void LabelTemplate<Base>::SetFont(const std::wstring& id)
{
    if (id == font_)
        return;
    // The results are dropped; the calls ask the resources for the new font in each variant the
    // states use. Painting later passes the same id and key to the render context.
    for (const auto& [state, key] : child_fonts_)
        UiResources::GetFont(id, key);
    font_ = id;
    this->ArrangeOrInvalidate();
    UpdateAutoToolTip();
}

template <typename Base>
void LabelTemplate<Base>::AddChildFont(FontMap& fonts, int state, const std::wstring& value)
{
    // The first entry of a state wins, so a later attribute for the same state has no effect. To
    // change this, remember that SetFont runs over these keys when the base font changes.
    if (fonts.contains(state))
        return;
    const FontVariantKey key = ParseFontVariant(value);
    UiResources::GetFont(font_, key);
    fonts[state] = key;
}

template <typename Base>
void LabelTemplate<Base>::SetChildFont(int state, const std::wstring& value)
{
    this->SetFadeHotWhenHot(state);
    AddChildFont(child_fonts_, state, value);
}

template <typename Base>
std::optional<FontVariantKey> LabelTemplate<Base>::GetChildFont(int state) const
{
    return FindFont(child_fonts_, state);
}

template <typename Base>
std::wstring LabelTemplate<Base>::GetStateTextColor(int state) const
{
    return text_colors_->text_colors[state];
}

template <typename Base>
void LabelTemplate<Base>::SetStateTextColor(int state, const std::wstring& color)
{
    this->SetFadeHotWhenHot(state);
    this->ChangeLook(text_colors_->text_colors[state], color);
}

template <typename Base>
void LabelTemplate<Base>::SetStateTextColor2(int state, const std::wstring& color)
{
    this->SetFadeHotWhenHot(state);
    text_colors_->SetColor2(state, color);
    this->Invalidate();
}

template <typename Base>
void LabelTemplate<Base>::SetStateTextColor2Angle(int state, const std::wstring& degrees)
{
    this->SetFadeHotWhenHot(state);
    // In a mirrored layout the gradient has to lean the other way, so 30 degrees are stored as
    // -30. The getter returns the stored, already flipped angle.
    text_colors_->SetColor2Angle(state, this->IsMirror() ? -ToInt(degrees) : ToInt(degrees));
    this->Invalidate();
}

template <typename Base>
void LabelTemplate<Base>::SetStateTextGlowColor(int state, const std::wstring& color)
{
    this->SetFadeHotWhenHot(state);
    text_colors_->SetGlowColor(state, color);
    this->Invalidate();
}

template <typename Base>
std::wstring LabelTemplate<Base>::GetPaintStateTextColor(int state, int& used) const
{
    // A pushed label without a pushed colour tries hot and then normal. If only normal has one,
    // used comes back as kNormal and that colour is returned.
    used = FallBackState(state, [this](int s) { return !text_colors_->text_colors[s].empty(); });
    return text_colors_->text_colors[used];
}

template <typename Base>
std::wstring LabelTemplate<Base>::GetPaintStateTextGlowColor(int state, int& used) const
{
    // The glow falls back by its own entries, independently of the text colour. When no state in
    // the chain has a glow, used ends at kNormal and the result is empty.
    used = FallBackState(state, [this](int s) { return !text_colors_->GetGlowColor(s).empty(); });
    return text_colors_->GetGlowColor(used);
}

template <typename Base>
std::wstring LabelTemplate<Base>::GetPaintStateTextColor2(int state, int& used) const
{
    // The second colour comes from the state that supplied the first, so that a gradient is not
    // mixed from two states. If hot has a second colour but no first one, painting hot takes both
    // from normal.
    GetPaintStateTextColor(state, used);
    return text_colors_->GetColor2(used);
}

template <typename Base>
double LabelTemplate<Base>::GetPaintStateTextColor2Angle(int state, int& used) const
{
    GetPaintStateTextColor(state, used);
    return text_colors_->GetColor2Angle(used);
}

template <typename Base>
std::optional<FontVariantKey> LabelTemplate<Base>::GetPaintStateChildFont(int state, int& used) const
{
    // With no entry in the chain the result is nullopt, which leaves the text in the plain base
    // font.
    used = FallBackState(state, [this](int s) { return child_fonts_.contains(s); });
    return GetChildFont(used);
}

template <typename Base>
bool LabelTemplate<Base>::HasHotState() const
{
    // A hot second colour or glow alone does not count here; it takes a hot text colour, a hot
    // font or a hot state of the base.
    return !text_colors_->text_colors[kHot].empty() || child_fonts_.contains(kHot) || Base::HasHotState();
}

// ---- Size

template <typename Base>
void LabelTemplate<Base>::SetTextPadding(UiRect padding)
{
    // The padding is a copy, so scaling it in place does not reach the caller. What is stored, and
    // what GetTextPadding returns, is scaled and already mirrored.
    DpiScaler::Instance()->ScaleRect(padding);
    text_padding_ = this->IsMirror() ? MirrorSides(padding) : padding;
    this->ArrangeOrInvalidate();
}

template <typename Base>
UiRect LabelTemplate<Base>::GetTextRect() const
{
    UiRect rect = this->item_rect_;
    rect.Deflate(text_padding_);
    return rect;
}

template <typename Base>
std::uint32_t LabelTemplate<Base>::CurrentFormat()
{
    // The flag is written back into format_ because the paint methods read that field directly.
    // Each measuring or painting path has to pass through here after single_line_ changes.
    format_ = single_line_ ? format_ | DT_SINGLELINE : format_ & ~DT_SINGLELINE;
    return format_;
}

template <typename Base>
UiRect LabelTemplate<Base>::Measure(const std::wstring& text, int width)
{
    // The window's context is preferred; a label that is not in a window yet measures with the
    // control's own.
    IRenderContext* context = this->window_ ? this->window_->GetRenderContext() : nullptr;
    return (context ? *context : this->GetRenderContext())
        .MeasureText(text, font_, CurrentFormat(), line_spacing_, width);
}

template <typename Base>
CSize LabelTemplate<Base>::EstimateText(CSize available, bool& re_estimate)
{
    const std::wstring text = GetText();
    // Without text no size is asked for, not even the padding.
    if (text.empty())
        return {};

    const int padding = text_padding_.left + text_padding_.right;
    // A negative maximum sets no limit. With 400 available, a maximum of 300 and 20 of padding,
    // the text has 280.
    const int widest = this->GetMaxWidth() >= 0 ? std::min(available.cx, this->GetMaxWidth()) : available.cx;
    const int room = widest - padding;
    const int fixed_width = this->GetFixedWidth();
    // A limit of 0 stands for no given width. A fixed width of 200 with 20 of padding gives 180;
    // one that the padding uses up gives 0 as well.
    int limit = fixed_width > padding ? fixed_width - padding : 0;
    if (!single_line_ && fixed_width == kStretch && room > 0) {
        limit = room; // the text breaks where the room ends
        // Tells the caller that the size depends on the room that was offered.
        re_estimate = true;
    }
    UiRect measured = Measure(text, limit);
    // An auto-sized label that may fill its room is first measured unwrapped, to see whether it
    // fits. A text 500 wide in a room of 300 is measured again at 300 to get the height of its
    // wrapped lines.
    if (!single_line_ && fixed_width == kAuto && this->GetMaxWidth() == kStretch) {
        re_estimate = true;
        if (measured.GetWidth() > room && room > 0) {
            measured = Measure(text, room);
            // Wrapped lines may come out narrower than the room; the label still claims all of it.
            measured.right = measured.left + room;
        }
    }
    return {padding + measured.GetWidth(), text_padding_.top + text_padding_.bottom + measured.GetHeight()};
}

template <typename Base>
void LabelTemplate<Base>::SetPos(UiRect rect)
{
    // Placing the control may end in its destruction, so the flag is taken before and no member is
    // touched after unless it is still alive.
    const nbase::WeakFlag alive = this->GetWeakFlag();
    Base::SetPos(rect);
    if (!alive.expired())
        UpdateAutoToolTip();
}

// Marks above Arabic letters and their feet reach beyond a line that is made for Latin ones.
template <typename Base>
UiRect LabelTemplate<Base>::GetDrawnRect() const
{
    constexpr bool is_plain = std::is_same_v<Base, Control>; // a box keeps its children inside
    UiRect rect = this->item_rect_;
    const bool has_text = !text_.empty() || !text_id_.empty();
    // Only the drawn area grows, by a scaled 4 above and below; item_rect_ and the layout stay as
    // they are. A label with rounded corners keeps its own rectangle.
    if (is_plain && has_text && !rect.IsEmpty() && this->GetBorderRound() == CSize())
        rect.Inflate(0, DpiScaler::Instance()->ScaleInt(4));
    return rect;
}

template <typename Base>
void LabelTemplate<Base>::SetAutoToolTip(bool value)
{
    auto_tooltip_ = value;
    UpdateAutoToolTip();
}

template <typename Base>
void LabelTemplate<Base>::UpdateAutoToolTip()
{
    if (!auto_tooltip_)
        return;
    // The tooltip is cleared below while the text fits, so its words must be saved first or they
    // would be lost.
    if (remembered_tooltip_.empty())
        remembered_tooltip_ = this->GetToolTipText();

    this->SetToolTipText(IsCut() ? remembered_tooltip_ : std::wstring());
}

template <typename Base>
bool LabelTemplate<Base>::IsCut()
{
    const std::wstring text = GetText();
    if (text.empty())
        return false;
    const UiRect room = GetTextRect();
    // One line is measured without a width and then compared, so 140 of text in a room of 100 is
    // cut. Wrapped text is measured at the width of the room, where too many lines show up as too
    // much height.
    const UiRect needed = Measure(text, single_line_ ? 0 : room.GetWidth());
    return room.GetWidth() < needed.GetWidth() || room.GetHeight() < needed.GetHeight();
}

template <typename Base>
std::wstring LabelTemplate<Base>::GetWords(bool whole_only)
{
    // A caller that wants whole words only gets nothing of a cut text, and the base answers
    // instead, as it does for an empty one.
    const std::wstring text = whole_only && IsCut() ? std::wstring() : GetText();
    return text.empty() ? Base::GetWords(whole_only) : text;
}

// ---- Painting

template <typename Base>
struct LabelTemplate<Base>::TextLook {
    std::uint32_t color = 0;
    std::uint32_t color2 = 0; // 0: no gradient
    double angle = 0;
    std::uint32_t glow = 0;
    std::optional<FontVariantKey> font;
    std::uint8_t alpha = 255;
};

template <typename Base>
typename LabelTemplate<Base>::TextLook LabelTemplate<Base>::GetLook(int state) const
{
    // Only a place for the getters to write to. Colour, glow and font fall back separately, so a
    // hot look may join its own font with the normal colour.
    int used = state;
    TextLook look;
    look.color = this->GetColor(GetPaintStateTextColor(state, used));
    look.color2 = this->GetColor(GetPaintStateTextColor2(state, used));
    look.angle = GetPaintStateTextColor2Angle(state, used);
    look.glow = this->GetColor(GetPaintStateTextGlowColor(state, used));
    look.font = GetPaintStateChildFont(state, used);
    return look;
}

template <typename Base>
void LabelTemplate<Base>::PaintLook(IRenderContext& context, const UiRect& rect, const std::wstring& text,
                                    const TextLook& look)
{
    // The glow goes first so that the text lies on top of it.
    if (look.glow)
        context.DrawTextGlow(rect, text, look.glow, glow_radius_, glow_offset_, font_, look.font, format_,
                             line_spacing_, look.alpha, line_limit_);
    // A second colour takes precedence over the plain one. If both are 0, no text is drawn.
    if (look.color2)
        context.DrawGradientText(rect, text, look.color, look.color2, look.angle, font_, look.font, format_,
                                 line_spacing_, look.alpha, line_limit_, fill_path_);
    else if (look.color)
        context.DrawText(rect, text, look.color, font_, look.font, format_, line_spacing_, look.alpha, line_limit_,
                         fill_path_);
}

template <typename Base>
void LabelTemplate<Base>::PaintText(IRenderContext& context)
{
    const UiRect rect = GetTextRect();
    // Called for its effect on format_, which PaintLook and PaintSegments read.
    CurrentFormat();
    if (use_color_segments) {
        PaintSegments(context, rect, GetLook(this->state_));
        return;
    }
    const std::wstring text = GetText();
    if (text.empty())
        return;

    int used = this->state_;
    // Only the resolved state is wanted here. A pushed label without a pushed or hot font resolves
    // to kNormal and may therefore fade as well.
    GetPaintStateChildFont(this->state_, used);
    const bool has_hot_look = !text_colors_->text_colors[kHot].empty() || child_fonts_.contains(kHot);
    // A disabled label has no hover to fade.
    const bool fades = (used == kNormal || used == kHot) && this->state_ != kDisabled;
    if (fades && has_hot_look && this->HasHoverFade())
        PaintCrossFade(context, rect, text);
    else
        PaintLook(context, rect, text, GetLook(this->state_));
}

// The normal and the hot look over each other, as far as the mouse's fade has come.
template <typename Base>
void LabelTemplate<Base>::PaintCrossFade(IRenderContext& context, const UiRect& rect, const std::wstring& text)
{
    // Reads the entries of exactly this state, without fallback, so that a hot look lacking a
    // colour can be told from one that has it.
    auto look_of = [this](int state) {
        TextLook look;
        look.color = this->GetColor(text_colors_->text_colors[state]);
        look.color2 = this->GetColor(text_colors_->GetColor2(state));
        look.angle = text_colors_->GetColor2Angle(state);
        look.glow = this->GetColor(text_colors_->GetGlowColor(state));
        look.font = GetChildFont(state);
        return look;
    };
    const int hot_alpha = this->GetHotAlpha();
    TextLook normal = look_of(kNormal);
    TextLook hot = look_of(kHot);

    // With a hot colour the two looks trade places: at a hot alpha of 100 normal is painted with
    // 155 and hot with 100 over it. Without one, normal stays at 255 beneath the hot font. At a
    // hot alpha of 255 normal is left out, unless hot has neither colour nor font.
    if (hot_alpha < 255 || (!hot.color && !hot.font)) {
        normal.alpha = static_cast<std::uint8_t>(hot.color ? 255 - hot_alpha : 255);
        PaintLook(context, rect, text, normal);
    }
    if (hot_alpha == 0)
        return;
    // The hot font borrows the normal colour, since PaintLook draws no text without one. The
    // gradient is switched off because it would take precedence over that colour.
    if (!hot.color && hot.font) { // only the font changes
        hot.color = normal.color;
        hot.color2 = 0;
    }
    hot.alpha = static_cast<std::uint8_t>(hot_alpha);
    PaintLook(context, rect, text, hot);
}

template <typename Base>
void LabelTemplate<Base>::PaintSegments(IRenderContext& context, const UiRect& rect, const TextLook& look)
{
    // Texts and colours belong together by index, so nothing is painted while the lists differ in
    // length.
    if (segment_texts.size() != segment_colors.size())
        return;
    // Hot colours are used only when there is one for each text; otherwise the ordinary ones stay
    // under the mouse.
    const bool hot = this->state_ == kHot && segment_hot_colors.size() == segment_texts.size();
    const bool mirrored = this->IsMirror();
    // Pieces run from the leading edge. Widths of 30 and 20 from a left edge of 10 cover 10 to 40
    // and 40 to 60; mirrored from a right edge of 100 they cover 70 to 100 and 50 to 70.
    int x = mirrored ? rect.right : rect.left;
    for (std::size_t i = 0; i < segment_texts.size(); ++i) {
        const std::wstring& text = segment_texts[i];
        if (text.empty())
            continue;
        const int width = context.MeasureText(text, font_, format_, line_spacing_, -1).GetWidth();
        const int left = mirrored ? x - width : x;
        TextLook segment = look;
        segment.color = hot ? segment_hot_colors[i] : segment_colors[i];
        // The state's gradient would override the colour of the piece. Its glow and font are kept.
        segment.color2 = 0;
        PaintLook(context, {left, rect.top, left + width, rect.bottom}, text, segment);
        x += mirrored ? -width : width;
    }
}

// The members are defined in this source file, so these are the bases that other sources can link
// against. Another base needs a line here and its extern counterpart in the header.
template class LabelTemplate<Control>;
template class LabelTemplate<Box>;

} // namespace ui
