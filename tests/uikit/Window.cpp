/*
 * Opens windows on a test desktop and checks how they are created, placed, painted and closed, and
 * how they hand mouse, wheel, keys and focus to their controls. Input comes in two ways: through
 * the desktop's mouse and keyboard, whose effect has to be waited for, or as messages sent
 * straight to a window, whose effect can be checked on the next line. Handlers note what they hear
 * in locals of the test, so a test ends the windows it has opened before it returns. Once a window
 * has ended, its object is gone too and pointers to it are dead.
 */
#include <doctest/doctest.h>

#include <map>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/CheckBox.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/render/RenderContext.h"

using namespace ui;
using desktop::WaitUntil;

namespace {

// Notes what it is asked to paint.
class PaintCounter : public Control {
public:
    // Passes the call on after counting, so the control still draws its background and a test can
    // find it by colour.
    void Paint(IRenderContext& context, const UiRect& update) override
    {
        ++paints;
        last = update;
        Control::Paint(context, update);
    }
    int paints = 0;
    UiRect last;
};

// In a window opened at 100,100 with a width of 200 the title row takes y 100 to 130, first 130 to
// 170, second 170 to 210 and edit 210 to 250. So (200,150) is on first and (200,190) on second.
// Only second and edit have keyboard set, and the tests of Tab count on that.
constexpr char kButtons[] = R"(<Window caption="0,0,0,30" sizebox="4,4,4,4">
  <VBox bkcolor="#FF141516">
    <HBox height="30"><Label name="title" width="stretch" text="Title"/><Button name="closebtn" width="30" height="stretch"/></HBox>
    <Button name="first" width="stretch" height="40" bkcolor="#FF3DDBC4"/>
    <Button name="second" keyboard="true" width="stretch" height="40" bkcolor="#FFFF6B6B"/>
    <Button name="edit" keyboard="true" width="stretch" height="40"/>
  </VBox>
</Window>)";

// The colour alone may still be that of the window before.
bool ShowsFirstButton(const Window& window)
{
    // Three things must hold at once: this window is the one at the point, it has nothing left to
    // paint (an empty update rectangle has right 0), and the colour is there. It serves any layout
    // that has #3DDBC4 at (200,150), not only kButtons.
    return WaitUntil([&] {
        return platform::WindowFromPoint({200, 150}) == window.GetHWND() &&
               platform::GetUpdateRect(window.GetHWND()).right == 0 &&
               desktop::IsNear(Stage().ColorAt(200, 150), 0x3DDBC4);
    });
}

} // namespace

TEST_CASE("A window without its layout is not created, and its object does nothing")
{
    Stage();
    bool gone = false;
    auto* window = new LayoutWindow("<Window><VBox", &gone);
    CHECK_FALSE(window->Open({100, 100, 300, 300}));
    CHECK(Window::GetLastCreateError() != 0);
    // The failed Open leaves the object alive, so the calls below have something to act on;
    // without a window handle they must simply return.
    CHECK_FALSE(gone);
    window->ShowWindow();
    window->CenterWindow();
    window->Close();
    CHECK(window->GetHWND() == nullptr);
}

