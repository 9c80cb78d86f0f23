// What a viewer feels of the toolkit: a page of picture cards at 1600 x 900.

#include <cairo.h>
#include <glib.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ScrollableBox.h"

using namespace ui;

namespace {

// Size of the virtual screen and of the windows opened on it, so a window covers the screen.
constexpr int kWidth = 1600;
constexpr int kHeight = 900;
constexpr int kRows = 20;
constexpr int kCards = 8;

// The clock counts microseconds, so 1500 of them come back as 1.5.
double Milliseconds(const std::function<void()>& action)
{
    const gint64 start = g_get_monotonic_time();
    action();
    return static_cast<double>(g_get_monotonic_time() - start) / 1000;
}

// Sorts its own copy, so the caller's list keeps its order. The list must not be empty, as size()
// - 1 would wrap around.
double Percentile(std::vector<double> values, double part)
{
    std::sort(values.begin(), values.end());
    // The index is cut down to a whole number: for 200 values and 0.95 it is 189, for 10 values
    // and 0.5 it is 4, the lower of the middle two. A part of 1 gives the largest value.
    return values[static_cast<std::size_t>(static_cast<double>(values.size() - 1) * part)];
}

void Print(const char* name, double milliseconds)
{
    std::printf("%s %.2f ms\n", name, milliseconds);
}

// Posters as the service has them, each with a picture of its own.
void WritePosters(const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    for (int i = 0; i < kRows * kCards; ++i) {
        cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 187, 263);
        cairo_t* cairo = cairo_create(surface);
        cairo_pattern_t* sky = cairo_pattern_create_linear(0, 0, 187, 263);
        // The remainders by 7, 11, 5 and 3 repeat together only after 1155 posters, so no two of
        // the 160 have the same colours and a picture cannot stand in for another one.
        cairo_pattern_add_color_stop_rgb(sky, 0, (i % 7) / 7.0, (i % 11) / 11.0, 0.6);
        cairo_pattern_add_color_stop_rgb(sky, 1, 0.1, (i % 5) / 5.0, (i % 3) / 3.0);
        cairo_set_source(cairo, sky);
        cairo_paint(cairo);
        cairo_surface_write_to_png(surface, (folder / (std::to_string(i) + ".png")).c_str());
        // The context keeps references of its own to the pattern and the surface, so each of the
        // three has to be released for the memory to go.
        cairo_pattern_destroy(sky);
        cairo_destroy(cairo);
        cairo_surface_destroy(surface);
    }
}

std::string Card(const std::string& picture, int number)
{
    // The name by which the window finds the card again; the hover part asks for card2.
    const std::string name = "card" + std::to_string(number);
    return "<ButtonBox name=\"" + name + R"(" width="187" height="340" margin="0,0,12,0"><VBox mousechild="false">
      <Box height="263" borderround="12,12" bkimage=")" +
           picture + R"(">
        <Box height="64" valign="bottom" bkcolor="#00141516" bkcolor2="#DD0A0A0B" bkcolor2angle="180"/>
        <Label valign="bottom" height="24" margin="8,0,8,6" text="24 episodes" normaltextcolor="#D9FFFFFF"/>
      </Box>
      <Label height="28" text="A film with a long name )" +
           std::to_string(number) +
           R"(" normaltextcolor="#D9FFFFFF" hottextcolor="#FF3DDBC4" endellipsis="true"/>
      <Label height="20" width="auto" text="No. 1 in series" textpadding="8,0,8,0" bkcolor="#14FF4370" normaltextcolor="#A6FFFFFF"/>
    </VBox></ButtonBox>)";
}

// Only names the files. They must have been written under the same numbers before a window loads
// this page.
std::string Page(const std::filesystem::path& posters)
{
    std::string page = R"(<Window><VScrollBox name="page" bkcolor="#FF141516" vscrollbar="true">)";
    for (int row = 0; row < kRows; ++row) {
        page += R"(<VBox height="404"><Label height="48" text="Popular this week" normaltextcolor="#D9FFFFFF"/><HBox>)";
        for (int card = 0; card < kCards; ++card) {
            // Row 3, card 2 is number 26 and shows 26.png.
            const int number = row * kCards + card;
            page += Card((posters / (std::to_string(number) + ".png")).string(), number);
        }
        page += "</HBox></VBox>";
    }
    return page + "</VScrollBox></Window>";
}

