/*
 * Checks that a list and a tile box backed by a data provider make do with few elements, which are
 * filled anew as the view moves. Numbers writes an index into a label and counts the fills; TopOf
 * reads from the labels which entry stands first. Each test declares its provider before the page,
 * so it outlives the control that was given its address.
 */
#include <doctest/doctest.h>

#include "tests/uikit/ControlTree.h"
#include "uikit/controls/VirtualListBox.h"
#include "uikit/controls/VirtualTileBox.h"

using namespace ui;

namespace {

// Numbers, written into labels.
class Numbers : public VirtualDataProvider {
public:
    Control* CreateElement() override { return new Label(); }
    void FillElement(Control* control, unsigned index) override
    {
        ++fills;
        dynamic_cast<Label*>(control)->SetText(std::to_wstring(index));
    }
    int GetElementCount() override { return count; }
    void Change(int first, int last) { EmitDataChanged(first, last); }
    void Resize(int new_count)
    {
        // The count changes before the news goes out, so whoever asks during the notification gets
        // the new one.
        count = new_count;
        EmitCountChanged();
    }

    int count = 10000;
    int fills = 0;
};

// What stands at the top of the view, and how far below its edge.
std::pair<std::wstring, int> TopOf(const ListBox& box)
{
    // At least one item must be in view. The tests put the box at top 0, so the item's top is also
    // its distance from the edge.
    const Control* top = nullptr;
    for (const Control* item : box.GetItems())
        if (item->IsVisible() && item->GetPosWithScrollOffset().bottom > box.GetPos().top &&
            (!top || item->GetPos().top < top->GetPos().top ||
             (item->GetPos().top == top->GetPos().top && item->GetPos().left < top->GetPos().left)))
            top = item;
    return {dynamic_cast<const Label*>(top)->GetText(), top->GetPosWithScrollOffset().top};
}

} // namespace

TEST_CASE("A few elements show thousands of data")
{
    Numbers numbers;
    ControlTree page(LR"(<Box><VirtualListBox name="list" vscrollbar="true"/></Box>)");
    auto* list = page.Find<VirtualListBox>(L"list");
    list->SetDataProvider(&numbers);
    list->SetElementHeight(40);
    CHECK(list->InitElement(12) == 12);
    list->SetPos({0, 0, 200, 400});
    CHECK(list->GetScrollRange().cy == 400000 - 400);
    CHECK(TopOf(*list) == std::pair(std::wstring(L"0"), 0));

    list->SetScrollPosY(4000);
    CHECK(TopOf(*list) == std::pair(std::wstring(L"100"), 0));
    numbers.fills = 0;
    list->SetScrollPosY(4050);
    // 4050 / 40 is 101 with 10 over, so entry 101 begins 10 above the edge.
    CHECK(TopOf(*list) == std::pair(std::wstring(L"101"), -10));
    CHECK(numbers.fills == 1); // what went out above came in below
    list->SendEvent(EventType::KeyDown, 0, 0, VK_END);
    // Ten rows of 40 fill the view, so the last page starts at 10000 - 10.
    CHECK(TopOf(*list) == std::pair(std::wstring(L"9990"), 0));

    numbers.Resize(3);
    list->SetPos(list->GetPos());
    CHECK(list->GetCount() == 3);
    CHECK(list->GetScrollRange().cy == 0);
    CHECK(TopOf(*list) == std::pair(std::wstring(L"0"), 0));
    list->SetDataProvider(nullptr);
    list->Refresh();
    CHECK(list->GetCount() == 0);
}

TEST_CASE("Tiles change by whole rows")
{
    Numbers numbers;
    ControlTree page(
        LR"(<Box><VirtualTileBox name="tiles" vscrollbar="true" itemsize="100,80" childmargin="10"/></Box>)",
        {430, 300});
    auto* tiles = page.Find<VirtualTileBox>(L"tiles");
    tiles->SetDataProvider(&numbers);
    tiles->SetPos({0, 0, 430, 300});
    // Four tiles of 100 and three gaps of 10 make 430. Rows are 90 apart, so a height of 300
    // touches four of them.
    CHECK(tiles->GetCount() == 16);
    tiles->SetScrollPosY(89);
    CHECK(TopOf(*tiles) == std::pair(std::wstring(L"0"), 0));
    tiles->SetScrollPosY(90);
    CHECK(TopOf(*tiles) == std::pair(std::wstring(L"4"), 0));
    numbers.fills = 0;
    numbers.Change(2, 6); // 4, 5 and 6 are shown
    CHECK(numbers.fills == 3);
}
