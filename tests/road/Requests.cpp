/*
 * Sends CDataCenter's requests to a test service and checks the answers, the requests the service
 * noted and the codes the main window was told. A question whose answer matters goes through
 * Road::Answer, which returns the text. The others are asked inside Road::OnUi and followed by
 * Road::Settle, after which their effects are checked. Road::Weather tells the service how to
 * misbehave, and a rule can outlast its case, so cases clear the weather around their own. The
 * window, the environment's clock, the configured host and the quitting flag are shared too: cases
 * put back what they change, except the last, which leaves the client quitting.
 */
#include "tests/support/LoggedLines.h"

#include <doctest/doctest.h>

#include <algorithm>

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/data/setting/SettingStruct.h"
#include "ZQClient/installer/CancelVip.h"
#include "ZQClient/main/StartUp.h"
#include "tests/road/Road.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/MainWindow.h"
#include "utility/Time.h"

namespace json = boost::json;

namespace {

// Collects the codes it is told instead of acting on them, and lets a case decide whether the
// login window counts as visible.
class MainWindow : public EmptyMainWindow {
public:
    // The space after each code keeps repeats apart: A0802 told once gives "A0802 ", told twice
    // "A0802 A0802 ".
    void OnServerCode(const std::string& code) override { codes += code + " "; }
    bool IsLoginWindowVisible(bool) override { return shows_login; }

    std::string codes; // read when the network threads are at rest
    // Atomic, unlike codes, so a case may change it while another thread asks for it.
    std::atomic<bool> shows_login = true;
};

// The first call creates the window and registers it as "main"; later calls return the same one.
// It is never deleted, so the registered pointer stays valid until the process ends. A case that
// needs the window has to have it created before it asks.
MainWindow& Window()
{
    static MainWindow& window = []() -> MainWindow& {
        auto& created = *new MainWindow;
        CInterfaceComponent::GetInstance().Register("main", &created);
        return created;
    }();
    return window;
}

using Center = CDataCenter;
using Callback = CDataCenter::AnswerCallback;

// One row of the table below. The code is compared as a prefix: "A" accepts any refusal in that
// group, and "0000" accepts both the four-digit and the five-digit success.
struct Case {
    const char* name;
    Road::Question ask;
    const char* code = "00000"; // how it begins
};

} // namespace

