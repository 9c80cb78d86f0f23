/*
 * Draws boxes, lines, pictures, text, shadows and blurs into a Cairo image surface held in memory.
 * The surface, its size and the Cairo context on it are replaced together, and with them go the
 * window origin, the clips and a pending Save. Clips form a stack that runs in step with Cairo's
 * own, and a rounded clip also stores the pixels under its corners until it closes. Pictures are
 * cut into pieces that are painted one to one where the sizes agree and scaled otherwise. Shadows
 * and text glows are built as masks without colour, cached across contexts and then painted in the
 * wanted colour.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <tuple>

#include "uikit/core/DpiScaler.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/LruCache.h"
#include "uikit/render/Pixels.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/RenderFactory.h"
#include "uikit/render/TextLayout.h"

namespace ui {

namespace {

// Lines and outlines of odd width lie in the middle of their pixels.
double PixelOffset(int pen_width)
{
    // Cairo's whole coordinates lie between pixels. A line of width 1 at x = 3 would cover 2.5 to
    // 3.5 and leave two half-strength columns; moved by 0.5 it covers 3 to 4, which is one full
    // column.
    return pen_width % 2 != 0 ? 0.5 : 0;
}

// How much of each pixel of a rounded corner is covered, for the top left one; 255 is all of it.
const std::vector<unsigned char>& GetCornerCoverage(int width, int height)
{
    // The table depends on nothing but the corner's size, so all contexts share it, and the 64
    // samples for each pixel are not taken again while the entry is cached.
    static LruCache<std::pair<int, int>, std::vector<unsigned char>> corners(64);
    return corners.Get({width, height}, [&] {
        constexpr int kSteps = 8;
        std::vector<unsigned char> coverage(std::size_t(width) * height);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                int inside = 0;
                for (int step = 0; step < kSteps * kSteps; ++step) {
                    // The ellipse's centre is the lower right end of the box. Both distances are
                    // measured from there to the middle of the sample and in units of the radius,
                    // so one comparison with 1 serves circles and ellipses alike.
                    const double dx = 1 - (x + (step % kSteps + 0.5) / kSteps) / width;
                    const double dy = 1 - (y + (step / kSteps + 0.5) / kSteps) / height;
                    inside += dx * dx + dy * dy <= 1;
                }
                // A corner of 1 x 1 has 52 of its 64 samples inside, which gives 52 * 255 / 64 =
                // 207. With all 64 inside the result is exactly 255, the value by which MixCorners
                // knows a pixel it can leave alone.
                coverage[y * width + x] = static_cast<unsigned char>(inside * 255 / (kSteps * kSteps));
            }
        }
        return coverage;
    });
}

// The shadow's strength at each pixel: nothing at the rim, all of it at 70 % of the way to the centre, then softened.
struct ShadowShape {
    CSize size;
    // Width and height of the whole ellipse; the radii are half of these.
    CSize corner; // of the corner's ellipse
    int blur_radius = 0;
    UiRect hole; // the control itself, under which nothing is painted; empty: no hole

    auto operator<=>(const ShadowShape& other) const { return Key() <=> other.Key(); }
    // Whatever changes the look of the mask has to be listed here. Two shapes with equal keys
    // share one cached mask, so a forgotten field would bring up the shadow of another shape.
    std::array<int, 9> Key() const
    {
        return {size.cx, size.cy, corner.cx, corner.cy, blur_radius, hole.left, hole.top, hole.right, hole.bottom};
    }
};

// Works out one quarter of the mask and mirrors it, then softens the whole and cuts the hole last.
// The result holds one byte of strength for each pixel and no colour. Null if Cairo can't make the
// surface.
Surface MakeShadowMask(const ShadowShape& shape)
{
    const auto [width, height] = shape.size;
    Surface mask(cairo_image_surface_create(CAIRO_FORMAT_A8, width, height), cairo_surface_destroy);
    // Cairo reports a failure through the status of the surface it returns, not by a null pointer.
    // So this has to be asked before the pixels are touched.
    if (cairo_surface_status(mask.get()) != CAIRO_STATUS_SUCCESS)
        return nullptr;
    unsigned char* const pixels = cairo_image_surface_get_data(mask.get());
    const int stride = cairo_image_surface_get_stride(mask.get());
    const double half_width = width / 2.0;
    const double half_height = height / 2.0;
    // Radii of more than half the side are cut, so the centre of the corner's ellipse never lies
    // beyond the middle of the shadow.
    const double radius_x = std::min(shape.corner.cx / 2.0, half_width);
    const double radius_y = std::min(shape.corner.cy / 2.0, half_height);

    // How far a point lies on the way from the centre (0) to the rim (1).
    const auto way_to_rim = [&](double x, double y) {
        // For a plain rectangle the side that is nearer in proportion decides. In a box with half
        // sizes 10 and 20, the point (5, 4) is at max(0.5, 0.2) = 0.5 of the way.
        const double way = std::max(x / half_width, y / half_height);
        const double corner_x = half_width - radius_x;
        const double corner_y = half_height - radius_y;
        // Dividing by the way carries the point out to the rim. If it arrives on a straight
        // stretch, the simple answer holds. The test for 0 has to stand before the divisions, as
        // the exact centre has no direction.
        if (radius_x <= 0 || radius_y <= 0 || way == 0 || x / way <= corner_x || y / way <= corner_y)
            return way;
        // The ray through the point leaves through the corner's ellipse.
        const double a = x * x / (radius_x * radius_x) + y * y / (radius_y * radius_y);
        // The factor t that carries the point to the ellipse solves a*t*t - 2*b*t + c = 0. The
        // larger solution is the outer crossing, and the way is 1 / t. With half sizes and radii
        // of 10 the corner's centre is 0, so b = 0 and c = -1; the point (3, 4) has a = 0.25 and
        // lies at 0.25 / 0.5 = 0.5. The max keeps rounding from putting a negative number under
        // the root.
        const double b = x * corner_x / (radius_x * radius_x) + y * corner_y / (radius_y * radius_y);
        const double c = corner_x * corner_x / (radius_x * radius_x) + corner_y * corner_y / (radius_y * radius_y) - 1;
        return a / (b + std::sqrt(std::max(0.0, b * b - a * c)));
    };
    // Rounding up takes in the middle row and column of odd sizes. At a width of 5, x runs from 0
    // to 2 and its mirror from 4 to 2, and the pixels' centres are 2, 1 and 0 away from the
    // middle.
    for (int y = 0; y < (height + 1) / 2; ++y) {
        unsigned char* const row = pixels + y * stride;
        for (int x = 0; x < (width + 1) / 2; ++x) {
            // At 0.3 of the way from the centre this reaches (1 - 0.3) / 0.7 = 1, and anything
            // further in is cut to 1. Halfway down the slope, at 0.65, it is 0.5 and is stored as
            // 127.
            const double strength = (1 - way_to_rim(half_width - x - 0.5, half_height - y - 0.5)) / 0.7;
            row[x] = row[width - 1 - x] = static_cast<unsigned char>(std::clamp(strength, 0.0, 1.0) * 255);
        }
        std::memcpy(pixels + (height - 1 - y) * stride, row, width);
    }
    // The bytes were written without Cairo's knowledge, so it has to be told before it draws on
    // the mask again.
    cairo_surface_mark_dirty(mask.get());

    BlurPixels(mask.get(), {{0, 0}, shape.size}, shape.blur_radius);
    // The hole comes after the blur, so its edge stays sharp and no shadow flows back into it.
    // CLEAR empties just the inside of the filled path, whatever the source is.
    if (!shape.hole.IsEmpty()) {
        const CairoPtr cairo(cairo_create(mask.get()));
        cairo_set_operator(cairo.get(), CAIRO_OPERATOR_CLEAR);
        AddRoundRect(cairo.get(), shape.hole.left, shape.hole.top, shape.hole.GetWidth(), shape.hole.GetHeight(),
                     shape.corner.cx / 2.0, shape.corner.cy / 2.0);
        cairo_fill(cairo.get());
    }
    return mask;
}

// A linear gradient across a rectangle: 0 degrees run from its bottom to its top, 90 from left to right.
PatternPtr MakeGradient(const UiRect& rect, ARGB color1, ARGB color2, double angle)
{
    // The sine of pi comes out as a tiny number instead of 0. Without this, a gradient at a right
    // angle would be tilted by a trace.
    const auto direction = [](double value) { return std::abs(value) < 0.000001 ? 0 : value; };
    const double radians = angle * std::numbers::pi / 180;
    // The direction as a vector of length 1, with y running down. At 180 degrees it is (0, 1),
    // from top to bottom.
    const double s = direction(std::sin(radians));
    const double c = direction(-std::cos(radians));
    const double corners[] = {rect.left * s + rect.top * c, rect.right * s + rect.top * c,
                              rect.left * s + rect.bottom * c, rect.right * s + rect.bottom * c};
    // The corners are projected onto the direction; the least and the greatest value are where the
    // colours begin and end, so the gradient just spans the rectangle at any angle. At 0 degrees
    // with top 10 and bottom 30 the projections are -10 and -30, and the gradient runs from y = 30
    // up to y = 10.
    const auto [low, high] = std::minmax_element(std::begin(corners), std::end(corners));

    PatternPtr gradient(cairo_pattern_create_linear(s * *low, c * *low, s * *high, c * *high));
    // Outside the rectangle the gradient starts over with the first colour. This shows when the
    // filled area is larger than the one the gradient was made for.
    cairo_pattern_set_extend(gradient.get(), CAIRO_EXTEND_REPEAT);
    double offset = 0;
    for (const ARGB color : {color1, color2}) {
        cairo_pattern_add_color_stop_rgba(gradient.get(), offset++, (color >> 16 & 0xFF) / 255.0,
                                          (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0, (color >> 24) / 255.0);
    }
    return gradient;
}

// Two kinds of coordinates meet here. What goes through Cairo counts from the window origin and
// obeys the clips; what touches the pixels directly counts from the surface's corner and knows
// neither, so such a method has to convert with ToPixels if its callers speak in window
// coordinates.
class RenderContext_Cairo : public IRenderContext {
public:
    RenderContext_Cairo() { SetSurface(CreateSurface(1, 1), {}); }

    cairo_t* GetDC() override { return cairo_.get(); }
    // Shares the pixels and doesn't copy them, so later drawing shows in the returned surface too.
    // Null while the size is 0 x 0.
    Surface GetBitmap() const override { return size_.cx > 0 ? surface_ : nullptr; }
    unsigned char* GetBits() override { return size_.cx > 0 ? cairo_image_surface_get_data(surface_.get()) : nullptr; }
    int GetWidth() const override { return size_.cx; }
    int GetHeight() const override { return size_.cy; }

    // True only if a new surface was made; false means either that the size was already right and
    // the content stays, or that there was no memory for it. In the second case the context falls
    // back to its empty state with one pixel, and GetBitmap gives null. Sizes below 1 count as 1.
    // The old content isn't carried over.
    bool Resize(int width, int height) override
    {
        const CSize size(std::max(width, 1), std::max(height, 1));
        if (size == size_)
            return false;
        Surface surface = CreateSurface(size.cx, size.cy);
        // Asked before the call below, because the order in which arguments are evaluated isn't
        // fixed and the surface may already have been moved away.
        const bool made = surface != nullptr;
        SetSurface(made ? std::move(surface) : CreateSurface(1, 1), made ? size : CSize());
        return made;
    }

    void Clear() override { ClearRect({{0, 0}, size_}); }

    // Goes straight to the surface, so the rectangle counts from its corner and open clips don't
    // hold it back.
    void ClearRect(const UiRect& rect) override { ClearSurfaceAlpha(surface_, rect, 0); }

    // Takes over size and pixels, but not the clips, the window origin or the two switches. If
    // there is nothing to copy or no surface can be made, the copy is an empty context, not null.
    std::unique_ptr<IRenderContext> Clone() override
    {
        auto copy = std::make_unique<RenderContext_Cairo>();
        if (size_.cx > 0 && copy->Resize(size_.cx, size_.cy))
            copy->BitBlt(0, 0, size_.cx, size_.cy, *this, 0, 0);
        return copy;
    }

    Surface DetachBitmap() override
    {
        // The handle has to be fetched first, since SetSurface sets the size to 0 x 0 and
        // GetBitmap would then give null. The context is empty afterwards, so the next Resize
        // makes a new surface even for the same size.
        Surface detached = GetBitmap();
        SetSurface(CreateSurface(1, 1), {});
        return detached;
    }

    void Scroll(const UiRect& area, int dx, int dy) override
    {
        // Only pixels that start and end within the area are moved; the strip that becomes free
        // keeps its old content for the caller to repaint. With rows 0 to 100 and dy = -10, rows 0
        // to 90 are filled from rows 10 to 100.
        const UiRect all = Intersection(area, {{0, 0}, size_});
        UiRect to = all;
        to.Offset(dx, dy);
        if (!to.Intersect(all))
            return;
        cairo_surface_flush(surface_.get());
        const std::ptrdiff_t stride = cairo_image_surface_get_stride(surface_.get());
        unsigned char* const pixels = cairo_image_surface_get_data(surface_.get()) + to.left * 4;
        for (int i = 0; i < to.GetHeight(); ++i) {
            const int y = dy > 0 ? to.bottom - 1 - i : to.top + i; // no row is overwritten before it has moved
            // With dy = 0, source and target overlap within one row, which memmove allows and
            // memcpy doesn't.
            std::memmove(pixels + y * stride, pixels + (y - dy) * stride - dx * 4, to.GetWidth() * 4);
        }
        cairo_surface_mark_dirty_rectangle(surface_.get(), to.left, to.top, to.GetWidth(), to.GetHeight());
    }

    void ClearAlpha(const UiRect& rect, int alpha) override { ClearSurfaceAlpha(surface_, rect, alpha); }
    void RestoreAlpha(const UiRect& rect, const UiRect& corner) override { MakeSurfaceOpaque(surface_, rect, corner); }
    void RestoreAlpha(const UiRect& rect, const UiRect& corner, int alpha) override
    {
        RestoreSurfaceAlpha(surface_, rect, corner, alpha);
    }

    bool IsRenderTransparent() const override { return transparent_; }
    bool SetRenderTransparent(bool transparent) override { return std::exchange(transparent_, transparent); }

    // Remembers the height of the stack with its own state included. If two clips are open, the
    // result is 3; whatever is opened later lies above it.
    int Save() override
    {
        PushState({});
        saved_ = static_cast<int>(states_.size());
        return saved_;
    }
    void Restore() override
    {
        // Closes the clips opened since Save and then the state of Save itself, each through
        // PopState, so rounded corners are mixed in as usual. With saved_ = 3 and six states, four
        // are closed and two remain. Without an open Save nothing happens.
        while (saved_ > 0 && static_cast<int>(states_.size()) >= saved_)
            PopState();
        saved_ = 0;
    }

    CPoint OffsetWindowOrg(CPoint offset) override { return SetWindowOrg(GetWindowOrg() + offset); }
    // Replaces the whole transformation instead of adding to it. The old origin is returned so
    // that a caller can set it back. An origin set inside a clip ends with that clip, since Cairo
    // restores the transformation too.
    CPoint SetWindowOrg(CPoint origin) override
    {
        const CPoint old = GetWindowOrg();
        cairo_matrix_t matrix;
        cairo_matrix_init_translate(&matrix, -origin.x, -origin.y);
        cairo_set_matrix(cairo_.get(), &matrix);
        return old;
    }
    CPoint GetWindowOrg() const override
    {
        cairo_matrix_t matrix;
        cairo_get_matrix(cairo_.get(), &matrix);
        return {static_cast<int>(-matrix.x0), static_cast<int>(-matrix.y0)};
    }

    void SetClip(const UiRect& rect) override
    {
        // The state has to be pushed before the clip is set, or PopState couldn't take the clip
        // away again. Cairo can only narrow a clip, so the new one is the overlap with those
        // already open.
        PushState({});
        ClipTo(rect);
    }
    // The corners are kept as they are now and mixed back in when the clip closes. So everything inside is drawn at
    // full speed, and a pile of layers has one clean edge.
    void SetRoundClip(const UiRect& rect, int width, int height) override
    {
        // Half the ellipse's size is the radius, held to half the rectangle so that the four
        // corners never overlap. A 30 x 10 rectangle with 20 x 20 ellipses gets corners of 10 x 5.
        // The inner max keeps the upper bound from falling below 0, which std::clamp doesn't
        // allow.
        State state;
        state.corner = {std::clamp(width / 2, 0, std::max(0, rect.GetWidth() / 2)),
                        std::clamp(height / 2, 0, std::max(0, rect.GetHeight() / 2))};
        // Fixed in pixels now, because the window origin may be another one by the time the clip
        // closes.
        state.rect = ToPixels(rect);
        PushState(state);
        ClipTo(rect);
        if (state.corner.cx > 0 && state.corner.cy > 0)
            KeepCorners(states_.back());
    }
    // Closes the state opened last, whichever method opened it; on an empty stack it does nothing.
    void ClearClip() override
    {
        if (!states_.empty())
            PopState();
    }
    bool IsClippedOut(const UiRect& rect) const override
    {
        // Cairo gives the extents in the current coordinates, so they compare directly with the
        // rectangle. They are the box around the clip, and a rectangle that merely touches its
        // edge counts as outside.
        double left, top, right, bottom;
        cairo_clip_extents(cairo_.get(), &left, &top, &right, &bottom);
        return rect.IsEmpty() || rect.right <= left || rect.left >= right || rect.bottom <= top || rect.top >= bottom;
    }

    void SetDisablePaint(bool disable) override { disabled_ = disable; }

    bool BitBlt(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y) override
    {
        if (disabled_)
            return false;
        // SOURCE replaces the pixels together with their alpha, whereas OVER in AlphaBlend lays
        // the picture on top of what is there.
        return Copy({{x, y}, {width, height}}, source, {{source_x, source_y}, {width, height}}, CAIRO_OPERATOR_SOURCE,
                    255);
    }
    bool StretchBlt(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y,
                    int source_width, int source_height) override
    {
        return Copy({{x, y}, {width, height}}, source, {{source_x, source_y}, {source_width, source_height}},
                    CAIRO_OPERATOR_SOURCE, 255);
    }
    bool AlphaBlend(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y,
                    int source_width, int source_height, std::uint8_t alpha) override
    {
        return Copy({{x, y}, {width, height}}, source, {{source_x, source_y}, {source_width, source_height}},
                    CAIRO_OPERATOR_OVER, alpha);
    }

    void DrawImage(const UiRect& paint_rect, const Surface& bitmap, bool alpha_channel, const UiRect& dest,
                   const UiRect& source, const UiRect& corners, bool image_scaled, std::uint8_t fade, bool xtiled,
                   bool ytiled, bool fullxtiled, bool fullytiled, int tiled_margin) override;
    void DrawRotatedImage(const Surface& bitmap, CPoint picture_center, CPoint turn_center, double degrees) override
    {
        if (disabled_ || !bitmap)
            return;
        const CairoState state(cairo_.get());
        const CSize size = GetSurfaceSize(bitmap);
        // Moving the zero point to the turning point first makes the rotation go around it; the
        // picture is then placed relative to that point. If both centres are the same, a picture
        // of 20 x 10 starts at (-10, -5). As y runs down, positive degrees turn clockwise.
        cairo_translate(cairo_.get(), turn_center.x, turn_center.y);
        cairo_rotate(cairo_.get(), degrees * std::numbers::pi / 180);
        cairo_set_source_surface(cairo_.get(), bitmap.get(), picture_center.x - turn_center.x - size.cx / 2.0,
                                 picture_center.y - turn_center.y - size.cy / 2.0);
        cairo_paint(cairo_.get());
    }

    void DrawColor(const UiRect& rect, const std::wstring& color_name, std::uint8_t alpha) override
    {
        if (!color_name.empty())
            DrawColor(rect, UiResources::GetTextColor(color_name), alpha);
    }
    void DrawColor(const UiRect& rect, ARGB color, std::uint8_t alpha) override
    {
        color = WithAlpha(color, alpha);
        if (disabled_ || color >> 24 == 0 || rect.IsEmpty())
            return;
        SetSource(cairo_.get(), color);
        FillRect(rect);
    }
    void DrawGradientColor(const UiRect& rect, const UiRect& gradient_rect, const std::wstring& color_name1,
                           const std::wstring& color_name2, double angle, std::uint8_t alpha) override
    {
        // With one name missing, joining the two yields the other one, and its plain colour is
        // drawn. With both missing the joined name is empty, and DrawColor draws nothing.
        if (color_name1.empty() || color_name2.empty())
            return DrawColor(rect, color_name1 + color_name2, alpha);
        DrawGradientColor(rect, gradient_rect, UiResources::GetTextColor(color_name1),
                          UiResources::GetTextColor(color_name2), angle, alpha);
    }
    void DrawGradientColor(const UiRect& rect, const UiRect& gradient_rect, ARGB color1, ARGB color2, double angle,
                           std::uint8_t alpha) override
    {
        if (disabled_ || rect.IsEmpty())
            return;
        const PatternPtr gradient =
            MakeGradient(gradient_rect, WithAlpha(color1, alpha), WithAlpha(color2, alpha), angle);
        // Cairo holds its own reference to the source, so the pattern may be released at the end
        // of this method.
        cairo_set_source(cairo_.get(), gradient.get());
        FillRect(rect);
    }

    void DrawLine(const IPen& pen, int x1, int y1, int x2, int y2) override
    {
        const double offset = PixelOffset(pen.GetWidth());
        cairo_move_to(cairo_.get(), x1 + offset, y1 + offset);
        cairo_line_to(cairo_.get(), x2 + offset, y2 + offset);
        Stroke(pen);
    }
    // A line of one pixel has its last point too; wider ones end at it.
    void DrawLine(const UiRect& rect, int width, ARGB color) override
    {
        // Upright and level lines are filled as rectangles, so their edges fall on whole pixels.
        // At x = 10 a width of 3 covers 9 to 12. At width 1 a line from 5 to 8 covers the rows 5,
        // 6, 7 and 8, and one whose ends coincide is a single pixel.
        const int end = width == 1 ? 1 : 0;
        const int before = width / 2;
        if (rect.left == rect.right)
            return DrawColor({rect.left - before, rect.top, rect.left - before + width, rect.bottom + end}, color, 255);
        if (rect.top == rect.bottom)
            return DrawColor({rect.left, rect.top - before, rect.right + end, rect.top - before + width}, color, 255);
        if (disabled_ || width < 1)
            return;
        cairo_move_to(cairo_.get(), rect.left + PixelOffset(width), rect.top + PixelOffset(width));
        cairo_line_to(cairo_.get(), rect.right + PixelOffset(width), rect.bottom + PixelOffset(width));
        Stroke(width, color);
    }
    void DrawBezier(const IPen& pen, int x1, int y1, int x2, int y2, int x3, int y3, int x4, int y4) override
    {
        const double offset = PixelOffset(pen.GetWidth());
        cairo_move_to(cairo_.get(), x1 + offset, y1 + offset);
        cairo_curve_to(cairo_.get(), x2 + offset, y2 + offset, x3 + offset, y3 + offset, x4 + offset, y4 + offset);
        Stroke(pen);
    }
    void DrawRect(const UiRect& rect, int width, ARGB color) override
    {
        // The outline straddles the rectangle's edge, with the odd pixel to the right and below:
        // width 3 reaches 1 out at the left and top and 2 at the right and bottom.
        const int before = width / 2;
        const int after = width - before;
        const UiRect outer(rect.left - before, rect.top - before, rect.right + after, rect.bottom + after);
        // The upper and lower bars take the corners and the side bars only what lies between them,
        // so a translucent colour isn't laid twice there. The min and max keep the upper and lower
        // bar apart when the rectangle is lower than the line is wide.
        const int inner_top = std::min(outer.top + width, outer.bottom);
        const int inner_bottom = std::max(outer.bottom - width, inner_top);
        DrawColor({outer.left, outer.top, outer.right, inner_top}, color, 255);
        DrawColor({outer.left, inner_bottom, outer.right, outer.bottom}, color, 255);
        DrawColor({outer.left, inner_top, outer.left + width, inner_bottom}, color, 255);
        DrawColor({outer.right - width, inner_top, outer.right, inner_bottom}, color, 255);
    }
    void DrawRoundRect(const UiRect& rect, CSize round_size, int width, ARGB color) override
    {
        if (disabled_ || width < 1)
            return;
        const double offset = PixelOffset(width);
        AddRoundRect(cairo_.get(), rect.left + offset, rect.top + offset, rect.GetWidth(), rect.GetHeight(),
                     round_size.cx / 2.0, round_size.cy / 2.0);
        Stroke(width, color);
    }
    void FillRoundRect(const UiRect& rect, CSize round_size, ARGB color) override
    {
        if (disabled_)
            return;
        AddRoundRect(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), round_size.cx / 2.0,
                     round_size.cy / 2.0);
        SetSource(cairo_.get(), color);
        cairo_fill(cairo_.get());
    }
    void DrawEllipse(const UiRect& rect, float pen_width, ARGB color) override
    {
        // This pen stays within the rectangle: at 0 to 20 with a pen of 2, the path runs from 1 to
        // 19 and the ink fills 0 to 20.
        const double half = pen_width / 2;
        AddEllipse(cairo_.get(), rect.left + half, rect.top + half, rect.GetWidth() - pen_width,
                   rect.GetHeight() - pen_width);
        Stroke(pen_width, color);
    }
    void DrawEllipse(const UiRect& rect, int pen_width, ARGB color) override
    {
        // Here the path follows the rectangle's edge itself, so half of the pen lies outside: 0 to
        // 20 with a pen of 2 is inked from -1 to 21.
        const double offset = PixelOffset(pen_width);
        AddEllipse(cairo_.get(), rect.left + offset, rect.top + offset, rect.GetWidth(), rect.GetHeight());
        Stroke(pen_width, color);
    }
    void FillEllipse(const UiRect& rect, ARGB color) override
    {
        AddEllipse(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
        SetSource(cairo_.get(), color);
        Finish(cairo_fill);
    }
    void DrawArc(const UiRect& rect, float start_angle, float sweep_angle, float pen_width, ARGB color, ARGB color2,
                 const UiRect& gradient_rect) override
    {
        // The arc continues from the current point, so a leftover path would be joined to it by a
        // line.
        cairo_new_path(cairo_.get());
        AddArc(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), start_angle, sweep_angle);
        // The two colours run from top to bottom of the gradient's rectangle. A second colour of 0
        // stands for no gradient at all, and the first one is used alone.
        const PatternPtr gradient = MakeGradient(gradient_rect, color, color2, 180);
        if (color2 != 0)
            cairo_set_source(cairo_.get(), gradient.get());
        else
            SetSource(cairo_.get(), color);
        StrokeSource(pen_width);
    }
    void DrawPath(const IPath& path, const IPen& pen) override
    {
        path.Apply(cairo_.get());
        Stroke(pen);
    }
    void FillPath(const IPath& path, const IBrush& brush) override
    {
        path.Apply(cairo_.get());
        brush.Apply(cairo_.get());
        Finish(cairo_fill);
        // Back to Cairo's default, so that a rule set for this path doesn't carry over to later
        // fills.
        cairo_set_fill_rule(cairo_.get(), CAIRO_FILL_RULE_WINDING);
    }

    void DrawBoxShadow(const UiRect& rect, CSize round_size, CPoint offset, int blur_radius, int blur_size,
                       int /*spread_size*/, ARGB color, bool exclude) override
    {
        // The mask covers the box moved by the offset and grown by the blur size. For a box from
        // (10, 10) to (110, 50), an offset of (0, 2) and a blur size of 8, it spans (2, 4) to
        // (118, 60).
        UiRect shadow = rect;
        shadow.Offset(offset);
        shadow.Inflate(blur_size, blur_size);
        if (disabled_ || shadow.IsEmpty() || color >> 24 == 0 || IsClippedOut(shadow))
            return;
        ShadowShape shape{shadow.GetSize(), round_size, blur_radius, {}};
        // The hole is given in the mask's own coordinates; in the example above it lies from (8,
        // 6) to (108, 46). Colour and position stay out of the shape, so equal boxes anywhere
        // share one mask.
        if (exclude) {
            shape.hole = rect;
            shape.hole.Offset(-shadow.left, -shadow.top);
        }
        static LruCache<ShadowShape, Surface> masks(32);
        const Surface& mask = masks.Get(shape, [&] { return MakeShadowMask(shape); });
        if (!mask)
            return;
        SetSource(cairo_.get(), color);
        cairo_mask_surface(cairo_.get(), mask.get(), shadow.left, shadow.top);
    }

    void Blur(const UiRect& rect, int radius) override
    {
        // Works on the pixels themselves, so the rectangle is converted first and open clips don't
        // limit the result.
        if (!disabled_)
            BlurPixels(surface_.get(), ToPixels(rect), radius);
    }

    void DrawText(const UiRect& rect, const std::wstring& text, ARGB color, const std::wstring& font_id,
                  const std::optional<FontVariantKey>& font_key, unsigned format, float line_spacing,
                  std::uint8_t alpha, bool line_limit, bool fill_path) override
    {
        color = WithAlpha(color, alpha);
        if (disabled_ || color >> 24 == 0)
            return;
        SetSource(cairo_.get(), color);
        ShowText(rect, text, font_id, font_key, {format, line_spacing, line_limit}, fill_path);
    }
    void DrawGradientText(const UiRect& rect, const std::wstring& text, ARGB color1, ARGB color2, double angle,
                          const std::wstring& font_id, const std::optional<FontVariantKey>& font_key, unsigned format,
                          float line_spacing, std::uint8_t alpha, bool line_limit, bool fill_path) override
    {
        if (disabled_)
            return;
        // The first colour's alpha serves both.
        const ARGB strength = WithAlpha(color1, alpha) & 0xFF000000;
        // The gradient spans the whole rectangle, not just the letters, so a short text may show
        // only part of the colours.
        const PatternPtr gradient =
            MakeGradient(rect, strength | (color1 & 0xFFFFFF), strength | (color2 & 0xFFFFFF), angle);
        cairo_set_source(cairo_.get(), gradient.get());
        ShowText(rect, text, font_id, font_key, {format, line_spacing, line_limit}, fill_path);
    }
    void DrawTextGlow(const UiRect& rect, const std::wstring& text, ARGB glow_color, int radius, CPoint offset,
                      const std::wstring& font_id, const std::optional<FontVariantKey>& font_key, unsigned format,
                      float line_spacing, std::uint8_t alpha, bool line_limit) override;

    UiRect MeasureText(const std::wstring& text, const std::wstring& font_id, unsigned format, float line_spacing,
                       int width) override
    {
        float line_height = 0;
        int line_count = 1;
        return MeasureTextLines(text, font_id, format, line_spacing, width, line_height, line_count);
    }
    UiRect MeasureTextLines(const std::wstring& given, const std::wstring& font_id, unsigned format, float line_spacing,
                            int width, float& line_height, int& line_count) override
    {
        const Font& font = FindFont(font_id, std::nullopt);
        line_height = static_cast<float>(font.GetLineHeight());
        line_count = 1;
        if (given.empty())
            return {0, 0, 1, 1};
        const bool single = format & DT_SINGLELINE;
        const std::wstring text = single ? OnSingleLine(given) : given;
        // Laid out without a limit first, which gives the natural width; only a text that is too
        // wide and may wrap is laid out again with the limit. The pointer then moves to the second
        // layout, and the first isn't used any more.
        const TextLayout* layout = &GetTextLayout(text, font);
        const bool limited = width > 0;
        int text_width = layout->GetWidth();
        if (limited && text_width > width && !single)
            layout = &GetTextLayout(text, font, {width, true});
        // A single line that doesn't fit is reported at the limit: 300 pixels of text with a width
        // of 200 give a rectangle 201 wide.
        text_width = limited ? std::min(layout->GetWidth(), width) : text_width;
        line_count = static_cast<int>(layout->GetLines().size());
        // Gaps lie between the lines only. Three lines of 20 with a gap of 4 make 3 * 20 + 2 * 4 =
        // 68, and the rectangle is one pixel larger each way.
        const int text_height = line_count * font.GetLineHeight() + (line_count - 1) * GetLineGap(font, line_spacing);
        return {0, 0, text_width + 1, text_height + 1};
    }
    std::vector<std::wstring> SplitTextLines(const std::wstring& text, const std::wstring& font_id, int width) override;

