// Layout, drawing, and what of it goes to the screen.

#include <algorithm>
#include <utility>

#include "uikit/controls/Box.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

// Beyond this many pieces one walk through the tree for all of them is cheaper.
constexpr std::size_t kMostPieces = 8;

// The focus ring; its corners follow the control's.
constexpr int kRingWidth = 2;
constexpr int kRingGap = 2;
constexpr int kLeastRound = 8;

bool IsSeen(const Control* control)
{
    return control->IsVisible() && control->GetAlpha() > 0;
}

// True when the picture behind the control looks the same wherever it is moved: one colour, nothing else.
bool StandsOnPlainGround(const Control* control, const UiRect& view)
{
    while (control->HasPlainBackground()) {
        const Box* parent = control->GetParent();
        if (!parent || control->GetColor(control->GetBkColor()) >> 24 == 0xFF)
            return true;
        // Children before this one in the list lie below it.
        for (const Control* sibling : parent->GetItems()) {
            if (sibling == control)
                break;
            if (IsSeen(sibling) && !Intersection(sibling->GetPosWithScrollOffset(), view).IsEmpty())
                return false;
        }
        control = parent;
    }
    return false;
}

// Its border and its round corners, which stand still while what is inside moves.
void AddOutline(const Control& control, std::vector<UiRect>& pieces)
{
    const UiRect place = control.GetPosWithScrollOffset();
    const UiRect border = control.GetBorderWidths();
    if (border != UiRect()) {
        pieces.push_back({place.left, place.top, place.left + border.left + 1, place.bottom});
        pieces.push_back({place.left, place.top, place.right, place.top + border.top + 1});
        pieces.push_back({place.right - border.right - 1, place.top, place.right, place.bottom});
        pieces.push_back({place.left, place.bottom - border.bottom - 1, place.right, place.bottom});
    }
    if (control.GetBorderRound() == CSize())
        return;
    const CSize corner(control.GetBorderRound().cx / 2 + border.left + 1,
                       control.GetBorderRound().cy / 2 + border.top + 1);
    for (const int x : {place.left, place.right - corner.cx})
        for (const int y : {place.top, place.bottom - corner.cy})
            pieces.push_back({{x, y}, corner});
}

} // namespace

void Window::SetArrangeNeeded(bool needed)
{
    arrange_needed_ = needed;
    // A control that has no place yet invalidates nothing, but it needs the paint that lays it out.
    const RECT corner{0, 0, 1, 1};
    if (needed && hwnd_)
        platform::InvalidateRect(hwnd_, &corner);
}

void Window::Invalidate(const UiRect& rect)
{
    if (rect.IsEmpty() || !hwnd_)
        return;
    damage_.Add(rect);
    const RECT native = rect;
    platform::InvalidateRect(hwnd_, &native);
}

void Window::InvalidateScreen()
{
    const RECT client = platform::GetClientRect(hwnd_);
    changed_.Add(client);
    platform::InvalidateRect(hwnd_, &client);
}

void Window::SetRenderTransparent(bool transparent)
{
    if (render_context_)
        render_context_->SetRenderTransparent(transparent);
}

void Window::Paint()
{
    if (!hwnd_ || !render_context_)
        return;
    const nbase::WeakFlag alive = GetWeakFlag();
    // A window that fades out keeps its last picture.
    const bool faded_out = closing_ && root_ && !root_->IsVisible();
    const UiRect client = platform::GetClientRect(hwnd_);
    if (root_ && !faded_out && !platform::IsIconic(hwnd_) && !client.IsEmpty()) {
        // What was covered only has to be shown again.
        changed_.Add(Intersection(platform::GetUpdateRect(hwnd_), client));
        Layout();
        if (!alive.expired())
            GiveFocusBack();
        if (alive.expired())
            return;
        platform::ValidateWindow(hwnd_);
        SetArrangeNeeded(arrange_needed_); // what the layout has asked for needs a paint of its own
        Draw();
        if (alive.expired())
            return;
        Present();
    } else {
        platform::ValidateWindow(hwnd_);
    }
    RaiseWindowEvent(EventType::WindowPaint, paint_handlers_);
}

