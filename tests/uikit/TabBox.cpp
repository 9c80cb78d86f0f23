/*
 * Checks which page of a TabBox can be seen and clicked while pages are selected, added, removed
 * and slid. Tabs writes a layout with three pages, ControlTree builds it, and CheckShown compares
 * alpha, visibility and mouse flag of the pages with the index that should be current. Slides run
 * on the TimerQueue, which the last case has to poll by hand.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <thread>

#include "tests/uikit/ControlTree.h"
#include "uikit/controls/TabBox.h"
#include "uikit/core/TimerQueue.h"

using namespace ui;

namespace {

std::wstring Tabs(const std::wstring& attributes)
{
    return L"<Box><TabBox name=\"tabs\" " + attributes +
           LR"(><VBox name="first"/><VBox name="second"/><VBox name="third"/></TabBox></Box>)";
}

// One page is seen and takes the mouse, the others do neither.
void CheckShown(const TabBox& tabs, int index)
{
    CHECK(tabs.GetCurSel() == index);
    for (int i = 0; i < tabs.GetCount(); ++i) {
        CHECK(tabs.GetItemAt(i)->GetAlpha() == (i == index ? 255 : 0));
        CHECK(tabs.GetItemAt(i)->IsVisible() == (i == index));
        CHECK(tabs.GetItemAt(i)->IsMouseEnabled() == (i == index));
    }
}

} // namespace

TEST_CASE("One page is shown")
{
    ControlTree page(Tabs(L""));
    auto* tabs = page.Find<TabBox>(L"tabs");
    std::string log;
    tabs->AttachEvent(EventType::Select, [&](EventArgs* event) {
        // Old index, then new one: going from page 0 to page 2 writes "0>2 ". Selecting page 2
        // again returns true but must add nothing.
        log += std::to_string(event->lParam) + ">" + std::to_string(event->wParam) + " ";
        return true;
    });
    tabs->GetItemAt(0)->SetMouseEnabled(true);
    CheckShown(*tabs, 0);
    CHECK(tabs->SelectItem(2));
    CHECK(tabs->SelectItem(2));
    CHECK_FALSE(tabs->SelectItem(5));
    CHECK_FALSE(tabs->SelectItem(-1));
    CHECK_FALSE(tabs->SelectItem(L"Second"));
    CheckShown(*tabs, 2);
    CHECK(tabs->SelectItem(L"second"));
    CHECK(log == "0>2 2>1 ");

    // The current page is "second" at index 1, so removing the page before it moves it to 0, and
    // adding one there moves it back to 1. Such shifts, and the loss of the current page, must
    // send no Select event.
    tabs->RemoveAt(0);
    CheckShown(*tabs, 0);
    tabs->AddAt(new Box(), 0);
    CHECK(tabs->GetCurSel() == 1);
    tabs->RemoveAt(0);
    tabs->RemoveAt(0);
    CheckShown(*tabs, 0);
    tabs->RemoveAll();
    CHECK(tabs->GetCurSel() == -1);
    CHECK(log == "0>2 2>1 ");
}

TEST_CASE("A layout may name the first page")
{
    ControlTree page(Tabs(LR"(selectedid="2")"));
    CheckShown(*page.Find<TabBox>(L"tabs"), 2);
}

TEST_CASE("Pages slide, and the one that leaves is hidden at the end of its way")
{
    ControlTree page(Tabs(LR"(fadeswitch="true")"));
    auto* tabs = page.Find<TabBox>(L"tabs");
    auto wait = [] {
        // At least 70 * 16 = 1120 ms go by, which has to outlast a slide.
        for (int i = 0; i < 70; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(16));
            TimerQueue::Instance()->Poll();
        }
    };
    tabs->SelectItem(2);
    CHECK(tabs->GetItemAt(2)->GetRenderOffset().x < 0);
    CHECK(tabs->GetItemAt(0)->GetAlpha() == 255);
    wait();
    CHECK(tabs->GetItemAt(2)->GetRenderOffset().x == 0);
    CHECK(tabs->GetItemAt(0)->GetAlpha() == 0);

    // A page goes while others slide: whatever is shown then stays.
    tabs->SelectItem(0);
    tabs->RemoveAt(1);
    tabs->SelectItem(1);
    tabs->SelectItem(0);
    wait();
    CHECK(tabs->GetCurSel() == 0);
    CHECK(tabs->GetItemAt(0)->GetAlpha() == 255);
    CHECK(tabs->GetItemAt(0)->GetRenderOffset().x == 0);
    CHECK(tabs->GetItemAt(1)->GetAlpha() == 0);
}
