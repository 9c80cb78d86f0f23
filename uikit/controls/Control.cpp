#include "uikit/controls/Control.h"

#include <cmath>

#include "platform/window/Window.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/BoxShadow.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/StateImages.h"

namespace ui {

Control::Control() : animations_(std::make_unique<ControlAnimations>(this)) {}

Control::~Control()
{
    SendEvent(EventType::LastEvent);
    if (window_)
        window_->ForgetControl(this);
    for (const auto& [number, callback] : std::exchange(destroy_callbacks_, {}))
        callback();
}

int Control::AttachCallback(std::function<void()> callback)
{
    int number = destroy_callbacks_.empty() ? 1 : destroy_callbacks_.rbegin()->first + 1;
    destroy_callbacks_[number] = std::move(callback);
    return number;
}

// ---- Attributes

void Control::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using C = Control;
    using V = const std::wstring;
    static const AttributeTable<Control> table = {
        {L"class", TextAttribute<&C::ApplyClass>},
        {L"halign",
         [](C& c, V& v) {
             if (v == L"left")
                 c.SetHorAlignType(HorAlign::Left);
             else if (v == L"center")
                 c.SetHorAlignType(HorAlign::Center);
             else if (v == L"right")
                 c.SetHorAlignType(HorAlign::Right);
         }},
        {L"valign",
         [](C& c, V& v) {
             if (v == L"top")
                 c.SetVerAlignType(VerAlign::Top);
             else if (v == L"center")
                 c.SetVerAlignType(VerAlign::Center);
             else if (v == L"bottom")
                 c.SetVerAlignType(VerAlign::Bottom);
         }},
        {L"margin", [](C& c, V& v) { c.SetMargin(ToRect(v)); }},
        {L"bkcolor", ColorAttribute<&C::SetBkColor>},
        {L"bkcolor1", ColorAttribute<&C::SetBkColor>},
        {L"bkcolor2", ColorAttribute<&C::SetBkColor2>},
        {L"bkcolor2angle", IntAttribute<&C::SetBkColor2Angle>},
        {L"forecolor", ColorAttribute<&C::SetForeColor>},
        {L"bordersize",
         [](C& c, V& v) {
             if (v.find(L',') != V::npos) {
                 c.SetBorderSize(ToRect(v));
             } else {
                 c.SetBorderSizeInt(ToInt(v));
                 c.SetBorderSize({});
             }
         }},
        {L"borderround", [](C& c, V& v) { c.SetBorderRound(ToSize(v)); }},
        {L"circleoutline", BoolAttribute<&C::SetCircleOutline>},
        {L"outlinesize", IntAttribute<&C::SetOutlineSize>},
        {L"outlinecolor", ColorAttribute<&C::SetOutlineColor>},
        {L"hotoutlinecolor", ColorAttribute<&C::SetHotOutlineColor>},
        {L"boxshadow", TextAttribute<&C::SetBoxShadow>},
        {L"width", [](C& c, V& v) { c.SetFixedWidth(ToLength(v)); }},
        {L"height", [](C& c, V& v) { c.SetFixedHeight(ToLength(v)); }},
        {L"maxwidth", LengthAttribute<&C::SetMaxWidth>},
        {L"maxheight", LengthAttribute<&C::SetMaxHeight>},
        {L"minwidth", IntAttribute<&C::SetMinWidth>},
        {L"minheight", IntAttribute<&C::SetMinHeight>},
        {L"pos", [](C& c, V& v) { c.SetPos(ToRect(v)); }},
        {L"state",
         [](C& c, V& v) {
             const std::wstring_view states[] = {L"normal", L"hot", L"pushed", L"disabled"};
             for (int state = kNormal; state <= kDisabled; ++state)
                 if (v == states[state])
                     c.SetState(state);
         }},
        {L"cursortype",
         [](C& c, V& v) {
             if (v == L"arrow")
                 c.SetCursorType(CursorType::Arrow);
             else if (v == L"hand")
                 c.SetCursorType(CursorType::Hand);
             else if (v == L"ibeam")
                 c.SetCursorType(CursorType::IBeam);
         }},
        {L"renderoffset",
         [](C& c, V& v) {
             CSize offset = ToSize(v);
             DpiScaler::Instance()->ScaleSize(offset);
             c.SetRenderOffset({offset.cx, offset.cy});
         }},
        {L"normalcolor", StateAttribute<&C::SetStateColor, kNormal>},
        {L"hotcolor", StateAttribute<&C::SetStateColor, kHot>},
        {L"pushedcolor", StateAttribute<&C::SetStateColor, kPushed>},
        {L"disabledcolor", StateAttribute<&C::SetStateColor, kDisabled>},
        {L"bordercolor", TextAttribute<&C::SetBorderColor>},
        {L"leftbordersize", IntAttribute<&C::SetLeftBorderSize>},
        {L"topbordersize", IntAttribute<&C::SetTopBorderSize>},
        {L"rightbordersize", IntAttribute<&C::SetRightBorderSize>},
        {L"bottombordersize", IntAttribute<&C::SetBottomBorderSize>},
        {L"bkimage", TextAttribute<&C::SetBkImage>},
        {L"name", TextAttribute<&C::SetName>},
        {L"tooltiptext", TextAttribute<&C::SetToolTipText>},
        {L"tooltiptextid", TextAttribute<&C::SetToolTipTextId>},
        {L"announced", [](C& c, V& v) { c.GetUIAProvider()->SetAnnounced(ToBool(v)); }},
        {L"dataid", TextAttribute<&C::SetDataID>},
        {L"menupopup", TextAttribute<&C::SetMenuPopup>},
        {L"menualign", TextAttribute<&C::SetMenuAlign>},
        {L"enabled", BoolAttribute<&C::SetEnabled>},
        {L"mouse", BoolAttribute<&C::SetMouseEnabled>},
        {L"keyboard", BoolAttribute<&C::SetKeyboardEnabled>},
        {L"visible", BoolAttribute<&C::SetVisible>},
        {L"fadevisible", BoolAttribute<&C::SetFadeVisible>},
        {L"float", BoolAttribute<&C::SetFloat>},
        {L"hasbkcolor", BoolAttribute<&C::SetHasBkColor>},
        {L"menu", BoolAttribute<&C::SetContextMenuUsed>},
        {L"cache", BoolAttribute<&C::SetUseCache>},
        {L"nofocus", [](C& c, V&) { c.SetNoFocus(); }}, // whatever the value is
        {L"alpha", IntAttribute<&C::SetAlpha>},
        {L"normalimage", StateAttribute<&C::SetStateImage, kNormal>},
        {L"hotimage", StateAttribute<&C::SetStateImage, kHot>},
        {L"pushedimage", StateAttribute<&C::SetStateImage, kPushed>},
        {L"disabledimage", StateAttribute<&C::SetStateImage, kDisabled>},
        {L"forenormalimage", StateAttribute<&C::SetForeStateImage, kNormal>},
        {L"forehotimage", StateAttribute<&C::SetForeStateImage, kHot>},
        {L"forepushedimage", StateAttribute<&C::SetForeStateImage, kPushed>},
        {L"foredisabledimage", StateAttribute<&C::SetForeStateImage, kDisabled>},
        {L"fadealpha", [](C& c, V& v) { c.animations_->SetFadeAlpha(ToBool(v)); }},
        {L"fadehot", [](C& c, V& v) { c.animations_->SetFadeHot(ToBool(v)); }},
        {L"fadewidth", [](C& c, V& v) { c.animations_->SetFadeWidth(ToBool(v)); }},
        {L"fadeheight", [](C& c, V& v) { c.animations_->SetFadeHeight(ToBool(v)); }},
        {L"fadeinoutxfromleft", [](C& c, V& v) { c.animations_->SetFadeInOutX(ToBool(v), c.IsMirror()); }},
        {L"fadeinoutxfromright", [](C& c, V& v) { c.animations_->SetFadeInOutX(ToBool(v), !c.IsMirror()); }},
        {L"fadeinoutyfromtop", [](C& c, V& v) { c.animations_->SetFadeInOutY(ToBool(v), false); }},
        {L"fadeinoutyfrombottom", [](C& c, V& v) { c.animations_->SetFadeInOutY(ToBool(v), true); }},
        {L"hotscaleimage", [](C& c, V& v) { c.animations_->SetHotScale(ToBool(v)); }},
        {L"hotimagemaxscale", IntAttribute<&C::SetHotImageMaxScale>},
        {L"receivepointer", BoolAttribute<&C::SetReceivePointerMsg>},
        {L"tabstop", BoolAttribute<&C::SetTabStop>},
        {L"loadingimage", TextAttribute<&C::SetLoadingImage>},
        {L"loadingbkcolor", TextAttribute<&C::SetLoadingBkColor>},
        {L"mirrorimageavail", BoolAttribute<&C::SetMirror>},
    };
    ApplyAttribute(table, *this, name, value);
}

