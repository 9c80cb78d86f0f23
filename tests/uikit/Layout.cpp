/*
 * Builds small control trees from XML text and compares the rectangles and sizes that the layouts
 * give with numbers worked out by hand. Build turns the text into a tree, SetPos on its root
 * arranges the children, and PlacesOf reads their rectangles back in item order. Automatic sizes
 * are asked for through EstimateSize instead, without placing the tree first. The last test feeds
 * in values that cannot be honoured and checks what is left of them.
 */
#include <doctest/doctest.h>

#include "uikit/controls/Box.h"
#include "uikit/controls/XmlBuilder.h"

using namespace ui;

namespace {

// The Window element is only a wrapper: Create hands back the element inside it. A root that is
// not a Box makes the cast null and ends the test here. The caller owns the whole tree, so
// pointers to its children die with the returned box.
std::unique_ptr<Box> Build(const std::wstring& layout)
{
    auto* box = dynamic_cast<Box*>(XmlBuilder().Create(L"<Window>" + layout + L"</Window>"));
    REQUIRE(box);
    return std::unique_ptr<Box>(box);
}

// Hidden and floating children are listed too, so the positions in the result match the item
// indexes.
std::vector<UiRect> PlacesOf(const Box& box)
{
    std::vector<UiRect> places;
    for (const Control* item : box.GetItems())
        places.push_back(item->GetPos());
    return places;
}

} // namespace

namespace doctest {
// doctest uses this to print both sides of a failed comparison. It has to stand before the first
// CHECK that compares such vectors.
template <>
struct StringMaker<std::vector<UiRect>> {
    static String convert(const std::vector<UiRect>& places)
    {
        std::string text;
        for (const UiRect& place : places)
            text += "{" + std::to_string(place.left) + "," + std::to_string(place.top) + "," +
                    std::to_string(place.right) + "," + std::to_string(place.bottom) + "} ";
        // The doctest String copies the characters, so the local text may go away.
        return text.c_str();
    }
};
} // namespace doctest

TEST_CASE("Children are placed by their box's layout")
{
    struct Case {
        const char* what;
        std::wstring layout;
        CSize size;
        // Left, top, right and bottom for each child. The hidden child expects the empty
        // rectangle.
        std::vector<UiRect> places;
    };
    // In the first column 101 - 30 leaves 71, shared as 36 and 35. In the second, the lower child
    // starts at 5 + 10 + 4 + 2 = 21 and ends at 100 - 10 - 3 = 87. Four children of 60 leave 20
    // for three gaps, so each gap shrinks from 10 to 6 and 2 pixels stay blank. With a minimum of
    // 100, the other 100 are halved: 150 and 50. Three cells in 650 get 217, 217 and 216; with two
    // gaps of 10 in 101 they get 27 each.
    const Case cases[] = {
        {"a column shares what is left, the first child takes the odd pixel",
         LR"(<VBox><Control/><Control height="30"/><Control/></VBox>)",
         {50, 101},
         {{0, 0, 50, 36}, {0, 36, 50, 66}, {0, 66, 50, 101}}},
        {"a column with gaps, padding, margins and alignment",
         LR"(<VBox padding="10,5,10,5" childmargin="4"><Control width="20" height="10" halign="center"/>
             <Control width="20" height="10" halign="right" margin="0,2,3,0"/></VBox>)",
         {100, 100},
         {{40, 5, 60, 15}, {67, 21, 87, 31}}},
        {"a row gives way in its gaps",
         LR"(<HBox childautomargin="10"><Control width="60"/><Control width="60"/><Control width="60"/>
             <Control width="60"/></HBox>)",
         {260, 20},
         {{0, 0, 60, 20}, {66, 0, 126, 20}, {132, 0, 192, 20}, {198, 0, 258, 20}}},
        {"a stretched child stops at its maximum and leaves the rest to the others",
         LR"(<HBox><Control maxwidth="50"/><Control/><Control/></HBox>)",
         {300, 20},
         {{0, 0, 50, 20}, {50, 0, 175, 20}, {175, 0, 300, 20}}},
        {"a minimum comes before the shares",
         LR"(<HBox><Control minwidth="100"/><Control/></HBox>)",
         {200, 20},
         {{0, 0, 150, 20}, {150, 0, 200, 20}}},
        {"a maximum of \"stretch\" is none",
         LR"(<HBox><Control maxwidth="stretch"/></HBox>)",
         {80, 20},
         {{0, 0, 80, 20}}},
        {"hidden children take no room, floating ones no place in the row",
         LR"(<HBox childmargin="10"><Control width="20"/><Control width="20" visible="false"/>
             <Control width="10" height="10" float="true" halign="right" valign="bottom" margin="0,0,5,5"/>
             <Control width="20"/></HBox>)",
         {100, 50},
         {{0, 0, 20, 50}, {}, {85, 35, 95, 45}, {30, 0, 50, 50}}},
        {"cells share the odd pixels from the start of the row",
         LR"(<TileBox itemsize="200,0"><Control height="10"/><Control height="30"/><Control height="10"/>
             <Control height="5"/></TileBox>)",
         {650, 100},
         {{0, 0, 217, 10}, {217, 0, 434, 30}, {434, 0, 650, 10}, {0, 30, 217, 35}}},
        {"cells with gaps end at the edge",
         LR"(<TileBox columns="3" childhmargin="10" childvmargin="6"><Control height="10"/><Control height="10"/>
             <Control height="10"/><Control height="10"/></TileBox>)",
         {101, 100},
         {{0, 0, 27, 10}, {37, 0, 64, 10}, {74, 0, 101, 10}, {0, 16, 27, 26}}},
        {"packed cells leave the blank at the end",
         LR"(<TileBox columns="2" rightblankwhennotfill="true"><Control width="20" height="10"/>
             <Control width="30" height="10"/></TileBox>)",
         {200, 50},
         {{0, 0, 20, 10}, {20, 0, 50, 10}}},
        {"a plain box lays its children over each other",
         LR"(<Box padding="2,2,2,2"><Control/><Control width="10" height="10" halign="center" valign="center"/></Box>)",
         {54, 34},
         {{2, 2, 52, 32}, {22, 12, 32, 22}}},
    };
    for (const Case& test : cases) {
        CAPTURE(test.what);
        const auto box = Build(test.layout);
        // The box starts at the origin, so the expected numbers are also offsets inside the box.
        box->SetPos({{}, test.size});
        CHECK(PlacesOf(*box) == test.places);
    }
}

