#include "tests/soak/Calm.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "platform/window/Window.h"
#include "tests/bench/Measure.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/Shopping.h"
#include "tests/e2e/StoredHistory.h"
#include "tests/support/Packages.h"
#include "utility/HttpClient.h"
#include "utility/Time.h"

namespace soak {

namespace {

using e2e::MiddleOf;
using e2e::WaitUntil;

// ---- What is open can be closed by mouse

constexpr const char* kClosers[] = {"msg_box_btn_cancel", "msg_box_btn_ok", "wnd_close", "btn_close",
                                    "closebtn",           "close_btn",      "close",     "small_window_close",
                                    "close_player_btn"};

struct Closer {
    std::string name;
    POINT place;
    std::string covered_by; // another window, which a click there reaches

    bool operator==(const Closer& other) const
    {
        return std::tie(name, place.x, place.y) == std::tie(other.name, other.place.x, other.place.y);
    }
};

bool IsSame(const RECT& a, const RECT& b)
{
    return std::tie(a.left, a.top, a.right, a.bottom) == std::tie(b.left, b.top, b.right, b.bottom);
}

std::string WhatCovers(const Run& run, const desktop::Element& button)
{
    const RECT reached = platform::GetWindowRect(run.desk.WindowAt(MiddleOf(button)));
    for (desktop::Element above = button.Parent(); above; above = above.Parent())
        if (IsSame(above.Place(), reached))
            return {};
    for (const desktop::Element& window : run.viewer.reader.Windows())
        if (IsSame(window.Place(), reached))
            return window.Id();
    return "another program";
}

// The newest window last.
std::vector<Closer> FindClosers(const Run& run)
{
    std::vector<Closer> closers;
    for (const desktop::Element& window : run.viewer.reader.Windows())
        for (const char* name : kClosers)
            for (const desktop::Element& button : window.FindAll(name))
                if (button.Has("showing"))
                    closers.push_back({window.Id() + "'s " + name, MiddleOf(button), WhatCovers(run, button)});
    return closers;
}

// The player over the main window, with its bars.
void ShowWindows(Run& run)
{
    for (const wchar_t* name : {kMainWindow, kPlayer}) {
        const HWND window = run.Listed(name);
        if (!window)
            continue;
        run.desk.Activate(window);
        WaitUntil([&] { return run.desk.ActiveWindow() == window; }, 2000);
        const RECT place = platform::GetWindowRect(window);
        run.viewer.screen.MoveMouse({place.left + 150, place.top + 60});
        run.viewer.screen.MoveMouse({place.left + 155, place.top + 65});
    }
}

void CloseWindows(Run& run)
{
    for (int tries = 0; tries < 30; ++tries) {
        ShowWindows(run);
        const std::vector<Closer> closers = FindClosers(run);
        if (closers.empty() && !run.Listed(kPlayer))
            return;
        if (closers.empty()) { // a film in full screen has none
            run.viewer.screen.Key("Escape");
            WaitUntil([&] { return !FindClosers(run).empty(); }, 1000);
            continue;
        }
        const auto closer = std::ranges::find(closers.rbegin(), closers.rend(), "", &Closer::covered_by);
        std::string covered;
        for (const Closer& other : closers)
            if (!other.covered_by.empty())
                covered += "; " + other.name + " lies under " + other.covered_by;
        Expect(closer != closers.rend(), "nothing can be closed" + covered);
        run.Say("close by " + closer->name);
        run.viewer.screen.Click(closer->place);
        Expect(WaitUntil([&] { return FindClosers(run) != closers; }, 10000), closer->name + " does nothing" + covered);
    }
    Expect(false, "windows keep coming");
}

void UseSettings(Run& run)
{
    Expect(WaitUntil([&] { return run.Click("main_setting_btn") && run.Seen("wnd_close", 2000); }, 10000),
           "Settings do not open");
    Expect(run.Click("wnd_close") && WaitUntil([&] { return !run.Seen("wnd_close"); }, 10000), "Settings do not close");
}

// ---- The first page

constexpr const char* kFailures[] = {"The page did not load", "The service does not answer", "No connection"};

std::string SentenceOfFailure(const Run& run)
{
    for (const desktop::Element& window : run.viewer.reader.Windows())
        for (const desktop::Element& control : window.FindShowing())
            for (const std::string text = control.Text(); const char* failure : kFailures)
                if (text.starts_with(failure))
                    return text;
    return {};
}

void RefreshPage(Run& run)
{
    Expect(run.Click("navigator_101", 30000), "the channels do not come");
    Expect(run.Click("main_refresh_btn"), "there is no refresh button");
    Expect(static_cast<bool>(run.Seen("poster", 30000)), "the first page stays empty");
    std::string failure;
    Expect(WaitUntil([&] { return (failure = SentenceOfFailure(run)).empty(); }, 15000), "it still says: " + failure);
}

// ---- The viewer and their membership

struct Account {
    std::string name; // empty when nobody is signed in
    std::string member_until;
};

Account ReadCard(Run& run)
{
    if (!e2e::IsSignedIn(run.viewer))
        return {};
    const POINT button = MiddleOf(run.Seen("main_login_btn"));
    const auto comes = [&] {
        run.viewer.screen.MoveMouse({button.x - 200, button.y + 400});
        WaitUntil([&] { return !run.Seen("tip_logout"); }, 3000);
        run.viewer.screen.MoveMouse(button);
        return static_cast<bool>(run.Seen("tip_logout", 3000));
    };
    Expect(WaitUntil(comes, 20000), "the viewer's card does not open");
    return {run.Seen("tip_nick_name").Text(), run.Seen("vip_time").Text()};
}

// As the service has it; empty for who is no member.
std::string MemberUntil(Run& run, const std::string& name)
{
    const boost::json::object user = run.KnownUser("name", name);
    const auto end = user.empty() ? 0 : user.at("vip").at("expireTime").to_number<std::uint64_t>();
    return end > utility::time::GetCurrentTimestampInMS() ? utility::time::GetStringOfTimestampInS(end / 1000) : "";
}

void CompareAccount(Run& run)
{
    const bool may_be_out =
        run.signed_in.empty() || run.may_be_signed_out || run.viewer.service.CountRequests("/auth/pc/fastLogout") > 0;
    Account shown;
    std::string known;
    const auto agrees = [&] {
        shown = ReadCard(run);
        known = MemberUntil(run, shown.name);
        if (shown.name.empty())
            return may_be_out;
        return known.empty() ? !shown.member_until.starts_with("20") : shown.member_until == known;
    };
    Expect(WaitUntil(agrees, 70000), "the card says \"" + shown.name + "\", \"" + shown.member_until + "\" after \"" +
                                         run.signed_in + "\"; the service has \"" + known + "\"");
    run.signed_in = shown.name;
    run.may_be_signed_out = false;
}

// ---- Money

void VisitShop(Run& run)
{
    e2e::AskForPurchase(run.viewer);
    Expect(static_cast<bool>(run.Seen("pay_btn", 30000)), "the shop does not open");
    const std::string known = MemberUntil(run, run.signed_in);
    const auto says = [&](const std::string& text) { return run.Seen("vip_time").Text() == text; };
    Expect(known.empty() || WaitUntil([&] { return says(known); }, 10000), "the shop does not know of the membership");
    CloseWindows(run);
}

// After a payment the client asks for the viewer before it makes another order. It forgets its orders when it ends.
void CheckOrders(Run& run)
{
    const boost::json::object known = run.Known();
    const boost::json::value requests = e2e::Ask(run.viewer, "requests");
    const auto number = [](const boost::json::value& value) { return value.to_number<std::int64_t>(); };
    std::int64_t asked = 0;
    for (const boost::json::value& request : requests.as_array()) {
        const std::int64_t time = number(request.at("time"));
        if (request.at("path") == "/auth/pc/userInfo")
            asked = time;
        if (request.at("path") != e2e::kOrders)
            continue;
        for (const auto& [name, order] : known.at("orders").as_object()) {
            const boost::json::value* paid = order.as_object().if_contains("paid");
            const bool is_unknown = paid && number(*paid) < time && number(*paid) > asked;
            Expect(!is_unknown || number(order.at("made")) < run.client_started,
                   "who has paid " + std::string(name) + " was asked to pay again");
        }
    }
}

// ---- Downloads

// In parts, as an answer has a bound.
bool IsAsServed(const channel::DownloadTask& task)
{
    constexpr std::size_t part = 4 << 20;
    const std::string kept = packages::ReadFile(task.localPath);
    std::string log;
    std::string error;
    for (std::size_t at = 0; at < kept.size(); at += part) {
        const std::string range = "bytes=" + std::to_string(at) + "-" + std::to_string(at + part - 1);
        if (utility::net::CHttpClient().Get(task.downloadUrl, {{"Range", range}}, log, error).body !=
            kept.substr(at, part))
            return false;
    }
    return !kept.empty();
}

void CheckDownloads(Run& run)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    if (user.empty())
        return;
    const std::string id = boost::json::serialize(user.at("id"));
    std::vector<channel::DownloadTask> finished;
    std::vector<channel::DownloadTask> others;
    CLocalData database(e2e::DatabaseFile());
    database.LoadDownloadTasks(id, channel::DOWNLOAD_STATE_FINISHED, finished);
    database.LoadDownloadTasksNotState(id, others);
    for (const channel::DownloadTask& task : finished)
        Expect(IsAsServed(task), task.localPath + " is not what the service has");
    if (others.empty())
        return;