private:
    // A saved state of the Cairo context. That of a rounded clip knows what lay under its corners.
    struct State {
        UiRect rect; // in pixels
        // The radii in pixels; 0 x 0 for Save and for a plain clip.
        CSize corner;
        std::size_t kept = 0; // where its pixels begin in kept_corners_
    };

    void SetSurface(Surface surface, CSize size)
    {
        // The states are dropped without being restored, because the Cairo context they belong to
        // goes as well. Corners kept for open clips are forgotten and not mixed into the new
        // surface. A pointer from GetDC is no longer valid after this.
        states_.clear();
        kept_corners_.clear();
        saved_ = 0;
        surface_ = std::move(surface);
        size_ = size;
        cairo_.reset(cairo_create(surface_.get()));
    }

    UiRect ToPixels(UiRect rect) const
    {
        // With the origin at (100, 50), a left edge of 120 is pixel column 20.
        const CPoint origin = GetWindowOrg();
        rect.Offset(-origin.x, -origin.y);
        return rect;
    }

    void PushState(const State& state)
    {
        // Each entry of states_ stands for one cairo_save, so the two have to grow and shrink
        // together. The start of the kept pixels is set here, whatever the given state says, so
        // pixels added from now on belong to this state.
        cairo_save(cairo_.get());
        states_.push_back(state);
        states_.back().kept = kept_corners_.size();
    }
    void PopState()
    {
        cairo_restore(cairo_.get());
        // More pixels than at the push means that KeepCorners stored some. As the inner clip
        // closes first, its pixels are at the end of the list, and cutting the list back to the
        // start of this state leaves those of the outer clips whole.
        if (kept_corners_.size() > states_.back().kept)
            MixCorners(states_.back());
        kept_corners_.resize(states_.back().kept);
        states_.pop_back();
    }
    void ClipTo(const UiRect& rect)
    {
        // The path is emptied first, or leftovers would widen the clip; cairo_clip uses up the new
        // one. A negative size counts as 0, which gives a clip that lets nothing through.
        cairo_new_path(cairo_.get());
        cairo_rectangle(cairo_.get(), rect.left, rect.top, std::max(0, rect.GetWidth()), std::max(0, rect.GetHeight()));
        cairo_clip(cairo_.get());
    }

    // Calls the function for each pixel of the corners that lies on the surface, with its place in the coverage.
    template <typename Function>
    void ForEachCornerPixel(const State& state, Function function)
    {
        // The order of the visits matters: KeepCorners stores pixels without their places and
        // MixCorners reads them back by position alone. Both must go through the same pixels in
        // the same order. State and surface size stay the same in between, since a new surface
        // clears the states.
        const auto [width, height] = state.corner;
        auto* const pixels = cairo_image_surface_get_data(surface_.get());
        const std::ptrdiff_t stride = cairo_image_surface_get_stride(surface_.get());
        for (int corner = 0; corner < 4; ++corner) {
            const bool right = corner % 2 != 0;
            const bool bottom = corner / 2 != 0;
            const int left = right ? state.rect.right - width : state.rect.left;
            const int top = bottom ? state.rect.bottom - height : state.rect.top;
            const UiRect box = Intersection({{left, top}, {width, height}}, {{0, 0}, size_});
            for (int y = box.top; y < box.bottom; ++y) {
                for (int x = box.left; x < box.right; ++x) {
                    // The table describes the top left corner, so the others count from their own
                    // outer edges. With a right edge of 100 and a width of 4, x = 99 is column 0
                    // and x = 96 is column 3. Counting starts at the uncut corner, so a corner
                    // partly off the surface still meets its right places.
                    const int column = right ? left + width - 1 - x : x - left;
                    const int row = bottom ? top + height - 1 - y : y - top;
                    function(reinterpret_cast<std::uint32_t*>(pixels + y * stride) + x, row * width + column);
                }
            }
        }
    }
    void KeepCorners(const State& state)
    {
        double left, top, right, bottom;
        // With nothing kept, PopState leaves out the mixing as well.
        cairo_clip_extents(cairo_.get(), &left, &top, &right, &bottom);
        if (left >= right || top >= bottom)
            return; // nothing will be drawn
        // Drawing that Cairo still holds back must reach the memory before it is read directly.
        cairo_surface_flush(surface_.get());
        ForEachCornerPixel(state, [this](const std::uint32_t* pixel, int) { kept_corners_.push_back(*pixel); });
    }
    void MixCorners(const State& state)
    {
        const std::vector<unsigned char>& coverage = GetCornerCoverage(state.corner.cx, state.corner.cy);
        const std::uint32_t* kept = kept_corners_.data() + state.kept;
        cairo_surface_flush(surface_.get());
        ForEachCornerPixel(state, [&](std::uint32_t* pixel, int place) {
            // Taken before the early return below, so that the list stays in step with the pixels
            // that are skipped.
            const std::uint32_t below = *kept++;
            const std::uint32_t covered = coverage[place];
            if (covered == 255 || below == *pixel)
                return;
            std::uint32_t mixed = 0;
            // Each of the four bytes is mixed alike, alpha too, which works because Cairo stores
            // colours already multiplied by alpha. The 127 rounds to the nearest value: 200 drawn
            // over 100 at a coverage of 207 gives (41400 + 4800 + 127) / 255 = 181.
            for (int shift = 0; shift < 32; shift += 8)
                mixed |= ((*pixel >> shift & 0xFF) * covered + (below >> shift & 0xFF) * (255 - covered) + 127) / 255
                         << shift;
            *pixel = mixed;
        });
        cairo_surface_mark_dirty_rectangle(surface_.get(), std::max(0, state.rect.left), std::max(0, state.rect.top),
                                           state.rect.GetWidth(), state.rect.GetHeight());
    }

    void FillRect(const UiRect& rect)
    {
        // Fills with whatever source and operator are set, so colours, gradients and pictures all
        // pass through here. A leftover path would be filled along with the rectangle.
        cairo_new_path(cairo_.get());
        cairo_rectangle(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
        cairo_fill(cairo_.get());
    }
    // Uses up the path, also while painting is disabled.
    template <typename Function>
    void Finish(Function draw)
    {
        if (!disabled_)
            draw(cairo_.get());
        cairo_new_path(cairo_.get());
    }
    void StrokeSource(double width)
    {
        cairo_set_line_width(cairo_.get(), width);
        Finish(cairo_stroke);
    }
    void Stroke(double width, ARGB color)
    {
        SetSource(cairo_.get(), color);
        StrokeSource(width);
    }
    void Stroke(const IPen& pen)
    {
        // The pen's settings last for this stroke only. Cairo doesn't count the path among the
        // things it saves, so the path built by the caller is still there to be drawn.
        cairo_save(cairo_.get());
        pen.Apply(cairo_.get());
        Finish(cairo_stroke);
        cairo_restore(cairo_.get());
    }

    // The destination counts from the window origin, the part in the source's pixels. True doesn't
    // mean that something was painted: it is also the answer while painting is disabled and for
    // empty rectangles or an empty source.
    bool Copy(const UiRect& dest, IRenderContext& source, const UiRect& part, cairo_operator_t how, std::uint8_t alpha)
    {
        const Surface bitmap = source.GetBitmap();
        if (disabled_ || !bitmap || dest.IsEmpty() || part.IsEmpty())
            return true;
        cairo_set_operator(cairo_.get(), how);
        if (dest.GetSize() == part.GetSize())
            PaintUnscaled(bitmap, part.GetTopLeft(), dest, alpha);
        else
            PaintScaled(cairo_.get(), bitmap, part, dest, alpha / 255.0);
        // The other drawing methods don't set an operator and count on this one.
        cairo_set_operator(cairo_.get(), CAIRO_OPERATOR_OVER);
        return true;
    }
    void PaintUnscaled(const Surface& bitmap, CPoint from, const UiRect& dest, std::uint8_t alpha)
    {
        // Shifts the whole picture so that the wanted part lands on the destination: a part from x
        // = 30 drawn at 10 puts the picture's left edge at -20.
        cairo_set_source_surface(cairo_.get(), bitmap.get(), dest.left - from.x, dest.top - from.y);
        // At one to one by whole pixels there is nothing to interpolate. The filter belongs to the
        // source pattern, so it has to be set after the source.
        cairo_pattern_set_filter(cairo_get_source(cairo_.get()), CAIRO_FILTER_NEAREST);
        if (alpha == 255)
            return FillRect(dest);
        // Painting with an alpha has no path to limit it, so a clip has to do that; it ends with
        // this scope.
        const CairoState state(cairo_.get());
        ClipTo(dest);
        cairo_paint_with_alpha(cairo_.get(), alpha / 255.0);
    }
    void DrawPiece(const Surface& bitmap, const UiRect& source, const UiRect& dest, std::uint8_t fade);

    const Font& FindFont(const std::wstring& id, const std::optional<FontVariantKey>& key) const
    {
        // Tries the variant, then the name alone, then the font of the empty name, and at last a
        // plain font that lives as long as the program. So the callers get a usable font for any
        // name and don't need to check.
        const Font* font = key ? UiResources::GetFontHandle(id, &*key) : nullptr;
        if (!font)
            font = UiResources::GetFontHandle(id);
        if (!font)
            font = UiResources::GetFontHandle({});
        static const Font plain(Font::Look{});
        return font ? *font : plain;
    }
    void ShowText(const UiRect& rect, const std::wstring& text, const std::wstring& font_id,
                  const std::optional<FontVariantKey>& font_key, const PlacedText::Format& format, bool fill_path)
    {
        // The source colour or gradient must already be set. A text that may leave its rectangle
        // is drawn even if the rectangle is clipped out, since parts of it may still be visible.
        if (text.empty() || (!(format.flags & DT_NOCLIP) && IsClippedOut(rect)))
            return;
        const PlacedText placed(text, FindFont(font_id, font_key), rect, format);
        // This clip is closed before the method returns, so it uses Cairo's save directly and
        // stays off the stack of states.
        const bool clip = placed.Overflows() && !(format.flags & DT_NOCLIP);
        if (clip) {
            cairo_save(cairo_.get());
            ClipTo(rect);
        }
        cairo_new_path(cairo_.get());
        if (fill_path) {
            placed.AddPath(cairo_.get());
            cairo_fill(cairo_.get());
        } else {
            placed.Show(cairo_.get());
        }
        if (clip)
            cairo_restore(cairo_.get());
    }

    Surface surface_;
    CairoPtr cairo_;
    CSize size_; // 0 x 0 until the first Resize; there is a pixel to draw on before
    std::vector<State> states_;
    // The pixels under the corners of all open rounded clips, one clip after the other, in the
    // order of ForEachCornerPixel.
    std::vector<std::uint32_t> kept_corners_;
    int saved_ = 0; // how many states there were with the last Save; 0: none is open
    // Only stored for the callers; no drawing here depends on it.
    bool transparent_ = false;
    // Holds back painting only. Clearing, scrolling, the alpha methods and the clips work
    // regardless.
    bool disabled_ = false;
};

