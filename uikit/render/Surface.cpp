#include "uikit/render/Surface.h"

#include <cairo.h>
#include <sys/mman.h>
#include <unistd.h>

#include <deque>
#include <memory>

#include "uikit/render/Pixels.h"

namespace ui {

namespace {

constexpr std::int64_t kMaxSurfacePixels = 64 * 1024 * 1024;
constexpr int kMaxScaledPixels = 1024 * 1024;
constexpr int kManyPixels = 256 * 1024;
constexpr std::size_t kMostLargeCopies = 4; // more than lie in a window at a time

cairo_user_data_key_t notes_key;

// All at once take half the time of one after the other, as they are first written.
void TakePages(void* memory, std::size_t bytes)
{
    if (!std::align(getpagesize(), 1, memory, bytes))
        return;
    madvise(memory, bytes, MADV_HUGEPAGE);
    madvise(memory, bytes, MADV_POPULATE_WRITE);
}

// Kept with the surface and freed with it.
struct SurfaceNotes {
    CSize nominal;
    // The part that was drawn scaled most recently, and its scaled pixels once it was asked for a second time.
    UiRect part;
    CSize scaled_size;
    Surface scaled;
};

SurfaceNotes* FindNotes(const Surface& surface)
{
    return static_cast<SurfaceNotes*>(cairo_surface_get_user_data(surface.get(), &notes_key));
}

SurfaceNotes& GetNotes(const Surface& surface)
{
    if (SurfaceNotes* notes = FindNotes(surface))
        return *notes;
    auto* notes = new SurfaceNotes;
    cairo_surface_set_user_data(surface.get(), &notes_key, notes,
                                [](void* data) { delete static_cast<SurfaceNotes*>(data); });
    return *notes;
}

// A long page of pictures that are enlarged would otherwise keep the enlarged pixels of all of them.
void ForgetOldCopies(const Surface& newest)
{
    static std::deque<std::weak_ptr<cairo_surface_t>> pictures; // with a large copy, the newest last
    std::erase_if(pictures, [&](const auto& picture) { return picture.expired() || picture.lock() == newest; });
    pictures.push_back(newest);
    if (pictures.size() <= kMostLargeCopies)
        return;
    if (const Surface oldest = pictures.front().lock())
        GetNotes(oldest).scaled = nullptr;
    pictures.pop_front();
}

} // namespace

Surface CreateSurface(int width, int height)
{
    if (width < 1 || height < 1 || std::int64_t(width) * height > kMaxSurfacePixels)
        return nullptr;
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy);
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
        return nullptr;
    if (width * height > kManyPixels)
        TakePages(cairo_image_surface_get_data(surface.get()), std::size_t{4} * width * height);
    return surface;
}

CSize GetSurfaceSize(const Surface& surface)
{
    if (!surface)
        return {};
    return {cairo_image_surface_get_width(surface.get()), cairo_image_surface_get_height(surface.get())};
}

CSize GetNominalSize(const Surface& surface)
{
    const SurfaceNotes* notes = FindNotes(surface);
    return notes && notes->nominal.cx > 0 ? notes->nominal : GetSurfaceSize(surface);
}

void SetNominalSize(const Surface& surface, CSize size)
{
    GetNotes(surface).nominal = size;
}

Surface GetScaledPart(const Surface& surface, const UiRect& part, CSize size)
{
    if (size.cx * size.cy > kMaxScaledPixels)
        return nullptr;
    SurfaceNotes& notes = GetNotes(surface);
    const bool again = notes.part == part && notes.scaled_size == size;
    if (again && notes.scaled)
        return notes.scaled;
    notes.part = part;
    notes.scaled_size = size;
    notes.scaled = again ? CreateSurface(size.cx, size.cy) : nullptr;
    if (!notes.scaled)
        return nullptr;
    if (size.cx * size.cy > kManyPixels)
        ForgetOldCopies(surface);
    const CairoPtr cairo(cairo_create(notes.scaled.get()));
    PaintScaled(cairo.get(), surface, part, {0, 0, size.cx, size.cy}, 1);
    return notes.scaled;
}

void PaintScaled(cairo_t* cairo, const Surface& surface, const UiRect& part, const UiRect& dest, double alpha)
{
    if (part.IsEmpty() || dest.IsEmpty())
        return;
    // Of a part of a picture only that part may show, also where neighbouring pixels are mixed at its edge.
    const bool whole = part == UiRect({0, 0}, GetSurfaceSize(surface));
    const SurfacePtr cut(whole ? cairo_surface_reference(surface.get())
                               : cairo_surface_create_for_rectangle(surface.get(), part.left, part.top, part.GetWidth(),
                                                                    part.GetHeight()));
    const CairoState state(cairo);
    cairo_rectangle(cairo, dest.left, dest.top, dest.GetWidth(), dest.GetHeight());
    cairo_clip(cairo);
    cairo_translate(cairo, dest.left, dest.top);
    cairo_scale(cairo, double(dest.GetWidth()) / part.GetWidth(), double(dest.GetHeight()) / part.GetHeight());
    cairo_set_source_surface(cairo, cut.get(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
    const bool shrinks = dest.GetWidth() < part.GetWidth() || dest.GetHeight() < part.GetHeight();
    cairo_pattern_set_filter(cairo_get_source(cairo), shrinks ? CAIRO_FILTER_GOOD : CAIRO_FILTER_BILINEAR);
    cairo_paint_with_alpha(cairo, alpha);
}

} // namespace ui
