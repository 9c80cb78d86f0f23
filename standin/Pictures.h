#pragma once

#include <atomic>
#include <filesystem>
#include <optional>
#include <string>
#include <thread>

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
    ~Pictures();

    // "name" is the part of the address after /pictures/, such as lantern-tide/poster.en.jpg; "size" the scaling
    // text after its question mark. Nothing when there is no such picture.
    std::optional<Picture> Get(const std::string& name, const std::string& size);

    // Fills the canvas with a title's "poster", "wide" or "banner" picture; a poster carries its name.
    void Paint(cairo_t* canvas, const Title& title, const std::string& shape, int width, int height,
               Language language = Language::English) const;

    // Draws what the channel pages show, in the background.
    void DrawAhead();
    bool IsDrawnAhead() const { return drawnAhead_; }

private:
    struct Wish;

    std::optional<std::string> Draw(const Wish& wish) const;

    const Catalogue& catalogue_;
    std::filesystem::path data_;
    std::filesystem::path cache_;
    std::atomic<bool> drawnAhead_ = false;
    std::jthread ahead_;
};

} // namespace standin