// Source and destination in whole pixels; the source as the picture's nominal size counts them.
void RenderContext_Cairo::DrawPiece(const Surface& bitmap, const UiRect& source, const UiRect& dest, std::uint8_t fade)
{
    if (source.IsEmpty() || dest.IsEmpty() || fade == 0 || IsClippedOut(dest))
        return;
    const CSize nominal = GetNominalSize(bitmap);
    const CSize size = GetSurfaceSize(bitmap);
    UiRect part = source;
    if (nominal != size) {
        // A picture with a nominal width of 4000 and 1000 real pixels turns 400 to 1200 into 100
        // to 300. Edges are rounded rather than widths, so neighbouring pieces still meet without
        // a gap or an overlap.
        const auto scale = [](int value, int pixels, int whole) {
            return static_cast<int>(std::lround(double(value) * pixels / whole));
        };
        part = {scale(source.left, size.cx, nominal.cx), scale(source.top, size.cy, nominal.cy),
                scale(source.right, size.cx, nominal.cx), scale(source.bottom, size.cy, nominal.cy)};
    }
    if (part.GetSize() == dest.GetSize())
        return PaintUnscaled(bitmap, part.GetTopLeft(), dest, fade);
    if (!part.Intersect({{0, 0}, size}))
        return;
    // Without a kept copy the part is scaled afresh below; with one, it is as cheap as an unscaled
    // picture.
    if (const Surface scaled = GetScaledPart(bitmap, part, dest.GetSize()))
        return PaintUnscaled(scaled, {0, 0}, dest, fade);
    PaintScaled(cairo_.get(), bitmap, part, dest, fade / 255.0);
}

