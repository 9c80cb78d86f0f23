#pragma once

#include <string>

#include "tests/support/LoggedLines.h"

// A successful answer of the service.
inline std::string Answer(const std::string& data)
{
    return R"({"code":"00000","msg":"ok","data":)" + data + "}";
}

// The errors logged while it lives.
struct LoggedErrors : LoggedLines {
    LoggedErrors() : LoggedLines(google::GLOG_ERROR) {}
};
