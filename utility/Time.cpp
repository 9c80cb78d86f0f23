#include "utility/Time.h"

#include <boost/date_time/posix_time/posix_time.hpp>

#include <cstdio>
#include <cstdlib>
#include <ctime>

namespace utility::time {

namespace {

constexpr std::int64_t kDay = 24 * 60 * 60;

std::int64_t Now()
{
    return ::time(nullptr);
}

std::int64_t Nanoseconds(clockid_t clock)
{
    timespec now = {};
    clock_gettime(clock, &now);
    return now.tv_sec * 1'000'000'000LL + now.tv_nsec;
}

// Seconds east of UTC without daylight saving: of the nearest coming month that has none.
std::int64_t StandardOffset()
{
    std::tm local = {};
    for (std::int64_t month = 0; month <= 12; ++month) {
        std::time_t moment = Now() + month * 30 * kDay;
        if (localtime_r(&moment, &local) && local.tm_isdst <= 0)
            break;
    }
    return local.tm_gmtoff;
}

// YYYY-MM-DD HH:MM:SS
std::string Text(std::int64_t seconds)
{
    try {
        std::string text = boost::posix_time::to_iso_extended_string(boost::posix_time::from_time_t(seconds));
        text[text.find('T')] = ' ';
        return text;
    } catch (const std::exception&) {
        return "";
    }
}

} // namespace

std::uint64_t GetCurrentTimestampInMS()
{
    return static_cast<std::uint64_t>(Now()) * 1000;
}

std::uint64_t GetTimestampOfClockInMS(std::uint32_t hours, std::uint32_t minutes, std::uint32_t seconds)
{
    std::uint64_t clock = (std::uint64_t{hours} * 60 + minutes) * 60 + seconds;
    return (static_cast<std::uint64_t>(Now() / kDay * kDay) + clock) * 1000;
}

std::string GetStringOfTimestampInS(std::uint64_t seconds)
{
    constexpr std::uint64_t kYear10000 = 253'402'300'800;
    return seconds >= kYear10000 ? "" : Text(static_cast<std::int64_t>(seconds) + StandardOffset());
}

std::string GetDateStringOfTimestampInS(std::uint64_t seconds)
{
    return GetStringOfTimestampInS(seconds).substr(0, 10);
}

std::string GetTimeStringNow()
{
    std::time_t now = Now();
    std::tm local = {};
    localtime_r(&now, &local);
    return Text(now + local.tm_gmtoff);
}

std::string GetTimezoneString()
{
    const std::int64_t minutes = StandardOffset() / 60;
    char text[64];
    std::snprintf(text, sizeof text, "GMT%c%.2d:%.2d", minutes < 0 ? '-' : '+',
                  static_cast<int>(std::abs(minutes) / 60), static_cast<int>(std::abs(minutes) % 60));
    return text;
}

std::uint32_t GetExpriedDays(std::uint64_t first, std::uint64_t second)
{
    constexpr std::int64_t kMinutes = kDay / 60;
    std::int64_t minutes = static_cast<std::int64_t>(second - first) / 60;
    std::int64_t days = minutes / kMinutes + (minutes % kMinutes > 0);
    return static_cast<std::uint32_t>(days);
}

std::wstring Duration2String(std::int32_t seconds)
{
    wchar_t text[64];
    std::swprintf(text, std::size(text), L"%d:%.2d:%.2d", seconds / 3600, seconds % 3600 / 60, seconds % 60);
    return text;
}

std::int64_t GetHighPrecisionTickCount()
{
    return Nanoseconds(CLOCK_MONOTONIC);
}

std::uint64_t GetTickCountInMS()
{
    return static_cast<std::uint64_t>(Nanoseconds(CLOCK_BOOTTIME) / 1'000'000);
}

std::uint64_t GetAwakeTimeInMS()
{
    return static_cast<std::uint64_t>(Nanoseconds(CLOCK_MONOTONIC) / 1'000'000);
}

} // namespace utility::time
