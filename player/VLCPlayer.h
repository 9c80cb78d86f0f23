#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_set>
#include <vector>

#include "player/IPlayer.h"

namespace player {

class Playback;
struct EngineSettings;

// The player over libvlc. A thread of its own makes all engine calls, and callers wait for it only so long: an engine
// that does not come back from a stop or a change of media is left to itself, and the next play gets a new one.
class VLCPlayer final : public IPlayer {
public:
    VLCPlayer();
    ~VLCPlayer();
    VLCPlayer(const VLCPlayer&) = delete;
    VLCPlayer& operator=(const VLCPlayer&) = delete;

    int Init(HWND anchor, const std::string& log_file, bool hardware_decoding, int volume) override;
    PlayerError Play(const OnlineMedia& media) override;
    int Play(const std::string& location) override;
    int Start() override;
    int Pause() override;
    int Stop() override;
    int SetPositon(float fraction) override;
    SIZE GetResolution() override;
    long GetDuration() override;
    long GetTime() override;
    void SetTime(long milliseconds) override;
    int SetRate(float rate) override;
    float GetRate() override;
    int SetVolume(int volume) override;
    int GetVolume() override;
    int AddSubTitle(const std::string& location, bool select) override;
    std::vector<Subtitle> GetSubtitleList() override;
    void SetPlayerAnchorWnd(HWND anchor) override;

    bool HasEngine() const; // false also when it lacks the plug-ins to play anything
    bool LacksPicture();    // the media that plays has one, but nothing can show it

    void SetMute(int mute);
    int IsMute();
    int SetSubtitle(int track);
    int GetSubtitle();         // -1: none
    double GetDownloadSpeed(); // the engine's figure; -1 while unknown
    // What another engine needs to go on from here. False, and nothing written, when the engine does not answer at
    // once.
    bool GetPlayerInfoWhenSwitch(long& time, bool& playing, int& volume, float& rate, bool& has_subtitles, int& mute);
    // Those added to the current media with AddSubTitle. Valid until the next play or Stop.
    const std::unordered_set<std::string>& GetAddedSubtitleUrls() const { return added_subtitles_; }

    // The caller's name for this play. Any thread.
    void SetUUID(const std::string& uuid);
    std::string GetUUID() const;

    void ToggleFullScreen();
    int GetFullScreen(); // -1 with nothing to play
    int SetFullScreen(bool full_screen);

private:
    std::shared_ptr<Playback> CurrentPlayback() const;
    std::shared_ptr<Playback> PlaybackForPlay();
    void GiveUp(const std::shared_ptr<Playback>& playback);

    mutable std::mutex mutex_;
    std::unique_ptr<EngineSettings> settings_; // none before Init
    HWND anchor_ = nullptr;
    std::shared_ptr<Playback> playback_; // shared with the engine's thread, which may end later than the player
    std::string uuid_;

    std::unordered_set<std::string> added_subtitles_;
};

} // namespace player
