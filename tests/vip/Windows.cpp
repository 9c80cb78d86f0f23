/*
 * Drives the shop's windows and the list of open orders against a test service, inside
 * CardPage::Run. A case posts "weather" rules that make a path answer late, wrongly or not at all
 * as usual, then acts on controls found by name and lets events run through WaitUntil until the
 * effect shows. Stored orders, the fake viewer and the loaded language are reached through
 * process-wide objects, so a case has to leave them as the next one needs them. Times given to
 * offers and orders are milliseconds on the service's clock, which AskForStock makes known.
 */
#include <boost/json.hpp>
#include <doctest/doctest.h>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/vip/OpenOrders.h"
#include "ZQClient/frame/vip/VipOfferWindows.h"
#include "ZQClient/frame/vip/VipPayWindow.h"
#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/cards/CardPage.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/Texts.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Button.h"
#include "uikit/core/LangStrings.h"
#include "utility/FileSystem.h"

namespace {

// From then on the service's clock is known too.
vip::Stock AskForStock()
{
    std::optional<vip::Stock> stock;
    vip::RequestStock([&](vip::Stock answer) { stock = std::move(answer); });
    REQUIRE(desktop::WaitUntil([&] { return stock.has_value(); }));
    // The cases below build on five goods: they copy the one at place 3 to get eight, and they
    // name the places that are in view.
    REQUIRE(stock->page.basicVipGoods.size() == 5);
    return *stock;
}

// Replaces the texts of the one LangStrings instance, which windows opened afterwards use. Callers
// that go through the languages end with "en" for that reason.
void Speak(const std::string& language)
{
    const std::wstring file = utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/lang/" +
                              utility::string::s2ws(language) + L"/gdstrings.ini";
    REQUIRE(ui::LangStrings::Instance()->LoadFromFile(file));
}

// A purchase window over the page.
struct Purchase {
    // The key picks the goods that are chosen at the start. There is no destructor, so the window
    // outlives this object; the cases that open one per language destroy each by its handle.
    Purchase(CardPage& page, vip::Stock stock, const CVipShop::Key& key = {})
        : window(new CZimZimVIPPayWindow(std::move(stock), {}, key))
    {
        REQUIRE(window->Open(page.window->GetHWND()));
    }
    // The result of FindControl is dereferenced unchecked, so the name has to exist in the window.
    ui::Control& operator[](const wchar_t* name) const { return *window->FindControl(name); }
    std::wstring Text(const wchar_t* name) const { return dynamic_cast<ui::Label&>((*this)[name]).GetText(); }
    // The places of a row's boxes that are in view.
    std::vector<int> InView(const wchar_t* name) const
    {
        // Painting first brings the layout up to date; the places read below would otherwise be
        // those of an earlier state.
        window->Paint();
        const auto& row = dynamic_cast<ui::Box&>((*this)[name]);
        std::vector<int> places;
        for (int place = 0; place < row.GetCount(); ++place) {
            const ui::Control* box = row.GetItemAt(place);
            // The places of the boxes do not include scrolling, so the offset is taken off: a
            // middle at 500 in a row scrolled by 300 is seen at 200. The middle decides, so a box
            // that is cut by less than half still counts.
            const int middle = box->GetPos().GetCenter().x - row.GetContentOffset().x;
            if (box->IsVisible() && middle > row.GetPos().left && middle < row.GetPos().right)
                places.push_back(place);
        }
        return places;
    }

    CZimZimVIPPayWindow* window;
};

} // namespace

