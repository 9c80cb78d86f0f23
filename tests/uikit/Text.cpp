/*
 * Draws and measures text on a Canvas and judges the result by its ink: Drawn gives the rectangle
 * of what was drawn, At a single pixel. The ink is compared with the sizes from MeasureText, with
 * the line height of the font or with the rectangle that was given to draw in. Fonts live in the
 * static UiResources, which is why the cases that draw or measure call AddFonts first and the case
 * about the fonts themselves starts by removing them.
 */
#include <cstdlib>
#include <doctest/doctest.h>

#include "Canvas.h"

using namespace ui;

namespace {

constexpr ARGB kBlack = 0xFF000000;

const std::wstring kTexts[] = {
    L"Continue watching",  L"继续观看第十二集", L"ดูต่อ ตอนที่ ๑๒ ผู้ใหญ่",          L"متابعة المشاهدة ١٢",
    L"Tiếng Việt: Ế Ộ gỡ", L"Русский язык",     L"第12集 Episode الحلقة ตอน",
};

void AddFonts()
{
    UiResources::AddFont(L"small", L"system", 14, false, false, false, false, true);
    UiResources::AddFont(L"large", L"Segoe UI", 24, true);
}

} // namespace

TEST_CASE("A text fits into the size that was measured for it, in every script")
{
    AddFonts();
    for (const std::wstring& text : kTexts) {
        for (const wchar_t* font : {L"small", L"large"}) {
            const unsigned format = DT_SINGLELINE | DT_VCENTER | DT_NOCLIP | DT_END_ELLIPSIS;
            Canvas canvas(600, 100);
            // The measured size becomes the room to draw in. Were it too small, DT_END_ELLIPSIS
            // would cut the text, and the lower bound for the width is there to notice that;
            // DT_NOCLIP lets ink that leaves the room show up in Drawn.
            const UiRect size = canvas->MeasureText(text, font, DT_SINGLELINE);
            const UiRect place(20, 20, 20 + size.GetWidth(), 20 + size.GetHeight());
            canvas->DrawText(place, text, kBlack, font, {}, format);
            const UiRect drawn = canvas.Drawn();
            CHECK(drawn.GetWidth() > size.GetWidth() * 3 / 4);
            CHECK(drawn.left >= place.left - 1);
            CHECK(drawn.right <= place.right + 1);
            CHECK(drawn.top >= place.top);
            CHECK(drawn.bottom <= place.bottom + 1);

            // Only what has less room is cut.
            Canvas narrow(600, 100);
            // Three pixels less than measured must force a cut: the room now ends at place.right -
            // 3, and ink may pass that by one pixel.
            narrow->DrawText({20, 20, place.right - 3, place.bottom}, text, kBlack, font, {}, format);
            CHECK(narrow.Drawn().right <= place.right - 2);
        }
    }
}

TEST_CASE("Measuring counts lines by width, line feeds and spacing")
{
    AddFonts();
    Canvas canvas(1, 1);
    const int line = UiResources::GetFontHandle(L"small")->GetLineHeight();
    const auto height = [&](const std::wstring& text, unsigned format, float spacing, int width) {
        // MeasureText adds one pixel to the lines, as the 1 by 1 result for an empty text shows,
        // so it is taken off to leave whole lines.
        return canvas->MeasureText(text, L"small", format, spacing, width).GetHeight() - 1;
    };
    CHECK(canvas->MeasureText(L"", L"small", 0) == UiRect(0, 0, 1, 1));
    CHECK(height(L"one two three", 0, 1, -1) == line);
    CHECK(height(L"one two three", 0, 1, 40) == 3 * line);
    CHECK(height(L"one two three", DT_SINGLELINE, 1.5f, 40) == line);
    CHECK(height(L"one\ntwo", 0, 1, -1) == 2 * line);
    CHECK(height(L"one\ntwo", DT_SINGLELINE, 1, -1) == line);
    // Three lines have two gaps, and spacing 1.5 widens each by a quarter of the line height,
    // rounded up. With a line of 20 that is (20 + 3) / 4 = 5, so 60 + 10 = 70.
    CHECK(height(L"one two three", 0, 1.5f, 40) == 3 * line + 2 * ((line + 3) / 4));
    CHECK(canvas->MeasureText(L"one two three", L"small", 0, 1, 40).GetWidth() <= 41);
}

TEST_CASE("Only the last visible line ends in an ellipsis")
{
    AddFonts();
    const int line = UiResources::GetFontHandle(L"small")->GetLineHeight();
    const std::wstring words = L"one two three four five six seven eight nine ten";
    for (const std::wstring& text : {words, L"first\n" + words, std::wstring(L"a\nb\nc\nd")}) {
        Canvas canvas(80, 200);
        // Two lines fit into this height and a third does not. The first text breaks by width, the
        // last by line feeds alone, and the second by both; ink must reach the second line but not
        // go below it.
        canvas->DrawText({0, 0, 80, 2 * line + 3}, text, kBlack, L"small", {}, DT_END_ELLIPSIS);
        const UiRect drawn = canvas.Drawn();
        CHECK(drawn.bottom > line);
        CHECK(drawn.bottom <= 2 * line);
    }
}

