#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/nbase/WeakCallback.h"
#include "uikit/render/Font.h"
#include "uikit/render/Surface.h"

namespace ui {

class IBrush;
class IPath;
class IPen;

// How a text lies in its rectangle. In a right-to-left interface a text without flags begins at the right edge and
// DT_RIGHT ends it at the left.
enum TextFormat : unsigned {
    DT_LEFT = 0,
    DT_TOP = 0,
    DT_CENTER = 0x1,
    DT_RIGHT = 0x2,
    DT_VCENTER = 0x4,
    DT_BOTTOM = 0x8,
    DT_SINGLELINE = 0x20, // breaks at line feeds only
    DT_NOCLIP = 0x100,
    DT_END_ELLIPSIS = 0x8000,
};

// What a window and its controls are painted on: pixels in memory, an origin, and a stack of clips.
//
// Coordinates are the window's. An origin (x, y) moves everything drawn from then on by (-x, -y); clips stay where they
// were set, and closing one brings back the origin of that moment.
class IRenderContext : public virtual nbase::SupportWeakCallback {
public:
    // For drawing with Cairo itself; origin and clips apply. Valid until the next Resize.
    virtual cairo_t* GetDC() = 0;
    virtual Surface GetBitmap() const = 0;
    virtual unsigned char* GetBits() = 0;
    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;

    // False, with the pixels kept, when it has this size already; else everything is transparent.
    virtual bool Resize(int width, int height) = 0;
    virtual void Clear() = 0;
    virtual void ClearRect(const UiRect& rect) = 0; // in pixels of the surface, whatever the origin is
    virtual std::unique_ptr<IRenderContext> Clone() = 0;
    virtual Surface DetachBitmap() = 0;
    // Moves the pixels of a part by (dx, dy) inside it, for scrolling. What becomes free keeps its old pixels.
    virtual void Scroll(const UiRect& area, int dx, int dy) = 0;

    virtual void ClearAlpha(const UiRect& rect, int alpha = 0) = 0;
    virtual void RestoreAlpha(const UiRect& rect, const UiRect& corner = {}) = 0;
    virtual void RestoreAlpha(const UiRect& rect, const UiRect& corner, int alpha) = 0;
    virtual bool IsRenderTransparent() const = 0;
    virtual bool SetRenderTransparent(bool transparent) = 0; // gives the old value

    virtual int Save() = 0;
    virtual void Restore() = 0;                        // to the last Save; closes the clips set since
    virtual CPoint OffsetWindowOrg(CPoint offset) = 0; // these two give the old origin
    virtual CPoint SetWindowOrg(CPoint origin) = 0;
    virtual CPoint GetWindowOrg() const = 0;
    virtual void SetClip(const UiRect& rect) = 0;
    virtual void SetRoundClip(const UiRect& rect, int width, int height) = 0; // of the corner's ellipse
    virtual void ClearClip() = 0;                                             // the one set last
    virtual bool IsClippedOut(const UiRect& rect) const = 0;                  // nothing drawn there would show

    // While painting is disabled nothing is drawn; texts are still measured.
    virtual void SetDisablePaint(bool disable) = 0;

    virtual bool BitBlt(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y) = 0;
    virtual bool StretchBlt(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y,
                            int source_width, int source_height) = 0;
    virtual bool AlphaBlend(int x, int y, int width, int height, IRenderContext& source, int source_x, int source_y,
                            int source_width, int source_height, std::uint8_t alpha = 255) = 0;

    // In nine parts: corners as they are, edges and middle stretched or tiled.
    virtual void DrawImage(const UiRect& paint_rect, const Surface& bitmap, bool alpha_channel, const UiRect& dest,
                           const UiRect& source, const UiRect& corners = {}, bool image_scaled = true,
                           std::uint8_t fade = 255, bool xtiled = false, bool ytiled = false, bool fullxtiled = true,
                           bool fullytiled = true, int tiled_margin = 0) = 0;
    // Turned clockwise about a point; the picture's own centre lies at the other one before the turn.
    virtual void DrawRotatedImage(const Surface& bitmap, CPoint picture_center, CPoint turn_center, double degrees) = 0;

    // Colours by name are those of the global table.
    virtual void DrawColor(const UiRect& rect, const std::wstring& color_name, std::uint8_t alpha = 255) = 0;
    virtual void DrawColor(const UiRect& rect, ARGB color, std::uint8_t alpha = 255) = 0;
    // 0 degrees run from the bottom to the top, 90 from left to right.
    virtual void DrawGradientColor(const UiRect& rect, const UiRect& gradient_rect, const std::wstring& color_name1,
                                   const std::wstring& color_name2, double angle, std::uint8_t alpha = 255) = 0;
    virtual void DrawGradientColor(const UiRect& rect, const UiRect& gradient_rect, ARGB color1, ARGB color2,
                                   double angle, std::uint8_t alpha = 255) = 0;