TEST_CASE("An order that is paid holds up the next one until the account has changed, also in the next run")
{
    CardPage::Run([](CardPage& page) {
        AskForStock();
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(page.service);
        // An optional, so that emplace() can act as the next run of the client: the new object
        // knows only what CLocalData has kept.
        std::optional<COpenOrders> orders(std::in_place);
        // With the answers of the service for one order after the other.
        const auto ask = [&](const std::vector<std::string>& answers) {
            // Rules of the call before that were not used up would answer the wrong question. Each
            // new rule serves one request, so the first answer goes to the first order asked
            // about, the second to the next.
            page.service.Control("DELETE", "weather");
            for (const std::string& effect : answers)
                page.service.Control("POST", "weather",
                                     R"({"times": 1, "path": "/order/h5/vip/user/deliverStatus", )" + effect + "}");
            std::optional<COpenOrders::Word> word;
            orders->Ask([&](COpenOrders::Word given) { word = given; });
            REQUIRE(desktop::WaitUntil([&] { return word.has_value(); }));
            return *word;
        };
        const std::string yes = R"("data": true)";
        const std::string no = R"("data": false)";
        // A null is a proper answer and counts as not paid for now. An error code or a body that
        // is not JSON says nothing about the order and makes the word Unknown, unless another
        // order is known to be paid.
        const std::string open = R"("data": null)";
        const std::string refused = R"("code": "A0500")";
        const std::string lost = R"("body": "Bad gateway")";

        CHECK(ask({}) == COpenOrders::NotPaid);
        orders->Add("VO1");
        orders->Add("VO2");
        CHECK(ask({no, open}) == COpenOrders::NotPaid);
        CHECK(ask({refused, lost}) == COpenOrders::Unknown);
        CHECK(ask({yes, lost}) == COpenOrders::Paid);
        // Orders belong to the viewer who made them: viewer 8 has none, and the paid one is still
        // there when 7 returns.
        viewer.id = 8;
        CHECK(ask({}) == COpenOrders::NotPaid);
        viewer.id = 7;
        orders.emplace();
        CHECK(ask({}) == COpenOrders::Paid);
        const auto get_time = [&] {
            // Starts from the later of the old end and the present, so the end moves forward even
            // for a membership that has run out.
            viewer.vip.expireTime =
                std::max(viewer.vip.expireTime, static_cast<std::int64_t>(vip::GetServiceTime())) + 1'000'000;
        };
        // The new end settles the paid order and nothing else. One order is left, which is why the
        // next calls hand over a single answer.
        get_time();
        CHECK(ask({open}) == COpenOrders::NotPaid);
        CHECK(ask({yes}) == COpenOrders::Paid);
        CHECK(ask({}) == COpenOrders::Paid); // that time was the other's
        // An answer can have another address of the same picture each time.
        login::UserInfo before = GetViewer();
        before.headImgUrl = "signed";
        const login::UserInfo now = GetViewer();
        ViewerChange change{before, now};
        viewer.questions = 0;
        // The two viewers differ in the picture's address alone, which must not pass for a change
        // of the account and lead to new questions about it.
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
        CHECK(viewer.questions == 0);
        get_time();
        CHECK(ask({}) == COpenOrders::NotPaid);

        orders->Add("VO3");
        get_time(); // before the order knows that it is paid
        CHECK(ask({open}) == COpenOrders::NotPaid);
        // The time has come before the yes here. The payment is still told once, but it holds
        // nothing up afterwards, as no further time is due for it.
        CHECK(ask({yes}) == COpenOrders::Paid);
        CHECK(ask({}) == COpenOrders::NotPaid);
        CHECK(CLocalData::GetInstance().LoadOrders().empty());

        // Writes an order of a given age straight into the store, as an earlier run would have
        // left it, together with the membership's end at that moment. The emplace() then loads it
        // along with the others that are stored.
        const auto begin_with = [&](const char* number, std::int64_t hours_old) {
            CLocalData::GetInstance().SaveOrder(
                {.orderSn = number,
                 .userId = viewer.id,
                 .made = static_cast<std::int64_t>(vip::GetServiceTime()) - hours_old * 3'600'000,
                 .expireTime = viewer.vip.expireTime});
            orders.emplace();
        };
        begin_with("VO4", 25);
        // An order of 25 hours gets one more try: the first lost answer leaves it Unknown, and
        // with the second it is given up.
        CHECK(ask({lost}) == COpenOrders::Unknown);
        CHECK(ask({lost}) == COpenOrders::NotPaid); // or nothing could ever be bought again
        // Their hour has passed while the machine slept, or the client was closed.
        begin_with("VO5", 2);
        begin_with("VO6", 2);
        CHECK(ask({lost, lost}) == COpenOrders::Unknown);
        // Unlike A0500 above, this code is an answer about the order and ends the doubt. One order
        // is left open, and the single yes of the next call belongs to it.
        CHECK(ask({R"("code": "A0230")", open}) == COpenOrders::NotPaid);
        CHECK(ask({yes}) == COpenOrders::Paid);
        CHECK(ask({}) == COpenOrders::NotPaid);
        CHECK(CLocalData::GetInstance().LoadOrders().empty());

        // A week was paid when the client had just ended, and is over.
        begin_with("VO7", 240);
        // Changed only after begin_with, which has stored the old end. The two ends differ now, so
        // the late yes finds an account that has moved on, and holds nothing up.
        viewer.vip.expireTime = vip::GetServiceTime() - 1'000'000;
        viewer.vip.status = 2;
        CHECK(ask({yes}) == COpenOrders::NotPaid);
        CHECK(CLocalData::GetInstance().LoadOrders().empty());
    });
}

