/*
 * Checks how ScrollableBox and ScrollBar turn content size, keys, wheel, touch and dragging into a
 * scroll position. View builds a box of 100 by 100 from attributes and content and notes its
 * ScrollChange events; the tests then send events straight to the box or its bar and read the
 * position back. The range is the content's height less the view's, and positions are held between
 * 0 and that range. Steps within a test build on the position the last one left.
 */
#include <doctest/doctest.h>

#include "tests/uikit/ControlTree.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/ScrollableBox.h"

using namespace ui;

namespace {

struct View : ControlTree {
    explicit View(const std::wstring& attributes, const std::wstring& content)
        : ControlTree(L"<Box><VScrollBox name=\"box\" " + attributes + L">" + content + L"</VScrollBox></Box>",
                      {100, 100}),
          box(Find<ScrollableBox>(L"box"))
    {
        box->AttachEvent(EventType::ScrollChange, [this](EventArgs* event) {
            ++changes;
            // A wParam of 1 marks a vertical scroll.
            vertical = event->wParam == 1;
            return true;
        });
    }
    ScrollableBox* box;
    int changes = 0;
    bool vertical = false;
};

// Two controls of 60 make 120, which is 20 more than the view is high. The floating button takes
// no part in that sum.
const std::wstring kTall = LR"(<Control name="a" height="60"/><Control name="b" height="60"/>
                               <Button name="float" float="true" width="20" height="20" valign="bottom"/>)";

} // namespace

TEST_CASE("A box scrolls over content that is larger than itself")
{
    View view(LR"(vscrollbar="true")", kTall);
    ScrollableBox* box = view.box;
    CHECK(box->GetScrollRange() == CSize(0, 20));
    // Both parts are clamped, -5 to 0 and 10000 to 20, and the whole move raises one event.
    // Setting 20 again below raises none, as nothing moves.
    box->SetScrollPos({-5, 10000});
    CHECK(box->GetScrollPos() == CSize(0, 20));
    CHECK(view.changes == 1);
    CHECK(view.vertical);
    box->SetScrollPosY(20);
    CHECK(view.changes == 1);

    // Points are sought where the picture is; what floats stands still.
    auto at = [&](CPoint point) {
        return box->FindControl([](Control* control) { return control; }, kFindVisible | kFindHitTest | kFindTopFirst,
                                point);
    };
    // Scrolled by 20, "a" shows from -20 to 40 and "b" from 40 to 100, so the border between them
    // lies at 40 and not at 60. The floating button lies above "b" at the bottom and does not move
    // along.
    CHECK(at({50, 39}) == view.window.FindControl(L"a"));
    CHECK(at({50, 41}) == view.window.FindControl(L"b"));
    CHECK(at({10, 90}) == view.window.FindControl(L"float"));
    CHECK(view.window.FindControl(L"b")->GetPosWithScrollOffset() == UiRect(0, 40, 100, 100));
    CHECK(view.window.FindControl(L"float")->GetPosWithScrollOffset() == UiRect(0, 80, 20, 100));

    // The bar goes when everything fits.
    box->SetPos({0, 0, 100, 120});
    CHECK(box->GetScrollRange() == CSize());
    CHECK(box->GetScrollPos() == CSize());
    CHECK_FALSE(box->GetVerticalScrollBar()->IsVisible());
}

TEST_CASE("A bar beside the content takes its room")
{
    for (bool left : {false, true}) {
        // The attribute's opening quote stands in the raw string, and its closing quote comes with
        // the true or false.
        View view(LR"(vscrollbar="true" scrollbarfloat="false" vscrollbarleft=")" +
                      std::wstring(left ? L"true\"" : L"false\""),
                  kTall);
        // The bar is 16 wide, so 84 of 100 are left for the content, which starts at 16 when the
        // bar is on the left.
        CHECK(view.window.FindControl(L"a")->GetPos() == UiRect(left ? 16 : 0, 0, left ? 100 : 84, 60));
        CHECK(view.box->GetVerticalScrollBar()->GetPos() == UiRect(left ? 0 : 84, 0, left ? 16 : 100, 100));
        // At a height of 200 all 120 fit, and the content gets the bar's room back.
        view.box->SetPos({0, 0, 100, 200});
        CHECK(view.window.FindControl(L"a")->GetWidth() == 100);
    }
}

