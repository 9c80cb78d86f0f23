/*
 * Shapes an edit's text with Pango and answers from the result where a caret stands, which
 * position a point hits, where words and paragraphs end, and what to draw. The constructor does
 * all the shaping: SetText fills bytes_, which translates positions in wide characters into byte
 * offsets of Pango's UTF-8, and the later steps and queries rely on that table. AddLines then
 * stacks the lines by the heights of their fonts. Place only stores room and alignment; LeftOf
 * applies them at each caret, hit test and drawing.
 */
#include "uikit/controls/EditLayout.h"

#include <algorithm>
#include <utility>

#include "uikit/core/UiResources.h"
#include "uikit/render/Font.h"

namespace ui {

namespace {

constexpr int kTabStop = 48;
constexpr int kMaskSpacing = 3; // between the dots of a password

void SetColor(cairo_t* cairo, std::uint32_t color)
{
    cairo_set_source_rgba(cairo, (color >> 16 & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0,
                          (color >> 24) / 255.0);
}

// A number has no letter that gives it a direction, and is read from the left in every language: "+351".
PangoContext* ContextFor(const std::wstring& text)
{
    PangoContext* const usual = GetTextContext();
    // An empty text keeps the usual context: the search finds nothing in it either, and would
    // otherwise pass it off as a number.
    if (!UiResources::IsRightToLeft() || text.empty() || text.find_first_not_of(L"+- 0123456789") != std::wstring::npos)
        return usual;
    // Made once and kept. A fresh context runs from left to right; options and resolution are
    // copied so that a number is drawn like the text around it.
    static PangoContext* const from_the_left = [usual] {
        PangoContext* made = pango_font_map_create_context(pango_context_get_font_map(usual));
        pango_cairo_context_set_font_options(made, pango_cairo_context_get_font_options(usual));
        pango_cairo_context_set_resolution(made, pango_cairo_context_get_resolution(usual));
        return made;
    }();
    return from_the_left;
}

} // namespace

EditLayout::EditLayout(const StyledText& text, const Style& style)
    : layout_(pango_layout_new(style.mask ? GetTextContext() : ContextFor(text.text))), wrap_width_(style.wrap_width)
{
    pango_layout_set_font_description(layout_.get(), style.format.font->GetDescription());
    // Without a wrap width Pango's own stays unset, and lines end only where paragraphs do.
    if (wrap_width_ > 0) {
        pango_layout_set_width(layout_.get(), wrap_width_ * PANGO_SCALE);
        pango_layout_set_wrap(layout_.get(), PANGO_WRAP_WORD_CHAR);
        pango_layout_set_ellipsize(layout_.get(), style.multi_line ? PANGO_ELLIPSIZE_NONE : PANGO_ELLIPSIZE_END);
    }
    // The one stop is in pixels, and Pango repeats its distance: 48, 96, 144.
    PangoTabArray* tabs = pango_tab_array_new_with_positions(1, true, PANGO_TAB_LEFT, kTabStop);
    pango_layout_set_tabs(layout_.get(), tabs);
    pango_tab_array_free(tabs);
    // The order matters: SetFormats needs bytes_, and the attributes decide where lines break.
    // AddLines keeps pointers to lines that the layout owns, and stops_ points into it too, so
    // neither text nor attributes may change afterwards.
    SetText(text, style);
    SetFormats(text, style);
    PutOnOneBaseline(layout_.get());
    PutEllipsisBesideText(layout_.get());
    AddLines(text, style.format);
    int count = 0;
    stops_ = pango_layout_get_log_attrs_readonly(layout_.get(), &count);
}

// Each wide character becomes exactly one Unicode character, so a position also serves as an index
// into stops_. For "a€b" bytes_ becomes 0, 1, 4, 5, as the euro sign takes three bytes.
void EditLayout::SetText(const StyledText& text, const Style& style)
{
    std::string shown;
    shown.reserve(text.text.size());
    bytes_.reserve(text.text.size() + 1);
    for (const wchar_t character : text.text) {
        bytes_.push_back(static_cast<int>(shown.size()));
        auto sign = static_cast<gunichar>(character);
        // Tested first, so that a line break in a password is masked as well and breaks nothing.
        if (style.mask)
            sign = static_cast<gunichar>(style.mask);
        else if (character == L'\r')
            sign = style.multi_line ? '\n' : ' ';
        else if (sign == 0 || !g_unichar_validate(sign))
            sign = 0xFFFD;
        char encoded[6];
        shown.append(encoded, static_cast<std::size_t>(g_unichar_to_utf8(sign, encoded)));
    }
    // The extra entry makes the position behind the last character valid, and GetLength counts on
    // it.
    bytes_.push_back(static_cast<int>(shown.size()));
    pango_layout_set_text(layout_.get(), shown.data(), static_cast<int>(shown.size()));
}

void EditLayout::SetFormats(const StyledText& text, const Style& style)
{
    const CharFormat& base = style.format;
    PangoAttrList* attributes = pango_attr_list_new();
    // Takes positions and stores bytes, the end excluded. The list owns the attribute from then
    // on.
    const auto add = [&](PangoAttribute* attribute, int start, int end) {
        attribute->start_index = static_cast<guint>(bytes_[static_cast<std::size_t>(start)]);
        attribute->end_index = static_cast<guint>(bytes_[static_cast<std::size_t>(end)]);
        pango_attr_list_insert(attributes, attribute);
    };
    if (style.mask) {
        add(pango_attr_letter_spacing_new(kMaskSpacing * PANGO_SCALE), 0, text.GetLength());
        add(pango_attr_family_new("Noto Sans"), 0, text.GetLength()); // Chinese fonts have dots as wide as a letter
    }
    // Neighbours of equal format share one run: formats A A A B B give 0 to 3 and 3 to 5. The
    // inner loop takes at least the character at start, so the outer one always moves on.
    for (int start = 0, end = 0; start < text.GetLength(); start = end) {
        const CharFormat& format = text.formats[static_cast<std::size_t>(start)];
        while (end < text.GetLength() && text.formats[static_cast<std::size_t>(end)] == format)
            ++end;
        const Font* font = format.font ? format.font : base.font;
        // The base font is already the layout's own. Underline and strike-out are not part of a
        // font description, so they are added for the base font too.
        if (format.font)
            add(pango_attr_font_desc_new(font->GetDescription()), start, end);
        if (font->GetLook().underline)
            add(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE), start, end);
        if (font->GetLook().strike_out)
            add(pango_attr_strikethrough_new(true), start, end);
        // Without a color of its own the run is drawn in the one that Draw receives.
        if (!format.color)
            continue;
        // Times 257 spreads 0..255 over Pango's 0..65535: 0x80 becomes 0x8080.
        const auto channel = [&](int shift) { return static_cast<guint16>((format.color >> shift & 0xFF) * 257); };
        add(pango_attr_foreground_new(channel(16), channel(8), channel(0)), start, end);
        // Pango takes an alpha of 0 for "not set", so a fully transparent color gets 1.
        add(pango_attr_foreground_alpha_new(std::max<guint16>(1, channel(24))), start, end);
    }
    pango_layout_set_attributes(layout_.get(), attributes);
    pango_attr_list_unref(attributes);
}

// Pango gives even an empty text one line, so lines_ is never empty; GetHeight, LineOf and CaretAt
// depend on that.
void EditLayout::AddLines(const StyledText& text, const CharFormat& base)
{
    PangoLayoutIter* iter = pango_layout_get_iter(layout_.get());
    int top = 0;
    do {
        Line line;
        line.line = pango_layout_iter_get_line_readonly(iter);
        line.start = ToPosition(line.line->start_index);
        line.end = ToPosition(line.line->start_index + line.line->length);
        PangoRectangle extents;
        pango_layout_iter_get_line_extents(iter, nullptr, &extents);
        line.pango_left = extents.x;
        line.width = PANGO_PIXELS_CEIL(extents.width);
        width_ = std::max(width_, line.width);

        const Font* known = nullptr;
        int below = 0;
        // The parts above and below the baseline grow separately. Baseline 12 of 16 beside
        // baseline 18 of 20 gives 18 above and 4 below: a line of 22, higher than either font. A
        // font repeated from the character before is skipped.
        const auto make_room = [&](const CharFormat& format) {
            const Font* font = format.font ? format.font : base.font;
            if (std::exchange(known, font) == font)
                return;
            line.baseline = std::max(line.baseline, font->GetBaseline());
            below = std::max(below, font->GetLineHeight() - font->GetBaseline());
        };
        for (int i = line.start; i < line.end; ++i)
            make_room(text.formats[static_cast<std::size_t>(i)]);
        // An empty line has no character to measure and takes the height of the base font.
        if (!known)
            make_room(base);
        line.top = top;
        line.height = line.baseline + below;
        top += line.height;
        // A paragraph's end leaves its separator between two lines: "ab\ncd" gives 0 to 2 and 3 to
        // 5. Where a line breaks by itself, end and start are equal. The last line keeps false.
        if (!lines_.empty())
            lines_.back().wraps = lines_.back().end == line.start;
        lines_.push_back(line);
    } while (pango_layout_iter_next_line(iter));
    pango_layout_iter_free(iter);
}

void EditLayout::Place(int room, TextAlign align)
{
    room_ = room;
    align_ = align;
}

// A byte inside a character gives the position after it: with 0, 1, 4, 5 byte 2 gives position 2.
int EditLayout::ToPosition(int byte) const
{
    return static_cast<int>(std::lower_bound(bytes_.begin(), bytes_.end(), byte) - bytes_.begin());
}

int EditLayout::LeftOf(const Line& line) const
{
    // Negative when the line is wider than the room: 130 in 100 starts at -30 on the right and at
    // -15 in the middle.
    const int spare = room_ - line.width;
    return align_ == TextAlign::Left ? 0 : align_ == TextAlign::Right ? spare : spare / 2;
}

// ---- The caret

const EditLayout::Line& EditLayout::LineOf(Caret caret) const
{
    // Searching from the second line on leaves a line before the result in every case.
    const auto next = std::upper_bound(lines_.begin() + 1, lines_.end(), caret.position,
                                       [](int position, const Line& line) { return position < line.start; });
    const auto line = next - 1;
    const bool before =
        caret.at_line_end && line != lines_.begin() && line->start == caret.position && (line - 1)->wraps;
    return before ? *(line - 1) : *line;
}

UiRect EditLayout::GetCaretRect(Caret caret) const
{
    const Line& line = LineOf(caret);
    int x = 0;
    // Pango knows this position only as the start of the next line, so the edge is taken from the
    // line itself.
    if (caret.position == line.end && line.wraps) {
        x = IsRightToLeft(caret) ? 0 : line.width;
    } else {
        PangoRectangle strong;
        pango_layout_get_cursor_pos(layout_.get(), bytes_[static_cast<std::size_t>(caret.position)], &strong, nullptr);
        x = PANGO_PIXELS(strong.x - line.pango_left);
    }
    x += LeftOf(line);
    return {x, line.top, x, line.top + line.height};
}

EditLayout::Caret EditLayout::CaretAt(CPoint point) const
{
    // The last line is left out of the search and so catches every point below it.
    const auto below = std::find_if(lines_.begin(), lines_.end() - 1,
                                    [&](const Line& line) { return point.y < line.top + line.height; });
    int byte = 0;
    int trailing = 0;
    // trailing counts characters, 0 or as many as the sign under the point has, so it can be added
    // to a position.
    pango_layout_line_x_to_index(below->line, (point.x - LeftOf(*below)) * PANGO_SCALE, &byte, &trailing);
    const int position = std::min(ToPosition(byte) + trailing, below->end);
    // Without the flag, a click behind a wrapped line would put the caret on the next one.
    return {position, below->wraps && position == below->end};
}

bool EditLayout::IsRightToLeft(Caret caret) const
{
    return LineOf(caret).line->resolved_dir == PANGO_DIRECTION_RTL;
}

EditLayout::Caret EditLayout::LineStart(Caret caret) const
{
    return {LineOf(caret).start};
}

EditLayout::Caret EditLayout::LineEnd(Caret caret) const
{
    const Line& line = LineOf(caret);
    return {line.end, line.wraps};
}

int EditLayout::MoveVisually(int position, int direction) const
{
    int byte = 0;
    int trailing = 0;
    pango_layout_move_cursor_visually(layout_.get(), true, bytes_[static_cast<std::size_t>(position)], 0, direction,
                                      &byte, &trailing);
    // Pango reports -1 for a move off the beginning and G_MAXINT for one off the end.
    if (byte < 0)
        return 0;
    return byte == G_MAXINT ? GetLength() : std::min(ToPosition(byte) + trailing, GetLength());
}

int EditLayout::Next(int position) const
{
    if (position < GetLength())
        ++position;
    // A letter and its combining accent are two positions but one step: from 0 the caret goes to
    // 2.
    while (position < GetLength() && !stops_[position].is_cursor_position)
        ++position;
    return position;
}

int EditLayout::Previous(int position) const
{
    if (position > 0)
        --position;
    while (position > 0 && !stops_[position].is_cursor_position)
        --position;
    return position;
}

int EditLayout::BeforeBackspace(int position) const
{
    return position > 0 && stops_[position].backspace_deletes_character ? position - 1 : Previous(position);
}

// Starts behind the position, so a caret at a word's end goes on to the next: in "ab cd" from 0 to
// 2, then to 5.
int EditLayout::NextWordEnd(int position) const
{
    for (++position; position < GetLength(); ++position)
        if (stops_[position].is_word_end)
            return position;
    return GetLength();
}

int EditLayout::PreviousWordStart(int position) const
{
    for (--position; position > 0; --position)
        if (stops_[position].is_word_start)
            return position;
    return 0;
}

// A word or, between two words, what separates them.
TextRange EditLayout::WordAt(int position) const
{
    const auto is_edge = [this](int at) { return stops_[at].is_word_start || stops_[at].is_word_end; };
    // At the end of the text the last character counts; an empty text gives 0 to 0. In "ab  cd"
    // position 2 gives the blanks, 2 to 4.
    int start = std::min(position, std::max(0, GetLength() - 1));
    while (start > 0 && !is_edge(start))
        --start;
    int end = std::min(start + 1, GetLength());
    while (end < GetLength() && !is_edge(end))
        ++end;
    return {start, end};
}

TextRange EditLayout::ParagraphAt(int position) const
{
    const Line* first = &LineOf({position});
    const Line* last = first;
    while (first != lines_.data() && (first - 1)->wraps)
        --first;
    // Stops in time because the last line never wraps.
    while (last->wraps)
        ++last;
    return {first->start, last->end};
}

// ---- Drawing

void EditLayout::Draw(cairo_t* cairo, CPoint origin, int top, int bottom, TextRange selection,
                      std::uint32_t selection_color, std::uint32_t color) const
{
    for (const Line& line : lines_) {
        const CPoint corner{origin.x + LeftOf(line), origin.y + line.top};
        // Lines wholly outside top and bottom are skipped; both are measured like origin.
        if (corner.y + line.height <= top || corner.y >= bottom)
            continue;
        // Painted before the text, which would be covered otherwise.
        if (!selection.IsEmpty()) {
            SetColor(cairo, selection_color);
            DrawSelection(cairo, line, corner, selection);
        }
        SetColor(cairo, color);
        cairo_move_to(cairo, corner.x, corner.y + line.baseline);
        pango_cairo_show_layout_line(cairo, line.line);
    }
}

void EditLayout::DrawSelection(cairo_t* cairo, const Line& line, CPoint corner, TextRange selection) const
{
    const int start = std::max(selection.start, line.start);
    const int end = std::min(selection.end, line.end);
    if (start < end) {
        int* edges = nullptr;
        int count = 0;
        // Where directions mix, one selection can fall into several pieces; edges holds a left and
        // a right for each.
        pango_layout_line_get_x_ranges(line.line, bytes_[static_cast<std::size_t>(start)],
                                       bytes_[static_cast<std::size_t>(end)], &edges, &count);
        for (int i = 0; i < count; ++i) {
            const int left = PANGO_PIXELS(edges[2 * i] - line.pango_left);
            const int right = PANGO_PIXELS(edges[2 * i + 1] - line.pango_left);
            cairo_rectangle(cairo, corner.x + left, corner.y, right - left, line.height);
        }
        g_free(edges);
    }
    // The end of a paragraph shows that it belongs to the selection too.
    if (!line.wraps && selection.start <= line.end && selection.end > line.end) {
        // In "ab\ncd" a selection from 1 to 3 gets this mark, one from 1 to 2 does not. An empty
        // paragraph shows its selection by the mark alone.
        const bool rtl = line.line->resolved_dir == PANGO_DIRECTION_RTL;
        cairo_rectangle(cairo, corner.x + (rtl ? -4 : line.width), corner.y, 4, line.height);
    }
    cairo_fill(cairo);
}

} // namespace ui
