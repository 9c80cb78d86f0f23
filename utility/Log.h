#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "utility/Time.h"

namespace utility::log {

// Every request, answer and address goes through this before it reaches the log. The values of tokens, keys,
// passwords, codes, cookies and signatures become "***", in addresses, header lines and JSON alike.
std::string Masked(std::string_view text);

// Each address in the text ends at its "?": what follows lets its reader watch a film.
std::string WithoutQueries(std::string_view text);

// What a line has in common with others of its kind.
std::string WithoutDigits(std::string text);

// While something is down it fails again and again, for one reason: the first failure is worth a line, and then one a
// minute. This is what it says: the reason, and how many like it came since the last. Empty: no line now. An empty
// reason is a success, after which the next failure is said at once.
std::string FailureToSay(const std::string& what, const std::string& reason,
                         std::uint64_t now = time::GetTickCountInMS());

// The line of an exchange with a server: "ADDRESS takes 12 ms." or "ADDRESS failed after 12 ms: REASON". Empty when
// another failure of the same server, or whatever stands for it, has said so.
std::string Outcome(const std::string& address, std::uint64_t start, const std::string& failure,
                    const std::string& server);

} // namespace utility::log
