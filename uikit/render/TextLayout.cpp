/*
 * Breaks texts into lines with Pango and places those lines in a rectangle for Cairo. A text is
 * first cut to a bounded length, then looked up in a shared cache by font, shape, reading
 * direction and characters, and laid out only if it is not there. Placing starts with the unbroken
 * text and asks for a narrower or shortened layout only when it does not fit. The lines point into
 * their layouts, and a placed text points into the cache, so it must not be used after the cache
 * was cleared.
 */
#include "uikit/render/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/LruCache.h"
#include "uikit/render/Pixels.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

using LayoutKey = std::tuple<const Font*, TextShape, bool, std::wstring>;

// The key holds the font's address, not its look: another font at the same address would get the
// old lines until ForgetTextLayouts is called. The bool is the reading direction, as it changes
// the order inside a line.
LruCache<LayoutKey, TextLayout>& Layouts()
{
    static LruCache<LayoutKey, TextLayout> layouts(1500);
    return layouts;
}

// Texts up to this length are not cut, as they cannot have more than 129 lines or 128 marks
// anyway.
constexpr std::size_t kAlwaysHarmless = 128; // characters
constexpr std::size_t kMostCharacters = 4096;
constexpr int kMostLines = 100;
constexpr int kMostMarks = 8; // on one letter

// No control shows more, and the time for a layout grows with the square of lines and of marks.
std::wstring CutToWhatCanShow(const std::wstring& text)
{
    std::wstring cut;
    int lines = 1;
    int marks = 0;
    for (const wchar_t character : std::wstring_view(text).substr(0, kMostCharacters)) {
        lines += character == L'\n' || character == L'\r' || character == 0x2028 || character == 0x2029;
        if (lines > kMostLines)
            break;
        marks = g_unichar_iszerowidth(static_cast<gunichar>(character)) ? marks + 1 : 0;
        if (marks <= kMostMarks)
            cut += character;
    }
    return cut;
}

bool IsArabicLetter(wchar_t character)
{
    // Both upper bounds are exclusive. Punctuation below 0x620, such as the Arabic comma, does not
    // make a text Arabic.
    return (character >= 0x620 && character < 0x8FF) || (character >= 0xFB50 && character < 0xFEFD);
}

// An interface that is read from the right also has texts without a letter of such a script: a message in English, a
// time, a number with its sign. They keep their own order, the last also inside a sentence.
std::wstring WithOwnOrder(const std::wstring& text, bool is_arabic)
{
    constexpr wchar_t kFromLeft = 0x200E; // marks that nobody sees
    constexpr wchar_t kFromRight = 0x200F;
    constexpr wchar_t kArrow[] = L" >"; // leads on to something, so it points away from the text
    // The first mark makes the whole line run from the right, so the arrow lands at the left end;
    // the pair around the text keeps its own order.
    if (!is_arabic && text.ends_with(kArrow))
        return std::wstring{kFromRight, kFromLeft} + text.substr(0, text.rfind(kArrow)) + kFromLeft + kArrow;
    if (!is_arabic)
        return kFromLeft + text;
    constexpr std::wstring_view kOfNumbers = L"0123456789.,";
    std::wstring marked;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find_first_not_of(kOfNumbers, at), text.size());
        // In "25%" the digits end at 2 and the sign is taken along, so three characters go between
        // two marks. Numbers without a sign stay bare, and any other character is copied alone, so
        // each round moves on.
        const bool has_sign = end > at && end < text.size() && (text[end] == L'%' || text[end] == L'\u00D7');
        const std::wstring part = text.substr(at, end - at + (has_sign || end == at));
        marked += has_sign ? kFromLeft + part + kFromLeft : part;
        at += part.size();
    }
    return marked;
}

// "(Episode 1)" goes to the next line as one, also in a script that has no spaces between words.
void KeepShortBracketsWhole(const std::string& text, PangoAttrList* attributes)
{
    constexpr std::size_t kShort = 40; // bytes
    for (std::size_t start = text.find('('); start != std::string::npos; start = text.find('(', start + 1)) {
        // Offsets are bytes, as Pango counts them. In "(Episode 1)" the brackets are 10 apart, and
        // the end below is exclusive, hence the 1 added. Longer brackets may still break, or they
        // might not fit a line.
        const std::size_t end = text.find(')', start);
        if (end == std::string::npos || end - start > kShort)
            continue;
        PangoAttribute* const whole = pango_attr_allow_breaks_new(false);
        whole->start_index = static_cast<guint>(start);
        whole->end_index = static_cast<guint>(end + 1);
        pango_attr_list_insert(attributes, whole);
    }
}

} // namespace

