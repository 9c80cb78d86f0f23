#include <doctest/doctest.h>

#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/pingback/PingbackEvents.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/cards/BlockAlbumBox.h"
#include "ZQClient/ui/cards/FollowingBoxes.h"
#include "ZQClient/ui/cards/SubscribeAlbumBox.h"
#include "tests/cards/CardPage.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/MainWindow.h"
#include "tests/support/Player.h"

namespace {

// What the cards asked for, in one line each.
std::string done;

class Player : public EmptyPlayer {
    bool Play(const std::string& id, int category, const std::string& uuid, const PlaySourceInfo& source, int) override
    {
        CHECK(uuid.size() == 36);
        done += "play " + id + " " + std::to_string(category) + " from " + source.channelPrefix + "/" + source.channel;
        return true;
    }
    bool PlayFromHistory(const std::string& id, int, const std::string& episode, const std::string&,
                         const PlaySourceInfo&, int start, float rate, const std::string& definition) override
    {
        done += "go on with " + id + " " + episode + " at " + std::to_string(start);
        CHECK(definition.empty()); // the viewer's choice holds, not what another device showed
        CHECK(rate == (episode == "77" ? 1.5F : 0));
        return true;
    }
};

class Main : public EmptyMainWindow {
    void SelectComingSoonChannel() override { done += "coming soon"; }
    void SelectAllCategoryChannel() override { done += "categories"; }
    bool RequestZimZimVIPPayWndInfo(HWND, const PingbackModularClickEvent& entry, BeforePurchase, AfterPurchase,
                                    const pay::VipDiscountGoods&, const PreferentialKey&) override
    {
        done += "membership from " + entry.sourceChannel;
        return true;
    }
};

std::string Click(ui::Box& card, const wchar_t* control)
{
    done.clear();
    card.FindSubControl(control)->Activate();
    return done;
}

} // namespace