TEST_CASE("the service accepts every kind of request")
{
    const Road& road = Road::Get();
    Window();
    // Comes before the first request, after the window is registered.
    startup::FillEnvironment();
    const std::string token = road.SignIn("tor@example.org");
    const channel::CollectKey title{"1001", 1};

    // The rows run from top to bottom with one token, so their order counts: the favourite is
    // added, looked up, listed and then deleted, and the fast logout stands last, after every
    // other row that sends the token. The lambdas may capture locals by reference because each
    // question is answered before the loop moves on.
    const Case cases[] = {
        {"navigation",
         [&](Center& ask, Callback then) {
             // This callback gets the headers as well, so it checks them here and passes only the
             // text on to the common callback. It copies what it captures, since it runs after
             // this lambda has returned.
             ask.RequestNavigationBar(token, [=](const std::string& answer, const CDataCenter::AnswerHeaders& headers) {
                 CHECK(headers.contains("currentTime"));
                 then(answer);
             });
         }},
        {"version", [&](Center& ask, Callback then) { ask.RequestVersionInfo(token, then); }},
        {"home", [&](Center& ask, Callback then) { ask.RequestHomePage(token, "101", then); }},
        {"rank", [&](Center& ask, Callback then) { ask.RequestHomeRank(token, 101, 1, then); }},
        {"coming soon", [&](Center& ask, Callback then) { ask.RequestReserveMore(token, 101, then); }},
        {"popup", [&](Center& ask, Callback then) { ask.RequestHomePopup(token, then); }},
        {"detail", [&](Center& ask, Callback then) { ask.RequestDramaDetail(token, 1, "1001", then); }},
        {"preview", [&](Center& ask, Callback then) { ask.RequestSimplePlayInfo(token, 1, "1001", then); }},
        {"episodes", [&](Center& ask, Callback then) { ask.RequestQueryEpisodeList(token, 1001, 1, then); }},
        {"comments", [&](Center& ask, Callback then) { ask.RequestDanmuRealTimeList("1001", "100101", then); }, "0000"},
        {"history", [&](Center& ask, Callback then) { ask.RequestPlayHistoryFindLimit(token, then); }},
        {"delete history",
         [&](Center& ask, Callback then) {
             ask.RequestPlayHistoryDelBatch(token, {{"1001", 1}, {"1002", 0}}, then);
         }},
        {"clear history", [&](Center& ask, Callback then) { ask.RequestPlayHistoryDelBatchAll(token, then); }},
        {"login", [&](Center& ask, Callback then) { ask.RequestLogin(1, "tor@example.org", "ropes777", "", then); }},
        {"register check", [&](Center& ask, Callback then) { ask.RequestRegisterCheck("tor@example.org", then); }},
        {"register code", [&](Center& ask, Callback then) { ask.RequestRegisterCaptchaSend("new@example.org", then); }},
        {"forgot code", [&](Center& ask, Callback then) { ask.RequestForgotCaptchaSend("tor@example.org", "", then); }},
        {"mobile check", [&](Center& ask, Callback then) { ask.RequestMobileCheck("41555027", "47", then); }},
        {"mobile forgot",
         [&](Center& ask, Callback then) { ask.RequestMobileForgotCaptchaSend("41555027", "47", "", then); }},
        {"qr code", [&](Center& ask, Callback then) { ask.RequestQrCodeInfo(then); }},
        {"fast login", [&](Center& ask, Callback then) { ask.RequestFastLogin(token, then); }},
        {"user", [&](Center& ask, Callback then) { ask.RequestUserInfo(token, then); }},
        {"account", [&](Center& ask, Callback then) { ask.RequestLoginAccount(token, then); }},
        {"refresh", [&](Center& ask, Callback then) { ask.RequestRefreshToken(token, then); }},
        {"messages", [&](Center& ask, Callback then) { ask.RequestUserMessage(token, "system_message", 1, then); },
         "0000"},
        {"uninstall",
         [&](Center& ask, Callback then) {
             ask.RequestUninstallCancel(token, installer::BuildUninstallCancelVIPRequest(2), then);
         },
         "0000"},
        {"set shield",
         [&](Center& ask, Callback then) {
             ask.RequestSetShieldInfo(token, {"1", true}, then);
         }},
        {"shield", [&](Center& ask, Callback then) { ask.RequestGetShieldInfo(token, then); }},
        {"search",
         [&](Center& ask, Callback then) {
             // The keyword mixes a character outside ASCII with spaces, brackets, an ampersand, a
             // tilde and quotes, whose escaping can differ between encoders. The check for A0340
             // below thus covers them too.
             ask.RequestSearchWithKeyWord(token, {"", "灯 (1) & ~'tide'", 10, ""}, then);
         }},
        {"hot", [&](Center& ask, Callback then) { ask.RequestHotSearch(token, then); }},
        {"hot films", [&](Center& ask, Callback then) { ask.RequestHotSearchClassify(token, "MOVIE", then); }},
        {"suggestions", [&](Center& ask, Callback then) { ask.RequestSearchLenovo(token, L"灯", then); }},
        {"placeholders", [&](Center& ask, Callback then) { ask.RequestSearchPlaceHolderList(token, then); }},
        {"filters", [&](Center& ask, Callback then) { ask.RequestScreenCondition(token, then); }},
        {"filtered",
         [&](Center& ask, Callback then) {
             ask.RequestScreenList(token, {.category = "1", .crTagIds = {2, 3}, .size = 10}, then);
         }},
        {"subscribe", [&](Center& ask, Callback then) { ask.RequestReserveOperation(token, "1001", 1, true, then); }},
        {"subscriptions", [&](Center& ask, Callback then) { ask.RequestMyReserveList(token, then); }},
        {"unsubscribe",
         [&](Center& ask, Callback then) {
             // The second id is 1099511627776, which doesn't fit in 32 bits; cut to that width it
             // would be 0.
             ask.RequestReserveCancelBatch(token, {1, 1ULL << 40}, then);
         }},
        {"favourite", [&](Center& ask, Callback then) { ask.RequestFavoritesAdd(token, title, then); }},
        {"is favourite",
         [&](Center& ask, Callback then) {
             ask.RequestIsFavorites(token, {"1001", 1, 7}, then);
         }},
        {"favourites",
         [&](Center& ask, Callback then) {
             ask.RequestFavoritesFindNew(token, {{{"DESC", "time"}}, 0, 60}, then);
         }},
        {"no favourite", [&](Center& ask, Callback then) { ask.RequestFavoritesDelete(token, {{title}}, then); }},
        {"following", [&](Center& ask, Callback then) { ask.RequestBingeWatching(token, then); }},
        {"related",
         [&](Center& ask, Callback then) {
             ask.RequestLikeList(token, {"1001", 1, 6}, then);
         }},
        {"related to all",
         [&](Center& ask, Callback then) {
             std::vector<channel::AlbumStruct> albums(2);
             albums[0].id = 1001;
             albums[0].category = 1;
             albums[1].id = 1002;
             ask.RequestBingeWatchingLikeList(token, albums, then);
         }},
        {"goods", [&](Center& ask, Callback then) { ask.RequestVipGoodsList(token, then); }},
        {"pay channels", [&](Center& ask, Callback then) { ask.RequestPayChannelList(token, then); }},
        {"offer seen",
         [&](Center& ask, Callback then) { ask.RequestPreferentialLogAck(token, {{{.userId = 1}}}, then); }},
        {"subscribed goods", [&](Center& ask, Callback then) { ask.RequestSubscribeGoods(token, then); }},
        {"discount", [&](Center& ask, Callback then) { ask.RequestPlayVipDiscountPopup(token, then); }},
        {"expired discount", [&](Center& ask, Callback then) { ask.RequestExpiredVipDiscountInfo(token, then); }},
        {"best goods", [&](Center& ask, Callback then) { ask.RequestMostFavorableVipGoods(token, then); }},
        // Refused for what they say, not for how they are signed.
        {"register",
         [&](Center& ask, Callback then) { ask.RequestRegisterAndLogin("new@example.org", "secret 9", "0", then); },
         "A"},
        {"forgot check",
         [&](Center& ask, Callback then) { ask.RequestForgotCaptchaCheck("tor@example.org", "0", then); }, "A"},
        {"new password",
         [&](Center& ask, Callback then) { ask.RequestPasswordReset("tor@example.org", "0", "secret 9", then); }, "A"},
        {"mobile code",
         [&](Center& ask, Callback then) { ask.RequestMobileForgotCaptchaCheck("41555027", "47", "0", then); }, "A"},
        {"mobile password",
         [&](Center& ask, Callback then) { ask.RequestMobilePasswordReset("41555027", "0", "secret 9", "47", then); },
         "A"},
        {"qr state", [&](Center& ask, Callback then) { ask.RequestQrCodeState("a b&c=d%+/?#ü", then); }, "A"},
        {"code", [&](Center& ask, Callback then) { ask.RequestSubmitVipCode(token, {"WRONG", 1}, then); }, "B"},
        {"order",
         [&](Center& ask, Callback then) { ask.RequestVipPrePay(token, {.goodsCode = "none", .price = 1}, then); },
         "A"},
        {"paid", [&](Center& ask, Callback then) { ask.RequestVipDeliverStatus(token, "none", then); }},
        {"cancel", [&](Center& ask, Callback then) { ask.RequestCancelSubscription(token, "none", then); }, "A"},
        {"fast logout", [&](Center& ask, Callback then) { ask.RequestFastLogout(token, then); }},
    };
    for (const Case& one : cases) {
        INFO(std::string(one.name));
        const std::string answer = Road::Answer(one.ask);
        // The start of the answer is enough to explain a failure without flooding the report.
        INFO(answer.substr(0, 300));
        const std::string code = Road::CodeOf(answer);
        CHECK(code.starts_with(one.code));
        // Rows that expect "A" would let this code through the prefix check, so it is ruled out by
        // name.
        CHECK(code != "A0340"); // not signed as the service expects
    }
}