    Expect(run.Click("main_download_btn") && run.Click("downloading"), "the downloads do not open");
    const auto on_disk = [] {
        return utility::fs::FileSystem::get_directory_size(utility::fs::FileSystem::get_video_dir());
    };
    const std::int64_t before = on_disk();
    const bool is_member = !MemberUntil(run, run.signed_in).empty();
    std::string says;
    const auto is_well = [&] {
        says = run.Seen("speed").Text();
        return is_member ? on_disk() > before || says == "Paused" || says.starts_with("The network failed")
                         : says.starts_with("Your VIP has ended");
    };
    Expect(WaitUntil(is_well, 30000), "a download stands still and says: " + says);
}

// ---- A film

// Where the service has the viewer in it; -1 for nowhere.
int PlaceKnown(Run& run, const std::string& film)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    const boost::json::value* entry = user.empty() ? nullptr : user.at("history").as_object().if_contains(film);
    return entry ? entry->at("progress").to_number<int>() : -1;
}

// Until it has moved on, then closes it. Tells where it began.
int WatchFor(Run& run, const e2e::Film& film)
{
    Expect(e2e::WaitForPicture(run.viewer, film, 60000), "the film does not play");
    const RECT place = platform::GetWindowRect(run.Listed(kPlayer));
    Expect(place.right - place.left >= 800, "the film opens in a stamp");
    int began = 0;
    const auto clock = [&] { return e2e::ClockOf(run.viewer); };
    Expect(WaitUntil([&] { return (began = clock()) > 0; }, 20000), "the film has no time");
    Expect(WaitUntil([&] { return clock() > began + 2; }, 20000), "the film stands still");
    Expect(e2e::ClosePlayer(run.viewer), "the player does not close");
    return began;
}