void Control::ApplyAttributeList(const std::wstring& list)
{
    std::size_t at = 0;
    while (at < list.size()) {
        std::size_t equals = list.find(L'=', at);
        if (equals == std::wstring::npos || equals + 1 >= list.size() || list[equals + 1] != L'"')
            return;
        std::size_t end = list.find(L'"', equals + 2);
        if (end == std::wstring::npos)
            return;
        SetAttribute(list.substr(at, equals - at), list.substr(equals + 2, end - equals - 2));
        if (end + 1 >= list.size() || list[end + 1] != L' ')
            return;
        at = end + 2;
    }
}

void Control::ApplyClass(const std::wstring& names)
{
    for (const std::wstring& name : TextUtil::Split(names, L" ")) {
        std::wstring attributes = UiResources::GetClassAttributes(name);
        if (attributes.empty() && window_)
            attributes = window_->GetClassAttributes(name);
        ApplyAttributeList(attributes);
    }
}

std::uint32_t Control::GetColor(const std::wstring& text) const
{
    if (text.empty())
        return 0;
    if (text.front() == L'#')
        return TextUtil::ToHex(std::wstring_view(text).substr(1));
    if (text.starts_with(L"0x"))
        return TextUtil::ToHex(std::wstring_view(text).substr(2));
    std::uint32_t color = window_ ? window_->GetTextColor(text) : 0;
    return color ? color : UiResources::GetTextColor(text);
}

// ---- Events

void Control::SendEvent(EventType type, WPARAM wParam, LPARAM lParam, wchar_t key, CPoint mouse_point, float pressure)
{
    EventArgs event(type, this);
    event.wParam = wParam;
    event.lParam = lParam;
    event.key = key;
    event.mouse_point = mouse_point == CPoint() && window_ ? window_->GetLastMousePoint() : mouse_point;
    event.pressure = pressure;
    HandleMessageTemplate(event);
}

bool Control::RunHandlers(const EventMap& handlers, EventArgs& event, bool& result)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    for (EventType type : {event.type, EventType::All}) {
        auto found = handlers.find(type);
        if (found == handlers.end())
            continue;
        result = found->second(&event);
        if (alive.expired() || event.IsSenderGone())
            return false;
    }
    return true;
}

