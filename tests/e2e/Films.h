#pragma once

#include <cstdint>
#include <string>

#include <boost/json.hpp>

#include "platform/window/Window.h"
#include "tests/e2e/Viewer.h"

// Which episode plays is told by the ribbon at the left edge of its picture.
namespace e2e {

inline constexpr const char* kAddresses = "/media/pc/getPlayInfo"; // what the client asks before it plays

struct Film {
    std::string id;
    std::uint32_t colour = 0;
    int seconds = 0;
    std::string name; // of the title, in English
};

inline boost::json::value Ask(Viewer& viewer, const std::string& what)
{
    return boost::json::parse(viewer.service.Control(what));
}

inline Film FilmOf(Viewer& viewer, const std::string& album, int episode)
{
    const boost::json::value answer = Ask(viewer, "film?id=" + album + "&episode=" + std::to_string(episode));
    const std::string colour = boost::json::value_to<std::string>(answer.at("colour"));
    return {album, static_cast<std::uint32_t>(std::stoul(colour.substr(1), nullptr, 16)),
            boost::json::value_to<int>(answer.at("seconds")), boost::json::value_to<std::string>(answer.at("name"))};
}

inline bool Shows(Viewer& viewer, std::uint32_t colour)
{
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    return desktop::IsNear(viewer.screen.ColorAt(player.left + 12, (player.top + player.bottom) / 2), colour, 40);
}

inline bool WaitForPicture(Viewer& viewer, const Film& film, int milliseconds = 90000)
{
    return WaitUntil([&] { return Shows(viewer, film.colour); }, milliseconds);
}

// What the player's clock says, in seconds; also while its bars are hidden.
inline int ClockOf(Viewer& viewer)
{
    const std::string time = viewer.reader.FindNow("time_now").Text();
    const std::size_t colon = time.rfind(':');
    return colon == std::string::npos || colon < 2
               ? 0
               : std::stoi(time.substr(colon - 2, 2)) * 60 + std::stoi(time.substr(colon + 1));
}

// A click on one of the player's controls, which hide while the mouse rests.
inline bool ClickInPlayer(Viewer& viewer, const std::string& control)
{
    static int step = 0;
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    return WaitUntil(
        [&] {
            viewer.screen.MoveMouse({player.left + 300 + ++step % 50, player.bottom - 300});
            return viewer.reader.Find(control, 500) && viewer.Click(control);
        },
        60000);
}

// Also while its bars are hidden. False when it stays.
inline bool ClosePlayer(Viewer& viewer)
{
    const HWND player = platform::FindWindow(L"ZQClientPlayerUI", L"");
    return ClickInPlayer(viewer, "close_player_btn") &&
           WaitUntil([&] { return !platform::IsWindowVisible(player); }, 30000);
}

// What the player has asked for last.
inline Film LastFilm(Viewer& viewer)
{
    const std::string request =
        boost::json::serialize(Ask(viewer, std::string("requests?path=") + kAddresses).as_array().back());
    const auto number = [&](const std::string& name) {
        const std::size_t at = request.find(name + "=") + name.size() + 1;
        return request.substr(at, request.find_first_not_of("0123456789", at) - at);
    };
    return FilmOf(viewer, number("contentId"), std::atoi(number("episodeId").c_str()) % 1000);
}

// Clicks the first poster of the first page and tells which film that is; one without an id when it does not play.
inline Film ClickFirstPoster(Viewer& viewer)
{
    const int before = viewer.service.CountRequests(kAddresses);
    if (!viewer.MainWindow(90000) || !viewer.reader.Find("poster", 90000) || !viewer.Click("poster") ||
        !viewer.service.WaitForRequest(kAddresses, before + 1, 60000))
        return {};
    return LastFilm(viewer);
}

} // namespace e2e