TEST_CASE("what is needed to play arrives deciphered")
{
    const Road& road = Road::Get();
    const std::string token = road.SignIn("tor@example.org");

    // The episode id is taken from the parsed detail, so the play request below works only if this
    // first answer was readable.
    const auto detail = channel::drama_parser::ParseDetail(
        Road::Answer([&](Center& ask, Callback then) { ask.RequestDramaDetail(token, 1, "1001", then); }));
    // REQUIRE ends the case here, where CHECK would go on and read the second element of a list
    // that is too short.
    REQUIRE(detail.episodeVo.size() > 1);
    const std::string episode = detail.episodeVo[1].id;

    const auto play = channel::drama_parser::ParsePlay(Road::Answer(
        [&](Center& ask, Callback then) { ask.RequestPlayInfo(token, 1, "1001", episode, "QUIBO_SD", then); }));
    CHECK(play.episodeId == episode);
    // The parser finds a proper address only in data that has already been deciphered.
    CHECK(play.mediaUrl.starts_with("https://"));

    // The title is there to be recognised: the callback gets these parameters back beside the
    // answer and checks that they are the ones sent with the question.
    const DramaDownloadParams wanted{.seasonId = "1001", .episodeId = episode, .quality = "", .title = "mine"};
    const auto download = channel::drama_parser::ParseDownloadSruct(Road::Answer([&](Center& ask, Callback then) {
        ask.RequestDramaDownload(token, wanted, [=](const std::string& answer, const DramaDownloadParams& params) {
            CHECK(params.title == "mine");
            then(answer);
        });
    }));
    CHECK(download.newSign.size() >= 20);
}

