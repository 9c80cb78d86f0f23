/*
 * Puts the drawing tools on top of Cairo: pens, brushes, matrices, paths and bitmaps, which
 * RenderFactory_Cairo hands out as new objects owned by the caller. Pens, brushes and matrices
 * hold plain values and reach Cairo in Apply, which writes them into the context it is given. A
 * path gathers its figures in a private context, and its Apply replaces the path of the target
 * with them. No Apply draws anything: the caller applies path and pen or brush and then strokes or
 * fills. What is changed on a tool afterwards needs another Apply to show.
 */
#include "uikit/render/RenderFactory.h"

#include <cmath>
#include <numbers>

#include "uikit/render/Pixels.h"

namespace ui {

namespace {

class Bitmap_Cairo : public IBitmap {
public:
    // A second call replaces the surface. If no surface can be made, the old one is given up too
    // and the bitmap stays empty.
    bool Init(int width, int height) override
    {
        surface_ = CreateSurface(width, height);
        return surface_ != nullptr;
    }
    void Clear() override { ClearAlpha({{0, 0}, GetSurfaceSize(surface_)}, 0); }
    // Leaves the bitmap without a surface, so GetBits gives null until the next Init.
    Surface DetachBitmap() override { return std::exchange(surface_, nullptr); }
    Surface GetBitmap() const override { return surface_; }
    unsigned char* GetBits() override { return surface_ ? cairo_image_surface_get_data(surface_.get()) : nullptr; }
    int GetWidth() const override { return GetSurfaceSize(surface_).cx; }
    int GetHeight() const override { return GetSurfaceSize(surface_).cy; }
    void ClearAlpha(const UiRect& rect, int alpha) override { ClearSurfaceAlpha(surface_, rect, alpha); }
    void RestoreAlpha(const UiRect& rect, const UiRect& corner) override { MakeSurfaceOpaque(surface_, rect, corner); }
    void RestoreAlpha(const UiRect& rect, const UiRect& corner, int alpha) override
    {
        RestoreSurfaceAlpha(surface_, rect, corner, alpha);
    }

private:
    Surface surface_;
};

class Pen_Cairo : public IPen {
public:
    Pen_Cairo(ARGB color, int width) : color_(color), width_(width) {}

    std::unique_ptr<IPen> Clone() const override { return std::make_unique<Pen_Cairo>(*this); }
    void SetWidth(int width) override { width_ = width; }
    int GetWidth() const override { return width_; }
    void SetColor(ARGB color) override { color_ = color; }
    ARGB GetColor() const override { return color_; }
    void SetStartCap(LineCap cap) override { start_cap_ = cap; }
    void SetEndCap(LineCap cap) override { end_cap_ = cap; }
    void SetDashCap(DashCap cap) override { dash_cap_ = cap; }
    LineCap GetStartCap() const override { return start_cap_; }
    LineCap GetEndCap() const override { return end_cap_; }
    DashCap GetDashCap() const override { return dash_cap_; }
    void SetLineJoin(LineJoin join) override { join_ = join; }
    LineJoin GetLineJoin() const override { return join_; }
    void SetDashStyle(DashStyle style) override { dash_ = style; }
    DashStyle GetDashStyle() const override { return dash_; }

