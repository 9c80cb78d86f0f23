/*
 * Drives the side bar and the offer at the end of a trial without a real player. A Sidebar signs
 * the viewer in, fetches an album from the service and opens the window; a test then changes the
 * details, calls Show, and reads the controls by name. What the side bar asks of the player is
 * noted by the fake one, and Take hands it over, so a test empties it before the step that it
 * wants to judge. Player and viewer are shared by the tests, while details and window belong to
 * one Sidebar.
 */
#include <doctest/doctest.h>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/player/TryWatchEndWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/cards/CollectCheckBox.h"
#include "tests/cards/CardPage.h"
#include "tests/player-ui/FakePlayer.h"
#include "tests/support/FakeViewer.h"
#include "uikit/controls/TabBox.h"

namespace {

// The side bar of an album that the service has, for a viewer who is signed in.
struct Sidebar {
    explicit Sidebar(CardPage& page)
    {
        static auto& fake_player = *new FakePlayer; // the threads outlive the test
        player = &fake_player;
        viewer = &FakeViewer::Get();
        CInterfaceComponent::GetInstance().Register("player", player);
        viewer->SignIn(page.service);

        const channel::ChannelPageStruct data = CardPage::AskForPage();
        const channel::AlbumStruct& album = data.recommendItems.at(1).recommendContentVOList.at(0);
        std::string answer;
        // The answer comes through a callback that writes into a local variable, so the
        // constructor has to wait here before it parses or returns.
        CDataCenter::GetInstance().RequestDramaDetail(viewer->token, album.category, std::to_string(album.id),
                                                      [&](const std::string& text) { answer = text; });
        desktop::WaitUntil([&] { return !answer.empty(); });
        detail = channel::drama_parser::ParseDetail(answer);
        REQUIRE(!detail.episodeVo.empty());

        window = new CPlayerSidebarWindow;
        window->Create(page.window->GetHWND(), L"side bar", WS_POPUP, 0, false);
        platform::SetWindowPos(window->GetHWND(), nullptr, 0, 0, 320, 850, SWP_NOZORDER);
        platform::ShowWindow(window->GetHWND(), SW_SHOW);
    }
    ~Sidebar() { platform::DestroyWindow(window->GetHWND()); }

    // Makes an album of any size out of the first episode that the service gave, so that one must
    // still be there. All copies are marked as paid and numbered from one: a count of 3 gives e1,
    // e2 and e3.
    void SetEpisodeCount(int count)
    {
        channel::EpisodeStruct episode = detail.episodeVo.front();
        episode.paidMode = 1;
        detail.episodeVo.assign(static_cast<std::size_t>(count), episode);
        for (int i = 0; i < count; ++i) {
            detail.episodeVo[static_cast<std::size_t>(i)].seriesNo = i + 1;
            detail.episodeVo[static_cast<std::size_t>(i)].id = "e" + std::to_string(i + 1);
        }
    }
    // Call it after changing the details, for the window gets them here and not before. Painting
    // at once settles the layout, so that sizes and positions can be read straight away.
    void Show(const std::string& playing)
    {
        window->SetDramaDetail(detail, playing);
        window->ShowAlbum(viewer->is_vip);
        window->Paint();
    }
    template <class Type = ui::Box>
    Type* Find(const wchar_t* name) const
    {
        // Gives null when the control is of another type than the one asked for, as a plain
        // ui::Control is not a ui::Box.
        return dynamic_cast<Type*>(window->FindControl(name));
    }
    ui::Button* Episode(const wchar_t* list, std::size_t index) const
    {
        return dynamic_cast<ui::Button*>(Find(list)->GetItemAt(index));
    }

    FakePlayer* player;
    FakeViewer* viewer;
    channel::DramaDetailStruct detail;
    CPlayerSidebarWindow* window;
};

} // namespace

