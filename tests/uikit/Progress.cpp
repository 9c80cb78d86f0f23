/*
 * Feeds values, attributes and mouse events to Progress, Slider and CircleProgress and checks the
 * rectangles, pixels and values that result. The fill is computed from value, range, direction and
 * size alone, while the stored value may lie outside the range until the control is painted. For
 * the slider, a mouse position becomes a value through the way its thumb can travel, and a
 * ValueChange handler counts the changes or takes the slider out of its page.
 */
#include <doctest/doctest.h>

#include "tests/uikit/Canvas.h"
#include "tests/uikit/ControlTree.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/CircleProgress.h"
#include "uikit/controls/Slider.h"
#include "uikit/render/RenderContext.h"

using namespace ui;

TEST_CASE("A bar is filled as far as its value has come")
{
    struct Case {
        std::wstring attributes;
        CSize size;
        UiRect filled;
    };
    // The filled length is the value's share of the bar's length. A vertical bar fills from the
    // bottom, so 30 of 100 covers 70 to 100, and reverse turns the growing end round. An empty
    // range, with min equal to max, fills nothing, and 150 of 100 fills no more than the whole
    // bar.
    const Case cases[] = {
        {LR"(value="50")", {200, 10}, {0, 0, 100, 10}},
        {LR"(value="0")", {200, 10}, {0, 0, 0, 10}},
        {LR"(value="25" reverse="true")", {200, 10}, {150, 0, 200, 10}},
        {LR"(hor="false" value="30")", {10, 100}, {0, 70, 10, 100}},
        {LR"(hor="false" value="30" reverse="true")", {10, 100}, {0, 0, 10, 30}},
        {LR"(min="10" max="10" value="10")", {200, 10}, {0, 0, 0, 10}},
        {LR"(value="150")", {200, 10}, {0, 0, 200, 10}},
    };
    for (const Case& test : cases) {
        Progress bar;
        bar.ApplyAttributeList(test.attributes);
        bar.SetPos({{}, test.size});
        CHECK(bar.GetProgressPos() == test.filled);
    }
}

TEST_CASE("Painting brings the value into its range")
{
    const Toolkit toolkit;
    Slider bar;
    CircleProgress ring;
    auto picture = UiResources::CreateRenderContext();
    picture->Resize(100, 100);
    for (Progress* progress : {static_cast<Progress*>(&bar), static_cast<Progress*>(&ring)}) {
        progress->ApplyAttributeList(LR"(min="10" max="10" progresscolor="#FF00FF00" fgcolor="#FF00FF00")");
        progress->SetPos({0, 0, 100, 100});
        // SetValue keeps 150 as it is. Only painting first widens the empty range 10..10 to 10..11
        // and then pulls the value down to 11.
        progress->SetValue(150);
        CHECK(progress->GetValue() == 150);
        progress->AlphaPaint(*picture, {0, 0, 100, 100});
        CHECK(progress->GetMaxValue() == 11);
        CHECK(progress->GetValue() == 11);
    }
}

TEST_CASE("Nothing of a slider's track shows beyond its thumb")
{
    for (const wchar_t* language : {L"ar", L"en"}) {
        const Toolkit toolkit(language);
        for (const bool horizontal : {true, false})
            for (const int value : {0, 100}) {
                CAPTURE(horizontal);
                CAPTURE(value);
                Slider slider;
                slider.ApplyAttributeList(LR"(thumbsize="16,16" bkcolor="#FF808080" progresscolor="#FF00FF00")");
                slider.SetHorizontal(horizontal);
                slider.SetPos({0, 0, horizontal ? 100 : 16, horizontal ? 16 : 100});
                slider.SetValue(value);
                Canvas canvas(100, 100);
                slider.AlphaPaint(*canvas, {0, 0, 100, 100});
                const UiRect track = canvas.Drawn();
                const UiRect thumb = slider.GetThumbRect();
                const CPoint middle((thumb.left + thumb.right) / 2, (thumb.top + thumb.bottom) / 2);
                // Either end of the painted track may be the one under the thumb, so both are
                // accepted. With a 16 pixel thumb at one end of 100 pixels that middle is at 8 or
                // 92.
                CHECK((horizontal ? track.left == middle.x || track.right == middle.x
                                  : track.top == middle.y || track.bottom == middle.y));
            }
    }
}

TEST_CASE("A slider follows the mouse")
{
    ControlTree page(LR"(<Box><Slider name="slider" width="110" height="10"/></Box>)");
    auto* slider = page.Find<Slider>(L"slider");
    int changes = 0;
    slider->AttachEvent(EventType::ValueChange, [&](EventArgs*) { return ++changes > 0; });
    auto send = [&](EventType type, int x, WPARAM wheel = 0) { slider->SendEvent(type, wheel, 0, 0, {x, 5}); };

    // The 10 pixel thumb leaves 100 of the 110 pixels to travel and is centred on the mouse, so
    // the value is x - 5, held within 0 and 100: 55 gives 50, 2 gives 0 and 300 gives 100.
    const std::pair<int, double> clicks[] = {{55, 50}, {5, 0}, {2, 0}, {105, 100}, {300, 100}, {20, 15}};
    for (auto [x, value] : clicks) {
        send(EventType::ButtonDown, x + 30 > 100 ? 60 : 100); // not on the thumb
        send(EventType::ButtonUp, x);
        CHECK(slider->GetValue() == value);
    }
    CHECK(slider->GetThumbRect() == UiRect(15, 0, 25, 10));

    changes = 0;
    send(EventType::MouseMove, 80);
    CHECK(changes == 0);
    // The press lands on the thumb, which covers 15 to 25, and so starts a drag; the same move
    // before it changed nothing.
    send(EventType::ButtonDown, 20);
    send(EventType::MouseMove, 80);
    CHECK(slider->GetValue() == 75);
    send(EventType::ButtonUp, 90);
    CHECK(changes == 2);

    slider->SetValue(99);
    for (int i = 0; i < 3; ++i)
        send(EventType::ScrollWheel, 1, 120);
    // Each wheel step adds 1, and the upper end of 100 does not hold it back here: 99 + 3 = 102.
    CHECK(slider->GetValue() == 102);
    slider->SetAttribute(L"enablewheel", L"false");
    send(EventType::ScrollWheel, 1, 120);
    CHECK(slider->GetValue() == 102);

    // The slider is removed in the middle of its own event. From here on the pointer must not be
    // used, which is why the root's count is checked.
    slider->AttachEvent(EventType::ValueChange, [&](EventArgs*) { return page.root->Remove(slider); });
    send(EventType::ButtonUp, 50);
    CHECK(page.root->GetCount() == 0);
}