void Window::DrawAhead()
{
    if (!hwnd_ || !render_context_ || !root_)
        return;
    const nbase::WeakFlag alive = GetWeakFlag();
    Layout();
    if (!alive.expired())
        Draw();
    if (alive.expired())
        return;
    platform::ValidateWindow(hwnd_); // counts as a paint, so what has come meanwhile goes before the next one
    platform::InvalidateRect(hwnd_, nullptr);
}

bool Window::GetAutoSize(CSize& size) const
{
    if (!root_ || (root_->GetFixedWidth() != kAuto && root_->GetFixedHeight() != kAuto))
        return false;
    const auto within = [](int length, int low, int high) {
        length = std::max(length, low);
        return high >= 0 ? std::min(length, high) : length;
    };
    const CSize wanted = root_->EstimateSize({99999, 99999});
    // A side that is to be stretched stays as it is.
    if (wanted.cx >= 0)
        size.cx = within(wanted.cx, root_->GetMinWidth(), root_->GetMaxWidth());
    if (wanted.cy >= 0)
        size.cy = within(wanted.cy, root_->GetMinHeight(), root_->GetMaxHeight());
    return true;
}

void Window::Layout()
{
    const nbase::WeakFlag alive = GetWeakFlag();
    if (arrange_needed_ && root_->IsArranged()) {
        const UiRect place = platform::GetWindowRect(hwnd_);
        CSize size = place.GetSize();
        if (GetAutoSize(size) && size != place.GetSize())
            platform::MoveWindow(hwnd_, place.left, place.top, size.cx, size.cy, true);
        if (alive.expired() || !root_)
            return;
    }
    if (std::exchange(arrange_needed_, false)) {
        ++next_layout_;
        const auto wants_layout = [](Control* control) { return control->IsArranged() ? control : nullptr; };
        if (root_->IsArranged())
            root_->SetPos(platform::GetClientRect(hwnd_));
        else
            while (Control* control = root_->FindControl(wants_layout, kFindVisible | kFindMeFirst)) {
                control->SetPos(control->GetPos());
                if (alive.expired() || !root_)
                    return;
            }
    }
    if (!alive.expired() && root_ && std::exchange(first_layout_pending_, false))
        OnFirstLayout();
}

// Draws what was invalidated, piece by piece, into the window's picture.
void Window::Draw()
{
    const UiRect client = platform::GetClientRect(hwnd_);
    if (!root_)
        return;
    if (render_context_->Resize(client.GetWidth(), client.GetHeight()))
        damage_.Add(client);
    // Painting may invalidate anew, for the next picture.
    const Region damage = std::exchange(damage_, Region());
    std::vector<UiRect> pieces = damage.GetRects();
    if (pieces.size() > kMostPieces)
        pieces = {damage.GetBounds()};

    const nbase::WeakFlag alive = GetWeakFlag();
    const CSize round = root_->GetBorderRound() == CSize() ? round_corner_ : root_->GetBorderRound();
    for (UiRect piece : pieces) {
        if (!piece.Intersect(client))
            continue;
        changed_.Add(piece);
        if (layered_ || !root_->IsHasBkColor())
            render_context_->ClearRect(piece);
        const AutoClip clip(*render_context_, piece);
        const AutoClip corners(*render_context_, client, round.cx, round.cy, layered_ && round != CSize());
        root_->Paint(*render_context_, piece);
        root_->PaintChild(*render_context_, piece);
        DrawFocusRing(piece);
    }
}

// Around the control that the keyboard has reached. An edit shows its caret instead.
UiRect Window::GetFocusRing() const
{
    const Control* control = focus_;
    if (!is_by_key_ || !control || !control->IsVisible() || !control->IsKeyboardEnabled() ||
        dynamic_cast<const RichEdit*>(control))
        return {};
    UiRect ring = control->GetPosWithScrollOffset();
    ring.Inflate(kRingGap + kRingWidth, kRingGap + kRingWidth);
    ring.Intersect(root_->GetPos());
    for (const Box* parent = control->GetParent(); parent; parent = parent->GetParent())
        if (parent->IsScrollable())
            ring.Intersect(parent->GetPosWithScrollOffset());
    return ring;
}

