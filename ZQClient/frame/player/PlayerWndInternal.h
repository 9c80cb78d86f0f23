#pragma once

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "player/Subtitle.h"

// The engine, and the native window that it draws into. Whatever asks something of it returns at once and is
// done on thread PLAYER, in the order in which it was asked for; what comes of it arrives as messages of the engine
// (player/PlayerMessages.h) and as UWM_SET_PLAY_STATE.
class CPlayerWndInternal : public CPlayerWndBaseAndInit {
public:
    CPlayerWndInternal();
    ~CPlayerWndInternal() override;

    // ---- CPlayerInterface
    HWND GetAnchorHWND() override;
    int GetVolume() override { return preferred_volume_; }
    int GetEngineVolume() override { return preferred_volume_; }
    std::vector<channel::SubTitleStruct> GetSubtitles() override;
    std::vector<channel::SubTitleStruct> GetPlayerSubtitleList() override { return front_.subtitles; }
    int GetSubtitle() override { return front_.track; }
    bool IsSubtitleOn() override { return is_subtitle_on_; }
    int SetSubtitleOn(bool on) override;
    bool StopAndQuit() override;
    void ClosePlayer() override { DoClosePlayer(false); }
    void ClosePlayerEx() override { DoClosePlayer(true); }

protected:
    bool InitWnd_InitControl() override;
    bool InitWnd_InitListener() override;
    void OnCloseWnd() override;

    virtual void DoClosePlayer(bool by_viewer);
    virtual void ResetPlayData();   // forgets what plays
    virtual void ResetPlayRecord(); // for a new request
    virtual bool IsChildWindowHandle(HWND window) const = 0;
    virtual void OnEngineIncomplete() = 0;                 // there is none, or it lacks the plug-ins that a film needs
    virtual void SetMediaTitle(const std::wstring& title); // "" shows none

    // ---- The engine
    struct EnginePlay {
        std::string url;
        int start_ms = -1;
        float rate = 1.0f;
        int volume = 100;
    };
    void DoInternalPlay(const EnginePlay& play);
    void StartPlayerKernel();                 // becomes PLAY_STATE_PLAYING when it does
    void PausePlayerKernel(int paused_state); // becomes that state when it does; 0: stays what it is
    void SetPlayerKernelTime(int ms);
    void SetPlayerKernelVolume(int volume);
    void SetPlayerKernelRate(float rate);
    void SetPlayerKernelMute(bool mute); // also what is played from now on
    // An engine does not pause before it has shown something. Until then nobody hears it.
    bool IsSilent() const { return is_muted_ || wish_.pause != 0; }
    void SetPlayerKernelSubtitle(int track);
    void InternalStop(); // and gives the engine a new window to draw into

    // Another stream of what plays gets ready, silent and out of sight, and stands still once it has a picture.
    void DoInternalBackPlay(const EnginePlay& play);
    void PauseBackPlayerKernel();
    void SetBackPlayerKernelTime(int ms); // from there it goes on
    void InternalStopBack();
    // Shows it in place of the one before, which ends. It stays where it stands, or goes to a position that is not -1.
    void SwapEngines(const EnginePlay& play, bool start);
    bool HasBackStream() const;
    nbase::WeakCallbackFlag back_work_; // what is done for the second stream; ends with it
    void AskVideoSize();                // into front_.video_size, soon
    void CheckPicture();                // OnEngineIncomplete comes soon when nothing can show it

    static std::wstring SubtitleFile(const channel::SubTitleStruct& subtitle); // in the cache
    // The file must be there.
    void AddSubtitleOnPLAYER(const channel::SubTitleStruct& subtitle, bool select);
    void AskSubtitleTracks(); // the event bus tells when they are there

    // ---- Geometry
    void UpdateAnchorLayout();
    void RelayoutWindow(); // now
    // Where the window was, and how, before another mode took it over.
    struct Geometry {
        RECT place;
        SIZE smallest;
        SIZE largest;
        bool topmost = false;
    };
    Geometry GetGeometry() const;
    void SetGeometry(const Geometry& geometry);
    bool EnterSmallWindow();
    bool RestoreWindowFromSmallWindow();

    // ---- Usage events
    enum PlayStage {
        STAGE_REQUESTED = 0,
        STAGE_ADDRESS = 1,
        STAGE_FIRST_FRAME = 2,
        STAGE_PAUSED = 4,
        STAGE_LEFT = 6, // before its end
        STAGE_ENDED = 7,
        STAGE_STALLED = 8
    };
    void SendVideoPlayProcess(int stage, int stuck_ms = 0);
    void SendPlayError(int stage, const std::string& errors, const std::string& code);
    void SendPlayErrors(const std::string& errors_type, const std::string& errors);
    void SendVideoPlay(bool at_end); // once for each play that showed a picture
    bool has_unreported_play_ = false;

    // What the viewer chose once counts for each film that begins later.
    template <class Value>
    static void KeepForOtherFilms(Value env::PlayerSettings::*setting, const std::type_identity_t<Value>& value)
    {
        CZQClientEnvManager::GetInstance().ChangeSettings([&](auto& settings) { settings.player.*setting = value; });
    }

    void KeepVolume() { KeepForOtherFilms(&env::PlayerSettings::volume, preferred_volume_); }

    static constexpr int kDefaultVolume = 50;
    int preferred_volume_ = 100;
    nbase::WeakCallbackFlag volume_to_keep_;
    bool is_muted_ = false;
    bool is_subtitle_on_ = true;

    int display_mode_ = DISPLAY_MODE_NORMAL;
    Geometry normal_geometry_; // before the small window
    RECT small_window_rect_;   // its last place
    bool is_sidebar_hidden_ = false;

private:
    void InitPlayerKernel();
    void InitEngine(PlayerSide& side, const std::string& log_name);
    bool CreateAnchor(PlayerSide& side);
    void ShowFrontAnchor();
    HWND RetireAnchor(PlayerSide& side); // the window, which goes when the engine has stopped
    void StopSide(const PlayerSide& side, HWND old_window);
    // Runs on thread PLAYER, unless the engine plays something else by then.
    using EngineTask = std::function<void(player::VLCPlayer& engine)>;
    void AskEngine(const PlayerSide& side, EngineTask task);
    // The same and then, on the UI thread, for what it found out.
    template <typename Answer>
    void AskEngine(const PlayerSide& side, std::function<Answer(player::VLCPlayer& engine)> ask,
                   std::function<void(PlayerSide& side, Answer answer)> take);
    void TakeSubtitleTracks(const std::vector<player::Subtitle>& tracks);
    std::string DefinitionText() const;
};
