#include <doctest/doctest.h>

#include <algorithm>

#include <boost/json.hpp>

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/frame/browse/ChannelRows.h"
#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/frame/browse/RowPool.h"
#include "ZQClient/ui/cards/BannerAlbumBox.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/cards/BannerVBox.h"
#include "ZQClient/ui/cards/BlockAlbumBox.h"
#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/cards/CollectModuleAlbumBox.h"
#include "ZQClient/ui/cards/ComingChannelSubscribeAlbumBox.h"
#include "ZQClient/ui/cards/EmptyPageBox.h"
#include "ZQClient/ui/cards/HBannerAlbumCardBox.h"
#include "ZQClient/ui/cards/HCacheBlockCardBox.h"
#include "ZQClient/ui/cards/HCacheSubscribeCardBox.h"
#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"
#include "ZQClient/ui/cards/SubscribeAlbumBox.h"
#include "ZQClient/ui/cards/SubscribeModuleBoxes.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/cards/CardPage.h"
#include "uikit/controls/ListBox.h"
#include "uikit/core/LangStrings.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace {

template <class Card>
Card* AddTo(ui::Box* list)
{
    auto* card = new Card;
    list->Add(card);
    return card;
}

channel::HomeSectionStruct MakeSection(int count)
{
    channel::HomeSectionStruct section;
    section.homeSectionName = L"Row";
    for (int i = 1; i <= count; ++i) {
        channel::AlbumStruct album;
        album.id = i;
        album.title = std::to_wstring(i);
        section.recommendContentVOList.push_back(album);
    }
    return section;
}

// The numbers of the cards that are not hidden.
std::string ShownCards(const CHCardBox& row)
{
    std::string shown;
    for (const ui::Control* card : row.GetStrip()->GetItems())
        if (card->IsOwnVisible())
            shown += (shown.empty() ? "" : " ") + std::to_string(static_cast<const CAlbumBox*>(card)->GetAlbum().id);
    return shown;
}

bool IsShown(ui::Box& box, const wchar_t* name)
{
    const ui::Control* control = box.FindSubControl(name);
    return control && control->IsVisible();
}

void ShowPicture(CBannerBox& banner, const desktop::Picture& picture)
{
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("banner" + std::to_string(picture.At(0, 0)) + ".png");
    picture.Save(file);
    banner.FindSubControl<BannerVBox>(L"banner_bk")->ShowPicture(file.wstring());
}

} // namespace

TEST_CASE("Every layout holds what its code looks for")
{
    CardPage::Run([](CardPage& page) {
        CHECK(AddTo<CAlbumBox>(page.list)->IsBuilt());
        CHECK(AddTo<CBlockAlbumBox>(page.list)->IsBuilt());
        CHECK(AddTo<CSubscribeAlbumBox>(page.list)->IsBuilt());
        CHECK(AddTo<CEmptyPageBox>(page.list)->IsBuilt());
        CHECK(AddTo<CHCacheCardBox>(page.list)->IsBuilt());
        CHECK(AddTo<CHCacheBlockCardBox>(page.list)->IsBuilt());
        CHECK(AddTo<CHCacheSubscribeCardBox>(page.list)->IsBuilt());
        CHECK(AddTo<CBannerAlbumBox>(page.list)->IsBuilt());
        const auto* banner = AddTo<CBannerBox>(page.list);
        CHECK(banner->IsBuilt());
        CHECK((banner->GetRow() && banner->GetRow()->IsBuilt()));
    });
}

TEST_CASE("A card's poster keeps its proportion in every size")
{
    struct Case {
        ui::CSize card;
        bool ranked;
        int gap, title;
        ui::CSize poster;
    };
    CardPage::Run([](CardPage& page) {
        for (const Case& test :
             {Case{{190, 331}, true, 11, 22, {189, 265}}, Case{{190, 301}, false, 11, 22, {189, 265}},
              Case{{100, 303}, false, 12, 23, {ui::kStretch, 140}}}) {
            CAPTURE(test.card.cx);
            CAPTURE(test.card.cy);
            auto* card = AddTo<CAlbumBox>(page.list);
            channel::AlbumStruct album;
            album.hasRankInfo = test.ranked;
            album.rankInfo = {0, "No. 1"};
            card->SetAlbumData(album);
            card->ShowRankInfo(card->HasRankInfo());
            card->SetItemSize(test.card);
            CHECK(card->FindSubControl(L"poster_gap")->GetFixedHeight() == test.gap);
            CHECK(card->FindSubControl(L"title")->GetFixedHeight() == test.title);
            const ui::Control* poster = card->FindSubControl(L"poster");
            CHECK((ui::CSize(poster->GetFixedWidth(), poster->GetFixedHeight()) == test.poster));
            CHECK(IsShown(*card, L"rank_info") == test.ranked);
        }
    });
}

