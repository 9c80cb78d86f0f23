/*
 * Brings cairo pictures into windows and keeps track of what has yet to be painted. InvalidateRect
 * gathers an area in the record, TakePaint makes a WM_PAINT of it, and PresentSurface sends the
 * finished picture: through shared memory if the server takes it, else through cairo. For a
 * translucent window it first cuts the shape to the picture; cuts remembers the last shape, so
 * that an unchanged one costs no request. FinishPaint needs the count of invalidations from before
 * the handler ran.
 */
#include "platform/window/x11/Subjects.h"

#include <X11/extensions/XShm.h>
#include <X11/extensions/shape.h>
#include <cairo-xlib.h>
#include <cairo.h>
#include <sys/ipc.h>
#include <sys/mman.h>
#include <sys/shm.h>

#include <algorithm>
#include <cmath>
#include <cstring>

// From a finished picture to the screen, and the shapes that make a window end where its picture does.
namespace platform {

using namespace x11;

namespace {

constexpr int LatestPaint = 16; // milliseconds that other messages may hold up a paint
constexpr std::size_t MostRectangles = 4000;

// Only compared for equality, so it may wrap around.
unsigned invalidations = 0;
std::int64_t last_paint = 0;

// One piece of shared memory carries every picture to the server.
class Carrier {
public:
    // Memory for so many bytes that the server has finished with; none when it can't share memory with us.
    std::uint32_t* Take(std::size_t bytes)
    {
        Display* display = TheDisplay();
        // One refusal is final: supported_ stays false and later pictures go through cairo at
        // once.
        if (!supported_ || !XShmQueryExtension(display))
            return nullptr;
        // The server reads the memory only when it gets to the request. Writing before that would
        // put parts of the new picture into the old one.
        if (LastKnownRequestProcessed(display) < last_use_)
            XSync(display, False);
        if (bytes <= size_)
            return reinterpret_cast<std::uint32_t*>(segment_.shmaddr);
        // Sets size_ to 0, so that after a failure below the next call starts afresh instead of
        // using memory that is gone.
        Release();
        // Up to whole mebibytes, so that a window growing slowly does not need a new segment at
        // each step: 1920 x 1080 pixels are 8294400 bytes and become 8388608.
        bytes = (bytes + 0xFFFFF) & ~std::size_t{0xFFFFF};
        segment_.shmid = shmget(IPC_PRIVATE, bytes, IPC_CREAT | 0600);
        if (segment_.shmid == -1)
            return nullptr;
        segment_.shmaddr = static_cast<char*>(shmat(segment_.shmid, nullptr, 0));
        segment_.readOnly = True;
        // A server on another machine refuses; only the answer tells.
        refused = false;
        // Errors of earlier requests must arrive while the usual handler is still in place, or
        // they would pass for a refusal. The second XSync brings the answer to XShmAttach before
        // that handler returns.
        XSync(display, False);
        const auto before = XSetErrorHandler([](Display* whose, XErrorEvent*) {
            if (whose == TheDisplay())
                refused = true;
            return 0;
        });
        XShmAttach(display, &segment_);
        XSync(display, False);
        XSetErrorHandler(before);
        shmctl(segment_.shmid, IPC_RMID, nullptr); // goes with its last user
        if (refused) {
            shmdt(segment_.shmaddr);
            supported_ = false;
            return nullptr;
        }
        size_ = bytes;
        madvise(segment_.shmaddr, size_, MADV_POPULATE_WRITE); // all pages at once take half the time
        return reinterpret_cast<std::uint32_t*>(segment_.shmaddr);
    }

    // The pixels must lie at the start of the memory from Take, row after row without gaps, in the
    // size of part.
    void Send(const Looks& looks, ::Window window, GC gc, const RECT& part)
    {
        Display* display = TheDisplay();
        const auto width = static_cast<unsigned>(part.right - part.left);
        const auto height = static_cast<unsigned>(part.bottom - part.top);
        XImage* image = XShmCreateImage(display, looks.visual, static_cast<unsigned>(looks.depth), ZPixmap,
                                        segment_.shmaddr, &segment_, width, height);
        // The number that XShmPutImage is about to get; Take compares it with what the server has
        // processed. It has to be read before the request is made.
        last_use_ = NextRequest(display);
        XShmPutImage(display, window, gc, image, 0, 0, part.left, part.top, width, height, False);
        XDestroyImage(image); // not the memory
    }

private:
    void Release()
    {
        if (!size_)
            return;
        XShmDetach(TheDisplay(), &segment_);
        XSync(TheDisplay(), False);
        shmdt(segment_.shmaddr);
        size_ = 0;
    }

