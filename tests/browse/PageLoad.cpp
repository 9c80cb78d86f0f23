#include "ZQClient/frame/browse/PageLoad.h"

#include <doctest/doctest.h>

#include <chrono>
#include <optional>
#include <thread>
#include <utility>

#include "tests/support/ClientThreads.h"
#include "tests/support/MainWindow.h"

namespace {

class MainWindow : public EmptyMainWindow {
public:
    bool ShowLoadingToast(bool, std::function<void()> on_close) override
    {
        // A filled optional means that the toast is up. What it holds is the function to call when
        // the viewer closes the toast.
        toast = std::move(on_close);
        return true;
    }
    // Closing from the program's side drops the function without calling it, so it does not count
    // as giving up.
    void CloseLoadingToast() override { toast.reset(); }
    void HideLoadingToastAndShowTipToast(const std::wstring& text) override
    {
        toast.reset();
        tip = text;
    }

    std::optional<std::function<void()>> toast;
    std::wstring tip;
};

// The data goes in unescaped and must not contain quotes or backslashes.
std::string Good(const std::string& data)
{
    return R"({"code": "00000", "data": ")" + data + "\"}";
}

// A page and the service that it asks. Everything happens on the UI thread.
struct Page {
    CPageLoad load;
    // One entry for each try, in order. Entries of replaced loads stay, so a test can answer them
    // late.
    std::vector<CPageLoad::Answer> asked;
    std::vector<std::string> shown;
    int failures = 0;
    int given_up = 0;

    void Start(bool with_toast = true, bool is_unasked = false)
    {
        // The callbacks hold this, so a Page must stay where it is and outlive its load's calls to
        // them.
        load.Start({.ask = [this](CPageLoad::Answer answer) { asked.push_back(std::move(answer)); },
                    .show =
                        [this](const std::string& answer) {
                            shown.push_back(answer);
                            // False tells the load that the page has nothing to show for this
                            // answer; the tip about being up to date is then left out.
                            return answer != Good("nothing");
                        },
                    .fail = [this] { ++failures; },
                    .give_up = [this] { ++given_up; },
                    .with_toast = with_toast,
                    .announce_newest = true,
                    .is_unasked = is_unasked});
    }
};

MainWindow& TheMainWindow()
{
    // Static, because the registry keeps the pointer beyond a single test. The registration
    // happens once, and each call clears what the last test left.
    static MainWindow window;
    static const bool registered = CInterfaceComponent::GetInstance().Register("main", &window);
    (void)registered;
    window.toast.reset();
    window.tip.clear();
    return window;
}

void Wait(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

} // namespace

TEST_CASE("Only the answer to the newest load is shown")
{
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        MainWindow& window = TheMainWindow();
        Page page;
        page.Start();
        page.Start(false);
        CHECK_FALSE(window.toast); // its load is over
        // Answered in reverse order: the late first answer must not overwrite the second.
        page.asked[1](Good("second"));
        page.asked[0](Good("first"));
        CHECK(page.shown == std::vector<std::string>{Good("second")});

        page.Start();
        CHECK(window.toast);
        // Index 2, since the two loads above have asked once each.
        page.asked[2](Good("third"));
        CHECK_FALSE(window.toast);
        CHECK(window.tip == L"STRID_CUR_IS_NEWEST");
        page.Start();
        page.asked[3](Good("nothing")); // which the page says itself
        CHECK(window.tip.empty());
    });
}

TEST_CASE("A load of two steps ends with the second: until then its toast stays, and nothing is up to date")
{
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        MainWindow& window = TheMainWindow();
        std::vector<CPageLoad::Answer> asked;
        int failures = 0;
        // On the heap, so that the last case can destroy the load from inside its own show
        // callback.
        auto page = std::make_unique<CPageLoad>();
        const auto start = [&](bool with_toast, CPageLoad::Show show) {
            window.tip.clear();
            page->Start({.ask = [&](CPageLoad::Answer answer) { asked.push_back(std::move(answer)); },
                         .show = std::move(show),
                         .fail = [&] { ++failures; },
                         .with_toast = with_toast,
                         .announce_newest = true});
        };
        const auto show = [](const std::string&) { return true; };
        const auto reply = [&](const std::string& answer) {
            // A copy, because the answer can lead to another push_back, which may move the stored
            // functions while one of them is running.
            const CPageLoad::Answer to = asked.back(); // it may ask for more
            to(answer);
        };

        for (const bool titles_come : {false, true}) {
            // The comma starts the second load from within the show of the first and then returns
            // true. That true must not bring up the tip, as the first load is already replaced.
            start(true, [&](const std::string&) { return start(true, show), true; });
            reply(Good("filters"));
            CHECK(window.toast);
            CHECK(window.tip.empty());
            reply(titles_come ? Good("titles") : R"({"code": "A0404", "msg": "No"})");
            CHECK_FALSE(window.toast);
            CHECK(window.tip == (titles_come ? L"STRID_CUR_IS_NEWEST" : L""));
            // The same number in both rounds: the refusal in the first makes it 1, and the success
            // in the second adds nothing.
            CHECK(failures == 1);
        }

        // Nobody waits for the second step.
        start(true, [&](const std::string&) { return start(false, show), true; });
        // The second load has no toast, so the one of the first must go although a load is still
        // running.
        reply(Good("filters"));
        CHECK_FALSE(window.toast);
        CHECK(window.tip.empty());

        // The page is left.
        start(true, [&](const std::string&) { return page.reset(), true; });
        // Here the load is deleted while its show is running. After the callback returns, the load
        // may not touch its own members, yet its toast has to be gone.
        reply(Good("filters"));
        CHECK_FALSE(window.toast);
    });
}