void PlayFilm(Run& run)
{
    e2e::Viewer& viewer = run.viewer;
    const std::string now = std::to_string(utility::time::GetCurrentTimestampInMS());
    const int before = viewer.service.CountRequests(e2e::kAddresses);
    Expect(run.Click("navigator_101") && run.Click("poster") &&
               viewer.service.WaitForRequest(e2e::kAddresses, before + 1),
           "a click plays no film");
    const e2e::Film film = e2e::LastFilm(viewer);
    const int began = WatchFor(run, film);

    const std::string row = " FROM play_history WHERE SEASON_ID = " + film.id + " AND LOCAL_TIMESTAMP > " + now;
    int kept = 0;
    Expect(WaitUntil([&] { return (kept = e2e::AskDatabase("SELECT POSITION" + row)) > began; }, 10000),
           "a film that played on from " + std::to_string(began) + " s has " + std::to_string(kept) +
               " s in the history");
    int known = 0;
    const auto agree = [&] { return (known = PlaceKnown(run, film.id)) == e2e::AskDatabase("SELECT POSITION" + row); };
    Expect(run.signed_in.empty() || WaitUntil(agree, 30000),
           "the history has the film at " + std::to_string(kept) + " s, the service at " + std::to_string(known));
}

// What was watched last, here or elsewhere, goes on where it was left.
void GoOn(Run& run)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    if (user.empty())
        return;
    const boost::json::object& history = user.at("history").as_object();
    const auto time = [](const auto& entry) {
        return entry.value().at("timestamp").template to_number<std::int64_t>();
    };
    const auto last = std::ranges::max_element(history, {}, time);
    if (last == history.end())
        return;
    const int left = last->value().at("progress").to_number<int>();
    const e2e::Film film = e2e::FilmOf(run.viewer, last->key(), last->value().at("episodeNo").to_number<int>());
    Expect(run.Click("main_history_btn") && run.Click("watch_history"), "the history does not open");
    Expect(WaitUntil([&] { return run.Seen("title_text_1").Text() == film.name; }, 30000),
           "the history does not begin with " + film.name);
    Expect(run.Click("title_text_1"), "the history closes by itself");
    const int began = WatchFor(run, film);
    Expect(began >= left - 1 && began <= left + 10,
           "a film that was left at " + std::to_string(left) + " s goes on at " + std::to_string(began));
}

void CheckDatabase(Run&)
{
    Expect(e2e::AskDatabase("SELECT COUNT(*) FROM pragma_integrity_check WHERE integrity_check <> 'ok'") == 0,
           "the database is damaged");
}

void CheckMemory(Run& run)
{
    constexpr int most = 60; // megabytes more than in the first calm
    const auto now = [&] { return static_cast<int>(bench::ResidentMegabytes(run.client->Id())); };
    if (run.memory == 0)
        run.memory = now();
    const bool is_well = WaitUntil([&] { return now() <= run.memory + most; }, 10000); // what the film had goes late
    run.Say(std::to_string(now()) + " MB");
    Expect(is_well, "the client has grown from " + std::to_string(run.memory) + " to " + std::to_string(now()) + " MB");
}

constexpr void (*kChecks[])(Run& run) = {
    UseSettings,    RefreshPage, CompareAccount, VisitShop,     CheckOrders,
    CheckDownloads, PlayFilm,    GoOn,           CheckDatabase, CheckMemory,
};

} // namespace

void CheckAll(Run& run)
{
    run.Say("calm");
    run.viewer.service.Clear("weather");
    run.StartClient();
    Expect(run.viewer.MainWindow(60000) != nullptr, "no main window comes");
    for (const auto check : kChecks) {
        CloseWindows(run); // offers come by themselves
        check(run);
    }
    run.viewer.service.Clear("requests");
}

} // namespace soak
