#include <doctest/doctest.h>

#include <boost/json.hpp>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/vip/LatePayment.h"
#include "ZQClient/frame/vip/VipOfferWindows.h"
#include "ZQClient/frame/vip/VipPayQRWindow.h"
#include "ZQClient/frame/vip/VipPayWindow.h"
#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/cards/CardPage.h"
#include "uikit/controls/Button.h"

namespace {

constexpr char kPolls[] = "/order/h5/vip/user/deliverStatus";

std::size_t CountRequests(const CardPage& page, const std::string& path)
{
    return boost::json::parse(page.service.Control("GET", "requests?path=" + path)).as_array().size();
}

// From then on the service's clock is known too.
vip::Stock AskForStock()
{
    std::optional<vip::Stock> stock;
    vip::RequestStock([&](vip::Stock answer) { stock = std::move(answer); });
    REQUIRE(desktop::WaitUntil([&] { return stock.has_value(); }));
    REQUIRE(stock->page.basicVipGoods.size() == 5);
    return *stock;
}

// A purchase window over the page.
struct Purchase {
    Purchase(CardPage& page, vip::Stock stock, const CVipShop::Key& key = {})
        : window(new CZimZimVIPPayWindow(std::move(stock), {}, key))
    {
        REQUIRE(window->Open(page.window->GetHWND()));
    }
    ui::Control& operator[](const wchar_t* name) const { return *window->FindControl(name); }
    std::wstring Text(const wchar_t* name) const { return dynamic_cast<ui::Label&>((*this)[name]).GetText(); }
    // The places of a row's boxes that are in view.
    std::vector<int> InView(const wchar_t* name) const
    {
        window->Paint();
        const auto& row = dynamic_cast<ui::Box&>((*this)[name]);
        std::vector<int> places;
        for (int place = 0; place < row.GetCount(); ++place) {
            const ui::Control* box = row.GetItemAt(place);
            const int middle = box->GetPos().GetCenter().x - row.GetContentOffset().x;
            if (box->IsVisible() && middle > row.GetPos().left && middle < row.GetPos().right)
                places.push_back(place);
        }
        return places;
    }

    CZimZimVIPPayWindow* window;
};

} // namespace

TEST_CASE("An order that nobody pays is asked for until its time is over, and lost answers decide nothing")
{
    CardPage::Run([](CardPage& page) {
        page.service.Control("POST", "weather", std::string(R"({"body": "Bad gateway", "path": ")") + kPolls + "\"}");
        auto* window = new CVipPayQRWindow(CVipPayQRWindow::DrawCode("VO1").value(), "VO1");
        std::optional<int> outcome;
        REQUIRE(window->Open(page.window->GetHWND(), [&](int result) { outcome = result; }));
        constexpr WPARAM poll_timer = 348;
        platform::KillTimer(window->GetHWND(), poll_timer);
        for (int tick = 1; tick < 60; ++tick)
            window->SendMessage(WM_TIMER, poll_timer);
        REQUIRE(desktop::WaitUntil([&] { return CountRequests(page, kPolls) == 57; }, 60000));
        AskForStock(); // their answers have come before this one
        REQUIRE(!outcome);

        for (int tick = 60; tick < 63; ++tick)
            window->SendMessage(WM_TIMER, poll_timer);
        REQUIRE(desktop::WaitUntil([&] { return outcome.has_value(); }));
        CHECK(outcome == CVipPayQRWindow::TimedOut);
        CHECK(CountRequests(page, kPolls) == 58);
        CHECK(platform::IsWindowEnabled(page.window->GetHWND()));
    });
}

TEST_CASE("More goods and ways to pay than fit are reached by the buttons at the ends of their rows")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        for (const int id : {16, 17, 18}) {
            stock.page.basicVipGoods.push_back(stock.page.basicVipGoods[3]);
            stock.page.basicVipGoods.back().marketGoodsId = id;
            stock.channels.push_back(stock.channels[3]);
        }
        const Purchase purchase(page, stock, {14, ""});
        CHECK(purchase.InView(L"goods_list") == std::vector{2, 3, 4, 5, 6});
        purchase[L"goods_list_right_span"].Activate();
        CHECK(purchase.InView(L"goods_list") == std::vector{3, 4, 5, 6, 7});
        CHECK(!purchase[L"goods_list_right_span"].IsVisible());

        CHECK(purchase.InView(L"payment_box") == std::vector{0, 1, 2, 3});
        purchase[L"payment_list_right_span"].Activate();
        CHECK(purchase.InView(L"payment_box") == std::vector{4, 5, 6});
        dynamic_cast<ui::Box&>(purchase[L"payment_box"]).GetItemAt(5)->Activate();
        CHECK(purchase.Text(L"detail_payment_desc") == L"Phone bill");

        // What renews cannot be paid by the phone bill.
        dynamic_cast<ui::Box&>(purchase[L"goods_list"]).GetItemAt(0)->Activate();
        CHECK(purchase.InView(L"payment_box") == std::vector{0, 1});
        CHECK(purchase.Text(L"detail_payment_desc") == L"Bank card");
    });
}

