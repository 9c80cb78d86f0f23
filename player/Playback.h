#pragma once

#include <vlc/vlc.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/window/Types.h"
#include "player/EngineLog.h"
#include "player/FilmClock.h"
#include "player/OnlineMedia.h"
#include "player/SeekGuard.h"
#include "player/Subtitle.h"

namespace player {

struct EngineSettings {
    std::string log_file;
    bool hardware_decoding = true;
    int volume = 0; // of each new media player
    bool is_preview = false;
};

// What has been read, decoded and played of the media; none before it begins.
std::optional<libvlc_media_stats_t> ReadStatistics(libvlc_media_player_t* player);

// One engine, its media player while there is one, and the thread that makes all calls to them. The engine's own
// threads only leave their news here: a call from one of those could wait for the very call that waits for it.
class Playback {
public:
    using Milliseconds = std::chrono::milliseconds;
    using Clock = std::chrono::steady_clock;

    // None when the engine can't be made.
    static std::shared_ptr<Playback> Start(const EngineSettings& settings, HWND anchor);

    // Stops and releases everything; false when the engine takes longer than that. It then ends by itself later, and
    // nobody hears of it any more.
    bool End(Milliseconds limit);

    // Runs on the engine's thread: function(media player or none). None when the answer does not come in time; the
    // function runs all the same.
    template <class Function>
    auto Ask(Milliseconds limit, Function function)
        -> std::optional<std::invoke_result_t<Function, libvlc_media_player_t*>>
    {
        using Result = std::invoke_result_t<Function, libvlc_media_player_t*>;
        const auto task = std::make_shared<std::packaged_task<Result()>>(
            [this, function = std::move(function)] { return function(media_player_.get()); });
        auto answer = task->get_future();
        Post([task] { (*task)(); });
        if (answer.wait_for(limit) != std::future_status::ready)
            return std::nullopt;
        return answer.get();
    }
    void Post(std::function<void()> task);

    // Only on the engine's thread, so inside Ask.
    PlayerError Play(const OnlineMedia& media);
    bool Stop();
    void Pause(bool pause);
    void Seek(libvlc_time_t target);
    int SetVolume(int volume);
    int SetMute(int mute);
    std::vector<Subtitle> Subtitles() const;
    bool AddSubtitle(const std::string& location, bool select);
    bool SetSubtitle(int track);

    void SetAnchor(HWND anchor) { anchor_ = anchor; }
    void SetLastTime(int position) { last_time_ = position; }
    int LastTime() const { return last_time_; }

private:
    struct Release {
        void operator()(libvlc_instance_t* engine) const { libvlc_release(engine); }
        void operator()(libvlc_media_player_t* player) const { libvlc_media_player_release(player); }
        void operator()(libvlc_media_t* media) const { libvlc_media_release(media); }
    };
    template <class Handle>
    using Owned = std::unique_ptr<Handle, Release>;

    // A copy of what an engine's thread said.
    struct News {
        int type = 0;
        int media = 0;
        int number = 0; // a position or a track
        int track = 0;  // its kind
        float percent = 0;
        std::string error;
    };

    Playback(Owned<libvlc_instance_t> engine, const EngineSettings& settings, HWND anchor);

    void Run();
    Owned<libvlc_media_t> MakeMedia(const std::string& location) const;
    bool SetMedia(libvlc_media_t* media);
    bool MakeMediaPlayer(libvlc_media_t* media);

    void OnLogLine(const std::string& line);
    void OnSoundLost(); // comes for each piece of sound
    bool InsistOnSound();
    bool TellSound();
    void AwaitSound();
    void OnSoundBegun();
    void OnSoundChanged();
    void RenewSound();

    static void OnEngineEvent(const libvlc_event_t* event, void* playback);
    void Listen(bool listen);
    void Handle(const News& news);
    void OnTrack(const News& news); // a new one
    void HandlePause();
    void HandlePosition(int told);
    std::optional<int> FindPosition(int told, std::uint64_t now);
    void GuardSeek(int target);
    void FollowSeek();
    void OnArrival();
    void Tell(UINT message, WPARAM wParam, LPARAM lParam) const;
    void TellState(int state, const std::string& error = {}) const;

    const EngineSettings settings_;
    std::atomic<HWND> anchor_;
    std::atomic<bool> abandoned_ = false;

    std::unique_ptr<EngineLog> log_; // outlives the engine

    // The engine's thread
    Owned<libvlc_instance_t> engine_;
    Owned<libvlc_media_player_t> media_player_;
    HWND video_window_ = nullptr; // where the media player draws
    bool buffering_ = false;
    bool is_pause_wished_ = false; // else it pauses because it has ended
    int resumes_ = 0;              // which it has not followed yet
    Clock::time_point paused_at_;
    bool has_picture_track_ = false;
    libvlc_time_t sought_ = -1;                 // where it was sent last
    std::optional<libvlc_time_t> late_seek_;    // waits until it has paused
    std::optional<libvlc_time_t> refused_seek_; // waits until it is where it was sent before
    int volume_ = 0;
    bool is_muted_ = false;
    Clock::time_point desktop_counts_from_;     // before, a change of the sound is none of its volume control
    std::string subtitle_file_;                 // which is being read; empty once it has its track
    std::map<int, std::string> subtitle_files_; // of the tracks that come from one
    bool wants_no_subtitle_ = false;            // else the engine may choose

    // The position that the engine told last, on the same thread
    int told_ = -1;
    std::uint64_t told_at_ = 0;
    std::int64_t played_ = 0; // pictures and pieces of sound until then
    int repeats_ = 0;         // while something played
    int track_end_ = -1;      // where it surely repeats itself because a track has ended
    FilmClock clock_;

    std::atomic<int> media_ = 0; // counts them: news of an earlier one are old
    std::atomic<int> last_time_ = 0;
    std::atomic<std::uint64_t> sound_renewed_ = 0; // when that was tried last
    std::mutex seek_mutex_;
    SeekGuard seek_guard_;

    std::mutex tasks_mutex_;
    std::condition_variable tasks_changed_;
    std::deque<std::function<void()>> tasks_; // an empty one ends the thread
    std::promise<void> ended_;
    std::thread thread_;
};

} // namespace player
