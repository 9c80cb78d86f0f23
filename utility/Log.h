#pragma once

#include <string>
#include <string_view>

namespace utility::log {

// Every request, answer and address goes through this before it reaches the log. The values of tokens, keys,
// passwords, codes, cookies and signatures become "***", in addresses, header lines and JSON alike.
std::string Masked(std::string_view text);

// Each address in the text ends at its "?": what follows lets its reader watch a film.
std::string WithoutQueries(std::string_view text);

} // namespace utility::log