TEST_CASE("Nothing can be ordered without goods, or without a way to pay for them")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        std::erase_if(stock.channels, [](const pay::PayChannel& channel) { return channel.scene != 4; });
        CHECK(!Purchase(page, stock)[L"pay_btn"].IsEnabled());
        CHECK(Purchase(page, stock, {14, ""})[L"pay_btn"].IsEnabled());
        const Purchase empty(page, {});
        CHECK(empty[L"vip_good_invalid_tip"].IsVisible());
        CHECK(!empty[L"pay_btn"].IsEnabled());
    });
}

TEST_CASE("When an offer ends the new price comes by itself, and the choice stays")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        pay::VipGoods& week = stock.page.basicVipGoods[3];
        week.preferentialList.push_back(pay::GetTerms(week, -1));
        week.preferentialList[0].useScene = CVipShop::SCENE_SHOP;
        week.preferentialList[0].localPrice = 99;
        week.preferentialList[0].limitedTime = vip::GetServiceTime() + 4000;
        const Purchase purchase(page, stock, {week.marketGoodsId, ""});
        dynamic_cast<ui::Box&>(purchase[L"payment_box"]).GetItemAt(2)->Activate();
        CHECK(purchase.Text(L"pay_btn_price") == L"0.99");

        CHECK(desktop::WaitUntil([&] { return purchase.Text(L"pay_btn_price") == L"2.49"; }));
        CHECK(purchase.Text(L"detail_payment_desc") == L"Transfer");
        CHECK(!purchase[L"pay_limit_countdown_box"].IsVisible());
        CHECK(platform::IsWindowEnabled(purchase.window->GetHWND()));
    });
}

TEST_CASE("A shop that does not load again goes on selling what it has")
{
    CardPage::Run([](CardPage& page) {
        const Purchase purchase(page, AskForStock());
        page.service.Control("POST", "weather", R"({"path": "/commodity/*", "code": "B0001"})");
        const login::UserInfo other{.userId = 8};
        ViewerChange change{{}, other};
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
        CHECK(!platform::IsWindowEnabled(purchase.window->GetHWND()));
        CHECK(desktop::WaitUntil([&] { return platform::IsWindowEnabled(purchase.window->GetHWND()); }));
        CHECK(purchase[L"pay_btn"].IsEnabled());
        page.service.Control("DELETE", "weather");
    });
}

TEST_CASE("Each payment that arrives late is told, and the toast of the reload leaves that to be read")
{
    CardPage::Run([](CardPage& page) {
        const Purchase purchase(page, AskForStock());
        login::UserInfo viewer{.userId = 7};
        for (int payment = 0; payment < 3; ++payment) {
            CAPTURE(payment);
            const bool is_paid = payment > 0; // the first time comes from elsewhere
            if (is_paid)
                CLatePayment::GetInstance().on_paid();
            const login::UserInfo before = viewer;
            viewer.userVipInfo.expireTime =
                static_cast<std::int64_t>(vip::GetServiceTime()) + (payment + 1) * 1'000'000;
            ViewerChange change{before, viewer};
            CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
            const HWND told = platform::FindWindow(L"ZQClientToastUI", {});
            const HWND loading = platform::FindWindow(L"ZQClientLoadingToastUI", {});
            REQUIRE((told != nullptr) == is_paid);
            REQUIRE(loading);
            CHECK((!told || GetContentRect(told).top > GetContentRect(loading).bottom));
            platform::DestroyWindow(told);
            CHECK(desktop::WaitUntil([&] { return platform::IsWindowEnabled(purchase.window->GetHWND()); }));
        }
    });
}

TEST_CASE("A subscription whose end was agreed to in a lost answer goes with the second try")
{
    CardPage::Run([](CardPage& page) {
        page.service.Control("POST", "weather", R"({"path": "/order/h5/vip/user/subscribe_goods", "times": 1,
                                                    "body": "{\"code\": \"00000\", \"msg\": \"\", \"data\": []}"})");
        auto* window = new CZimZimVIPSubscriptionMgrWindow(std::vector{pay::SubscribedGoods{.signNo = "SVO1"}});
        REQUIRE(window->Open(page.window->GetHWND()));
        REQUIRE(window->FindControl(L"list")->IsVisible());
        window->FindControl(L"cancel")->Activate();
        const HWND question = platform::FindWindow(L"VIPSubscriptionMgrMsgBoxWindowClass", {});
        ui::Window* box = ui::Window::FromHandle(question);
        REQUIRE(box);
        box->FindControl(L"confirm")->Activate(); // the service knows no such subscription
        CHECK(desktop::WaitUntil([&] { return window->FindControl(L"empty_box")->IsVisible(); }));
    });
}

TEST_CASE("The pop-up of an offer goes when that ends, or has ended")
{
    CardPage::Run([](CardPage& page) {
        AskForStock();
        for (const int left : {-1000, 700}) {
            pay::VipGoodsPreferential offer;
            offer.limitedTime = vip::GetServiceTime() + left;
            std::optional<int> result;
            (new CVipPreferRetainPopWnd(11, offer))->Open(page.window->GetHWND(), [&](int given) { result = given; });
            REQUIRE(desktop::WaitUntil([&] { return result.has_value(); }));
            CHECK(result == CDialogWindow::Cancelled);
            CHECK(platform::IsWindowEnabled(page.window->GetHWND()));
        }
    });
}