TEST_CASE("Keys, wheel and finger scroll")
{
    View view(LR"(vscrollbar="true" vscrollunit="30")", LR"(<Control height="1000"/>)");
    ScrollableBox* box = view.box;
    struct Step {
        EventType type;
        WPARAM wheel;
        wchar_t key;
        int position;
    };
    // A wheel step of 120 moves by the scroll unit of 30, and so does the down key; a page is the
    // view's height of 100. End stops at 1000 - 100 = 900. The last step turns the wheel up at the
    // top and must stay at 0.
    const Step steps[] = {
        {EventType::ScrollWheel, static_cast<WPARAM>(-120), 0, 30},
        {EventType::ScrollWheel, 120, 0, 0},
        {EventType::KeyDown, 0, VK_NEXT, 100},
        {EventType::KeyDown, 0, VK_DOWN, 130},
        {EventType::KeyDown, 0, VK_END, 900},
        {EventType::KeyDown, 0, VK_PRIOR, 800},
        {EventType::KeyDown, 0, VK_HOME, 0},
        {EventType::ScrollWheel, 120, 0, 0},
    };
    for (const Step& step : steps) {
        box->SendEvent(step.type, step.wheel, 0, step.key);
        CHECK(box->GetScrollPos().cy == step.position);
    }
    // Where something covers the view's edges, the next page begins with what it would hide.
    box->SetScrollBarPadding({0, 30, 0, 10});
    // The covered 30 and 10 shorten a page to 100 - 40 = 60, so two pages down and two up run 60,
    // 120, 60, 0.
    for (const auto& [key, position] : {std::pair{VK_NEXT, 60}, {VK_NEXT, 120}, {VK_PRIOR, 60}, {VK_PRIOR, 0}}) {
        box->SendEvent(EventType::KeyDown, 0, 0, static_cast<wchar_t>(key));
        CHECK(box->GetScrollPos().cy == position);
    }
    // The content follows the finger from 80 up to 30, which scrolls by 50. The move after the
    // release must have no effect.
    box->SendEvent(EventType::TouchDown, 0, 0, 0, {50, 80});
    box->SendEvent(EventType::TouchMove, 0, 0, 0, {50, 30});
    box->SendEvent(EventType::TouchUp, 0, 0, 0, {50, 30});
    box->SendEvent(EventType::TouchMove, 0, 0, 0, {50, 10});
    CHECK(box->GetScrollPos().cy == 50);

    // So do the keys in a list of cards, which has nothing to select.
    ControlTree cards(LR"(<Box><VListBox name="list" vscrollbar="true"><Control height="1000"/></VListBox></Box>)",
                      {100, 100});
    cards.Find(L"list")->SendEvent(EventType::KeyDown, 0, 0, VK_END);
    CHECK(cards.Find<ScrollableBox>(L"list")->GetScrollPos().cy == 900);

    box->SetDisableMouseKeyboardScroll(true);
    box->SendEvent(EventType::KeyDown, 0, 0, VK_END);
    CHECK(box->GetScrollPos().cy == 50);
}

TEST_CASE("The end of a list slides in when it is near, and is there at once when the way is longer than a page")
{
    for (const int from : {800, 799}) {
        View view(LR"(vscrollbar="true")", LR"(<Control height="1000"/>)");
        view.box->SetScrollPosY(from);
        view.box->SendEvent(EventType::KeyDown, 0, 0, VK_END);
        CHECK(view.box->GetScrollPos().cy == 900);
        // The position is 900 at once in both cases; only the picture lags behind, by a negative
        // render offset. From 800 the way is 100, just one page, and it slides; from 799 it is 101
        // and it jumps.
        CHECK((view.box->GetRenderOffset().y < 0) == (from == 800));
    }
}

