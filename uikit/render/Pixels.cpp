/*
 * Changes the alpha of surfaces, adds arcs and shapes made of them to cairo paths, and blurs
 * pixels. The alpha functions take a pixel as four bytes with the alpha last; the blur also
 * handles masks of one byte. The path functions leave filling and stroking to the caller.
 * BlurPixels runs BlurLine over the rows and columns of a copy and writes back only the rectangle
 * asked for.
 */
#include "uikit/render/Pixels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

namespace ui {

namespace {

// One pass over one row or column: each value becomes the mean of itself and its neighbours on both sides. A picture
// goes on beyond its edges as it ends there, a mask is empty outside.
void BlurLine(unsigned char* line, int count, std::ptrdiff_t step, int reach, bool mask,
              std::vector<unsigned char>& copy)
{
    // The means overwrite the line while later ones still need the old values.
    copy.resize(count);
    for (int i = 0; i < count; ++i)
        copy[i] = line[i * step];
    const unsigned window = 2 * reach + 1;
    // Replaces a division for each value: with reach 1 the window is 3 and the scale 21845, so a
    // sum of 90 gives 30. The product stays below 2^24.
    const unsigned scale = (1u << 16) / window;
    const auto at = [&](int i) {
        return mask && (i < 0 || i >= count) ? 0u : unsigned(copy[std::clamp(i, 0, count - 1)]);
    };
    unsigned sum = 0;
    for (int i = -reach; i <= reach; ++i)
        sum += at(i);
    for (int i = 0; i < count; ++i) {
        line[i * step] = static_cast<unsigned char>((sum * scale + (1 << 15)) >> 16);
        // The difference may wrap around below zero; unsigned arithmetic still makes the sum
        // right.
        sum += at(i + reach + 1) - at(i - reach);
    }
}

} // namespace

// Sets all four bytes of a pixel, colours included. A value other than 0 can serve as
// RestoreSurfaceAlpha's marker.
void ClearSurfaceAlpha(const Surface& surface, const UiRect& rect, int alpha)
{
    ForEachRow(surface, rect, [&](unsigned char* row, int, int width) { std::memset(row, alpha, width * 4); });
}

template <typename Function>
static void ForEachAlpha(const Surface& surface, const UiRect& rect, const UiRect& corner, Function function)
{
    const CSize size = GetSurfaceSize(surface);
    ForEachRow(surface, rect, [&](unsigned char* row, int y, int width) {
        // The sides of `corner` are widths, measured from the edges of the surface and not of
        // `rect`. With 8 on each side of a 100 x 50 surface, row 3 skips x below 8 and from 92 on,
        // and row 20 skips nothing.
        const bool corner_row = y < corner.top || y >= size.cy - corner.bottom;
        for (int i = 0; i < width; ++i) {
            const int x = std::max(rect.left, 0) + i;
            if (!corner_row || (x >= corner.left && x < size.cx - corner.right))
                function(row[i * 4 + 3]);
        }
    });
}

void MakeSurfaceOpaque(const Surface& surface, const UiRect& rect, const UiRect& corner)
{
    ForEachAlpha(surface, rect, corner, [](unsigned char& alpha) { alpha = 255; });
}

void RestoreSurfaceAlpha(const Surface& surface, const UiRect& rect, const UiRect& corner, int marker)
{
    ForEachAlpha(surface, rect, corner, [&](unsigned char& alpha) {
        // A pixel with the marker becomes 0 and must not reach the second test. For the same
        // reason a second call would do harm: it would turn these zeros into 255.
        if (marker != 0 && alpha == marker)
            alpha = 0;
        else if (alpha == 0)
            alpha = 255;
    });
}

void AddArc(cairo_t* cairo, double x, double y, double width, double height, double start, double sweep)
{
    // Scaling by 0 would put the cairo context into an error state.
    if (width <= 0 || height <= 0)
        return;
    cairo_matrix_t matrix;
    // A unit circle is stretched into the ellipse. The path keeps its shape when the matrix is put
    // back, and a later stroke gets an even width.
    cairo_get_matrix(cairo, &matrix);
    cairo_translate(cairo, x + width / 2, y + height / 2);
    cairo_scale(cairo, width / 2, height / 2);
    const double from = start * std::numbers::pi / 180;
    const double to = (start + std::clamp(sweep, -360.0, 360.0)) * std::numbers::pi / 180;
    (sweep < 0 ? cairo_arc_negative : cairo_arc)(cairo, 0, 0, 1, from, to);
    cairo_set_matrix(cairo, &matrix);
}

void AddEllipse(cairo_t* cairo, double x, double y, double width, double height)
{
    cairo_new_sub_path(cairo);
    AddArc(cairo, x, y, width, height, 0, 360);
    cairo_close_path(cairo);
}

void AddRoundRect(cairo_t* cairo, double x, double y, double width, double height, double radius_x, double radius_y)
{
    // A 40 x 20 rectangle with radii of 15 gets 15 and 10, so its corners become elliptical. The
    // straight sides need no calls, as cairo links each arc to the next.
    radius_x = std::min(radius_x, width / 2);
    radius_y = std::min(radius_y, height / 2);
    if (radius_x <= 0 || radius_y <= 0)
        return cairo_rectangle(cairo, x, y, width, height);
    const double right = x + width - 2 * radius_x;
    const double bottom = y + height - 2 * radius_y;
    cairo_new_sub_path(cairo);
    AddArc(cairo, x, y, 2 * radius_x, 2 * radius_y, 180, 90);
    AddArc(cairo, right, y, 2 * radius_x, 2 * radius_y, 270, 90);
    AddArc(cairo, right, bottom, 2 * radius_x, 2 * radius_y, 0, 90);
    AddArc(cairo, x, bottom, 2 * radius_x, 2 * radius_y, 90, 90);
    cairo_close_path(cairo);
}

void BlurPixels(cairo_surface_t* surface, UiRect rect, int radius)
{
    const UiRect all(0, 0, cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface));
    if (radius < 1 || !rect.Intersect(all))
        return;
    // Three means in a row come close to a bell curve whose deviation is half the radius. Each takes its share of what
    // the ones before it have left, so that a small radius makes a difference too.
    std::array<int, 3> reaches;
    double variance = radius * radius / 4.0;
    for (std::size_t pass = 0; pass < reaches.size(); ++pass) {
        const double share = std::max(variance, 0.0) / static_cast<double>(reaches.size() - pass);
        // A mean of reach r has the variance r(r + 1) / 3; this is solved for r and rounded.
        // Radius 8 starts with 16 and yields 4, 3 and 4; radius 1 yields 0, 0 and 1. Rounding up
        // can take more than is left, hence the max above.
        reaches[pass] = static_cast<int>(std::lround((std::sqrt(1 + 12 * share) - 1) / 2));
        variance -= reaches[pass] * (reaches[pass] + 1) / 3.0;
    }
    // Pixels up to this far outside the rectangle affect the result, so they are read too.
    const int margin = reaches[0] + reaches[1] + reaches[2];
    UiRect read = rect;
    read.Inflate(margin, margin);
    read.Intersect(all);

