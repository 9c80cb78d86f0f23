#include "standin/Pictures.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include <cairo.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

#include "standin/Artwork.h"
#include "standin/Common.h"

namespace standin {

namespace fs = std::filesystem;

namespace {

// Part of the names of kept pictures: raise it when scenes or lettering are drawn differently.
constexpr char kEdition[] = "4";
constexpr int kLargest = 4000;

struct Shape {
    const char* name;
    int width;
    int height;
};
constexpr Shape kShapes[] = {
    {"poster", 600, 840}, {"wide", 960, 540}, {"banner", 1920, 960}, {"face", 200, 200}, {"logo", 48, 48}};

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
using Canvas = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;

// The surface as the bytes of a picture file.
std::string Packed(cairo_surface_t* surface, const std::string& format)
{
    cairo_surface_flush(surface);
    const int width = cairo_image_surface_get_width(surface);
    const int height = cairo_image_surface_get_height(surface);
    const unsigned char* rows = cairo_image_surface_get_data(surface);
    const int stride = cairo_image_surface_get_stride(surface);
    // Only a PNG can be seen through.
    const int parts = format == "png" ? 4 : 3;
    std::string colours(static_cast<std::size_t>(width) * height * parts, '\0');
    std::size_t at = 0;
    for (int y = 0; y < height; ++y) {
        const auto* row = reinterpret_cast<const std::uint32_t*>(rows + static_cast<std::ptrdiff_t>(y) * stride);
        for (int x = 0; x < width; ++x) {
            const std::uint32_t alpha = row[x] >> 24;
            for (const int shift : {16, 8, 0}) {
                const std::uint32_t part = row[x] >> shift & 255;
                colours[at++] = static_cast<char>(parts == 4 && alpha ? part * 255 / alpha : part);
            }
            if (parts == 4)
                colours[at++] = static_cast<char>(alpha);
        }
    }
    const std::unique_ptr<GdkPixbuf, decltype(&g_object_unref)> pixels(
        gdk_pixbuf_new_from_data(reinterpret_cast<const guchar*>(colours.data()), GDK_COLORSPACE_RGB, parts == 4, 8,
                                 width, height, width * parts, nullptr, nullptr),
        g_object_unref);
    gchar* bytes = nullptr;
    gsize size = 0;
    const gboolean saved =
        format == "png"
            ? gdk_pixbuf_save_to_buffer(pixels.get(), &bytes, &size, "png", nullptr, "compression", "2", nullptr)
            : gdk_pixbuf_save_to_buffer(pixels.get(), &bytes, &size, "jpeg", nullptr, "quality", "92", nullptr);
    const std::unique_ptr<gchar, decltype(&g_free)> owned(bytes, g_free);
    return saved ? std::string(bytes, size) : std::string();
}

} // namespace

// One picture in one size.
struct Pictures::Wish {
    std::string key;
    std::string shape;
    Language language = Language::English;
    int width = 0;
    int height = 0;
    std::string format = "jpeg";

