/*
 * Checks that layouts, margins, scrolling, sliders and progress bars are mirrored when the
 * interface runs right to left. Each test first creates a Toolkit for Arabic, which sets the
 * direction, and only then builds its controls. The expected rectangles are ordinary window
 * coordinates with x growing to the right, so mirroring shows up in the numbers.
 */
#include <doctest/doctest.h>

#include "tests/uikit/ControlTree.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/controls/Slider.h"

using namespace ui;

// The interface runs right to left in this whole file: the switch is never turned back.
TEST_CASE("Layouts fill from the right")
{
    const Toolkit toolkit(L"ar");
    struct Case {
        std::wstring layout;
        std::vector<UiRect> places;
    };
    // In the row the left padding of 4 and the left margin of 10 count from the right: the first
    // child ends at 100 - 4 - 10 = 86 and the second at 66. In the column left and right change
    // places, except for the child that opts out with mirrorimageavail. The third tile wraps to
    // the right end of the next line.
    const Case cases[] = {
        {LR"(<HBox padding="4,0,0,0"><Control width="20" margin="10,0,0,0"/><Control width="30"/></HBox>)",
         {{66, 0, 86, 20}, {36, 0, 66, 20}}},
        {LR"(<VBox><Control width="20" height="5" halign="left"/><Control width="20" height="5"/>
             <Control width="20" height="5" halign="right"/>
             <Control mirrorimageavail="false" width="20" height="5" halign="left"/></VBox>)",
         {{80, 0, 100, 5}, {80, 5, 100, 10}, {0, 10, 20, 15}, {0, 15, 20, 20}}},
        {LR"(<TileBox columns="2" rightblankwhennotfill="true"><Control width="20" height="5"/>
             <Control width="20" height="5"/><Control width="20" height="5"/></TileBox>)",
         {{80, 0, 100, 5}, {60, 0, 80, 5}, {80, 5, 100, 10}}},
    };
    for (const Case& test : cases) {
        ControlTree page(test.layout, {100, 20});
        for (std::size_t i = 0; i < test.places.size(); ++i) {
            CAPTURE(i);
            CHECK(page.root->GetItemAt(i)->GetPos() == test.places[i]);
        }
    }
    // GetMargin answers with the sides swapped, while GetMarginOriginal keeps them as they were
    // set.
    Control control;
    control.SetMargin({10, 0, 20, 0});
    CHECK(control.GetMargin() == UiRect(20, 0, 10, 0));
    CHECK(control.GetMarginOriginal() == UiRect(10, 0, 20, 0));
}

TEST_CASE("A row of content begins at the right and scrolls to the left")
{
    const Toolkit toolkit(L"ar");
    ControlTree page(LR"(<Box><HScrollBox name="row" hscrollbar="true"><Control name="first" width="80"/>
                         <Control name="second" width="80"/></HScrollBox></Box>)",
                     {100, 50});
    auto* row = page.Find<ScrollableBox>(L"row");
    // Gives the name of the topmost visible child under a point of the row, or an empty name where
    // there is none.
    auto at = [&](int x) {
        const Control* found = row->FindControl([](Control* control) { return control; },
                                                kFindVisible | kFindHitTest | kFindTopFirst, {x, 10});
        return found ? found->GetName() : L"";
    };
    // Two children of 80 in a view of 100 leave 60 to scroll. At position 0 the first covers 20 to
    // 100, so 21 and 19 lie on either side of the border.
    CHECK(row->GetScrollRange() == CSize(60, 0));
    CHECK(at(21) == L"first");
    CHECK(at(19) == L"second");
    const ScrollBar* bar = row->GetHorizontalScrollBar();
    CHECK(bar->GetThumbRect().right == bar->GetButton1Rect().left);
    // Scrolling to the end moves the content right by 60, so the border between the children is
    // now at 80.
    row->SetScrollPosX(60);
    CHECK(at(79) == L"second");
    CHECK(at(81) == L"first");
    CHECK(page.Find(L"second")->GetPosWithScrollOffset() == UiRect(0, 0, 80, 50));
    CHECK(bar->GetThumbRect().left == bar->GetButton2Rect().right);
}

TEST_CASE("A slider runs from the right")
{
    const Toolkit toolkit(L"ar");
    ControlTree page(LR"(<Box><Slider name="slider" width="110" height="10"/></Box>)", {110, 10});
    auto* slider = page.Find<Slider>(L"slider");
    CHECK(slider->GetThumbRect() == UiRect(100, 0, 110, 10));
    // The thumb is 10 wide and has 100 pixels to travel, so a click at 55 gives 110 - 55 - 5 = 50.
    // At 3 the sum would be 102, which is held at 100.
    const std::pair<int, double> clicks[] = {{55, 50}, {20, 85}, {105, 0}, {3, 100}};
    for (auto [x, value] : clicks) {
        slider->SendEvent(EventType::ButtonUp, 0, 0, 0, {x, 5});
        CHECK(slider->GetValue() == doctest::Approx(value));
    }
    Progress bar;
    bar.SetPos({0, 0, 200, 10});
    bar.SetValue(25);
    CHECK(bar.GetProgressPos() == UiRect(150, 0, 200, 10));
    // Reversing a bar that is already mirrored brings its filled quarter, 50 of 200 pixels, back
    // to the left.
    bar.SetReverse(true);
    CHECK(bar.GetProgressPos() == UiRect(0, 0, 50, 10));
}
