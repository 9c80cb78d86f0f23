#include "player/VLCPlayer.h"

#include <algorithm>
#include <tuple>

#include "player/Playback.h"

namespace player {

namespace {

using std::chrono::milliseconds;

constexpr milliseconds StopLimit{5000};
constexpr milliseconds ChangeLimit{3000}; // the film before this one has to end first
constexpr milliseconds ControlLimit{2000};
constexpr milliseconds ListLimit{1000};
constexpr milliseconds SwitchLimit{20};
constexpr milliseconds GlanceLimit{10}; // for what is asked all the time

// What the function says about the media player; the other answer when there is none or the engine is too slow. The
// function keeps no references: it may run later.
template <class Result, class Function>
Result Ask(const std::shared_ptr<Playback>& playback, milliseconds limit, Result otherwise, Function function)
{
    if (!playback)
        return otherwise;
    const auto answer = playback->Ask(
        limit, [=](libvlc_media_player_t* player) { return player ? Result(function(player)) : otherwise; });
    return answer.value_or(otherwise);
}

} // namespace

VLCPlayer::VLCPlayer() = default;

VLCPlayer::~VLCPlayer()
{
    if (playback_)
        playback_->End(StopLimit);
}

// ---- The engine

int VLCPlayer::Init(HWND anchor, const std::string& log_file, bool hardware_decoding, int volume)
{
    const EngineSettings settings{log_file, hardware_decoding, volume, anchor == nullptr};
    std::shared_ptr<Playback> made = Playback::Start(settings, anchor);
    {
        const std::lock_guard lock(mutex_);
        anchor_ = anchor;
        settings_ = std::make_unique<EngineSettings>(settings);
        playback_.swap(made);
    }
    if (made)
        made->End(StopLimit);
    return 1;
}

std::shared_ptr<Playback> VLCPlayer::CurrentPlayback() const
{
    const std::lock_guard lock(mutex_);
    return playback_;
}

// With a new engine where the last one was given up.
std::shared_ptr<Playback> VLCPlayer::PlaybackForPlay()
{
    std::unique_lock lock(mutex_);
    if (playback_ || !settings_)
        return playback_;
    const EngineSettings settings = *settings_;
    const HWND anchor = anchor_;
    lock.unlock();
    const auto made = Playback::Start(settings, anchor);
    lock.lock();
    return playback_ = made;
}

void VLCPlayer::GiveUp(const std::shared_ptr<Playback>& playback)
{
    {
        const std::lock_guard lock(mutex_);
        playback_ = nullptr;
    }
    playback->End(milliseconds(0));
}

// ---- Playing

PlayerError VLCPlayer::Play(const OnlineMedia& media)
{
    if (media.url.empty())
        return PlayerError::NothingToPlay;
    for (int attempt = 0; attempt < 2; ++attempt) {
        const auto playback = PlaybackForPlay();
        if (!playback)
            break;
        added_subtitles_.clear();
        if (const auto answer =
                playback->Ask(ChangeLimit, [playback, media](libvlc_media_player_t*) { return playback->Play(media); }))
            return *answer;
        GiveUp(playback);
    }
    return PlayerError::NotPrepared;
}

int VLCPlayer::Play(const std::string& location)
{
    return Play(OnlineMedia{location, {}}) == PlayerError::None;
}

int VLCPlayer::Stop()
{
    const auto playback = CurrentPlayback();
    if (!playback)
        return 0;
    added_subtitles_.clear();
    if (const auto stopped = playback->Ask(StopLimit, [playback](libvlc_media_player_t*) { return playback->Stop(); }))
        return *stopped;
    GiveUp(playback);
    return 1;
}

int VLCPlayer::Start()
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ControlLimit, 0, [playback](libvlc_media_player_t*) {
        playback->Pause(false);
        return 1;
    });
}

int VLCPlayer::Pause()
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ControlLimit, 0, [playback](libvlc_media_player_t*) {
        playback->Pause(true);
        return 1;
    });
}

void VLCPlayer::SetPlayerAnchorWnd(HWND anchor)
{
    const std::lock_guard lock(mutex_);
    anchor_ = anchor;
    if (playback_)
        playback_->SetAnchor(anchor);
}

// ---- Time

int VLCPlayer::SetPositon(float fraction)
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ControlLimit, 0, [playback, fraction](libvlc_media_player_t* player) {
        const auto length = static_cast<float>(std::max<libvlc_time_t>(0, libvlc_media_player_get_length(player)));
        playback->Seek(static_cast<int>(length * fraction));
        return 1;
    });
}

void VLCPlayer::SetTime(long milliseconds)
{
    const auto playback = CurrentPlayback();
    Ask(playback, ControlLimit, 0, [playback, milliseconds](libvlc_media_player_t*) {
        playback->Seek(milliseconds);
        return 1;
    });
}

long VLCPlayer::GetTime()
{
    const auto playback = CurrentPlayback();
    if (!playback)
        return 0;
    const auto time = playback->Ask(GlanceLimit, [playback](libvlc_media_player_t* player) {
        const long now = player ? std::max<long>(0, libvlc_media_player_get_time(player)) : 0;
        playback->SetLastTime(static_cast<int>(now));
        return now;
    });
    return time.value_or(playback->LastTime());
}

