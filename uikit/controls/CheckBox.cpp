/*
 * Keeps an on or off state on top of the button and paints a second set of colours, pictures and
 * fonts while it is on. Activate and the attributes go through Selected, which changes the state,
 * asks for a repaint, tells the handlers and then automation. The paint methods first ask
 * selected_: off, the button's own painting runs; on, the selected look is used, and the normal
 * one stands in only where that method's rules let it. The normalfirst attribute widens this for
 * colours and pictures.
 */
#include "uikit/controls/CheckBox.h"

#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/StateImages.h"

namespace ui {

template <typename Base>
CheckBoxTemplate<Base>::CheckBoxTemplate()
    : selected_text_colors_(std::make_unique<StateColors>()), selected_colors_(std::make_unique<StateColors>())
{
    selected_text_colors_->SetControl(this);
    selected_colors_->SetControl(this);
}

template <typename Base>
CheckBoxTemplate<Base>::~CheckBoxTemplate() = default;

template <typename Base>
UIAControlProvider* CheckBoxTemplate<Base>::GetUIAProvider()
{
    return this->template MakeUIAProvider<UIACheckBoxProvider>();
}

template <typename Base>
void CheckBoxTemplate<Base>::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using C = CheckBoxTemplate;
    using V = const std::wstring;
    // Built once for each base and shared by its instances. "selected" sends an event when it
    // changes the state; "switchselect" ignores its value, flips the state and sends none.
    static const AttributeTable<CheckBoxTemplate> table = {
        {L"selected", [](C& c, V& v) { c.Selected(ToBool(v), true); }},
        {L"switchselect", [](C& c, V&) { c.Selected(!c.selected_, false); }},
        {L"normalfirst", [](C& c, V& v) { c.normal_first_ = ToBool(v); }},
        {L"selectednormalimage", StateAttribute<&C::SetSelectedStateImage, kNormal>},
        {L"selectedhotimage", StateAttribute<&C::SetSelectedStateImage, kHot>},
        {L"selectedpushedimage", StateAttribute<&C::SetSelectedStateImage, kPushed>},
        {L"selecteddisabledimage", StateAttribute<&C::SetSelectedStateImage, kDisabled>},
        {L"selectedforenormalimage", StateAttribute<&C::SetSelectedForeStateImage, kNormal>},
        {L"selectedforehotimage", StateAttribute<&C::SetSelectedForeStateImage, kHot>},
        {L"selectedforepushedimage", StateAttribute<&C::SetSelectedForeStateImage, kPushed>},
        {L"selectedforedisabledimage", StateAttribute<&C::SetSelectedForeStateImage, kDisabled>},
        {L"selectednormalchildfont", StateAttribute<&C::SetSelectedChildFont, kNormal>},
        {L"selectedhotchildfont", StateAttribute<&C::SetSelectedChildFont, kHot>},
        {L"selectedpushedchildfont", StateAttribute<&C::SetSelectedChildFont, kPushed>},
        {L"selecteddisabledchildfont", StateAttribute<&C::SetSelectedChildFont, kDisabled>},
        {L"selectedtextcolor", [](C& c, V& v) { c.ChangeLook(c.selected_text_color_, v); }},
        {L"selectednormaltextcolor", StateAttribute<&C::SetSelectedTextColor, kNormal>},
        {L"selectedhottextcolor", StateAttribute<&C::SetSelectedTextColor, kHot>},
        {L"selectedpushedtextcolor", StateAttribute<&C::SetSelectedTextColor, kPushed>},
        {L"selecteddisabledtextcolor", StateAttribute<&C::SetSelectedTextColor, kDisabled>},
        {L"selectednormalcolor", StateAttribute<&C::SetSelectedStateColor, kNormal>},
        {L"selectedhotcolor", StateAttribute<&C::SetSelectedStateColor, kHot>},
        {L"selectedpushedcolor", StateAttribute<&C::SetSelectedStateColor, kPushed>},
        {L"selecteddisabledcolor", StateAttribute<&C::SetSelectedStateColor, kDisabled>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        ButtonTemplate<Base>::SetAttribute(name, value);
}

template <typename Base>
void CheckBoxTemplate<Base>::Selected(bool selected, bool notify)
{
    // An unchanged state ends here, so a handler that sets the state it has just been told about
    // does not loop.
    if (selected_ == selected)
        return;
    selected_ = selected;
    this->Invalidate();
    // False means that a handler destroyed the control, so no member may be touched after it,
    // uia_provider_ included.
    if (notify && !this->Notify(selected ? EventType::Select : EventType::Unselect))
        return;
    // Automation hears of the change also when notify is off.
    if (this->uia_provider_)
        this->uia_provider_->RaiseToggled(selected);
}

template <typename Base>
void CheckBoxTemplate<Base>::Activate()
{
    // Click is not called here, so the user's action reaches the handlers as "select" or
    // "unselect".
    if (this->IsActivatable())
        Selected(!selected_, true);
}

template <typename Base>
void CheckBoxTemplate<Base>::SetFont(const std::wstring& id)
{
    if (id != this->font_)
        for (const auto& [state, key] : selected_child_fonts_)
            UiResources::GetFont(id, key);
    ButtonTemplate<Base>::SetFont(id);
}

template <typename Base>
bool CheckBoxTemplate<Base>::HasHotState() const
{
    // A hot colour or font of the selected look counts even while the control is not selected.
    return selected_text_colors_->HasHotColor() || selected_colors_->HasHotColor() ||
           selected_child_fonts_.contains(kHot) || ButtonTemplate<Base>::HasHotState();
}

template <typename Base>
void CheckBoxTemplate<Base>::SetSelectedTextColor(int state, const std::wstring& color)
{
    this->ChangeLook((*selected_text_colors_)[state], color);
}

template <typename Base>
void CheckBoxTemplate<Base>::SetSelectedStateColor(int state, const std::wstring& color)
{
    this->ChangeLook((*selected_colors_)[state], color);
}

template <typename Base>
void CheckBoxTemplate<Base>::SetSelectedStateImage(int state, const std::wstring& image)
{
    this->GetStateImages().SetImage(StateImageKinds::kSelectedBackground, state, image);
    // GetEstimateImage may measure the control by this picture, so a repaint alone might not be
    // enough.
    this->ArrangeOrInvalidate();
}

template <typename Base>
void CheckBoxTemplate<Base>::SetSelectedForeStateImage(int state, const std::wstring& image)
{
    this->GetStateImages().SetImage(StateImageKinds::kSelectedForeground, state, image);
    this->ArrangeOrInvalidate();
}

template <typename Base>
void CheckBoxTemplate<Base>::SetSelectedChildFont(int state, const std::wstring& value)
{
    this->AddChildFont(selected_child_fonts_, state, value);
}

template <typename Base>
std::wstring CheckBoxTemplate<Base>::GetPaintSelectedTextColor(int state, int& used) const
{
    // used tells the caller which state supplied the colour; the text returned is empty when that
    // state has none.
    used = FallBackState(state, [this](int s) { return !(*selected_text_colors_)[s].empty(); });
    return (*selected_text_colors_)[used];
}

template <typename Base>
std::optional<FontVariantKey> CheckBoxTemplate<Base>::GetPaintSelectedChildFont(int state, int& used) const
{
    used = FallBackState(state, [this](int s) { return selected_child_fonts_.contains(s); });
    auto found = selected_child_fonts_.find(used);
    // No value when not even the state fallen back to has a font variant.
    return found == selected_child_fonts_.end() ? std::nullopt : std::optional(found->second);
}

template <typename Base>
Image* CheckBoxTemplate<Base>::GetEstimateImage()
{
    // The button's own picture sets the size and the selected background only steps in when there
    // is none, whatever selected_ says.
    Image* image = ButtonTemplate<Base>::GetEstimateImage();
    if (!image && this->HasStateImages())
        image = this->GetStateImages().GetEstimateImage(StateImageKinds::kSelectedBackground);
    return image;
}

template <typename Base>
void CheckBoxTemplate<Base>::PaintStatusColor(IRenderContext& context)
{
    // When selected without any selected colour, normalfirst decides: on, the normal colours are
    // painted; off, the selected set is painted all the same and the normal colours do not show.
    if (!selected_ || (normal_first_ && !selected_colors_->HasColor()))
        ButtonTemplate<Base>::PaintStatusColor(context);
    else
        selected_colors_->PaintStateColor(context, this->paint_rect_, this->state_);
}

template <typename Base>
void CheckBoxTemplate<Base>::PaintStatusImage(IRenderContext& context)
{
    if (!selected_) {
        ButtonTemplate<Base>::PaintStatusImage(context);
        return;
    }
    if (!this->HasStateImages())
        return;
    StateImageKinds& images = this->GetStateImages();
    // Each layer decides for itself. With normalfirst on and only a selected background given,
    // kSelectedBackground is painted under the normal kForeground; with it off, the second call
    // stays with kSelectedForeground, which has no picture.
    auto paint = [&](int selected_kind, int normal_kind) {
        const bool normal = normal_first_ && !images.HasImage(selected_kind);
        images.PaintStateImage(normal ? normal_kind : selected_kind, context, this->state_);
    };
    // The background goes first, since the foreground lies on top of it.
    paint(StateImageKinds::kSelectedBackground, StateImageKinds::kBackground);
    paint(StateImageKinds::kSelectedForeground, StateImageKinds::kForeground);
}

template <typename Base>
void CheckBoxTemplate<Base>::PaintText(IRenderContext& context)
{
    if (!selected_) {
        ButtonTemplate<Base>::PaintText(context);
        return;
    }
    const std::wstring text = this->GetText();
    if (text.empty())
        return;
    const UiRect rect = this->GetTextRect();
    const std::uint32_t format = this->CurrentFormat();
    auto draw = [&](const std::wstring& color, const std::optional<FontVariantKey>& font, int alpha) {
        context.DrawText(rect, text, this->GetColor(color), this->font_, font, format, this->line_spacing_,
                         static_cast<std::uint8_t>(alpha), this->line_limit_);
    };

    int used = this->state_;
    std::wstring color = GetPaintSelectedTextColor(this->state_, used);
    // The order of choice is the colour for this state, then selectedtextcolor, then the colour of
    // the normal look, so a check box without selected colours keeps its usual text colour.
    if (color.empty())
        color = selected_text_color_.empty() ? this->GetPaintStateTextColor(this->state_, used) : selected_text_color_;
    const std::optional<FontVariantKey> font = GetPaintSelectedChildFont(this->state_, used);

    const std::wstring& hot_color = (*selected_text_colors_)[kHot];
    const bool has_hot_look = !hot_color.empty() || selected_child_fonts_.contains(kHot);
    // Without a hot colour or font in the selected look there is nothing to fade to, and the text
    // is drawn once and opaque.
    if (!has_hot_look || (used != kNormal && used != kHot) || !this->HasHoverFade()) {
        draw(color, font, 255);
        return;
    }
    int state = kNormal;
    const std::wstring& normal_color = (*selected_text_colors_)[kNormal];
    const std::wstring& base_color = normal_color.empty() ? selected_text_color_ : normal_color;
    if (!base_color.empty())
        draw(base_color, GetPaintSelectedChildFont(kNormal, state), 255);
    // The hot text goes over the base text: a hot alpha of 128 covers it by about half, and at 0
    // nothing is added. A hot font without a hot colour is drawn in the base colour.
    if (this->GetHotAlpha() > 0)
        draw(hot_color.empty() ? base_color : hot_color, GetPaintSelectedChildFont(kHot, state), this->GetHotAlpha());
}

template class CheckBoxTemplate<Control>;
template class CheckBoxTemplate<Box>;

} // namespace ui
