#pragma once

#include <memory>

#include "platform/nbase/WeakCallback.h"
#include "uikit/render/Surface.h"

namespace ui {

class IRenderContext;

enum class LineCap { Flat = 0, Square = 1, Round = 2, Triangle = 3, NoAnchor = 16 };
enum class DashCap { Flat = 0, Round = 2, Triangle = 3 };
enum class LineJoin { Miter = 0, Bevel = 1, Round = 2, MiterClipped = 3 };
enum class DashStyle { Solid = 0, Dash = 1, Dot = 2, DashDot = 3, DashDotDot = 4, Custom = 5 };
enum class FillMode { Alternate = 0, Winding = 1 };

// Pixels of one's own.
class IBitmap : public virtual nbase::SupportWeakCallback {
public:
    virtual bool Init(int width, int height) = 0; // replaces what was there; false leaves it empty
    virtual void Clear() = 0;
    virtual Surface DetachBitmap() = 0;
    virtual Surface GetBitmap() const = 0;
    virtual unsigned char* GetBits() = 0;
    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;
    // Sets all four bytes of the pixels in the rectangle.
    virtual void ClearAlpha(const UiRect& rect, int alpha) = 0;
    // Makes the rectangle opaque except in the bitmap's corners; with a marker value, only what has alpha 0 becomes
    // opaque and what has the marker becomes transparent.
    virtual void RestoreAlpha(const UiRect& rect, const UiRect& corner) = 0;
    virtual void RestoreAlpha(const UiRect& rect, const UiRect& corner, int alpha) = 0;
};

class IPen : public virtual nbase::SupportWeakCallback {
public:
    virtual std::unique_ptr<IPen> Clone() const = 0;
    virtual void SetWidth(int width) = 0;
    virtual int GetWidth() const = 0;
    virtual void SetColor(ARGB color) = 0;
    virtual ARGB GetColor() const = 0;
    virtual void SetStartCap(LineCap cap) = 0;
    virtual void SetEndCap(LineCap cap) = 0;
    virtual void SetDashCap(DashCap cap) = 0;
    virtual LineCap GetStartCap() const = 0;
    virtual LineCap GetEndCap() const = 0;
    virtual DashCap GetDashCap() const = 0;
    virtual void SetLineJoin(LineJoin join) = 0;
    virtual LineJoin GetLineJoin() const = 0;
    virtual void SetDashStyle(DashStyle style) = 0;
    virtual DashStyle GetDashStyle() const = 0;
    // Makes a path or line drawn next look like this pen's.
    virtual void Apply(cairo_t* cairo) const = 0;
};

// One colour, or a picture repeated in both directions.
class IBrush : public virtual nbase::SupportWeakCallback {
public:
    virtual std::unique_ptr<IBrush> Clone() const = 0;
    virtual ARGB GetColor() const = 0;
    virtual void Apply(cairo_t* cairo) const = 0;
};

class IMatrix : public virtual nbase::SupportWeakCallback {
public:
    // Each takes effect before those called earlier. Angles in degrees, clockwise.
    virtual void Translate(int dx, int dy) = 0;
    virtual void Scale(int sx, int sy) = 0;
    virtual void Rotate(float angle) = 0;
    virtual void RotateAt(float angle, CPoint center) = 0;
    virtual CPoint Map(CPoint point) const = 0;
    virtual void Apply(cairo_t* cairo) const = 0;
};

class IPath : public virtual nbase::SupportWeakCallback {
public:
    virtual std::unique_ptr<IPath> Clone() const = 0;
    virtual void Reset() = 0;
    virtual void SetFillMode(FillMode mode) = 0;
    virtual FillMode GetFillMode() const = 0;
    virtual void StartFigure() = 0;
    virtual void CloseFigure() = 0;
    virtual void AddLine(int x1, int y1, int x2, int y2) = 0;
    virtual void AddLines(const CPoint* points, int count) = 0;
    virtual void AddBezier(int x1, int y1, int x2, int y2, int x3, int y3, int x4, int y4) = 0;
    virtual void AddCurve(const CPoint* points, int count) = 0; // smooth, through all points
    virtual void AddRect(const UiRect& rect) = 0;
    virtual void AddRect(int left, int top, int right, int bottom) = 0;
    virtual void AddEllipse(const UiRect& rect) = 0;
    virtual void AddEllipse(int left, int top, int right, int bottom) = 0;
    virtual void AddArc(int x, int y, int width, int height, float start_angle, float sweep_angle) = 0;
    virtual void AddPie(int x, int y, int width, int height, float start_angle, float sweep_angle) = 0;
    virtual void AddPolygon(const CPoint* points, int count) = 0;
    virtual UiRect GetBounds(const IPen* pen) const = 0;
    virtual bool IsContainsPoint(int x, int y) const = 0;
    virtual bool IsStrokeContainsPoint(int x, int y, const IPen* pen) const = 0;
    virtual void Transform(const IMatrix* matrix) = 0;
    // Replaces the path of the context by this one.
    virtual void Apply(cairo_t* cairo) const = 0;
};

// Makes everything that draws.
class IRenderFactory {
public:
    virtual ~IRenderFactory() = default;
    virtual std::unique_ptr<IPen> CreatePen(ARGB color, int width = 1) = 0;
    virtual std::unique_ptr<IBrush> CreateBrush(const Surface& bitmap) = 0;
    virtual std::unique_ptr<IBrush> CreateBrush(ARGB color) = 0;
    virtual std::unique_ptr<IMatrix> CreateMatrix() = 0;
    virtual std::unique_ptr<IPath> CreatePath() = 0;
    virtual std::unique_ptr<IBitmap> CreateBitmap() = 0;
    virtual std::unique_ptr<IRenderContext> CreateRenderContext() = 0;
};

// Over Cairo and Pango.
class RenderFactory_Cairo : public IRenderFactory {
public:
    std::unique_ptr<IPen> CreatePen(ARGB color, int width = 1) override;
    std::unique_ptr<IBrush> CreateBrush(const Surface& bitmap) override;
    std::unique_ptr<IBrush> CreateBrush(ARGB color) override;
    std::unique_ptr<IMatrix> CreateMatrix() override;
    std::unique_ptr<IPath> CreatePath() override;
    std::unique_ptr<IBitmap> CreateBitmap() override;
    std::unique_ptr<IRenderContext> CreateRenderContext() override;
};

} // namespace ui