    void Apply(cairo_t* cairo) const override
    {
        SetSource(cairo, color_);
        cairo_set_line_width(cairo, width_);
        cairo_set_line_join(cairo, join_ == LineJoin::Round   ? CAIRO_LINE_JOIN_ROUND
                                   : join_ == LineJoin::Bevel ? CAIRO_LINE_JOIN_BEVEL
                                                              : CAIRO_LINE_JOIN_MITER);
        // Dashes and gaps in pen widths.
        double dashes[] = {3, 1, 1, 1, 1, 1};
        // Indexed by the value of DashStyle, so the entries must keep the order of that enum. Each
        // is how many of the lengths above are used; 0 means an unbroken line. A count of 4 with a
        // pen 2 wide gives 6 on, 2 off, 2 on, 2 off.
        constexpr int kCounts[] = {0, 2, 2, 4, 6, 0};
        // A dot is as long as the pen is wide; the other patterns start with a dash of three
        // widths.
        dashes[0] = dash_ == DashStyle::Dot ? 1 : 3;
        for (double& dash : dashes)
            dash *= width_;
        // With a width of 0 all lengths would be 0, which Cairo answers by putting the context
        // into an error state that stops all further drawing. Hence no dashes then.
        cairo_set_dash(cairo, dashes, width_ > 0 ? kCounts[static_cast<int>(dash_)] : 0, 0);
        const bool solid = dash_ == DashStyle::Solid || dash_ == DashStyle::Custom;
        // Cairo has a single cap setting for line ends and dash ends alike. An unbroken line
        // therefore takes it from the start cap, a dashed one from the dash cap. Cairo knows no
        // triangle, so round stands in for it.
        const bool round =
            solid ? start_cap_ == LineCap::Round || start_cap_ == LineCap::Triangle : dash_cap_ != DashCap::Flat;
        cairo_set_line_cap(cairo, round                                    ? CAIRO_LINE_CAP_ROUND
                                  : solid && start_cap_ == LineCap::Square ? CAIRO_LINE_CAP_SQUARE
                                                                           : CAIRO_LINE_CAP_BUTT);
    }

private:
    ARGB color_;
    int width_;
    LineCap start_cap_ = LineCap::Flat;
    LineCap end_cap_ = LineCap::Flat;
    DashCap dash_cap_ = DashCap::Flat;
    LineJoin join_ = LineJoin::Miter;
    DashStyle dash_ = DashStyle::Solid;
};

// Either one colour or a tiled picture; the picture wins when there is one.
class Brush_Cairo : public IBrush {
public:
    Brush_Cairo(ARGB color, Surface bitmap) : color_(color), bitmap_(std::move(bitmap)) {}

    std::unique_ptr<IBrush> Clone() const override { return std::make_unique<Brush_Cairo>(*this); }
    ARGB GetColor() const override { return color_; }
    void Apply(cairo_t* cairo) const override
    {
        if (!bitmap_)
            return SetSource(cairo, color_);
        // The tiles start at the origin of the coordinates in force at this call, so a context
        // moved beforehand moves the pattern too.
        cairo_set_source_surface(cairo, bitmap_.get(), 0, 0);
        // Belongs to the source just set, so it has to come after it. Without it nothing would be
        // painted beyond the picture's edges.
        cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_REPEAT);
    }

private:
    ARGB color_;
    Surface bitmap_;
};

// Each new step acts on a point before the steps added earlier, as Cairo multiplies it in from
// that side.
class Matrix_Cairo : public IMatrix {
public:
    Matrix_Cairo() { cairo_matrix_init_identity(&matrix_); }

    void Translate(int dx, int dy) override { cairo_matrix_translate(&matrix_, dx, dy); }
    void Scale(int sx, int sy) override { cairo_matrix_scale(&matrix_, sx, sy); }
    void Rotate(float angle) override { cairo_matrix_rotate(&matrix_, angle * std::numbers::pi / 180); }
    // Read from the last call to the first: the centre is moved to the origin, the turn is made,
    // and the centre is moved back. With 90 degrees about (10, 10), the point (20, 10) becomes
    // (10, 0), then (0, 10), then (10, 20).
    void RotateAt(float angle, CPoint center) override
    {
        Translate(center.x, center.y);
        Rotate(angle);
        Translate(-center.x, -center.y);
    }
    CPoint Map(CPoint point) const override
    {
        double x = point.x;
        double y = point.y;
        cairo_matrix_transform_point(&matrix_, &x, &y);
        // Rounds to the nearest whole number, halves away from zero: 2.5 gives 3 and -2.5 gives
        // -3.
        return {static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))};
    }
    // Adds to the matrix that the context has already: points pass through this one first, then
    // through the old one.
    void Apply(cairo_t* cairo) const override
    {
        cairo_matrix_t inverse = matrix_;
        if (cairo_matrix_invert(&inverse) == CAIRO_STATUS_SUCCESS) // a flat one would spoil the context for good
            cairo_transform(cairo, &matrix_);
    }

private:
    cairo_matrix_t matrix_;
};