void Window::DrawFocusRing(const UiRect& piece)
{
    UiRect ring = GetFocusRing();
    const UiRect visible = Intersection(ring, piece);
    if (visible.IsEmpty())
        return;
    const AutoClip clip(*render_context_, visible);
    // Where there is no room beside the control, the ring lies on it; a side that has scrolled away stays away.
    ring.Union(focus_->GetPosWithScrollOffset());
    ring.Deflate(kRingWidth / 2, kRingWidth / 2);
    CSize round = focus_->GetBorderRound();
    round = {std::max(round.cx, kLeastRound) + 2 * kRingGap, std::max(round.cy, kLeastRound) + 2 * kRingGap};
    render_context_->DrawRoundRect(ring, round, kRingWidth, UiResources::GetTextColor(L"app_default_hot_color"));
}

void Window::Present()
{
    const Surface picture = render_context_->GetBitmap();
    for (const UiRect& piece : std::exchange(changed_, Region()).GetRects())
        platform::PresentSurface(hwnd_, picture.get(), piece, static_cast<std::uint8_t>(window_alpha_));
}

bool Window::ScrollPixels(Control* control, const UiRect& rect, int dx, int dy, const std::vector<UiRect>& fixed)
{
    const UiRect client = platform::GetClientRect(hwnd_);
    if (!render_context_ || arrange_needed_ || first_layout_pending_ ||
        CSize(render_context_->GetWidth(), render_context_->GetHeight()) != client.GetSize() ||
        !StandsOnPlainGround(control, rect))
        return false;

    UiRect view = Intersection(rect, client);
    std::vector<UiRect> over = fixed;
    AddOutline(*control, over);
    for (Control* below = control; Box* parent = below->GetParent(); below = parent) {
        if ((parent != root_ && parent->GetAlpha() < 255) || parent->GetRenderOffset() != CPoint())
            return false;
        view.Intersect(parent->GetPosWithScrollOffset());
        AddOutline(*parent, over);
        // Children further down the list lie on top.
        const std::vector<Control*>& items = parent->GetItems();
        for (auto item = std::find(items.begin(), items.end(), below); item != items.end(); ++item)
            if (*item != below && IsSeen(*item))
                over.push_back((*item)->GetPosWithScrollOffset());
    }
    if (view.IsEmpty())
        return true;

    damage_.Move(view, dx, dy);
    render_context_->Scroll(view, dx, dy);
    const UiRect moved = Intersection(view, {{view.left + dx, view.top + dy}, view.GetSize()});
    Region appeared;
    appeared.Add(view);
    appeared.Remove(moved);
    for (const UiRect& piece : appeared.GetRects())
        damage_.Add(piece);
    for (UiRect piece : over) {
        if (!piece.Intersect(view))
            continue;
        // Where it lies, and where its picture was moved to.
        damage_.Add(piece);
        piece.Offset(dx, dy);
        damage_.Add(Intersection(piece, view));
    }
    // The ring of the focus reaches over the edge of what moves: it is drawn where it is, and gone where it was.
    if (const Control* focus = focus_; is_by_key_ && focus && control->IsChild(focus)) {
        UiRect ring = focus->GetPosWithScrollOffset();
        ring.Inflate(kRingGap + kRingWidth, kRingGap + kRingWidth);
        Invalidate(ring);
        ring.Offset(-dx, -dy);
        Invalidate(ring);
    }
    changed_.Add(view);
    const RECT native = view;
    platform::InvalidateRect(hwnd_, &native);
    return true;
}

void Window::OnFirstLayout()
{
    AnimationPlayer* fade = root_->GetAnimationManager().SetFadeAlpha(true);
    OnFadeInStep(0);
    fade->SetStepCallback(ToWeakCallback([this](int value) { OnFadeInStep(value); }));
    root_->SetFadeVisible(true);
}

void Window::OnFadeInStep(int value)
{
    if (!layered_)
        return;
    // At 0 a window lets clicks through: one that opens would do so for a while on a busy machine.
    window_alpha_ = closing_ ? value : std::max(value, 1);
    InvalidateScreen();
}

} // namespace ui