    // Static because an error handler is a plain function and can't capture the carrier.
    static inline bool refused = false;

    XShmSegmentInfo segment_{};
    // 0 while no segment is attached.
    std::size_t size_ = 0;
    unsigned long last_use_ = 0;
    bool supported_ = true;
};

Carrier carrier;

std::uint32_t Scale(std::uint32_t pixel, std::uint32_t alpha) // each of four bytes by alpha / 255
{
    // Two bytes at a time, each with eight free bits above it for the product. Adding 128 and then
    // the upper byte of the sum makes the shift by 8 a rounded division by 255: 200 at alpha 128
    // gives 25728, then 25828, then 100. An alpha above 255 would spill into the neighbour.
    const std::uint32_t even = (pixel & 0xFF00FF) * alpha + 0x800080;
    const std::uint32_t odd = ((pixel >> 8) & 0xFF00FF) * alpha + 0x800080;
    return (((even + ((even >> 8) & 0xFF00FF)) >> 8) & 0xFF00FF) | ((odd + ((odd >> 8) & 0xFF00FF)) & 0xFF00FF00);
}

// Where nobody blends, what is at least half opaque shows in its full colour.
std::uint32_t Opaque(std::uint32_t pixel)
{
    const std::uint32_t alpha = pixel >> 24;
    // Nothing to undo at 255, and at 0 the division below would fail.
    if (alpha == 255 || alpha == 0)
        return pixel | 0xFF000000;
    std::uint32_t result = 0xFF000000;
    // Colours are stored already multiplied by alpha, and this takes it out again: 64 at alpha 128
    // becomes 64 * 255 / 128 = 127. The limit holds for a colour larger than its alpha.
    for (int shift = 0; shift < 24; shift += 8)
        result |= std::min<std::uint32_t>(((pixel >> shift) & 0xFF) * 255 / alpha, 255) << shift;
    return result;
}

// A view of the surface's own memory: it owns nothing and is good only as long as the surface is.
struct Picture {
    const unsigned char* data;
    int stride;
    int width;
    int height;

