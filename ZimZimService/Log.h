#pragma once

#include <source_location>
#include <string>

// The service writes no files: its lines go to the standard output, and from there to the journal.
namespace ZQTVService {

// One line, whatever a client has put into the text. Any thread.
void Print(std::string text);

// The same behind the name of the calling function. An error is an errno.
void Log(const std::string& text, std::source_location caller = std::source_location::current());
void Log(const std::string& text, int error, std::source_location caller = std::source_location::current());

} // namespace ZQTVService
