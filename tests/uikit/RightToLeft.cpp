#include <doctest/doctest.h>

#include "Canvas.h"
#include "LayoutWindow.h"
#include "uikit/controls/EditLayout.h"
#include "uikit/render/Font.h"
#include "uikit/render/Image.h"

using namespace ui;

// The direction of the interface is decided once in a process, so these tests have a file of their own.

TEST_CASE("In a right-to-left interface a text begins at the right edge, and so does its rest")
{
    const Toolkit toolkit(L"ar");
    UiResources::AddFont(L"font", L"system", 14, false, false, false, false, true);
    const auto drawn = [](const wchar_t* text, unsigned format) {
        Canvas canvas(200, 60);
        canvas->DrawText({0, 0, 200, 60}, text, 0xFF000000, L"font", {}, format);
        return canvas.Drawn();
    };
    CHECK(drawn(L"مرحبا", 0).right > 195);
    CHECK(drawn(L"Vemo", 0).right > 195);
    CHECK(drawn(L"Vemo", DT_RIGHT).left < 5);
    CHECK(std::abs(drawn(L"مرحبا", DT_CENTER).GetCenter().x - 100) <= 1);

    // The full stop of an Arabic sentence stands at its left.
    const UiRect without = drawn(L"مرحبا", 0);
    const UiRect with = drawn(L"مرحبا.", 0);
    CHECK(with.left < without.left - 1);
    CHECK(std::abs(with.right - without.right) <= 1);

    // What is not Arabic keeps its order: the low sign, the only ink at the edge, stands at the right.
    for (const wchar_t* text : {L"No connection.", L"12."}) {
        Canvas canvas(200, 60);
        canvas->DrawText({0, 0, 200, 60}, text, 0xFF000000, L"font", {}, 0);
        const UiRect ink = canvas.Drawn();
        bool is_high = false;
        for (int y = ink.top; y < ink.bottom - 4; ++y)
            is_high = is_high || canvas.At(ink.right - 1, y) != 0;
        CHECK_FALSE(is_high);
    }
    // An arrow at its end leads on, away from the text.
    CHECK(drawn(L"||| >", 0).right == drawn(L"|||", 0).right);
}

TEST_CASE("Mirrored artwork is taken where there is some")
{
    const Toolkit toolkit(L"ar");
    const auto svg = [](int width) {
        return R"(<svg xmlns="http://www.w3.org/2000/svg" height="5" width=")" + std::to_string(width) + R"("/>)";
    };
    Toolkit::Write("back.svg", svg(10));
    Toolkit::Write("back%M.svg", svg(20));
    Toolkit::Write("play.svg", svg(10));
    const auto width = [](const wchar_t* file) {
        const auto picture = UiResources::GetImage(UiResources::GetImageFullPath(file, L""));
        return picture ? picture->GetWidth() : 0;
    };
    CHECK(width(L"back.svg") == 20);
    CHECK(width(L"back.png") == 20);
    CHECK(width(L"play.png") == 10);
}

TEST_CASE("In a field a number runs from the left, and Arabic from the right")
{
    const Toolkit toolkit(L"ar");
    UiResources::AddFont(L"font", L"system", 14, false, false, false, false, true);
    const auto runs_from_the_left = [](const std::wstring& text) {
        const CharFormat format{UiResources::GetFontHandle(L"font")};
        const EditLayout layout({text, format}, {format});
        return layout.CaretAt({-5, 5}).position == 0;
    };
    CHECK(runs_from_the_left(L"+351"));
    CHECK(runs_from_the_left(L"912 555 018"));
    CHECK_FALSE(runs_from_the_left(L"ليل 2"));
}