    // The stride counts bytes and may be more than width * 4, so rows can't be found by counting
    // pixels.
    const std::uint32_t* Row(int y) const { return reinterpret_cast<const std::uint32_t*>(data + y * stride); }
};

Picture Look(cairo_surface_t* surface)
{
    // Drawing that cairo still holds back must be in memory before it is read directly.
    cairo_surface_flush(surface);
    return {cairo_image_surface_get_data(surface), cairo_image_surface_get_stride(surface),
            cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface)};
}

// By us in a frame, else by the desktop.
bool IsBlended(const Record& record)
{
    return record->host || GetServer().has_compositor;
}

void CopyRow(const std::uint32_t* from, std::uint32_t* to, int count, const Record& record, std::uint8_t alpha)
{
    const bool blended = IsBlended(record);
    // Pixels go as they are if the window is opaque or the picture is blended at full strength.
    // Without blending, alpha plays no part in the colours; CutToPicture hides the window when it
    // is 0.
    if (!record->translucent || (alpha == 255 && blended)) {
        std::memcpy(to, from, static_cast<std::size_t>(count) * 4);
        return;
    }
    for (int x = 0; x < count; ++x)
        to[x] = blended ? Scale(from[x], alpha) : Opaque(from[x]);
}

// ---- Shapes

using Rows = std::vector<XRectangle>;

// No rows mean an empty shape, not the lack of one. YXBanded promises the server rectangles sorted
// by y, then x, with equal top and height within a band; MakeShape and RoundedRows build them so.
void SetShape(::Window id, int kind, const Rows& rows)
{
    XShapeCombineRectangles(TheDisplay(), id, kind, 0, 0, const_cast<XRectangle*>(rows.data()),
                            static_cast<int>(rows.size()), ShapeSet, YXBanded);
}

XRectangle MakeRectangle(int x, int y, int width, int height)
{
    return {static_cast<short>(x), static_cast<short>(y), static_cast<unsigned short>(width),
            static_cast<unsigned short>(height)};
}

// From here to there in one row of a picture.
struct Run {
    int begin;
    // One past the last pixel.
    int end;
    bool operator==(const Run&) const = default;
};
using Runs = std::vector<Run>;

Runs FindRuns(const std::uint32_t* row, int width, std::uint32_t least_alpha)
{
    const auto shows = [=](int x) { return row[x] >> 24 >= least_alpha; };
    Runs runs;
    for (int x = 0; x < width; ++x) {
        if (!shows(x))
            continue;
        const int begin = x;
        // Stops at a pixel that doesn't show or at the end, so the outer loop may step over it.
        // With alphas 0, 255, 255, 0, 255 the runs are 1 to 3 and 4 to 5.
        while (x < width && shows(x))
            ++x;
        runs.push_back({begin, x});
    }
    return runs;
}

// What a layered window is cut to: the part of its picture that shows. Where it is blended only the mouse needs to
// know.
struct Cut {
    // Neither ShapeBounding nor ShapeInput, so the first picture counts as a change of kind.
    int kind = -1;
    bool shows = true; // false while the whole window is faded out
    std::vector<Runs> rows;
    std::vector<bool> inked; // rows that have more than the least alpha, which is only there to catch the mouse
};
// Rows as last applied, by window. ShapeForChildren applies them again without needing the
// picture.
std::map<HWND, Cut> cuts;

// Equal rows in one. A picture with very many pieces is taken from the first to the last pixel of each row.
Rows MakeShape(const std::vector<Runs>& rows)
{
    std::size_t pieces = 0;
    for (const Runs& runs : rows)
        pieces += runs.size();
    // Counted before equal rows are joined, so a tall picture may turn coarse although few
    // rectangles would be left.
    const bool coarse = pieces > MostRectangles;

    Rows result;
    for (std::size_t y = 0; y < rows.size();) {
        std::size_t end = y + 1;
        // Ten equal rows with a run from 5 to 20 become one rectangle, 15 wide and 10 high.
        while (end < rows.size() && rows[end] == rows[y])
            ++end;
        Runs runs = rows[y];
        if (coarse && !runs.empty())
            runs = {{runs.front().begin, runs.back().end}};
        for (const Run& run : runs)
            result.push_back(
                MakeRectangle(run.begin, static_cast<int>(y), run.end - run.begin, static_cast<int>(end - y)));
        y = end;
    }
    return result;
}

// Children show whatever their parent's picture has below them.
void ApplyCut(const Record& record, const Cut& cut)
{
    // This replaces the shape, so the children have to be added after it, each time.
    SetShape(record->id, cut.kind, cut.shows ? MakeShape(cut.rows) : Rows());
    Rows children;
    for (const HWND window : record->children) {
        const Record child = Find(window);
        if (child && child->Has(WS_VISIBLE) && !IsEmpty(child->rectangle))
            children.push_back(
                MakeRectangle(child->rectangle.left, child->rectangle.top, child->Width(), child->Height()));
    }
    // Unsorted, as children may lie in any order and overlap.
    if (!children.empty())
        XShapeCombineRectangles(TheDisplay(), record->id, cut.kind, 0, 0, children.data(),
                                static_cast<int>(children.size()), ShapeUnion, Unsorted);
}

// Lets the mouse through everywhere, or nowhere.
void SetMouseShape(const Record& record)
{
    // An empty list of rectangles catches nothing; removing the mask gives back the whole window.
    if (record->extended_style & WS_EX_TRANSPARENT)
        SetShape(record->id, ShapeInput, {});
    else
        XShapeCombineMask(TheDisplay(), record->id, ShapeInput, 0, 0, NoXid, ShapeSet);
}

void TellInk(const Record& record, const Cut& cut, const std::vector<bool>& before)
{
    if (!record->host || cut.inked == before)
        return;
    // Pairs of first row and row after the last. If rows 2, 3, 4 and 7 have ink, the list is 0, 0,
    // 2, 5, 7, 8; if row 0 has some, the first pair itself grows.
    std::vector<long> bands{0, 0}; // never empty: that would mean all
    for (std::size_t y = 0; y < cut.inked.size(); ++y) {
        if (!cut.inked[y])
            continue;
        if (bands.back() != static_cast<long>(y))
            bands.insert(bands.end(), 2, static_cast<long>(y));
        ++bands.back();
    }
    // Format 32 means an array of long to Xlib, whatever the size of a long.
    XChangeProperty(TheDisplay(), record->id, GetServer().atoms.VEMO_INK, XA_CARDINAL, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(bands.data()), static_cast<int>(bands.size()));
}

void CutToPicture(const Record& record, const Picture& picture, const RECT& part, std::uint8_t alpha)
{
    const bool blended = IsBlended(record);
    // SetMouseShape has left such a window without any input area, and a cut would give it one
    // again.
    if (blended && (record->extended_style & WS_EX_TRANSPARENT))
        return;
    Cut& cut = cuts[record->handle];
    const int kind = blended ? ShapeInput : ShapeBounding;
    bool changed = cut.kind != kind || cut.shows != (alpha > 0);
    // The shape of the other kind must go, or it would go on cutting the window. Without rows, the
    // whole picture is then looked at again.
    if (cut.kind != kind) { // the first picture, or the compositor came or went
        if (blended)
            XShapeCombineMask(TheDisplay(), record->id, ShapeBounding, 0, 0, NoXid, ShapeSet);
        else
            SetMouseShape(record);
        cut.rows.clear();
    }
    // With another height the remembered rows are no use as a comparison, so all of them are read,
    // not just those in part.
    const bool all = static_cast<int>(cut.rows.size()) != picture.height;
    cut.rows.resize(static_cast<std::size_t>(picture.height));
    const std::vector<bool> inked_before = cut.inked;
    cut.inked.resize(cut.rows.size());
    for (int y = all ? 0 : part.top; y < (all ? picture.height : part.bottom); ++y) {
        cut.inked[static_cast<std::size_t>(y)] = std::any_of(picture.Row(y), picture.Row(y) + picture.width,
                                                             [](std::uint32_t pixel) { return pixel >> 24 > 1; });
        // Blended, even the faintest pixel catches the mouse; otherwise a pixel is shown from half
        // opaque, 128, upwards. Runs span the full width of the row, although part may be
        // narrower.
        Runs runs = FindRuns(picture.Row(y), picture.width, blended ? 1 : 128);
        Runs& before = cut.rows[static_cast<std::size_t>(y)];
        if (runs == before)
            continue;
        before = std::move(runs);
        changed = true;
    }
    TellInk(record, cut, inked_before);
    cut.kind = kind;
    cut.shows = alpha > 0;
    // Even without a changed row a new height changes the shape: a picture that only lost its
    // lower rows still has equal ones above.
    if (changed || all)
        ApplyCut(record, cut);
}

// The ellipse is given by its full width and height, so a and b are the radii of a corner.
Rows RoundedRows(int width, int height, SIZE ellipse)
{
    Rows rows;
    const double a = ellipse.cx / 2.0;
    const double b = ellipse.cy / 2.0;
    const auto inset = [&](double from_edge) {
        // How far the middle of the row lies above the ellipse's centre; from there on the edge is
        // straight. For an ellipse of 16 x 16 the top row has up = 7.5 and an inset of 8 - 8 *
        // 0.348, rounded to 5.
        const double up = b - from_edge;
        return up <= 0 ? 0 : static_cast<int>(std::lround(a - a * std::sqrt(std::max(0.0, 1 - up * up / (b * b)))));
    };
    for (int y = 0; y < height; ++y) {
        // The smaller distance to top or bottom makes both ends alike, and half the width as a
        // limit keeps the rectangle from getting a negative width.
        const int x = std::min(inset(std::min(y, height - 1 - y) + 0.5), width / 2);
        // Neighbouring rows with the same inset grow into one rectangle, so the straight middle is
        // a single one.
        if (!rows.empty() && rows.back().x == x)
            ++rows.back().height;
        else
            rows.push_back(MakeRectangle(x, y, width - 2 * x, 1));
    }
    return rows;
}

GC ContextFor(bool translucent)
{
    static GC contexts[2];
    static ::Window examples[2];
    // One context for opaque and one for translucent windows, made at first use and kept.
    GC& gc = contexts[translucent];
    if (!gc) {
        Server& server = GetServer();
        const Looks& looks = translucent ? server.translucent : server.opaque;
        // A context belongs to a depth, not to the drawable that it was made with.
        examples[translucent] = XCreatePixmap(server.display, server.root, 1, 1, static_cast<unsigned>(looks.depth));
        gc = XCreateGC(server.display, examples[translucent], 0, nullptr);
        XFreePixmap(server.display, examples[translucent]);
    }
    return gc;
}

void DrawWithCairo(const Record& record, const Looks& looks, cairo_surface_t* picture, const RECT& part,
                   std::uint8_t alpha)
{
    cairo_surface_t* screen =
        cairo_xlib_surface_create(TheDisplay(), record->canvas, looks.visual, record->Width(), record->Height());
    cairo_t* context = cairo_create(screen);
    cairo_rectangle(context, part.left, part.top, part.right - part.left, part.bottom - part.top);
    // Keeps the paint within part; what the window shows around it stays.
    cairo_clip(context);
    // At full alpha the picture's pixels replace the old ones, transparent ones included, where
    // the usual operator would lay them over.
    cairo_set_operator(context, CAIRO_OPERATOR_SOURCE);
    cairo_set_source_surface(context, picture, 0, 0);
    cairo_paint_with_alpha(context, alpha / 255.0);
    cairo_destroy(context);
    cairo_surface_destroy(screen);
}

bool HasOurPixels(const Looks& looks)
{
    // Pixels are sent just as they lie in memory, so the server must expect the same order of
    // colours and bytes as CopyRow writes. For others cairo does the conversion.
    return looks.visual->red_mask == 0xFF0000 && looks.visual->blue_mask == 0xFF && looks.depth >= 24 &&
           ImageByteOrder(TheDisplay()) == LSBFirst;
}

} // namespace