// Keeps its figures as the path of a Cairo context that nothing is drawn on.
class Path_Cairo : public IPath {
public:
    Path_Cairo()
    {
        // The context keeps its own reference to this surface, so the pointer may go at the end of
        // the constructor. One pixel is enough, since neither extents nor hit tests depend on the
        // surface's size.
        const SurfacePtr nothing(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1));
        cairo_.reset(cairo_create(nothing.get()));
        Reset();
    }

    std::unique_ptr<IPath> Clone() const override
    {
        auto copy = std::make_unique<Path_Cairo>();
        // Carries over the figures and the fill mode, which is all the state a path has.
        Apply(copy->cairo_.get());
        return copy;
    }
    void Reset() override
    {
        cairo_new_path(cairo_.get());
        SetFillMode(FillMode::Alternate);
    }
    void SetFillMode(FillMode mode) override
    {
        cairo_set_fill_rule(cairo_.get(),
                            mode == FillMode::Winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
    }
    FillMode GetFillMode() const override
    {
        return cairo_get_fill_rule(cairo_.get()) == CAIRO_FILL_RULE_WINDING ? FillMode::Winding : FillMode::Alternate;
    }
    // Drops the current point without removing figures. The next cairo_line_to then only sets a
    // starting point instead of drawing a line to it.
    void StartFigure() override { cairo_new_sub_path(cairo_.get()); }
    void CloseFigure() override
    {
        cairo_close_path(cairo_.get());
        // After closing, Cairo's current point is the start of the closed figure; without this the
        // next line would be joined to it.
        StartFigure();
    }

    // Joins on to an open figure: (0, 0)-(10, 0) followed by (20, 0)-(20, 10) also gets the piece
    // from (10, 0) to (20, 0). Call StartFigure in between to keep them apart.
    void AddLine(int x1, int y1, int x2, int y2) override
    {
        cairo_line_to(cairo_.get(), x1, y1);
        cairo_line_to(cairo_.get(), x2, y2);
    }
    void AddLines(const CPoint* points, int count) override
    {
        for (int i = 0; i < count; ++i)
            cairo_line_to(cairo_.get(), points[i].x, points[i].y);
    }
    void AddBezier(int x1, int y1, int x2, int y2, int x3, int y3, int x4, int y4) override
    {
        cairo_line_to(cairo_.get(), x1, y1);
        cairo_curve_to(cairo_.get(), x2, y2, x3, y3, x4, y4);
    }
    // A smooth curve through all the points, one Bezier piece for each pair. The ends have one
    // neighbour only, so the point itself stands in for the other. For x = 0, 60, 120 the pulls
    // are 10, 20 and 10, and the first piece has its control points at 10 and 40. A single point
    // only sets or joins a position, and a count of 0 adds nothing.
    void AddCurve(const CPoint* points, int count) override
    {
        constexpr double kPull = 0.5 / 3; // of the way between a point's neighbours, along which the curve passes it
        const auto pull = [&](int i, int CPoint::*axis) {
            return (points[std::min(i + 1, count - 1)].*axis - points[std::max(i - 1, 0)].*axis) * kPull;
        };
        if (count > 0)
            cairo_line_to(cairo_.get(), points[0].x, points[0].y);
        for (int i = 0; i + 1 < count; ++i) {
            const CPoint& from = points[i];
            const CPoint& to = points[i + 1];
            cairo_curve_to(cairo_.get(), from.x + pull(i, &CPoint::x), from.y + pull(i, &CPoint::y),
                           to.x - pull(i + 1, &CPoint::x), to.y - pull(i + 1, &CPoint::y), to.x, to.y);
        }
    }
    void AddRect(const UiRect& rect) override
    {
        cairo_rectangle(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
        // The rectangle is closed already; this keeps a following line from starting at its
        // corner.
        StartFigure();
    }
    void AddRect(int left, int top, int right, int bottom) override { AddRect(UiRect(left, top, right, bottom)); }
    void AddEllipse(const UiRect& rect) override
    {
        // The namespace is needed, as the members of this name hide the free function.
        ui::AddEllipse(cairo_.get(), rect.left, rect.top, rect.GetWidth(), rect.GetHeight());
        StartFigure();
    }
    void AddEllipse(int left, int top, int right, int bottom) override { AddEllipse(UiRect(left, top, right, bottom)); }
    void AddArc(int x, int y, int width, int height, float start_angle, float sweep_angle) override
    {
        ui::AddArc(cairo_.get(), x, y, width, height, start_angle, sweep_angle);
    }
    void AddPie(int x, int y, int width, int height, float start_angle, float sweep_angle) override
    {
        StartFigure();
        // Divides by 2.0 to keep half pixels: a width of 5 puts the centre 2.5 from the left.
        cairo_move_to(cairo_.get(), x + width / 2.0, y + height / 2.0);
        AddArc(x, y, width, height, start_angle, sweep_angle);
        CloseFigure();
    }
    void AddPolygon(const CPoint* points, int count) override
    {
        StartFigure();
        AddLines(points, count);
        CloseFigure();
    }

    // With a pen, the room that the stroke takes; without one, that of the bare figures. Rounded
    // outwards so that nothing sticks out: a line from (0, 5) to (10, 5) under a solid pen 3 wide
    // with flat caps covers 3.5 to 6.5 in height and gives 3 to 7.
    UiRect GetBounds(const IPen* pen) const override
    {
        double left, top, right, bottom;
        const CairoState state(cairo_.get());
        if (pen)
            pen->Apply(cairo_.get());
        (pen ? cairo_stroke_extents : cairo_path_extents)(cairo_.get(), &left, &top, &right, &bottom);
        return {static_cast<int>(std::floor(left)), static_cast<int>(std::floor(top)),
                static_cast<int>(std::ceil(right)), static_cast<int>(std::ceil(bottom))};
    }
    // Follows the fill mode: of two rectangles, one inside the other, the inner one counts as
    // outside in Alternate mode, but as inside in Winding mode.
    bool IsContainsPoint(int x, int y) const override { return cairo_in_fill(cairo_.get(), x, y); }
    bool IsStrokeContainsPoint(int x, int y, const IPen* pen) const override
    {
        // The pen is applied to the path's own context, so its settings must not outlast this
        // call, or a later test without a pen would use them.
        const CairoState state(cairo_.get());
        if (pen)
            pen->Apply(cairo_.get());
        return cairo_in_stroke(cairo_.get(), x, y);
    }
    void Transform(const IMatrix* matrix) override
    {
        if (!matrix)
            return;
        // Must be copied before the path is emptied below. Cairo fixes points by the matrix in
        // force when they are added, so changing the matrix alone would leave the figures where
        // they are; they have to be added again under it. The path is not part of the state that
        // cairo_save keeps. A matrix that cannot be inverted is skipped by its Apply, and the
        // figures come back unchanged.
        const PathPtr path(cairo_copy_path(cairo_.get()));
        const CairoState state(cairo_.get());
        cairo_new_path(cairo_.get());
        matrix->Apply(cairo_.get());
        cairo_append_path(cairo_.get(), path.get());
    }
    // The target's earlier path is lost. The figures go through the target's matrix as it is now,
    // and the fill rule stays set there afterwards.
    void Apply(cairo_t* cairo) const override
    {
        const PathPtr path(cairo_copy_path(cairo_.get()));
        cairo_new_path(cairo);
        cairo_append_path(cairo, path.get());
        cairo_set_fill_rule(cairo, cairo_get_fill_rule(cairo_.get()));
    }

private:
    using PathPtr = std::unique_ptr<cairo_path_t, Deleter<cairo_path_destroy>>;

    CairoPtr cairo_;
};

} // namespace

std::unique_ptr<IPen> RenderFactory_Cairo::CreatePen(ARGB color, int width)
{
    return std::make_unique<Pen_Cairo>(color, width);
}

std::unique_ptr<IBrush> RenderFactory_Cairo::CreateBrush(const Surface& bitmap)
{
    // The colour 0 would be used only if the bitmap were null.
    return std::make_unique<Brush_Cairo>(0, bitmap);
}

std::unique_ptr<IBrush> RenderFactory_Cairo::CreateBrush(ARGB color)
{
    return std::make_unique<Brush_Cairo>(color, nullptr);
}

std::unique_ptr<IMatrix> RenderFactory_Cairo::CreateMatrix()
{
    return std::make_unique<Matrix_Cairo>();
}

std::unique_ptr<IPath> RenderFactory_Cairo::CreatePath()
{
    return std::make_unique<Path_Cairo>();
}

// The new bitmap has no pixels yet; Init has to be called first.
std::unique_ptr<IBitmap> RenderFactory_Cairo::CreateBitmap()
{
    return std::make_unique<Bitmap_Cairo>();
}

} // namespace ui
