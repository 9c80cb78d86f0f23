#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

// How the log producer sends a pack.
namespace cloudlog {

struct Target {
    std::string endpoint;
    std::string project;
    std::string logstore;
    std::string access_id;
    std::string access_key;
    std::string certificate_file;

    bool IsComplete() const;
    std::string Path() const { return "/" + project + "/" + logstore; }
    std::string Url() const;
};

// Tells transfers that the producer closes and how much time they have left.
class Closing {
public:
    void Begin(std::chrono::milliseconds time_left);
    bool HasBegun() const { return deadline_ != 0; }
    bool IsOver() const;

private:
    std::atomic<std::int64_t> deadline_ = 0; // of the steady clock; 0 while the producer lives
};

struct Answer {
    std::string error; // empty: the pack has arrived
    bool try_again = false;
    std::string request_id;
    std::int64_t service_time = 0; // seconds since 1970; 0 when not told
};

// The connection of one sending thread; it is made for the first pack and stays open between packs.
class Upload {
public:
    Upload(const Target& target, const Closing& closing);
    ~Upload();

    Answer Post(const std::string& body, std::int64_t now);

private:
    struct Connection;
    std::unique_ptr<Connection> connection_;
    const Target& target_;
    const Closing& closing_;
};

std::string Compress(const std::string& text); // an LZ4 frame

} // namespace cloudlog
