/*
 * Builds the page layout and its poster files in a private HOME, shows the page in a LayoutWindow
 * and prints one line for each figure. main makes the folder and the virtual screen, then turns
 * its own thread into the UI loop, and Measure runs as a task of that loop and ends it. Waits with
 * desktop::RunFor stand between the timed pieces and outside the clock, so that the loop can work
 * off what a frame left behind. The page is measured before the windows of buttons are opened.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <numeric>
#include <vector>

#include <cairo.h>

#include "platform/nbase/Thread.h"
#include "tests/desktop/Desktop.h"
#include "tests/uikit/Canvas.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ScrollableBox.h"

// A page of picture cards as wide as a screen: how long each frame takes while it scrolls, a card that gets hot, and a
// window with 200 controls until its first picture.

namespace {

using Clock = std::chrono::steady_clock;

// Together 160 cards, each with a PNG of its own that is written before the window exists.
constexpr int kRows = 20;
constexpr int kCardsInRow = 8;

template <typename Work>
double Milliseconds(Work work)
{
    // The clock must be steady: a change of the system time during the work would otherwise end up
    // in the figure.
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

std::string WritePoster(int number)
{
    // The unsigned product wraps around, and the OR makes the colour opaque. Number 1 gives
    // 0x9E3779B1 and so the colour 0xFF3779B1, number 0 gives plain black, and neighbouring cards
    // get colours far apart.
    Canvas canvas(400, 560, 0xFF000000 | static_cast<ui::ARGB>(number * 2654435761u));
    canvas->DrawGradientColor({0, 0, 400, 560}, {0, 0, 400, 560}, 0xC0FFFFFF, 0xC0000000, 30);
    // HOME must be set by now, since a null pointer cannot become a path. main does that first.
    const auto file = std::filesystem::path(std::getenv("HOME")) / ("poster" + std::to_string(number) + ".png");
    cairo_surface_write_to_png(canvas->GetBitmap().get(), file.c_str());
    return file;
}

// Writes the posters as a side effect while it puts the text together, so the files that bkimage
// names are there when the layout is loaded.
std::string MakePage()
{
    constexpr const char* kTitles[] = {
        "Lantern Tide",  "午夜养蜂人", "Дорога к морю", "ดูต่อ ตอนที่ ๑๒", "The Ninth Gardener and the very long winter",
        "أوركيد من زجاج"};
    std::string page = R"(<Window><VScrollBox name="page" bkcolor="window" vscrollbar="true">)";
    for (int row = 0; row < kRows; ++row) {
        page += R"(<HBox height="320" padding="24,16,24,0" childmargin="16">)";
        for (int card = 0; card < kCardsInRow; ++card) {
            // Counts through the rows: row 2, card 3 is number 19, which takes poster19.png and,
            // as 19 % 6 is 1, the second title.
            const int number = row * kCardsInRow + card;
            page += R"(<VBox name="card)" + std::to_string(number) +
                    R"("><Control class="poster" height="240" hotscaleimage="true" hotimagemaxscale="108" bkimage=")" +
                    WritePoster(number) +
                    R"("/><Label height="24" margin="0,8,0,0" font="system_14" hottextcolor="app_default_hot_color" )"
                    R"(text=")" +
                    kTitles[number % std::size(kTitles)] +
                    R"("/><Label height="20" font="system_12" normaltextcolor="white45" text="24 episodes"/></VBox>)";
        }
        page += "</HBox>";
    }
    return page + "</VScrollBox></Window>";
}

// Window 1 has the buttons 200 to 399, so no two windows share a caption and none can profit from
// a text that an earlier one has drawn.
std::string MakeManyControls(int window_number)
{
    std::string window = R"(<Window><VBox bkcolor="window">)";
    for (int i = 0; i < 200; ++i)
        window += R"(<Button class="btn_second" text="Button )" + std::to_string(window_number * 200 + i) + R"("/>)";
    return window + "</VBox></Window>";
}

void Measure()
{
    // The theme lies beside the executable, wherever the bench is started from. copy_file throws
    // when the target exists, so HOME has to be a fresh folder.
    std::filesystem::copy_file(std::filesystem::read_symlink("/proc/self/exe").parent_path() /
                                   "resources/themes/default/global.xml",
                               std::filesystem::path(std::getenv("HOME")) / "global.xml");
    std::ifstream theme(std::filesystem::path(std::getenv("HOME")) / "global.xml");
    const Toolkit toolkit(L"en", {std::istreambuf_iterator<char>(theme), {}});

    auto* window = new LayoutWindow(MakePage());
    if (!window->Open({0, 0, 1600, 900}))
        return;
    auto* page = dynamic_cast<ui::ScrollableBox*>(window->FindControl(L"page"));
    desktop::RunFor(1500); // the window has faded in, the posters have arrived

    std::vector<double> frames;
    for (int pass = 0; pass < 2; ++pass) { // the second time every picture was seen before
        // Drops the first pass, so only frames of the second are in the figures.
        frames.clear();
        // Position 0 is included, so a page that cannot scroll still gives one frame and the
        // indexes below stay valid.
        for (int y = 0; y <= page->GetScrollRange().cy; y += 20) {
            frames.push_back(Milliseconds([&] {
                page->SetScrollPosY(y);
                window->Paint();
            }));
            desktop::RunFor(1);
        }
    }
    std::ranges::sort(frames);
    // These picks need the sorted order. Of 200 frames they are the ones at index 100, 190 and
    // 199.
    std::printf("scroll_frame_median_ms %.2f ms\n", frames[frames.size() / 2]);
    std::printf("scroll_frame_p95_ms %.2f ms\n", frames[frames.size() * 95 / 100]);
    std::printf("scroll_frame_max_ms %.2f ms\n", frames.back());

    // Back to the top, because the 16 cards that are repainted next are the first two rows and
    // should be in view.
    page->SetScrollPosY(0);
    window->Paint();
    std::vector<double> repaints;
    for (int i = 0; i < 100; ++i) {
        // Looked up before the clock starts, so the search by name is not part of the repaint.
        ui::Control* card = window->FindControl(L"card" + std::to_wstring(i % 16));
        repaints.push_back(Milliseconds([&] {
            card->Invalidate();
            window->Paint();
        }));
    }
    // The start value 0.0 makes the sum a double; with a plain 0 each addition would be cut to an
    // int. The figure is a mean over the 100 rounds, not a median.
    std::printf("hover_repaint_ms %.2f ms\n", std::accumulate(repaints.begin(), repaints.end(), 0.0) / 100);
    std::printf("full_repaint_ms %.2f ms\n", Milliseconds([&] {
                    window->Invalidate({0, 0, 1600, 900});
                    window->Paint();
                }));

    std::vector<double> opens;
    for (int i = 0; i < 5; ++i) {
        // The text is ready before the clock starts: what counts is loading, opening and painting.
        const std::string many = MakeManyControls(i);
        opens.push_back(Milliseconds([&] {
            auto* other = new LayoutWindow(many);
            other->Open({0, 0, 800, 900});
            other->Paint();
        }));
        desktop::RunFor(50);
    }
    std::ranges::sort(opens);
    // The third of five, so one slow opening does not decide the figure.
    std::printf("open_200_controls_ms %.2f ms\n", opens[opens.size() / 2]);
}

// The thread that pictures are delivered to.
class UiLoop : public nbase::FrameworkThread {
public:
    UiLoop() : FrameworkThread("ui", LoopKind::Ui) {}

private:
    void Init() override
    {
        // The id has to be registered before a task can be posted to it. Measure is posted rather
        // than called, so it runs from within the loop and QuitNow has a loop to end.
        nbase::ThreadManager::RegisterThread(0);
        nbase::PostTaskToThread(0, [this] {
            Measure();
            QuitNow();
        });
    }
    void Cleanup() override { nbase::ThreadManager::UnregisterThread(); }
};

} // namespace

int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    // Must come before the screen and the toolkit start, and before WritePoster asks for HOME.
    setenv("HOME", folder, 1);
    {
        // The inner block ends the screen before the folder is removed.
        desktop::Desktop screen(desktop::Kind::Full, {1600, 900});
        UiLoop().RunOnCurrentThread();
    }
    std::filesystem::remove_all(folder);
}
