#pragma once

#include <cstdint>
#include <string>

// Timestamps count from 1970-01-01 00:00:00 UTC, in milliseconds (InMS) or seconds (InS).
namespace utility::time {

std::uint64_t GetCurrentTimestampInMS(); // whole seconds
std::uint64_t GetTimestampOfClockInMS(std::uint32_t hours, std::uint32_t minutes, std::uint32_t seconds); // today, UTC

// In the zone of GetTimezoneString: standard time, also in summer. Empty when the year has more than four digits.
std::string GetStringOfTimestampInS(std::uint64_t seconds);     // 2024-03-05 07:08:09
std::string GetDateStringOfTimestampInS(std::uint64_t seconds); // 2024-03-05

std::string GetTimeStringNow();  // local time, in summer too
std::string GetTimezoneString(); // GMT+08:00

// Days from the first moment (in seconds) to the second, up to the next whole one; seconds do not count.
std::uint32_t GetExpriedDays(std::uint64_t first, std::uint64_t second);

std::wstring Duration2String(std::int32_t seconds); // 1:02:03

std::int64_t GetHighPrecisionTickCount(); // nanoseconds
// Milliseconds since the computer started, sleep included: what differences of time are taken from.
std::uint64_t GetTickCountInMS();
// The same without sleep: for how long somebody has waited, or looked.
std::uint64_t GetAwakeTimeInMS();

} // namespace utility::time