TEST_CASE("A load that asks on ends with its last part")
{
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        MainWindow& window = TheMainWindow();
        CPageLoad load;
        std::vector<CPageLoad::Answer> asked;
        int parts = 0;
        load.Start({.ask = [&](CPageLoad::Answer answer) { asked.push_back(std::move(answer)); },
                    .show =
                        [&](const std::string&) {
                            // The first two parts ask on and the third does not. Unlike a new
                            // Start, this stays the same load, with one toast and one tip at the
                            // end.
                            if (++parts < 3)
                                load.AskOn();
                            return true;
                        },
                    .with_toast = true,
                    .announce_newest = true});
        for (int part = 0; part < 3; ++part) {
            CHECK(load.IsRunning());
            CHECK(window.toast);
            // Compares a size with an int without turning either into the other's type.
            REQUIRE(std::cmp_equal(asked.size(), part + 1));
            const CPageLoad::Answer reply = asked.back();
            reply(Good("part"));
        }
        CHECK_FALSE(load.IsRunning());
        CHECK(window.tip == L"STRID_CUR_IS_NEWEST");
        CHECK(asked.size() == 3);
    });
}

TEST_CASE("A page that did not load blames the network only when no answer came")
{
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        TheMainWindow();
        CPageLoad load;
        // An empty text stands for no answer at all; the other two came from a service that
        // answered with an error code.
        for (const auto& [answer, why] : std::initializer_list<std::pair<const char*, std::wstring>>{
                 {"", L"STRID_CHECK_NETWORK_RETRY"},
                 {R"({"code": "B0001", "msg": "Busy"})", L"STRID_LOGIN_ERROR_STH_FAILED"},
                 {R"({"code": "A0404", "msg": "No such page"})", L"STRID_LOGIN_ERROR_STH_FAILED"}}) {
            CAPTURE(answer);
            // Answers inside the ask call itself, and gives no show or fail callback. The reason
            // can be read at once, even after an answer that lets the load try again.
            load.Start({.ask = [answer](const CPageLoad::Answer& then) { then(answer); }});
            CHECK(load.WhyNot() == why);
        }
    });
}

TEST_CASE("A refusal is a failure, not an empty page")
{
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        MainWindow& window = TheMainWindow();
        Page page;
        page.Start();
        // This code ends the load at the first answer. B0001, in the last test, leads to another
        // try instead.
        page.asked[0](R"({"code": "A0404", "msg": "No such page"})");
        CHECK(page.shown.empty());
        CHECK(page.failures == 1);
        CHECK(window.tip.empty()); // the page says it

        const auto refuse = [](const CPageLoad::Answer& answer) { answer(R"({"code": "A0404", "msg": "No"})"); };
        page.load.Start({.ask = refuse, .with_toast = true});
        // Without a fail callback there is no page to report the failure, so the load shows the
        // tip itself.
        CHECK(window.tip == L"STRID_LOGIN_ERROR_STH_FAILED");
    });
}

TEST_CASE("A load that the viewer gives up between two tries is over")
{
    ClientThreads::Start();
    Page* page = nullptr;
    ClientThreads::OnUi([&] {
        MainWindow& window = TheMainWindow();
        // On the heap, because it has to live across two separate visits to the UI thread; it is
        // also deleted there.
        page = new Page;
        page->Start();
        page->asked[0]("");
        // Taken out first, as the toast is gone by the time its function runs. Calling it in place
        // could destroy it in the middle of the call.
        const auto close = *window.toast;
        window.toast.reset();
        close();
        CHECK(page->given_up == 1);
    });
    // Long enough for the next try, which the last test sees within the same 400 ms. It must not
    // come here.
    Wait(400);
    ClientThreads::OnUi([&] {
        CHECK(page->asked.size() == 1);
        CHECK_FALSE(page->load.IsRunning());
        delete page;
    });
}

TEST_CASE("A load tries again for five seconds, then it has failed, or goes on where nobody waits for it")
{
    ClientThreads::Start();
    Page* page = nullptr;
    Page* unasked = nullptr;
    ClientThreads::OnUi([&] {
        TheMainWindow();
        page = new Page;
        page->Start();
        unasked = new Page;
        unasked->Start(false, true);
    });
    std::size_t asked = 1;
    // No answer, an answer that is not JSON and a busy service each lead to one more request, so
    // the count goes 2, 3, 4.
    for (const char* nothing : {"", "<html>Bad gateway</html>", R"({"code": "B0001", "msg": "Busy"})"}) {
        CAPTURE(nothing);
        ClientThreads::OnUi([&] { page->asked.back()(nothing); });
        Wait(400);
        ClientThreads::OnUi([&] { CHECK(page->asked.size() == ++asked); });
    }
    // With the three waits of 400 ms this makes 5.2 seconds, just over the limit.
    Wait(4000);
    ClientThreads::OnUi([&] {
        // The fourth request is still open. Time alone does not fail a load; the next useless
        // answer does.
        CHECK(page->failures == 0);
        page->asked.back()("");
        CHECK(page->failures == 1);
        // Its first answer comes equally late, but an unasked load goes on trying.
        unasked->asked[0]("");
        CHECK(unasked->failures == 0);
        CHECK(unasked->load.IsRunning());
        delete page;
        delete unasked;
    });
}
