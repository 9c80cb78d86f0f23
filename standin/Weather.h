#pragma once

#include <cstdint>
#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include <boost/json.hpp>

#include "standin/Http.h"

namespace standin {

// Bad days on request, and a record of what was asked.
class Weather {
public:
    // One rule, as the control path takes it: "path" ("/home/pc/getHome", "/cms/*" or "*"), "query" (what is asked for
    // there, anything when missing), "times" (how often, always when missing) and what happens to the answer. README.md
    // lists the effects.
    void Add(const boost::json::value& rule);
    void Clear();

    // The rule for this request, counted as used; null when the day is good.
    boost::json::value Next(const Request& request);

    void Release(); // the answers that rules hold now

    // What a rule does to a whole answer on its way.
    void Spoil(const boost::json::value& rule, Answer& answer);

    void Note(boost::json::object request);
    boost::json::array Noted(std::uint64_t after, const std::string& path) const;
    void Forget();

private:
    struct Rule {
        std::string path;
        std::string query; // a part of it
        int left = -1;
        boost::json::value effects;
    };

    mutable std::mutex mutex_;
    std::list<Rule> rules_;
    std::deque<boost::json::object> notes_;
    std::uint64_t count_ = 0;
    std::shared_ptr<bool> waiting_; // an answer that waits to be overtaken
    std::shared_ptr<bool> held_ = std::make_shared<bool>(true);
};

// Whether "path" is the one that "pattern" names; a star at its end stands for anything.
bool PathMatches(const std::string& pattern, const std::string& path);

} // namespace standin
