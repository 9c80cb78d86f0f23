/*
 * Runs the client's threads and one service to ask for as long as the test program lives, and
 * turns the client's asynchronous answers into plain strings. Get starts the threads on its first
 * call, so a test calls it before Answer or Settle. The service keeps its rules and the requests
 * it noted from one test to the next, until ClearWeather drops both.
 */
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <stdexcept>
#include <string>
#include <thread>

#include <boost/json.hpp>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/data/http/DataCenter.h"
#include "tests/support/ClientThreads.h"
#include "tests/support/StandIn.h"

// The client's threads and a service to ask, one of each for all tests of a file.
class Road : public ClientThreads {
public:
    static Road& Get()
    {
        static Road road;
        return road;
    }

    // Asks on the UI thread and waits for the one answer.
    using Question = std::function<void(CDataCenter& data_center, CDataCenter::AnswerCallback callback)>;
    static std::string Answer(const Question& ask)
    {
        // The callback holds its own share of the promise, so an answer that comes after the
        // timeout still finds it alive. It can be fulfilled once; a second answer would make
        // set_value throw.
        auto answer = std::make_shared<std::promise<std::string>>();
        std::future<std::string> future = answer->get_future();
        OnUi([&] { ask(CDataCenter::GetInstance(), [answer](const std::string& text) { answer->set_value(text); }); });
        // The caller must not be on the thread that delivers the answer, or it blocks that answer
        // for the full 60 seconds and then throws.
        if (future.wait_for(std::chrono::seconds(60)) != std::future_status::ready)
            throw std::runtime_error("no answer");
        return future.get();
    }

    // Everything that was asked before is done when this returns.
    static void Settle()
    {
        // The UI comes last, so what the threads before it hand over is queued there ahead of the
        // empty task.
        for (const auto thread : {uthread::NET, uthread::NET_PLAYER, uthread::DEFAULT, uthread::UI})
            On(thread, [] {});
    }

    static std::string CodeOf(const std::string& answer)
    {
        boost::system::error_code error;
        const boost::json::value parsed = boost::json::parse(answer, error);
        // Text that is no JSON object comes back unchanged, so a failed comparison shows it. An
        // object whose code is absent or no string throws.
        return error || !parsed.is_object() ? answer : boost::json::value_to<std::string>(parsed.at("code"));
    }

    boost::json::array Noted(const std::string& path) const
    {
        // The path goes into the query as it stands, so a character such as & would cut it short.
        return boost::json::parse(service.Control("GET", "requests?path=" + path)).as_array();
    }
    void Weather(const std::string& rule) const { service.Control("POST", "weather", rule); }
    void ClearWeather() const
    {
        service.Control("DELETE", "weather");
        service.Control("DELETE", "requests");
    }
    std::string SignIn(const std::string& email) const
    {
        const std::string body = boost::json::serialize(boost::json::object{{"email", email}});
        return boost::json::value_to<std::string>(
            boost::json::parse(service.Control("POST", "sign-in", body)).at("token"));
    }

    StandIn service;

private:
    // Members are built before this body runs, so the service is there before the threads start.
    Road() { ClientThreads::Start(); }
};