TEST_CASE("A box of automatic size is as large as its children need")
{
    struct Case {
        std::wstring layout;
        CSize size;
    };
    // The first column needs 30 + 2 of margins + 4 of padding = 36 across, and 10 + 5 + 12 + 6 =
    // 33 down. The row with automatic gaps would like 40 + 20 + 50 = 110, but only 100 are
    // offered, so the gap gives way. The tiles form two columns with rows of 20 and 10 and a gap
    // of 4, hence 34.
    const Case cases[] = {
        {LR"(<VBox width="auto" height="auto" padding="1,2,3,4" childmargin="5"><Control width="20" height="10"/>
             <Control width="30" height="10" margin="1,1,1,1"/></VBox>)",
         {36, 33}},
        {LR"(<HBox width="auto" height="auto" childmargin="5"><Control width="20" height="10"/>
             <Control width="30" height="12"/></HBox>)",
         {55, 12}},
        {LR"(<HBox width="auto" height="12" childautomargin="20"><Control width="40"/><Control width="50"/></HBox>)",
         {100, 12}},
        {LR"(<TileBox width="100" height="auto" itemsize="50,0" childvmargin="4"><Control height="10"/>
             <Control height="20"/><Control height="10"/></TileBox>)",
         {100, 34}},
        {LR"(<Control width="auto" height="7"/>)", {0, 7}},
    };
    for (const Case& test : cases) {
        // The outer box is there because Build accepts nothing but a Box as root, while the last
        // case is a bare Control.
        const auto outer = Build(L"<Box>" + test.layout + L"</Box>");
        const CSize size = outer->GetItemAt(0)->EstimateSize({100, 100});
        CHECK(size.cx == test.size.cx);
        CHECK(size.cy == test.size.cy);
    }
}

TEST_CASE("Layouts with broken values")
{
    const auto box = Build(LR"(<TileBox columns="0" itemsize="x" padding="5" childmargin="-3"><Control width="-7"
        height="99999999999999"/><Control minwidth="-4" width="abc" height="3"/></TileBox>)");
    box->SetPos({10, 10, 5, 5}); // right of itself
    // The right and bottom edges are raised to the left and top ones, which gives an empty
    // rectangle instead of a negative size.
    CHECK(box->GetPos() == UiRect(10, 10, 10, 10));
    CHECK(box->GetItemAt(0)->GetFixedWidth() == kStretch); // unknown negative widths do not count
    // Text without a number reads as 0, a fixed width, unlike the -7 above, which leaves the child
    // stretching.
    CHECK(box->GetItemAt(1)->GetFixedWidth() == 0);
}
