/*
 * Takes the player's place in the tests of the cover: each request is added as a few words to one
 * string, which a test takes and compares. Requests that change something also change the fields
 * here and then tell the cover, by the event bus or by a direct call, so the next request starts
 * from the new state.
 */
#pragma once

#include <string>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "platform/window/Window.h"
#include "tests/support/Player.h"

// A player without an engine: it writes down what it is asked for, and tells its changes as the real one does.
class FakePlayer : public EmptyPlayer {
public:
    // Requests in the order they came, parted by ", "; empty if there were none.
    std::string done;
    int state = PLAY_STATE_PLAYING;
    int position = 0;
    int volume = 70;
    bool is_mute = false;
    bool is_full_screen = false;
    float rate = 1;
    std::string definition = "QUIBO_HD";
    HWND sidebar = nullptr;
    // Not owned, and null while no cover exists, so it is tested before each use.
    CPlayerSimplifiedCoverWindow* cover = nullptr;
    PlayerPlayInfo info;
    std::vector<channel::SubTitleStruct> subtitles;

    // The field is set before the event goes out, so a listener that asks GetPlayState gets the
    // new state.
    void SetState(int to)
    {
        state = to;
        CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_STATE_CHANGED, to);
    }

    // What was done since the last question
    std::string Take() { return std::exchange(done, {}); }

private:
    bool Start() override { return Do("start"), SetState(PLAY_STATE_PLAYING), true; }
    // The reason is itself the state the player goes to.
    bool Pause(int reason) override { return Do("pause"), SetState(reason), true; }
    int GetPlayState() override { return state; }
    // True in any streaming state other than playing.
    bool IsPauseWished() override { return IsStreaming(state) && state != PLAY_STATE_PLAYING; }
    void PlayNext() override { Do("next"); }
    void EpisodeListAction(int kind, int) override { Do(kind == 0 ? "skip intro" : "skip credits"); }
    bool RePlay() override { return Do("replay"), true; }
    int GetTime() override { return position; }
    // Whole seconds, rounded down: 450900 ms becomes "seek 450".
    void SeekTo(int ms) override { Do("seek " + std::to_string(ms / 1000)); }
    void SeekBy(int seconds) override { Do("seek by " + std::to_string(seconds)); }
    int IsMute() override { return is_mute; }
    void SetMute(bool mute) override { Do(mute ? "mute" : "sound"), is_mute = mute; }
    // No limit is applied: 70 and a delta of 10 give "volume 80".
    bool ChangeVolumeBy(int delta) override { return SetVolume(volume + delta), true; }
    void SetVolume(int value) override
    {
        volume = value;
        Do("volume " + std::to_string(value));
        if (cover)
            cover->SetVolume(value);
    }
    int GetVolume() override { return volume; }
    float GetRate() override { return rate; }
    void SetSpeed(float speed, int flag) override
    {
        rate = speed;
        Do("speed " + std::to_string(static_cast<int>(speed * 100)));
        // The speed in hundredths fills the low 16 bits and the flag lies above them: speed 3 with
        // flag 1 gives 65536 + 300 = 65836.
        CEventBus::Instance().NotifyNumber(EVENT_ID_PLAY_SPEED_CHANGED, flag << 16 | static_cast<int>(speed * 100));
    }
    bool ChangeResolution(const std::string& code, int, int) override { return Do(definition = code), true; }
    std::string GetCurrentDefinition() override { return definition; }
    std::vector<channel::SubTitleStruct> GetPlayerSubtitleList() override { return subtitles; }
    void SelectSubtitle(const channel::SubTitleStruct& subtitle) override { Do("subtitle " + subtitle.subtitlingUrl); }
    void SetSubtitleLanguage(const std::string&, int mode) override { Do("subtitle mode " + std::to_string(mode)); }
    // The request is recorded first, so whatever the change of mode sets off comes after it in the
    // record.
    void EnterFullScreen() override { Do("full screen"), SetFullScreen(true); }
    void ExitFullScreen() override { Do("window"), SetFullScreen(false); }
    bool IsFullScreen() override { return is_full_screen; }
    HWND GetSidebarHWND() override { return sidebar; }
    void ShowSidebar(bool show) override { Do(show ? "show side bar" : "hide side bar"); }
    bool OnButtonClicked(const ui::EventArgs& args) override
    {
        const std::wstring name = args.sender->GetName();
        // Each wide character is cut to a narrow one, which keeps ASCII names whole.
        return Do(std::string(name.begin(), name.end())), true;
    }
    PlayerPlayInfo GetPlayInfo() override { return info; }
    bool PlayEpisode(const std::string&, int, const std::string& episode, const std::string&, const PlaySourceInfo&,
                     int, float, const std::string&) override
    {
        return Do("episode " + episode), true;
    }
    bool Play(const std::string& id, int, const std::string&, const PlaySourceInfo& source, int) override
    {
        return Do("play " + id + " from " + source.channel), true;
    }

    void SetFullScreen(bool full_screen)
    {
        // Set before the cover hears of it, so IsFullScreen already gives the new answer during
        // SetWindowMode.
        is_full_screen = full_screen;
        if (cover)
            cover->SetWindowMode(full_screen ? DISPLAY_MODE_FULL_SCREEN : DISPLAY_MODE_NORMAL);
    }
    // "next" twice becomes "next, next".
    void Do(const std::string& what) { done += (done.empty() ? "" : ", ") + what; }
};
