/*
 * Plays the log service for tests: it takes each request as a pack of LZ4-compressed JSON, keeps
 * the contents of its logs and answers with a status that the test may choose. The server calls
 * Take, which works under one mutex and then wakes WaitForLogs in the thread of the test. A test
 * fills statuses before the first upload, since it is written without that mutex.
 */
#pragma once

#include "tests/utility/TestServer.h"

#include <boost/json.hpp>
#include <lz4frame.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

// A service that takes packs of logs, or refuses them.
class LogSink {
public:
    explicit LogSink(const Certificate* certificate = nullptr)
        : server_([this](TestServer::Client& client, const std::string& request) { Take(client, request); },
                  certificate)
    {
    }

    // How the next uploads are answered; after the last one all is well.
    std::vector<int> statuses;

    std::string Address() const { return server_.Url(""); }
    int Uploads() const { return uploads_; }

    // The contents of all logs once there are so many, or after some seconds those that came.
    std::vector<boost::json::object> WaitForLogs(std::size_t count)
    {
        std::unique_lock lock(mutex_);
        // The wait gives up the mutex, so Take can get in. Its result is not needed: after a
        // timeout the caller finds too few logs.
        changed_.wait_for(lock, std::chrono::seconds(10), [&] { return logs_.size() >= count; });
        return logs_;
    }
    std::string LastRequest()
    {
        const std::lock_guard lock(mutex_);
        return last_request_;
    }

private:
    void Take(TestServer::Client& client, const std::string& request)
    {
        const std::lock_guard lock(mutex_);
        int status = 200;
        // The old value of the counter is the number of this upload. With {503, 403} uploads 0 and
        // 1 get these and number 2 gets 200.
        if (const auto upload = static_cast<std::size_t>(uploads_++); upload < statuses.size())
            status = statuses[upload];
        last_request_ = request;
        // A refused pack still counts as an upload and as the last request, but leaves no logs.
        if (status == 200) {
            const auto pack = boost::json::parse(Decompress(request.substr(request.find("\r\n\r\n") + 4)));
            for (const auto& log : pack.at("logs").as_array())
                logs_.push_back(log.at("contents").as_object());
        }
        client.Send("HTTP/1.1 " + std::to_string(status) + " x\r\nContent-Length: 0\r\n\r\n");
        changed_.notify_all();
    }

    static std::string Decompress(const std::string& frame)
    {
        LZ4F_dctx* context = nullptr;
        LZ4F_createDecompressionContext(&context, LZ4F_VERSION);
        std::string text;
        for (std::size_t done = 0; done < frame.size();) {
            char buffer[65536];
            // Both sizes go in as limits and come back as what was really written and read, so
            // they are set anew in each round.
            std::size_t written = sizeof buffer;
            std::size_t read = frame.size() - done;
            if (LZ4F_isError(LZ4F_decompress(context, buffer, &written, frame.data() + done, &read, nullptr)))
                break;
            text.append(buffer, written);
            done += read;
        }
        LZ4F_freeDecompressionContext(context);
        return text;
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<boost::json::object> logs_;
    std::string last_request_;
    std::atomic<int> uploads_ = 0;
    // Declared last, so that all that Take uses is made before the server and destroyed after it.
    TestServer server_;
};
