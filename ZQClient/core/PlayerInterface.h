#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/core/PlayRecord.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "platform/window/Types.h"

namespace ui {
struct EventArgs;
}

// Published on the event bus whenever it changes.
enum PlayState {
    PLAY_STATE_INIT = 0,
    PLAY_STATE_STARTING = 2,
    PLAY_STATE_REQUESTING = 3,
    PLAY_STATE_FIRST_POSITION = 4,
    PLAY_STATE_PAUSED = 5,
    PLAY_STATE_REPLAY_AFTER_LAG = 6,
    PLAY_STATE_STALLED_OUT = 7,
    PLAY_STATE_ERROR_RETRY = 8,
    PLAY_STATE_PLAYING = 9,
    PLAY_STATE_PAUSED_FOR_POPUP = 11,
    PLAY_STATE_PAUSED_FOR_VIP = 12,
    PLAY_STATE_NEXT_NEEDS_VIP = 13,
    PLAY_STATE_PAUSED_FOR_LOGIN = 14,
    PLAY_STATE_NEXT_NEEDS_LOGIN = 15,
    PLAY_STATE_PAUSED_FOR_DEFINITION = 16,
    PLAY_STATE_ENDED = 17,
    PLAY_STATE_NO_NEXT_EPISODE = 18,
    PLAY_STATE_STOPPED = 21,
    PLAY_STATE_CLOSED = 22,
};

// The film is on its way, for the first time or again.
constexpr bool IsLoading(int state)
{
    return state == PLAY_STATE_INIT || state == PLAY_STATE_STARTING || state == PLAY_STATE_REQUESTING ||
           state == PLAY_STATE_REPLAY_AFTER_LAG || state == PLAY_STATE_ERROR_RETRY ||
           state == PLAY_STATE_PAUSED_FOR_DEFINITION;
}

// The engine shows the film, though it may pause.
constexpr bool IsStreaming(int state)
{
    return state == PLAY_STATE_FIRST_POSITION || state == PLAY_STATE_PLAYING || state == PLAY_STATE_PAUSED ||
           state == PLAY_STATE_PAUSED_FOR_POPUP || state == PLAY_STATE_PAUSED_FOR_VIP ||
           state == PLAY_STATE_PAUSED_FOR_LOGIN;
}

// There is a film that can be led.
constexpr bool IsUnderway(int state)
{
    return IsLoading(state) || IsStreaming(state);
}

constexpr bool HasEnded(int state)
{
    return state == PLAY_STATE_ENDED || state == PLAY_STATE_NO_NEXT_EPISODE;
}

// As the settings keep it.
enum SubtitleMode { SUBTITLE_SHOWN = 0, SUBTITLE_OFF = 2 };

// What GetPlayInfo tells of the media that plays.
struct PlayerPlayInfo {
    PlayRecord record;
    std::vector<channel::DefinitionStruct> definitions;
};

// How the rest of the client drives the player. Found by GetPlayerInterface, null until there is one; who starts a film
// takes NeedPlayer. UI thread; work for an engine goes to its own thread from here.
//
// What is asked for holds: a player that can't do it at once, because the film loads or its stream has broken off, does
// it as soon as it can.
class CPlayerInterface : public CInterface {
public:
    // ---- Starting. A rate up to 0.1 and an empty definition keep those of now.
    virtual void DoBeforePlayLocalEpisode(const std::wstring& path, const std::wstring& title) = 0;
    virtual bool PlayEpisode(const std::string& drama_id, int category, const std::string& episode_id,
                             const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                             const std::string& definition) = 0;
    virtual bool Play(const std::string& drama_id, int category, const std::string& uuid, const PlaySourceInfo& source,
                      int flag) = 0;
    virtual bool PlayEpisodeOfDrama(const std::string& drama_id, int category, int episode_index,
                                    const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                                    const std::string& definition) = 0;
    virtual bool PlayFromHistory(const std::string& drama_id, int category, const std::string& episode_id,
                                 const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                                 const std::string& definition) = 0;
    virtual bool RePlay() = 0;
    virtual bool RestartEpisode() = 0;
    virtual void PlayNext() = 0;
    // Called later, the result plays on what is watched at this moment. None while the player is not to be seen.
    virtual std::function<void()> GetWayBack() = 0;

    // ---- State
    virtual bool Start() = 0;
    virtual bool Pause(int reason) = 0; // the reason is the paused PlayState
    virtual int GetPlayState() = 0;
    virtual bool IsPauseWished() = 0; // the film stands, or will once it has loaded
    // Nobody watches behind another window: the film waits for as long as anybody keeps what this returns, and goes on
    // then, unless its viewer has paused it.
    virtual std::shared_ptr<void> HoldFilm() = 0;
    virtual bool Stop(int flag) = 0;
    virtual void ClosePlayer() = 0;
    virtual bool StopAndQuit() = 0;