bool Control::RunOwnHandlers(EventArgs& event, bool& result)
{
    if (event.sender != this)
        return true;
    return RunHandlers(events_, event, result) && (!result || RunHandlers(xml_events_, event, result));
}

void Control::HandleMessageTemplate(EventArgs& event)
{
    bool go_on = true;
    if (!IsInternalEvent(event.type) && !RunOwnHandlers(event, go_on))
        return;
    if (go_on)
        HandleMessage(event);
}

void Control::PassToParent(EventArgs& event)
{
    if (parent_)
        parent_->HandleMessageTemplate(event);
}

bool Control::PassMouseOn(EventArgs& event)
{
    if (IsMouseEnabled() || !IsMouseEvent(event.type))
        return false;
    PassToParent(event);
    return true;
}

bool Control::Notify(EventType type, WPARAM wParam, LPARAM lParam)
{
    if (!window_)
        return true;
    const nbase::WeakFlag alive = GetWeakFlag();
    window_->SendNotify(this, type, wParam, lParam);
    return !alive.expired();
}

void Control::HandleMessage(EventArgs& event)
{
    if (PassMouseOn(event))
        return;

    Control* hover = window_ ? window_->GetHoverControl() : nullptr;
    switch (event.type) {
    case EventType::SetCursor:
        if (cursor_type_ == CursorType::IBeam)
            platform::SetCursor(platform::Cursor::Text);
        else
            platform::SetCursor(cursor_type_ == CursorType::Hand && IsEnabled() ? platform::Cursor::Hand
                                                                                : platform::Cursor::Arrow);
        return;
    case EventType::InternalSetFocus:
        if (event.wParam) // given back to who works with the mouse, which is elsewhere
            return;
        if (state_ != kNormal)
            break;
        SetState(kHot);
        return;
    case EventType::InternalKillFocus:
        // Under the mouse it stays hot until the mouse leaves, or whoever follows its hot state is never told.
        if (state_ != kHot || hover == this)
            break;
        SetState(kNormal);
        return;
    case EventType::InternalContextMenu:
        if (!IsEnabled())
            break;
        if (context_menu_used_) {
            Notify(EventType::Menu, event.wParam, event.lParam);
            return;
        }
        break;
    case EventType::InternalDoubleClick:
        Notify(EventType::DoubleClick, event.wParam, event.lParam);
        return;
    // Moves between the control and its children are no entering and leaving.
    case EventType::MouseEnter:
        if ((window_ && !IsChild(hover)) || !MouseEnter(event))
            return;
        break;
    case EventType::MouseLeave:
        if (IsChild(hover) || !MouseLeave(event))
            return;
        break;
    case EventType::ButtonDown:
        ButtonDown(event);
        return;
    case EventType::ButtonUp:
        ButtonUp(event);
        return;
    case EventType::PointerDown:
        if (!receive_pointer_)
            break;
        ButtonDown(event);
        return;
    case EventType::PointerUp:
        if (!receive_pointer_)
            break;
        ButtonUp(event);
        return;
    default:
        break;
    }
    PassToParent(event);
}

// ---- State changes by the mouse

void Control::SetHoverProgress(bool hot)
{
    hot_alpha_ = hot ? 255 : 0;
    hot_scale_progress_ = hot ? 100 : 0;
}

void Control::SetState(int state)
{
    if (state == kNormal || state == kHot)
        SetHoverProgress(state == kHot);
    state_ = state;
    Invalidate();
}

bool Control::HasHotState() const
{
    return (state_colors_ && state_colors_->HasHotColor()) || (state_images_ && state_images_->HasHotImage()) ||
           hot_image_max_scale_ != 100;
}

bool Control::MouseEnter(EventArgs& /*event*/)
{
    if (!IsEnabled())
        return true;
    if (state_ != kNormal)
        return false;
    PrivateSetState(kHot);
    if (HasHotState()) {
        animations_->MouseEnter();
        Invalidate();
    }
    return true;
}

bool Control::MouseLeave(EventArgs& /*event*/)
{
    if (!IsEnabled())
        return true;
    if (state_ != kHot)
        return false;
    PrivateSetState(kNormal);
    if (HasHotState()) {
        animations_->MouseLeave();
        Invalidate();
    }
    return true;
}

bool Control::ButtonDown(EventArgs& /*event*/)
{
    if (!IsEnabled())
        return false;
    PrivateSetState(kPushed);
    SetMouseFocused(true);
    Invalidate();
    return true;
}

bool Control::ButtonUp(EventArgs& event)
{
    if (!IsMouseFocused())
        return false;
    SetMouseFocused(false);
    for (AnimationType type : {AnimationType::Hot, AnimationType::HotScale})
        if (AnimationPlayer* player = animations_->GetPlayer(type))
            player->Halt();

    const bool inside = IsPointInWithScrollOffset(event.mouse_point);
    const bool hot = inside && event.type != EventType::PointerUp;
    PrivateSetState(hot ? kHot : kNormal);
    SetHoverProgress(hot);
    Invalidate();
    if (inside)
        Activate();
    return inside;
}

// ---- Visibility and input