TEST_CASE("Episodes: three rows, all of them in pages, a mark on what needs membership")
{
    CardPage::Run([](CardPage& page) {
        Sidebar bar(page);
        struct {
            int episodes;
            int height;
            bool has_more;
            // One row is 59 high and three are 177. Fifteen episodes just fill three rows, so the
            // sixteenth brings the button for all of them, while the height stays.
            int pages;
        } const cases[] = {{1, 59, false, 1}, {15, 177, false, 1}, {16, 177, true, 1}, {120, 177, true, 3}};
        for (const auto& expected : cases) {
            CAPTURE(expected.episodes);
            bar.SetEpisodeCount(expected.episodes);
            bar.Show("e1");
            CHECK(bar.Find(L"selector_episode_list")->GetFixedHeight() == expected.height);
            CHECK(bar.Find<ui::Control>(L"selector_show_all_episodes")->IsOwnVisible() == expected.has_more);
            CHECK(bar.Find(L"all_episodes_client")->GetCount() == expected.pages);
        }

        // The list was shown with e1 playing. Moving on to e112 must give the first button its
        // number back, take the number from button 111, as the index counts from zero, and turn to
        // the last of the three pages.
        bar.window->SetPlayingEpisode("e112");
        CHECK(bar.window->GetPlayingEpisode()->seriesNo == 112);
        CHECK(bar.Episode(L"selector_episode_list", 0)->GetText() == L"1");
        CHECK(bar.Episode(L"selector_episode_list", 111)->GetText().empty());
        CHECK(bar.Find<ui::TabBox>(L"all_episodes_client")->GetCurSel() == 2);

        ui::Button* second = bar.Episode(L"selector_episode_list", 1);
        // The mark is the button's foreground image. It must go as soon as the viewer becomes a
        // member, without showing the album again.
        CHECK(!second->GetForeStateImage(ui::kNormal).empty());
        bar.viewer->is_vip = true;
        bar.window->SetVipState(true);
        CHECK(second->GetForeStateImage(ui::kNormal).empty());

        bar.window->SetDramaDetail({}, {}); // the buttons do not need the old details
        // Throws away what the player was asked before, so that the next Take tells of this press
        // alone.
        bar.player->Take();
        second->Activate();
        CHECK(bar.player->Take() == "episode e2");
    });
}

TEST_CASE("The space key presses what Tab has reached, not what the mouse has clicked")
{
    CardPage::Run([](CardPage& page) {
        Sidebar bar(page);
        bar.SetEpisodeCount(3);
        bar.Show("e1");
        const auto plays = [&](const char* episode) {
            return desktop::WaitUntil([&] { return bar.player->Take() == episode; });
        };
        const auto* second = bar.Episode(L"selector_episode_list", 1);
        platform::SetFocus(bar.window->GetHWND());
        // Goes on by Tab, as a viewer would, because focus that came by Tab is treated differently
        // from focus that came by a click.
        while (bar.window->GetFocusControl() != second)
            bar.window->MoveFocusByTab(true, bar.window->GetRoot());
        bar.player->Take();
        page.screen.Key("space");
        CHECK(plays("episode e2"));

        // The list may be scrolled, and the click needs a place on the screen, so the button's
        // centre is taken with the scroll offset and then converted from the window's coordinates.
        const ui::CPoint third = bar.Episode(L"selector_episode_list", 2)->GetPosWithScrollOffset().GetCenter();
        page.screen.Click(platform::ClientToScreen(bar.window->GetHWND(), {third.x, third.y}));
        CHECK(plays("episode e3"));
        page.screen.Key("space"); // it is the film's
        // That nothing happens can't be waited for, so the test gives a wrong press half a second
        // to show itself.
        desktop::RunFor(500);
        CHECK(bar.player->Take().empty());
    });
}