TEST_CASE("Each code has as long to be paid as the first before the service is asked, and before a no counts")
{
    CardPage::Run([](CardPage& page) {
        AskForStock();
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(page.service);
        const nbase::SupportWeakCallback listener;
        std::string failed;
        WhenAnnounced(listener, EVENT_ID_ORDER_FAILED,
                      [&](void* number) { failed += *static_cast<std::string*>(number) + " "; });
        const auto make = [&](const char* number, int seconds_old) {
            CLocalData::GetInstance().SaveOrder(
                {.orderSn = number,
                 .userId = viewer.id,
                 .made = static_cast<std::int64_t>(vip::GetServiceTime()) - seconds_old * 1000});
        };
        // Without "times" the rule goes on: every order is answered with a no, 3 s late.
        page.service.Control("POST", "weather",
                             R"({"path": "/order/h5/vip/user/deliverStatus", "data": false, "delay": 3000})");
        make("VO1", 600);
        std::optional<COpenOrders> orders(std::in_place);
        orders->Add("VO2");
        // Much longer than an answer takes, and VO1 is ten minutes old. It has still not failed,
        // since VO2 was added just now and its code must get its time before the service is asked.
        desktop::RunFor(9000);
        CHECK(failed == "");

        make("VO3", 13);
        orders.emplace();
        bool has_answers = false;
        orders->Ask([&](COpenOrders::Word) { has_answers = true; });
        REQUIRE(desktop::WaitUntil([&] { return has_answers; })); // when the last one is old enough
        // Both orders get a no in this round, but VO3 was stored at an age of only 13 s, so its no
        // does not count yet. It fails in a later round.
        CHECK(failed == "VO1 ");
        CHECK(desktop::WaitUntil([&] { return failed.ends_with("VO3 "); }, 60000));
        // The store outlives the case, and the next one uses the same numbers.
        for (const char* number : {"VO1", "VO2", "VO3"})
            CLocalData::GetInstance().DeleteOrder(number);
    });
}

