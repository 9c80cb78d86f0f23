#pragma once

#include <cstdint>
#include <memory>

#include "uikit/core/Geometry.h"

using cairo_t = struct _cairo;
using cairo_surface_t = struct _cairo_surface;

namespace ui {

// 0xAARRGGBB, not premultiplied.
using ARGB = std::uint32_t;

// A picture in memory: 32 bits a pixel, premultiplied, top row first. Everyone who holds it shares the same pixels.
using Surface = std::shared_ptr<cairo_surface_t>;

// Transparent; none when a side is below 1 or the memory does not suffice.
Surface CreateSurface(int width, int height);
CSize GetSurfaceSize(const Surface& surface);

} // namespace ui
