/*
 * Keeps one viewer's state through a round: the service they use, their desktop, and the client
 * program, which is started, looked at, clicked and halted here. Steps act through Seen and Click,
 * which read the screen and write what they do into the file of steps. A check that fails throws
 * by Expect, and that ends the round. The service's record of requests is lost when it stops, so
 * LeaveService and Requests together carry it over restarts.
 */
#include "tests/soak/Run.h"

#include <algorithm>
#include <csignal>
#include <iterator>

#include "platform/window/Window.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/SignIn.h"

using e2e::MiddleOf;

namespace soak {

namespace {

// The edges count as outside, so an element whose middle is at 0, 0 is not taken for a visible
// one.
bool IsOnScreen(POINT place)
{
    return place.x > 0 && place.y > 0 && place.x < 1920 && place.y < 1080;
}

} // namespace

void Run::Say(const std::string& step)
{
    // The first eleven characters of the time are cut off. std::endl writes each line out at once,
    // so the file is complete when it is copied after a finding.
    steps_ << utility::time::GetTimeStringNow().substr(11) << " " << step << std::endl;
}

void Run::Begin(const std::string& email, const std::string& films)
{
    films_ = films;
    WishFilms();
    desk.KeepOneDesktop();
    if (!email.empty()) {
        e2e::SignIn(viewer, email);
        // When the service knows no such email, KnownUser gives an empty object and at() throws,
        // which ends the round.
        signed_in = KnownUser("email", email).at("name").as_string();
    }
    StartClient();
    Expect(static_cast<bool>(Seen("poster", 60000)), "the first page does not come");
}

// Leaves exactly one client in charge. One that has ended must have ended with 0; it is followed
// into its restart or replaced by a new one. One that runs gets a second start beside it, and one
// of the two has to end with 0.
void Run::StartClient()
{
    if (client && !client->IsRunning()) {
        const int code = client->WaitForEnd().value_or(-1); // -1: a signal
        Expect(code == 0, "the client has ended with " + std::to_string(code));
        if (client->FollowRestart(0)) // in another language
            calms = 0;
        else
            client.reset();
    }
    if (client) {
        // Right after one another, either may be the one that stays.
        auto second = std::make_unique<e2e::Client>();
        e2e::WaitUntil([&] { return !second->IsRunning() || !client->IsRunning(); }, 30000);
        // If the older one gave way, the newer becomes the client, and second then holds the one
        // to be judged. When neither has ended in 30 seconds, WaitForEnd(0) has no code and the
        // finding says so.
        if (second->IsRunning())
            client.swap(second);
        const std::optional<int> code = second->WaitForEnd(0);
        Expect(code == 0,
               code ? "one of two starts has ended with " + std::to_string(*code) : "a second start does not end");
    } else {
        client = std::make_unique<e2e::Client>();
        calms = 0;
    }
}

void Run::ClearUp()
{
    // The rules for spoiled answers go first, or they would still hit the start that follows.
    viewer.service.Clear("weather");
    StartClient();
    Expect(viewer.MainWindow(60000) != nullptr, "no main window comes");
}

HWND Run::Listed(const wchar_t* name) const
{
    const HWND window = platform::FindWindow(name, {});
    return std::ranges::count(desk.ManagedWindows(), window) ? window : nullptr;
}

desktop::Element Run::Seen(const std::string& control, int milliseconds) const
{
    desktop::Element seen;
    e2e::WaitUntil(
        [&] {
            // The first match ends the search, and the comma stores it before true is returned.
            // After a timeout seen is still empty and counts as false.
            for (const desktop::Element& window : viewer.reader.Windows())
                for (const desktop::Element& element : window.FindAll(control))
                    if (element.Has("showing") && IsOnScreen(MiddleOf(element)))
                        return seen = element, true;
            return false;
        },
        milliseconds);
    return seen;
}

bool Run::Click(const std::string& control, int milliseconds)
{
    const desktop::Element element = Seen(control, milliseconds);
    Say((element ? "click " : "there is no ") + control);
    if (element)
        viewer.screen.Click(MiddleOf(element));
    return static_cast<bool>(element);
}

boost::json::object Run::Known()
{
    return boost::json::parse(viewer.service.Control("store")).as_object();
}

boost::json::object Run::KnownUser(const char* member, const std::string& value)
{
    const boost::json::object known = Known();
    for (const auto& [id, user] : known.at("users").as_object())
        if (user.at(member) == boost::json::value(value))
            return user.as_object();
    return {};
}

boost::json::array Run::Requests()
{
    boost::json::array requests = earlier_requests_;
    const boost::json::value later = e2e::Ask(viewer, "requests");
    requests.insert(requests.end(), later.as_array().begin(), later.as_array().end());
    return requests;
}

void Run::ForgetRequests()
{
    viewer.service.Clear("requests");
    earlier_requests_.clear();
    watched.clear();
    last_calm = Now();
}

void Run::LeaveService(int milliseconds)
{
    // Read before the stop, while the service can still answer. The new one has not heard which
    // films are wished, so it is told again.
    earlier_requests_ = Requests();
    viewer.service.Stop();
    Pause(milliseconds);
    viewer.service.Start();
    WishFilms();
}

void Run::WishFilms()
{
    Say("films are " + films_);
    viewer.service.Control("wishes", serialize(boost::json::object{{"films", films_}}));
}

void Run::Sleep(int milliseconds)
{
    if (!client->IsRunning())
        return;
    // The client and the direct children of each of its threads; their own children are not in the
    // list. It is made once, before anything stops, so that the same programs are halted and
    // woken.
    std::vector<pid_t> programs{client->Id()};
    std::error_code error;
    for (const auto& thread :
         std::filesystem::directory_iterator("/proc/" + std::to_string(client->Id()) + "/task", error)) {
        std::ifstream children(thread.path() / "children");
        programs.insert(programs.end(), std::istream_iterator<pid_t>(children), {});
    }
    for (const pid_t program : programs)
        kill(program, SIGSTOP);
    Pause(milliseconds);
    for (const pid_t program : programs)
        kill(program, SIGCONT);
}

std::string Run::Email()
{
    const boost::json::object user = KnownUser("name", signed_in);
    return user.empty() ? "mira@example.org" : boost::json::value_to<std::string>(user.at("email"));
}

} // namespace soak
