/*
 * Works a combo box with the mouse on a test desktop: opens its list, chooses the second entry,
 * then removes the combo while the list is open. Opening, painting and closing take effect in the
 * event loop, so each click waits for a visible sign that the step before is done.
 */
#include <doctest/doctest.h>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/Combo.h"

using namespace ui;
using desktop::WaitUntil;

TEST_CASE("A choice in an open list closes it and is shown")
{
    desktop::Desktop screen;
    const Toolkit toolkit(L"en_US", R"(<Global defaultfontcolor="black"><TextColor name="white" value="#FFFFFFFF"/>
        <TextColor name="black" value="#FF000000"/><Font id="font" name="Noto Sans" default="true"/></Global>)");
    auto* window = new LayoutWindow(R"(<Window><VBox bkcolor="#FF141516"><Combo name="combo" width="200" height="30">
        <ListContainerElement text="one" height="30"/><ListContainerElement text="two" height="30"/>
        <ListContainerElement text="three" height="30"/></Combo><Control/></VBox></Window>)");
    REQUIRE(window->Open({100, 100, 500, 400}));
    auto* combo = dynamic_cast<Combo*>(window->FindControl(L"combo"));
    REQUIRE(combo);
    // Chosen before the handler is attached, so that the recorded events are those of the click
    // alone.
    CHECK(combo->SelectItem(0));
    CHECK(combo->GetText() == L"one");
    std::vector<WPARAM> selected;
    combo->AttachEvent(EventType::Select, [&](EventArgs* event) {
        selected.push_back(event->wParam);
        return true;
    });

    // Until the window's ground shows on the screen, a click could miss it.
    REQUIRE(WaitUntil([&] { return desktop::IsNear(screen.ColorAt(300, 350), 0x141516); }));
    // The window begins at 100, 100, so this is 50, 15 inside it, within the combo of 200 by 30.
    screen.Click({150, 115});
    REQUIRE(WaitUntil([&] { return combo->IsActivated(); }));
    // Opening the list moves the focus away from the window but is not a choice yet.
    CHECK(WaitUntil([&] { return selected.empty() && platform::GetFocus() != window->GetHWND(); }));
    // The combo ends at 130 and the rows are 30 high, so 176 falls in the second.
    REQUIRE(WaitUntil([&] { return screen.ColorAt(290, 176) == 0xFFFFFF; }));
    screen.Click({150, 176}); // the second entry
    REQUIRE(WaitUntil([&] { return !selected.empty() && !combo->IsActivated(); }));
    CHECK(combo->GetText() == L"two");
    CHECK(selected.back() == 1);

    // The combo goes while its list is open.
    combo->Activate();
    CHECK(combo->IsActivated());
    combo->GetParent()->Remove(combo);
    // The focus comes back only if the list goes with its combo.
    CHECK(WaitUntil([&] { return platform::GetFocus() == window->GetHWND(); }));
    platform::DestroyWindow(window->GetHWND());
}
