#pragma once

#include <filesystem>
#include <fstream>
#include <vector>

#include "tests/e2e/Films.h"

// Which preview plays is told by the ribbon at the left edge of its picture, as for a film.
namespace e2e {

inline constexpr const char* kPreviewAddresses = "/cms/pc/movieDrama/getSimplePlayInfo";
inline constexpr POINT kBesideTheWindow{5, 5};

// The client's preview program; 0 while there is none.
inline pid_t PreviewProgramOf(const Program& client)
{
    std::error_code error;
    for (const auto& process : std::filesystem::directory_iterator("/proc")) {
        if (std::filesystem::read_symlink(process.path() / "exe", error).filename() != "VemoSimplePlayer")
            continue;
        pid_t id = 0, parent = 0;
        std::string name, state;
        if (std::ifstream(process.path() / "stat") >> id >> name >> state >> parent && parent == client.Id())
            return id;
    }
    return 0;
}

// A point near the top of each poster of the first page's first row.
inline std::vector<POINT> PostersOfFirstRow(Viewer& viewer)
{
    std::vector<POINT> posters;
    const auto look = [&] {
        const desktop::Element window = viewer.reader.Find("main_frame", 0);
        const RECT sight = window.Place();
        posters.clear();
        for (const desktop::Element& poster : window.FindAll("poster")) {
            const RECT place = poster.Place();
            if (place.bottom - place.top < 200) // of the banner
                continue;
            if (place.right > sight.right || place.top + 40 > sight.bottom || posters.size() == 5)
                break;
            posters.push_back({(place.left + place.right) / 2, place.top + 30});
        }
        return posters.size() == 5;
    };
    if (!viewer.MainWindow() || !WaitUntil(look, 30000))
        return {};
    return posters;
}

inline bool IsPopupOpen(const Viewer& viewer)
{
    return static_cast<bool>(viewer.reader.Find("body", 0));
}

// With its preview.
inline bool WaitUntilPopupIsGone(Viewer& viewer)
{
    return WaitUntil([&] { return !IsPopupOpen(viewer) && !viewer.reader.FindNow("click_check_bk"); }, 20000);
}

inline bool ClosePopup(Viewer& viewer)
{
    viewer.screen.MoveMouse(kBesideTheWindow);
    return WaitUntil([&] { return !IsPopupOpen(viewer); }, 10000);
}

inline Film LastPreview(Viewer& viewer)
{
    const std::string request = boost::json::serialize(
        Ask(viewer, std::string("requests?path=") + kPreviewAddresses).as_array().back().at("query"));
    const std::size_t id = request.find_first_of("0123456789", request.find("id="));
    return FilmOf(viewer, request.substr(id, request.find_first_not_of("0123456789", id) - id), 1);
}

// Rests the mouse there, and tells whose preview the pop-up asks for; a film without an id when none opens.
inline Film RestOnPoster(Viewer& viewer, POINT poster)
{
    const int before = viewer.service.CountRequests(kPreviewAddresses);
    if (!ClosePopup(viewer))
        return {};
    viewer.screen.MoveMouse(poster);
    if (!viewer.service.WaitForRequest(kPreviewAddresses, before + 1, 20000))
        return {};
    return LastPreview(viewer);
}

inline bool HasRibbon(Viewer& viewer, const RECT& picture, const Film& film)
{
    const int x = picture.left + 3;
    const int y = (picture.top + picture.bottom) / 2;
    return desktop::IsNear(viewer.screen.Look({x, y, x + 1, y + 1}).At(0, 0), film.colour, 40);
}

// Where its picture is; nowhere when it does not come.
inline std::optional<RECT> WaitForPreview(Viewer& viewer, const Film& film)
{
    RECT place;
    const auto shows = [&] {
        const desktop::Element cover = viewer.reader.Find("click_check_bk", 0);
        return cover && HasRibbon(viewer, place = cover.Place(), film);
    };
    return !film.id.empty() && WaitUntil(shows, 60000) ? std::optional(place) : std::nullopt;
}

} // namespace e2e
