#include "standin/Artwork.h"

#include <cairo.h>

namespace standin::artwork {

Lettering Paint(cairo_t* canvas, const std::string&, const std::vector<std::string>&, unsigned seed, double width,
                double height)
{
    cairo_set_source_rgb(canvas, (seed % 7) / 20.0, (seed % 5) / 20.0, 0.3);
    cairo_rectangle(canvas, 0, 0, width, height);
    cairo_fill(canvas);
    return {{24, 290, 252, 80}, "#ffffff", "middle"};
}

} // namespace standin::artwork