void Control::SetVisible(bool value)
{
    if (visible_ == value)
        return;
    const bool was_visible = IsVisible();
    visible_ = value;
    visibility_change_ = window_ ? window_->GetNextLayout() : 0;
    const nbase::WeakFlag alive = GetWeakFlag();
    if (!value && IsFocused())
        window_->SetFocusControl(nullptr);
    if (alive.expired())
        return;
    if (IsVisible() != was_visible) {
        ArrangeAncestor();
        if (uia_provider_)
            uia_provider_->RaiseVisible(IsVisible());
    }
    if (!IsVisible())
        StopGifPlay();
    SendEvent(EventType::VisibleChange);
}

void Control::SetFadeVisible(bool value)
{
    if (value)
        animations_->Appear();
    else
        animations_->Disappear();
}

void Control::SetInternVisible(bool value)
{
    const bool was_visible = IsVisible();
    intern_visible_ = value;
    const nbase::WeakFlag alive = GetWeakFlag();
    if (!value && IsFocused())
        window_->SetFocusControl(nullptr);
    if (alive.expired())
        return;
    if (!IsVisible())
        StopGifPlay();
    if (uia_provider_ && IsVisible() != was_visible)
        uia_provider_->RaiseVisible(IsVisible());
}

void Control::SetEnabled(bool value)
{
    if (enabled_ == value)
        return;
    enabled_ = value;
    // Under the mouse it is hot at once, or whoever follows its hot state is never told that the mouse leaves.
    const bool hot = value && window_ && IsChild(window_->GetHoverControl());
    PrivateSetState(!value ? kDisabled : hot ? kHot : kNormal);
    if (value)
        SetHoverProgress(hot);
    Invalidate();
    if (uia_provider_)
        uia_provider_->RaiseEnabled(value);
    if (!value && IsFocused())
        window_->SetFocusControl(nullptr);
}

bool Control::IsFocused() const
{
    return window_ && window_->GetFocusControl() == this;
}

void Control::ScrollIntoView()
{
    const nbase::WeakFlag alive = GetWeakFlag();
    for (Box* box = GetParent(); box && !alive.expired(); box = box->GetParent())
        if (auto* scrollable = dynamic_cast<ScrollableBox*>(box))
            scrollable->ScrollTo(*this);
}

void Control::SetFocus()
{
    if (!no_focus_ && window_)
        window_->SetFocusControl(this);
}

Control* Control::FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point)
{
    if ((flags & kFindVisible && !IsVisible()) || (flags & kFindEnabled && !IsEnabled()))
        return nullptr;
    if (flags & kFindHitTest && (!IsMouseEnabled() || !item_rect_.Contains(point)))
        return nullptr;
    return find(this);
}

bool Control::IsPointInWithScrollOffset(CPoint point) const
{
    return item_rect_.Contains(point + GetScrollOffset());
}

// ---- Size and place

CSize Control::EstimateSize(CSize available)
{
    if (fixed_size_.cx != kAuto && fixed_size_.cy != kAuto)
        return fixed_size_;
    if (!re_estimate_)
        return estimated_size_;

    CSize size = fixed_size_;
    CSize content;
    if (Image* image = GetEstimateImage()) {
        const UiRect& dest = image->params.dest;
        if (dest.left != -1 && dest.top != -1 && dest.right != -1 && dest.bottom != -1) {
            fixed_size_ = dest.GetSize();
            return fixed_size_;
        }
        if (GetImage(*image))
            content = {image->picture->GetWidth(), image->picture->GetHeight()};
    }
    re_estimate_ = false;
    const CSize text = EstimateText(available, re_estimate_);
    if (size.cx == kAuto)
        size.cx = std::max(content.cx, text.cx);
    if (size.cy == kAuto)
        size.cy = std::max(content.cy, text.cy);
    estimated_size_ = size;
    return size;
}

CSize Control::EstimateText(CSize /*available*/, bool& /*re_estimate*/)
{
    return {};
}

UiRect Control::GetPos(bool with_shadow) const
{
    UiRect rect = item_rect_;
    if (!with_shadow && window_) {
        UiRect shadow = window_->GetShadowCorner();
        rect.Offset(-shadow.left, -shadow.top);
    }
    return rect;
}

void Control::SetPos(UiRect rect)
{
    rect.right = std::max(rect.left, rect.right);
    rect.bottom = std::max(rect.top, rect.bottom);
    if (rect == item_rect_) {
        arrange_pending_ = false;
        return;
    }
    const UiRect before = GetDrawnRect();
    const bool had_place = !item_rect_.IsEmpty();
    item_rect_ = rect;
    const UiRect changed = had_place ? Union(before, GetDrawnRect()) : GetDrawnRect();
    cache_dirty_ = true;
    if (!window_)
        return;
    if (!had_place && uia_provider_ && IsVisible())
        uia_provider_->TellVisible(true); // who asked for it before could not see it

    if (!in_resize_notify_) {
        in_resize_notify_ = true;
        if (!Notify(EventType::PositionChange))
            return;
        in_resize_notify_ = false;
    }
    arrange_pending_ = false;

    if (IsVisible())
        InvalidatePart(changed);
}

UiRect Control::GetMarginOriginal() const
{
    return IsMirror() ? MirrorSides(margin_) : margin_;
}

void Control::SetMargin(UiRect margin, bool forced, bool need_dpi_scale)
{
    if (need_dpi_scale)
        DpiScaler::Instance()->ScaleRect(margin);
    if (IsMirror())
        margin = MirrorSides(margin);
    if (!forced && margin == margin_)
        return;
    margin_ = margin;
    ArrangeAncestor();
}

void Control::SetRenderOffset(CPoint offset)
{
    ChangeLook(render_offset_, offset);
}