TEST_CASE("What a poster says about its album")
{
    CardPage::Run([](CardPage& page) {
        auto* card = AddTo<CAlbumBox>(page.list);
        channel::AlbumStruct film;
        film.score = 8.66F;
        film.cornerInfoList = {{2, {1, "Second", 2}}, {1, {2, "First", 1}}};
        card->SetAlbumData(film);
        CHECK(card->FindSubControl<ui::Label>(L"score_bottom_corner")->GetText() == L"8.7");
        CHECK(IsShown(*card, L"score_bottom_corner"));
        CHECK_FALSE(IsShown(*card, L"episodes"));
        const auto* corner = card->FindSubControl<ui::HBox>(L"corner_container");
        REQUIRE(corner->GetCount() == 1);
        CHECK(static_cast<ui::Label*>(corner->GetItemAt(0))->GetText() == L"First");

        channel::AlbumStruct series = film;
        series.category = 1;
        series.resourceStatus = 2;
        series.resourceNum = 24;
        card->SetAlbumData(series);
        CHECK_FALSE(IsShown(*card, L"score_bottom_corner"));
        CHECK(card->FindSubControl<ui::Label>(L"episodes")->GetText() == L"24 episodes");

        card->Clear();
        CHECK_FALSE(IsShown(*card, L"poster_bottom_mask"));
        CHECK(corner->GetCount() == 0);
        CHECK(card->GetAlbum().id == 0);
    });
}

TEST_CASE("A long badge ends inside its poster")
{
    CardPage::Run([](CardPage& page) {
        auto* card = AddTo<CAlbumBox>(page.list);
        for (const std::string name : {"New", "The first season is free for everybody until the end of the month"}) {
            CAPTURE(name);
            card->SetAlbumData({.cornerInfoList = {{1, {1, name, 1}}}});
            page.Layout();
            const ui::UiRect poster = card->FindSubControl(L"poster")->GetPos();
            const ui::Control* badge = card->FindSubControl<ui::HBox>(L"corner_container")->GetItemAt(0);
            CHECK(badge->GetPos().right == poster.right - 6);
            CHECK(badge->GetPos().left >= poster.left + 6);
            CHECK(badge->GetWidth() > 20);
        }
    });
}

TEST_CASE("A row turns its pages and every card can be reached")
{
    CardPage::Run([](CardPage& page) {
        auto* row = AddTo<CHCacheCardBox>(page.list);
        row->SetFixedWidth(5 * 200 + 4 * 16);
        row->SetCardData(MakeSection(12));
        row->LayoutCards({200, 300}, 5);
        page.Layout();
        auto click = [&](const wchar_t* button) {
            row->FindSubControl(button)->Activate();
            page.Layout();
            return ShownCards(*row);
        };
        CHECK_FALSE(IsShown(*row, L"left_slide_btn"));
        CHECK(click(L"right_slide_btn") == "6 7 8 9 10 11 12");
        CHECK(IsShown(*row, L"left_slide_btn"));
        CHECK(click(L"right_slide_btn") == "8 9 10 11 12");
        CHECK_FALSE(IsShown(*row, L"right_slide_btn"));
        row->SetFixedWidth(7 * 200 + 6 * 16);
        page.Layout();
        CHECK(ShownCards(*row) == "6 7 8 9 10 11 12"); // no hole at the end of a wider row
        row->SetFixedWidth(5 * 200 + 4 * 16);
        page.Layout();
        CHECK(click(L"right_slide_btn") == "8 9 10 11 12");
        CHECK(click(L"left_slide_btn") == "3 4 5 6 7 8 9 10 11 12");
        CHECK(IsShown(*row, L"right_slide_btn"));
        CHECK(click(L"left_slide_btn") == "1 2 3 4 5 6 7 8 9 10 11 12");

        click(L"refresh_btn"); // others, as many as fit
        const std::string chosen = ShownCards(*row);
        CHECK(std::ranges::count(chosen, ' ') == 4);

        row->Clear();
        row->SetCardData(MakeSection(3));
        row->LayoutCards({200, 300}, 5);
        page.Layout();
        CHECK(ShownCards(*row) == "1 2 3");
        for (const wchar_t* button : {L"left_slide_btn", L"right_slide_btn", L"refresh_btn"})
            CHECK_FALSE(IsShown(*row, button));
    });
}