void RenderContext_Cairo::DrawImage(const UiRect& paint_rect, const Surface& bitmap, bool /*alpha_channel*/,
                                    const UiRect& dest, const UiRect& source, const UiRect& corners, bool image_scaled,
                                    std::uint8_t fade, bool xtiled, bool ytiled, bool /*fullxtiled*/, bool fullytiled,
                                    int tiled_margin)
{
    if (disabled_ || !bitmap || Intersection(paint_rect, dest).IsEmpty())
        return;
    // The corners are scaled for the screen on the destination's side. In the picture they are
    // scaled only if the picture itself already is: at 150 %, a corner of 10 takes 15 on the
    // screen and is read from 15 or 10 pixels.
    UiRect dest_corners = corners;
    DpiScaler::Instance()->ScaleRect(dest_corners);
    const UiRect& source_corners = image_scaled ? dest_corners : corners;

    // The edges of three columns and three rows, in the destination and in the picture.
    const int dest_x[] = {dest.left, dest.left + dest_corners.left, dest.right - dest_corners.right, dest.right};
    const int dest_y[] = {dest.top, dest.top + dest_corners.top, dest.bottom - dest_corners.bottom, dest.bottom};
    const int source_x[] = {source.left, source.left + source_corners.left, source.right - source_corners.right,
                            source.right};
    const int source_y[] = {source.top, source.top + source_corners.top, source.bottom - source_corners.bottom,
                            source.bottom};
    // A destination from 0 to 100 with corners of 10 has its edges at 0, 10, 90 and 100, and
    // column 1 lies between 10 and 90. A corner size of 0 makes empty parts, which DrawPiece
    // passes over.
    const auto draw_part = [&](int column, int row) {
        DrawPiece(bitmap, {source_x[column], source_y[row], source_x[column + 1], source_y[row + 1]},
                  {dest_x[column], dest_y[row], dest_x[column + 1], dest_y[row + 1]}, fade);
    };

    const UiRect middle(dest_x[1], dest_y[1], dest_x[2], dest_y[2]);
    const UiRect tile(source_x[1], source_y[1], source_x[2], source_y[2]);
    if (!xtiled && !ytiled) {
        draw_part(1, 1);
    } else if (!tile.IsEmpty() && !middle.IsEmpty()) {
        // Tiles that run over the end are cut, unless only whole ones are wanted.
        const int step_x = xtiled ? tile.GetWidth() : middle.GetWidth();
        const int margin = ytiled && !xtiled ? tiled_margin : 0;
        // The margin may be negative; a step of at least 1 keeps the loop moving then.
        const int step_y = ytiled ? std::max(1, tile.GetHeight() + margin) : middle.GetHeight();
        const bool whole_only = ytiled && !xtiled && !fullytiled;
        for (int y = middle.top; y < middle.bottom; y += step_y) {
            // In a middle 100 high, tiles of 30 start at 0, 30, 60 and 90. The last would end at
            // 120, so it is left out here; otherwise it is cut to 10 rows.
            if (whole_only && y + tile.GetHeight() > middle.bottom)
                break;
            for (int x = middle.left; x < middle.right; x += step_x) {
                // Source and destination are cut by the same amount, so a tile at the end is
                // shortened and not squeezed. When tiling runs sideways only, the tile keeps its
                // full height in the picture and is stretched to the height of the middle.
                const int width = std::min(tile.GetWidth(), middle.right - x);
                const int height = ytiled ? std::min(tile.GetHeight(), middle.bottom - y) : tile.GetHeight();
                DrawPiece(bitmap, {tile.GetTopLeft(), {width, height}},
                          {{x, y}, {width, ytiled ? height : middle.GetHeight()}}, fade);
            }
        }
    }
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            if (row != 1 || column != 1)
                draw_part(column, row);
        }
    }
}

