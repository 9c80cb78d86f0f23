#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include <cairo.h>

#include "uikit/render/Surface.h"

// What the drawing code shares about Cairo and raw pixels; for this folder's source files only.
namespace ui {

template <auto Function>
struct Deleter {
    template <typename T>
    void operator()(T* object) const
    {
        Function(object);
    }
};

using CairoPtr = std::unique_ptr<cairo_t, Deleter<cairo_destroy>>;
using SurfacePtr = std::unique_ptr<cairo_surface_t, Deleter<cairo_surface_destroy>>;
using PatternPtr = std::unique_ptr<cairo_pattern_t, Deleter<cairo_pattern_destroy>>;

// Brings back clip, transformation and source at the end of its scope.
class CairoState {
public:
    explicit CairoState(cairo_t* cairo) : cairo_(cairo) { cairo_save(cairo_); }
    ~CairoState() { cairo_restore(cairo_); }
    CairoState(const CairoState&) = delete;
    CairoState& operator=(const CairoState&) = delete;

private:
    cairo_t* cairo_;
};

// The size that a picture's source rectangles refer to. A photograph keeps only the pixels that are drawn, but is
// spoken of in the size of its file.
CSize GetNominalSize(const Surface& surface);
void SetNominalSize(const Surface& surface, CSize size);

// Part and destination in whole pixels.
void PaintScaled(cairo_t* cairo, const Surface& surface, const UiRect& part, const UiRect& dest, double alpha);
// The part in its drawn size, kept with the surface from the second request on; none at the first, so that what changes
// with every frame is never kept.
Surface GetScaledPart(const Surface& surface, const UiRect& part, CSize size);

// Calls the function with the first byte of each row of the rectangle, the row and its width, as far as there are
// pixels.
template <typename Function>
void ForEachRow(const Surface& surface, UiRect rect, Function function)
{
    if (!surface || !rect.Intersect({{0, 0}, GetSurfaceSize(surface)}))
        return;
    cairo_surface_flush(surface.get());
    unsigned char* const pixels = cairo_image_surface_get_data(surface.get()) + rect.left * 4;
    for (int y = rect.top; y < rect.bottom; ++y)
        function(pixels + std::ptrdiff_t(y) * cairo_image_surface_get_stride(surface.get()), y, rect.GetWidth());
    cairo_surface_mark_dirty_rectangle(surface.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
}

// See IBitmap.
void ClearSurfaceAlpha(const Surface& surface, const UiRect& rect, int alpha);
void RestoreSurfaceAlpha(const Surface& surface, const UiRect& rect, const UiRect& corner, int marker = 0);
void MakeSurfaceOpaque(const Surface& surface, const UiRect& rect, const UiRect& corner);

// Closed figures in the given box; an arc goes on from the current point. Degrees run clockwise from three o'clock.
void AddRoundRect(cairo_t* cairo, double x, double y, double width, double height, double radius_x, double radius_y);
void AddEllipse(cairo_t* cairo, double x, double y, double width, double height);
void AddArc(cairo_t* cairo, double x, double y, double width, double height, double start, double sweep);

// Softens the pixels of a rectangle; the pixels around it flow in. One (mask) or four bytes a pixel.
void BlurPixels(cairo_surface_t* surface, UiRect rect, int radius);

inline void SetSource(cairo_t* cairo, ARGB color, double alpha = 1)
{
    cairo_set_source_rgba(cairo, (color >> 16 & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0,
                          (color >> 24) / 255.0 * alpha);
}

// The colour with its alpha lowered; the result is cut, not rounded.
inline ARGB WithAlpha(ARGB color, std::uint8_t alpha)
{
    return alpha == 255 ? color : (color & 0xFFFFFF) | ((color >> 24) * alpha / 255) << 24;
}

} // namespace ui
