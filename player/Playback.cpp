#include "player/Playback.h"

#include <glog/logging.h>
#include <malloc.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/window/Window.h"
#include "player/EngineArguments.h"
#include "player/PlayerMessages.h"
#include "utility/Time.h"

namespace player {

using utility::time::GetTickCountInMS;

namespace {

constexpr std::uint64_t kLongestSilenceMs = 600; // of an engine that plays
constexpr int kSurelyEnded = 2;
// All of the engine pauses only after one more picture. One that is sent elsewhere before may keep the old picture.
constexpr std::chrono::milliseconds kUntilPaused{250};
constexpr std::chrono::seconds kUntilFollowed{1}; // a sound server has done what it was told, and what it remembers

} // namespace

std::optional<libvlc_media_stats_t> ReadStatistics(libvlc_media_player_t* player)
{
    const std::unique_ptr<libvlc_media_t, decltype(&libvlc_media_release)> media(libvlc_media_player_get_media(player),
                                                                                 libvlc_media_release);
    libvlc_media_stats_t numbers;
    return media && libvlc_media_get_stats(media.get(), &numbers) ? std::optional(numbers) : std::nullopt;
}

std::shared_ptr<Playback> Playback::Start(const EngineSettings& settings, HWND anchor)
{
    const std::vector<std::string> arguments = EngineArguments(settings);
    std::vector<const char*> texts;
    for (const std::string& argument : arguments)
        texts.push_back(argument.c_str());
    Owned<libvlc_instance_t> engine(libvlc_new(static_cast<int>(texts.size()), texts.data()));
    // Without its base plug-ins it may exist all the same, but opens nothing.
    libvlc_module_description_t* filters = engine ? libvlc_video_filter_list_get(engine.get()) : nullptr;
    if (!filters) {
        LOG(ERROR) << "player::Playback::Start there is no media engine, or it lacks its plug-ins";
        return nullptr;
    }
    libvlc_set_user_agent(engine.get(), "Vemo", nullptr); // as the desktop's volume control calls it,
    // with our own icon. A silent preview has a name of its own, by which the sound server remembers that.
    libvlc_set_app_id(engine.get(), settings.is_preview ? "vemo-preview" : "vemo", "", "vemo");
    libvlc_module_description_list_release(filters);
    EngineLog::SilenceSoundLibrary();
    const std::shared_ptr<Playback> playback(new Playback(std::move(engine), settings, anchor));
    playback->thread_ = std::thread([playback] { playback->Run(); });
    return playback;
}

Playback::Playback(Owned<libvlc_instance_t> engine, const EngineSettings& settings, HWND anchor)
    : settings_(settings), anchor_(anchor), engine_(std::move(engine))
{
    log_ = std::make_unique<EngineLog>(engine_.get(), settings.log_file,
                                       [this](const std::string& line) { OnLogLine(line); });
}

bool Playback::End(Milliseconds limit)
{
    Post({});
    if (ended_.get_future().wait_for(limit) == std::future_status::ready) {
        thread_.join();
        return true;
    }
    LOG(ERROR) << "player::Playback::End the media engine does not end in time";
    abandoned_ = true;
    thread_.detach();
    return false;
}

void Playback::Post(std::function<void()> task)
{
    {
        const std::lock_guard lock(tasks_mutex_);
        tasks_.push_back(std::move(task));
    }
    tasks_changed_.notify_one();
}

void Playback::Run()
{
    while (true) {
        std::unique_lock lock(tasks_mutex_);
        const auto has_task = [this] { return !tasks_.empty(); };
        if (!late_seek_) {
            tasks_changed_.wait(lock, has_task);
        } else if (!tasks_changed_.wait_until(lock, paused_at_ + kUntilPaused, has_task)) {
            lock.unlock();
            FollowSeek();
            continue;
        }
        const std::function<void()> task = std::move(tasks_.front());
        tasks_.pop_front();
        lock.unlock();
        if (!task)
            break;
        task();
    }
    Stop();
    engine_.reset();
    malloc_trim(0);
    ended_.set_value();
}

// ---- What is played

PlayerError Playback::Play(const OnlineMedia& media)
{
    const auto made = MakeMedia(media.url);
    if (!made || !SetMedia(made.get()))
        return PlayerError::NotPrepared;

    bool refused = false;
    std::for_each(media.subtitles.rbegin(), media.subtitles.rend(), [&](const std::string& location) {
        refused |= libvlc_media_slaves_add(made.get(), libvlc_media_slave_type_subtitle, 4, location.c_str()) != 0;
    });
    // Whoever gave up waiting for the media before this one plays it elsewhere by now.
    if (abandoned_ || libvlc_media_player_play(media_player_.get()) < 0)
        return PlayerError::NotStarted;

    const std::lock_guard lock(seek_mutex_);
    seek_guard_.Reset();
    return refused ? PlayerError::SubtitleRefused : PlayerError::None;
}

Playback::Owned<libvlc_media_t> Playback::MakeMedia(const std::string& location) const
{
    Owned<libvlc_media_t> media(libvlc_media_new_location(engine_.get(), location.c_str()));
    if (!media)
        return media;
    for (const std::string& option : MediaOptions(location, settings_.hardware_decoding))
        libvlc_media_add_option(media.get(), option.c_str());
    return media;
}

bool Playback::SetMedia(libvlc_media_t* media)
{
    // Without its window the engine would open one of its own.
    if (media_player_ && video_window_ && !platform::IsWindow(video_window_))
        Stop();
    if (media_player_)
        libvlc_media_player_set_media(media_player_.get(), media); // the one before has ended then
    else if (!MakeMediaPlayer(media))
        return false;
    if (!video_window_)
        libvlc_media_add_option(media, ":no-video");
    ++media_;
    last_time_ = 0;
    subtitle_file_.clear();
    subtitle_files_.clear();
    buffering_ = is_pause_wished_ = wants_no_subtitle_ = has_picture_track_ = false;
    resumes_ = 0;
    late_seek_.reset();
    refused_seek_.reset();
    told_ = track_end_ = -1;
    clock_ = {};
    return true;
}

bool Playback::MakeMediaPlayer(libvlc_media_t* media)
{
    media_player_.reset(libvlc_media_player_new_from_media(media));
    if (!media_player_)
        return false;
    libvlc_media_player_t* player = media_player_.get();
    video_window_ = platform::IsWindow(anchor_) ? anchor_.load() : nullptr;
    libvlc_media_player_set_xwindow(player,
                                    static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(video_window_)));
    is_muted_ = false;
    SetVolume(settings_.volume);
    libvlc_video_set_mouse_input(player, 0);
    libvlc_video_set_key_input(player, 0);
    Listen(true);
    return true;
}