TEST_CASE("On a screen 800 pixels wide a card shows each of its lines whole")
{
    constexpr int kModule = 652; // what the navigation bar leaves the personal centre
    constexpr int kRow = 608;
    CardPage::Run([](CardPage& page) {
        const auto check = [&](CAlbumBox* card, const std::vector<const wchar_t*>& lines) {
            page.Layout();
            const ui::UiRect place = card->GetPos();
            const ui::UiRect poster = card->FindSubControl(L"poster")->GetPos();
            CHECK(poster.GetHeight() == doctest::Approx(poster.GetWidth() * 9 / 16.0).epsilon(0.04));
            for (const wchar_t* name : lines) {
                CAPTURE(name);
                auto* line = card->FindSubControl<ui::Label>(name);
                bool again = false;
                const ui::UiRect shown = line->GetPos();
                line->SetFixedWidth(ui::kAuto);
                CHECK(shown.GetWidth() >= line->EstimateText({}, again).cx);
                CHECK(shown.bottom <= place.bottom);
            }
        };
        const auto fit = [](CAlbumBox* card, double ratio, int under_cover) {
            card->SetItemSize(FitModuleGrid(kModule, ratio, under_cover).card);
        };
        auto* favourite = AddTo<CCollectModuleAlbumBox>(page.list);
        favourite->SetCollectAlbumData({.resourceNum = 12, .resourceStatus = 1, .title = "Title"});
        fit(favourite, 0.74, CCollectModuleAlbumBox::kUnderCover);
        check(favourite, {L"title", L"desc"});

        auto* reminder = AddTo<CNotLaunchedSubscribeModuleBox>(page.list);
        reminder->SetSubscribeAlbumData({.title = "Title"}, true);
        fit(reminder, 1.01, CNotLaunchedSubscribeModuleBox::kUnderCover);
        check(reminder, {L"title", L"desc", L"un_subscribe"});

        auto* watched = AddTo<CHistoryModuleAlbumBox>(page.list);
        channel::HistoryAlbumStruct record;
        record.contentTitle = "Title";
        watched->SetHistoryAlbumData(record);
        fit(watched, 0.742, CHistoryModuleAlbumBox::kUnderCover);
        check(watched, {L"title_text_1", L"desc_1"});

        auto* coming = AddTo<CComingChannelSubscribeAlbumBox>(page.list);
        coming->SetFixedWidth(kRow);
        coming->SetAlbumData({.onlineTime = "2027-12-28", .reserveNum = "112,629", .title = L"Title"}, 0);
        check(coming, {L"title", L"tag", L"up_time", L"sub_count", L"subscribe"});
        const int end = coming->FindSubControl(L"album_bk")->GetPos().bottom - 16;
        CHECK(coming->FindSubControl(L"up_time_box")->GetPos().bottom <= end);
        CHECK(coming->FindSubControl(L"desc")->GetPos().bottom <= coming->FindSubControl(L"up_time_box")->GetPos().top);
    });
}

