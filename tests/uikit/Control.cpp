/*
 * Tests single controls without showing them: how attribute lists, classes and colour names are
 * read, which layers are painted, and where a picture lands. Most tests set a control up by
 * attributes, draw it with Paint on a small transparent canvas and read single pixels,
 * premultiplied with alpha first. A pixel of 0 therefore means that nothing was drawn there. The
 * toolkit is made first, since the controls take their theme's classes and colours from it.
 */
#include <doctest/doctest.h>

#include "tests/uikit/Canvas.h"
#include "tests/uikit/ControlTree.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"

using namespace ui;

namespace {

// The second argument is the part that is asked for; by default it is the whole canvas. Each call
// starts from a new canvas, so nothing of an earlier picture is left.
Canvas Paint(Control& control, const UiRect& update = {0, 0, 60, 60})
{
    Canvas picture(60, 60);
    control.AlphaPaint(*picture, update);
    return picture;
}

} // namespace

TEST_CASE("Attributes, classes and colours")
{
    // The theme and the window both define "wide" and "red", with different values, so that the
    // results show which of them is asked first.
    const Toolkit toolkit(L"en_US", R"(<Global><TextColor name="red" value="#FFFF0000"/>
        <Class name="wide" width="77" _value="x"/><Class name="both" value="width=&quot;5&quot;" height="9"/></Global>)");
    ControlTree page(LR"(<Box name="root"><Class name="wide" width="1"/><Class name="own" height="11"/>
                         <TextColor name="red" value="#FF00FF00"/></Box>)");
    page.window.AddClass(L"own", L"height=\"11\"");
    page.window.AddClass(L"wide", L"width=\"1\"");
    page.window.AddTextColor(L"red", L"#FF00FF00");

    struct Case {
        std::wstring list;
        int width;
        int height;
    };
    // A size that was not set reads as -1 and an automatic one as -2. So height="-5" is refused
    // and leaves -1, and the list without quotes sets nothing at all.
    const Case cases[] = {
        {LR"(width="10" height="20")", 10, 20},
        {LR"(width="10",height="20")", 10, -1}, // the rest is not well formed
        {LR"(width=10 height="20")", -1, -1},
        {LR"(class="wide own" height="3")", 77, 3}, // the theme's class hides the window's
        {LR"(class="both")", 5, 9},
        {LR"(width="auto" nonsense="1" height="-5")", -2, -1},
    };
    for (const Case& test : cases) {
        auto* control = new Control();
        page.root->Add(control);
        control->ApplyAttributeList(test.list);
        CHECK(control->GetFixedWidth() == test.width);
        CHECK(control->GetFixedHeight() == test.height);
    }
    CHECK(page.root->GetColor(L"red") == 0xFF00FF00); // here the window comes first
    // A control outside any window has only the theme to ask.
    CHECK(Control().GetColor(L"red") == 0xFFFF0000);
    CHECK(page.root->GetColor(L"#80123456") == 0x80123456);
    CHECK(page.root->GetColor(L"0xFF010203") == 0xFF010203);
    // A number sign without digits and an unknown name both give 0, the fully transparent colour.
    CHECK(page.root->GetColor(L"#") == 0);
    CHECK(page.root->GetColor(L"unknown") == 0);
}

TEST_CASE("A control paints its layers")
{
    const Toolkit toolkit;
    Control control;
    // The right and bottom edges are exclusive: the control covers 10 to 49, and its border of 2
    // lies on 10, 11, 48 and 49.
    control.SetPos({10, 10, 50, 50});
    control.ApplyAttributeList(LR"(bkcolor="#FF0000FF" bordersize="2" bordercolor="#FFFF0000")");
    auto picture = Paint(control);
    CHECK(picture.At(9, 30) == 0);
    CHECK(picture.At(10, 30) == 0xFFFF0000);
    CHECK(picture.At(30, 30) == 0xFF0000FF);
    CHECK(picture.At(49, 49) == 0xFFFF0000);

    picture = Paint(control, {20, 20, 30, 30}); // only a part
    CHECK(picture.At(25, 25) == 0xFF0000FF);

    control.SetAlpha(128);
    picture = Paint(control);
    // Premultiplied, the blue sinks with the alpha: 255 * 128 / 255 = 128, or 0x80 in both places.
    CHECK(picture.At(30, 30) == 0x80000080);
    control.SetAlpha(0);
    CHECK(Paint(control).At(30, 30) == 0);

    control.SetAlpha(255);
    control.SetUseCache(true);
    CHECK(Paint(control).At(30, 30) == 0xFF0000FF);
    // The change of colour has to discard the cached picture, or the next painting would still be
    // blue.
    control.SetBkColor(L"#FF00FF00");
    CHECK(Paint(control).At(30, 30) == 0xFF00FF00);
}

TEST_CASE("Children are painted inside their box, moved by its offset and half through its alpha")
{
    const Toolkit toolkit;
    ControlTree page(LR"(<Box width="40" height="40" bkcolor="#FF000000"><Control name="child" width="20" height="20"
                         bkcolor="#FFFFFFFF"/></Box>)",
                     {40, 40});
    // An offset of -10 moves what is shown 10 to the right: the child lies from 10 to 30, and the
    // box's own ground begins at 10 too.
    page.root->SetRenderOffset({-10, 0});
    auto picture = Paint(*page.root);
    CHECK(picture.At(5, 5) == 0);
    CHECK(picture.At(15, 5) == 0xFFFFFFFF);
    CHECK(picture.At(35, 5) == 0xFF000000);
    CHECK(picture.At(45, 5) == 0); // cut at the box's edge

    // What is asked for is where it shows.
    picture = Paint(*page.root, {25, 0, 30, 40});
    // Unmoved, the child would end at 20, so it is white here only if the moved place is compared
    // with the part asked for.
    CHECK(picture.At(27, 5) == 0xFFFFFFFF);

    page.root->SetRenderOffset({});
    page.root->SetAlpha(128);
    picture = Paint(*page.root, {5, 5, 40, 40});
    // Box and child are faded together as one picture. Faded one by one, the two layers would add
    // up to an alpha of about 0xC0 here.
    CHECK(picture.At(6, 6) == 0x80808080);
    CHECK(picture.At(30, 6) == 0x80000000);
    // Outside the part asked for, which begins at 5, 5.
    CHECK(picture.At(1, 1) == 0);
}

