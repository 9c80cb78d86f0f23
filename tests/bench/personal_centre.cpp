// From the click on the history button until the first row of cards looks as it stays, with 1,000 records stored: the
// middle one of three starts.

#include <algorithm>
#include <chrono>
#include <thread>

#include <boost/json.hpp>

#include "tests/bench/Measure.h"
#include "tests/e2e/StoredHistory.h"
#include "tests/e2e/Viewer.h"

namespace {

using Clock = std::chrono::steady_clock;

// Writes the account and its history straight into the client's database. It has to run before
// MeasureClick starts a client, which then finds the viewer signed in.
void SignInWithHistory(e2e::Viewer& viewer)
{
    const boost::json::value account =
        boost::json::parse(viewer.service.Control("sign-in", R"({"email": "mira@example.org"})"));
    login::SavedUserInfo user;
    user.userId = account.at("userId").to_number<std::uint64_t>();
    user.token = account.at("token").as_string();
    std::filesystem::create_directories(utility::fs::FileSystem::get_appdata_dir());
    CLocalData(e2e::DatabaseFile()).SaveUser(user);
    e2e::StoreHistory(std::to_string(user.userId), 1001, 1000);
    // Adding 0 makes the database compare the ids as numbers, even where they are stored as text.
    e2e::AskDatabase("UPDATE play_history SET STATE=1 WHERE SEASON_ID+0>1120"); // the service has no such titles
}

// Each call starts a client of its own, which ends with the call.
double MeasureClick(e2e::Viewer& viewer)
{
    constexpr RECT first_row{160 + 144, 90 + 292, 160 + 900, 90 + 470};
    e2e::Client client;
    if (!viewer.reader.Find("poster", 60000))
        std::abort();
    std::this_thread::sleep_for(std::chrono::seconds(3));
    const RECT button = viewer.reader.Find("main_history_btn").Place();

    // Empty at first, so the first look counts as a change.
    std::vector<std::uint32_t> last;
    std::chrono::duration<double, std::milli> changed{};
    const Clock::time_point start = Clock::now();
    viewer.screen.Click({(button.left + button.right) / 2, (button.top + button.bottom) / 2});
    while (Clock::now() - start < std::chrono::seconds(5)) {
        // Each change overwrites the one before. If the row changes after 40, 300 and 620 ms and
        // then stays, the result is 620; the loop still looks on for the full five seconds.
        if (std::vector<std::uint32_t> pixels = viewer.screen.Look(first_row).pixels; pixels != last) {
            changed = Clock::now() - start;
            last = std::move(pixels);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    // Pixels alone do not tell which page came, so the first title must be there too.
    if (!viewer.reader.Find("title_text_1"))
        std::abort();
    viewer.screen.MoveMouse({0, 0});
    return changed.count();
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    SignInWithHistory(viewer);
    MeasureClick(viewer); // the titles and their posters arrive
    // The elements of a braced list are evaluated in order, so the three starts follow one
    // another.
    double times[] = {MeasureClick(viewer), MeasureClick(viewer), MeasureClick(viewer)};
    std::ranges::sort(times);
    bench::Print("personal_centre_ms", times[1], "ms");
}