TEST_CASE("The narrowest poster has room for the number of episodes in every language")
{
    CardPage::Run([](CardPage& page) {
        const std::filesystem::path texts = utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/lang";
        const auto speak = [&](const std::filesystem::path& language) {
            REQUIRE(ui::LangStrings::Instance()->LoadFromFile((texts / language / "gdstrings.ini").wstring()));
        };
        auto* card = AddTo<CAlbumBox>(page.list);
        card->SetItemSize({113, 179});
        for (const auto& language : std::filesystem::directory_iterator(texts)) {
            speak(language.path().filename());
            for (const int status : {1, 2}) {
                card->SetAlbumData({.category = 1, .resourceStatus = status, .resourceNum = 120});
                page.Layout();
                const auto* episodes = card->FindSubControl<ui::Label>(L"episodes");
                CAPTURE(utility::string::ws2s(episodes->GetText()));
                CHECK(episodes->GetPos().right <= card->FindSubControl(L"poster")->GetPos().right);
            }
        }
        speak("en");
    });
}

TEST_CASE("Rows are as high as their cards need")
{
    CardPage::Run([](CardPage& page) {
        auto* row = AddTo<CHCacheCardBox>(page.list);
        channel::HomeSectionStruct section = MakeSection(9);
        row->SetCardData(section);
        row->LayoutCards({200, 300}, 5);
        CHECK(row->GetFixedHeight() == 392);
        section.recommendContentVOList[8].hasRankInfo = true; // not among the first
        row->SetCardData(section);
        row->LayoutCards({200, 300}, 5);
        CHECK(row->GetFixedHeight() == 392);
        section.recommendContentVOList[1].hasRankInfo = true;
        row->SetCardData(section);
        for (int again = 0; again < 2; ++again) {
            row->LayoutCards({200, 300}, 5);
            CHECK(row->GetFixedHeight() == 452);
            CHECK(row->GetStrip()->GetItemAt(0)->GetFixedHeight() == 330);
        }

        auto* blocks = AddTo<CHCacheBlockCardBox>(page.list);
        section.bannerProportion = 0;
        blocks->SetCardData(section);
        blocks->LayoutCards({200, 300}, 7);
        CHECK(blocks->GetStrip()->GetCount() == 5);
        CHECK(blocks->GetStrip()->GetFixedWidth() == 1371);
        CHECK(blocks->GetStrip()->GetFixedHeight() == 261 + 28);

        auto* coming = AddTo<CHCacheSubscribeCardBox>(page.list);
        coming->SetCardData(section);
        coming->LayoutCards({180, 300}, 7);
        CHECK(coming->GetFixedHeight() == 421);
        CHECK(coming->GetStrip()->GetItemAt(0)->GetFixedHeight() == 329);
    });
}

TEST_CASE("A poster is fetched when it comes into view, and once for all cards")
{
    CardPage::Run([](CardPage& page) {
        const channel::ChannelPageStruct data = CardPage::AskForPage();
        REQUIRE(data.recommendItems.size() > 1);
        const channel::AlbumStruct album = data.recommendItems[1].recommendContentVOList.at(0);
        auto add = [&] {
            auto* card = AddTo<CAlbumBox>(page.list);
            card->SetAlbumData(album);
            card->SetItemSize({190, 301});
            return card;
        };
        auto has_poster = [](CAlbumBox* card) { return !card->FindSubControl(L"poster")->GetBkImage().empty(); };
        CAlbumBox* first = add();
        CAlbumBox* second = add();
        auto* gap = AddTo<ui::Control>(page.list);
        gap->SetFixedHeight(900);
        CAlbumBox* below = add();
        page.service.Control("DELETE", "requests");
        page.Layout();
        CHECK(desktop::WaitUntil([&] { return has_poster(first) && has_poster(second); }, 60000));
        CHECK_FALSE(has_poster(below));
        const std::string path = album.imageUrl.substr(album.imageUrl.find('/', 8));
        const std::string asked = page.service.Control("GET", "requests?path=" + path);
        CAPTURE(asked);
        CHECK(asked.find("\"path\"") != std::string::npos);
        CHECK(asked.find("\"path\"") == asked.rfind("\"path\""));
        below->HandlePosterImage();
        CHECK(has_poster(below)); // from the cache, at once
    });
}

