/*
 * Pins what utility::time returns for fixed moments and for the present one. The zone case sets TZ
 * for the whole process and does not put it back, so whatever runs after it in the same process
 * sees the last zone of its list.
 */
#include "utility/Time.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <ctime>

using namespace utility::time;

TEST_CASE("Times in the system's zone, without daylight saving")
{
    struct Case {
        const char* zone;
        const char* text;
        const char* start_of_1970;
        const char* date;
    };
    for (const auto& [zone, text, start, date] :
         {Case{"UTC0", "GMT+00:00", "1970-01-01 00:00:00", "1970-01-01"},
          {"Asia/Shanghai", "GMT+08:00", "1970-01-01 08:00:00", "1970-01-01"},
          {"Asia/Kathmandu", "GMT+05:45", "1970-01-01 05:45:00", "1970-01-01"},
          {"XXX3:30", "GMT-03:30", "1969-12-31 20:30:00", "1969-12-31"},
          // In one of these two it is summer now.
          {"EST5EDT,M3.2.0,M11.1.0", "GMT-05:00", "1969-12-31 19:00:00", "1969-12-31"},
          {"EST5EDT,M9.2.0,M4.1.0", "GMT-05:00", "1969-12-31 19:00:00", "1969-12-31"}}) {
        CAPTURE(zone);
        setenv("TZ", zone, 1);
        // Makes the C library read TZ again; with setenv alone the zone of the row before could
        // stay in use.
        tzset();
        CHECK(GetTimezoneString() == text);
        CHECK(GetStringOfTimestampInS(0) == start);
        CHECK(GetDateStringOfTimestampInS(0) == date);
    }
    CHECK(GetStringOfTimestampInS(1'709'622'489'000) == ""); // milliseconds by mistake
}

TEST_CASE("Timestamps")
{
    const std::uint64_t before = static_cast<std::uint64_t>(::time(nullptr));
    const std::uint64_t now = GetCurrentTimestampInMS();
    CHECK(now % 1000 == 0);
    // Both are unsigned, so a reading earlier than before would wrap to a huge number and fail.
    // The 1 allows for a second that turns between the two calls.
    CHECK(now / 1000 - before <= 1);
    const std::uint64_t midnight = GetTimestampOfClockInMS(0, 0, 0);
    // A multiple of a day's milliseconds, so the clock is that of UTC and not of the zone in TZ.
    CHECK(midnight % 86'400'000 == 0);
    CHECK(GetTimestampOfClockInMS(24, 0, 0) - midnight == 86'400'000);
    CHECK(GetTimestampOfClockInMS(0, 90, 1) - midnight == 5'401'000);
    CHECK(GetTimeStringNow().size() == 19);
}

TEST_CASE("Days since a moment, up to the next whole one")
{
    struct Case {
        std::int64_t seconds;
        std::uint32_t days;
    };
    // Seconds short of a minute are dropped before rounding up: 86459 s are 1440 minutes, one day,
    // but 86460 s are 1441, hence 2. A day and a minute before the start gives -1 as an unsigned
    // number.
    for (auto [seconds, days] :
         {Case{0, 0}, {59, 0}, {61, 1}, {86400, 1}, {86459, 1}, {86460, 2}, {-86460, 0xFFFFFFFF}}) {
        CAPTURE(seconds);
        CHECK(GetExpriedDays(1'700'000'000, static_cast<std::uint64_t>(1'700'000'000 + seconds)) == days);
    }
}

TEST_CASE("Durations")
{
    CHECK(Duration2String(59) == L"0:00:59");
    CHECK(Duration2String(90061) == L"25:01:01");
    // Each part carries the sign: -3661 s are -1 h, -1 min and -1 s.
    CHECK(Duration2String(-3661) == L"-1:-01:-01");
}
