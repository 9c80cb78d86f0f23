#pragma once

#include <string>
#include <string_view>

namespace ZQTVService {

// The request                        the reply
// the absolute path of a package     "executed system." once it has started, three seconds later; empty when it can't
// "QUIT NOW!"                        none: the process ends at once
// anything else                      "request update file not exists"
//
// A package counts only with its proof beside it (utility/PackageProof.h). Any thread.
std::u16string_view GetAnswerToRequest(const std::string& request);

} // namespace ZQTVService
