#pragma once

#include <glog/logging.h>

#include <string>
#include <utility>

// A successful answer of the service.
inline std::string Answer(const std::string& data)
{
    return R"({"code":"00000","msg":"ok","data":)" + data + "}";
}

// The errors logged while it lives.
class LoggedErrors : google::LogSink {
public:
    LoggedErrors() { google::AddLogSink(this); }
    ~LoggedErrors() override { google::RemoveLogSink(this); }

    // The lines since the last call, each ended by '\n'.
    std::string Take() { return std::exchange(lines_, {}); }

private:
    void send(google::LogSeverity severity, const char*, const char*, int, const google::LogMessageTime&,
              const char* message, std::size_t length) override
    {
        if (severity == google::GLOG_ERROR)
            lines_ += std::string(message, length) + '\n';
    }

    std::string lines_;
};