TEST_CASE("data that can't be deciphered stays as it came")
{
    const Road& road = Road::Get();
    const auto detail = [](Center& ask, Callback then) { ask.RequestDramaDetail("", 1, "1001", then); };
    // The bodies come closer to a proper answer one by one: nothing, text that doesn't parse, an
    // array instead of an object, no data, data that is a number, and data that is a string but
    // can't be deciphered. The client has to hand over each of them unchanged.
    for (const std::string body : {"", "no JSON", "[1]", R"({"code":"00000"})", R"({"code":"00000","data":7})",
                                   R"({"code":"00000","data":"bm90IGVuY3J5cHRlZA=="})"}) {
        INFO(body);
        // The rule is serialized rather than pasted together because the bodies contain quotes
        // themselves, which have to be escaped inside the JSON.
        road.Weather(json::serialize(json::object{{"path", "/cms/pc/movieDrama/get"}, {"times", 1}, {"body", body}}));
        CHECK(Road::Answer(detail) == body);
    }
}

TEST_CASE("codes for the whole client go to the main window")
{
    const Road& road = Road::Get();
    // Stands for requests whose answer is replaced when the code concerns the whole client: the
    // window is told, and the caller gets "invalidate".
    const Road::Question checked = [](Center& ask, Callback then) { ask.RequestVersionInfo("", then); };
    // Stands for requests with enciphered data: the window is told as well, but the caller still
    // sees the service's own code.
    const Road::Question sealed = [](Center& ask, Callback then) { ask.RequestDramaDetail("", 1, "1001", then); };
    // Stands for answers handed over with their headers: the caller gets the code and the window
    // hears nothing.
    const Road::Question raw = [](Center& ask, Callback then) {
        ask.RequestNavigationBar("", [=](const std::string& answer, const Center::AnswerHeaders&) { then(answer); });
    };
    // The code is what the service is made to say, answer is what Road::CodeOf then reads, and
    // told is what the window has collected. With A0802 the version request gives "invalidate" and
    // "A0802 ", while the navigation request gives "A0802" and an empty string. A0230 is left to
    // the caller and not told to the window.
    struct {
        Road::Question ask;
        std::string code;
        std::string answer;
        std::string told;
    } const cases[] = {
        {checked, "A0802", "invalidate", "A0802 "},
        {checked, "A2000", "invalidate", "A2000 "},
        {checked, "A0230", "A0230", ""},
        {sealed, "A0802", "A0802", "A0802 "},
        {raw, "A0802", "A0802", ""},
    };
    for (const auto& one : cases) {
        INFO(one.code);
        // The window adds to this string for as long as it lives, so what earlier rounds or cases
        // left there has to go first.
        Window().codes.clear();
        // For the first row this makes {"path":"*","times":1,"code":"A0802"}.
        road.Weather(R"({"path":"*","times":1,"code":")" + one.code + "\"}");
        CHECK(Road::CodeOf(Road::Answer(one.ask)) == one.answer);
        CHECK(Window().codes == one.told);
    }
    road.ClearWeather();
}