    virtual void DrawLine(const IPen& pen, int x1, int y1, int x2, int y2) = 0;
    virtual void DrawLine(const UiRect& rect, int width, ARGB color) = 0;
    virtual void DrawBezier(const IPen& pen, int x1, int y1, int x2, int y2, int x3, int y3, int x4, int y4) = 0;
    virtual void DrawRect(const UiRect& rect, int width, ARGB color) = 0;
    virtual void DrawRoundRect(const UiRect& rect, CSize round_size, int width, ARGB color) = 0;
    virtual void FillRoundRect(const UiRect& rect, CSize round_size, ARGB color) = 0;
    virtual void DrawEllipse(const UiRect& rect, float pen_width, ARGB color) = 0;
    virtual void DrawEllipse(const UiRect& rect, int pen_width, ARGB color) = 0;
    virtual void FillEllipse(const UiRect& rect, ARGB color) = 0;
    // A piece of the ellipse in the rectangle, from an angle on (0: three o'clock, clockwise). With a second colour it
    // goes from the first at the gradient rectangle's top to the second at its bottom.
    virtual void DrawArc(const UiRect& rect, float start_angle, float sweep_angle, float pen_width, ARGB color,
                         ARGB color2 = 0, const UiRect& gradient_rect = {}) = 0;
    virtual void DrawPath(const IPath& path, const IPen& pen) = 0;
    virtual void FillPath(const IPath& path, const IBrush& brush) = 0;
    virtual void DrawBoxShadow(const UiRect& rect, CSize round_size, CPoint offset, int blur_radius, int blur_size,
                               int spread_size, ARGB color, bool exclude) = 0;
    // Softens what is already painted there.
    virtual void Blur(const UiRect& rect, int radius) = 0;

    // A line spacing of 1.5 puts half a half line height between two lines. line_limit shows whole lines only.
    virtual void DrawText(const UiRect& rect, const std::wstring& text, ARGB color, const std::wstring& font_id,
                          const std::optional<FontVariantKey>& font_key, unsigned format, float line_spacing = 1,
                          std::uint8_t alpha = 255, bool line_limit = false, bool fill_path = false) = 0;
    virtual void DrawGradientText(const UiRect& rect, const std::wstring& text, ARGB color1, ARGB color2, double angle,
                                  const std::wstring& font_id, const std::optional<FontVariantKey>& font_key,
                                  unsigned format, float line_spacing = 1, std::uint8_t alpha = 255,
                                  bool line_limit = false, bool fill_path = false) = 0;
    // Only the glow, without the text itself.
    virtual void DrawTextGlow(const UiRect& rect, const std::wstring& text, ARGB glow_color, int radius, CPoint offset,
                              const std::wstring& font_id, const std::optional<FontVariantKey>& font_key,
                              unsigned format, float line_spacing = 1, std::uint8_t alpha = 255,
                              bool line_limit = false) = 0;

    // The room that a text needs to be drawn whole. Width -1 or 0: no limit. Works without a surface.
    virtual UiRect MeasureText(const std::wstring& text, const std::wstring& font_id, unsigned format,
                               float line_spacing = 1, int width = -1) = 0;
    virtual UiRect MeasureTextLines(const std::wstring& text, const std::wstring& font_id, unsigned format,
                                    float line_spacing, int width, float& line_height, int& line_count) = 0;
    virtual std::vector<std::wstring> SplitTextLines(const std::wstring& text, const std::wstring& font_id,
                                                     int width) = 0;
};

// A clip for as long as the object lives.
class AutoClip {
public:
    AutoClip(IRenderContext& render, const UiRect& rect, bool clip = true) : render_(clip ? &render : nullptr)
    {
        if (render_)
            render_->SetClip(rect);
    }
    AutoClip(IRenderContext& render, const UiRect& rect, int width, int height, bool clip = true)
        : render_(clip ? &render : nullptr)
    {
        if (render_)
            render_->SetRoundClip(rect, width, height);
    }
    ~AutoClip()
    {
        if (render_)
            render_->ClearClip();
    }
    AutoClip(const AutoClip&) = delete;
    AutoClip& operator=(const AutoClip&) = delete;

private:
    IRenderContext* render_;
};

} // namespace ui
