/*
 * Draws on small canvases through a render context and compares the outcome: single pixels by At,
 * or the rectangle that Drawn reports. Values are exact where shapes end on whole pixels, and
 * limits where edges are smoothed or colours run into each other, as with the round clip, the
 * gradient and the shadow. A canvas starts with pixels of value 0 unless its constructor gets a
 * colour. The cases share no state, just the constants and MakeBlocks.
 */
#include <doctest/doctest.h>

#include "Canvas.h"

using namespace ui;

namespace {

// Red, green and blue fill one colour byte each, so a mask like 0xFF tells whether a mixed pixel
// has a share of blue.
constexpr ARGB kRed = 0xFFFF0000;
constexpr ARGB kGreen = 0xFF00FF00;
constexpr ARGB kBlue = 0xFF0000FF;
constexpr ARGB kWhite = 0xFFFFFFFF;

// Nine blocks of 10 x 10 pixels, each in a colour of its own: 0xFF0000RC with its row and column.
Surface MakeBlocks()
{
    Canvas canvas(30, 30);
    // Columns count from 1 in the colour, so the first block differs from plain black: row 2,
    // column 0 gives 2 * 16 + 0 + 1 = 0x21.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            canvas->DrawColor({column * 10, row * 10, column * 10 + 10, row * 10 + 10},
                              0xFF000000 | static_cast<ARGB>(row * 16 + column + 1));
    return canvas->GetBitmap();
}

} // namespace

TEST_CASE("A colour is laid over the ground with its own and the given alpha")
{
    Canvas canvas(4, 1);
    canvas->DrawColor({0, 0, 1, 1}, kWhite, 128);
    canvas->DrawColor({1, 0, 2, 1}, 0x80FFFFFF);
    canvas->DrawColor({2, 0, 3, 1}, 0x00FFFFFF);
    // Pixels hold premultiplied colours: white at alpha 0x80 over nothing is stored with 0x80 in
    // all four bytes, not as 0x80FFFFFF.
    CHECK(canvas.At(0, 0) == 0x80808080);
    CHECK(canvas.At(1, 0) == 0x80808080);
    CHECK(canvas.At(2, 0) == 0);
}

TEST_CASE("Clips nest, stay where they were set, and bring back the origin when they close")
{
    Canvas canvas(20, 20);
    canvas->SetClip({5, 5, 15, 15});
    // The call returns the origin that was in force before. From here on x = 0 means pixel 10.
    CHECK(canvas->OffsetWindowOrg({-10, 0}) == CPoint());
    canvas->SetClip({0, 0, 20, 10}); // pixels 10 to 30, cut by the outer clip
    // Moving the origin must not move the open clips. The fill below covers pixels -3 to 37 in
    // both directions and is cut to x 10 to 15 and y 5 to 10, where the two clips overlap.
    canvas->SetWindowOrg({3, 3});
    canvas->DrawColor({0, 0, 40, 40}, kRed);
    // Closing a clip brings back the origin from the time it was set: first (-10, 0), which the
    // inner one found, then (0, 0).
    canvas->ClearClip();
    CHECK(canvas->GetWindowOrg() == CPoint(-10, 0));
    canvas->ClearClip();
    CHECK(canvas->GetWindowOrg() == CPoint());
    CHECK(canvas.Drawn() == UiRect(10, 5, 15, 10));

    canvas->Clear();
    canvas->Save();
    canvas->SetClip({0, 0, 1, 1});
    canvas->SetClip({0, 0, 1, 1});
    // Restore closes both clips opened since Save. If one were left, the fill below would be cut
    // to a single pixel.
    canvas->Restore();
    canvas->ClearClip(); // none is open any more
    canvas->DrawColor({0, 0, 20, 20}, kRed);
    CHECK(canvas.Drawn() == UiRect(0, 0, 20, 20));
}