TEST_CASE("A box that holds its end stays there while it grows")
{
    View view(LR"(vscrollbar="true" holdend="true")", LR"(<Control height="200"/>)");
    auto grow = [&] {
        auto* line = new Control();
        line->SetFixedHeight(40);
        view.box->Add(line);
        // Setting the same rectangle again has the new line laid out, so that the range has grown
        // before the position is read.
        view.box->SetPos(view.box->GetPos());
        return view.box->GetScrollPos().cy;
    };
    view.box->SetScrollPosY(100);
    // At 100 the view stood at its end, and the end moves on by 40. At 139 it is one short of the
    // end, so growing leaves it alone.
    CHECK(grow() == 140);
    view.box->SetScrollPosY(139);
    CHECK(grow() == 139);
}

TEST_CASE("The thumb shows the visible part")
{
    struct Case {
        int length;
        int range;
        int position;
        bool buttons;
        int start;
        int end;
    };
    // The thumb's share of the track is length / (length + range). With two buttons of 16 the
    // track is 168, and 168 * 200 / 300 = 112 gives 16 to 128; at the far end it starts at 16 + 56
    // = 72. For a range of 10000 the share would be 3, so the smallest thumb of 30 is used.
    // Without buttons 200 * 200 / 300 is cut to 133.
    const Case cases[] = {
        {200, 100, 0, true, 16, 128},   {200, 100, 100, true, 72, 184}, {200, 10000, 0, true, 16, 46},
        {200, 100, 50, false, 33, 166}, {20, 100, 0, true, 0, 0}, // no room
    };
    for (const Case& test : cases) {
        ScrollBar bar;
        bar.SetShowButton1(test.buttons);
        bar.SetShowButton2(test.buttons);
        bar.SetScrollRange(test.range);
        bar.SetScrollPos(test.position);
        bar.SetPos({0, 0, 16, test.length});
        CHECK(bar.GetThumbRect().top == test.start);
        CHECK(bar.GetThumbRect().bottom == test.end);
    }
}

TEST_CASE("A dragged thumb takes the content with it")
{
    View view(LR"(vscrollbar="true")", LR"(<Control height="1000"/>)");
    ScrollBar* bar = view.box->GetVerticalScrollBar();
    const CPoint thumb = bar->GetThumbRect().GetCenter();
    // What the track leaves beside the thumb corresponds to the full range of 900, so half of that
    // way scrolls to about 450. Leaving the bar sideways by 300 does not matter while the thumb is
    // held.
    const int way = 100 - 2 * 16 - bar->GetThumbRect().GetHeight();
    bar->SendEvent(EventType::ButtonDown, 0, 0, 0, thumb);
    bar->SendEvent(EventType::MouseMove, 0, 0, 0, {thumb.x + 300, thumb.y + way / 2});
    CHECK(view.box->GetScrollPos().cy == 900 * (way / 2) / way);
    bar->SendEvent(EventType::ButtonUp, 0, 0, 0, thumb);
    bar->SendEvent(EventType::MouseMove, 0, 0, 0, thumb);
    CHECK(view.box->GetScrollPos().cy == 900 * (way / 2) / way);

    // A handler destroys the box while its bar is pressed.
    view.box->AttachEvent(EventType::ScrollChange, [&](EventArgs*) { return view.box->GetParent()->Remove(view.box); });
    // The press scrolls, and the handler removes the box and its bar during that call. Neither
    // pointer may be used afterwards, so the box is sought by name.
    bar->SendEvent(EventType::ButtonDown, 0, 0, 0, bar->GetButton2Rect().GetCenter());
    CHECK(view.window.FindControl(L"box") == nullptr);
}
