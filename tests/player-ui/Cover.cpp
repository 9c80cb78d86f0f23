/*
 * Drives the cover window with the mouse and keys of a test desktop and compares what reaches the
 * fake player, as text, with what should. Each case builds a Cover on a card page; its Click and
 * Key empty the player's record, send the input and return what was recorded. Where nothing may
 * happen, a case lets the loop run for a while and then finds the record still empty. The order of
 * steps matters within a case, since the film, the volume and the window mode stay as the step
 * before left them.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <cwchar>
#include <tuple>

#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "tests/cards/CardPage.h"
#include "tests/desktop/ScreenReader.h"
#include "tests/player-ui/FakePlayer.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"

namespace {

// In screen coordinates. Positions of controls count from the window's corner, so left and top are
// added before the mouse goes there.
constexpr ui::UiRect kPlace{100, 50, 1380, 770};

// The cover over a plain window, with a film of ten minutes.
struct Cover {
    explicit Cover(CardPage& page) : screen(page.screen)
    {
        // One player serves every Cover of the process. What a case leaves in fields that are not
        // set below, such as subtitles or volume, is still there for the next one.
        static auto& fake = *new FakePlayer; // the threads outlive the test
        player = &fake;
        CInterfaceComponent::GetInstance().Register("player", player);
        window = player->cover = new CPlayerSimplifiedCoverWindow;
        window->Create(page.window->GetHWND(), L"cover", WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0, true);
        platform::SetWindowPos(window->GetHWND(), nullptr, kPlace.left, kPlace.top, kPlace.GetWidth(),
                               kPlace.GetHeight(), SWP_NOZORDER);
        window->SetTitle(L"The Lantern Line · Episode 7");
        player->info.definitions = {{"QUIBO_HD", "720P", false}, {"QUIBO_LD", "360P", false}};
        player->rate = 1;
        player->SetState(PLAY_STATE_PLAYING);
        // Two minutes into ten, both in milliseconds. The seek bar case reads its 02:00 from here.
        window->SetPosition(120'000, 600'000);
        window->SetVolume(70);
        platform::ShowWindow(window->GetHWND(), SW_SHOW);
        platform::SetFocus(window->GetHWND());
        // It is there when it feels the mouse.
        desktop::WaitUntil([&] { return Point(L"play_ctrl") && Find(L"play_ctrl")->GetState() == ui::kHot; }, 60000);
    }
    ~Cover()
    {
        // Cleared first, because the player lives on and calls the cover through this pointer
        // whenever it is not null.
        player->cover = nullptr;
        platform::DestroyWindow(window->GetHWND());
    }

    ui::Control* Find(const wchar_t* name) const { return window->FindControl(name); }
    // A point at the fraction x of the control's width and half its height, on the screen. For a
    // control that starts at 100 and is 400 wide, x = 0.25 gives 100 + 100 + 100 = 300.
    POINT At(const wchar_t* name, double x = 0.5) const
    {
        const ui::UiRect place = Find(name)->GetPos();
        return {kPlace.left + place.left + static_cast<int>(place.GetWidth() * x), kPlace.top + place.GetCenter().y};
    }
    // The bars may have gone while a busy machine did something else.
    void Wake()
    {
        platform::SendMessage(window->GetHWND(), WM_SHOWWINDOW, 1, 0);
        // Callers ask At for positions right after this, without running the loop, so the painting
        // is not left for later.
        window->Paint();
    }
    bool Point(const wchar_t* name) // always true; each time the mouse moves a little
    {
        Wake();
        const POINT place = At(name);
        // The added pixel is 1, 0, 1 and so on, so a mouse that already rests on the control still
        // moves.
        screen.MoveMouse({place.x, place.y + ++moves % 2});
        desktop::RunFor(50);
        return true;
    }
    // Returns with the first thing recorded; what comes later stays in the record for the next
    // Take. The result of the wait is not looked at: if nothing comes in time the string is empty,
    // and the caller's comparison fails.
    std::string Click(const wchar_t* name, double x = 0.5)
    {
        player->Take();
        Wake();
        screen.Click(At(name, x));
        desktop::WaitUntil([&] { return !player->done.empty(); });
        return player->Take();
    }
    // Works like Click but does not wake the bars, so a key is tried with the bars as they happen
    // to be.
    std::string Key(const char* name)
    {
        player->Take();
        screen.Key(name);
        desktop::WaitUntil([&] { return !player->done.empty(); });
        return player->Take();
    }

    desktop::Desktop& screen;
    int moves = 0;
    FakePlayer* player;
    CPlayerSimplifiedCoverWindow* window;
};

} // namespace

TEST_CASE("Every control of the bar and every key does its work")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        // The rows build on one another. The first click pauses the playing film, so the second
        // starts it; mute is followed by sound, and full screen by window.
        const std::pair<const wchar_t*, const char*> clicks[] = {
            {L"play_ctrl", "pause"},
            {L"play_ctrl", "start"},
            {L"picture", "pause"},
            {L"skip_ctrl", "next"},
            {L"volume_ctrl", "mute"},
            {L"volume_ctrl", "sound"},
            {L"full_screen_ctrl", "full screen"},
            {L"full_screen_ctrl", "window"},
            {L"hide_side_bar_btn", "hide side bar"},
        };
        for (const auto& [control, effect] : clicks) {
            CAPTURE(effect);
            CHECK(cover.Click(control) == effect);
        }
        cover.Wake();
        cover.screen.DoubleClick(cover.At(L"full_screen_ctrl"));
        desktop::WaitUntil([&] { return !cover.player->done.empty(); });
        // Time for a second effect to show itself. If both clicks counted, the record would read
        // "full screen, window".
        desktop::RunFor(200);
        CHECK(cover.player->Take() == "full screen");
        CHECK(cover.Key("Escape") == "window");
        cover.player->Take();
        cover.screen.MoveMouse(cover.At(L"picture"));
        desktop::RunFor(600);
        // One click on the picture pauses or starts the film. "full screen" alone shows that the
        // first half of the double click was not taken for one as well.
        cover.screen.DoubleClick(cover.At(L"picture"));
        desktop::WaitUntil([&] { return !cover.player->done.empty(); });
        desktop::RunFor(600); // and no click after it
        CHECK(cover.player->Take() == "full screen");

        // Begins in full screen with the film paused by the click on the picture above, hence
        // window and then start. The volume goes from 70 to 80 and back, in steps of 10.
        const std::pair<const char*, const char*> keys[] = {
            {"Escape", "window"},    {"space", "start"},  {"space", "pause"},    {"Left", "seek by -15"},
            {"Right", "seek by 15"}, {"Up", "volume 80"}, {"Down", "volume 70"},
        };
        for (const auto& [key, effect] : keys) {
            CAPTURE(key);
            CHECK(cover.Key(key) == effect);
        }
        // The last space of the table left the film paused.
        cover.player->SetState(PLAY_STATE_PLAYING);
        // Held, it plays faster, and letting go does not jump.
        cover.screen.HoldKey("Right");
        // The whole record is compared, so a seek by 15 before the faster speed would fail too.
        // 300 is the rate 3 times a hundred.
        CHECK(desktop::WaitUntil([&] { return cover.player->done == "speed 300"; }));
        cover.screen.ReleaseKey("Right");
        desktop::WaitUntil([&] { return cover.player->done != "speed 300"; });
        CHECK(cover.player->Take() == "speed 300, speed 100");

        // It came from the side bar, and was let go in another program.
        cover.window->OnPlayerKeyDown(VK_RIGHT);
        // A second key down with no key up between them is what a held key sends.
        cover.window->OnPlayerKeyDown(VK_RIGHT);
        // No key up ever arrives here. The next report of the position finds the key no longer
        // held and brings the speed back to 100.
        cover.window->SetPosition(121'000, 600'000);
        CHECK(cover.player->Take() == "speed 300, speed 100");
    });
}

TEST_CASE("By the keyboard alone: controls, lists, full screen")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        const auto focus = [&] { return cover.window->GetFocusControl(); };
        // Presses Tab until the named control has the focus. The focus may be null at first, and a
        // Tab that moves nothing ends the case at the REQUIRE, so the loop cannot spin on the same
        // control.
        const auto tab_to = [&](const wchar_t* name) {
            while (!focus() || focus()->GetName() != name) {
                const ui::Control* before = focus();
                cover.screen.Key("Tab");
                REQUIRE(desktop::WaitUntil([&] { return focus() != before; }));
            }
        };
        tab_to(L"skip_ctrl");
        CHECK(cover.Key("space") == "next"); // and no pause

        tab_to(L"speed_ctrl");
        auto* speeds = dynamic_cast<ui::Box*>(cover.Find(L"speed_popup"));
        // Return opens the list on entry 3, the speed that is on. Down and Tab each go one
        // further, to 4 and 5, and Up goes back to 4.
        const std::pair<const char*, std::size_t> moves[] = {{"Return", 3}, {"Down", 4}, {"Tab", 5}, {"Up", 4}};
        for (const auto& [key, choice] : moves) {
            CAPTURE(key);
            cover.screen.Key(key);
            // Without the first test, no focus and a null entry would count as equal.
            CHECK(desktop::WaitUntil([&] { return focus() && focus() == speeds->GetItemAt(choice); }));
        }
        CHECK(cover.player->Take().empty()); // the volume is as it was
        cover.screen.Key("Escape");
        // Escape closes just the list and hands the focus back to the button that opened it, from
        // where Return can open it again.
        CHECK(desktop::WaitUntil([&] { return !speeds->IsVisible() && focus() == cover.Find(L"speed_ctrl"); }));

        cover.screen.Key("Return");
        REQUIRE(desktop::WaitUntil([&] { return focus() && focus() == speeds->GetItemAt(3); })); // the one that is on
        // From entry 3 to entry 2, which stands for 125.
        cover.screen.Key("Up");
        CHECK(cover.Key("Return") == "speed 125");
        REQUIRE(cover.Key("space") == "pause"); // and no list

        cover.window->SetSidebarShown(false); // which has buttons of its own
        tab_to(L"max_player_btn");
        cover.window->OnMaxRestoreClick(L"max_player_btn");
        // The button that was pressed gives way to its counterpart, and the focus has to pass to
        // that one.
        CHECK(desktop::WaitUntil([&] { return focus() == cover.Find(L"restore_player_btn"); }));

        tab_to(L"full_screen_ctrl");
        CHECK(cover.Key("Return") == "full screen");
        // FakePlayer changes the cover's mode in the same call that records "full screen", so this
        // needs no wait. With no focus left, Escape means the window again.
        CHECK(!focus()); // the bars would stay for it
        CHECK(cover.Key("Escape") == "window");
    });
}

TEST_CASE("While a screen reader runs, the control that has the focus keeps it, however long the keys rest")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        const auto focus = [&] { return cover.window->GetFocusControl(); };
        ui::UiResources::SetUIAutomationEnabled(true);
        {
            // The inner block is the life of the reader: at its end the Listener is destroyed, and
            // the focus may then go.
            const desktop::Listener reader;
            REQUIRE(desktop::WaitUntil([] { return ui::AccessibilityBridge::IsHeard(); }));
            // The focus is moved by direct calls, with no Tab key involved; a call that fails ends
            // the case.
            while (!focus() || focus()->GetName() != L"full_screen_ctrl")
                REQUIRE(cover.window->MoveFocusByTab(true));
            cover.player->Take();
            // Far longer than the three seconds after which the bars hide from a resting mouse.
            desktop::RunFor(14'000);
            CHECK(cover.Key("Return") == "full screen");
            // The same button takes both presses. Without a reader the focus is dropped on
            // entering full screen, and this second Return would not reach it.
            CHECK(cover.Key("Return") == "window");
        }
        // It has gone, and the keys mean the film again.
        CHECK(desktop::WaitUntil([&] { return !focus(); }, 20'000));
    });
}

TEST_CASE("The seek bar shows the time under the mouse and seeks when it is let go")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        const auto* time = dynamic_cast<const ui::Label*>(cover.Find(L"time_now"));
        CHECK(time->GetText() == L"02:00");
        CHECK(desktop::WaitUntil([&] { return cover.Point(L"seek_bar") && cover.Find(L"seek_time")->IsVisible(); }));
        // Half of 600000 ms is 300000, which FakePlayer writes in seconds.
        CHECK(cover.Click(L"seek_bar", 0.5) == "seek 300");

        cover.player->Take();
        cover.Wake();
        cover.screen.MoveMouse(cover.At(L"seek_bar", 0.25));
        cover.screen.Press();
        // Three quarters of 600 s is 450 s, or 07:30. The checks below compare only the minutes,
        // and later only the first digit of the seconds, so the exact pixel does not matter.
        cover.screen.MoveMouse(cover.At(L"seek_bar", 0.75));
        CHECK(desktop::WaitUntil([&] { return time->GetText().starts_with(L"07:"); }));
        cover.window->SetPosition(121'000, 600'000); // the film goes on meanwhile
        // The report of 121 s would read 02:01; while the bar is dragged the label stays with the
        // mouse.
        CHECK(time->GetText().starts_with(L"07:"));
        CHECK(cover.player->done.empty());
        cover.screen.Release();
        CHECK(desktop::WaitUntil([&] { return cover.player->done.starts_with("seek 4"); }));

        cover.window->SetPosition(121'000, 0); // a film that loads has no length yet
        cover.Wake();
        // With a length of 0 a place on the bar stands for no time. The click on the next control
        // shows that the window still answers afterwards.
        cover.screen.Click(cover.At(L"seek_bar"));
        CHECK(cover.Click(L"full_screen_ctrl") == "full screen");
    });
}

TEST_CASE("Lists of the bar offer what there is")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        channel::SubTitleStruct subtitle;
        // Two entries share a language and differ only in their file, so a choice made by language
        // alone would pick the wrong one.
        for (const auto& [language, file] : {std::pair("English", "en"), {"Español", "es"}, {"Español", "es-MX"}}) {
            subtitle.language = language;
            subtitle.subtitlingUrl = file;
            subtitle.trackId = static_cast<int>(cover.player->subtitles.size()); // the player shows the first
            cover.player->subtitles.push_back(subtitle);
        }
        CEventBus::Instance().NotifyNumber(EVENT_ID_SUBTITLES_CHANGED, 0);
        desktop::RunFor(200);
        // Both numbers are places in the popup. In the subtitle list place 0 turns subtitles off,
        // so the third subtitle, es-MX, is at 3. The last row again finds 1 chosen, because
        // FakePlayer only writes down a selected subtitle and changes nothing.
        struct {
            const wchar_t* button;
            const wchar_t* popup;
            std::size_t chosen; // before
            std::size_t choice;
            const char* effect;
        } const lists[] = {
            {L"definition_ctrl", L"definition_popup", 0, 1, "QUIBO_LD"},
            {L"speed_ctrl", L"speed_popup", 3, 2, "speed 125"},
            {L"subtitle_box", L"subtitle_popup", 1, 3, "subtitle es-MX"},
            {L"subtitle_box", L"subtitle_popup", 1, 0, "subtitle mode 2"},
        };
        for (const auto& list : lists) {
            CAPTURE(list.effect);
            cover.Wake();
            cover.screen.Click(cover.At(list.button));
            auto* popup = dynamic_cast<ui::Box*>(cover.Find(list.popup));
            // A popup can be visible before it has been laid out, and its entries would then have
            // no usable place to click.
            REQUIRE(desktop::WaitUntil([&] { return popup->IsVisible() && popup->GetHeight() > 0; }));
            desktop::RunFor(100);
            for (int i = 0; i < popup->GetCount(); ++i) {
                CAPTURE(i);
                // The check goes through the automation provider, so it sees the chosen entry as a
                // screen reader would be told of it. Every other entry must report that it is off.
                ui::UIAControlProvider* item = popup->GetItemAt(static_cast<std::size_t>(i))->GetUIAProvider();
                CHECK(item->IsToggledOn() == (i == static_cast<int>(list.chosen)));
            }
            const ui::CPoint choice = popup->GetItemAt(list.choice)->GetPos().GetCenter();
            cover.player->Take();
            cover.screen.Click({kPlace.left + choice.x, kPlace.top + choice.y});
            CHECK(desktop::WaitUntil([&] { return cover.player->done == list.effect; }));
            CHECK(!popup->IsVisible());
        }
        // Subtitles may come while their list is open.
        cover.Wake();
        cover.screen.Click(cover.At(L"subtitle_box"));
        const auto* languages = dynamic_cast<ui::Box*>(cover.Find(L"subtitle_popup"));
        CHECK(desktop::WaitUntil([&] { return languages->IsVisible(); }));
        cover.player->subtitles.push_back(subtitle);
        CEventBus::Instance().NotifyNumber(EVENT_ID_SUBTITLES_CHANGED, 0);
        // Four subtitles and the entry that turns them off. The variable still holds es-MX from
        // the loop, so that one is now listed twice.
        CHECK(languages->GetCount() == 5);
        // Another stream of the film has none yet.
        const auto all = std::exchange(cover.player->subtitles, {});
        CEventBus::Instance().NotifyNumber(EVENT_ID_SUBTITLES_CHANGED, 0);
        // An empty list is passed over: the button stays, and so do the five entries from before.
        CHECK(cover.Find(L"subtitle_box")->IsVisible());
        CHECK(languages->GetCount() == 5);
        cover.player->subtitles = all;
        // However many there are, all can be reached.
        cover.player->subtitles.resize(40, subtitle);
        CEventBus::Instance().NotifyNumber(EVENT_ID_SUBTITLES_CHANGED, 0);
        cover.window->Paint();
        CHECK(languages->GetCount() == 41);
        // Forty-one entries could reach past the upper edge of the window, where no mouse gets to
        // them.
        CHECK(languages->GetPos().top >= 0);

        // A click beside a list closes it, and does not stop the film.
        cover.Wake();
        cover.screen.Click(cover.At(L"speed_ctrl"));
        CHECK(desktop::WaitUntil([&] { return cover.Find(L"speed_popup")->IsVisible(); }));
        cover.player->Take();
        cover.screen.Click(cover.At(L"picture"));
        CHECK(desktop::WaitUntil([&] { return !cover.Find(L"speed_popup")->IsVisible(); }));
        // A click on the picture is held back in case a second one follows, so an unwanted pause
        // would come only during this time.
        desktop::RunFor(600);
        CHECK(cover.player->Take().empty());

        // A list stands above its button, which full screen moves.
        cover.Wake();
        cover.screen.Click(cover.At(L"speed_ctrl"));
        CHECK(desktop::WaitUntil([&] { return cover.Find(L"speed_popup")->IsVisible(); }));
        cover.window->SetWindowMode(DISPLAY_MODE_FULL_SCREEN);
        CHECK(!cover.Find(L"speed_popup")->IsVisible());
    });
}

TEST_CASE("The bars hide three seconds after the mouse has come to rest, and leave the film as it is")
{
    CardPage::Run([](CardPage& page) {
        // The page lies behind the cover. Where the cover draws nothing, this colour is what the
        // screen shows, and the checks below look for it.
        page.window->GetRoot()->SetBkColor(L"#FF506070");
        Cover cover(page);
        // Taken before the mouse moves, so the measured time can be longer than the rest of the
        // mouse but not shorter. 2900 leaves a little room below three seconds.
        const auto start = std::chrono::steady_clock::now();
        cover.Wake();
        cover.screen.MoveMouse(cover.At(L"picture"));
        const ui::Control* bar = cover.Find(L"ctrl_bar");
        CHECK(desktop::WaitUntil([&] { return !bar->IsVisible(); }));
        CHECK(std::chrono::steady_clock::now() - start > std::chrono::milliseconds(2900));
        // One place each in the title line, the picture and the lower bar.
        for (const POINT place : {cover.At(L"cover_title"), cover.At(L"picture"), cover.At(L"play_ctrl")})
            CHECK(
                desktop::WaitUntil([&] { return desktop::IsNear(cover.screen.ColorAt(place.x, place.y), 0x506070); }));
        // The mouse ends at 0.5, where it was before, so comparing only its place would miss that
        // it moved.
        for (const double there_and_back : {0.4, 0.5}) // before the window looks where the mouse is
            cover.screen.MoveMouse(cover.At(L"picture", there_and_back));
        CHECK(desktop::WaitUntil([&] { return bar->IsVisible(); }));

        // Who has used one of these leans back with the mouse still there.
        const std::pair<const wchar_t*, const wchar_t*> opening_by_itself[] = {{L"seek_bar", L"seek_time"},
                                                                               {L"volume_ctrl", L"volume_popup"}};
        for (const auto& [control, opened] : opening_by_itself) {
            CHECK(desktop::WaitUntil([&] { return cover.Point(control) && cover.Find(opened)->IsVisible(); }));
            // What opened under the mouse must not keep the bars up: the mouse rests on the
            // control, and they go all the same.
            CHECK(desktop::WaitUntil([&] { return !bar->IsVisible(); }));
        }
    });
}

TEST_CASE("Skipping is offered by position, until it is declined")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        // Gives the text offered at a position, or an empty one if the label is hidden, whatever
        // text it may still hold.
        const auto offer_at = [&](int position) {
            cover.window->SetPosition(position, 600'000);
            const auto* text = dynamic_cast<const ui::Label*>(cover.Find(L"skip_tip_text"));
            return text->IsVisible() ? text->GetText() : L"";
        };
        // The titles run from 5 s to 20 s, the credits begin at 580 s, and episode 8 follows. The
        // start of a span belongs to it and its end does not: 5000 offers the titles and 20000 no
        // longer does.
        cover.window->SetSkipMarks({5000, 20000, 580'000, 8});
        const std::pair<int, const wchar_t*> offers[] = {
            {4999, L""}, {5000, L"Opening titles"}, {20000, L""}, {579'999, L""}, {580'000, L"Next: episode 8"}};
        for (const auto& [position, text] : offers)
            CHECK(offer_at(position) == text);
        cover.window->Paint();
        // The last position tried was 580000, so the button stands for the credits.
        CHECK(cover.Click(L"skip_tip_btn") == "skip credits");

        offer_at(6000);
        cover.Find(L"skip_tip_close")->Activate();
        // Declining at 6 s silences the titles for the rest of their span, but not the credits at
        // the other end.
        CHECK(offer_at(7000).empty());
        CHECK(!offer_at(590'000).empty());
        cover.window->SetWindowMode(DISPLAY_MODE_SMALL_WINDOW);
        CHECK(offer_at(590'000).empty());
        cover.window->SetWindowMode(DISPLAY_MODE_NORMAL);
        cover.window->SetSkipMarks({0, 0, 580'000, 0}); // the last episode
        // With no next episode the credits offer nothing, and titles from 0 to 0 are an empty
        // span, so position 0 lies outside it.
        CHECK((offer_at(0) + offer_at(590'000)).empty());

        // The titles end just when the mouse comes.
        cover.window->SetSkipMarks({5000, 20000, 0, 0});
        CHECK(!offer_at(19'000).empty());
        cover.Point(L"skip_tip_btn");
        // Past the end of the titles at 20000, yet the offer stays while the mouse is on it, so
        // that it does not vanish under a click.
        CHECK(!offer_at(20'100).empty());
        cover.player->Take();
        cover.screen.Click(cover.At(L"skip_tip_btn"));
        CHECK(desktop::WaitUntil([&] { return !cover.Find(L"skip_tip")->IsVisible(); }));
        // Long enough for a click on the picture to take effect. The late click must neither skip
        // nor fall through to the film as a pause.
        desktop::RunFor(600);
        CHECK(cover.player->Take().empty());
    });
}

TEST_CASE("All of the title line moves the window; in full screen it belongs to the picture")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        for (const int mode : {DISPLAY_MODE_NORMAL, DISPLAY_MODE_NO_SIDEBAR, DISPLAY_MODE_FULL_SCREEN}) {
            const bool is_full_screen = mode == DISPLAY_MODE_FULL_SCREEN;
            cover.window->SetWindowMode(mode);
            cover.window->Paint();
            for (const int y : {1, 24, 46}) {
                CAPTURE(mode);
                CAPTURE(y);
                // WM_NCHITTEST carries screen coordinates, hence kPlace; FindControlAt below
                // counts from the window's corner. For HTCAPTION the system itself drags the
                // window.
                const LRESULT hit =
                    cover.window->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(kPlace.left + 500, kPlace.top + y));
                CHECK(hit == (is_full_screen ? HTCLIENT : HTCAPTION));
            }
            // Compares two truths: the picture is found at this place in full screen and in no
            // other mode.
            CHECK((cover.window->FindControlAt({500, 4}) == cover.Find(L"picture")) == is_full_screen);
        }
    });
}

TEST_CASE("A double click keeps the player on top and pauses the small window, but goes on by two episodes")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        cover.window->SetSidebarShown(false); // which has these buttons otherwise
        // The first and last of these switch something, and a second click would undo the first,
        // so a double click counts once. Going on adds up, so both clicks count.
        const std::tuple<int, const wchar_t*, const char*> buttons[] = {
            {DISPLAY_MODE_NO_SIDEBAR, L"player_topmost_open_btn", "player_topmost_open_btn"},
            {DISPLAY_MODE_NO_SIDEBAR, L"skip_ctrl", "next, next"},
            {DISPLAY_MODE_SMALL_WINDOW, L"small_window_pause", "small_window_pause"},
        };
        for (const auto& [mode, button, effect] : buttons) {
            cover.window->SetWindowMode(mode);
            cover.Wake();
            cover.screen.DoubleClick(cover.At(button));
            desktop::WaitUntil([&] { return !cover.player->done.empty(); });
            desktop::RunFor(300);
            CHECK(cover.player->Take() == effect);
        }
    });
}

TEST_CASE("The small window has few buttons, and ends in one after a trial")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        cover.window->SetWindowMode(DISPLAY_MODE_SMALL_WINDOW);
        desktop::RunFor(300);
        CHECK(!cover.Find(L"play_ctrl")->IsVisible());
        // FakePlayer records the name of the button. Copying it letter by letter into a narrow
        // string works because the names are plain ASCII.
        for (const wchar_t* button : {L"small_window_pause", L"small_window_restore", L"small_window_close"})
            CHECK(cover.Click(button) == std::string(button, button + std::wcslen(button)));
        cover.window->ShowExitSmallWindow(true);
        // Longer than the three seconds after which the bars would otherwise be gone.
        desktop::RunFor(4000); // it does not hide: there is nothing else to see
        CHECK(cover.Find(L"exit_small_window")->IsVisible());
        CHECK(!cover.Find(L"small_window_pause")->IsVisible());
        CHECK(cover.Click(L"exit_small_window") == "exit_small_window");
    });
}

TEST_CASE("What was begun on one film does nothing to the next; one that comes by itself is deaf at first")
{
    CardPage::Run([](CardPage& page) {
        Cover cover(page);
        const auto begins = [&] { cover.window->BeginPlay(true); };
        const auto done = [&] {
            desktop::RunFor(600); // a click on the picture waits for a second one
            return cover.player->Take();
        };
        // A cast to a reference throws if the control is of another type, which ends the case
        // here.
        auto& seek_bar = dynamic_cast<CPlayerSeekBar&>(*cover.Find(L"seek_bar"));
        cover.Wake();
        cover.screen.MoveMouse(cover.At(L"seek_bar"));
        cover.screen.Press();
        REQUIRE(desktop::WaitUntil([&] { return seek_bar.IsDragged(); }));
        begins();
        // Checked without running the loop: BeginPlay itself has to end the drag. The move and the
        // release that follow then belong to nothing and must not seek.
        CHECK_FALSE(seek_bar.IsDragged());
        cover.screen.MoveMouse(cover.At(L"seek_bar", 0.7));
        cover.screen.Release();
        CHECK(done() == "");

        const HWND window = cover.window->GetHWND();
        // SendMessage returns only when the window has handled the message, so these clicks follow
        // the start of a film at once, without the delays of a real mouse. The places count from
        // the window's corner.
        const auto click = [&](const wchar_t* control) {
            cover.Wake();
            const ui::CPoint place = cover.Find(control)->GetPos().GetCenter();
            platform::SendMessage(window, WM_LBUTTONDOWN, 0, MAKELPARAM(place.x, place.y));
            platform::SendMessage(window, WM_LBUTTONUP, 0, MAKELPARAM(place.x, place.y));
        };
        const auto press = [&](UINT message) { platform::SendMessage(window, message, VK_SPACE, 0); };
        click(L"picture");
        // When the next film begins, a click is still waiting for its second and a key is still
        // down. Neither may pause the new film, not even when the key comes up.
        press(WM_KEYDOWN);
        begins();
        press(WM_KEYUP);
        CHECK(done() == "");

        ShowByItself(begins);
        click(L"skip_ctrl");
        press(WM_KEYDOWN);
        press(WM_KEYUP);
        CHECK(done() == "");
        // The check above let 600 ms go by, and after that the cover listens again.
        click(L"skip_ctrl");
        CHECK(done() == "next");
        begins(); // the viewer's own choice hears at once
        click(L"skip_ctrl");
        CHECK(done() == "next");
    });
}