void Control::ArrangeOrInvalidate()
{
    if (fixed_size_.cx == kAuto || fixed_size_.cy == kAuto)
        ArrangeAncestor();
    else
        Invalidate();
}

// ---- Texts and data

std::wstring Control::GetToolTipText() const
{
    if (tooltip_text_.empty() && !tooltip_text_id_.empty())
        return LangStrings::Instance()->GetText(tooltip_text_id_);
    return tooltip_text_;
}

void Control::SetToolTipText(const std::wstring& text)
{
    std::wstring lines = text;
    TextUtil::ReplaceAll(L"<n>", L"\r\n", lines);
    if (lines == tooltip_text_)
        return;
    tooltip_text_ = std::move(lines);
    AccessibilityBridge::NameChanged(this);
}

void Control::SetToolTipTextId(const std::wstring& id)
{
    if (id == tooltip_text_id_)
        return;
    tooltip_text_id_ = id;
    AccessibilityBridge::NameChanged(this);
}

std::string Control::GetUTF8ToolTipText() const
{
    return TextUtil::UnicodeToMBCS(GetToolTipText());
}

void Control::SetUTF8ToolTipText(const std::string& text)
{
    SetToolTipText(TextUtil::MBCSToUnicode(text));
}

void Control::SetUTF8ToolTipTextId(const std::string& id)
{
    SetToolTipTextId(TextUtil::MBCSToUnicode(id));
}

void Control::SetToolTipWidth(int width)
{
    tooltip_width_ = DpiScaler::Instance()->ScaleInt(width);
}

std::string Control::GetUTF8DataID() const
{
    return TextUtil::UnicodeToMBCS(data_id_);
}

void Control::SetUTF8DataID(const std::string& id)
{
    data_id_ = TextUtil::MBCSToUnicode(id);
}

UIAControlProvider* Control::GetUIAProvider()
{
    return MakeUIAProvider<UIAControlProvider>();
}

// ---- Look

void Control::SetBkColor2Angle(double angle)
{
    ChangeLook(bk_color2_angle_, IsMirror() ? -angle : angle);
}

namespace {

int Scaled(int value)
{
    return DpiScaler::Instance()->ScaleInt(value);
}

} // namespace

void Control::SetBorderSizeInt(int width)
{
    ChangeLook(border_size_, Scaled(width));
}

void Control::SetBorderSize(UiRect widths)
{
    DpiScaler::Instance()->ScaleRect(widths);
    ChangeLook(border_sizes_, widths);
}

void Control::SetLeftBorderSize(int width)
{
    ChangeLook(border_sizes_.left, Scaled(width));
}

void Control::SetTopBorderSize(int width)
{
    ChangeLook(border_sizes_.top, Scaled(width));
}

void Control::SetRightBorderSize(int width)
{
    ChangeLook(border_sizes_.right, Scaled(width));
}

void Control::SetBottomBorderSize(int width)
{
    ChangeLook(border_sizes_.bottom, Scaled(width));
}

void Control::SetBorderRound(CSize ellipse)
{
    DpiScaler::Instance()->ScaleSize(ellipse);
    ChangeLook(border_round_, ellipse);
}

void Control::SetBoxShadow(const std::wstring& shadow)
{
    if (!box_shadow_)
        box_shadow_ = std::make_unique<BoxShadow>();
    box_shadow_->SetBoxShadowString(shadow);
    Invalidate();
}

StateImageKinds& Control::GetStateImages()
{
    if (!state_images_) {
        state_images_ = std::make_unique<StateImageKinds>();
        state_images_->SetControl(this);
    }
    return *state_images_;
}

StateColors& Control::GetStateColors()
{
    if (!state_colors_) {
        state_colors_ = std::make_unique<StateColors>();
        state_colors_->SetControl(this);
    }
    return *state_colors_;
}

bool Control::HasAnimation(AnimationType type) const
{
    return animations_->GetPlayer(type) != nullptr;
}

bool Control::HasHoverFade() const
{
    return HasAnimation(AnimationType::Hot);
}

void Control::SetFadeHotWhenHot(int state)
{
    if (state == kHot && !HasHoverFade()) // one that runs would stop half way
        animations_->SetFadeHot(true);
}

void Control::SetStateColor(int state, const std::wstring& color)
{
    std::wstring& stored = GetStateColors()[state];
    if (stored == color)
        return;
    SetFadeHotWhenHot(state);
    stored = color;
    Invalidate();
}

std::wstring Control::GetBkImage() const
{
    return bk_image_ ? bk_image_->params.image_string : std::wstring();
}

void Control::SetBkImage(const std::wstring& image)
{
    StopGifPlay();
    if (!bk_image_)
        bk_image_ = std::make_unique<Image>();
    bk_image_->SetImageString(image);
    auto_play_ = bk_image_->params.play_count != 0;
    ArrangeOrInvalidate();
}

void Control::SetLoadingImage(const std::wstring& image)
{
    StopGifPlay();
    if (!loading_image_)
        loading_image_ = std::make_unique<Image>();
    loading_image_->SetImageString(image);
    Invalidate();
}

void Control::SetStateImage(int state, const std::wstring& image)
{
    SetFadeHotWhenHot(state);
    GetStateImages().SetImage(StateImageKinds::kBackground, state, image);
    ArrangeOrInvalidate();
}

std::wstring Control::GetForeStateImage(int state) const
{
    return state_images_ ? state_images_->GetImagePath(StateImageKinds::kForeground, state) : std::wstring();
}

void Control::SetForeStateImage(int state, const std::wstring& image)
{
    SetFadeHotWhenHot(state);
    GetStateImages().SetImage(StateImageKinds::kForeground, state, image);
    Invalidate();
}