    // cairo must finish pending drawing before its memory is touched, and be told of the change
    // afterwards.
    cairo_surface_flush(surface);
    unsigned char* const pixels = cairo_image_surface_get_data(surface);
    const std::ptrdiff_t stride = cairo_image_surface_get_stride(surface);
    const int channels = cairo_image_surface_get_format(surface) == CAIRO_FORMAT_A8 ? 1 : 4;
    const int width = read.GetWidth();
    const int height = read.GetHeight();
    const std::ptrdiff_t row = std::ptrdiff_t(width) * channels;

    std::vector<unsigned char> work(row * height);
    for (int y = 0; y < height; ++y)
        std::copy_n(pixels + (read.top + y) * stride + read.left * channels, row, work.data() + y * row);
    std::vector<unsigned char> copy;
    for (const int reach : reaches) {
        if (reach == 0)
            continue;
        for (int y = 0; y < height; ++y)
            for (int channel = 0; channel < channels; ++channel)
                BlurLine(work.data() + y * row + channel, width, channels, reach, channels == 1, copy);
        // `row` counts bytes, so each channel of a column gets its own pass.
        for (int x = 0; x < row; ++x)
            BlurLine(work.data() + x, height, row, reach, channels == 1, copy);
    }
    for (int y = rect.top; y < rect.bottom; ++y)
        std::copy_n(work.data() + (y - read.top) * row + (rect.left - read.left) * channels, rect.GetWidth() * channels,
                    pixels + y * stride + rect.left * channels);
    cairo_surface_mark_dirty_rectangle(surface, rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
}

} // namespace ui
