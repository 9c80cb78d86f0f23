/*
 * Keeps a set of pixels in a cairo region and translates between UiRect, with its right and bottom
 * edges, and cairo's corner and size. The methods hand region_ to cairo without a check, so Clear
 * puts in a new empty region instead of leaving none.
 */
#include "uikit/core/Region.h"

#include <cairo.h>

namespace ui {

namespace {

cairo_rectangle_int_t ToCairo(const UiRect& rect)
{
    return {rect.left, rect.top, rect.GetWidth(), rect.GetHeight()};
}

UiRect FromCairo(const cairo_rectangle_int_t& rect)
{
    return {rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
}

} // namespace

void Region::Deleter::operator()(cairo_region_t* region) const
{
    cairo_region_destroy(region);
}

Region::Region() : region_(cairo_region_create()) {}

bool Region::IsEmpty() const
{
    return cairo_region_is_empty(region_.get());
}

UiRect Region::GetBounds() const
{
    cairo_rectangle_int_t bounds;
    cairo_region_get_extents(region_.get(), &bounds);
    return FromCairo(bounds);
}

std::vector<UiRect> Region::GetRects() const
{
    std::vector<UiRect> rects(static_cast<std::size_t>(cairo_region_num_rectangles(region_.get())));
    for (std::size_t i = 0; i < rects.size(); ++i) {
        cairo_rectangle_int_t rect;
        cairo_region_get_rectangle(region_.get(), static_cast<int>(i), &rect);
        rects[i] = FromCairo(rect);
    }
    return rects;
}

void Region::Clear()
{
    region_.reset(cairo_region_create());
}

void Region::Add(const UiRect& rect)
{
    // An inverted rectangle would reach cairo with a negative width or height.
    if (rect.IsEmpty())
        return;
    const cairo_rectangle_int_t added = ToCairo(rect);
    cairo_region_union_rectangle(region_.get(), &added);
}

void Region::Remove(const UiRect& rect)
{
    if (rect.IsEmpty())
        return;
    const cairo_rectangle_int_t removed = ToCairo(rect);
    cairo_region_subtract_rectangle(region_.get(), &removed);
}

void Region::Move(const UiRect& inside, int dx, int dy)
{
    const cairo_rectangle_int_t frame = ToCairo(inside);
    // The copy has to be taken before the frame is cut out of the region. It is clipped first to
    // leave out what lies outside, and again after the shift: in a frame from 0 to 100, pixels 80
    // to 100 moved by 10 end as 90 to 100.
    const std::unique_ptr<cairo_region_t, Deleter> moving(cairo_region_copy(region_.get()));
    cairo_region_intersect_rectangle(moving.get(), &frame);
    cairo_region_translate(moving.get(), dx, dy);
    cairo_region_intersect_rectangle(moving.get(), &frame);
    cairo_region_subtract_rectangle(region_.get(), &frame);
    cairo_region_union(region_.get(), moving.get());
}

} // namespace ui
