/*
 * Paints single states of pictures and colours onto a small canvas and reads one pixel back. A
 * state without a look of its own borrows another's: hot and disabled take normal, pushed takes
 * hot if there is one. Once the hover fade is on, the control's hot alpha mixes normal and hot,
 * whichever of the two states is asked for.
 */
#include <doctest/doctest.h>

#include "Canvas.h"
#include "LayoutWindow.h"
#include "uikit/controls/Control.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/render/StateImages.h"

using namespace ui;

namespace {

// Notes what would be drawn in place of drawing it.
class Screen : public Control {
public:
    using Control::GetStateImages;

    std::string LookAt(int state)
    {
        Canvas canvas(10, 10);
        SetPos({0, 0, 10, 10});
        Control::Paint(*canvas, {0, 0, 10, 10}); // gives it a part to paint
        // The first paint only serves to set the part; its pixels must not mix with the state
        // image.
        canvas->Clear();
        GetStateImages().PaintStateImage(StateImageKinds::kBackground, *canvas, state);
        const std::uint32_t pixel = canvas.At(5, 5);
        return "red " + std::to_string(pixel >> 16 & 0xFF) + " blue " + std::to_string(pixel & 0xFF);
    }
};

void WriteColor(const char* file, const char* color)
{
    Toolkit::Write(file, std::string(R"(<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10">)") +
                             R"(<rect width="10" height="10" fill=")" + color + R"("/></svg>)");
}

} // namespace

TEST_CASE("A state without a picture shows another's, and a hover is mixed from two")
{
    const Toolkit toolkit;
    WriteColor("red.svg", "#f00");
    WriteColor("blue.svg", "#00f");
    Screen control;
    control.SetStateImage(kNormal, L"red.svg");
    CHECK(control.LookAt(kHot) == "red 255 blue 0");
    CHECK(control.LookAt(kPushed) == "red 255 blue 0");
    CHECK(control.LookAt(kDisabled) == "red 255 blue 0");

    control.SetStateImage(kHot, L"file='blue.svg' fade='128'"); // switches the hover fade on
    // Pushed borrows the hot file but not its fade, so blue is 255 and not 128.
    CHECK(control.LookAt(kPushed) == "red 0 blue 255");
    control.SetStateImage(kHot, L"blue.svg");
    const struct {
        int alpha;
        const char* expected;
    } cases[] = {{0, "red 255 blue 0"}, {255, "red 0 blue 255"}, {100, "red 94 blue 100"}};
    // Normal is drawn with what alpha leaves over and hot on top of it. At 100 red starts with 155
    // and keeps 155 * 155 / 255 = 94, while blue gets 100.
    for (const auto& [alpha, expected] : cases) {
        control.SetHotAlpha(alpha);
        CHECK(control.LookAt(kNormal) == expected);
    }

    // The same file twice is one picture whose strength changes.
    control.SetStateImage(kNormal, L"file='blue.svg' fade='55'");
    // The strength runs from normal's fade of 55 to the full 255 of hot.
    control.SetHotAlpha(0);
    CHECK(control.LookAt(kNormal) == "red 0 blue 55");
    control.SetHotAlpha(255);
    CHECK(control.LookAt(kNormal) == "red 0 blue 255");
}

TEST_CASE("State colours fall back and fade as pictures do")
{
    const Toolkit toolkit;
    UiResources::AddTextColor(L"red", L"#FFFF0000");
    UiResources::AddTextColor(L"blue", L"#FF0000FF");
    StateColors colors;
    const auto paint = [&](int state) {
        Canvas canvas(1, 1);
        colors.PaintStateColor(*canvas, {0, 0, 1, 1}, state);
        return canvas.At(0, 0);
    };
    // With no colour set nothing is painted.
    CHECK(paint(kNormal) == 0);
    colors[kNormal] = L"red";
    for (const int state : {kNormal, kHot, kPushed, kDisabled})
        CHECK(paint(state) == 0xFFFF0000);
    colors[kHot] = L"blue";
    CHECK(paint(kPushed) == 0xFF0000FF);
    CHECK(paint(kDisabled) == 0xFFFF0000);

    Control control;
    control.GetAnimationManager().SetFadeHot(true);
    colors.SetControl(&control);
    // With the fade on, alpha decides and not the state: hot still shows red before the fade
    // begins, and normal shows blue at 255.
    CHECK(paint(kHot) == 0xFFFF0000);
    control.SetHotAlpha(255);
    CHECK(paint(kNormal) == 0xFF0000FF);
}
