/*
 * Builds a category page from a prepared service answer of five filter groups with sixty choices
 * each, scrolls its list near the end and unfolds the filters over it. In a window 480 high they
 * do not fit, so the last filter has to be scrolled to. The test does that with wheel messages,
 * then by moving the focus, and at the end unfolds the filters again.
 */
#include <doctest/doctest.h>

#include <boost/json.hpp>

#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/frame/browse/CategoryPageWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/cards/CardPage.h"
#include "uikit/controls/ScrollableBox.h"

namespace json = boost::json;

TEST_CASE("In a low window the wheel and the keyboard reach the last filter over the list")
{
    CardPage::Run([](CardPage& page) {
        json::array groups;
        for (const char* type : {"area", "category", "year", "subtitles", "order"}) {
            json::array items;
            for (int item = 0; item < 60; ++item)
                items.push_back(
                    {{"name", "Choice"}, {"params", item ? std::to_string(item) : ""}, {"screeningType", type}});
            groups.push_back({{"id", groups.size()}, {"name", type}, {"items", items}});
        }
        const json::value channel{{"id", 1}, {"name", "All"}, {"params", ""}, {"screeningItems", groups}};
        page.service.Control(
            "POST", "weather",
            json::serialize(json::value{{"path", "/cms/pc/search/screen/condition"}, {"data", json::array{channel}}}));
        auto* window = new CCategoryPageWindow(channel::ChannelNavigatorStruct{});
        REQUIRE(window->Create(page.window->GetHWND(), L"categories", WS_CHILD, 0, false));
        platform::MoveWindow(window->GetHWND(), 0, 0, 1000, 480, true);
        window->ShowWindow();
        window->Reload(false, false);
        const auto find = [&](const wchar_t* name) { return window->GetRoot()->FindSubControl(name); };
        auto& list = dynamic_cast<ui::ScrollableBox&>(*find(L"client"));
        REQUIRE(desktop::WaitUntil([&] { return list.GetScrollRange().cy > 2000; })); // the titles are there
        // 200 short of the end leaves the list room to move either way, so a wheel turn that
        // slipped through to it would change its position.
        const int place = list.GetScrollRange().cy - 200;
        list.SetScrollPosY(place);
        find(L"unfold_filter")->Activate();
        window->Paint();

        // Controls are named by type and index, so order_59 is the sixtieth choice of the fifth
        // group.
        const ui::Control& last = *find(L"order_59");
        const auto is_in_view = [&] {
            const ui::UiRect place = last.GetPosWithScrollOffset();
            return place.top >= 0 && place.bottom <= 480;
        };
        REQUIRE(!is_in_view());
        // The wheel delta belongs in the high word. Going through uint16_t turns -120 into 65416,
        // so the shift carries no sign bits above it.
        for (int turn = 0; turn < 40; ++turn)
            window->SendMessage(WM_MOUSEWHEEL, static_cast<WPARAM>(static_cast<std::uint16_t>(-120)) << 16,
                                MAKELPARAM(500, 240));
        CHECK(is_in_view());
        CHECK(list.GetScrollPos().cy == place);
        // By the Tab key.
        find(L"area_1")->SetFocus();
        window->MoveFocusByTab(true);
        // Focus near the first filter scrolls back up. Without that the last check by keyboard
        // would prove nothing.
        CHECK(!is_in_view());
        find(L"order_58")->SetFocus();
        window->MoveFocusByTab(true);
        CHECK(is_in_view());
        // Next time they begin at the top again.
        list.SetScrollPosY(place - 50);
        find(L"unfold_filter")->Activate();
        window->Paint();
        CHECK(find(L"area_1")->GetPosWithScrollOffset().top >= 0);
        page.service.Control("DELETE", "weather");
        platform::DestroyWindow(window->GetHWND());
    });
}