    static std::optional<Wish> Read(const std::string& name, const std::string& size);
    std::string FileName() const
    {
        return key + "." + shape + "." + std::string(NameOf(language)) + "." + std::to_string(width) + "x" +
               std::to_string(height) + "." + kEdition + "." + format;
    }
};

std::optional<Pictures::Wish> Pictures::Wish::Read(const std::string& name, const std::string& size)
{
    // key/shape.language.format, the language only on posters
    const std::size_t slash = name.find('/');
    const std::size_t dot = name.find('.', slash == std::string::npos ? 0 : slash);
    if (slash == std::string::npos || dot == std::string::npos)
        return {};
    Wish wish{name.substr(0, slash), name.substr(slash + 1, dot - slash - 1)};
    const bool plain = std::ranges::all_of(wish.key, [](char letter) {
        return (letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9') || letter == '-';
    });
    const auto shape = std::ranges::find(kShapes, wish.shape, &Shape::name);
    if (!plain || shape == std::end(kShapes))
        return {};
    if (wish.shape == "poster")
        wish.language = LanguageOf(name.substr(dot + 1));

    wish.width = shape->width;
    wish.height = shape->height;
    int width = 0;
    int height = 0;
    const std::size_t asked = size.find("thumbnail/");
    if (asked != std::string::npos && std::sscanf(size.c_str() + asked, "thumbnail/%*[!]%4dx%4d", &width, &height) < 2)
        std::sscanf(size.c_str() + asked, "thumbnail/%4dx%4d", &width, &height);
    if (width > 0 && height > 0) {
        wish.width = std::min(width, kLargest);
        wish.height = std::min(height, kLargest);
    }
    const std::string format = size.find("format/") == std::string::npos ? name : size.substr(size.find("format/"));
    wish.format = format.find("png") == std::string::npos ? "jpeg" : "png";
    return wish;
}

Pictures::Pictures(const Catalogue& catalogue, fs::path data, fs::path cache)
    : catalogue_(catalogue), data_(std::move(data)), cache_(std::move(cache))
{
    fs::create_directories(cache_);
}

std::optional<Pictures::Picture> Pictures::Get(const std::string& name, const std::string& size)
{
    const std::optional<Wish> wish = Wish::Read(name, size);
    if (!wish)
        return {};
    Picture picture{"image/" + wish->format, {}};
    const fs::path kept = cache_ / wish->FileName();
    if (fs::exists(kept)) {
        picture.bytes = ReadWhole(kept);
        return picture;
    }
    const std::optional<std::string> drawn = Draw(*wish);
    if (!drawn)
        return {};
    WriteWhole(kept, *drawn);
    picture.bytes = *drawn;
    return picture;
}

std::optional<std::string> Pictures::Draw(const Wish& wish) const
{
    const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, wish.width, wish.height),
                          cairo_surface_destroy);
    const Canvas canvas(cairo_create(surface.get()), cairo_destroy);
    const auto title = std::ranges::find(catalogue_.Titles(), wish.key, &Title::key);
    if (wish.shape == "face" || wish.shape == "logo") {
        const fs::path file = data_ / (wish.shape + "s") / (wish.key + ".svg");
        if (!fs::exists(file))
            return {};
        const artwork::Drawing drawing(file);
        drawing.Paint(canvas.get(), drawing.Whole(), wish.width, wish.height, {});
    } else if (title != catalogue_.Titles().end()) {
        Paint(canvas.get(), *title, wish.shape, wish.width, wish.height, wish.language);
    } else {
        // A collection has a landscape picture only.
        const fs::path file = data_ / "pictures" / (wish.key + ".wide.svg");
        if (!fs::exists(file))
            return {};
        const artwork::Drawing drawing(file);
        drawing.Paint(canvas.get(), drawing.Whole(), wish.width, wish.height, {});
    }
    return Packed(surface.get(), wish.format);
}

void Pictures::Paint(cairo_t* canvas, const Title& title, const std::string& shape, int width, int height,
                     Language language) const
{
    const auto file = [&](const std::string& key, const std::string& what) {
        return data_ / "pictures" / (key + what + ".svg");
    };
    // A later season wears the first one's picture unless it has its own.
    std::string key = title.key;
    if (!title.firstSeason.empty() && title.art.empty() && !fs::exists(file(key, shape == "poster" ? "" : ".wide")))
        key = title.firstSeason;

    if (shape != "poster") {
        for (const char* what : {".banner", ".wide", ""}) {
            if (!fs::exists(file(key, what)) || (shape == "wide" && std::string(what) == ".banner"))
                continue;
            const artwork::Drawing drawing(file(key, what));
            drawing.Paint(canvas, drawing.Wide(), width, height, {});
            return;
        }
        artwork::Paint(canvas, title.art, title.colours, Number(title.key), width, height);
        return;
    }

    artwork::Lettering lettering;
    artwork::Box whole{0, 0, 300, 420};
    if (fs::exists(file(key, ""))) {
        const artwork::Drawing drawing(file(key, ""));
        const bool named = key == title.key && drawing.HasName(language);
        drawing.Paint(canvas, drawing.Whole(), width, height, named ? std::string(NameOf(language)) : std::string());
        if (named)
            return;
        lettering = drawing.Name();
        whole = drawing.Whole();
    } else {
        lettering = artwork::Paint(canvas, title.art, title.colours, Number(title.key), width, height);
    }
    const double scale = std::max(width / whole.width, height / whole.height);
    cairo_translate(canvas, (width - whole.width * scale) / 2, (height - whole.height * scale) / 2);
    cairo_scale(canvas, scale, scale);
    artwork::Letter(canvas, title.name.In(language), language, lettering);
}

void Pictures::DrawAll(const std::stop_token& stop)
{
    const auto draw = [&](const std::string& name, const std::string& size) {
        if (!stop.stop_requested())
            Get(name, "imageMogr2/thumbnail/" + size + "/format/jpg");
    };
    for (const Channel& channel : catalogue_.Channels()) {
        for (const Title* title : channel.banner)
            draw(title->key + "/banner.jpg", "1920x960");
        for (const Row& row : channel.rows) {
            for (const Title* title : row.titles)
                draw(title->key + "/poster.en.jpg", "382x534");
        }
    }
}

} // namespace standin
