#pragma once

#include <filesystem>
#include <mutex>
#include <string>
#include <vector>

#include "standin/Catalogue.h"

typedef struct _cairo cairo_t;

// The artwork of titles: drawings from files, and scenes made of a few families of shapes for the others.
namespace standin::artwork {

// Held by whoever draws text: Cairo 1.16 closes a font's file while another thread reads it.
extern std::mutex fonts;

struct Box {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
};

// How a title's name stands on its poster.
struct Lettering {
    Box box; // in the drawing's own units
    std::string colour;
    std::string align; // start, middle, end
    bool serif = false;
    int face = 0; // which of the display faces
};

// A drawing from a file. A poster has its name in groups of the classes "en" and "ar".
class Drawing {
public:
    explicit Drawing(const std::filesystem::path& file);

    bool HasName(Language language) const;
    const Box& Whole() const { return whole_; }
    const Box& Wide() const { return wide_; } // the part that serves as a landscape picture
    const Lettering& Name() const { return name_; }

    // Fills width x height with "part" of the drawing; "shown" is the class of the name to show, if any.
    void Paint(cairo_t* canvas, const Box& part, double width, double height, const std::string& shown) const;

private:
    std::string text_;
    Box whole_;
    Box wide_;
    Lettering name_;
};

// Sets "text" as large as its box allows, in units of 300 by 420 stretched to the canvas.
void Letter(cairo_t* canvas, const std::string& text, Language language, const Lettering& lettering);

// A scene of the given family in the given colours, made for width x height. Says how the name stands on it.
Lettering Paint(cairo_t* canvas, const std::string& family, const std::vector<std::string>& colours, unsigned seed,
                double width, double height);

} // namespace standin::artwork