    // ---- Position, sound, speed, quality
    virtual int GetTime() = 0; // ms
    virtual void SeekTo(int ms) = 0;
    virtual void SeekBy(int seconds) = 0;
    virtual int IsMute() = 0;
    virtual void SetMute(bool mute) = 0;
    virtual bool ChangeVolumeBy(int delta) = 0;
    virtual void SetVolume(int volume) = 0; // 0 to 100
    virtual int GetVolume() = 0;
    virtual float GetRate() = 0;
    virtual void SetSpeed(float speed, int flag) = 0; // flag 0: the viewer's choice, also for other films
    virtual bool ChangeResolution(const std::string& definition, int reserved, int seamless) = 0;
    virtual std::string GetCurrentDefinition() = 0;
    virtual int GetTryWatchLimit() = 0;                      // ms; 0 when the viewer may watch all of it
    virtual void EpisodeListAction(int kind, int value) = 0; // 0: seeks to the end of the intro, 1: PlayNext

    // ---- Subtitles
    virtual void SelectSubtitle(const channel::SubTitleStruct& subtitle) = 0;
    virtual void SetSubtitleLanguage(const std::string& language, int value) = 0;
    virtual std::string GetSubtitleLanguage() = 0;
    virtual std::vector<channel::SubTitleStruct> GetPlayerSubtitleList() = 0; // of the engine, in its order
    virtual int GetSubtitle() = 0;
    virtual void SetSubtitle(int track) = 0;
    virtual int SetSubtitleOn(bool on) = 0;
    virtual int GetSubtitleMode() = 0;

    // ---- Windows
    virtual void EnterFullScreen() = 0;
    virtual void ExitFullScreen() = 0;
    virtual bool IsFullScreen() = 0;
    virtual HWND GetHWND() = 0;
    virtual HWND GetAnchorHWND() = 0; // the picture
    virtual HWND GetCoverHWND() = 0;  // the controls over it
    virtual HWND GetSidebarHWND() = 0;
    virtual int Minimize() = 0;
    virtual int MinimizeAfter(int ms) = 0;
    virtual bool OnButtonClicked(const ui::EventArgs& args) = 0;
    virtual void ShowSidebar(bool show) = 0;
    virtual bool IsSidebarHidden() = 0;

    // ---- The album
    virtual PlayerPlayInfo GetPlayInfo() = 0;
    virtual void SetSimilarAlbumCollected(const std::string& album_id, int collected) = 0;
    virtual int CheckDanmuInput(const std::wstring& text) = 0;

    // ---- Account and membership
    // The source is the place of the button, for usage events. Without an owner the cover over the picture is it. What
    // only members get is done then, if the viewer has become one.
    virtual void OpenVipPayWindow(const std::string& source, HWND owner = nullptr,
                                  std::function<void()> as_member = nullptr) = 0;
    virtual int ShowLogin(HWND owner = nullptr) = 0;
    virtual void OpenDownloadWindow() = 0;
    virtual void ClearVipDiscountOffer() = 0;
    virtual void RequestMostFavorableVipGoods() = 0;
    virtual void ClearFavorableVipGoods() = 0;

    // ---- Nothing in the client calls these; they complete the interface
    virtual bool PlayUrl(const std::wstring& title, const std::string& url, const PlaySourceInfo& source) = 0;
    virtual void TryPlayAfterFault(int flag) = 0;
    virtual void ClosePlayerEx() = 0;
    virtual void SeekToRatio(float ratio) = 0;
    virtual int GetEngineVolume() = 0;
    virtual std::vector<channel::SubTitleStruct> GetSubtitles() = 0; // of the media, with engine tracks
    virtual bool IsSubtitleOn() = 0;
    virtual HWND GetDefaultOwnerHWND() = 0;
    virtual void OnAnchorResized() {}
    virtual int ShowSidebarSelector() = 0;
    virtual int ShowSidebarTrailer() = 0;
    virtual channel::DramaDetailStruct GetDramaDetail() = 0;
    virtual void SetCoverFlag(int flag) = 0;
    virtual void SetVipOfferKind(int kind) = 0; // 0 none, 1 discount at the end of playing, 2 favourable goods
};

inline CPlayerInterface* GetPlayerInterface()
{
    return FindInterface<CPlayerInterface>("player");
}

// For who starts a film: the player is made a moment after the first page, or here when it is wanted sooner.
CPlayerInterface* NeedPlayer();
