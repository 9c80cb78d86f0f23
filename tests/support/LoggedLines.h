#pragma once

#include <glog/logging.h>
#undef CHECK // the tests' own is meant

#include <mutex>
#include <string>
#include <utility>

// What is logged while it lives, on any thread.
class LoggedLines : google::LogSink {
public:
    explicit LoggedLines(google::LogSeverity least = google::GLOG_INFO) : least_(least) { google::AddLogSink(this); }
    ~LoggedLines() override { google::RemoveLogSink(this); }

    // The lines since the last call, each ended by '\n'.
    std::string Take()
    {
        const std::lock_guard lock(mutex_);
        return std::exchange(lines_, {});
    }

private:
    void send(google::LogSeverity severity, const char*, const char*, int, const google::LogMessageTime&,
              const char* message, std::size_t length) override
    {
        const std::lock_guard lock(mutex_);
        if (severity >= least_)
            lines_ += std::string(message, length) + '\n';
    }

    const google::LogSeverity least_;
    std::mutex mutex_;
    std::string lines_;
};