TEST_CASE("Alignment places a text and line spacing spreads it")
{
    AddFonts();
    const int line = UiResources::GetFontHandle(L"small")->GetLineHeight();
    const auto drawn = [](unsigned format, float spacing = 1) {
        Canvas canvas(200, 100);
        canvas->DrawText({0, 0, 200, 100}, L"H\nH", kBlack, L"small", {}, format, spacing);
        return canvas.Drawn();
    };
    CHECK(drawn(0).left < 5);
    CHECK(drawn(DT_RIGHT).right > 195);
    CHECK(std::abs(drawn(DT_CENTER).GetCenter().x - 100) <= 1);
    CHECK(drawn(0).top < line);
    CHECK(drawn(DT_BOTTOM).bottom > 100 - line);
    CHECK(std::abs(drawn(DT_VCENTER).GetCenter().y - 50) <= 1);
    // Spacing 2 adds half a line height, rounded up, at the single gap between the two lines: 10
    // for a line of 20.
    CHECK(drawn(0, 2).GetHeight() == drawn(0).GetHeight() + (line + 1) / 2);
    CHECK(std::abs(drawn(DT_VCENTER, 2).GetCenter().y - 50) <= 1);
}

TEST_CASE("An Arabic sentence keeps its order in an English interface, at the left edge")
{
    AddFonts();
    const auto drawn = [](const wchar_t* text) {
        Canvas canvas(200, 40);
        canvas->DrawText({0, 0, 200, 40}, text, kBlack, L"small", {}, DT_SINGLELINE);
        return canvas.Drawn();
    };
    const UiRect without = drawn(L"مرحبا");
    const UiRect with = drawn(L"مرحبا.");
    CHECK(without.left < 5);
    CHECK(with.right > without.right + 1); // the full stop pushes the word to the right
    Canvas canvas(200, 40);
    canvas->DrawText({0, 0, 200, 40}, L"مرحبا.", kBlack, L"small", {}, DT_SINGLELINE);
    // The right edge alone proves little, as it would also grow with the stop at the right of the
    // word. So the leftmost ink column is read, without its lowest 8 rows: a letter there would
    // leave ink, the stop does not.
    int low_ink = 0; // a full stop is only as high as a few pixels above the line
    for (int y = 0; y < with.bottom - 8; ++y)
        low_ink += canvas.At(with.left, y) != 0;
    CHECK(low_ink == 0);
}

TEST_CASE("Arabic letters keep their feet where a control is as low as Latin ones need it")
{
    AddFonts();
    for (const unsigned format : {DT_VCENTER | DT_SINGLELINE | DT_NOCLIP, 0u | DT_NOCLIP}) {
        Canvas canvas(200, 60);
        // There are 18 rows of room, from 20 to 38. DT_NOCLIP matters, since clipping would hide
        // feet that hang below it.
        canvas->DrawText({0, 20, 200, 38}, L"طائر الملح تشويش مخملي", kBlack, L"small", {}, format);
        CHECK(canvas.Drawn().bottom <= 38);
        CHECK(canvas.Drawn().top >= 19);
    }
    // Nor do they lose the marks above them.
    Canvas canvas(300, 80);
    canvas->DrawText({0, 20, 300, 54}, L"مذنّب من ورق", kBlack, L"large", {}, DT_VCENTER | DT_SINGLELINE | DT_NOCLIP);
    CHECK(canvas.Drawn().top >= 20);
    // And a text with feet stands on one line with a neighbour that has none.
    const auto top = [](const wchar_t* text) {
        Canvas low(200, 60);
        low->DrawText({0, 20, 200, 38}, text, kBlack, L"small", {}, DT_VCENTER | DT_SINGLELINE);
        return low.Drawn().top;
    };
    CHECK(top(L"ادح") == top(L"ادب"));
}

TEST_CASE("The ellipsis of an Arabic text stands beside it")
{
    AddFonts();
    for (int width = 60; width < 80; ++width) { // always another rest of room
        Canvas canvas(width, 30);
        canvas->DrawText({0, 0, width, 30}, L"مملكةالساعاتالصغيرة", kBlack, L"small", {},
                         DT_SINGLELINE | DT_END_ELLIPSIS);
        const UiRect ink = canvas.Drawn();
        // Finds the longest run of empty columns inside the ink, where a column with ink sets the
        // count back to 0. A hole between the word and its ellipsis would show as a run wider than
        // 4.
        int widest = 0;
        for (int x = ink.left, empty = 0; x < ink.right; ++x) {
            bool is_empty = true;
            for (int y = ink.top; y < ink.bottom; ++y)
                is_empty = is_empty && canvas.At(x, y) == 0;
            empty = is_empty ? empty + 1 : 0;
            widest = std::max(widest, empty);
        }
        CHECK(widest <= 4);
    }
}