bool Playback::Stop()
{
    if (!media_player_)
        return false;
    ++media_;
    last_time_ = 0;
    late_seek_.reset();
    Listen(false);
    if (libvlc_media_player_is_playing(media_player_.get()))
        libvlc_media_player_set_pause(media_player_.get(), 1);
    libvlc_media_player_stop(media_player_.get());
    media_player_.reset();
    Post([] { malloc_trim(0); }); // the engine's threads leave much behind
    return true;
}

void Playback::Pause(bool pause)
{
    if (pause && !libvlc_media_player_is_playing(media_player_.get()))
        return;
    if (std::exchange(is_pause_wished_, pause) && !pause)
        ++resumes_;
    if (pause)
        paused_at_ = Clock::now();
    else
        FollowSeek();
    libvlc_media_player_set_pause(media_player_.get(), pause);
}

void Playback::Seek(libvlc_time_t target)
{
    // The engine ignores a seek to the very end of some films.
    if (const libvlc_time_t length = libvlc_media_player_get_length(media_player_.get()); length > 0)
        target = std::min(target, length - 1);
    GuardSeek(static_cast<int>(target));
    clock_.Seek(static_cast<int>(target));
    late_seek_ = sought_ = target;
    refused_seek_.reset();
    if (!is_pause_wished_ || Clock::now() - paused_at_ >= kUntilPaused)
        FollowSeek();
}

void Playback::FollowSeek()
{
    const auto target = std::exchange(late_seek_, std::nullopt);
    if (!target)
        return;
    // A film in pieces makes its tracks anew there. Those that begin in a pause don't heed it: they run dry.
    if (is_pause_wished_ && clock_.IsInPieces())
        libvlc_media_player_set_pause(media_player_.get(), 0);
    libvlc_media_player_set_time(media_player_.get(), *target);
}

// It is where it was sent. On its way, a film in pieces can neither be sent elsewhere nor pause.
void Playback::OnArrival()
{
    if (const auto target = std::exchange(refused_seek_, std::nullopt))
        Seek(*target);
    else if (is_pause_wished_)
        libvlc_media_player_set_pause(media_player_.get(), 1);
}

// ---- Sound

int Playback::SetVolume(int volume)
{
    volume_ = volume;
    return InsistOnSound();
}