TEST_CASE("a token that is refused makes the client ask who the viewer is, unless it is another's")
{
    const Road& road = Road::Get();
    FakeViewer viewer;
    // The service refuses every token in this case; only a refusal of this one concerns the
    // current viewer.
    viewer.token = "spent";
    CInterfaceComponent::GetInstance().Register("login", &viewer);
    // None of the three has a callback, so the refusal has to be noticed even when nobody takes
    // the answer.
    const std::function<void(Center&, const std::string& token)> questions[] = {
        [](Center& ask, const std::string& token) { ask.RequestVipPrePay(token, {}, nullptr); },
        [](Center& ask, const std::string& token) { ask.RequestPlayInfo(token, 1, "1001", "100101", "", nullptr); },
        [](Center& ask, const std::string& token) { ask.RequestDramaDownload(token, {}, nullptr); },
    };
    // Without a number of times the rule holds for all questions below, until the weather is
    // cleared.
    road.Weather(R"({"path":"*","code":"A0230"})");
    int refusals = 0;
    for (const auto& question : questions) {
        // Both questions are refused, but the second carries a token that is no longer the
        // viewer's, as after a change of account. A pair may therefore add only one refusal.
        Road::OnUi([&] {
            question(Center::GetInstance(), "spent");
            question(Center::GetInstance(), "of the viewer before");
        });
        Road::Settle();
        // The expected count grows by one a round: 1, 2 and 3. A second refusal counted in a round
        // would show at once.
        CHECK(viewer.refusals == ++refusals);
    }
    // This goes by itself while a film plays, which would end.
    Road::OnUi([] { Center::GetInstance().UploadPlayHistoryBatch("spent", {{}}, nullptr); });
    Road::Settle();
    // The upload was refused with the viewer's own token, yet the count stays at 3.
    CHECK(viewer.refusals == refusals);
    // The viewer lives on this function's stack, so it must be unregistered before the case
    // returns, or the registry would keep a dangling pointer.
    CInterfaceComponent::GetInstance().Unregister("login");
    road.ClearWeather();
}

