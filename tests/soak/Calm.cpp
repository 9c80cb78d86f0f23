#include "tests/soak/Calm.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "platform/window/Window.h"
#include "tests/bench/Measure.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/StoredHistory.h"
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
    bool is_covered;

    bool operator==(const Closer& other) const
    {
        return std::tie(name, place.x, place.y) == std::tie(other.name, other.place.x, other.place.y);
    }
};

bool IsSame(const RECT& a, const RECT& b)
{
    return std::tie(a.left, a.top, a.right, a.bottom) == std::tie(b.left, b.top, b.right, b.bottom);
}

// Whether a click there reaches another window than the button's own.
bool IsCovered(const Run& run, const desktop::Element& button)
{
    const RECT reached = platform::GetWindowRect(run.desk.WindowAt(MiddleOf(button)));
    for (desktop::Element above = button.Parent(); above; above = above.Parent())
        if (IsSame(above.Place(), reached))
            return false;
    return true;
}

std::vector<Closer> FindClosers(const Run& run)
{
    std::vector<Closer> closers;
    for (const desktop::Element& window : run.viewer.reader.Windows())
        for (const char* name : kClosers)
            for (const desktop::Element& button : window.FindAll(name))
                if (button.Has("showing"))
                    closers.push_back({name, MiddleOf(button), IsCovered(run, button)});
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
        const auto closer = std::ranges::find(closers.rbegin(), closers.rend(), false, &Closer::is_covered);
        Expect(closer != closers.rend(), "a click does not reach " + closers.front().name);
        run.Say("close by " + closer->name);
        run.viewer.screen.Click(closer->place);
        Expect(WaitUntil([&] { return FindClosers(run) != closers; }, 10000), closer->name + " does nothing");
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
    const POINT button = MiddleOf(run.Seen("main_login_btn"));
    run.viewer.screen.MoveMouse({button.x - 200, button.y + 400});
    WaitUntil([&] { return !run.Seen("tip_logout"); }, 3000);
    run.viewer.screen.MoveMouse(button);
    if (!run.Seen("tip_logout", 3000))
        return {};
    return {run.Seen("tip_nick_name").Text(), run.Seen("vip_time").Text()};
}

// As the service has it; empty for who is no member.
std::string MemberUntil(Run& run, const std::string& name)
{
    const boost::json::object user = run.KnownUser(name);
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

// ---- A film

// Where the service has the viewer in it; -1 for nowhere.
int PlaceKnown(Run& run, const std::string& film)
{
    const boost::json::object user = run.KnownUser(run.signed_in);
    const boost::json::value* entry = user.empty() ? nullptr : user.at("history").as_object().if_contains(film);
    return entry ? entry->at("progress").to_number<int>() : -1;
}

void PlayFilm(Run& run)
{
    e2e::Viewer& viewer = run.viewer;
    const std::string began = std::to_string(utility::time::GetCurrentTimestampInMS());
    const int before = viewer.service.CountRequests(e2e::kAddresses);
    Expect(run.Click("poster") && viewer.service.WaitForRequest(e2e::kAddresses, before + 1), "a click plays no film");
    const e2e::Film film = e2e::LastFilm(viewer);
    Expect(e2e::WaitForPicture(viewer, film, 60000), "the film does not play");
    const RECT place = platform::GetWindowRect(run.Listed(kPlayer));
    Expect(place.right - place.left >= 800, "the film opens in a stamp");
    const int clock = e2e::ClockOf(viewer);
    Expect(WaitUntil([&] { return e2e::ClockOf(viewer) > clock + 2; }, 20000), "the film stands still");
    Expect(e2e::ClosePlayer(viewer), "the player does not close");

    const std::string row = " FROM play_history WHERE SEASON_ID = " + film.id + " AND LOCAL_TIMESTAMP > " + began;
    int kept = 0;
    Expect(WaitUntil([&] { return (kept = e2e::AskDatabase("SELECT POSITION" + row)) >= clock; }, 10000),
           "the film stood at " + std::to_string(clock) + " s, the history says " + std::to_string(kept));
    int known = 0;
    const auto agree = [&] { return (known = PlaceKnown(run, film.id)) == e2e::AskDatabase("SELECT POSITION" + row); };
    Expect(run.signed_in.empty() || WaitUntil(agree, 30000),
           "the history has the film at " + std::to_string(kept) + " s, the service at " + std::to_string(known));
}

void CheckDatabase(Run&)
{
    Expect(e2e::AskDatabase("SELECT COUNT(*) FROM pragma_integrity_check WHERE integrity_check <> 'ok'") == 0,
           "the database is damaged");
}

void CheckMemory(Run& run)
{
    constexpr int most = 60; // megabytes more than in the first calm
    const int now = static_cast<int>(bench::ResidentMegabytes(run.client->Id()));
    run.Say(std::to_string(now) + " MB");
    if (run.memory == 0)
        run.memory = now;
    Expect(now <= run.memory + most,
           "the client has grown from " + std::to_string(run.memory) + " to " + std::to_string(now) + " MB");
}

constexpr void (*kChecks[])(Run& run) = {
    CloseWindows, UseSettings, RefreshPage, CompareAccount, PlayFilm, CheckDatabase, CheckMemory,
};

} // namespace

void CheckAll(Run& run)
{
    run.Say("calm");
    run.viewer.service.Clear("weather");
    run.StartClient();
    Expect(run.viewer.MainWindow(60000) != nullptr, "no main window comes");
    for (const auto check : kChecks)
        check(run);
    run.viewer.service.Clear("requests");
}

} // namespace soak