int Playback::SetMute(int mute)
{
    is_muted_ = mute != 0;
    InsistOnSound();
    return 1;
}

// What differs for a moment after a wish is an earlier one, or what the sound server remembers.
bool Playback::InsistOnSound()
{
    desktop_counts_from_ = std::max(desktop_counts_from_, Clock::now() + kUntilFollowed);
    return TellSound();
}

bool Playback::TellSound()
{
    libvlc_audio_set_mute(media_player_.get(), is_muted_);
    return libvlc_audio_set_volume(media_player_.get(), volume_) == 0;
}

// Until there is a stream, the desktop's volume control has none to change.
void Playback::AwaitSound()
{
    desktop_counts_from_ = Clock::time_point::max();
}

// A server begins each stream as it remembers the last one, or as loud as it can, whatever was wished before. A film in
// pieces makes a new one with each jump.
void Playback::OnSoundBegun()
{
    desktop_counts_from_ = {};
    if (media_player_)
        InsistOnSound();
}

void Playback::OnSoundChanged()
{
    const int volume = libvlc_audio_get_volume(media_player_.get());
    const bool is_muted = libvlc_audio_get_mute(media_player_.get()) > 0;
    if (volume < 0 || (volume == volume_ && is_muted == is_muted_)) // no sound server, or our own doing
        return;
    if (Clock::now() < desktop_counts_from_) {
        TellSound();
        return;
    }
    if (std::exchange(volume_, volume) != volume)
        Tell(UWM_PLAYER_VOLUME_CHANGED, static_cast<WPARAM>(volume), 0);
    if (std::exchange(is_muted_, is_muted) != is_muted)
        Tell(UWM_PLAYER_MUTE_CHANGED, is_muted, 0);
}

void Playback::OnSoundLost()
{
    constexpr std::uint64_t kPatience = 1000; // a server that starts anew needs a moment
    const std::uint64_t now = GetTickCountInMS();
    if (now - sound_renewed_ < kPatience)
        return;
    sound_renewed_ = now;
    Post([this] { RenewSound(); });
}

// The engine goes on writing to the server that has gone: it takes a new one only for a track that begins.
void Playback::RenewSound()
{
    libvlc_media_player_t* player = media_player_.get();
    if (!player)
        return;
    AwaitSound();
    libvlc_audio_output_set(player, "pulse");
    if (libvlc_audio_get_volume(player) < 0) // no server answers
        return;
    const int track = libvlc_audio_get_track(player);
    libvlc_audio_set_track(player, -1);
    libvlc_audio_set_track(player, track);
}

// ---- Subtitles

std::vector<Subtitle> Playback::Subtitles() const
{
    const std::unique_ptr<libvlc_track_description_t, decltype(&libvlc_track_description_list_release)> tracks(
        libvlc_video_get_spu_description(media_player_.get()), libvlc_track_description_list_release);
    std::vector<Subtitle> list;
    for (const auto* track = tracks.get(); track; track = track->p_next) {
        const auto file = subtitle_files_.find(track->i_id);
        list.push_back({track->i_id, track->psz_name ? track->psz_name : "",
                        file == subtitle_files_.end() ? std::string() : file->second});
    }
    return list;
}

bool Playback::AddSubtitle(const std::string& location, bool select)
{
    if (select)
        wants_no_subtitle_ = false;
    return libvlc_media_player_add_slave(media_player_.get(), libvlc_media_slave_type_subtitle, location.c_str(),
                                         select) == 0;
}

bool Playback::SetSubtitle(int track)
{
    wants_no_subtitle_ = track == -1;
    return libvlc_video_set_spu(media_player_.get(), track) == 0;
}

// ---- What happens

