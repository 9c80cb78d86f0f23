#pragma once

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <string>

#include "player/PlayerMessages.h"
#include "player/VLCPlayer.h"
#include "tests/platform/TestWindow.h"

// A window with a player in it, as the client has one.
class Stage {
public:
    Stage() : anchor({100, 100, 740, 460}, 0xFF000000, WS_POPUP | WS_CLIPCHILDREN)
    {
        anchor.handler = [this](UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
            if (message == UWM_PLAYER_TIME_CHANGED) {
                time = static_cast<int>(wParam);
                length = static_cast<int>(lParam);
                if (times++ == 0)
                    first_time = time;
            } else if (message == UWM_PLAYER_STATE_CHANGED) {
                states.push_back(static_cast<int>(lParam));
                delete[] reinterpret_cast<char*>(wParam);
            } else if (message == UWM_PLAYER_VOLUME_CHANGED || message == UWM_PLAYER_MUTE_CHANGED) {
                by_desktop.push_back(static_cast<int>(wParam));
            }
            return false;
        };
        anchor.Show();
        // A machine without sound still has somewhere to send it.
        std::ofstream(std::string(std::getenv("HOME")) + "/.asoundrc") << "pcm.!default { type null }\n";
        player.Init(anchor, "", true, 70);
    }

    bool IsPlaying()
    {
        const int before = times;
        return desktop::WaitUntil([&] { return times > before + 1; }, 90000); // the service may have to make it first
    }
    bool Had(int state) const { return std::count(states.begin(), states.end(), state) > 0; }

    TestWindow anchor;
    player::VLCPlayer player;
    int time = -1;
    int first_time = -1;
    int length = 0;
    int times = 0;
    std::vector<int> states;
    std::vector<int> by_desktop; // each volume and mute that its volume control has chosen
};

// Plain blue with a tone that may be shorter, made by the test; the location that the player wants.
inline std::string MakeFilm(const std::string& name, int seconds, int sound_seconds = 0)
{
    const std::string file = std::string(std::getenv("HOME")) + "/" + name + ".mkv";
    const std::string length = std::to_string(seconds);
    const std::string command = "ffmpeg -y -loglevel error -f lavfi -i color=0x0000FF:s=160x90:r=25:d=" + length +
                                " -f lavfi -i sine=d=" + (sound_seconds > 0 ? std::to_string(sound_seconds) : length) +
                                " -pix_fmt yuv420p -c:v libx264 -preset ultrafast -g 25 -c:a aac " + file;
    if (std::system(command.c_str()) != 0)
        std::abort();
    return "file://" + file;
}

inline std::string MakeSubtitles(const std::string& name)
{
    const std::string file = std::string(std::getenv("HOME")) + "/" + name + ".srt";
    std::ofstream(file) << "1\n00:00:00,000 --> 00:01:00,000\n" << name << "\n";
    return "file://" + file;
}

template <class Function>
double Seconds(Function function)
{
    const auto begin = std::chrono::steady_clock::now();
    function();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}
