/*
 * Opens real windows, paints them and compares their pixels, to show that partial repaints after
 * scrolling or invalidating end in the same picture as a complete drawing. Stage has to run before
 * a window is created, since it sets up the desktop and the toolkit. The windows are closed by
 * message and never deleted here. The last test uses the same windows to check how long a removed
 * control lives.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include <cairo.h>

#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/render/RenderContext.h"

using namespace ui;

namespace {

// The window's picture, one number a pixel.
std::vector<std::uint32_t> Picture(Window& window)
{
    // Returns a copy, which stays as it is when the window paints into its buffer again.
    IRenderContext& context = *window.GetRenderContext();
    const auto* pixels = reinterpret_cast<const std::uint32_t*>(context.GetBits());
    return {pixels, pixels + context.GetWidth() * context.GetHeight()};
}

// The rectangle is far larger than the test windows, so nothing of the previous picture is left
// out of the new drawing.
std::vector<std::uint32_t> DrawnAnew(Window& window)
{
    window.Invalidate({0, 0, 10000, 10000});
    window.Paint();
    return Picture(window);
}

// Forty rows of 37 pixels make 1480, much more than a window of 400 shows. Each row has its own
// number and colour, so rows shifted by a wrong distance would not match. The value 1000 + i * 97
// ends at 4783 and so keeps the four digits that the colour needs.
std::string Rows()
{
    std::string rows;
    for (int i = 0; i < 40; ++i)
        rows += "<HBox height=\"37\"><Label width=\"stretch\" height=\"stretch\" text=\"Row " + std::to_string(i) +
                "\" normaltextcolor=\"#FFFFFFFF\"/><Control width=\"50\" bkcolor=\"#FF3D" +
                std::to_string(1000 + i * 97) + "\"/></HBox>";
    return rows;
}

} // namespace

TEST_CASE("Scrolled pixels are the ones that a new drawing gives")
{
    Stage();
    const std::string floating = R"(<Control float="true" width="60" height="40" halign="right" bkcolor="#FFFF6B6B"/>)";
    const struct {
        const char* what;
        std::string layout;
    } cases[] = {
        {"a page on one colour",
         R"(<VScrollBox name="page" bkcolor="#FF141516" vscrollbar="true">)" + Rows() + floating + "</VScrollBox>"},
        {"something lies over the page",
         R"(<Box bkcolor="#FF141516"><VScrollBox name="page" vscrollbar="true">)" + Rows() + R"(</VScrollBox>
            <Control width="100" height="50" valign="center" halign="center" bkcolor="#80FF0000"/></Box>)"},
        {"a page on a gradient",
         R"(<Box bkcolor="#FF141516" bkcolor2="#FF3DDBC4"><VScrollBox name="page" vscrollbar="true">)" + Rows() +
             "</VScrollBox></Box>"},
        {"a page over a picture of its own",
         R"(<Box bkcolor="#FF141516"><Control width="80" height="80" bkcolor="#FF0000FF"/>
            <VScrollBox name="page" vscrollbar="true">)" +
             Rows() + "</VScrollBox></Box>"},
        {"a page with round corners", R"(<Box bkcolor="#FF141516"><VScrollBox name="page" margin="20,20,20,20"
            borderround="40,40" bkcolor="#FF26292C" vscrollbar="true">)" +
                                          Rows() + "</VScrollBox></Box>"},
    };
    for (const auto& [what, layout] : cases) {
        INFO(what);
        auto* window = new LayoutWindow("<Window>" + layout + "</Window>");
        REQUIRE(window->Open({50, 50, 350, 450}));
        // Without a picture before the first step, that step would only compare two first
        // drawings.
        window->Paint();
        auto* page = dynamic_cast<ScrollableBox*>(window->FindControl(L"page"));
        REQUIRE(page);
        // The steps go both ways, by a single pixel, by more than the height of the view (700) and
        // far past the end of the content (10000).
        for (const int step : {30, 1, 250, -90, 700, -31, 10000}) {
            page->SetScrollPosY(page->GetScrollPos().cy + step);
            // The two moves add up to 233, and the one Paint after them has to show the sum rather
            // than the last move.
            if (step == 250) // two steps before one picture
                page->SetScrollPosY(page->GetScrollPos().cy - 17);
            window->Paint();
            // Must be taken before DrawnAnew, which paints over the same buffer.
            const std::vector<std::uint32_t> scrolled = Picture(*window);
            CAPTURE(step);
            CHECK(scrolled == DrawnAnew(*window));
        }
        window->SendMessage(WM_CLOSE);
    }
}

TEST_CASE("The marks above a letter are drawn where the layout leaves room, whatever is drawn anew")
{
    Stage();
    // The label is only 14 high for a font of size 14, so the marks on the first letter reach into
    // the control above it.
    UiResources::AddFont(L"font", L"system", 14, false, false, false, false, true);
    auto* window = new LayoutWindow(R"(<Window><VBox bkcolor="#FF141516">
        <Control name="above" height="20" bkcolor="#FF202020"/>
        <Label name="text" height="14" text="أُوقفت" normaltextcolor="#FFFFFFFF"/><Control/></VBox></Window>)");
    REQUIRE(window->Open({50, 50, 250, 150}));
    const std::vector<std::uint32_t> with_mark = DrawnAnew(*window);
    const auto row = with_mark.begin() + 17 * window->GetRenderContext()->GetWidth(); // in the control above
    // The control above is a plain colour, so a pixel that differs from the first one in this line
    // belongs to the mark.
    CHECK(std::any_of(row, row + 100, [&](std::uint32_t pixel) { return pixel != *row; }));

    // Only the upper control is marked for drawing, yet the part of the label's text that lies
    // over it must come back.
    window->FindControl(L"above")->Invalidate();
    window->Paint();
    CHECK(Picture(*window) == with_mark);
    // Hiding the label must also clear the mark from the neighbour's area, not just the label's
    // own rectangle.
    window->FindControl(L"text")->SetVisible(false);
    window->Paint();
    CHECK(Picture(*window) == DrawnAnew(*window));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("A removed control lives on while one of its handlers runs a loop")
{
    Stage();
    auto* window = new LayoutWindow(R"(<Window><VBox><Box name="box"><Control name="inner"/></Box></VBox></Window>)");
    REQUIRE(window->Open({50, 50, 350, 450}));
    auto* box = dynamic_cast<Box*>(window->FindControl(L"box"));
    Control* inner = window->FindControl(L"inner");
    // The flag expires when the control is destroyed, so it can be asked after the pointer has
    // become useless.
    const nbase::WeakFlag alive = inner->GetWeakFlag();
    bool alive_in_loop = false;
    // Has to be set before RemoveAll, which would otherwise be free to destroy the control in the
    // middle of its own handler.
    box->SetDelayedDestroy(true);
    inner->AttachEvent(EventType::Click, [&](EventArgs*) {
        box->RemoveAll();
        desktop::RunFor(100); // as a dialog does
        alive_in_loop = !alive.expired();
        return true;
    });
    window->SendNotify(inner, EventType::Click);
    CHECK(alive_in_loop);
    // The control may outlive the handler only for a while: once control is back in the message
    // loop, it must really go.
    CHECK(desktop::WaitUntil([&] { return alive.expired(); }));
    window->SendMessage(WM_CLOSE);
}