// The engine reads one file of subtitles after another, and says which before it tells of the track. One that holds
// none gets no track.
void Playback::OnLogLine(const std::string& line)
{
    constexpr std::string_view kReadsSubtitles = "main debug: loading spu-es slave: ";
    constexpr std::string_view kPiece = "vemo debug: piece at ";
    constexpr std::string_view kCut = "vemo debug: cut at ";
    constexpr std::string_view kSoundBegins = "pulse debug: using "; // some map of channels, for a new stream
    constexpr std::string_view kSoundHasBegun = "pulse debug: connected to sink ";
    constexpr std::string_view kSeekRefused = "main warning: INPUT_CONTROL_SET_TIME ";
    if (line.starts_with("vlcpulse error: cannot write"))
        return OnSoundLost();
    if (line.starts_with(kSoundBegins))
        return Post([this] { AwaitSound(); });
    if (line.starts_with(kSoundHasBegun))
        return Post([this] { OnSoundBegun(); });
    if (const bool is_cut = line.starts_with(kCut); is_cut || line.starts_with(kPiece))
        return Post([this, media = media_.load(), is_cut, time = std::atoi(&line[(is_cut ? kCut : kPiece).size()])] {
            if (media != media_)
                return;
            const bool had_cuts = clock_.HasCuts();
            clock_.AddPiece(time, is_cut);
            if (!had_cuts && clock_.HasCuts())
                TellState(HasCuts);
        });
    if (line.starts_with(kSeekRefused))
        return Post([this, media = media_.load(), target = std::atoll(&line[kSeekRefused.size()]) / 1000] {
            if (media == media_ && target == sought_ && clock_.IsInPieces())
                refused_seek_ = target;
        });
    if (!line.starts_with(kReadsSubtitles))
        return;
    const std::size_t end = line.rfind(" (forced: ");
    Post([this, media = media_.load(), file = line.substr(kReadsSubtitles.size(), end - kReadsSubtitles.size())] {
        if (media == media_)
            subtitle_file_ = file;
    });
}

void Playback::Listen(bool listen)
{
    libvlc_event_manager_t* events = libvlc_media_player_event_manager(media_player_.get());
    for (const int type : {libvlc_MediaPlayerPlaying, libvlc_MediaPlayerPaused, libvlc_MediaPlayerTimeChanged,
                           libvlc_MediaPlayerEndReached, libvlc_MediaPlayerEncounteredError,
                           libvlc_MediaPlayerBuffering, libvlc_MediaPlayerESAdded, libvlc_MediaPlayerESSelected,
                           libvlc_MediaPlayerAudioVolume, libvlc_MediaPlayerMuted, libvlc_MediaPlayerUnmuted}) {
        if (listen)
            libvlc_event_attach(events, type, OnEngineEvent, this);
        else
            libvlc_event_detach(events, type, OnEngineEvent, this);
    }
}

void Playback::OnEngineEvent(const libvlc_event_t* event, void* playback)
{
    auto* self = static_cast<Playback*>(playback);
    News news{event->type, self->media_};
    switch (event->type) {
    case libvlc_MediaPlayerBuffering:
        news.percent = event->u.media_player_buffering.new_cache;
        break;
    case libvlc_MediaPlayerTimeChanged:
        news.number = static_cast<int>(event->u.media_player_time_changed.new_time);
        break;
    case libvlc_MediaPlayerESAdded:
    case libvlc_MediaPlayerESSelected:
        news.track = event->u.media_player_es_changed.i_type;
        news.number = event->u.media_player_es_changed.i_id;
        if (news.number < 0)
            return;
        break;
    case libvlc_MediaPlayerEndReached:
    case libvlc_MediaPlayerEncounteredError:
        if (const char* error = libvlc_errmsg()) // each thread has its own
            news.error = error;
        break;
    }
    self->Post([self, news = std::move(news)] { self->Handle(news); });
}

void Playback::Handle(const News& news)
{
    if (news.media != media_ || !media_player_)
        return;
    switch (news.type) {
    case libvlc_MediaPlayerBuffering:
        buffering_ = true;
        Tell(UWM_PLAYER_BUFFERING, static_cast<WPARAM>(news.percent * 100.0F), static_cast<LPARAM>(GetTickCountInMS()));
        if (news.percent >= 100)
            OnArrival();
        break;
    case libvlc_MediaPlayerTimeChanged:
        HandlePosition(news.number);
        break;
    case libvlc_MediaPlayerPlaying:
        resumes_ = std::max(resumes_ - 1, 0);
        TellState(Playing);
        break;
    case libvlc_MediaPlayerPaused:
        HandlePause();
        break;
    case libvlc_MediaPlayerESAdded:
        OnTrack(news);
        break;
    case libvlc_MediaPlayerESSelected:
        if (news.track == libvlc_track_text && wants_no_subtitle_) // the film's own, chosen just after it was told
            SetSubtitle(-1);
        break;
    case libvlc_MediaPlayerAudioVolume:
    case libvlc_MediaPlayerMuted:
    case libvlc_MediaPlayerUnmuted:
        OnSoundChanged();
        break;
    case libvlc_MediaPlayerEndReached:
        TellState(Ended, news.error);
        break;
    case libvlc_MediaPlayerEncounteredError:
        TellState(Failed, news.error);
        break;
    }
}