TEST_CASE("A round clip shows what lay below its corners, however many layers are drawn")
{
    Canvas canvas(40, 40, kGreen);
    {
        // With radii of 20 the clip is a circle that touches the middle of each side. It closes at
        // the end of the scope, before the pixels are read. Layers 0, 2 and 4 are red, so red is
        // on top.
        const AutoClip clip(*canvas, {0, 0, 40, 40}, 20, 20);
        for (int layer = 0; layer < 5; ++layer)
            canvas->DrawColor({0, 0, 40, 40}, layer % 2 == 0 ? kRed : kBlue);
    }
    for (const CPoint corner : {CPoint(0, 0), CPoint(39, 0), CPoint(0, 39), CPoint(39, 39)})
        CHECK(canvas.At(corner.x, corner.y) == kGreen);
    CHECK(canvas.At(20, 0) == kRed);
    CHECK(canvas.At(0, 20) == kRed);
    // On the rim red and green are mixed and nothing of the hidden blue layers shows.
    const std::uint32_t rim = canvas.At(3, 3) | canvas.At(2, 3) | canvas.At(2, 4) | canvas.At(36, 3);
    // The four rim pixels are joined by OR, so one blue bit in a single one of them fails the
    // check.
    CHECK((rim & 0xFF) == 0);
    // Green alone reaches 0xFF00 at most, so a larger value proves that red has a share.
    CHECK((rim & 0xFFFF00) > 0xFF00);
}

TEST_CASE("The corners of a nine-part picture are copied, its edges and middle stretched")
{
    const Surface blocks = MakeBlocks();
    Canvas canvas(100, 40);
    canvas->DrawImage({0, 0, 100, 40}, blocks, false, {0, 0, 100, 40}, {0, 0, 30, 30}, {10, 10, 10, 10});
    // The points lie on both sides of the seams. Corners keep their 10 pixels, so the middle runs
    // from x 10 to 90 and from y 10 to 30: (9, 9) is still corner 0x01, while (10, 10) is already
    // middle 0x12.
    const struct {
        int x, y;
        ARGB color;
    } expected[] = {{0, 0, 0x01},  {9, 9, 0x01},   {10, 0, 0x02},  {89, 9, 0x02},  {90, 0, 0x03},
                    {0, 10, 0x11}, {50, 20, 0x12}, {10, 10, 0x12}, {89, 29, 0x12}, {99, 29, 0x13},
                    {0, 39, 0x21}, {50, 39, 0x22}, {99, 39, 0x23}, {90, 30, 0x23}};
    for (const auto& [x, y, color] : expected) {
        CAPTURE(x);
        CAPTURE(y);
        CHECK(canvas.At(x, y) == (0xFF000000 | color));
    }

    // Corners that use up the picture leave nothing to tile or stretch.
    canvas->DrawImage({0, 0, 100, 40}, blocks, false, {0, 0, 100, 40}, {0, 0, 30, 30}, {15, 15, 15, 15}, true, 255,
                      true, true);
}

TEST_CASE("Tiles repeat the middle of a picture")
{
    Canvas tile(10, 10);
    tile->DrawColor({0, 0, 10, 1}, kRed); // the first row and column show where a tile begins
    tile->DrawColor({0, 1, 1, 10}, kBlue);
    // Walks down column 5 or along row 5, away from the marked first column and row of the first
    // tile, and adds 1 for each pixel of the exact colour.
    const auto count_marks = [](Canvas& canvas, ARGB color, bool down) {
        int count = 0;
        for (int i = 0; i < 32; ++i)
            count += canvas.At(down ? 5 : i, down ? i : 5) == color;
        return count;
    };
    // Without a margin tiles begin at 0, 10, 20 and 30, which makes 4. With a margin of 5 they
    // begin at 0, 15 and 30; just 2 pixels are left for the one at 30, and it counts when
    // whole_last is true.
    const struct {
        bool xtiled, ytiled, whole_last;
        int margin, rows, columns;
    } cases[] = {{true, true, true, 0, 4, 4}, {false, true, false, 5, 2, 1}, {false, true, true, 5, 3, 1}};
    for (const auto& test : cases) {
        Canvas canvas(32, 32);
        canvas->DrawImage({0, 0, 32, 32}, tile->GetBitmap(), true, {0, 0, 32, 32}, {0, 0, 10, 10}, {}, true, 255,
                          test.xtiled, test.ytiled, true, test.whole_last, test.margin);
        CHECK(count_marks(canvas, kRed, true) == test.rows);
        CHECK(count_marks(canvas, kBlue, false) == test.columns);
    }
}