TEST_CASE("A row of collections that is scrolled into view fetches all of its pictures")
{
    CardPage::Run([](CardPage& page) {
        const channel::ChannelPageStruct data = CardPage::AskForPage();
        REQUIRE(data.recommendItems.size() > 1);
        AddTo<ui::Control>(page.list)->SetFixedHeight(900);
        auto* row = AddTo<CHCacheBlockCardBox>(page.list);
        row->SetCardData(data.recommendItems[1]);
        row->LayoutCards({100, 150}, 5);
        page.Layout();
        row->LoadVisibleImages();
        REQUIRE(row->GetStrip()->GetCount() == 5);
        auto* last = static_cast<CAlbumBox*>(row->GetStrip()->GetItemAt(4));
        CHECK(desktop::WaitUntil([&] { return !last->FindSubControl(L"poster")->GetBkImage().empty(); }, 60000));
    });
}

TEST_CASE("In a window that has become wider, rows that were seen before fetch the posters of their new columns")
{
    CardPage::Run([](CardPage& page) {
        auto* list = new ui::ListBox(std::make_unique<ui::VLayout>());
        list->EnableScrollBar();
        page.list->Add(list);
        channel::ChannelPageStruct data = CardPage::AskForPage();
        std::erase_if(data.recommendItems, [](const auto& row) { return row.homeSectionType != "SINGLE_ALBUM"; });
        REQUIRE(data.recommendItems.size() >= 4);
        CRowPool pool;
        CChannelRows rows(*list, pool);
        const auto resize = [&](ui::CSize size) {
            platform::SetWindowPos(page.window->GetHWND(), nullptr, 0, 0, size.cx, size.cy, SWP_NOZORDER);
            rows.FitWindow(size);
            page.Layout();
            rows.ReturnToPlace();
        };
        // Whether each row has all posters once it was scrolled to.
        const auto has_posters_at = [&](int position) {
            const int height = page.window->GetWindowPos().GetHeight();
            list->SetScrollPosY(position);
            rows.LoadPosters(height, height);
            std::size_t in_view = 0;
            const bool has_all = desktop::WaitUntil([&] {
                in_view = 0;
                bool all = true;
                for (const ui::Control* row : list->GetItems())
                    for (ui::Control* card : static_cast<const CHCardBox*>(row)->GetStrip()->GetItems())
                        if (card->IsOwnVisible() && DistanceFromView(*card) == 0) {
                            ++in_view;
                            all = all && !static_cast<ui::Box*>(card)->FindSubControl(L"poster")->GetBkImage().empty();
                        }
                return all;
            });
            return has_all && in_view > 0;
        };
        rows.Fill(data, 10000, {960, 500});
        resize({960, 500});
        const int end = list->GetScrollRange().cy;
        for (int position = 0; position <= end; position += 250)
            REQUIRE(has_posters_at(position));
        resize({1600, 500});
        for (const int position : {end, end / 2, 0}) {
            CAPTURE(position);
            CHECK(has_posters_at(position));
        }
    });
}