void Playback::OnTrack(const News& news)
{
    if (news.track == libvlc_track_text) {
        if (!subtitle_file_.empty())
            subtitle_files_[news.number] = std::exchange(subtitle_file_, {});
        TellState(SubtitleTrackAdded);
    }
    // A film in pieces begins with a whole one, wherever it was sent before. Once it has its picture track it finds the
    // very place, but not where others are cut in. Each jump makes that track anew.
    if (news.track == libvlc_track_video && !std::exchange(has_picture_track_, true) && told_ < 0 && last_time_ > 0 &&
        !clock_.HasCuts())
        libvlc_media_player_set_time(media_player_.get(), last_time_);
}

void Playback::HandlePause()
{
    if (is_pause_wished_)
        return;
    if (resumes_ == 0)
        return TellState(Ended);
    // The viewer's pause, from a moment before; or else the end, and then it ends by this.
    libvlc_media_player_set_pause(media_player_.get(), 0);
}

// The engine tells how far the film's shortest track is. Once that has ended it repeats its end, though the others play
// on: from there the clock tells. None while it is not sure which of both it is.
std::optional<int> Playback::FindPosition(int told, std::uint64_t now)
{
    const std::uint64_t since = std::min(now - std::exchange(told_at_, now), kLongestSilenceMs); // more was a pause
    const auto numbers = ReadStatistics(media_player_.get()).value_or(libvlc_media_stats_t());
    const std::int64_t played = std::int64_t{numbers.i_displayed_pictures} + numbers.i_played_abuffers;
    const bool has_played = std::exchange(played_, played) != played;
    const int before = std::exchange(told_, told);
    if (told != before)
        repeats_ = 0;
    else if (has_played && ++repeats_ >= kSurelyEnded)
        track_end_ = told;
    if (told != track_end_)
        return told > before || told >= last_time_ ? std::optional(told) : std::nullopt;
    return last_time_ + static_cast<int>(static_cast<float>(since) * libvlc_media_player_get_rate(media_player_.get()));
}

void Playback::HandlePosition(int told)
{
    const libvlc_state_t state = libvlc_media_player_get_state(media_player_.get());
    const auto length = static_cast<int>(libvlc_media_player_get_length(media_player_.get()));
    const auto now = GetTickCountInMS();

    // Held while telling: after a seek nobody hears of a position from before it.
    const std::lock_guard lock(seek_mutex_);
    const bool was_sent = clock_.IsSeeking();
    const std::optional<int> film_time = clock_.Read(told, last_time_);
    if (was_sent && film_time) { // the beginning of a piece, so it may lie before the place
        last_time_ = *film_time;
        seek_guard_.Reset();
    }
    const std::optional<int> position = film_time ? FindPosition(*film_time, now) : std::nullopt;
    if (!position || !seek_guard_.Accepts(*position, now))
        return;
    last_time_ = *position;
    if (!seek_guard_.IsArmed()) // it has played on since, and will not come to where it was sent before
        refused_seek_.reset();
    // The engine repeats at once where it is sent, long before it is there.
    if (!seek_guard_.IsTarget(*position) && std::exchange(buffering_, false))
        Tell(UWM_PLAYER_BUFFERING, 10000, static_cast<LPARAM>(now));
    if (state == libvlc_Playing || state == libvlc_Paused)
        Tell(UWM_PLAYER_TIME_CHANGED, static_cast<WPARAM>(*position), std::max(length, 0));
}

void Playback::GuardSeek(int target)
{
    const std::lock_guard lock(seek_mutex_);
    seek_guard_.Arm(target, GetTickCountInMS());
    last_time_ = target;
    told_ = -1;
}

void Playback::Tell(UINT message, WPARAM wParam, LPARAM lParam) const
{
    if (!abandoned_)
        platform::PostMessage(anchor_, message, wParam, lParam);
}

void Playback::TellState(int state, const std::string& error) const
{
    if (error.empty())
        return Tell(UWM_PLAYER_STATE_CHANGED, 0, state);
    if (abandoned_)
        return;
    auto* text = new char[error.size() + 1];
    std::copy_n(error.c_str(), error.size() + 1, text);
    platform::PostMessage(anchor_, UWM_PLAYER_STATE_CHANGED, reinterpret_cast<WPARAM>(text), state,
                          [](WPARAM dropped, LPARAM) { delete[] reinterpret_cast<char*>(dropped); });
}

} // namespace player
