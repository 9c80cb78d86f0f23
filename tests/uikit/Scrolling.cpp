/*
 * Compares two ways of painting the same state. After each step the window paints what the
 * scrolling left to do, and its pixels are copied; then the whole window is invalidated, painted
 * again and must match byte for byte. The layout puts sideways rows into a page that scrolls down,
 * with fixed and half transparent things on top, which must not be carried along with the content.
 */
#include <doctest/doctest.h>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/render/RenderContext.h"

using namespace ui;

namespace {

std::vector<unsigned char> PixelsOf(Window& window)
{
    // A copy is needed, because the next paint goes into the window's own picture. Each pixel has
    // four bytes, and the cast comes first so that the product is computed as size_t.
    IRenderContext& picture = *window.GetRenderContext();
    return {picture.GetBits(), picture.GetBits() + std::size_t(picture.GetWidth()) * picture.GetHeight() * 4};
}

// Cards in rows that scroll sideways, in a page that scrolls down, with things that stand still over both.
std::string PageLayout(const std::string& panel, const std::string& page)
{
    std::string rows;
    for (int row = 0; row < 12; ++row) {
        rows +=
            R"(<HScrollBox name="row)" + std::to_string(row) + R"(" height="70" hscrollbar="true" childmargin="8">)";
        for (int card = 0; card < 12; ++card) {
            // The number stays between 10 and 98, so it has two digits and fits into the colour
            // twice. Row 2, card 3 gives 10 + 113 % 89 = 34, hence #FF344034.
            const std::string color = std::to_string(10 + (row * 31 + card * 17) % 89);
            rows += R"(<Button width="60" height="50" text=")" + color + R"(" bkcolor="#FF)" + color + "40" + color +
                    R"(" hotcolor="#FFFFFFFF"/>)";
        }
        rows += R"(<Button float="true" width="20" height="20" valign="center" halign="right" bkcolor="#FF3DDBC4"/>)"
                R"(</HScrollBox>)";
    }
    return R"(<Window><Box bkcolor="#FF000080"><Box bkcolor="#FF141516" )" + panel +
           R"(><VScrollBox name="page" vscrollbar="true" childmargin="10" )" + page + ">" + rows +
           R"(</VScrollBox><Label name="over" text="over" width="50" height="30" halign="center"
        valign="center" bkcolor="#80FF0000"/></Box></Box></Window>)";
}

} // namespace

TEST_CASE("What was scrolled looks as if it had been drawn anew")
{
    Stage();
    std::string layout;
    // The test case runs once for each subcase, so exactly one of them fills the layout.
    SUBCASE("plain")
    {
        layout = PageLayout("", R"(padding="5,5,5,5")");
    }
    SUBCASE("with a border")
    {
        layout = PageLayout("", R"(bordersize="2" bordercolor="#FFFF0000")");
    }
    SUBCASE("up to the edge of a round panel")
    {
        layout = PageLayout(R"(borderround="40,40")", "");
    }
    auto* window = new LayoutWindow(layout);
    REQUIRE(window->Open({100, 100, 500, 400}));
    // The first step needs a finished picture to scroll from.
    window->Paint();
    auto* page = dynamic_cast<ScrollableBox*>(window->FindControl(L"page"));
    auto* row = dynamic_cast<ScrollableBox*>(window->FindControl(L"row2"));
    page->GetVerticalScrollBar()->SetBkColor(L"#FF00FF00");
    page->GetVerticalScrollBar()->SetVisible(true);

    const std::vector<std::function<void()>> steps = {
        [&] { page->SetScrollPosY(30); },
        [&] { row->SetScrollPosX(100); },
        [&] {
            // Three scrolls fall between two paints: the page goes 30, 75, 50 and the row 100 to
            // 33 on its way.
            page->SetScrollPosY(75);
            row->SetScrollPosX(33);
            page->SetScrollPosY(50);
        },
        [&] {
            // A card changes its colour before the scroll that follows, and both have to show
            // after a single paint.
            row->GetItemAt(2)->SetBkColor(L"#FFABCDEF");
            page->SetScrollPosY(90);
        },
        [&] { page->EndDown(true, false); },
        [&] { page->HomeUp(); },
    };
    for (std::size_t i = 0; i < steps.size(); ++i) {
        CAPTURE(i);
        steps[i]();
        window->Paint();
        const std::vector<unsigned char> scrolled = PixelsOf(*window);
        // The window is 400 by 300, so this covers all of it.
        window->Invalidate({0, 0, 400, 300});
        window->Paint();
        CHECK((scrolled == PixelsOf(*window)));
    }
    platform::DestroyWindow(window->GetHWND());
}