TEST_CASE("what a wrong clock has signed is signed anew when the service refuses it")
{
    const Road& road = Road::Get();
    auto& environment = CZQClientEnvManager::GetInstance();
    // Signed, because the differences taken below can be negative.
    const auto now = [] { return static_cast<std::int64_t>(utility::time::GetCurrentTimestampInMS()); };
    // One hour in milliseconds.
    constexpr std::int64_t kHours = 3'600'000;
    const std::pair<std::string, Road::Question> questions[] = {
        {"/cms/pc/movieDrama/get", [](Center& ask, Callback then) { ask.RequestDramaDetail("", 1, "1001", then); }},
        {"/user/auth/pc/register/check",
         [](Center& ask, Callback then) { ask.RequestRegisterCheck("tor@example.org", then); }},
    };
    struct Case {
        std::int64_t off; // the client's clock
        // Pasted into the rule after the path and a comma, so it can't be empty. A delay of 0
        // serves the rows that want no special weather.
        const char* weather;
        // How many requests the service noted for one question: 2 means that it was signed and
        // sent again.
        std::size_t asked;
        std::string code;
        // Whether the client's clock has to be right afterwards; otherwise it must still be off by
        // the same amount.
        bool learns;
    };
    road.service.Control("POST", "wishes", R"({"clock":0})");
    // A clock three hours off in either direction costs one extra request and is then corrected.
    // If the second try is refused as well, the code reaches the caller and the clock stays as it
    // was. With a clock that is right, a refusal is not tried again, and a status of 500 is not
    // either.
    for (const Case& one : {
             Case{0, R"("delay":0)", 1, "00000", false},
             {-3 * kHours, R"("delay":0)", 2, "00000", true},
             {+3 * kHours, R"("delay":0)", 2, "00000", true},
             {-3 * kHours, R"("times":1,"status":403,"body":"")", 2, "00000", true}, // without a word
             {-3 * kHours, R"("code":"A0210")", 2, "A0210", false},                  // it is something else
             {-3 * kHours, R"("status":500,"body":"")", 1, "", false},               // nobody knows what was done
             {0, R"("code":"A0210")", 1, "A0210", false},
         }) {
        for (const auto& [path, ask] : questions) {
            CAPTURE(path);
            CAPTURE(one.off);
            CAPTURE(one.weather);
            road.ClearWeather();
            road.Weather(R"({"path":"*",)" + std::string(one.weather) + "}");
            // Set anew in each round, because the round before may have corrected it.
            environment.SetServerTime(now() + one.off);
            CHECK(Road::CodeOf(Road::Answer(ask)) == one.code);
            CHECK(road.Noted(path).size() == one.asked);
            const std::int64_t off = environment.GetServerTimestamp() - now();
            // The 20 seconds leave room for slow requests and are far below the 10'800'000 ms of
            // three hours. A client that started at -10'800'000 and learned the time must end near
            // 0; one that didn't learn must end near -10'800'000.
            CHECK(std::abs(off - (one.learns ? 0 : one.off)) < 20'000);
        }
    }
    // The environment outlives this case, so its clock is set right for those that follow.
    environment.SetServerTime(now());
    road.service.Control("POST", "wishes", R"({"clock":null})");
    road.ClearWeather();
}

TEST_CASE("answers come in the order of the questions, and playing does not wait for them")
{
    const Road& road = Road::Get();
    road.Weather(R"({"path":"/home/pc/getHome","times":1,"delay":600})");
    std::string order;
    // Makes a callback that appends its name. The string is captured by reference and has to live
    // until Road::Settle returns.
    auto note = [&order](const char* name) { return [&order, name](const std::string&) { order += name; }; };
    Road::OnUi([&] {
        auto& center = Center::GetInstance();
        center.RequestHomePage("", "101", note("home "));
        center.RequestReserveMore("", 101, note("reserve "));
        center.RequestDramaDetail("", 1, "1001", note("detail "));
        // Callbacks don't run inside the call that asks: nothing has arrived while this function
        // is still running.
        CHECK(order.empty());
    });
    Road::Settle();
    // The detail overtakes the delayed home page because it doesn't wait in the same line. The
    // reserve list, which nothing delays by itself, still comes after the home page it was asked
    // behind.
    CHECK(order == "detail home reserve ");
}

TEST_CASE("the log says of each request how it went, and of a dead server once a minute")
{
    const Road& road = Road::Get();
    LoggedLines log;
    // Asks once under the given weather and returns what was logged for it; an empty string means
    // that no rule is set.
    const auto ask = [&](const std::string& weather) {
        road.ClearWeather();
        if (!weather.empty())
            road.Weather(R"({"path":"/config/pc/version/info/get",)" + weather + "}");
        Road::Answer([](Center& center, Callback then) { center.RequestVersionInfo("", then); });
        return log.Take();
    };
    const std::string line = "GetBodyAndLogTime request https://" + road.service.Host() + "/config/pc/version/info/get";
    const auto says = [&](const std::string& logged, const char* how, const char* reason) {
        CAPTURE(logged);
        // The first part pins the exact address and outcome, the second the reason. The time
        // between them varies, so it is not compared.
        CHECK(logged.find(line + how) != std::string::npos);
        CHECK(logged.find(reason) != std::string::npos);
    };
    says(ask(""), " takes ", " ms.");
    says(ask(R"("status":500)"), " failed after ", "ms: status 500\n");
    says(ask(R"("part":0.5)"), " failed after ", "ms: read: partial message");
    // This failure was already logged two questions ago, so it is left out, although a failure of
    // another kind was logged in between.
    CHECK(ask(R"("status":500)") == "");
    // A request that succeeds ends the silence, so the same status is logged again in the next
    // line.
    says(ask(""), " takes ", " ms.");
    says(ask(R"("status":500)"), " failed after ", "ms: status 500\n");
    road.ClearWeather();

    // Five different addresses on one dead host, one after another. Waiting for each keeps the
    // promise alive until its callback has run and makes 0.jpg the first to fail.
    for (int i = 0; i < 5; ++i) {
        std::promise<void> done;
        CDataCenter::GetInstance().DownloadPosterImage("https://127.0.0.1:1/" + std::to_string(i) + ".jpg", L"/tmp/x",
                                                       [&](auto&&...) { done.set_value(); });
        done.get_future().wait();
    }
    const std::string logged = log.Take();
    // One line for five failures: a new address on the same host doesn't earn a new one.
    CHECK(std::ranges::count(logged, '\n') == 1);
    CHECK(logged.find("https://127.0.0.1:1/0.jpg failed after ") != std::string::npos);
    CHECK(logged.find("connect: Connection refused") != std::string::npos);
}

TEST_CASE("a service that is away, and a question that nobody waits for")
{
    // Points the client at a local port that refuses connections and keeps the real host, which is
    // put back before the next question.
    const std::string host = std::exchange(GetServerConfig().api_host, "127.0.0.1:1");
    // The callback still has to come, with empty text, or Road::Answer would have nothing to
    // return. The next line asks the same of a request with enciphered data.
    CHECK(Road::Answer([](Center& ask, Callback then) { ask.RequestVersionInfo("", then); }).empty());
    CHECK(Road::Answer([](Center& ask, Callback then) { ask.RequestDramaDetail("", 1, "1001", then); }).empty());
    GetServerConfig().api_host = host;
    // The service answers this one, but there is no callback to call; the client has to get
    // through that.
    Road::OnUi([] { Center::GetInstance().RequestPlayHistoryDelBatchAll("", nullptr); });
    Road::Settle();
}

TEST_CASE("who is gone before the question was sent is not answered, but a change is made")
{
    const Road& road = Road::Get();
    const std::string token = road.SignIn("mira@example.org");
    road.ClearWeather();
    road.Weather(R"({"path":"/cms/pc/reserve/more","times":1,"delay":300})");
    Road::OnUi([&] {
        auto& center = Center::GetInstance();
        // Lives only until this function returns. The questions below are then still waiting
        // behind the delayed one, so their callbacks have expired before their turn to be sent
        // comes.
        nbase::WeakCallbackFlag page;
        const Callback show = page.ToWeakCallback([](const std::string&) { FAIL("nobody is there"); });
        center.RequestReserveMore("", 101, [](const std::string&) {}); // the others wait for it
        center.RequestHomePage("", "101", show);
        center.RequestScreenList("", {}, show);
        center.RequestUserInfo(token, show);
        center.RequestFavoritesAdd(token, {"1001", 1}, show);
    });
    Road::Settle();
    // Questions that only fetch something are dropped unsent once their callback has expired.
    CHECK(road.Noted("/home/pc/getHome").empty());
    CHECK(road.Noted("/cms/pc/search/screen/list").empty());
    CHECK(road.Noted("/auth/pc/userInfo").empty());
    // Adding a favourite changes something on the service, so it is sent even though nobody will
    // hear the answer.
    CHECK(road.Noted("/user/behavior/pc/favorites/add").size() == 1);
    road.ClearWeather();
}

TEST_CASE("the QR code's answer is for the login window only")
{
    // The window now says that the login is not visible, so the answer has to be dropped on its
    // way to the callback.
    Window().shows_login = false;
    bool answered = false;
    Road::OnUi([&] { Center::GetInstance().RequestQrCodeState("key", [&](const std::string&) { answered = true; }); });
    Road::Settle();
    CHECK_FALSE(answered);
    // The window is shared by all cases, so the default comes back.
    Window().shows_login = true;
}

TEST_CASE("watch history goes up in requests of fifty")
{
    const Road& road = Road::Get();
    const std::string token = road.SignIn("mira@example.org");
    // Each pair is a number of records and the sizes of the requests they should make: 51 records
    // give 50 and 1, while 100 give two full requests and no empty third. No records still make
    // one request, with an empty body.
    for (const auto& [count, sizes] : std::initializer_list<std::pair<std::size_t, std::vector<std::size_t>>>{
             {0, {0}}, {50, {50}}, {51, {50, 1}}, {100, {50, 50}}}) {
        road.ClearWeather();
        channel::HistoryUploadList records(count);
        for (std::size_t i = 0; i < count; ++i) {
            // Different ids for all records, from 1001 upwards.
            records[i].contentId = std::to_string(1001 + i);
            records[i].contentEpisodeId = "100101";
        }
        std::vector<std::string> ids;
        const std::string answer = Road::Answer([&](Center& ask, Callback then) {
            ask.UploadPlayHistoryBatch(token, records, [&, then](const std::string& text, const auto& content_ids) {
                ids = content_ids;
                then(text);
            });
        });
        CHECK(Road::CodeOf(answer) == "00000");
        // The callback gets the ids of the whole list, not just those of the last request: 51 for
        // 51 records.
        CHECK(ids.size() == count);
        std::vector<std::size_t> sent;
        for (const json::value& request : road.Noted("/user/behavior/pc/history/addBatchLog"))
            sent.push_back(request.at("body").as_array().size());
        CHECK(sent == sizes);
    }
}

TEST_CASE("the domain list names the service of this channel")
{
    const auto domains =
        dc::ParseDomainInfoArray(Road::Answer([](Center& ask, Callback then) { ask.RequestHighDefenseDomains(then); }));
    // The lines below read the first element, so the case must stop here if the list is empty.
    REQUIRE(domains.size() == 1);
    CHECK(domains[0].clientType == CZQClientEnvManager::GetInstance().GetChannel());
    CHECK(domains[0].i == Road::Get().service.Host());

    // A null or absent field doesn't cost the entry.
    CHECK(dc::ParseDomainInfoArray(R"([{"n":"no list","v":null}])").size() == 1);
    // A value of the wrong type does, and it takes the whole list with it: in the fourth text the
    // first entry is fine, yet nothing is returned.
    for (const char* broken : {"", "{}", "invalidate", R"([{"i":"a"},{"all":1.5}])", R"([{"i":7}])", "[1]"})
        CHECK(dc::ParseDomainInfoArray(broken).empty());
}

TEST_CASE("a click does not wait for what comes by itself")
{
    const Road& road = Road::Get();
    road.ClearWeather();
    road.Weather(R"([{"path":"/cms/pc/search/hot*","delay":2000},
                     {"path":"/cms/pc/movieDrama/getSimplePlayInfo","delay":2000},
                     {"path":"/order/h5/vip/user/deliverStatus","delay":2000}])");
    // Three questions that each take two seconds are under way before the click. Their callbacks
    // are empty, since only the time they take matters.
    Road::OnUi([] {
        Center::GetInstance().RequestSimplePlayInfo("", 1, "1001", {}); // the preview under the mouse
        Center::GetInstance().RequestHotSearch("", {});
        Center::GetInstance().RequestVipDeliverStatus("", "VO1", {});
    });
    const auto clicked = std::chrono::steady_clock::now();
    Road::Answer([](Center& ask, Callback then) { ask.RequestHomePage("", "101", then); });
    Road::Answer([](Center& ask, Callback then) { ask.RequestDramaDetail("", 1, "1001", then); });
    // The limit equals the delay: both questions together have to be answered without sitting out
    // any of the three.
    CHECK(std::chrono::steady_clock::now() - clicked < std::chrono::seconds(2));
    road.ClearWeather();
}