TEST_CASE("A banner without a picture does not get the one before's that comes late")
{
    CardPage::Run([](CardPage& page) {
        const std::string url = CardPage::AskForPage().recommendItems.at(1).recommendContentVOList.at(0).imageUrl;
        REQUIRE_FALSE(url.empty());
        page.service.Control("POST", "weather", R"({"path": "/pictures/*", "delay": 300})");
        auto* banner = AddTo<CBannerBox>(page.list);
        const auto* ground = banner->FindSubControl<BannerVBox>(L"banner_bk");
        banner->SetBannerData({.items = {{.title = L"With", .imageUrl = url}, {.title = L"Without"}}});
        banner->ShowNext();
        bool has_come = false;
        GetPictureLoader().Load(GetBannerPictureUrl(url), PictureCachePath(url), [&](bool ok) { has_come = ok; });
        REQUIRE(desktop::WaitUntil([&] { return has_come; }));
        CHECK(ground->GetPicture().empty());
        banner->ShowNext();
        CHECK_FALSE(ground->GetPicture().empty());
    });
}

TEST_CASE("The carousel shows its first banner at once and turns on")
{
    CardPage::Run([](CardPage& page) {
        auto* banner = AddTo<CBannerBox>(page.list);
        channel::BannerListStruct list;
        for (int i = 1; i <= 2; ++i) {
            channel::BannerItemStruct item;
            item.id = i;
            item.title = std::to_wstring(i);
            item.year = i == 1 ? 2024 : -1;
            item.tagList = {"A", "B"};
            item.rankType = i == 1 ? 3 : 4;
            list.items.push_back(item);
        }
        banner->SetBannerData(list);
        page.Layout();
        page.Layout();
        CHECK(banner->GetFixedHeight() == banner->GetWidth() / 2);

        const CHBannerAlbumCardBox* row = banner->GetRow();
        const auto* tags = banner->FindSubControl<ui::Label>(L"hot_drama_tags");
        CHECK(row->GetCurrent() == 0);
        CHECK(tags->GetText() == L"2024 / A / B");
        CHECK(IsShown(*banner, L"rank_info"));
        banner->ShowNext();
        CHECK(row->GetCurrent() == 1);
        CHECK(tags->GetText() == L"A / B");
        CHECK_FALSE(IsShown(*banner, L"rank_info"));
        banner->ShowNext();
        CHECK(row->GetCurrent() == 0);

        banner->SetBannerData(list);
        banner->ShowAlbum(2); // which showed before the page was loaded again
        CHECK(row->GetCurrent() == 1);
        banner->ShowAlbum(3);
        CHECK(row->GetCurrent() == 1);
        page.Layout();
        banner->ShowNext();

        // The mouse on a small poster chooses it.
        const ui::UiRect second = banner->FindSubControl<ui::Box>(L"card_container")->GetItemAt(1)->GetPos();
        page.screen.MoveMouse({second.left + 20, second.top + 20});
        CHECK(desktop::WaitUntil([&] { return row->GetCurrent() == 1; }));

        // It rests while the mouse is anywhere over it, or the keyboard in it.
        const auto moves_on = [&] {
            const int before = row->GetCurrent();
            for (int half_seconds = 0; half_seconds < 6; ++half_seconds)
                banner->Turn();
            return row->GetCurrent() != before;
        };
        const ui::UiRect place = banner->GetPos();
        CHECK_FALSE(moves_on());
        page.screen.MoveMouse({place.right - 10, place.top + 10});
        CHECK_FALSE(moves_on());
        page.screen.MoveMouse({place.right - 10, place.bottom + 10});
        CHECK(moves_on());
        banner->FindSubControl(L"banner_btn")->SetFocus();
        CHECK_FALSE(moves_on());
        page.window->SetFocusControl(nullptr);
        CHECK(moves_on());
    });
}

TEST_CASE("In a wide, low window the carousel is lower, and its picture lacks the top instead of being squashed")
{
    // Red above, green below.
    constexpr std::uint32_t kRed = 0xFF0000;
    constexpr std::uint32_t kGreen = 0x00FF00;
    desktop::Picture picture{160, 80, std::vector<std::uint32_t>(160 * 80, kGreen)};
    std::fill_n(picture.pixels.begin(), 160 * 48, kRed);

    CardPage::Run([&](CardPage& page) {
        auto* banner = AddTo<CBannerBox>(page.list);
        platform::SetWindowPos(page.window->GetHWND(), nullptr, 0, 0, 1600, 540, SWP_NOZORDER);
        page.Layout();
        page.Layout();
        CHECK(banner->GetFixedHeight() == 480);
        ShowPicture(*banner, picture);
        // 800 high it would be red down to 480, and 320 of that are missing.
        CHECK(desktop::WaitUntil([&] { return desktop::IsNear(page.screen.ColorAt(1500, 140), kRed); }));
        CHECK(desktop::IsNear(page.screen.ColorAt(1500, 180), kGreen));
    });
}

TEST_CASE("A banner's texts can be read on a white picture, however long they are")
{
    CardPage::Run([](CardPage& page) {
        auto* banner = AddTo<CBannerBox>(page.list);
        channel::BannerItemStruct item;
        item.title = std::wstring(200, L'm');
        item.tagList = {std::string(200, 'm')};
        item.introduction = std::string(200, 'm') + ' ' + std::string(200, 'm');
        banner->SetBannerData({.items = {item}});
        page.Layout();
        page.Layout();
        ShowPicture(*banner, {160, 80, std::vector<std::uint32_t>(160 * 80, 0xFFFFFF)});
        REQUIRE(desktop::WaitUntil([&] { return page.screen.ColorAt(1200, 400) == 0xFFFFFF; }));
        for (const wchar_t* name : {L"hot_drama_title", L"hot_drama_tags", L"hot_drama_desc"}) {
            CAPTURE(name);
            const ui::UiRect text = banner->FindSubControl(name)->GetPos();
            constexpr std::uint32_t kLightest = 0x68; // that leaves the text a contrast of 4.5
            CHECK((page.screen.ColorAt(text.right + 1, text.GetCenter().y) & 0xFF) <= kLightest);
        }
    });
}

TEST_CASE("On a slow line the posters in view come before those that were passed")
{
    CardPage::Run([](CardPage& page) {
        page.service.Control("POST", "weather", R"({"path": "/pictures/*", "delay": 400})");
        const std::string pictures = "https://" + page.service.Host() + "/pictures/lantern-tide/poster.en.";
        auto& list = static_cast<ui::ScrollableBox&>(*page.list);
        CCardGridBox* grid = CCardGridBox::AddTo(list, [&](ui::Box& row, std::size_t index) {
            auto* card = AddTo<CAlbumBox>(&row);
            channel::AlbumStruct album;
            album.id = index + 1;
            album.imageUrl = pictures + std::to_string(index) + ".jpg";
            card->SetAlbumData(album);
            return card;
        });
        grid->SetCardCount(1000);
        grid->SetGrid(7, {200, 276}); // rows are 300 apart
        page.Layout();
        const auto scroll = [&](int from, int to) {
            for (int position = from; position != to; position += from < to ? 100 : -100) {
                list.SetScrollPosY(position);
                desktop::RunFor(10);
            }
        };
        scroll(0, 3000);
        scroll(3000, 2400); // a little back, to cards that have been waiting for a while
        const auto count_fetched = [&] {
            const std::string notes = page.service.Control("GET", "requests?path=/pictures/*");
            return boost::json::parse(notes).as_array().size();
        };
        const std::size_t before = count_fetched();
        std::size_t in_view = 0;
        CHECK(desktop::WaitUntil([&] {
            in_view = 0;
            return std::ranges::all_of(grid->GetCards(), [&](CAlbumBox* card) {
                const bool is_seen = DistanceFromView(*card) == 0;
                in_view += is_seen;
                return !is_seen || !card->FindSubControl(L"poster")->GetBkImage().empty();
            });
        }));
        constexpr std::size_t kOnTheirWay = 12; // then, and until the last one has come
        CHECK(in_view >= 21);
        CHECK(count_fetched() - before <= in_view + kOnTheirWay);
    });
}

TEST_CASE("A scrolled list shows the same title when its cards get another size")
{
    CardPage::Run([](CardPage& page) {
        auto& list = static_cast<ui::ScrollableBox&>(*page.list);
        auto* head = new ui::Control;
        head->SetFixedHeight(100);
        list.Add(head);
        CCardGridBox* grid =
            CCardGridBox::AddTo(list, [](ui::Box& row, std::size_t) { return AddTo<CAlbumBox>(&row); });
        grid->SetCardCount(100);
        grid->SetGrid(6, {100, 200});
        page.Layout();
        const auto top_of = [&](const ui::Control* control) { return control->GetPos().top - list.GetPos().top; };

        list.SetScrollPosY(top_of(grid->GetItemAt(5)) + 50); // the title with the number 30
        CListPlace place;
        place.Remember(list);
        grid->SetGrid(8, {100, 300});
        place.Restore(list);
        CHECK(list.GetScrollPos().cy == top_of(grid->GetItemAt(3)) + 72);

        place.Remember(list); // the row begins with another title now
        grid->SetGrid(6, {100, 200});
        place.Restore(list);
        CHECK(list.GetScrollPos().cy == top_of(grid->GetItemAt(5)) + 50);

        list.SetScrollPosY(50);
        place.Remember(list);
        head->SetFixedHeight(200);
        place.Restore(list);
        CHECK(list.GetScrollPos().cy == 100);
    });
}
