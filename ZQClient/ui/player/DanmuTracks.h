#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "ZQClient/data/channel/DanmuStruct.h"
#include "uikit/render/Surface.h"

// The setting "danmu_switch".
enum DanmuDisplayMode { DANMU_ALL = 0, DANMU_SELECTION = 1, DANMU_OFF = 2 };
DanmuDisplayMode GetDanmuSetting();

// Where the bullet comments of an episode are at a time of the film. All fly equally fast, so none catches up with
// another; one that finds no free lane at its time is left out. Times are milliseconds of the film.
class CDanmuTracks {
public:
    struct Picture {
        ui::Surface pixels;
        int width = 0;
    };
    struct Flight {
        Picture picture;
        int lane = 0;
        int start_ms = 0;
    };
    using Painter = std::function<Picture(const std::wstring& text)>;

    explicit CDanmuTracks(Painter painter) : painter_(std::move(painter)) {}

    static std::wstring ShownText(const std::wstring& text); // on one line, and not too long

    void Add(const channel::DanmuMap& comments); // those that it does not have yet
    void Clear();
    bool IsEmpty() const { return texts_.empty(); }

    void SetRoom(int width, int lanes);
    void MoveTo(int time_ms); // as the film plays
    void JumpTo(int time_ms); // with those in flight that would be there by now

    const std::vector<Flight>& GetFlights() const { return flights_; }
    int GetDistance(const Flight& flight) const; // of its front from the edge where it came in

private:
    void Launch(const std::wstring& text, int start_ms);

    Painter painter_;
    std::map<int, std::vector<std::wstring>> texts_; // by their second
    std::vector<Flight> flights_;
    std::vector<int> lane_free_ms_; // when each takes the next one
    int width_ = 0;
    int time_ms_ = 0;
};
