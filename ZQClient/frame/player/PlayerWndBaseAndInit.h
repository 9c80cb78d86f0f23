#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/data/local/FilmPlace.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/Label.h"
#include "uikit/core/WindowImplBase.h"

class CPlayerAnchorWindow;
class CWindowTransCoverBox;
namespace player {
class VLCPlayer;
}

// Sent from thread PLAYER, so that a change of state happens on the UI thread before the engine goes on. wParam is the
// new PlayState, lParam the sub state, -1 to keep it.
inline constexpr UINT UWM_SET_PLAY_STATE = WM_USER + 100;

enum PlayerDisplayMode {
    DISPLAY_MODE_NORMAL = 0,
    DISPLAY_MODE_NO_SIDEBAR = 1,
    DISPLAY_MODE_SMALL_WINDOW = 2,
    DISPLAY_MODE_FULL_SCREEN = 3,
};

// What the viewer wants to see, and how. The operations of CPlayerInterface write it down and nobody else remembers it;
// FollowWish brings the engine there: at once, or as soon as it has a stream that can be led.
struct Wish {
    // The film. An empty episode id takes the index, and without that the first episode.
    std::string drama_id; // none for a film that is on no list
    int category = 0;
    std::string episode_id;
    int episode_index = -1; // as lists show it
    bool goes_on = false;   // from a place in the history: where that is the end, with the next one
    bool is_online = true;  // else the file or address below, which came from elsewhere
    std::string url;
    std::wstring file;
    std::wstring title;

    // How it is watched
    int position_ms = -1;   // where the viewer is, or wants to be; below 0: where he stopped
    float speed = 0;        // 0: as before
    std::string definition; // the quality, though he may not have it yet; none: as before
    int pause = 0;          // the paused PlayState; 0: the film runs

    // The request, for usage events
    std::string uuid;
    PlaySourceInfo source;
    bool is_continuous = false; // follows another episode without a click
};

// An engine with the window it draws into and what it plays.
//
// UI thread, but for the engine, which belongs to thread PLAYER: a task there holds the engine itself and copies of
// what it needs, never the window.
struct PlayerSide {
    std::shared_ptr<player::VLCPlayer> engine;
    // Counts what the engine was told to play. A task for an earlier one does nothing.
    std::shared_ptr<std::atomic<int>> play_number;
    ui::Ref<CPlayerAnchorWindow> anchor;

    PlayRecord record;
    std::vector<channel::DefinitionStruct> definitions;
    SIZE video_size;
    int length_ms = 0;     // of the film itself, as far as it is known
    bool has_cuts = false; // the engine finds a place only when it begins there

    // How long the film is: the service may tell less.
    int LengthMs() const { return std::max(record.durationMs, length_ms); }

    // How far the engine follows the wish
    int position_ms = 0;
    float speed = 1.0f;
    int pause = 0;
    bool is_silent = false;
    std::string definition; // as it was wished when it showed; none: nothing has shown yet

    std::vector<channel::SubTitleStruct> subtitles; // which the engine has, in the order of their tracks
    int track = -1;                                 // the one that shows
    int last_track = -1;                            // the one that showed last
};