TEST_CASE("A picture grows under the mouse until its frame, then behind it")
{
    const Toolkit toolkit;
    Control control;
    control.SetPos({0, 0, 100, 50});
    control.GetAnimationManager().SetHotScale(true);
    control.SetHotImageMaxScale(120);
    Image image;
    image.picture = std::make_shared<ImageInfo>();

    // The rectangle in the parameters, the place expected on the control of 100 by 50, and the
    // part expected from a picture of 600 by 300.
    struct Case {
        int progress;
        UiRect dest;
        UiRect place;
        UiRect source;
    };
    // Full progress means 120 percent. Without a rectangle the place cannot grow, so the source
    // shrinks to 600 / 1.2 = 500 by 300 / 1.2 = 250 around its middle. A rectangle of 40 by 20 has
    // room and grows to 48 by 24. In the last case half progress makes it 44 by 22, from -2 to 42;
    // the 2 beyond the control's edge are cut, and with them 600 * 2 / 44 = 27 of the source.
    const Case cases[] = {
        {0, ImageDrawParams::kNotSet, {0, 0, 100, 50}, {0, 0, 600, 300}},
        {100, ImageDrawParams::kNotSet, {0, 0, 100, 50}, {50, 25, 550, 275}},
        {100, {30, 15, 70, 35}, {26, 13, 74, 37}, {0, 0, 600, 300}},
        {50, {0, 15, 40, 35}, {0, 14, 42, 36}, {27, 0, 600, 300}},
    };
    for (const Case& test : cases) {
        control.SetHotScaleProgress(test.progress);
        ImageDrawParams params;
        params.dest = test.dest;
        params.source = {0, 0, 600, 300};
        UiRect place, source;
        control.GetImageDestAndSource(params, image, false, place, source);
        CHECK(place == test.place);
        CHECK(source == test.source);
    }
    control.SetHotScaleProgress(0);
    ImageDrawParams params;
    params.dest = {10, 0, 30, 20};
    UiRect place, source;
    // With true the place is mirrored in the width of 100: 10 to 30 becomes 70 to 90.
    control.GetImageDestAndSource(params, image, true, place, source);
    CHECK(place == UiRect(70, 0, 90, 20));
}

TEST_CASE("The mouse's fade mixes the normal and the hot colour")
{
    const Toolkit toolkit;
    Control control;
    control.SetPos({0, 0, 10, 10});
    control.ApplyAttributeList(LR"(normalcolor="#FF000000" hotcolor="#FFFFFFFF")");
    CHECK(control.HasHotState());
    CHECK(Paint(control).At(5, 5) == 0xFF000000);
    control.SetHotAlpha(255);
    CHECK(Paint(control).At(5, 5) == 0xFFFFFFFF);
    // White at 128 of 255 over black gives 0x80 in each colour, and the result stays opaque.
    control.SetHotAlpha(128);
    CHECK(Paint(control).At(5, 5) == 0xFF808080);
}

TEST_CASE("A picture that is missing or broken is no picture")
{
    const Toolkit toolkit;
    Toolkit::Write("broken.png", "no picture");
    Control control;
    control.SetPos({0, 0, 10, 10});
    // A file that is not there, one that is no picture, a path that leads out of the folder, and
    // an empty name with a broken rectangle: each must paint nothing, and playing or loading it
    // must do no harm.
    for (const wchar_t* file : {L"missing.png", L"broken.png", L"../../../etc/passwd", L"file='' dest='x'"}) {
        control.SetBkImage(file);
        CHECK(Paint(control).At(5, 5) == 0);
        control.PlayGif();
        control.LoadImageCache();
    }
    control.SetFixedWidth(kAuto);
    // Without a picture an automatic width has nothing to follow and becomes 0; the height was
    // never set and stays -1.
    CHECK(control.EstimateSize({100, 100}) == CSize(0, -1));
}