TEST_CASE("A slow service is asked about orders again only after all its answers, and even when one is lost")
{
    CardPage::Run([](CardPage& page) {
        AskForStock();
        FakeViewer::Get().SignIn(page.service);
        constexpr char polls[] = "/order/h5/vip/user/deliverStatus";
        // Reads the service's own notes of the requests, so the gaps between questions are
        // measured where they arrive.
        const auto times = [&] { // of the questions
            std::vector<std::int64_t> times;
            const auto noted = boost::json::parse(page.service.Control("GET", std::string("requests?path=") + polls));
            for (const auto& question : noted.as_array())
                times.push_back(question.at("time").to_number<std::int64_t>());
            return times;
        };
        const auto wait_for = [&](std::size_t count) {
            REQUIRE(desktop::WaitUntil([&] { return times().size() >= count; }, 30000));
        };
        for (const char* number : {"VO1", "VO2"})
            CLocalData::GetInstance().SaveOrder({.orderSn = number,
                                                 .userId = FakeViewer::Get().id,
                                                 .made = static_cast<std::int64_t>(vip::GetServiceTime()) - 60'000});
        page.service.Control("POST", "weather",
                             std::string(R"({"data": null, "delay": 3000, "path": ")") + polls + "\"}");
        ClientThreads::On(uthread::DEFAULT, [] {}); // the last question of the case before
        // Empties the notes, so that the places and counts below start with the first question of
        // these orders.
        page.service.Control("DELETE", "requests");
        COpenOrders orders;
        orders.Ask([](COpenOrders::Word) {});
        wait_for(3);
        // Questions 0 and 1 are the first round, one per order, and question 2 opens the second.
        // Of this gap 3000 ms are the wait for the last answer, so a pause of more than 4000 ms
        // has followed it.
        CHECK(times()[2] - times()[1] > 7000);

        // Who pays meanwhile gets the newest word, and only what was under way is answered in vain.
        int words = 0;
        for (int i = 0; i < 3; ++i)
            orders.Ask([&](COpenOrders::Word) { ++words; });
        REQUIRE(desktop::WaitUntil([&] { return words > 0; }));
        CHECK(words == 3);
        // Two questions of the first round, the one that was under way, and two of a fresh round
        // whose result serves all three callers: 2 + 1 + 2.
        CHECK(times().size() == 5);

        wait_for(6);
        GetAppGlobalState().quitting = true; // what comes now is dropped
        // Longer than the delay of 3000 ms, so the answer to question 6 arrives while quitting is
        // set and is lost. A seventh question shows that the asking does not hang on that answer.
        desktop::RunFor(4000);
        GetAppGlobalState().quitting = false;
        wait_for(7);
    });
}

TEST_CASE("More goods and ways to pay than fit are reached by the buttons at the ends of their rows")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        // Adds three copies with numbers of their own, which makes eight goods at the places 0 to
        // 7, and three more ways to pay.
        for (const int id : {16, 17, 18}) {
            stock.page.basicVipGoods.push_back(stock.page.basicVipGoods[3]);
            stock.page.basicVipGoods.back().marketGoodsId = id;
            stock.channels.push_back(stock.channels[3]);
        }
        const Purchase purchase(page, stock, {14, ""});
        // Opened on goods 14, the row is scrolled to a window of five already. One click brings
        // the last place, 7, into view, and the button goes because nothing is left on that side.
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
        // The row is back at its start, and the choice has moved off the phone bill, which is
        // hidden for these goods.
        CHECK(purchase.InView(L"payment_box") == std::vector{0, 1});
        CHECK(purchase.Text(L"detail_payment_desc") == L"Bank card");
    });
}

TEST_CASE("Nothing can be ordered without goods, or without a way to pay for them")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        // With the ways of scene 4 alone, the goods chosen at first cannot be paid for, while
        // goods 14 can. The two checks differ in nothing but the key.
        std::erase_if(stock.channels, [](const pay::PayChannel& channel) { return channel.scene != 4; });
        CHECK(!Purchase(page, stock)[L"pay_btn"].IsEnabled());
        CHECK(Purchase(page, stock, {14, ""})[L"pay_btn"].IsEnabled());
        const Purchase empty(page, {});
        CHECK(empty[L"vip_good_invalid_tip"].IsVisible());
        CHECK(!empty[L"pay_btn"].IsEnabled());
    });
}