TEST_CASE("The mouse reaches the control under it")
{
    desktop::Desktop& screen = Stage();
    bool gone = false;
    auto* window = new LayoutWindow(kButtons, &gone);
    REQUIRE(window->Open({100, 100, 300, 300}));
    std::vector<EventType> events;
    auto* first = dynamic_cast<Button*>(window->FindControl(L"first"));
    auto* second = dynamic_cast<Button*>(window->FindControl(L"second"));
    REQUIRE(first);
    first->SetContextMenuUsed(true);
    first->AttachEvent(EventType::All, [&](EventArgs* event) {
        // Moves, cursor requests, position changes and rests are left out: how many come depends
        // on time and layout, and the first case below compares the whole sequence.
        if (event->type != EventType::MouseMove && event->type != EventType::SetCursor &&
            event->type != EventType::PositionChange && event->type != EventType::MouseHover)
            events.push_back(event->type);
        return true;
    });
    CHECK(ShowsFirstButton(*window));

    using E = EventType;
    // doctest runs the test from its start for each subcase, so each has a new window and an empty
    // list of events.
    SUBCASE("Click")
    {
        screen.Click({200, 150});
        CHECK(WaitUntil([&] { return !events.empty() && events.back() == E::Click; }));
        CHECK(events == std::vector{E::MouseEnter, E::SetFocus, E::ButtonDown, E::ButtonUp, E::Click});
    }
    SUBCASE("Right click")
    {
        screen.Click({200, 150}, 3);
        CHECK(WaitUntil([&] { return !events.empty() && events.back() == E::Menu; }));
    }
    SUBCASE("Released elsewhere")
    {
        // The press is on first and the release on second, which begins at y 170. No click may
        // come of it, and the hot state has to move to the control under the mouse.
        screen.Drag({200, 150}, {200, 190});
        CHECK(WaitUntil([&] { return !events.empty() && events.back() == E::MouseLeave; }));
        CHECK(std::count(events.begin(), events.end(), E::Click) == 0);
        CHECK(first->GetState() == kNormal);
        CHECK(second->GetState() == kHot);
    }
    SUBCASE("Nothing stays hot when the mouse has left after a rest")
    {
        screen.MoveMouse({200, 150});
        CHECK(WaitUntil([&] { return first->GetState() == kHot; }));
        desktop::RunFor(600); // the tooltip's time
        // This point is outside the window, so no other control of it takes over and the leaving
        // has to be noticed by itself.
        screen.MoveMouse({600, 600});
        CHECK(WaitUntil([&] { return first->GetState() == kNormal; }));
    }
    SUBCASE("Its parent hears that the mouse leaves also when the click was still being carried out meanwhile")
    {
        // The click disables the button while the mouse is on it. Enabled again, the button is
        // hot, and the later leaving must still bubble up to the root.
        first->AttachClick([&](EventArgs*) {
            first->SetEnabled(false);
            return true;
        });
        screen.Click({200, 150});
        CHECK(WaitUntil([&] { return !first->IsEnabled(); }));
        first->SetEnabled(true);
        CHECK(first->GetState() == kHot);
        bool parent_told = false;
        window->GetRoot()->AttachBubbledEvent(E::MouseLeave, [&](EventArgs*) { return parent_told = true; });
        screen.MoveMouse({600, 600});
        CHECK(WaitUntil([&] { return parent_told; }));
    }
    SUBCASE("A skipped tooltip goes, and comes again with the mouse's next visit")
    {
        first->SetToolTipText(L"first");
        int rests = 0;
        first->AttachEvent(E::MouseHover, [&](EventArgs*) { return ++rests, true; });
        // second is #FF6B6B at this point, so the dark colour means that the tooltip lies over it.
        const auto shows = [&] { return screen.ColorAt(203, 180) == 0x26292C; };
        screen.MoveMouse({200, 150});
        REQUIRE(WaitUntil(shows));
        window->SkipTooltip();
        CHECK(WaitUntil([&] { return !shows(); }));
        // The first rest has been counted already. A new one shows that the mouse has rested long
        // enough for a tooltip, so its absence afterwards is not just a matter of looking too
        // early.
        rests = 0;
        screen.MoveMouse({199, 150});
        CHECK(WaitUntil([&] { return rests > 0; }));
        CHECK_FALSE(WaitUntil(shows, 300));
        screen.MoveMouse({600, 600});
        CHECK(WaitUntil([&] { return first->GetState() == kNormal; }));
        screen.MoveMouse({200, 150});
        CHECK(WaitUntil(shows));
    }
    SUBCASE("A tooltip does not repeat the name beside the control")
    {
        first->SetToolTipText(L"Name");
        second->SetText(L"Name");
        const auto shows = [&] { return screen.ColorAt(203, 180) == 0x26292C; };
        screen.MoveMouse({200, 150});
        // This wait is meant to run out: the tooltip has time to come and must not.
        CHECK_FALSE(WaitUntil(shows, 1000));
        second->SetText(L"Another");
        // One pixel is enough here. Unlike a skipped tooltip, one that was held back does not need
        // the mouse to leave first.
        screen.MoveMouse({200, 151});
        CHECK(WaitUntil(shows));
    }
    SUBCASE("A window that a click opens over the control takes the mouse from it")
    {
        bool over_gone = false;
        // It opens over (200,150) while the mouse stays where it is, so the leaving has to come
        // without a move to another place. No owner is passed, so it does not end with window and
        // is destroyed at the end of the case.
        auto* over = new LayoutWindow(kButtons, &over_gone);
        first->AttachClick([&](EventArgs*) {
            over->Open({80, 80, 400, 400});
            platform::SetFocus(over->GetHWND());
            return true;
        });
        bool parent_told = false;
        window->GetRoot()->AttachBubbledEvent(E::MouseLeave, [&](EventArgs*) { return parent_told = true; });
        screen.Click({200, 150});
        CHECK(WaitUntil([&] { return parent_told; }));
        CHECK(first->GetState() == kNormal);
        platform::DestroyWindow(over->GetHWND());
    }
    SUBCASE("A click may destroy what was clicked")
    {
        first->AttachClick([&](EventArgs*) {
            // The button is taken out of the tree while its own click is being delivered. Neither
            // first nor second is used after this.
            window->GetRoot()->RemoveAll();
            return true;
        });
        screen.Click({200, 150});
        CHECK(WaitUntil([&] { return window->GetRoot()->GetCount() == 0; }));
    }
    SUBCASE("A click may end the window at once")
    {
        first->AttachClick([&](EventArgs*) {
            window->SendMessage(WM_CLOSE);
            return true;
        });
        screen.Click({200, 150});
        CHECK(WaitUntil([&] { return gone; }));
        // The object ended inside the click, so the common end of the test must not reach for it.
        window = nullptr;
    }
    // Sent and not posted, so the window has ended when the call returns and the check can follow
    // at once.
    if (window && !gone)
        window->SendMessage(WM_CLOSE);
    CHECK(gone);
}

