#pragma once

#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>

#include "standin/Catalogue.h"

typedef struct _cairo cairo_t;

namespace standin {

// Draws posters, covers, banners and portraits at the size that is asked for, and keeps what it has drawn.
class Pictures {
public:
    struct Picture {
        std::string type; // image/jpeg or image/png
        std::string bytes;
    };

    Pictures(const Catalogue& catalogue, std::filesystem::path data, std::filesystem::path cache);

    // "name" is the part of the address after /pictures/, such as lantern-tide/poster.en.jpg; "size" the scaling
    // text after its question mark. Nothing when there is no such picture.
    std::optional<Picture> Get(const std::string& name, const std::string& size);

    // Fills the canvas with a title's "poster", "wide" or "banner" picture; a poster carries its name.
    void Paint(cairo_t* canvas, const Title& title, const std::string& shape, int width, int height,
               Language language = Language::English) const;

    // Draws what the channel pages show, until it is asked to stop.
    void DrawAll(const std::stop_token& stop);

private:
    struct Wish;

    std::optional<std::string> Draw(const Wish& wish) const;

    const Catalogue& catalogue_;
    std::filesystem::path data_;
    std::filesystem::path cache_;
};

} // namespace standin