std::string TwoHundredControls()
{
    std::string form = R"(<Window><VBox bkcolor="#FF141516">)";
    // Five controls a row, the HBox counted, times 40 rows makes the 200.
    for (int i = 0; i < 40; ++i)
        form +=
            R"(<HBox height="22"><Label text="Name" normaltextcolor="#FFFFFFFF"/><Button text="Change" bkcolor="#14FFFFFF"/>
                   <CheckBox width="20"/><Label text="Value" normaltextcolor="#A6FFFFFF"/></HBox>)";
    return form + "</VBox></Window>";
}

// Returns after the first paint, so timing this call covers the way from the layout text to the
// first picture.
LayoutWindow* Open(const std::string& layout)
{
    auto* window = new LayoutWindow(layout);
    window->Open({0, 0, kWidth, kHeight});
    window->Paint();
    return window;
}

} // namespace

int main()
{
    char home[] = "/tmp/vemo-bench-XXXXXX";
    // mkdtemp fills in the name inside the array, which is why the array can serve below for the
    // posters and for the removal.
    setenv("HOME", mkdtemp(home), 1);
    const desktop::Desktop screen(desktop::Kind::Full, {kWidth, kHeight});
    {
        // The inner block ends the toolkit while the screen is still there, and before the folder
        // is deleted.
        const Toolkit toolkit;
        std::vector<double> openings;
        const std::string form = TwoHundredControls();
        for (int i = 0; i < 10; ++i) {
            LayoutWindow* window = nullptr;
            // The window is handed out of the timed call so that it can be closed off the clock.
            openings.push_back(Milliseconds([&] { window = Open(form); }));
            window->SendMessage(WM_CLOSE);
        }
        Print("open_200_controls_ms", Percentile(openings, 0.5));

        const std::filesystem::path posters = std::filesystem::path(home) / "posters";
        // Before Open, as the layout refers to these files, and outside the timing.
        WritePosters(posters);
        LayoutWindow* window = Open(Page(posters));
        auto* page = dynamic_cast<ScrollableBox*>(window->FindControl(L"page"));
        desktop::RunFor(2000); // the posters are decoded, the window has faded in

        std::vector<double> hovers;
        Control* card = window->FindControl(L"card2");
        for (int i = 0; i < 100; ++i)
            hovers.push_back(Milliseconds([&] {
                // Even rounds make the card hot and odd ones normal again, so each paint follows a
                // change of state. Setting the same state twice might leave nothing to draw.
                card->SetState(i % 2 ? kNormal : kHot);
                window->Paint();
            }));
        Print("hover_repaint_ms", Percentile(hovers, 0.5));

        // There and back, as a wheel moves it.
        std::vector<double> frames;
        // 100 steps of 60 go 6000 down and the same way back. The rows are 20 x 404 = 8080 high,
        // 7180 more than the window, so the end of the page is not reached and no frame is
        // measured standing still.
        for (const int step : {60, -60})
            for (int i = 0; i < 100; ++i) {
                frames.push_back(Milliseconds([&] {
                    page->SetScrollPosY(page->GetScrollPos().cy + step);
                    window->Paint();
                }));
                // Lets the loop run between two frames, outside the measured time.
                desktop::RunFor(2);
            }
        // Both directions are in one list of 200 frames, so a slow way back shows in these figures
        // too.
        Print("scroll_frame_p95_ms", Percentile(frames, 0.95));
        Print("scroll_frame_max_ms", Percentile(frames, 1));
        // The window has to close while the toolkit still exists.
        window->SendMessage(WM_CLOSE);
    }
    std::filesystem::remove_all(home);
}
