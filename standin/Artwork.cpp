/*
 * Paints SVG drawings and sets titles' names in type on a Cairo canvas. A Drawing reads its file
 * once, takes boxes and the style of the name from attributes of the first tag, and keeps the
 * text; each Paint parses that text anew, so calls share no librsvg handle. Letter sets a name by
 * a Lettering, such as the one a Drawing holds. Both lock the fonts mutex themselves, so a caller
 * must not hold it already.
 */
#include "standin/Artwork.h"

#include <algorithm>
#include <memory>
#include <sstream>
#include <stdexcept>

#include <librsvg/rsvg.h>
#include <pango/pangocairo.h>

#include "standin/Common.h"

namespace standin::artwork {

std::mutex fonts;

namespace {

struct Release {
    void operator()(void* object) const { g_object_unref(object); }
};

// The leading space keeps a name from matching the tail of a longer one, so an attribute has to
// follow a plain space. A missing one gives an empty string.
std::string Attribute(const std::string& head, const std::string& name)
{
    const std::string start = " " + name + "=\"";
    const std::size_t at = head.find(start);
    if (at == std::string::npos)
        return {};
    const std::size_t from = at + start.size();
    return head.substr(from, head.find('"', from) - from);
}

// The numbers need white space between them. With a comma, or fewer than four numbers, the whole
// fallback is taken, not a half-read box.
Box ReadBox(const std::string& text, const Box& otherwise)
{
    Box box;
    std::istringstream numbers(text);
    return numbers >> box.x >> box.y >> box.width >> box.height ? box : otherwise;
}

} // namespace

Drawing::Drawing(const std::filesystem::path& file) : text_(ReadWhole(file))
{
    const std::string head = text_.substr(0, text_.find('>'));
    whole_ = ReadBox(Attribute(head, "viewBox"), {0, 0, 300, 420});
    const bool portrait = whole_.height > whole_.width;
    const double high = whole_.width * 9 / 16;
    // Without data-wide, a portrait drawing gives a 16:9 strip of its full width: 300 by 420
    // leaves 420 - 168.75 = 251.25 of height, 0.55 of it above the strip, so y is about 138.2.
    wide_ = ReadBox(Attribute(head, "data-wide"),
                    portrait ? Box{whole_.x, whole_.y + (whole_.height - high) * 0.55, whole_.width, high} : whole_);
    name_.box = ReadBox(Attribute(head, "data-name"), {30, 290, 240, 70});
    // Names in other scripts need some height, however flat the English one is.
    const double room = std::max(0.0, 40 - name_.box.height);
    name_.box.y -= room / 2;
    name_.box.height += room;
    name_.colour = Attribute(head, "data-colour");
    name_.align = Attribute(head, "data-align");
    name_.serif = Attribute(head, "data-face") == "serif";
}

bool Drawing::HasName(Language language) const
{
    return text_.find("<g class=\"" + std::string(NameOf(language)) + "\"") != std::string::npos;
}

void Drawing::Paint(cairo_t* canvas, const Box& part, double width, double height, const std::string& shown) const
{
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, Release> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text_.data()), text_.size(), &error));
    if (!handle) {
        const std::string what = error ? error->message : "?";
        g_clear_error(&error);
        throw std::runtime_error("a drawing cannot be read: " + what);
    }
    // With "en" shown the style is .ar{display:none}; an empty "shown" hides both names.
    std::string style;
    for (const char* name : {"en", "ar"}) {
        if (name != shown)
            style += std::string(".") + name + "{display:none}";
    }
    rsvg_handle_set_stylesheet(handle.get(), reinterpret_cast<const guint8*>(style.data()), style.size(), nullptr);

    // The larger scale fills the canvas and lets the surplus hang over evenly. The place is that
    // of the whole drawing, shifted to centre the part: for the strip at y 138.2 on 640 by 360,
    // the scale is 2.133 and the whole is 640 by 896 at y -294.8.
    const double scale = std::max(width / part.width, height / part.height);
    const RsvgRectangle place{(width - part.width * scale) / 2 - (part.x - whole_.x) * scale,
                              (height - part.height * scale) / 2 - (part.y - whole_.y) * scale, whole_.width * scale,
                              whole_.height * scale};
    // Drawings without text skip the lock and can be painted side by side.
    std::unique_lock turn(fonts, std::defer_lock);
    if (text_.find("<text") != std::string::npos)
        turn.lock();
    rsvg_handle_render_document(handle.get(), canvas, &place, nullptr);
}

