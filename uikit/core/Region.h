#pragma once

#include <memory>
#include <vector>

#include "uikit/core/Geometry.h"

using cairo_region_t = struct _cairo_region;

namespace ui {

// Some pixels of a window, kept as a few rectangles.
class Region {
public:
    Region();

    bool IsEmpty() const;
    UiRect GetBounds() const;
    std::vector<UiRect> GetRects() const;

    void Clear();
    void Add(const UiRect& rect);
    void Remove(const UiRect& rect);
    // What lies inside the rectangle moves with its content; what leaves the rectangle is gone.
    void Move(const UiRect& inside, int dx, int dy);

private:
    struct Deleter {
        void operator()(cairo_region_t* region) const;
    };
    std::unique_ptr<cairo_region_t, Deleter> region_;
};

} // namespace ui