Image* Control::GetEstimateImage()
{
    if (bk_image_ && !bk_image_->params.file.empty())
        return bk_image_.get();
    return state_images_ ? state_images_->GetEstimateImage(StateImageKinds::kBackground) : nullptr;
}

// ---- Painting

IRenderContext& Control::GetRenderContext()
{
    if (!render_context_)
        render_context_ = UiResources::CreateRenderContext();
    return *render_context_;
}

void Control::AlphaPaint(IRenderContext& context, const UiRect& update)
{
    if (alpha_ == 0)
        return;
    if (record_paint_rect_) {
        recorded_paint_rect_ = update;
        recorded_render_offset_ = context.GetWindowOrg();
    }
    const UiRect visible = Intersection(update, GetDrawnRect());
    if (visible.IsEmpty() || context.IsClippedOut(visible))
        return;

    if (alpha_ < 255)
        PaintFaded(context, visible);
    else if (use_cache_)
        PaintCached(context, Intersection(update, item_rect_));
    else
        PaintDirect(context, update);
    PaintOutline(context);
}

// The control and its children on a surface of their own, which is then laid over what is there.
void Control::PaintFaded(IRenderContext& context, const UiRect& visible)
{
    const std::unique_ptr<IRenderContext> surface = UiResources::CreateRenderContext();
    surface->Resize(visible.GetWidth(), visible.GetHeight());
    surface->SetRenderTransparent(true);
    surface->SetWindowOrg(visible.GetTopLeft());
    PaintDirect(*surface, visible);
    surface->SetWindowOrg({});
    context.AlphaBlend(visible.left, visible.top, visible.GetWidth(), visible.GetHeight(), *surface, 0, 0,
                       visible.GetWidth(), visible.GetHeight(), static_cast<std::uint8_t>(alpha_));
}

// The control's own picture is kept until it changes; its children are painted over it.
void Control::PaintCached(IRenderContext& context, const UiRect& visible)
{
    IRenderContext& surface = GetRenderContext();
    const bool resized = surface.Resize(GetWidth(), GetHeight());
    if (resized || cache_dirty_) {
        if (!resized)
            surface.Clear();
        surface.SetRenderTransparent(true);
        AutoClip round(surface, {{}, item_rect_.GetSize()}, border_round_.cx, border_round_.cy, HasRoundClip());
        const CPoint origin = surface.SetWindowOrg(item_rect_.GetTopLeft() + render_offset_);
        Paint(surface, item_rect_);
        surface.SetWindowOrg(origin);
        cache_dirty_ = false;
    }
    context.AlphaBlend(visible.left, visible.top, visible.GetWidth(), visible.GetHeight(), surface,
                       visible.left - item_rect_.left, visible.top - item_rect_.top, visible.GetWidth(),
                       visible.GetHeight());
    PaintChild(context, visible);
}

void Control::PaintDirect(IRenderContext& context, UiRect update)
{
    UiRect clip = GetDrawnRect();
    if (box_shadow_ && box_shadow_->HasShadow()) {
        int extent = std::abs(box_shadow_->offset.x) + box_shadow_->blur_size;
        clip.Inflate(extent, extent);
    }
    AutoClip edges(context, clip, clip_);
    AutoClip corners(context, clip, border_round_.cx, border_round_.cy, HasRoundClip());

    // What appears in the update rectangle lies there plus the offset.
    const CPoint origin = context.OffsetWindowOrg(render_offset_);
    update.Offset(render_offset_);
    Paint(context, update);
    PaintChild(context, update);
    context.SetWindowOrg(origin);
}

void Control::PaintOutline(IRenderContext& context)
{
    if (!circle_outline_)
        return;
    const std::wstring& color = state_ == kHot && !hot_outline_color_.empty() ? hot_outline_color_ : outline_color_;
    if (std::uint32_t argb = GetColor(color))
        context.DrawEllipse(item_rect_, static_cast<float>(outline_size_), argb);
}

void Control::Paint(IRenderContext& context, const UiRect& update)
{
    paint_rect_ = Intersection(update, item_rect_);
    if (Intersection(update, GetDrawnRect()).IsEmpty())
        return;
    PaintShadow(context);
    PaintBkColor(context);
    PaintBkImage(context);
    PaintStatusColor(context);
    PaintStatusImage(context);
    PaintText(context);
    PaintBorder(context);
}

void Control::PaintShadow(IRenderContext& context)
{
    if (!box_shadow_ || !box_shadow_->HasShadow())
        return;
    context.DrawBoxShadow(item_rect_, border_round_, box_shadow_->offset, box_shadow_->blur_radius,
                          box_shadow_->blur_size, box_shadow_->spread_size,
                          UiResources::GetTextColor(box_shadow_->color), box_shadow_->exclude);
}

namespace {

bool IsOpaque(std::uint32_t color)
{
    return color >> 24 == 0xFF;
}

} // namespace

void Control::PaintBkColor(IRenderContext& context)
{
    const std::uint32_t color = has_bk_color_ ? GetColor(bk_color_) : 0;
    if (!color)
        return;
    const UiRect& area = IsOpaque(color) ? paint_rect_ : item_rect_;
    if (std::uint32_t color2 = GetColor(bk_color2_))
        context.DrawGradientColor(area, item_rect_, color, color2, bk_color2_angle_);
    else
        context.DrawColor(area, color);
}

void Control::PaintBkImage(IRenderContext& context)
{
    if (bk_image_)
        DrawImage(context, *bk_image_, {}, -1, IsMirror());
}