TEST_CASE("A double click is one click, unless each one counts; on two controls it is two")
{
    desktop::Desktop& screen = Stage();
    // Five controls of width 50 fill x 100 to 350, which puts their centres at 125, 175, 225, 275
    // and 325. They share one colour, so ShowsFirstButton finds it at x 200, where box begins.
    auto* window = new LayoutWindow(R"(<Window><HBox>
        <Button name="button" width="50" height="100" bkcolor="#FF3DDBC4"/>
        <Button name="next" width="50" height="100" bkcolor="#FF3DDBC4" eachclick="true"/>
        <CheckBox name="box" width="50" height="100" bkcolor="#FF3DDBC4"/>
        <Option name="option" width="50" height="100" bkcolor="#FF3DDBC4"/>
        <Button name="picture" width="50" height="100" bkcolor="#FF3DDBC4"/>
      </HBox></Window>)");
    REQUIRE(window->Open({100, 100, 350, 200}));
    std::string done;
    // The handlers outlive the loop, so name and what are copied. They all write to done, which
    // therefore also keeps the order of events across controls.
    for (const wchar_t* name : {L"button", L"next", L"box", L"option", L"picture"})
        for (const auto& [type, what] : std::map<EventType, const char*>{
                 {EventType::Click, " click "}, {EventType::Select, " on "}, {EventType::Unselect, " off "}})
            window->FindControl(name)->AttachEvent(
                type, [&, name, what](EventArgs*) { return done += TextUtil::UnicodeToMBCS(name) + what, true; });
    window->FindControl(L"picture")->AttachEvent(EventType::DoubleClick, [&](EventArgs*) {
        return done += "picture double ", true;
    });
    CHECK(ShowsFirstButton(*window));

    struct Case {
        const char* what;
        int x;
        int clicks;
        const char* effect;
    };
    // A check box that took both clicks would go on and off again, so a single "on" shows that the
    // second was swallowed. The option reports its click before its selection. picture has a
    // handler for DoubleClick and hears the click first, then the double click.
    const Case cases[] = {
        {"a button", 125, 2, "button click "},
        {"a third click is a new one", 125, 3, "button click button click "},
        {"the next one, please", 175, 2, "next click next click "},
        {"a check box", 225, 2, "box on "},
        {"an option", 275, 2, "option click option on "},
        {"who has another use for it", 325, 2, "picture click picture double "},
    };
    for (const Case& row : cases) {
        CAPTURE(row.what);
        done.clear();
        screen.DoubleClick({row.x, 150});
        // The first two presses made one double click; a third soon after them starts a new count.
        if (row.clicks == 3) {
            desktop::RunFor(100);
            screen.PressAgain();
            screen.Release();
        }
        // The result is not checked here. The pause after it lets a surplus click arrive, and the
        // comparison then catches too few events as well as too many.
        WaitUntil([&] { return done == row.effect; }, 5000);
        desktop::RunFor(200);
        CHECK(done == row.effect);
    }

    done.clear();
    // button ends at x 150, so 149 and 151 are only two pixels apart but on different controls.
    // However close in place and time, the presses are then two clicks.
    screen.Click({149, 150});
    desktop::RunFor(100);
    screen.MoveMouse({151, 150});
    screen.PressAgain();
    screen.Release();
    CHECK(WaitUntil([&] { return done == "button click next click "; }, 5000));
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("The second of two quick clicks is not for what the first one has laid bare")
{
    desktop::Desktop& screen = Stage();
    // The children lie over one another with the last on top: poster fills the window, and other
    // and arrow both cover x 100 to 250, y 100 to 200. arrow has no colour of its own, so poster's
    // shows through at (200,150).
    auto* window = new LayoutWindow(R"(<Window><Box>
        <Button name="poster" width="stretch" height="stretch" bkcolor="#FF3DDBC4"/>
        <Button name="other" width="150" height="100"/>
        <Button name="arrow" width="150" height="100"/>
      </Box></Window>)");
    REQUIRE(window->Open({100, 100, 300, 300}));
    std::map<std::wstring, int> clicks;
    for (const wchar_t* name : {L"poster", L"arrow", L"other"})
        dynamic_cast<Button*>(window->FindControl(name))->AttachClick([&, name](EventArgs*) {
            return ++clicks[name] > 0;
        });
    bool is_switch = false;
    // Runs the test once with is_switch false: other stays hidden and poster lies directly under
    // arrow.
    SUBCASE("the picture under an arrow") {}
    SUBCASE("the other half of a switch")
    {
        is_switch = true;
    }
    window->FindControl(L"other")->SetVisible(is_switch);
    window->FindControl(L"arrow")->AttachEvent(EventType::Click, [](EventArgs* event) {
        event->sender->SetVisible(false);
        return true;
    });
    CHECK(ShowsFirstButton(*window));
    screen.DoubleClick({200, 150});
    CHECK(WaitUntil([&] { return clicks[L"arrow"] == 1; }));
    // Gives the second click time to show up where it should not, and lets the double click time
    // pass, so that the next click counts for itself.
    desktop::RunFor(700);
    CHECK(clicks[L"poster"] + clicks[L"other"] == 0);
    screen.Click({200, 150});
    CHECK(WaitUntil([&] { return clicks[is_switch ? L"other" : L"poster"] == 1; }));
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("What the viewer has scrolled under the mouse takes the next click, however soon it comes")
{
    desktop::Desktop& screen = Stage();
    auto* window = new LayoutWindow(R"(<Window><VScrollBox name="list" vscrollbar="true" vscrollunit="100">
        <Button name="above" width="stretch" height="100" bkcolor="#FF3DDBC4"/>
        <Button name="below" width="stretch" height="300"/>
      </VScrollBox></Window>)");
    REQUIRE(window->Open({100, 100, 300, 300}));
    std::wstring clicked;
    for (const wchar_t* name : {L"above", L"below"})
        dynamic_cast<Button*>(window->FindControl(name))->AttachClick([&, name](EventArgs*) {
            clicked = name;
            return true;
        });
    REQUIRE(ShowsFirstButton(*window));
    screen.Click({200, 150});
    REQUIRE(WaitUntil([&] { return clicked == L"above"; }));
    SUBCASE("by the wheel")
    {
        screen.PressAgain(5);
        screen.Release(5);
    }
    SUBCASE("by a key")
    {
        screen.Key("Next");
    }
    const auto* list = dynamic_cast<ScrollableBox*>(window->FindControl(L"list"));
    REQUIRE(WaitUntil([&] { return list->GetScrollPos().cy >= 100; }));
    // As in the test before, a press follows soon at the same place and meets another control.
    // Here the viewer has brought that control there by scrolling, so the click counts.
    screen.PressAgain();
    screen.Release();
    CHECK(WaitUntil([&] { return clicked == L"below"; }, 3000));
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("Tab goes round the controls and types nothing")
{
    desktop::Desktop& screen = Stage();
    auto* window = new LayoutWindow(kButtons);
    REQUIRE(window->Open({100, 100, 300, 300}));
    CHECK(ShowsFirstButton(*window));

    Control* const edit = window->FindControl(L"edit");
    Control* const second = window->FindControl(L"second");
    // first comes earlier in the layout but lacks the keyboard attribute, so Tab passes it over.
    screen.Key("Tab");
    CHECK(WaitUntil([&] { return window->GetFocusControl() == second; }));
    screen.Key("Tab");
    CHECK(WaitUntil([&] { return window->GetFocusControl() == edit; }));
    desktop::RunFor(50);
    screen.Key("Shift+Tab");
    CHECK(WaitUntil([&] { return window->GetFocusControl() == second; }));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("A window gives the keyboard back to what had it, and Tab goes on from there")
{
    Stage();
    auto* window = new LayoutWindow(kButtons);
    REQUIRE(window->Open({100, 100, 300, 300}));
    Control* const second = window->FindControl(L"second");
    // Collects the wParam of each SetFocus: 0 when the control is given the focus by a call, 1
    // when its window gets the keyboard back.
    std::vector<WPARAM> given_back;
    second->AttachEvent(EventType::SetFocus,
                        [&](EventArgs* event) { return given_back.push_back(event->wParam), true; });
    int presses = 0;
    second->AttachClick([&](EventArgs*) { return ++presses, true; });
    second->SetFocus();

    auto* other = new LayoutWindow(kButtons);
    REQUIRE(other->Open({500, 100, 700, 300}, window->GetHWND()));
    platform::SetFocus(other->GetHWND());
    // With the keyboard in another window no control here has the focus, so the window has to
    // remember second for later.
    CHECK(window->GetFocusControl() == nullptr);
    other->SendMessage(WM_CLOSE);
    CHECK(WaitUntil([&] { return window->GetFocusControl() == second; }));
    CHECK(given_back == std::vector<WPARAM>{0, 1});

    // A key that is held has pressed something else.
    window->SendMessage(WM_KEYDOWN, VK_RETURN, 1 | LPARAM{1} << 30);
    // Bit 30 of lParam says that the key was down already, and the low 1 is the repeat count. The
    // same message without that bit does press the button.
    CHECK(presses == 0);
    window->SendMessage(WM_KEYDOWN, VK_RETURN, 1);
    CHECK(presses == 1);

    second->SetVisible(false);
    CHECK(window->GetFocusControl() == nullptr);
    window->SendMessage(WM_KEYDOWN, VK_TAB);
    CHECK(window->GetFocusControl() == window->FindControl(L"edit"));

    // By key, a control that was disabled gets the focus back, unless the viewer has gone on.
    second->SetVisible(true);
    second->SetFocus();
    second->SetEnabled(false);
    // Paint follows each change of the enabled state, so that the window has settled before the
    // focus is read.
    window->Paint();
    CHECK(window->GetFocusControl() == nullptr);
    second->SetEnabled(true);
    window->Paint();
    CHECK(window->GetFocusControl() == second);
    second->SetEnabled(false);
    // This Tab is the viewer going on while second is disabled. Enabling it later must not pull
    // the focus back from edit.
    window->SendMessage(WM_KEYDOWN, VK_TAB);
    second->SetEnabled(true);
    window->Paint();
    CHECK(window->GetFocusControl() == window->FindControl(L"edit"));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("A button that gives way to another leaves it the keyboard")
{
    Stage();
    auto* window = new LayoutWindow(R"(<Window><HBox>
        <Button name="start" keyboard="true" width="60" height="40" visible="false"/>
        <Button name="pause" keyboard="true" width="60" height="40"/>
        <HBox name="choices" visible="false">
          <Button name="disabled" keyboard="true" width="60" height="40" enabled="false"/>
          <Button name="all" keyboard="true" width="60" height="40"/>
          <Button name="cancel" keyboard="true" width="60" height="40"/>
        </HBox>
        <Button name="delete" keyboard="true" width="60" height="40"/></HBox></Window>)");
    REQUIRE(window->Open({100, 100, 400, 300}));
    Control* const start = window->FindControl(L"start");
    Control* const pause = window->FindControl(L"pause");
    window->Paint();
    window->MoveFocusByTab(true);
    CHECK(window->GetFocusControl() == pause);
    for (const auto& [shown, hidden] : {std::pair{start, pause}, std::pair{pause, start}}) {
        // In the first round start appears before pause goes; in the second start goes before
        // pause appears. The focus has to find the other button in either order, so it is checked
        // only when both changes are made and painted.
        start->SetVisible(shown == start);
        pause->SetVisible(shown == pause);
        window->Paint();
        CHECK(!hidden->IsVisible());
        CHECK(window->GetFocusControl() == shown);
        platform::MoveWindow(window->GetHWND(), 50, 50, 600, 300, true); // as "Maximise" does
    }
    Control* const choices = window->FindControl(L"choices");
    pause->SetVisible(false);
    choices->SetVisible(true);
    window->Paint();
    // The group's first button is disabled, so the focus goes on to the next one.
    CHECK(window->GetFocusControl() == window->FindControl(L"all"));
    window->FindControl(L"cancel")->SetFocus();
    choices->SetVisible(false);
    pause->SetVisible(true);
    window->Paint();
    CHECK(window->GetFocusControl() == pause);
    // delete is visible and can have the keyboard, but it was there all along and has not taken
    // the place of pause, so it does not inherit the focus.
    pause->SetVisible(false); // without another
    window->Paint();
    CHECK(window->GetFocusControl() == nullptr);
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("The focus shows on all sides, also where a row fills its list")
{
    desktop::Desktop& screen = Stage();
    // Gives the focus ring a colour that can be told from the background #141516.
    UiResources::AddTextColor(L"app_default_hot_color", L"#FF3DDBC4");
    auto* window = new LayoutWindow(R"(<Window><VScrollBox bkcolor="#FF141516" vscrollbar="true">
        <Button name="row" keyboard="true" width="stretch" height="40"/><Control height="400"/></VScrollBox></Window>)");
    REQUIRE(window->Open({100, 100, 300, 300}));
    window->MoveFocusByTab(true);
    const auto is_ring = [&](int x, int y) { return desktop::IsNear(screen.Look().At(x, y), 0x3DDBC4, 40); };
    // The window reaches from 100 to 300 across, so 101 and 298 are within two pixels of its
    // sides, where a ring is most easily cut off. The middle is checked as well, or a row filled
    // with the colour would pass.
    CHECK(WaitUntil([&] { return is_ring(101, 120) && is_ring(298, 120) && is_ring(200, 101) && is_ring(200, 142); }));
    CHECK(!is_ring(200, 120));
    window->SendMessage(WM_CLOSE);
}

namespace {

// A page that is a window of its own.
class PagePlace : public Control {
public:
    // Null until page is set, so the control can be created and laid out before its window exists.
    // The pointer is only borrowed; the page ends with its parent window.
    HWND GetInnerWindow() const override { return page ? page->GetHWND() : nullptr; }
    LayoutWindow* page = nullptr;
};

} // namespace

TEST_CASE("Tab goes into the windows inside and out again, and scrolls to what it reaches")
{
    Stage();
    PagePlace* place = nullptr;
    auto* window = new LayoutWindow(R"(<Window><VBox><Button name="above" keyboard="true" height="20"/>
        <Page height="60"/><Button name="below" keyboard="true" height="20"/></VBox></Window>)");
    // Open calls this for the Page element while it builds the layout, so it has to be set before
    // Open, and place is null until then.
    window->create_control = [&](const std::wstring&) { return place = new PagePlace; };
    REQUIRE(window->Open({100, 100, 300, 300}));
    REQUIRE(place);
    place->page =
        new LayoutWindow(R"(<Window><VScrollBox name="box" vscrollbar="true"><Button name="one" keyboard="true"
        height="20"/><Control height="200"/><Button name="two" keyboard="true" height="20"/></VScrollBox></Window>)");
    // The rectangle is where the Page element lies, y 20 to 80, just under above. Being a child
    // window, the page ends together with window.
    place->page->Create(window->GetHWND(), L"page", WS_CHILD, 0, false, {0, 20, 200, 80});
    place->page->ShowWindow(true, false);
    window->Paint();
    place->page->Paint();

    const auto reached = [&](bool forward) {
        // Tab may move the keyboard to another window, so the window with the focus is looked up
        // again before its control is asked for.
        Window* active = Window::FromHandle(platform::GetFocus());
        active->MoveFocusByTab(forward);
        active = Window::FromHandle(platform::GetFocus());
        return active->GetFocusControl() ? active->GetFocusControl()->GetName() : std::wstring();
    };
    // Forward goes through the inner page and from below round to above. The way back then starts
    // at above, so below and two come next.
    for (const wchar_t* name : {L"above", L"one", L"two", L"below", L"above"})
        CHECK(reached(true) == name);
    for (const wchar_t* name : {L"below", L"two"})
        CHECK(reached(false) == name);
    const auto* box = dynamic_cast<ScrollableBox*>(place->page->FindControl(L"box"));
    // The content is 20 + 200 + 20 = 240 high in a view of 60, so two, at its very end, is wholly
    // in view only at the full offset of 180.
    CHECK(box->GetScrollPos().cy == box->GetScrollRange().cy);

    // The window around remembers what had the focus inside.
    platform::SetFocus(nullptr);
    platform::SetFocus(window->GetHWND());
    CHECK(platform::GetFocus() == place->page->GetHWND());
    CHECK(place->page->GetFocusControl() == place->page->FindControl(L"two"));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("Borders size the window, its band moves it, buttons in the band are clicked")
{
    Stage();
    auto* window = new LayoutWindow(kButtons);
    REQUIRE(window->Open({100, 100, 300, 300}));
    window->Paint(); // lays it out
    // With round corners the grip reaches further in than the 4 units of the size box: (105,105)
    // is 5 in from both sides and still sizes, while (107,115) already belongs to the band.
    window->SetRoundCorner(24, 24);
    // Screen coordinates, as WM_NCHITTEST carries them. (280,115) is in the band but on closebtn,
    // which starts at x 270, so it must be client area for a click to reach the button.
    const struct {
        int x, y;
        LRESULT part;
    } cases[] = {
        {101, 101, HTTOPLEFT}, {200, 102, HTTOP},        {299, 101, HTTOPRIGHT},    {101, 200, HTLEFT},
        {299, 200, HTRIGHT},   {101, 299, HTBOTTOMLEFT}, {298, 298, HTBOTTOMRIGHT}, {200, 115, HTCAPTION},
        {280, 115, HTCLIENT},  {200, 150, HTCLIENT},     {103, 110, HTTOPLEFT},     {290, 297, HTBOTTOMRIGHT},
        {105, 105, HTTOPLEFT}, {295, 105, HTTOPRIGHT},   {107, 115, HTCAPTION},
    };
    for (const auto& [x, y, part] : cases) {
        CAPTURE(x);
        CAPTURE(y);
        CHECK(window->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(x, y)) == part);
    }
    // Also where a window lies inside it.
    auto* inner = new LayoutWindow(R"(<Window size="200,100"><Box/></Window>)");
    // The child takes the lower half, screen y 200 to 300, so its bottom edge lies on that of the
    // outer window. HTTRANSPARENT makes the system ask the window beneath, which can then answer
    // with its border.
    REQUIRE(inner->Create(window->GetHWND(), L"inner", WS_CHILD, 0, false, {0, 100, 200, 200}));
    CHECK(inner->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(200, 299)) == HTTRANSPARENT);
    CHECK(inner->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(200, 250)) == HTCLIENT);
    // Without a size box there is no border left to grip, so a point beside the corner falls to
    // the band.
    window->SetSizeBox({});
    CHECK(window->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(103, 104)) == HTCAPTION); // the last pixel of the corner
    window->SendMessage(WM_CLOSE);
}

namespace {

// Counts close requests and returns 0 without calling the base class, so a request leaves the
// window open and a test can see which window was asked.
template <typename Base>
class ClosingWindow : public Base {
public:
    using Base::Base;
    int requests = 0;

protected:
    LRESULT OnCloseRequest(UINT, WPARAM, LPARAM, bool&) override
    {
        ++requests;
        return 0;
    }
};

class OwnEndWindow : public LayoutWindow {
public:
    using LayoutWindow::LayoutWindow;
    int requests = 0;

protected:
    // Null for the window itself ends the climb through the owners here, so it gets the request.
    // For other windows the answer is that of the base class.
    HWND GetCloseParent(HWND window) const override
    {
        return window == GetHWND() ? nullptr : LayoutWindow::GetCloseParent(window);
    }
    LRESULT OnCloseRequest(UINT, WPARAM, LPARAM, bool&) override
    {
        ++requests;
        return 0;
    }
};

} // namespace

TEST_CASE("A window that is to be smaller than it can be is centred by the size that it gets")
{
    Stage(); // 1280 x 800
    auto* window = new LayoutWindow(R"(<Window mininfo="960,560" maxinfo="1000,700"><VBox/></Window>)");
    REQUIRE(window->Open({100, 100, 1080, 740}));
    // 853 is below the minimum width of 960, so the window gets 960 x 640. Centred on the screen
    // its left is (1280 - 960) / 2 = 160 and its top (800 - 640) / 2 = 80; reckoned with 853 the
    // left would be about 213.
    platform::SetWindowPos(window->GetHWND(), nullptr, 0, 0, 853, 640, SWP_NOMOVE | SWP_NOZORDER);
    window->CenterWindow();
    CHECK(window->GetWindowPos() == UiRect(160, 80, 1120, 720));
    // Both sides are above the maximum and are cut to it.
    platform::SetWindowPos(window->GetHWND(), nullptr, 0, 0, 1100, 800, SWP_NOMOVE | SWP_NOZORDER);
    CHECK(window->GetWindowPos().GetSize() == CSize(1000, 700));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("No window has to be larger than its screen")
{
    Stage(); // 1280 x 800
    auto* window = new LayoutWindow(R"(<Window mininfo="1300,600"><VBox/></Window>)");
    REQUIRE(window->Open({0, 0, 1280, 700}));
    // The minimum width of 1300 does not fit on the screen, so the width becomes 1280. The height
    // of 500 is raised to the minimum of 600, which fits.
    platform::SetWindowPos(window->GetHWND(), nullptr, 0, 0, 1200, 500, SWP_NOMOVE | SWP_NOZORDER);
    CHECK(window->GetWindowPos() == UiRect(0, 0, 1280, 600));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("The system's close goes to the top of the owners, or to a window that ends the way")
{
    Stage();
    auto* main = new ClosingWindow<LayoutWindow>(kButtons);
    REQUIRE(main->Open({100, 100, 500, 500}));
    auto* dialog = new ClosingWindow<LayoutWindow>(kButtons);
    REQUIRE(dialog->Open({200, 200, 400, 400}, main->GetHWND()));
    // The owners form a chain: closes_itself belongs to dialog, and dialog to main, where the
    // climb ends.
    auto* closes_itself = new OwnEndWindow(kButtons);
    REQUIRE(closes_itself->Open({250, 250, 400, 400}, dialog->GetHWND()));

    dialog->SendMessage(WM_SYSCOMMAND, SC_CLOSE);
    CHECK(main->requests == 1);
    CHECK(dialog->requests == 0);
    // The system uses the low four bits of wParam in WM_SYSCOMMAND for itself, so SC_CLOSE has to
    // be recognised with the 2 added.
    closes_itself->SendMessage(WM_SYSCOMMAND, SC_CLOSE | 2);
    CHECK(closes_itself->requests == 1);
    CHECK(main->requests == 1);
    main->SendMessage(WM_CLOSE); // the others go with it
}

TEST_CASE("Close fades out, then the window goes with its code")
{
    Stage();
    bool gone = false;
    int told = 0;
    auto* window = new LayoutWindow(kButtons, &gone);
    REQUIRE(window->Open({100, 100, 300, 300}, nullptr, true));
    CHECK(ShowsFirstButton(*window));
    window->AttachWindowClose([&](EventArgs*) { return ++told, true; });
    // Close only begins the end: the window still exists when it returns, and the two checks below
    // rely on that. After the wait the object is gone and only the locals are read.
    window->Close(7);
    CHECK(window->IsClosing());
    CHECK_FALSE(gone);
    CHECK(WaitUntil([&] { return gone; }, 1000));
    CHECK(told == 1);
}

TEST_CASE("Only what changed is painted")
{
    desktop::Desktop& screen = Stage();
    PaintCounter* changing = nullptr;
    PaintCounter* resting = nullptr;
    auto* window = new LayoutWindow(R"(<Window><VBox bkcolor="#FF141516">
        <Changing height="50" bkcolor="#FF3DDBC4"/><Resting height="50" bkcolor="#FFFF6B6B"/></VBox></Window>)");
    // Open calls this for the two elements while it builds the layout, so both pointers are set
    // when it returns. The colours in the layout apply to the counters as to other controls.
    window->create_control = [&](const std::wstring& name) -> Control* {
        auto* counter = new PaintCounter;
        (name == L"Changing" ? changing : resting) = counter;
        return counter;
    };
    REQUIRE(window->Open({100, 100, 400, 400}));
    CHECK(WaitUntil([&] { return desktop::IsNear(screen.ColorAt(200, 125), 0x3DDBC4); }));
    // Lets the paints that belong to opening finish, or one of them could raise the count after it
    // has been noted.
    desktop::RunFor(400);

    const int before = resting->paints;
    changing->SetBkColor(L"#FF0000FF");
    CHECK(WaitUntil([&] { return desktop::IsNear(screen.ColorAt(200, 125), 0x0000FF); }));
    // The rectangle is relative to the window: its full width of 300 and the 50 of the upper
    // control, so nothing of the lower one is included.
    CHECK(changing->last == UiRect(0, 0, 300, 50));
    CHECK(resting->paints == before);
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("A hidden window keeps no picture, and comes back whole")
{
    Stage();
    auto* window = new LayoutWindow(kButtons);
    REQUIRE(window->Open({100, 100, 300, 300}));
    REQUIRE(ShowsFirstButton(*window));
    window->ShowWindow(false);
    // The picture may be given up a little after hiding, hence the wait. A width of at most 1
    // means that no buffer of the window's size is kept.
    CHECK(WaitUntil([&] { return window->GetRenderContext()->GetWidth() <= 1; }));
    window->ShowWindow();
    CHECK(ShowsFirstButton(*window));
    window->SendMessage(WM_CLOSE);
}

TEST_CASE("The wheel goes through what can't scroll to what lies below, unless a dialog is open")
{
    Stage();
    // Shows and paints each window at once, so its layout is ready before a wheel message arrives.
    // The place of a child is relative to its parent, that of a popup to the screen.
    const auto open = [](const char* layout, UINT style, const UiRect& place, HWND around) {
        auto* window = new LayoutWindow(layout);
        REQUIRE(window->Create(around, L"window", style, 0, false, place));
        window->ShowWindow(true, false);
        window->Paint();
        return window;
    };
    constexpr char kPlain[] = R"(<Window><Box bkcolor="#FF141516"/></Window>)";
    // The strip lies over the top 50 of the list and takes the mouse but cannot scroll, so a turn
    // over it has to reach the list beneath.
    constexpr char kList[] = R"(<Window><Box>
      <VScrollBox name="list" vscrollbar="true"><Control height="2000"/></VScrollBox>
      <Box height="50" mouse="true" bkcolor="#FF3DDBC4"/>
    </Box></Window>)";
    LayoutWindow* main = open(kPlain, WS_POPUP, {100, 100, 700, 600}, nullptr);
    LayoutWindow* page = open(kList, WS_CHILD, {0, 100, 600, 500}, main->GetHWND());
    LayoutWindow* tip = open(kPlain, WS_POPUP, {150, 300, 250, 350}, main->GetHWND());
    LayoutWindow* menu = open(kList, WS_POPUP, {300, 300, 500, 500}, main->GetHWND());
    // Its list has only 20 of content and nothing to scroll. Even so a turn over this window ends
    // in it, unlike one over tip, which has no list at all.
    LayoutWindow* brief = open(R"(<Window><VBox>
      <Box height="50" mouse="true" bkcolor="#FF3DDBC4"/>
      <VScrollBox vscrollbar="true"><Control height="20"/></VScrollBox>
    </VBox></Window>)",
                               WS_POPUP, {550, 300, 650, 500}, main->GetHWND());
    const auto scrolled = [](Window* window) {
        return dynamic_cast<ScrollableBox*>(window->FindControl(L"list"))->GetScrollPos().cy;
    };
    // Offsets add up from row to row, as nothing is reset. A turn that reaches a list scrolls it
    // by 30, so three turns bring the page to 90 and one brings the menu to 30. The page covers x
    // 100 to 700 and y 200 to 600, beneath all the popups, so a turn that wrongly went through
    // would show as 120.
    const struct {
        const char* what;
        Window* over;
        CPoint place;
        bool has_dialog;
        int page;
        int menu;
    } turns[] = {
        {"the page", page, {120, 550}, false, 30, 0},
        {"a strip over its list", page, {120, 210}, false, 60, 0},
        {"a tip over it", tip, {200, 320}, false, 90, 0},
        {"a menu that scrolls", menu, {400, 450}, false, 90, 30},
        {"a menu with few entries", brief, {600, 450}, false, 90, 30},
        {"what it is called", brief, {600, 320}, false, 90, 30},
        {"a tip that is held", tip, {200, 320}, true, 90, 30},
    };
    for (const auto& turn : turns) {
        CAPTURE(turn.what);
        // A modal dialog disables its owner while it is open; this stands for one without opening
        // it.
        platform::EnableWindow(main->GetHWND(), !turn.has_dialog);
        // The high word carries the turn, -120 for one notch towards the user. The cast to 16 bits
        // keeps the sign from filling the bits above it.
        turn.over->SendMessage(WM_MOUSEWHEEL, static_cast<WPARAM>(static_cast<std::uint16_t>(-120)) << 16,
                               MAKELPARAM(turn.place.x, turn.place.y));
        CHECK(scrolled(page) == turn.page);
        CHECK(scrolled(menu) == turn.menu);
    }
    // The child and the owned popups end with main.
    platform::DestroyWindow(main->GetHWND());
}

TEST_CASE("Page Down and its like scroll the page when nothing else answers them, and the wheel moves the focus")
{
    Stage();
    auto* window = new LayoutWindow(R"(<Window><HBox>
      <VScrollBox name="bar" width="100" vscrollbar="true">
        <Option name="entry" height="50"/><Control height="2000"/>
      </VScrollBox>
      <VBox>
        <RichEdit name="field" height="30"/><Button name="button" height="30"/>
        <VScrollBox name="page" vscrollbar="true"><Button name="card" height="50"/><Control height="2000"/></VScrollBox>
      </VBox>
      <VScrollBox name="column" width="100" vscrollbar="true">
        <Button name="item" height="50"/><Control height="2000"/>
      </VScrollBox>
    </HBox></Window>)");
    REQUIRE(window->Open({100, 100, 700, 500}));
    window->Paint();
    const auto list = [&](const std::wstring& name) { return dynamic_cast<ScrollableBox*>(window->FindControl(name)); };
    const auto focus_on = [&](const std::wstring& name) { window->SetFocusControl(window->FindControl(name)); };

    // With item focused, Page Down moves the list that item is in; with entry focused, it moves
    // page and leaves entry's own list where it is.
    const struct {
        std::wstring focus;
        WPARAM key;
        std::wstring scrolled;
    } keys[] = {{L"", VK_NEXT, L"page"},         {L"entry", VK_NEXT, L"page"}, {L"button", VK_NEXT, L"page"},
                {L"field", VK_NEXT, L"page"},    {L"field", VK_END, L""},      {L"card", VK_NEXT, L"page"},
                {L"column", VK_NEXT, L"column"}, {L"item", VK_NEXT, L"column"}};
    for (const auto& row : keys) {
        CAPTURE(TextUtil::UnicodeToMBCS(row.focus));
        focus_on(row.focus);
        window->SendMessage(WM_KEYDOWN, row.key);
        for (const wchar_t* name : {L"bar", L"page", L"column"}) {
            CAPTURE(name);
            // All three lists are checked, so a key that moves a second one besides the right one
            // is caught. Going back to 0 gives the next row a fresh start.
            CHECK((list(name)->GetScrollPos().cy > 0) == (name == row.scrolled));
            list(name)->SetScrollPosY(0);
        }
    }

    const auto turn_wheel_over = [&](const std::wstring& name) {
        // GetPos is relative to the window, which was opened at 100,100, while the message wants
        // screen coordinates; hence the 100 added to both.
        const CPoint place = list(name)->GetPos().GetCenter();
        window->SendMessage(WM_MOUSEWHEEL, static_cast<WPARAM>(static_cast<std::uint16_t>(-120)) << 16,
                            MAKELPARAM(100 + place.x, 100 + place.y));
        CHECK(list(name)->GetScrollPos().cy > 0);
    };
    // The list under the wheel takes the focus, except when the focus is already inside that list,
    // as with card, or in the text field, which keeps it.
    const struct {
        std::wstring focus;
        std::wstring over;
        std::wstring next_focus;
    } turns[] = {{L"entry", L"page", L"page"},
                 {L"page", L"column", L"column"},
                 {L"card", L"page", L"card"},
                 {L"field", L"page", L"field"}};
    for (const auto& row : turns) {
        CAPTURE(TextUtil::UnicodeToMBCS(row.focus));
        focus_on(row.focus);
        turn_wheel_over(row.over);
        CHECK(window->GetFocusControl() == window->FindControl(row.next_focus));
    }

    // A film beside the page goes on hearing the keys.
    auto* film = new LayoutWindow(kButtons);
    REQUIRE(film->Open({800, 100, 1000, 300}));
    film->FindControl(L"second")->SetFocus();
    // The keyboard is now with another top-level window, and scrolling in this one must not take
    // it away.
    turn_wheel_over(L"page");
    CHECK(film->GetFocusControl() == film->FindControl(L"second"));
    platform::DestroyWindow(film->GetHWND());
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("Whoever loses the focus to a list under the wheel may close its window")
{
    Stage();
    auto* main = new LayoutWindow(kButtons);
    REQUIRE(main->Open({100, 100, 400, 400}));
    bool is_gone = false;
    auto* page = new LayoutWindow(
        R"(<Window><VScrollBox vscrollbar="true"><Control height="2000"/></VScrollBox></Window>)", &is_gone);
    REQUIRE(page->Create(main->GetHWND(), L"page", WS_CHILD, 0, false, {0, 100, 300, 300}));
    page->ShowWindow(true, false);
    page->Paint();
    main->FindControl(L"second")->SetFocus();
    // The handler runs while page is still dealing with the wheel message that takes the focus,
    // and ends page there and then. What follows in that message must not touch the object any
    // more. The handle is copied, so the handler itself does not need the object either.
    main->FindControl(L"second")->AttachEvent(EventType::KillFocus, [window = page->GetHWND()](EventArgs*) {
        platform::DestroyWindow(window);
        return true;
    });
    // The page covers screen y 200 to 400, so (200,300) is on its list. The message is sent, so
    // the focus has changed and the page has ended by the time the call returns.
    page->SendMessage(WM_MOUSEWHEEL, static_cast<WPARAM>(static_cast<std::uint16_t>(-120)) << 16, MAKELPARAM(200, 300));
    CHECK(is_gone);
    platform::DestroyWindow(main->GetHWND());
}
