/*
 * Paints a text into a cairo picture with round corners and shows it in a small pop-up window.
 * Show draws first, places a window of the picture's size within the monitor and hands the picture
 * over to it; the window procedure paints it and frees it at the end. One shared bubble serves as
 * tooltip for the whole process, so a new tooltip replaces the last one, and only the window that
 * it belongs to can hide it.
 */
#include "platform/window/x11/TextBubble.h"

#include <pango/pangocairo.h>

#include <algorithm>
#include <memory>

#include "platform/window/x11/Subjects.h"

namespace platform {

using namespace x11;

namespace {

constexpr int Margin = 8;
constexpr double Corner = 4;

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
using Drawing = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;
using Layout = std::unique_ptr<PangoLayout, decltype(&g_object_unref)>;

Surface MakeSurface(int width, int height)
{
    return {cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy};
}

Layout MakeLayout(cairo_t* drawing, const std::wstring& text, int max_width)
{
    Layout layout(pango_cairo_create_layout(drawing), g_object_unref);
    PangoFontDescription* font = pango_font_description_from_string("Noto Sans");
    pango_font_description_set_absolute_size(font, 12 * PANGO_SCALE);
    pango_layout_set_font_description(layout.get(), font);
    pango_font_description_free(font);
    pango_layout_set_text(layout.get(), ToUtf8(text).c_str(), -1);
    pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    int width;
    pango_layout_get_pixel_size(layout.get(), &width, nullptr);
    // The natural width is measured first, so a short text keeps a narrow bubble. A text of 500
    // pixels with a limit of 300 gets 300 * PANGO_SCALE, as Pango counts in fractions of a pixel.
    if (max_width > 0 && width > max_width)
        pango_layout_set_width(layout.get(), max_width * PANGO_SCALE);
    return layout;
}

Surface Draw(const std::wstring& text, int max_width)
{
    // A layout needs a drawing before the picture's size is known, so a single pixel serves for
    // measuring.
    const Surface measure = MakeSurface(1, 1);
    const Drawing sketch(cairo_create(measure.get()), cairo_destroy);
    PangoRectangle size;
    pango_layout_get_pixel_extents(MakeLayout(sketch.get(), text, max_width).get(), nullptr, &size);
    const int width = size.width + 2 * Margin;
    const int height = size.height + Margin;

    Surface picture = MakeSurface(width, height);
    const Drawing drawing(cairo_create(picture.get()), cairo_destroy);
    cairo_t* cairo = drawing.get();
    cairo_arc(cairo, Corner, Corner, Corner, G_PI, 1.5 * G_PI);
    cairo_arc(cairo, width - Corner, Corner, Corner, 1.5 * G_PI, 0);
    cairo_arc(cairo, width - Corner, height - Corner, Corner, 0, G_PI / 2);
    cairo_arc(cairo, Corner, height - Corner, Corner, G_PI / 2, G_PI);
    cairo_close_path(cairo);
    cairo_set_source_rgb(cairo, 0x26 / 255.0, 0x29 / 255.0, 0x2C / 255.0);
    cairo_fill(cairo);
    cairo_set_source_rgba(cairo, 1, 1, 1, 0.85);
    // The logical rectangle may not start at zero; taking size.x off keeps both side margins
    // equal.
    cairo_move_to(cairo, Margin - size.x, Margin / 2);
    pango_cairo_show_layout(cairo, MakeLayout(cairo, text, max_width).get());
    return picture;
}

// The picture belongs to the bubble's window.
LRESULT HandleBubble(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    // Null until Show has stored the picture, so messages during creation pass it by.
    auto* picture = static_cast<cairo_surface_t*>(GetWindowData(window));
    if (message == WM_PAINT && picture)
        PresentSurface(window, picture, GetClientRect(window));
    if (message == WM_NCDESTROY && picture)
        cairo_surface_destroy(picture);
    return DefaultWindowProcedure(window, message, wParam, lParam);
}

TextBubble tooltip;

} // namespace

namespace x11 {

void TextBubble::Show(HWND owner, const std::wstring& text, POINT place, int clearance, int max_width)
{
    // The same text for the same owner leaves the bubble where it stands, even if the place has
    // changed.
    if (IsWindow(bubble_) && owner_ == owner && text_ == text)
        return;
    Hide();
    if (text.empty() || !IsWindowVisible(owner))
        return;
    Surface picture = Draw(text, max_width);
    const int width = cairo_image_surface_get_width(picture.get());
    const int height = cairo_image_surface_get_height(picture.get());
    const RECT area = MonitorFromPoint(place).area;
    // On a monitor from 0 to 1920, a width of 300 and a place at 1800 give 1620. A bubble wider
    // than the monitor starts at its left edge.
    const int left = std::max(std::min(place.x, area.right - width), area.left);
    int top = place.y + clearance;
    if (top + height > area.bottom)
        top = std::max(place.y - height - 4, area.top);

    bubble_ = CreateWindow({L"VemoTextBubble", HandleBubble}, L"", WS_POPUP,
                           WS_EX_TOOLWINDOW | WS_EX_LAYERED | WS_EX_TRANSPARENT | WS_EX_NOACTIVATE,
                           {left, top, left + width, top + height}, owner, nullptr);
    if (!bubble_)
        return;
    owner_ = owner;
    text_ = text;
    // From here the window owns the picture; if the creation fails, the smart pointer frees it.
    SetWindowData(bubble_, picture.release());
    ShowWindow(bubble_, SW_SHOWNOACTIVATE);
}

void TextBubble::Hide()
{
    DestroyWindow(std::exchange(bubble_, nullptr));
}

void TextBubble::ForgetWindow(HWND window)
{
    if (owner_ == window)
        Hide();
}

void ForgetTooltip(HWND window)
{
    tooltip.ForgetWindow(window);
}

} // namespace x11

void ShowTooltip(HWND window, const std::wstring& text, int max_width)
{
    constexpr int clearance = 20; // the pointer stands on a button, which stays readable
    const POINT pointer = GetCursorPos();
    // The place lies 20 above the pointer, so a bubble below begins 20 under the pointer, and one
    // above ends 24 over it unless the monitor's top stops it.
    tooltip.Show(window, text, {pointer.x, pointer.y - clearance}, 2 * clearance, max_width);
}

void HideTooltip(HWND window)
{
    tooltip.ForgetWindow(window);
}

} // namespace platform
