#pragma once

#include <compare>
#include <memory>
#include <string>
#include <vector>

#include <pango/pangocairo.h>

#include "uikit/core/Geometry.h"
#include "uikit/render/Font.h"

// Texts broken into lines, for measuring and drawing alike; for this folder's source files only.
namespace ui {

// How a text is broken. It always ends a line at a line feed.
struct TextShape {
    int width = -1; // no limit; else what is longer wraps or ends in an ellipsis
    bool wrap = false;
    int max_lines = 0; // with wrap: the last of so many lines ends in an ellipsis when there is more; 0: no limit

    auto operator<=>(const TextShape&) const = default;
};

class TextLayout {
public:
    struct Line {
        PangoLayoutLine* line = nullptr; // belongs to the layout
        int width = 0;
        int above = 0; // how far its ink reaches from where the letters stand
    };

    TextLayout(const std::wstring& text, const Font& font, const TextShape& shape);

    const std::vector<Line>& GetLines() const { return lines_; }
    int GetWidth() const; // of the widest line
    bool IsArabic() const { return is_arabic_; }
    PangoLayout* GetLayout() const { return layout_.get(); }

private:
    struct LayoutDeleter {
        void operator()(PangoLayout* layout) const { g_object_unref(layout); }
    };
    using LayoutPtr = std::unique_ptr<PangoLayout, LayoutDeleter>;

    LayoutPtr MakeLayout(const std::string& text, const Font& font, const TextShape& shape) const;
    void AddLines(PangoLayout* layout, int count);
    void ShortenLastLine(const std::string& text, const Font& font, int width, int max_lines);

    LayoutPtr layout_;
    LayoutPtr last_line_; // the one with the ellipsis, when the text was cut
    std::vector<Line> lines_;
    bool is_arabic_ = false;
};

// The text as DT_SINGLELINE shows it: a line break in it is a blank.
std::wstring OnSingleLine(std::wstring text);
// From the cache of the texts used lately; good until the next call.
const TextLayout& GetTextLayout(const std::wstring& text, const Font& font, const TextShape& shape = {});
// Called before fonts are deleted.
void ForgetTextLayouts();

// The room between two lines of a text.
int GetLineGap(const Font& font, float line_spacing);

// A text placed in a rectangle. Use it at once: its lines are those of the cache.
class PlacedText {
public:
    struct Format {
        unsigned flags = 0; // DT_ values
        float line_spacing = 1;
        bool line_limit = false;
    };

    PlacedText(const std::wstring& text, const Font& font, const UiRect& rect, const Format& format);

    void Show(cairo_t* cairo) const;    // in the source that is set
    void AddPath(cairo_t* cairo) const; // the letters' outlines
    bool Overflows() const { return overflows_; }

private:
    template <typename Draw>
    void ForEachLine(cairo_t* cairo, Draw draw) const;

    const TextLayout* layout_ = nullptr;
    UiRect rect_;
    unsigned flags_ = 0;
    int line_count_ = 0;
    int pitch_ = 0; // from one line to the next
    int first_baseline_ = 0;
    bool overflows_ = false;
};

} // namespace ui