TEST_CASE("who has paid does not wait for what comes by itself")
{
    const Road& road = Road::Get();
    road.ClearWeather();
    road.Weather(R"({"path":"/cms/pc/search/hot*","delay":2000})");
    Road::OnUi([] { Center::GetInstance().RequestHotSearch("", {}); });
    const auto paid = std::chrono::steady_clock::now();
    // In the case before, this question was among those that others must not wait for. Here it
    // must not itself wait behind the slow search.
    Road::Answer([](Center& ask, Callback then) { ask.RequestVipDeliverStatus("", "VO1", then); });
    CHECK(std::chrono::steady_clock::now() - paid < std::chrono::seconds(2));
    road.ClearWeather();
}

// Last: the client never stops quitting.
TEST_CASE("a client that quits asks nothing more and hears nothing more")
{
    const Road& road = Road::Get();
    road.ClearWeather();
    road.Weather(R"({"path":"/home/pc/getHome","delay":500})");
    bool answered = false;
    // Shared by both questions, so a single answer to either would show.
    auto note = [&](const std::string&) { answered = true; };
    Road::OnUi([&] {
        Center::GetInstance().RequestHomePage("", "101", note);
        Center::GetInstance().RequestReserveMore("", 101, note);
    });
    // Long enough for the first request to reach the service, and short enough that its answer,
    // held back for 500 ms, is still outstanding when the client begins to quit.
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    GetAppGlobalState().quitting = true;
    Road::Settle();
    // The home page was asked for, but its answer came too late to be passed on.
    CHECK_FALSE(answered);
    CHECK(road.Noted("/home/pc/getHome").size() == 1);
    // It was waiting behind the home page when the client began to quit, so it was never sent.
    CHECK(road.Noted("/cms/pc/reserve/more").empty());
}