TEST_CASE("A gradient runs in the direction of its angle")
{
    // Angle 0 runs from bottom to top, and larger angles turn clockwise: 90 is left to right, 180
    // top to bottom.
    const struct {
        double angle;
        CPoint first, last;
    } cases[] = {{0, {10, 19}, {10, 0}}, {90, {0, 10}, {19, 10}}, {180, {10, 0}, {10, 19}}, {270, {19, 10}, {0, 10}}};
    for (const auto& [angle, first, last] : cases) {
        CAPTURE(angle);
        Canvas canvas(20, 20);
        canvas->DrawGradientColor({0, 0, 20, 20}, {0, 0, 20, 20}, kRed, kBlue, angle);
        // The shift binds tighter than the mask, so this is the red byte. The centre of the end
        // pixel lies half a pixel inside the 20, which leaves about 0xF8 of the full colour, hence
        // a limit and not 0xFF.
        CHECK((canvas.At(first.x, first.y) >> 16 & 0xFF) > 0xF0);
        CHECK((canvas.At(last.x, last.y) & 0xFF) > 0xF0);
    }
}

TEST_CASE("Borders cover whole pixels, the last ones included")
{
    Canvas canvas(10, 10);
    // Unlike in a fill, right and bottom name the last pixels covered: 9 reaches column 9, and
    // Drawn, whose ends are exclusive, says 10.
    canvas->DrawRect({0, 0, 9, 9}, 1, kRed);
    CHECK(canvas.Drawn() == UiRect(0, 0, 10, 10));
    CHECK(canvas.At(9, 5) == kRed);
    CHECK(canvas.At(8, 5) == 0);

    canvas->Clear();
    // The end point belongs to the line as well: rows 2 to 7 are drawn, so the bottom is 8.
    canvas->DrawLine({4, 2, 4, 7}, 1, kRed);
    CHECK(canvas.Drawn() == UiRect(4, 2, 5, 8));
}

TEST_CASE("Scrolling moves pixels without tearing them")
{
    // Source and target overlap, so each direction needs its own order of copying; with the wrong
    // one, stripes would be overwritten before they are read.
    for (const CPoint by : {CPoint(0, 3), CPoint(0, -3), CPoint(2, 0), CPoint(-2, 0)}) {
        Canvas canvas(10, 10);
        for (int i = 0; i < 10; ++i)
            canvas->DrawColor(by.y != 0 ? UiRect(0, i, 10, i + 1) : UiRect(i, 0, i + 1, 10),
                              0xFF000001 + static_cast<ARGB>(i));
        canvas->Scroll({0, 0, 10, 10}, by.x, by.y);
        // Indices 3 to 6 have a source within the canvas for shifts up to 3, so the strip that
        // scrolling uncovers stays out of it. One of by.x and by.y is 0. For a shift of 3 down,
        // row 5 holds the colour of row 2, 0xFF000003.
        for (int i = 3; i < 7; ++i)
            CHECK(canvas.At(by.y != 0 ? 5 : i, by.y != 0 ? i : 5) == 0xFF000001 + static_cast<ARGB>(i - by.x - by.y));
    }
}

TEST_CASE("While painting is disabled nothing is drawn and texts are measured")
{
    Canvas source(5, 5, kRed);
    Canvas canvas(20, 20);
    canvas->SetDisablePaint(true);
    canvas->DrawColor({0, 0, 20, 20}, kRed);
    canvas->DrawRoundRect({0, 0, 20, 20}, {4, 4}, 1, kRed);
    canvas->DrawEllipse({0, 0, 20, 20}, 2, kRed);
    canvas->DrawText({0, 0, 20, 20}, L"text", kRed, L"", {}, 0);
    canvas->DrawBoxShadow({5, 5, 15, 15}, {}, {}, 2, 2, 2, kRed, false);
    // The two copies answer differently although neither draws: BitBlt reports false, AlphaBlend
    // true.
    CHECK_FALSE(canvas->BitBlt(0, 0, 5, 5, *source, 0, 0));
    CHECK(canvas->AlphaBlend(0, 0, 5, 5, *source, 0, 0, 5, 5));
    CHECK(canvas->MeasureText(L"text", L"", DT_SINGLELINE).GetWidth() > 10);
    CHECK(canvas.Drawn().IsEmpty());
}

TEST_CASE("A surface keeps its pixels at the same size and bears every other size")
{
    Canvas canvas(10, 10, kRed);
    // False here means that nothing was remade, which is why the red pixels survive.
    CHECK_FALSE(canvas->Resize(10, 10));
    CHECK(canvas.At(5, 5) == kRed);
    // Sizes below 1 are raised to 1 and do not fail.
    CHECK(canvas->Resize(0, -5));
    CHECK(canvas->GetWidth() == 1);
    // 2^40 pixels cannot be had, so false also stands for a failure. Drawing afterwards must do no
    // harm, and a later size that fits must work again with empty pixels.
    CHECK_FALSE(canvas->Resize(1 << 20, 1 << 20));
    canvas->DrawColor({0, 0, 5, 5}, kRed);
    CHECK(canvas->Resize(3, 3));
    CHECK(canvas.At(1, 1) == 0);
}