TextLayout::LayoutPtr TextLayout::MakeLayout(const std::string& text, const Font& font, const TextShape& shape) const
{
    LayoutPtr layout(pango_layout_new(GetTextContext()));
    // An Arabic sentence keeps its order in any interface; in an Arabic one, whatever it begins with.
    pango_layout_set_auto_dir(layout.get(), !is_arabic_ || !UiResources::IsRightToLeft());
    pango_layout_set_font_description(layout.get(), font.GetDescription());
    // A negative width means no limit. Without wrapping, Pango shortens each paragraph to one line
    // with an ellipsis.
    if (shape.width >= 0) {
        pango_layout_set_width(layout.get(), shape.width * PANGO_SCALE);
        pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
        pango_layout_set_ellipsize(layout.get(), shape.wrap ? PANGO_ELLIPSIZE_NONE : PANGO_ELLIPSIZE_END);
    }
    const std::unique_ptr<PangoAttrList, Deleter<pango_attr_list_unref>> attributes(pango_attr_list_new());
    if (font.GetLook().underline)
        pango_attr_list_insert(attributes.get(), pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
    if (font.GetLook().strike_out)
        pango_attr_list_insert(attributes.get(), pango_attr_strikethrough_new(true));
    if (shape.wrap)
        KeepShortBracketsWhole(text, attributes.get());
    pango_layout_set_attributes(layout.get(), attributes.get());
    pango_layout_set_text(layout.get(), text.data(), static_cast<int>(text.size()));
    PutOnOneBaseline(layout.get());
    PutEllipsisBesideText(layout.get());
    return layout;
}

// The flag is set before the body runs, because MakeLayout reads it to choose the direction.
TextLayout::TextLayout(const std::wstring& text, const Font& font, const TextShape& shape)
    : is_arabic_(std::ranges::any_of(text, IsArabicLetter))
{
    const bool mirrored = UiResources::IsRightToLeft();
    const std::string bytes = TextUtil::UnicodeToMBCS(mirrored ? WithOwnOrder(text, is_arabic_) : text);
    layout_ = MakeLayout(bytes, font, shape);
    const int count = pango_layout_get_line_count(layout_.get());
    // Of five lines with a limit of three, two come from this layout and the third from a layout
    // of its own that ends in an ellipsis.
    const bool cut = shape.wrap && shape.max_lines > 0 && count > shape.max_lines;
    AddLines(layout_.get(), cut ? shape.max_lines - 1 : count);
    if (cut)
        ShortenLastLine(bytes, font, shape.width, shape.max_lines);
}

void TextLayout::AddLines(PangoLayout* layout, int count)
{
    for (int i = 0; i < count; ++i) {
        // The line belongs to the layout and is not referenced here, so the layout must live as
        // long as the entry. Ink above the baseline has a negative y, hence the sign change.
        PangoLayoutLine* line = pango_layout_get_line_readonly(layout, i);
        PangoRectangle ink;
        PangoRectangle extents;
        pango_layout_line_get_extents(line, &ink, &extents);
        lines_.push_back({line, PANGO_PIXELS_CEIL(extents.width), PANGO_PIXELS_CEIL(-ink.y)});
    }
}

void TextLayout::ShortenLastLine(const std::string& text, const Font& font, int width, int max_lines)
{
    const int start = pango_layout_get_line_readonly(layout_.get(), max_lines - 1)->start_index;
    std::string rest = text.substr(start);
    // If the paragraph ends here, the line itself may fit and Pango would add no ellipsis, so one
    // replaces the break and all after it. Otherwise the rest is too wide and Pango shortens it.
    const std::size_t end = rest.find_first_of("\r\n");
    if (end != std::string::npos)
        rest.replace(end, std::string::npos, "…");
    last_line_ = MakeLayout(rest, font, {.width = width});
    AddLines(last_line_.get(), 1);
}

int TextLayout::GetWidth() const
{
    int width = 0;
    for (const Line& line : lines_)
        width = std::max(width, line.width);
    return width;
}

std::wstring OnSingleLine(std::wstring text)
{
    // Done first, so that a \r\n becomes one space and not two.
    TextUtil::ReplaceAll(L"\r\n", L"\n", text);
    for (std::size_t at = 0; (at = text.find_first_of(L"\n\r\u2028\u2029", at)) != std::wstring::npos;)
        text[at] = L' ';
    return text;
}

const TextLayout& GetTextLayout(const std::wstring& text, const Font& font, const TextShape& shape)
{
    const std::wstring shown = text.size() > kAlwaysHarmless ? CutToWhatCanShow(text) : text;
    return Layouts().Get({&font, shape, UiResources::IsRightToLeft(), shown},
                         [&] { return TextLayout(shown, font, shape); });
}

void ForgetTextLayouts()
{
    Layouts().Clear();
}

int GetLineGap(const Font& font, float line_spacing)
{
    return line_spacing > 1 ? static_cast<int>(std::ceil(font.GetLineHeight() / 2.0 * (line_spacing - 1))) : 0;
}

PlacedText::PlacedText(const std::wstring& given, const Font& font, const UiRect& rect, const Format& format)
    : rect_(rect), flags_(format.flags)
{
    const std::wstring text = flags_ & DT_SINGLELINE ? OnSingleLine(given) : given;
    const int height = font.GetLineHeight();
    const int gap = GetLineGap(font, format.line_spacing);
    // The last line needs no gap below it: with height 20, gap 4 and a rectangle of 70, 74 / 24
    // gives 3 lines, which take 68. One line is shown even where none fits.
    const int fitting = std::max(1, (rect.GetHeight() + gap) / (height + gap));
    const bool ellipsis = flags_ & DT_END_ELLIPSIS;
    const bool wraps = !(flags_ & DT_SINGLELINE);

    // What fits is drawn with the very lines that were measured.
    layout_ = &GetTextLayout(text, font);
    const int width = std::max(0, rect.GetWidth());
    if (layout_->GetWidth() > width && (wraps || ellipsis))
        layout_ = &GetTextLayout(text, font, {width, wraps});
    line_count_ = static_cast<int>(layout_->GetLines().size());
    if (line_count_ > fitting && wraps && ellipsis)
        layout_ = &GetTextLayout(text, font, {width, true, fitting});
    // With line_limit alone the surplus lines are dropped without an ellipsis; with neither, all
    // are drawn and run out of the rectangle.
    if (line_count_ > fitting && ((wraps && ellipsis) || format.line_limit))
        line_count_ = fitting;

    pitch_ = height + gap;
    const int left_over = rect.GetHeight() - (line_count_ * pitch_ - gap);
    const int top = flags_ & DT_VCENTER ? left_over / 2 : flags_ & DT_BOTTOM ? left_over : 0;
    first_baseline_ = rect.top + top + font.GetBaseline();
    if (layout_->IsArabic() && line_count_ > 0) {
        // These letters reach further down than lines are made for. In a low control they stand higher, as far as the
        // marks above them have room; all texts alike, or neighbours would not stand on one line.
        const std::vector<TextLayout::Line>& lines = layout_->GetLines();
        // 45 percent of the font size, rounded up: 7 for size 14. With the baseline at 19 and the
        // bottom at 24 the foot is 2 too low, so the text rises by 2, or by 1 if only 1 is free
        // above.
        const int deepest = (font.GetLook().size * 45 + 99) / 100;
        const int foot = first_baseline_ + (line_count_ - 1) * pitch_ + deepest;
        const int head = first_baseline_ - lines.front().above;
        first_baseline_ -= std::clamp(foot - rect.bottom, 0, std::max(0, head - rect.top));
    }
    overflows_ = left_over < 0 || layout_->GetWidth() > width;
}

template <typename Draw>
void PlacedText::ForEachLine(cairo_t* cairo, Draw draw) const
{
    // DT_RIGHT means the far side of the reading direction: in a mirrored interface plain text
    // stands at the right and DT_RIGHT puts it at the left. DT_CENTER goes before both.
    const bool at_right = !(flags_ & DT_RIGHT) == UiResources::IsRightToLeft();
    int baseline = first_baseline_;
    for (int i = 0; i < line_count_; ++i, baseline += pitch_) {
        const TextLayout::Line& line = layout_->GetLines()[i];
        const int room = rect_.GetWidth() - line.width;
        cairo_move_to(cairo, rect_.left + (flags_ & DT_CENTER ? room / 2 : at_right ? room : 0), baseline);
        draw(cairo, line.line);
    }
}

void PlacedText::Show(cairo_t* cairo) const
{
    ForEachLine(cairo, pango_cairo_show_layout_line);
}

void PlacedText::AddPath(cairo_t* cairo) const
{
    ForEachLine(cairo, pango_cairo_layout_line_path);
}

} // namespace ui
