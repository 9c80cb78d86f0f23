#pragma once

#include <memory>
#include <vector>

#include <pango/pangocairo.h>

#include "uikit/controls/EditText.h"

namespace ui {

// An edit's text broken into lines, with the fonts, line heights and baselines that labels have. Places are counted
// from the corner of the first line.
class EditLayout {
public:
    struct Style {
        CharFormat format;
        int wrap_width = 0; // 0: lines are as long as they are; a single line ends there in an ellipsis
        bool multi_line = false;
        wchar_t mask = 0; // stands for every character of a password
    };
    // Where a line breaks by itself, its end and the next one's start are one position: the caret may stand at either.
    struct Caret {
        int position = 0;
        bool at_line_end = false;
    };

    EditLayout(const StyledText& text, const Style& style);

    int GetWrapWidth() const { return wrap_width_; }
    int GetWidth() const { return width_; } // of the widest line
    int GetHeight() const { return lines_.back().top + lines_.back().height; }
    // The lines are placed in so much room.
    void Place(int room, TextAlign align);

    // The line that the caret makes: no width.
    UiRect GetCaretRect(Caret caret) const;
    Caret CaretAt(CPoint point) const;
    Caret LineStart(Caret caret) const;
    Caret LineEnd(Caret caret) const;

    // What a reader sees as one character counts as one. Left and right are those of the screen.
    int MoveLeft(int position) const { return MoveVisually(position, -1); }
    int MoveRight(int position) const { return MoveVisually(position, 1); }
    int Next(int position) const;
    int Previous(int position) const;
    int BeforeBackspace(int position) const; // some scripts lose only the last mark of a letter
    bool IsRightToLeft(Caret caret) const;   // what the letters around it say, else the interface
    int NextWordEnd(int position) const;
    int PreviousWordStart(int position) const;
    TextRange WordAt(int position) const;
    TextRange ParagraphAt(int position) const;

    void Draw(cairo_t* cairo, CPoint origin, int top, int bottom, TextRange selection, std::uint32_t selection_color,
              std::uint32_t color) const;

private:
    struct LayoutDeleter {
        void operator()(PangoLayout* layout) const { g_object_unref(layout); }
    };
    struct Line {
        PangoLayoutLine* line = nullptr; // belongs to the layout
        int start = 0;
        int end = 0;
        int pango_left = 0; // where the layout itself puts it
        int width = 0;
        int top = 0;
        int height = 0;
        int baseline = 0;
        bool wraps = false; // goes on in the next one
    };

    void SetText(const StyledText& text, const Style& style);
    void SetFormats(const StyledText& text, const Style& style);
    void AddLines(const StyledText& text, const CharFormat& base);
    int ToPosition(int byte) const;
    const Line& LineOf(Caret caret) const;
    int LeftOf(const Line& line) const;
    int MoveVisually(int position, int direction) const;
    int GetLength() const { return static_cast<int>(bytes_.size()) - 1; }
    void DrawSelection(cairo_t* cairo, const Line& line, CPoint origin, TextRange selection) const;

    std::unique_ptr<PangoLayout, LayoutDeleter> layout_;
    std::vector<int> bytes_; // where each character begins in the layout's text, and its end
    std::vector<Line> lines_;
    const PangoLogAttr* stops_ = nullptr; // one more than characters
    int wrap_width_ = 0;
    int width_ = 0;
    int room_ = 0;
    TextAlign align_ = TextAlign::Left;
};

} // namespace ui