TEST_CASE("The corners of a bitmap keep their alpha when the rest becomes opaque")
{
    const std::unique_ptr<IBitmap> bitmap = RenderFactory_Cairo().CreateBitmap();
    CHECK_FALSE(bitmap->Init(0, 5));
    // Clearing has to be harmless while the bitmap has no pixels.
    bitmap->Clear();
    CHECK(bitmap->Init(20, 20));
    // Four bytes a pixel in rows of 20, with alpha as the last byte.
    const auto alpha = [&](int x, int y) { return int(bitmap->GetBits()[(y * 20 + x) * 4 + 3]); };

    // The rectangle is cut to the bitmap before its corners are counted. Counted from -5, the left
    // corner would end before x = 0 and (3, 3) would become opaque.
    bitmap->RestoreAlpha({-5, 0, 30, 20}, {4, 4, 4, 4});
    CHECK(alpha(3, 3) == 0);
    CHECK(alpha(16, 16) == 0);
    CHECK(alpha(4, 3) == 255);
    CHECK(alpha(3, 4) == 255);

    bitmap->ClearAlpha({0, 0, 20, 20}, 7); // what keeps the marker was not painted
    bitmap->ClearAlpha({5, 5, 10, 10}, 0);
    // Pixels that still hold 7 become transparent, the others opaque: (0, 0) kept the marker, (6,
    // 6) lost it to the 0 above.
    bitmap->RestoreAlpha({0, 0, 20, 20}, {}, 7);
    CHECK(alpha(0, 0) == 0);
    CHECK(alpha(6, 6) == 255);
}

TEST_CASE("A shadow grows from its rim and leaves out what it lies under")
{
    Canvas canvas(120, 80);
    canvas->DrawBoxShadow({10, 10, 110, 50}, {8, 8}, {0, 4}, 2, 6, 0, kBlue, true);
    const UiRect drawn = canvas.Drawn();
    // The limits follow from the call: 10 - 6 = 4 on the left, and 50 + 4 + 6 = 60 at the bottom
    // with the offset of 4 downwards.
    CHECK(drawn.left >= 4);
    CHECK(drawn.bottom <= 60);
    CHECK(drawn.bottom > 56);
    CHECK(canvas.At(60, 30) == 0);
    // Alpha is the highest byte, so comparing whole pixels compares their density, which falls off
    // outwards.
    CHECK(canvas.At(60, 54) > canvas.At(60, 58));
}

TEST_CASE("Paths know their extent and what lies inside")
{
    RenderFactory_Cairo factory;
    const auto path = factory.CreatePath();
    path->AddRect(0, 0, 20, 20);
    path->AddEllipse(5, 5, 15, 15); // alternate filling leaves a hole
    CHECK(path->IsContainsPoint(2, 2));
    CHECK_FALSE(path->IsContainsPoint(10, 10));
    const auto pen = factory.CreatePen(kRed, 4);
    CHECK(path->GetBounds(nullptr) == UiRect(0, 0, 20, 20));
    // A pen of width 4 reaches 2 beyond the outline on each side, so (-1, 10) below lies on the
    // stroke but outside the filled area.
    CHECK(path->GetBounds(pen.get()) == UiRect(-2, -2, 22, 22));
    CHECK(path->IsStrokeContainsPoint(-1, 10, pen.get()));

    const auto matrix = factory.CreateMatrix();
    matrix->Translate(100, 0);
    // Scaling first takes x = 20 to 40 and then to 140; the other order would give 240.
    matrix->Scale(2, 3); // takes effect first
    path->Transform(matrix.get());
    CHECK(path->GetBounds(nullptr) == UiRect(100, 0, 140, 60));

    Canvas canvas(150, 70);
    canvas->FillPath(*path, *factory.CreateBrush(kRed));
    CHECK(canvas.Drawn() == UiRect(100, 0, 140, 60));
    // This is the hole again: (10, 10) goes to 10 * 2 + 100 = 120 and 10 * 3 = 30.
    CHECK(canvas.At(120, 30) == 0);
}