TEST_CASE("A click plays the album, from where the viewer stopped, or follows its link")
{
    CardPage::Run([](CardPage& page) {
        auto* card = new CBlockAlbumBox;
        page.list->Add(card);
        card->SetSourceChannel("Films");
        card->SetSourceChannelPrefix("3");
        channel::AlbumStruct album;
        album.id = 5'000'000'000; // more than 32 bits
        album.category = 1;
        card->SetAlbumData(album);
        CHECK(Click(*card, L"poster").empty()); // there is no player yet

        static auto& player = *new Player; // the threads outlive the test
        static auto& main = *new Main;
        CInterfaceComponent::GetInstance().Register("player", &player);
        CInterfaceComponent::GetInstance().Register("main", &main);
        CHECK(Click(*card, L"title") == "play 5000000000 1 from 3/Films");

        channel::HistoryAlbumStruct watched;
        watched.contentId = "5000000000";
        watched.contentEpisodeId = "77";
        watched.progress = 90;
        watched.rate = 1.5;
        watched.definition = "QUIBO_HD";
        watched.timestamp = 1000;
        CLocalData::GetInstance().GetWatchHistory().Put(watched);
        CHECK(Click(*card, L"poster") == "go on with 5000000000 77 at 90000");
        auto* banner = new CBannerBox;
        page.list->Add(banner);
        channel::BannerListStruct banners;
        banners.items.emplace_back().id = album.id;
        banner->SetBannerData(banners);
        CHECK(Click(*banner, L"banner_btn") == "go on with 5000000000 77 at 90000");

        // The service told the place of a followed title when the page was loaded. It may be another device's.
        auto* followed = new CFollowingAlbumBox;
        page.list->Add(followed);
        channel::FollowingDramaStruct drama{.contentId = 5'000'000'000, .category = 1, .contentEpisodeId = 78};
        drama.progress = 60;
        for (const auto& [time, effect] :
             {std::pair{1000, "go on with 5000000000 77 at 90000"}, {1001, "go on with 5000000000 78 at 60000"}}) {
            drama.timestamp = time;
            followed->SetDrama(drama);
            CHECK(Click(*followed, L"desc") == effect);
        }
        CLocalData::GetInstance().GetWatchHistory().Replace({});

        const std::pair<const char*, const char*> links[] = {
            {"pimpim://jump/inner/coming_soon", "coming soon"},
            {"pimpim://jump/inner/category", "categories"},
            {"pimpim://jump/inner/vip_charge", "membership from Films"},
            {"pimpim://jump/inner/Drama", ""},
            {"pimpim://jump/outer?url=file:///etc/passwd", ""}, // never opened
            {"x pimpim://jump/outer?url=https://a.b", "play 5000000000 1 from 3/Films"},
        };
        for (const auto& [link, effect] : links) {
            CAPTURE(link);
            album.jumpAddress = link;
            card->SetAlbumData(album);
            CHECK(Click(*card, L"poster") == effect);
        }
    });
}

TEST_CASE("Subscribing needs a signed-in viewer and shows what the service has taken")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.on_login = [] { done += "sign in"; };
        const auto data = CardPage::AskForPage();
        REQUIRE(!data.recommendItems.empty());
        auto* card = new CSubscribeAlbumBox;
        page.list->Add(card);
        channel::AlbumStruct album = data.recommendItems[0].recommendContentVOList.at(0);
        album.reserveNum = "1.2K";
        album.reserved = false;
        card->SetAlbumData(album);
        const ui::Control* subscribe = card->FindSubControl(L"subscribe");
        const ui::Control* un_subscribe = card->FindSubControl(L"un_subscribe");
        CHECK(card->FindSubControl<ui::Button>(L"desc")->GetText() == L"1.2K subscribed");
        CHECK(Click(*card, L"subscribe") == "sign in");
        CHECK(subscribe->IsOwnVisible());

        auto* elsewhere = new CSubscribeAlbumBox; // the same title on another page
        page.list->Add(elsewhere);
        elsewhere->SetAlbumData(album);
        const ui::Control* is_subscribed_elsewhere = elsewhere->FindSubControl(L"un_subscribe");

        viewer.SignIn(page.service);
        Click(*card, L"subscribe");
        CHECK(desktop::WaitUntil([&] { return un_subscribe->IsOwnVisible() && !subscribe->IsOwnVisible(); }));
        CHECK(is_subscribed_elsewhere->IsOwnVisible());
        Click(*elsewhere, L"un_subscribe");
        CHECK(desktop::WaitUntil([&] { return subscribe->IsOwnVisible(); }));
        CHECK_FALSE(is_subscribed_elsewhere->IsOwnVisible());

        Click(*card, L"subscribe"); // the answer comes when the card has another title
        ++album.id;
        card->SetAlbumData(album);
        CHECK(desktop::WaitUntil([&] { return is_subscribed_elsewhere->IsOwnVisible(); }));
        CHECK(subscribe->IsOwnVisible());

        --album.id;
        card->SetAlbumData(album);
        Click(*card, L"subscribe"); // and when the card is gone
        page.list->Remove(card);
        elsewhere->SetAlbumData(album);
        CHECK(desktop::WaitUntil([&] { return is_subscribed_elsewhere->IsOwnVisible(); }));
    });
}

TEST_CASE("A reminder can't be changed before the answer about the title that the card shows now")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer::Get().SignIn(page.service);
        page.service.Control("POST", "weather", R"({"path":"/user/behavior/pc/reserve/operation","delay":500})");
        const auto albums = CardPage::AskForPage().recommendItems.at(0).recommendContentVOList;
        channel::AlbumStruct first = albums.at(0);
        channel::AlbumStruct second = albums.at(1);
        first.reserved = second.reserved = false;
        const auto add_card = [&](const channel::AlbumStruct& album) {
            auto* card = new CSubscribeAlbumBox;
            page.list->Add(card);
            card->SetAlbumData(album);
            return card;
        };
        const auto is_on = [](CSubscribeAlbumBox* card) { return card->FindSubControl(L"subscribe")->IsEnabled(); };
        CSubscribeAlbumBox* card = add_card(first);
        Click(*card, L"subscribe");
        CHECK_FALSE(is_on(card));
        card->SetAlbumData(second);
        CHECK(is_on(card));
        Click(*card, L"subscribe");
        CSubscribeAlbumBox* elsewhere = add_card(first);
        CHECK_FALSE(is_on(elsewhere));
        REQUIRE(desktop::WaitUntil([&] { return is_on(elsewhere); }));
        CHECK_FALSE(is_on(card)); // that was the first title's answer
        card->SetAlbumData(second);
        CHECK_FALSE(is_on(card));
        CHECK(desktop::WaitUntil([&] { return is_on(card); }));
        CHECK(card->FindSubControl(L"un_subscribe")->IsOwnVisible());
    });
}
