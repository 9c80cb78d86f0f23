#pragma once

#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <random>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <boost/json.hpp>

#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Viewer.h"
#include "utility/Time.h"

namespace soak {

inline constexpr wchar_t kMainWindow[] = L"VemoClientMainFrame";
inline constexpr wchar_t kPlayer[] = L"ZQClientPlayerUI";

// Ends the round with a finding, unless it holds.
inline void Expect(bool holds, const std::string& otherwise)
{
    if (!holds)
        throw std::runtime_error(otherwise);
}

inline void Pause(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

inline std::int64_t Now() // in milliseconds
{
    return static_cast<std::int64_t>(utility::time::GetCurrentTimestampInMS());
}

// When that happened to an order, in milliseconds; 0: it has not.
inline std::int64_t TimeOf(const boost::json::value& order, const char* event)
{
    const boost::json::value* time = order.as_object().if_contains(event);
    return time ? time->to_number<std::int64_t>() : 0;
}

// Each step has its own, so that it does the same whatever the others found.
class Dice {
public:
    Dice(std::initializer_list<unsigned> seed)
    {
        std::seed_seq sequence(seed);
        engine_.seed(sequence);
    }

    int Below(int limit) { return static_cast<int>(engine_() % static_cast<unsigned>(limit)); }
    template <typename Value, std::size_t count>
    const Value& Pick(const Value (&list)[count])
    {
        return list[Below(count)];
    }

private:
    std::mt19937 engine_;
};

// Where a phone was in a film when its viewer left it.
struct Place {
    std::string email;
    int episode;
    int seconds;
    std::int64_t time; // when, in milliseconds
};

// A viewer with a new computer, and all that happens to them until something is wrong.
class Run {
public:
    explicit Run(const std::filesystem::path& steps) : steps_(steps) {}

    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    std::unique_ptr<e2e::Client> client;
    std::int64_t last_calm = 0;           // when it ended, in milliseconds
    std::string signed_in;                // as whom that saw them
    bool may_be_signed_out = false;       // since then: the service or they themselves have ended it
    std::map<std::string, Place> watched; // since then, by titles' ids: on a phone, and not on here
    std::int64_t time_given = 0;          // when their membership was last changed by no order, in milliseconds
    int calms = 0;                        // that this client has seen
    int memory = 0;                       // in megabytes, of the client that had shown everything once

    void Say(const std::string& step); // a line of the file of steps

    // The client with its first page. An earlier run may have left somebody signed in.
    // Films come in that form, as the service's addresses end.
    void Begin(const std::string& email, const std::string& films);
    // Starts the client, or brings a hidden one back as a second start does.
    void StartClient();
    // All is well again, and the main window is there, perhaps with others.
    void ClearUp();
    // A window that the desktop lists, minimised or not.
    HWND Listed(const wchar_t* name) const;
    // The middle of a control is clicked where the viewer sees it; false when they don't in time.
    bool Click(const std::string& control, int milliseconds = 10000);
    desktop::Element Seen(const std::string& control, int milliseconds = 0) const;

    // All that the service keeps: users, orders, codes to scan.
    boost::json::object Known();
    boost::json::object KnownUser(const char* member, const std::string& value); // empty when there is none
    boost::json::array Requests();                                               // since the last calm
    void ForgetRequests();
    void LeaveService(int milliseconds); // it ends, and starts again
    void Sleep(int milliseconds);        // the machine, but not the service
    std::string Email();                 // of who is signed in, else of who may be

private:
    void WishFilms();

    std::ofstream steps_;
    std::string films_;
    boost::json::array earlier_requests_; // to a service that has ended
};

// One bad moment: a hand, a desktop, a phone, a service, a second device, at random.
void TakeStep(Run& run, Dice& dice);
// All is well again: throws what is wrong with the client then.
void CheckAll(Run& run);

} // namespace soak