// The player window is one object of several layers, each a class that derives from the one before:
//
//     CPlayerWndBaseAndInit   the window, its buttons, the state of playing, watch progress
//     CPlayerWndInternal      the media engine and the window that it draws into, geometry, usage events
//     CPlayerWndChildWnd      the cover with the controls, the side bar, what ends a trial; full screen, small window
//     CPlayerWndPlayCtrl      start, pause, seek, sound, speed, quality, subtitles
//     CPlayerWndPlayStart     from a click to the stream: details of the album, address of the episode
//     CPlayerWndPlaying       what the engine tells; stalls, failures and their recovery; the end of a trial
//     CPlayerWndPlayEnd       the end of an episode and the next one
//     CPlayerWindow           the whole
//
// A layer adds to the steps below by overriding them, and calls the layer before it first. The window lives as long as
// the program; closing it stops playing and hides it.
class CPlayerWndBaseAndInit : public ui::WindowImplBase, public CPlayerInterface, public CModalParentWindow {
public:
    // ---- The toolkit's window
    std::wstring GetWindowClassName() const override { return ipc::kPlayerWindowClass; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override;
    ui::Control* CreateControl(const std::wstring& name) override;

    // ---- CPlayerInterface
    HWND GetHWND() override { return Window::GetHWND(); }
    int GetPlayState() override { return play_state_; }
    bool IsPauseWished() override { return wish_.pause != 0; }
    PlayerPlayInfo GetPlayInfo() override;
    channel::DramaDetailStruct GetDramaDetail() override { return drama_detail_; }
    int Minimize() override;
    int MinimizeAfter(int ms) override;
    bool OnButtonClicked(const ui::EventArgs& args) override;

protected:
    // ---- The steps of the start, in their order. False ends it.
    virtual bool InitWnd_InitControl();
    virtual bool InitWnd_InitListener() { return true; }
    virtual bool InitWnd_InitPos() { return true; }
    void TakeFirstSize(); // on the monitor where the main window is now

    virtual void OnCloseWnd(); // the close step: the viewer closes the window
    virtual void OnShowMainFrame();
    virtual void ShowTopmostButtons(bool topmost);
    virtual void ShowMainFrameButton(bool show) = 0;

    virtual void SetPlayState(int state, int sub_state = -1); // and tells the event bus

    // ---- Watch progress
    bool IsBeingWatched() const;                       // it has a picture, or went on by itself after what had
    bool IsPausedByTrial() const;                      // strangers, or those who are no members, may watch no further
    channel::HistoryAlbumStruct DescribePlace() const; // the wished one, as the history has it
    // Writes how far the episode was watched. Now and then, and when it is forced, what waits for the service goes
    // there too.
    void SaveHistory(bool force_upload);
    int GetLocalHistoryProgress(const std::string& episode_id) const; // seconds

    static std::int64_t NowInMs();                            // since 1970
    static std::string FileAddress(const std::wstring& path); // "file:///..."; empty when there can be none
    // Runs the function on the UI thread after the delay, unless the window or the flag's use is over.
    void RunLater(std::chrono::milliseconds delay, std::function<void()> function,
                  nbase::WeakCallbackFlag* flag = nullptr);

    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    void OnFinalMessage(HWND window) override;

    // ---- Controls of the skin, from InitWindow on
    CWindowTransCoverBox* player_client_ = nullptr;  // the picture, and the cover over it
    CWindowTransCoverBox* player_client2_ = nullptr; // at the same place: the window that ends a trial
    ui::VBox* side_bar_client_parent_ = nullptr;
    ui::HBox* wnd_op_btn_box_ = nullptr;
    ui::Button* player_small_wnd_btn_ = nullptr;
    ui::Button* player_restore_wnd_btn_ = nullptr;
    ui::Button* player_topmost_open_btn_ = nullptr;
    ui::Button* player_topmost_close_btn_ = nullptr;
    ui::Button* main_feedback_btn_ = nullptr;
    ui::Button* min_player_btn_ = nullptr;
    ui::Button* max_player_btn_ = nullptr;
    ui::Button* restore_player_btn_ = nullptr;
    ui::Button* close_player_btn_ = nullptr;
    CWindowTransCoverBox* side_bar_client_ = nullptr;
    ui::HBox* media_title_box_ = nullptr; // shown right to left only
    ui::Label* media_title_ = nullptr;
    ui::HBox* show_main_frame_box_ = nullptr;
    ui::Button* show_main_frame_ = nullptr;
    ui::VBox* media_invalid_retry_box_ = nullptr;
    ui::Label* invalid_reason_ = nullptr;
    ui::ButtonBox* retry_ = nullptr;

    // ---- What plays
    Wish wish_;
    PlayerSide front_; // what the viewer sees
    PlayerSide back_;  // gets a stream ready out of sight; has no window at other times
    channel::DramaDetailStruct drama_detail_;
    int play_state_ = PLAY_STATE_CLOSED;
    int play_sub_state_ = 0;
    std::uint64_t page_view_start_ms_ = 0; // of utility::time::GetTickCountInMS
    FilmPlace place_;

private:
    void InitWindow() override;
    bool FindControls();
    bool OnFeedbackClicked();
    void SetTopmost(bool topmost);

    int history_save_count_ = 0;
};