void Control::PaintStatusColor(IRenderContext& context)
{
    if (state_colors_)
        state_colors_->PaintStateColor(context, paint_rect_, state_);
}

void Control::PaintStatusImage(IRenderContext& context)
{
    if (!state_images_)
        return;
    state_images_->PaintStateImage(StateImageKinds::kBackground, context, state_);
    state_images_->PaintStateImage(StateImageKinds::kForeground, context, state_);
}

UiRect Control::GetBorderWidths() const
{
    if (border_color_.empty())
        return {};
    return border_sizes_ != UiRect() ? border_sizes_ : UiRect(border_size_, border_size_, border_size_, border_size_);
}

void Control::PaintBorder(IRenderContext& context)
{
    const std::uint32_t color = GetColor(border_color_);
    if (!color)
        return;
    const UiRect& item = item_rect_;
    const auto [left, top, right, bottom] = border_sizes_;

    if (left > 0 || top > 0 || right > 0 || bottom > 0) {
        auto vertical = [&](int x, int width) {
            if (width > 0)
                context.DrawLine({x, item.top, x, item.bottom - (width == 1)}, width, color);
        };
        auto horizontal = [&](int y, int width) {
            if (width > 0)
                context.DrawLine({item.left, y, item.right - (width == 1), y}, width, color);
        };
        vertical(item.left + left / 2, left);
        horizontal(item.top + top / 2, top);
        vertical(item.right - (right + 1) / 2, right);
        horizontal(item.bottom - (bottom + 1) / 2, bottom);
        return;
    }
    if (border_size_ <= 0)
        return;
    UiRect line = item;
    line.Deflate(border_size_ / 2, border_size_ / 2);
    line.right -= border_size_ % 2;
    line.bottom -= border_size_ % 2;
    if (HasRoundClip())
        context.DrawRoundRect(line, border_round_, border_size_, color);
    else
        context.DrawRect(line, border_size_, color);
}

void Control::PaintForeColor(IRenderContext& context)
{
    if (std::uint32_t color = GetColor(fore_color_))
        context.DrawColor(IsOpaque(color) ? paint_rect_ : item_rect_, color);
}

void Control::PaintForeImage(IRenderContext& context)
{
    Image image;
    image.SetImageString(GetForeStateImage(kNormal));
    DrawImage(context, image, {}, -1, IsMirror());
}

void Control::GetRecordedPaintRect(UiRect& item, UiRect& paint, CPoint& offset) const
{
    item = item_rect_;
    paint = recorded_paint_rect_;
    offset = recorded_render_offset_;
}

// ---- Pictures

void Control::ResolveImagePath(ImageDrawParams& params) const
{
    static const std::wstring no_folder;
    const std::wstring& folder = window_ ? window_->GetResourcePath() : no_folder;
    if (!params.resolved_full_path.empty() && params.resolved_file == params.file &&
        params.resolved_window_folder == folder)
        return;
    params.resolved_full_path = TextUtil::NormalizeFilePath(UiResources::GetImageFullPath(params.file, folder));
    params.resolved_file = params.file;
    params.resolved_window_folder = folder;
}

bool Control::GetImage(Image& image, int width, int height)
{
    if (image.params.file.empty())
        return false;
    ResolveImagePath(image.params);
    if (!image.picture || image.picture->GetPath() != image.params.resolved_full_path)
        image.picture = UiResources::GetImage(image.params.resolved_full_path, width, height,
                                              ToWeakCallback([this] { Invalidate(); }));
    return image.picture != nullptr;
}

namespace {

bool IsSet(const UiRect& rect)
{
    return rect.left != -1 && rect.top != -1 && rect.right != -1 && rect.bottom != -1;
}

// Such a picture may be kept in the size in which it is drawn; the others are cut into parts by their own pixels.
bool IsDrawnWhole(const ImageDrawParams& params)
{
    return params.auto_size && !IsSet(params.source) && params.corner == UiRect() && !params.has_mirror_corner &&
           !params.xtiled && !params.ytiled;
}

} // namespace

bool Control::DrawImage(IRenderContext& context, Image& image, const std::wstring& modify, int fade, bool mirror)
{
    if (image.params.file.empty())
        return false;

    const ImageDrawParams* params = &image.params;
    ImageDrawParams modified;
    if (!modify.empty()) {
        modified = image.params;
        modified.Parse(modify);
        params = &modified;
    }
    const CSize size = IsDrawnWhole(*params) ? GetImageDest(*params, mirror).GetSize() : CSize();
    if (!GetImage(image, size.cx, size.cy)) {
        image.params.Init(); // not tried again until another one is set
        return false;
    }
    if (auto_play_ && bk_image_ && bk_image_->picture && bk_image_->picture->IsAnimated() && !bk_image_->IsPlaying()) {
        PlayGif();
        return true;
    }
    if (size.cx > 0 && size.cy > 0)
        image.AdjustSvgSize(size.cx, size.cy, ToWeakCallback([this] { Invalidate(); }));

    UiRect destination, source;
    GetImageDestAndSource(*params, image, mirror, destination, source);
    const bool blend = (window_ && window_->IsLayeredWindow()) || image.picture->HasAlpha();
    const UiRect& corner = mirror && params->has_mirror_corner ? params->mirror_corner : params->corner;
    context.DrawImage(paint_rect_, image.GetCurrentBitmap(), blend, destination, source, corner, true,
                      static_cast<std::uint8_t>(fade == -1 ? params->fade : fade), params->xtiled, params->ytiled,
                      params->fullxtiled, params->fullytiled, params->tiled_margin);
    return true;
}