void RenderContext_Cairo::DrawTextGlow(const UiRect& rect, const std::wstring& text, ARGB glow_color, int radius,
                                       CPoint offset, const std::wstring& font_id,
                                       const std::optional<FontVariantKey>& font_key, unsigned format,
                                       float line_spacing, std::uint8_t alpha, bool line_limit)
{
    glow_color = WithAlpha(glow_color, alpha);
    if (disabled_ || text.empty() || radius < 1 || rect.IsEmpty() || IsClippedOut(rect))
        return;
    // The rings are drawn once for each text and size; later paints only lay their mask on the colour.
    using Key = std::tuple<const Font*, std::wstring, int, int, int, unsigned, float, unsigned, bool, bool>;
    static LruCache<Key, Surface> masks(64);
    const Font& font = FindFont(font_id, font_key);
    // Each ring gets an equal share of the alpha: 200 at radius 4 makes 50. Near the letters the
    // rings lie on top of each other and add up, and further out fewer of them reach, so the glow
    // fades.
    const unsigned strength = (glow_color >> 24) / radius;
    // The widest ring is moved by half the radius, rounded up here: radius 5 needs 2.5 pixels and
    // gets 3.
    const int margin = (radius + 1) / 2;
    // Holds what shapes the mask, including the reading direction, which is a global setting.
    // Position, offset and the colour without its alpha are left out, so they can change without a
    // new mask.
    const Key key(&font, text, rect.GetWidth(), rect.GetHeight(), radius, format, line_spacing, strength, line_limit,
                  UiResources::IsRightToLeft());
    const Surface& mask = masks.Get(key, [&] {
        const auto make = [&] {
            return Surface(cairo_image_surface_create(CAIRO_FORMAT_A8, rect.GetWidth() + 2 * margin,
                                                      rect.GetHeight() + 2 * margin),
                           cairo_surface_destroy);
        };
        const Surface letters = make();
        const CairoPtr writer(cairo_create(letters.get()));
        PlacedText(text, font, {{margin, margin}, rect.GetSize()}, {format, line_spacing, line_limit})
            .AddPath(writer.get());
        cairo_fill(writer.get());

        // A ring is the text once in each direction: as good as a stroke around it, which takes much longer.
        Surface made = make();
        const CairoPtr painter(cairo_create(made.get()));
        cairo_set_source_rgba(painter.get(), 0, 0, 0, strength / 255.0);
        for (int width = radius; width > 0; --width) {
            const Surface ring = make();
            const CairoPtr cairo(cairo_create(ring.get()));
            // Adding the copies lets their soft edges fill up to full coverage.
            cairo_set_operator(cairo.get(), CAIRO_OPERATOR_ADD);
            for (int direction = 0; direction < 8; ++direction) {
                // Eight steps of 45 degrees, each half the ring's width away from the letters: for
                // a width of 4, 2 pixels to the right, then about 1.41 right and down.
                const double angle = direction * std::numbers::pi / 4;
                cairo_set_source_surface(cairo.get(), letters.get(), std::cos(angle) * width / 2,
                                         std::sin(angle) * width / 2);
                cairo_pattern_set_filter(cairo_get_source(cairo.get()), CAIRO_FILTER_NEAREST); // many times faster
                cairo_paint(cairo.get());
            }
            // The ring serves as a mask, so a spot that several of its copies cover gets the
            // strength just once.
            cairo_mask_surface(painter.get(), ring.get(), 0, 0);
        }
        return made;
    });
    // The alpha is already in the mask by way of the strength; using it here too would count it
    // twice.
    SetSource(cairo_.get(), glow_color | 0xFF000000);
    cairo_mask_surface(cairo_.get(), mask.get(), rect.left + offset.x - margin, rect.top + offset.y - margin);
}