TEST_CASE("Related series begin with the one that plays, which takes no click")
{
    CardPage::Run([](CardPage& page) {
        Sidebar bar(page);
        // The playing series goes in last, so that it comes first only if the side bar puts it
        // there. The first id is above 4,294,967,295, the most that 32 bits hold; cut down to them
        // it would turn into 705,032,704.
        for (const std::uint64_t id :
             {std::uint64_t{5'000'000'000}, std::uint64_t{12}, std::uint64_t{std::stoull(bar.detail.id)}}) {
            channel::RefDramaStruct drama;
            drama.id = id;
            drama.category = 1;
            bar.detail.refList.push_back(drama);
        }
        bar.Show(bar.detail.episodeVo[0].id);
        auto* related = bar.Find(L"selector_relation_box");
        REQUIRE(related->GetCount() >= 3);
        CHECK(bar.Find<ui::Control>(L"selector_show_all_relation")->IsOwnVisible());
        const auto click = [&](std::size_t index) {
            // Empties the player's notes, presses the poster and gives the request time to arrive,
            // so that the result belongs to this one press.
            bar.player->Take();
            dynamic_cast<ui::Box*>(related->GetItemAt(index))->FindSubControl(L"poster")->Activate();
            desktop::RunFor(200);
            return bar.player->Take();
        };
        CHECK(click(0).empty());
        // The order of the two others is left open, so both are pressed and the wanted request may
        // come from either.
        const std::string other = click(1) + click(2);
        CHECK(other.find("play 5000000000 from 播放器相关系列") != std::string::npos);
    });
}

TEST_CASE("An album that is yet to come shows who waits for it")
{
    CardPage::Run([](CardPage& page) {
        Sidebar bar(page);
        bar.detail.category = 1;
        bar.detail.updateInfo.updateStatus = 1;
        bar.detail.reserved = true;
        bar.detail.reserveNum = "1.2K";
        // There is no episode to play, hence the empty id.
        bar.Show({});
        CHECK(bar.Find(L"trailer_side_bar_box")->IsVisible());
        CHECK(bar.Find<ui::Label>(L"drama_subscribers_count")->GetText() == L"1.2K subscribed");
        CHECK(bar.Find<ui::Control>(L"unsubscribe")->IsOwnVisible());
        // Closing the description must lead back to the panel that was there before it, which here
        // is the one for a coming album and not the list of episodes.
        bar.window->SetPanel(CPlayerSidebarWindow::PANEL_SHORT_DESC);
        bar.Find<ui::Control>(L"player_short_desc_close")->Activate();
        CHECK(bar.Find(L"trailer_side_bar_box")->IsVisible());
    });
}

TEST_CASE("The heart changes when the service has taken the change")
{
    CardPage::Run([](CardPage& page) {
        Sidebar bar(page);
        bar.detail.collect = false;
        bar.Show({});
        auto* heart = bar.Find<BaseCollectCheckBox>(L"selector_collect");
        REQUIRE(heart->IsVisible());
        // The heart starts empty, so the first round fills it and the second empties it again.
        for (const bool collected : {true, false}) {
            heart->Activate();
            // Until the service answers, the heart keeps its old look and takes no press, so a
            // second request can't overtake the first.
            CHECK(heart->IsSelected() != collected);
            CHECK(!heart->IsEnabled());
            // Setting the old state for the same album must not end the wait, or the heart could
            // be pressed while its request is still on the way.
            heart->SetCollectState(bar.detail.id, 1, !collected); // the album is shown anew
            CHECK(!heart->IsEnabled());
            CHECK(desktop::WaitUntil([&] { return heart->IsSelected() == collected && heart->IsEnabled(); }));
        }
        heart->Activate(); // the answer comes when there is another album
        // The request was to collect the first album. Its late answer must neither fill the heart
        // of album 77 nor leave it disabled.
        heart->SetCollectState("77", 1, false);
        desktop::RunFor(800);
        CHECK(!heart->IsSelected());
        CHECK(heart->IsEnabled());

        // This question is asked while signed in, and its answer arrives when nobody is. The
        // answer must not bring back the heart that the second call hides.
        heart->RefreshCollectState();
        bar.viewer->token.clear(); // before the answer
        heart->RefreshCollectState();
        desktop::RunFor(800);
        CHECK(!heart->IsVisible());
        // Even a known state doesn't show the heart to somebody who is signed out.
        heart->SetCollectState(bar.detail.id, 1, true);
        CHECK(!heart->IsVisible());
    });
}

TEST_CASE("An offer at the end of a trial counts down and goes when it has ended")
{
    CardPage::Run([](CardPage& page) {
        auto* end = new CZimZimTryWatchEndWindow(CZimZimTryWatchEndWindow::NEEDS_VIP);
        end->Create(page.window->GetHWND(), L"end", WS_POPUP, 0);
        const ui::Control* offer = end->FindControl(L"expired_vip_box");
        pay::VipDiscountGoods goods;
        goods.marketGoodsId = 3;
        CardPage::AskForPage(); // its answer tells the service's time
        const std::uint64_t now = vip::GetServiceTime();
        // In milliseconds this is one day, two hours, three minutes and 4.9 seconds, which reads
        // 01:02:03:04. The last digit is left out of the comparison, so the test has almost five
        // seconds before the minutes change.
        constexpr std::uint64_t left = 86'400'000 + 2 * 3'600'000 + 3 * 60'000 + 4'900;
        goods.limitedTime = now + left;
        end->SetDiscountInfo(goods);
        CHECK(offer->IsOwnVisible());
        CHECK(dynamic_cast<ui::Label*>(end->FindControl(L"expired_vip_limit_time"))
                  ->GetText()
                  .starts_with(L"01:02:03:0"));
        // An offer that is already over hides at once and leaves its place to the plain text.
        goods.limitedTime = now - 1000;
        end->SetDiscountInfo(goods);
        CHECK(!offer->IsOwnVisible());
        CHECK(end->FindControl(L"trywatch_tip_text")->IsOwnVisible());
        // This one ends while it is shown, so the countdown itself has to hide it; no further call
        // does.
        goods.limitedTime = vip::GetServiceTime() + 700;
        end->SetDiscountInfo(goods);
        CHECK(desktop::WaitUntil([&] { return !offer->IsOwnVisible(); }));
        platform::DestroyWindow(end->GetHWND());
    });
}