void Letter(cairo_t* canvas, const std::string& text, Language language, const Lettering& lettering)
{
    // The display faces, by what the poster asks for: a plain one and one with serifs.
    static const char* const faces[2][3] = {
        {"League Spartan 800", "Noto Sans CJK SC Bold", "Noto Kufi Arabic Bold"},
        {"Noto Serif Display Bold", "Noto Serif CJK SC Bold", "Amiri Bold"},
    };
    static const char* const english[] = {"League Spartan 800", "Bebas Neue Bold", "Noto Serif Display Bold",
                                          "Quattrocento Bold",  "Comfortaa Bold",  "Goudy Bookletter 1911",
                                          "Lobster Two Bold",   "Linden Hill",     "Jura DemiBold"};
    const char* face = faces[lettering.serif][static_cast<std::size_t>(language)];
    // Face 0 leaves the choice to serif and language. Higher numbers wrap round the nine English
    // faces, so 10 gives the second.
    if (language == Language::English && lettering.face > 0)
        face = english[lettering.face % std::size(english)];

    const std::lock_guard turn(fonts);
    const std::unique_ptr<PangoLayout, Release> layout(pango_cairo_create_layout(canvas));
    const std::unique_ptr<PangoFontDescription, decltype(&pango_font_description_free)> font(
        pango_font_description_from_string(face), pango_font_description_free);
    pango_layout_set_text(layout.get(), text.c_str(), -1);
    // Otherwise Pango takes the direction from the text, and left and right alignment swap for
    // Arabic.
    pango_layout_set_auto_dir(layout.get(), FALSE);
    pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD);
    pango_layout_set_width(layout.get(), static_cast<int>(lettering.box.width * PANGO_SCALE));
    pango_layout_set_line_spacing(layout.get(), language == Language::Arabic ? 0.8F : 0.92F);
    pango_layout_set_alignment(layout.get(), lettering.align == "middle" ? PANGO_ALIGN_CENTER
                                             : lettering.align == "end"  ? PANGO_ALIGN_RIGHT
                                                                         : PANGO_ALIGN_LEFT);
    PangoRectangle ink;
    // Each call leaves the layout and the ink at the size it tried, which the drawing below relies
    // on. Width is checked because a word wider than the box is not broken.
    const auto fits = [&](double size) {
        pango_font_description_set_absolute_size(font.get(), size * PANGO_SCALE);
        pango_layout_set_font_description(layout.get(), font.get());
        pango_layout_get_pixel_extents(layout.get(), &ink, nullptr);
        return ink.width <= lettering.box.width && ink.height <= lettering.box.height;
    };
    // At 8 the search ends even if the text still does not fit.
    double size = 74;
    while (!fits(size) && size > 8)
        size -= 1;

    unsigned colour = 0xffffff;
    if (lettering.colour.size() == 7)
        colour = static_cast<unsigned>(std::stoul(lettering.colour.substr(1), nullptr, 16));
    cairo_set_source_rgb(canvas, (colour >> 16) / 255.0, (colour >> 8 & 255) / 255.0, (colour & 255) / 255.0);
    // Centres the ink, not the line: in a box 70 high at y 290, ink 50 high that starts 12 below
    // the layout's top puts the layout at 290 - 12 + 10 = 288.
    cairo_move_to(canvas, lettering.box.x, lettering.box.y - ink.y + (lettering.box.height - ink.height) / 2);
    pango_cairo_show_layout(canvas, layout.get());
}

} // namespace standin::artwork
