/*
 * Touches windows with a simulated finger and pen and checks which clicks, double clicks, scrolls
 * and caret moves come of it. Each test takes the touch screen first and the desktop after it,
 * opens a window from inline XML, and waits for a blue background pixel before it touches
 * anything. Effects come later than the touch, so a wanted change is waited for, and an unwanted
 * click is given time to arrive before the result is compared.
 */
#include <doctest/doctest.h>

#include "tests/desktop/TouchScreen.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/controls/Slider.h"

using namespace ui;
using desktop::TouchScreen;
using desktop::WaitUntil;

namespace {

TouchScreen& Glass() // before the desktop
{
    // Built on the first call and kept, so both tests use one screen.
    static TouchScreen glass;
    return glass;
}

} // namespace

TEST_CASE("A tap clicks, a stroke scrolls and clicks nothing, and a slider follows the finger")
{
    TouchScreen& glass = Glass();
    desktop::Desktop& screen = Stage();
    Toolkit::Write("global.xml", "<Global></Global>");
    auto* window = new LayoutWindow(R"(<Window><VBox bkcolor="#FF0000FF">
        <Slider name="slider" width="400" height="40" thumbsize="20,40"/>
        <VScrollBox name="page" vscrollbar="true">
          <Button name="card" width="400" height="100"/>
          <Button name="by_mouse" width="400" height="100" receivepointer="false"/>
          <Control height="1000"/>
        </VScrollBox></VBox></Window>)");
    REQUIRE(window->Open({100, 100, 500, 500}));
    REQUIRE(WaitUntil([&] { return screen.ColorAt(300, 450) == 0x0000FF; }));
    auto* page = dynamic_cast<ScrollableBox*>(window->FindControl(L"page"));
    auto* slider = dynamic_cast<Slider*>(window->FindControl(L"slider"));
    REQUIRE(page);

    int clicks = 0;
    for (const wchar_t* name : {L"card", L"by_mouse"})
        dynamic_cast<Button*>(window->FindControl(name))->AttachClick([&](EventArgs*) { return ++clicks > 0; });
    for (const auto tip : {TouchScreen::Finger, TouchScreen::Pen}) {
        // The page begins below the slider at y 140, so 220 is on card (140 to 240) and 320 on
        // by_mouse (240 to 340). Both must behave alike.
        for (const int y : {220, 320}) {
            CAPTURE(tip);
            CAPTURE(y);
            clicks = 0;
            glass.Stroke(tip, {200, y}, {200, y - 60});
            CHECK(WaitUntil([&] { return page->GetScrollPos().cy == 60; }));
            glass.Stroke(tip, {200, y - 60}, {200, y});
            CHECK(WaitUntil([&] { return page->GetScrollPos().cy == 0; }));
            glass.Tap(tip, {300, y});
            CHECK(WaitUntil([&] { return clicks > 0; }));
            desktop::RunFor(100);
            CHECK(clicks == 1);
            glass.Tap(tip, {303, y + 6}); // a double tap is one tap
            desktop::RunFor(700);
            CHECK(clicks == 1);
        }
    }
    // x 300 is 200 of the slider's 400 units in, hence a value near 50.
    glass.Stroke(TouchScreen::Finger, {110, 120}, {300, 135});
    CHECK(WaitUntil([&] { return std::abs(slider->GetValue() - 50) < 3; }));
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("A double tap is a double click, and its second tap is not for what the first one has laid bare")
{
    TouchScreen& glass = Glass();
    desktop::Desktop& screen = Stage();
    auto* window = new LayoutWindow(R"(<Window><HBox bkcolor="#FF0000FF">
        <Box width="200">
          <Button name="poster" width="stretch" height="stretch"/>
          <Button name="arrow" width="100" height="100"/>
        </Box>
        <Button name="film" width="100" height="stretch"/>
        <RichEdit name="text" width="100" height="30" text="mmmm"/></HBox></Window>)");
    REQUIRE(window->Open({100, 100, 500, 500}));
    REQUIRE(WaitUntil([&] { return screen.ColorAt(450, 450) == 0x0000FF; }));
    std::string done;
    for (const wchar_t* name : {L"poster", L"arrow", L"film"})
        for (const EventType type : {EventType::Click, EventType::DoubleClick})
            window->FindControl(name)->AttachEvent(type, [&, name, type](EventArgs* event) {
                done += TextUtil::UnicodeToMBCS(name) + (type == EventType::Click ? " " : " twice ");
                if (event->sender->GetName() == L"arrow")
                    event->sender->SetVisible(false);
                return true;
            });
    for (const auto tip : {TouchScreen::Finger, TouchScreen::Pen}) {
        CAPTURE(tip);
        done.clear();
        window->FindControl(L"arrow")->SetVisible(true);
        window->Paint();
        // The first place is on arrow, which hides itself, so the second tap falls on poster and
        // must do nothing. The other is on film, which stays and gets both events.
        for (const POINT place : {POINT{150, 150}, POINT{350, 250}}) {
            glass.Tap(tip, place);
            desktop::RunFor(120);
            glass.Tap(tip, {place.x + 12, place.y - 15}); // not quite the same place
            desktop::RunFor(700);
        }
        CHECK(done == "arrow film film twice ");
        auto* text = dynamic_cast<RichEdit*>(window->FindControl(L"text"));
        // The text has four letters, so a tap near its right end puts the caret at 4. The pause
        // before the next tap keeps the two from being a double tap.
        glass.Tap(tip, {490, 115});
        CHECK(WaitUntil([&] { return text->GetSel().start == 4; }));
        desktop::RunFor(700);
        glass.Tap(tip, {402, 115});
        CHECK(WaitUntil([&] { return text->GetSel().start == 0; }));
    }
    platform::DestroyWindow(window->GetHWND());
}