namespace x11 {

unsigned InvalidationCount()
{
    return invalidations;
}

// Waits until nothing else is to be done, but not for ever.
bool TakePaint(MSG& message, bool idle)
{
    if (!idle && NowMilliseconds() - last_paint < LatestPaint)
        return false;
    SettlePopUps();
    // Gives out the first window that qualifies. Its update area stays as it is, so that the
    // handler can still ask for it with GetUpdateRect.
    for (const auto& [window, record] : AllWindows()) {
        if (IsEmpty(record->update) || !record->mapped || !IsWindowVisible(window))
            continue;
        message = {window, WM_PAINT, 0, 0};
        return true;
    }
    return false;
}

// A handler that did not say so has painted all the same, or it would be asked for ever.
void FinishPaint(const Record& record, unsigned before)
{
    last_paint = NowMilliseconds();
    // If anything was invalidated meanwhile, the area is kept: that may cost one paint too many,
    // but no request made by the handler itself is lost.
    if (record->alive && invalidations == before)
        record->update = {};
}

void ForgetPainting(const Record& record)
{
    cuts.erase(record->handle);
}

void ShapeForChildren(const Record& record)
{
    // The children are part of the shape, so the remembered cut is applied again with their
    // present places. A window that was never cut needs nothing.
    const auto cut = cuts.find(record->handle);
    if (cut != cuts.end() && record->id && !record->destroying)
        ApplyCut(record, cut->second);
}

void ShapeAnew(const Record& record)
{
    // Taken out of the map so that the next picture is handled like a first one; the node still
    // tells which kind of shape has to be removed.
    const auto cut = cuts.extract(record->handle);
    if (!record->id)
        return;
    XDeleteProperty(TheDisplay(), record->id, GetServer().atoms.VEMO_INK);
    if (cut && cut.mapped().kind == ShapeBounding)
        XShapeCombineMask(TheDisplay(), record->id, ShapeBounding, 0, 0, NoXid, ShapeSet);
    SetMouseShape(record);
    InvalidateRect(record->handle, nullptr);
}

void RefreshShapes()
{
    // CutToPicture notices a change in blending only when it gets a picture, so each translucent
    // window is asked for a new one.
    for (const auto& [window, record] : AllWindows()) {
        if (record->translucent)
            InvalidateRect(window, nullptr);
    }
}

} // namespace x11