long VLCPlayer::GetDuration()
{
    return Ask(CurrentPlayback(), ControlLimit, 0L, [](libvlc_media_player_t* player) {
        return std::max<libvlc_time_t>(0, libvlc_media_player_get_length(player));
    });
}

int VLCPlayer::SetRate(float rate)
{
    return Ask(CurrentPlayback(), ControlLimit, 0,
               [rate](libvlc_media_player_t* player) { return libvlc_media_player_set_rate(player, rate) == 0; });
}

float VLCPlayer::GetRate()
{
    return Ask(CurrentPlayback(), ControlLimit, 1.0F, libvlc_media_player_get_rate);
}

// ---- Sound

int VLCPlayer::SetVolume(int volume)
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ControlLimit, 0,
               [playback, volume](libvlc_media_player_t*) { return playback->SetVolume(volume); });
}

int VLCPlayer::GetVolume()
{
    return Ask(CurrentPlayback(), ControlLimit, 0, libvlc_audio_get_volume);
}

void VLCPlayer::SetMute(int mute)
{
    const auto playback = CurrentPlayback();
    Ask(playback, ControlLimit, 0, [playback, mute](libvlc_media_player_t*) { return playback->SetMute(mute); });
}

int VLCPlayer::IsMute()
{
    return Ask(CurrentPlayback(), ControlLimit, 0, libvlc_audio_get_mute);
}

// ---- Subtitles

int VLCPlayer::AddSubTitle(const std::string& location, bool select)
{
    const auto playback = CurrentPlayback();
    const int added = Ask(playback, ControlLimit, 0, [playback, location, select](libvlc_media_player_t*) {
        return playback->AddSubtitle(location, select);
    });
    if (added)
        added_subtitles_.insert(location);
    return added;
}

std::vector<Subtitle> VLCPlayer::GetSubtitleList()
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ListLimit, std::vector<Subtitle>(),
               [playback](libvlc_media_player_t*) { return playback->Subtitles(); });
}

int VLCPlayer::SetSubtitle(int track)
{
    const auto playback = CurrentPlayback();
    return Ask(playback, ControlLimit, 0,
               [playback, track](libvlc_media_player_t*) { return playback->SetSubtitle(track); });
}

int VLCPlayer::GetSubtitle()
{
    return Ask(CurrentPlayback(), ControlLimit, -1, libvlc_video_get_spu);
}

// ---- The picture and the stream

bool VLCPlayer::HasEngine() const
{
    return CurrentPlayback() != nullptr;
}

bool VLCPlayer::LacksPicture()
{
    return GetResolution().cx > 0 && Ask(CurrentPlayback(), ControlLimit, false, [](libvlc_media_player_t* player) {
               return libvlc_media_player_has_vout(player) == 0;
           });
}

SIZE VLCPlayer::GetResolution()
{
    return Ask(CurrentPlayback(), ControlLimit, SIZE(), [](libvlc_media_player_t* player) {
        unsigned width = 0;
        unsigned height = 0;
        if (libvlc_video_get_size(player, 0, &width, &height) != 0)
            return SIZE();
        return SIZE{static_cast<int>(width), static_cast<int>(height)};
    });
}

void VLCPlayer::ToggleFullScreen()
{
    Ask(CurrentPlayback(), ControlLimit, 0, [](libvlc_media_player_t* player) {
        libvlc_toggle_fullscreen(player);
        return 1;
    });
}

int VLCPlayer::GetFullScreen()
{
    return Ask(CurrentPlayback(), ControlLimit, -1, libvlc_get_fullscreen);
}

int VLCPlayer::SetFullScreen(bool full_screen)
{
    return Ask(CurrentPlayback(), ControlLimit, 0, [full_screen](libvlc_media_player_t* player) {
        libvlc_set_fullscreen(player, full_screen);
        return 1;
    });
}

double VLCPlayer::GetDownloadSpeed()
{
    return Ask(CurrentPlayback(), GlanceLimit, -1.0, [](libvlc_media_player_t* player) {
        const auto numbers = ReadStatistics(player);
        return numbers ? numbers->f_input_bitrate : -1.0;
    });
}

bool VLCPlayer::GetPlayerInfoWhenSwitch(long& time, bool& playing, int& volume, float& rate, bool& has_subtitles,
                                        int& mute)
{
    struct Info {
        long time;
        bool playing;
        int volume;
        float rate;
        bool has_subtitles;
        int mute;
    };
    const auto info = Ask(CurrentPlayback(), SwitchLimit, std::optional<Info>(), [](libvlc_media_player_t* player) {
        return Info{static_cast<long>(libvlc_media_player_get_time(player)),
                    libvlc_media_player_is_playing(player) != 0,
                    libvlc_audio_get_volume(player),
                    libvlc_media_player_get_rate(player),
                    libvlc_video_get_spu_count(player) > 0,
                    libvlc_audio_get_mute(player)};
    });
    if (!info)
        return false;
    std::tie(time, playing, volume, rate, has_subtitles, mute) =
        std::tie(info->time, info->playing, info->volume, info->rate, info->has_subtitles, info->mute);
    return true;
}

// ---- The play's name

void VLCPlayer::SetUUID(const std::string& uuid)
{
    const std::lock_guard lock(mutex_);
    uuid_ = uuid;
}

std::string VLCPlayer::GetUUID() const
{
    const std::lock_guard lock(mutex_);
    return uuid_;
}

} // namespace player