TEST_CASE("Neighbours in different scripts stand on one line")
{
    AddFonts();
    const auto bottom = [](const wchar_t* text) {
        Canvas canvas(60, 40);
        canvas->DrawText({0, 0, 60, 40}, text, kBlack, L"small", {}, DT_SINGLELINE | DT_VCENTER);
        return canvas.Drawn().bottom;
    };
    CHECK(bottom(L"H") == bottom(L"HИ"));
    CHECK(std::abs(bottom(L"H") - bottom(L"H第")) <= 2);
}

TEST_CASE("Splitting gives back the whole text, in lines that fit")
{
    AddFonts();
    Canvas canvas(1, 1);
    using Lines = std::vector<std::wstring>;
    CHECK(canvas->SplitTextLines(L"a\r\nb", L"small", 100) == Lines{L"a\r\n", L"b"});
    for (const std::wstring& text : kTexts) {
        std::wstring joined;
        for (const std::wstring& line : canvas->SplitTextLines(text, L"small", 30)) {
            CHECK_FALSE(line.empty());
            joined += line;
        }
        CHECK(joined == text);
    }
    // A width of 0 still gives the character a line of its own, not an empty or endless result.
    CHECK(canvas->SplitTextLines(L"字", L"small", 0) == Lines{L"字"});
    CHECK(canvas->SplitTextLines(L"เงียบ (ตอนที่ 1)", L"small", 70) == Lines{L"เงียบ ", L"(ตอนที่ 1)"});
}

TEST_CASE("Gradient text and glow take their colours")
{
    AddFonts();
    Canvas canvas(200, 60);
    canvas->DrawGradientText({0, 0, 200, 60}, L"HHHHHHHH", 0xFFFF0000, 0xFF0000FF, 90, L"large", {}, 0);
    const UiRect text = canvas.Drawn();
    std::uint32_t left = 0;
    std::uint32_t right = 0;
    for (int y = text.top; y < text.bottom; ++y) {
        for (int x = 0; x < 8; ++x) {
            // Collects the colours of the eight outermost columns at both ends, as bits set in at
            // least one pixel, to compare red (bits 16 to 23) with blue (bits 0 to 7): red has to
            // prevail on the left and to be weaker on the right.
            left |= canvas.At(text.left + x, y);
            right |= canvas.At(text.right - 1 - x, y);
        }
    }
    CHECK((left >> 16 & 0xFF) > (left & 0xFF));
    CHECK((right >> 16 & 0xFF) < (left >> 16 & 0xFF));

    canvas->Clear();
    canvas->DrawTextGlow({20, 20, 180, 60}, L"H", 0xFF00FF00, 6, {}, L"large", {}, 0);
    CHECK_FALSE(canvas.Drawn().IsEmpty());
    canvas->Clear();
    canvas->DrawTextGlow({20, 20, 180, 60}, L"H", 0xFF00FF00, 0, {}, L"large", {}, 0);
    CHECK(canvas.Drawn().IsEmpty());
}

TEST_CASE("Fonts are found by id, by default, and in variants")
{
    UiResources::RemoveAllFonts();
    UiResources::SetLanguageFontName(L"Leelawadee UI");
    CHECK(UiResources::GetFontInfo(L"") == nullptr);
    UiResources::AddFont(L"", L"system", 12);
    const Font* second = UiResources::AddFont(L"", L"Noto Sans", 14, true, false, false, false, true);
    // Fonts with an empty id are numbered in the order they come, here "0" and "1". The id "1" is
    // therefore taken, and its size stays 14, not 99.
    UiResources::AddFont(L"1", L"Noto Sans", 99);
    CHECK(UiResources::GetFontInfo(L"0")->face == L"Leelawadee UI");
    CHECK(UiResources::GetFontHandle(L"") == second);
    CHECK(UiResources::GetFontInfo(L"1")->size == 14);
    CHECK(UiResources::GetFontInfo(L"1")->weight == 1100);
    CHECK(UiResources::AddFont(L"half", L"system", 12, true, false, false, false, false, 600)->GetLook().weight == 600);

    const struct {
        FontVariantKey key;
        bool strike_out, underline;
    } variants[] = {{{0, 1}, false, true}, {{0, 2}, false, true}, {{0, -1}, false, false}, {{1, 0}, true, false}};
    for (const auto& [key, strike_out, underline] : variants) {
        // GetFontHandle only looks a variant up and finds null until GetFont has made it; after
        // that both return the same font.
        CHECK(UiResources::GetFontHandle(L"1", &key) == nullptr);
        const Font* font = UiResources::GetFont(L"1", key);
        CHECK(font->GetLook().underline == underline);
        CHECK(font->GetLook().strike_out == strike_out);
        CHECK(UiResources::GetFont(L"1", key) == font);
        CHECK(UiResources::GetFontHandle(L"1", &key) == font);
    }
    CHECK(UiResources::GetFont(L"none", {}) == nullptr);
}