void InvalidateRect(HWND window, const RECT* rectangle)
{
    const Record record = Find(window);
    if (!record)
        return;
    ++invalidations;
    const RECT all = GetClientRect(window);
    // One rectangle holds everything, so two distant areas also bring in what lies between them.
    record->update = Union(record->update, rectangle ? Intersection(*rectangle, all) : all);
}

RECT GetUpdateRect(HWND window)
{
    const Record record = Find(window);
    return record ? record->update : RECT();
}

void ValidateWindow(HWND window)
{
    // Counts as a paint, so TakePaint gives other messages their turn first.
    last_paint = NowMilliseconds();
    if (const Record record = Find(window))
        record->update = {};
}

void UpdateWindow(HWND window)
{
    // Calls the handler at once, without the wait in TakePaint.
    const Record record = Find(window);
    if (record && !IsEmpty(record->update) && IsWindowVisible(window))
        DispatchMessage({window, WM_PAINT, 0, 0});
}

void PresentSurface(HWND window, cairo_surface_t* surface, const RECT& part, std::uint8_t alpha)
{
    const Record record = Find(window);
    if (!record || !record->id || !surface)
        return;
    const Picture picture = Look(surface);
    // Picture and window may differ in size for a while; only what both have is sent, and no row
    // beyond the picture is read.
    const RECT visible = Intersection(
        part, {0, 0, std::min(picture.width, record->Width()), std::min(picture.height, record->Height())});
    if (!picture.data || IsEmpty(visible))
        return;
    if (record->translucent)
        CutToPicture(record, picture, visible, alpha);

    const Looks& looks = record->translucent ? GetServer().translucent : GetServer().opaque;
    const int width = visible.right - visible.left;
    const int height = visible.bottom - visible.top;
    // No memory is no failure: DrawWithCairo then shows the same part.
    std::uint32_t* pixels = HasOurPixels(looks)
                                ? carrier.Take(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4)
                                : nullptr;
    if (!pixels) {
        DrawWithCairo(record, looks, surface, visible, alpha);
        XFlush(TheDisplay());
        return;
    }
    // The rows are packed to the visible width, without the picture's stride, as Send expects
    // them.
    for (int y = 0; y < height; ++y)
        CopyRow(picture.Row(visible.top + y) + visible.left, pixels + static_cast<std::ptrdiff_t>(y) * width, width,
                record, alpha);
    // Has to be read before Send: afterwards it would be the number of a later request than the
    // one with the pixels.
    if (Same(visible, GetClientRect(window)))
        record->whole_picture = NextRequest(TheDisplay());
    carrier.Send(looks, record->canvas, ContextFor(record->translucent), visible);
    XFlush(TheDisplay()); // the caller may be busy for a while
}

void SetRoundCorners(HWND window, SIZE ellipse)
{
    const Record record = Find(window);
    if (!record || !record->id)
        return;
    if (ellipse.cx <= 0 || ellipse.cy <= 0) {
        // Only a shape made here is removed; the one that CutToPicture may have given the window
        // stays.
        if (record->corners.cx > 0)
            XShapeCombineMask(TheDisplay(), record->id, ShapeBounding, 0, 0, NoXid, ShapeSet);
        record->corners = {};
        return;
    }
    record->corners = ellipse;
    // The rows fit the window's present size only; another size needs new ones.
    SetShape(record->id, ShapeBounding, RoundedRows(record->Width(), record->Height(), ellipse));
}

} // namespace platform
