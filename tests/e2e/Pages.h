#pragma once

#include <chrono>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/e2e/Films.h"

// For the tests of pages that are lists of cards.
namespace e2e {

inline constexpr int kLong = 30000; // milliseconds, on a busy machine

// The texts of the controls with that name inside another one that shows. A page may change while it is read, so it is
// read until it says the same twice.
inline std::vector<std::string> TextsIn(const Viewer& viewer, const std::string& box, const std::string& name)
{
    std::vector<std::string> texts;
    std::vector<std::string> before;
    do {
        before = std::exchange(texts, {});
        for (const desktop::Element& element : viewer.reader.Find(box, 0).FindAll(name))
            texts.push_back(element.Text());
    } while (texts != before);
    return texts;
}

// The body of the last request to that path, as text.
inline std::string LastRequest(Viewer& viewer, const std::string& path)
{
    const boost::json::array requests = Ask(viewer, "requests?path=" + path).as_array();
    if (requests.empty())
        return {};
    const boost::json::value& body = requests.back().at("body");
    return body.is_string() ? std::string(body.as_string()) : boost::json::serialize(body);
}

inline POINT MiddleOf(const desktop::Element& element)
{
    const RECT place = element.Place();
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

// No click counts while the bar makes room for it.
inline bool OpenFollowing(Viewer& viewer)
{
    const bool is_there = bool(viewer.reader.Find("navigator_99999999", 2 * kLong));
    std::this_thread::sleep_for(std::chrono::milliseconds(700));
    return is_there && viewer.Click("navigator_99999999");
}

} // namespace e2e