TEST_CASE("When an offer ends the new price comes by itself, also when it is asked for in vain, and the choice stays")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        pay::VipGoods& week = stock.page.basicVipGoods[3];
        // The offer starts out with the goods' own terms; scene, price and end are then changed.
        week.preferentialList.push_back(pay::GetTerms(week, -1));
        week.preferentialList[0].useScene = CVipShop::SCENE_SHOP;
        week.preferentialList[0].localPrice = 99;
        // Has to be long enough for the window to open and show the offer's price, and short
        // enough to run out within the wait below. Prices are in hundredths, so 99 shows as 0.99.
        week.preferentialList[0].limitedTime = vip::GetServiceTime() + 4000;
        const Purchase purchase(page, stock, {week.marketGoodsId, ""});
        dynamic_cast<ui::Box&>(purchase[L"payment_box"]).GetItemAt(2)->Activate();
        CHECK(purchase.Text(L"pay_btn_price") == L"0.99");
        // Fails the first reload only. The price of 2.49 therefore proves that the window has
        // asked a second time without being told to.
        page.service.Control("POST", "weather", R"({"path": "/commodity/*", "times": 1, "code": "B0001"})");

        CHECK(desktop::WaitUntil([&] { return purchase.Text(L"pay_btn_price") == L"2.49"; }));
        CHECK(purchase.Text(L"detail_payment_desc") == L"Transfer");
        CHECK(!purchase[L"pay_limit_countdown_box"].IsVisible());
        // The window is disabled while it loads, so this shows that the failed reload has not left
        // it blocked.
        CHECK(platform::IsWindowEnabled(purchase.window->GetHWND()));
    });
}

TEST_CASE("A shop that does not load again goes on selling what it has, though not to somebody else")
{
    CardPage::Run([](CardPage& page) {
        const Purchase purchase(page, AskForStock());
        const auto is_ready = [&] { return platform::IsWindowEnabled(purchase.window->GetHWND()); };
        const auto sign_in = [](std::uint64_t before, std::uint64_t now) {
            // An id of 0 means that nobody is signed in.
            const login::UserInfo users[] = {{.userId = before}, {.userId = now}};
            ViewerChange change{users[0], users[1]};
            CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
        };
        // Without "times" each load fails until the rule is deleted further down.
        page.service.Control("POST", "weather", R"({"path": "/commodity/*", "code": "B0001"})");
        sign_in(0, 8);
        CHECK(!is_ready());
        CHECK(desktop::WaitUntil(is_ready));
        CHECK(purchase[L"pay_btn"].IsEnabled());

        // From 8 over nobody to 9 the viewer really changes. The stock was loaded for somebody
        // else, so the button is off at once and not just after the failed load.
        sign_in(8, 0);
        sign_in(0, 9);
        CHECK(!purchase[L"pay_btn"].IsEnabled());
        CHECK(desktop::WaitUntil([&] { return purchase[L"vip_good_invalid_tip"].IsVisible(); }));
        page.service.Control("DELETE", "weather");
        // Nothing is clicked here: once the service answers again, the window finds its way back
        // to selling by itself.
        CHECK(desktop::WaitUntil([&] { return purchase[L"pay_btn"].IsEnabled(); }));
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
            // Comes before the change of the viewer, as the window needs both to tell of a
            // payment. In the first round the time grows without an order, and just the loading
            // toast appears.
            if (is_paid)
                CEventBus::Instance().NotifyNumber(EVENT_ID_ORDER_PAID, 0);
            const login::UserInfo before = viewer;
            // Each round puts the end 1'000'000 ms further out than the last, so the account has
            // visibly changed each time.
            viewer.userVipInfo.expireTime =
                static_cast<std::int64_t>(vip::GetServiceTime()) + (payment + 1) * 1'000'000;
            ViewerChange change{before, viewer};
            CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
            const HWND told = platform::FindWindow(L"ZQClientToastUI", {});
            const HWND loading = platform::FindWindow(L"ZQClientLoadingToastUI", {});
            REQUIRE((told != nullptr) == is_paid);
            REQUIRE(loading);
            // The message has to lie wholly below the loading toast, or one would cover the other.
            CHECK((!told || GetContentRect(told).top > GetContentRect(loading).bottom));
            // Otherwise FindWindow would find this toast in the next round, and the check would
            // pass without a new one.
            platform::DestroyWindow(told);
            CHECK(desktop::WaitUntil([&] { return platform::IsWindowEnabled(purchase.window->GetHWND()); }));
        }
    });
}

TEST_CASE("A subscription whose end was agreed to in a lost answer goes with the second try")
{
    CardPage::Run([](CardPage& page) {
        // The list of subscriptions is empty in this one answer. The stop below is refused, so the
        // window has to look at the list, and there it finds that the subscription is gone
        // already. The body is sent as text, hence the escaped quotes.
        page.service.Control("POST", "weather", R"({"path": "/order/h5/vip/user/subscribe_goods", "times": 1,
                                                    "body": "{\"code\": \"00000\", \"msg\": \"\", \"data\": []}"})");
        auto* window = new CZimZimVIPSubscriptionMgrWindow(std::vector{pay::SubscribedGoods{.signNo = "SVO1"}});
        REQUIRE(window->Open(page.window->GetHWND()));
        REQUIRE(window->FindControl(L"list")->IsVisible());
        window->FindControl(L"cancel")->Activate();
        // The question is a window of its own, found by its class, and its confirm button is
        // pressed there.
        const HWND question = platform::FindWindow(L"VIPSubscriptionMgrMsgBoxWindowClass", {});
        ui::Window* box = ui::Window::FromHandle(question);
        REQUIRE(box);
        box->FindControl(L"confirm")->Activate(); // the service knows no such subscription
        CHECK(desktop::WaitUntil([&] { return window->FindControl(L"empty_box")->IsVisible(); }));
    });
}

TEST_CASE("Who does not wait until a subscription is stopped sees it go, and may stop another meanwhile")
{
    CardPage::Run([](CardPage& page) {
        // Both the stops and the lists take 1.5 s, which leaves time to close the toast and start
        // the second stop before the first has its answer.
        page.service.Control("POST", "weather", R"([{"path": "/order/h5/vip/subscription/cancel", "delay": 1500,
                                                     "body": "{\"code\": \"00000\", \"msg\": \"\"}"},
                                                    {"path": "/order/h5/vip/*", "delay": 1500}])");
        auto* window = new CZimZimVIPSubscriptionMgrWindow(
            std::vector{pay::SubscribedGoods{.signNo = "SVO1"}, pay::SubscribedGoods{.signNo = "SVO2"}});
        REQUIRE(window->Open(page.window->GetHWND()));
        auto& list = dynamic_cast<ui::Box&>(*window->FindControl(L"list"));
        const auto click = [](const wchar_t* window_class, const wchar_t* button) {
            ui::Window* over = ui::Window::FromHandle(platform::FindWindow(window_class, {}));
            REQUIRE(over);
            over->FindControl(button)->Activate();
        };
        const auto stop = [&](int place) {
            // The row of the first stop is still there when the second begins, since rows go with
            // the answer and not with the click. Place 1 is therefore still SVO2.
            REQUIRE(list.GetCount() == 2);
            dynamic_cast<ui::Box*>(list.GetItemAt(place))->FindSubControl(L"cancel")->Activate();
            click(L"VIPSubscriptionMgrMsgBoxWindowClass", L"confirm");
        };
        const auto is_waiting = [&] { return !platform::IsWindowEnabled(window->GetHWND()); };
        stop(0);
        REQUIRE(is_waiting());
        // Closing the toast ends the waiting, not the stop: the window can be used again while the
        // request goes on.
        click(L"ZQClientLoadingToastUI", L"close_btn");
        REQUIRE(desktop::WaitUntil([&] { return !is_waiting(); }));
        stop(1);
        // The rows go one at a time, in the order of the stops. The first goes although nobody
        // waits for it any more.
        CHECK(desktop::WaitUntil([&] { return list.GetCount() == 1; }));
        CHECK(desktop::WaitUntil([&] { return list.GetCount() == 0; }));
        CHECK(desktop::WaitUntil([&] { return platform::FindWindow(L"ZQClientToastUI", {}) != nullptr; }));
        CHECK(is_waiting()); // for the second
        CHECK(desktop::WaitUntil([&] { return !is_waiting(); }));
        // The second rule has no "times" and would slow down what comes after.
        page.service.Control("DELETE", "weather");
    });
}

TEST_CASE("The pop-up of an offer goes when that ends, or has ended")
{
    CardPage::Run([](CardPage& page) {
        AskForStock();
        // In milliseconds from now: the first offer is over before its pop-up opens, the second
        // ends while it is open.
        for (const int left : {-1000, 700}) {
            pay::VipGoodsPreferential offer;
            offer.limitedTime = vip::GetServiceTime() + left;
            std::optional<int> result;
            (new CVipPreferRetainPopWnd(11, offer))->Open(page.window->GetHWND(), [&](int given) { result = given; });
            REQUIRE(desktop::WaitUntil([&] { return result.has_value(); }));
            // An offer that runs out gives the same result as a viewer who declines, and the page
            // beneath can be used again.
            CHECK(result == CDialogWindow::Cancelled);
            CHECK(platform::IsWindowEnabled(page.window->GetHWND()));
        }
    });
}

TEST_CASE("Nothing is cut of what a viewer agrees to pay, in any language")
{
    const struct {
        const char* language;
        const char* renewal;
    } texts[] = {
        {"ar", "يتجدد تلقائيًا كل ثلاثة أشهر حتى توقفه"},
        {"en", "Renews automatically every three months until you stop it"},
        {"es", "Se renueva automáticamente cada tres meses hasta que lo canceles"},
        {"fr", "Renouvellement automatique tous les trois mois jusqu’à l’arrêt"},
        {"in_ID", "Diperpanjang otomatis setiap tiga bulan sampai Anda hentikan"},
        {"ms", "Diperbaharui secara automatik setiap tiga bulan sehingga dihentikan"},
        {"pt", "Renova-se automaticamente a cada três meses até que o canceles"},
        {"ru", "Продлевается автоматически каждые три месяца до отмены"},
        {"th", "ต่ออายุอัตโนมัติทุกสามเดือนจนกว่าคุณจะยกเลิก"},
        {"vi", "Tự động gia hạn ba tháng một lần cho đến khi bạn dừng"},
        {"zh_CN", "每三个月自动续费，直到您取消为止，可随时在订阅管理中关闭"},
    };
    CardPage::Run([&](CardPage& page) {
        const vip::Stock stock = AskForStock();
        for (const auto& text : texts) {
            CAPTURE(text.language);
            Speak(text.language);
            pay::VipGoodsPreferential offer;
            offer.desc = text.renewal;
            offer.popupDesc = text.renewal;
            // The same sentence twice, for the places that have to take longer texts.
            offer.description = offer.popupSubtitle = std::string(text.renewal) + ". " + text.renewal;
            offer.localUnit = "VND";
            offer.localPrice = 125'000'000;
            // About 55 hours ahead, so the offer still runs, with its countdown, while the texts
            // are measured.
            offer.limitedTime = vip::GetServiceTime() + 200'000'000;
            offer.useScene = CVipShop::SCENE_SHOP;
            // A copy per language, so the stock from the service stays as it was.
            vip::Stock dear = stock;
            for (pay::VipGoods& goods : dear.page.basicVipGoods) {
                goods.preferentialList = {offer};
                goods.giveConfigs = {{.giveQuantity = 14, .giveType = 3}};
            }
            const Purchase purchase(page, dear);
            // The texts and places checked below exist only after the layout that painting brings
            // about.
            purchase.window->Paint();
            CheckTexts(*purchase.window->GetRoot());
            const ui::UiRect button = purchase[L"pay_btn"].GetPos();
            // CheckTexts does not compare the button's texts with the button itself, so its two
            // ends are checked here: the text must not begin before it, nor the price run past it.
            CHECK(purchase[L"pay_btn_main_txt"].GetPos().left >= button.left);
            CHECK(purchase[L"pay_btn_price"].GetPos().right <= button.right);
            CHECK(purchase[L"service_agreement_btn"].GetPos().bottom <= button.GetCenter().y + 64);
            // Destroyed before the next one opens, or the windows of eleven languages would pile
            // up over the page.
            platform::DestroyWindow(purchase.window->GetHWND());

            auto* retain = new CVipPreferRetainPopWnd(11, offer);
            retain->Open(page.window->GetHWND(), [](int) {});
            retain->Paint();
            CheckTexts(*retain->GetRoot());
            platform::DestroyWindow(retain->GetHWND());

            auto* subscriptions = new CZimZimVIPSubscriptionMgrWindow(
                std::vector{pay::SubscribedGoods{.expiredTime = 1'800'000'000'000, .signNo = "SVO1"}});
            REQUIRE(subscriptions->Open(page.window->GetHWND()));
            subscriptions->Paint();
            CheckTexts(*subscriptions->GetRoot());
            platform::DestroyWindow(subscriptions->GetHWND());
        }
        Speak("en");
    });
}

TEST_CASE("A tablet that is held upright has room for the whole shop")
{
    CardPage::Run([](CardPage& page) {
        const vip::Stock stock = AskForStock();
        FakeViewer::Get().SignIn(page.service);
        const auto turn = [&](int width) {
            // The new size reaches the windows through events, so the work area is watched until
            // it has the width.
            page.screen.SetSize({width, 900});
            REQUIRE(desktop::WaitUntil(
                [&] { return platform::MonitorFromWindow(page.window->GetHWND()).work_area.right == width; }));
        };
        turn(800);
        for (const char* language : {"ar", "en", "es", "fr", "in_ID", "ms", "pt", "ru", "th", "vi", "zh_CN"}) {
            CAPTURE(language);
            Speak(language);
            const Purchase purchase(page, stock);
            purchase.window->Paint();
            CheckTexts(*purchase.window->GetRoot());
            // Compared in screen coordinates, since a button can lie well within its window and
            // still be off an 800 wide screen.
            for (const wchar_t* button : {L"membership_code_btn", L"help_feedback_btn", L"wnd_close", L"pay_btn"}) {
                const ui::UiRect place = GetScreenRect(purchase[button]);
                CHECK(place.left >= 0);
                CHECK(place.right <= 800);
            }
            // Half of a card counts as in view.
            CHECK(purchase.InView(L"goods_list") == std::vector{0, 1, 2, 3});
            // Four of the five cards are in view. Two clicks bring the row to its end, places 1 to
            // 4, where the button has nothing left to do and goes.
            for (int clicks = 0; clicks < 2; ++clicks)
                purchase[L"goods_list_right_span"].Activate();
            CHECK(purchase.InView(L"goods_list") == std::vector{1, 2, 3, 4});
            CHECK(!purchase[L"goods_list_right_span"].IsVisible());
            CHECK(purchase[L"help_feedback_btn"].GetPos().right <= purchase[L"wnd_close"].GetPos().left);
            platform::DestroyWindow(purchase.window->GetHWND());
        }
        Speak("en");
        turn(1600);
    });
}

TEST_CASE("Long terms can be read to their end by the keyboard")
{
    CardPage::Run([](CardPage& page) {
        vip::Stock stock = AskForStock();
        const auto is_stop = [](const Purchase& purchase) {
            // Exactly one entry: the terms must be reachable by Tab, but not twice.
            return std::ranges::count(ui::Window::GetTabStops(purchase.window->GetRoot()), &purchase[L"terms"]) == 1;
        };
        // Short terms fit, and a stop that has nothing to scroll would only be one more key to
        // press.
        CHECK(!is_stop(Purchase(page, stock)));
        // Twelve sentences of 38 characters, 456 in all, are more than the box can show.
        for (pay::VipGoods& goods : stock.page.basicVipGoods)
            for (int line = 0; line < 12; ++line)
                goods.description += " Renews every month until you stop it.";
        const Purchase purchase(page, stock, {14, ""});
        purchase.window->Paint();
        ui::Control& terms = purchase[L"terms"];
        // Unlike GetPos, this follows the scrolling, so the text's end moves up towards the bottom
        // of the box, which itself stays in place.
        const auto end = [&] { return purchase[L"good_description"].GetPosWithScrollOffset().bottom; };
        CHECK(is_stop(purchase));
        // The name carries the text for screen readers, which do not depend on what is scrolled
        // into view.
        CHECK(terms.GetUIAProvider()->GetName().find(L"until you stop it") != std::wstring::npos);
        CHECK(end() > terms.GetPos().bottom);
        terms.SendEvent(ui::EventType::KeyDown, VK_END, 0, VK_END);
        // Waited for, as the scrolling need not be finished when the key event returns.
        CHECK(desktop::WaitUntil([&] { return end() <= terms.GetPos().bottom; }));
    });
}
