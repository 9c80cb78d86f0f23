/*
 * Plays a hurried viewer on the search page: the mouse rests on a hot search, the related titles
 * arrive and push it down, and a click follows at the same spot. That click must start no search,
 * while a later one there must. Real mouse events on the virtual screen are used, and the main
 * window merely counts searches.
 */
#include "ZQClient/frame/search/SearchPageWindow.h"

#include <doctest/doctest.h>

#include "tests/cards/CardPage.h"
#include "tests/support/MainWindow.h"

namespace {

class MainWindow : public EmptyMainWindow {
public:
    void SearchWithKeyword(const std::wstring&) override { ++searches; }

    int searches = 0;
};

} // namespace

TEST_CASE("Related titles, which push the hot searches down, take no click that was meant for one of these")
{
    CardPage::Run([](CardPage& page) {
        static auto& main = *new MainWindow; // the threads outlive the test
        CInterfaceComponent::GetInstance().Register("main", &main);
        // Filled in before the search page is created, so there is a film to aim at.
        search::HotSearchItem& film = main.hot_searches.emplace_back();
        film.id = "1001";
        film.title = "Lantern Tide";
        // The delay lets the film be laid out and the mouse reach it before the related titles
        // come.
        page.service.Control("POST", "weather", R"({"path":"/cms/pc/movieDrama/likeList","delay":1000})");

        auto* search = new CSearchPageWindow;
        search->Create(page.window->GetHWND(), L"search", WS_CHILD, 0, false, {0, 0, 1600, 900});
        search->ShowWindow();
        search->Search(L"lantern", false, {});
        const auto* films = static_cast<const ui::Box*>(search->FindControl(L"hot_search_items"));
        const auto* related = static_cast<const ui::Box*>(search->FindControl(L"relate_search_items"));
        REQUIRE(desktop::WaitUntil([&] { return films->GetItemAt(0)->GetPos().top > 0; }));
        // Kept as a fixed point; both clicks go there, wherever the film has moved.
        const POINT place = films->GetItemAt(0)->GetPos().GetCenter();
        page.screen.MoveMouse(place);
        REQUIRE(desktop::WaitUntil([&] { return related->GetCount() > 0; }));
        page.screen.Click(place);
        // Gives a wrongly accepted click time to show up as a search, and lets the moment in which
        // clicks are ignored pass.
        desktop::RunFor(700);
        CHECK(films->GetItemAt(0)->GetPos().top > place.y); // the film is elsewhere now
        CHECK(main.searches == 0);
        page.screen.Click(place);
        CHECK(desktop::WaitUntil([&] { return main.searches == 1; }));
    });
}