UiRect Control::GetImageDest(const ImageDrawParams& params, bool mirror) const
{
    if (!IsSet(params.dest))
        return item_rect_;
    UiRect dest = params.dest;
    if (mirror)
        dest = {GetWidth() - dest.right, dest.top, GetWidth() - dest.left, dest.bottom};
    dest.Offset(item_rect_.GetTopLeft());
    return dest;
}

void Control::GetImageDestAndSource(const ImageDrawParams& params, const Image& image, bool mirror, UiRect& destination,
                                    UiRect& source) const
{
    destination = GetImageDest(params, mirror);
    source = params.source;
    if (!IsSet(source))
        source = {0, 0, image.picture->GetWidth(), image.picture->GetHeight()};
    if (hot_scale_progress_ > 0 && hot_scale_progress_ <= 100 && hot_image_max_scale_ > 0 &&
        hot_image_max_scale_ != 100 && HasAnimation(AnimationType::HotScale))
        ScaleByHover(destination, source);
}

// The picture grows towards the control's edges; where it has reached one, it is cropped instead, so that it seems to
// grow behind its frame.
void Control::ScaleByHover(UiRect& destination, UiRect& source) const
{
    const double grow = (hot_image_max_scale_ - 100) * hot_scale_progress_ / 100.0;
    const double grow_x = destination.GetWidth() * grow / 100 / 2;
    const double grow_y = destination.GetHeight() * grow / 100 / 2;
    const double half_width = source.GetWidth() / 2.0;
    const double half_height = source.GetHeight() / 2.0;
    const double cropped = 1 - 100 / (100 + grow);

    // out: 1 when the edge moves to larger numbers, -1 when to smaller ones.
    auto move = [&](int& edge, int limit, double by, int out, int& source_edge, double half) {
        if ((limit - edge) * out > by) {
            edge += out * static_cast<int>(std::lround(by));
        } else {
            edge = limit;
            source_edge -= out * static_cast<int>(std::lround(half * cropped));
        }
    };
    move(destination.left, item_rect_.left, grow_x, -1, source.left, half_width);
    move(destination.right, item_rect_.right, grow_x, 1, source.right, half_width);
    move(destination.top, item_rect_.top, grow_y, -1, source.top, half_height);
    move(destination.bottom, item_rect_.bottom, grow_y, 1, source.bottom, half_height);
}

// Runs before the control is seen, so that its photograph is there when it comes into view.
void Control::LoadImageCache()
{
    if (!bk_image_ || !IsDrawnWhole(bk_image_->params))
        return;
    const CSize size = GetImageDest(bk_image_->params, IsMirror()).GetSize();
    if (size.cx > 0 && size.cy > 0 && !bk_image_->params.file.empty() && !GetImage(*bk_image_, size.cx, size.cy))
        bk_image_->params.Init();
}

void Control::UnloadImageCache()
{
    if (bk_image_)
        bk_image_->ClearCache();
}

void Control::ClearImageCache()
{
    if (state_images_)
        state_images_->ClearCache();
    UnloadImageCache();
}

// ---- Animated background pictures

void Control::PlayGif()
{
    auto stop = [this] {
        bk_image_->SetPlaying(false);
        gif_timer_.Cancel();
    };
    auto start_timer = [this](int delay) {
        gif_timer_.Cancel();
        TimerQueue::Instance()->AddTimer(
            gif_timer_.GetWeakFlag(), [this] { PlayGif(); }, delay, TimerQueue::kForever);
    };

    if (!bk_image_)
        return;
    if (!bk_image_->picture || !bk_image_->picture->IsAnimated() || !bk_image_->ContinuePlay()) {
        stop();
        return;
    }

    if (!bk_image_->IsPlaying()) {
        bk_image_->SetCurrentFrame(0);
        const int delay = bk_image_->GetCurrentInterval();
        if (delay == 0) {
            stop();
            return;
        }
        bk_image_->SetPlaying(true);
        start_timer(delay);
    } else {
        const int old_delay = bk_image_->GetCurrentInterval();
        bk_image_->IncrementCurrentFrame();
        const int delay = bk_image_->GetCurrentInterval();
        if (!bk_image_->ContinuePlay()) {
            StopGifPlayForUI(true, kLastFrame);
            return;
        }
        if (old_delay == 0 || delay == 0) {
            stop();
            return;
        }
        if (delay != old_delay)
            start_timer(delay);
    }
    Invalidate();
}

void Control::StopGifPlay(int frame)
{
    if (!bk_image_ || !bk_image_->picture || !bk_image_->picture->IsAnimated())
        return;
    bk_image_->SetPlaying(false);
    gif_timer_.Cancel();
    bk_image_->SetCurrentFrame(GetGifFrameIndex(frame));
    Invalidate();
}

int Control::GetGifFrameIndex(int frame) const
{
    if (!bk_image_)
        return 0;
    if (frame == -1)
        return bk_image_->GetCurrentFrameIndex();
    if (frame == kLastFrame)
        return bk_image_->picture ? std::max(0, bk_image_->picture->GetFrameCount() - 1) : 0;
    return frame;
}

void Control::StopGifPlayForUI(bool broadcast, int frame)
{
    auto_play_ = false;
    StopGifPlay(frame);
    if (!broadcast)
        return;
    EventArgs event(EventType::InternalContextMenu, this); // the number that such handlers know
    gif_events_(&event);
}

} // namespace ui