std::vector<std::wstring> RenderContext_Cairo::SplitTextLines(const std::wstring& text, const std::wstring& font_id,
                                                              int width)
{
    const TextLayout* const layout = &GetTextLayout(text, FindFont(font_id, std::nullopt), {std::max(width, 0), true});
    // Pango counts in bytes of UTF-8, the given text in characters, so the starts of lines are
    // converted: in a text that begins with a two-byte letter, the second letter is at byte 2 but
    // at index 1.
    const char* const bytes = pango_layout_get_text(layout->GetLayout());
    std::vector<std::wstring> lines;
    std::size_t from = 0;
    // Each piece reaches to the start of the next line, so spaces and line breaks stay at its end
    // and the pieces joined together give the text again. An empty line at the very end yields no
    // piece, and an empty text yields none at all.
    for (std::size_t i = 0; i < layout->GetLines().size() && from < text.size(); ++i) {
        const bool last = i + 1 == layout->GetLines().size();
        const std::size_t to =
            last ? text.size() : g_utf8_pointer_to_offset(bytes, bytes + layout->GetLines()[i + 1].line->start_index);
        lines.push_back(text.substr(from, to - from));
        from = to;
    }
    return lines;
}

} // namespace

std::unique_ptr<IRenderContext> RenderFactory_Cairo::CreateRenderContext()
{
    // The new context has no bitmap until its first successful Resize.
    return std::make_unique<RenderContext_Cairo>();
}

} // namespace ui
