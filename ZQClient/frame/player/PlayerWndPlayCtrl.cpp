/*
 * Turns what the viewer does into a wish and leads the engine to it. Place, speed, pause and
 * quality are written to wish_ first, and FollowWish compares them with front_, which holds what
 * the engine was last told, and sends the differences. Volume and mute go to the engine directly
 * and are remembered beside it. Starting and seeking also look at the trial, which may end the
 * film early or call for its address again. Subtitles are fetched one by one for the episode that
 * plays, with the viewer's choice first.
 */
#include "ZQClient/frame/player/PlayerWndPlayCtrl.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "utility/Time.h"

namespace {

// Counted from the last change, since each new one cancels the wait before it.
constexpr std::chrono::milliseconds kUntilVolumeKept{1000};

} // namespace

// Each exchange stores the wish in front_ and compares it with the old value, so a second call
// without a new wish sends nothing. With front_.speed at 1 and a wish of 2, the first call gets 1
// back and sets the rate; the next gets 2 back and does not.
void CPlayerWndPlayCtrl::FollowWish()
{
    if (!IsUnderway(play_state_))
        return;
    // Stands before the check of the stream, because a quality may be asked for in states where
    // the engine can't be led yet.
    if (std::exchange(asked_definition_, wish_.definition) != wish_.definition)
        ChangeDefinition();
    if (play_state_ != PLAY_STATE_STARTING && !IsStreaming(play_state_))
        return; // the next stream begins like that
    if (std::exchange(front_.speed, wish_.speed) != wish_.speed)
        SetPlayerKernelRate(wish_.speed);
    if (std::exchange(front_.position_ms, wish_.position_ms) != wish_.position_ms) {
        // A stream with cuts is begun anew at the place instead of being sought in. Paused by the
        // trial, it takes the normal seek.
        if (front_.has_cuts && !IsPausedByTrial())
            return BeginThere();
        sought_at_ms_ = utility::time::GetAwakeTimeInMS();
        SetPlayerKernelTime(wish_.position_ms);
    }
    if (front_.is_silent != IsSilent())
        SetPlayerKernelMute(is_muted_);
    // An engine that has shown nothing yet does not pause.
    if (!IsStreaming(play_state_) || std::exchange(front_.pause, wish_.pause) == wish_.pause)
        return;
    // 0 means that it shall play; another value is the reason for the pause, and goes along to the
    // engine.
    if (wish_.pause == 0)
        return StartPlayerKernel();
    PausePlayerKernel(wish_.pause);
    if (sought_at_ms_ > 0) // paused on the way there it would keep the old picture
        SetPlayerKernelTime(wish_.position_ms);
}

// ---- Start, pause, stop

bool CPlayerWndPlayCtrl::Start()
{
    if (HasEnded(play_state_))
        return RePlay();
    // False tells that nothing was paused, or that there is no film to go on with.
    if (wish_.pause == 0 || !IsUnderway(play_state_))
        return false;
    // Read before wish_.pause is overwritten, because it is needed again below.
    const bool has_said_so = IsPausedByTrial();
    // The place is still beyond what is free, so the film stays paused. The window for it comes up
    // unless the trial was already the reason of the pause.
    if (IsStreaming(play_state_) && IsTrialOver()) {
        if (!has_said_so)
            EndTrial();
        return false;
    }
    HideTryWatchEndWindows();
    // While something above still holds the film, the reason changes to that one instead of
    // letting it play.
    wish_.pause = IsHeldFromAbove() ? PLAY_STATE_PAUSED_FOR_POPUP : 0;
    // The stream may hold only the part that was free.
    if (has_said_so && IsStreaming(play_state_))
        PlayAgain(PLAY_STATE_REQUESTING);
    else
        FollowWish();
    if (IsLoading(play_state_))
        SetPlayState(play_state_); // those who show whether it pauses look again
    return true;
}

// The first reason stays: a film already paused returns false and keeps what wish_.pause says, so
// a popup does not turn the viewer's own pause into its own.
bool CPlayerWndPlayCtrl::Pause(int reason)
{
    if (wish_.pause != 0 || !IsUnderway(play_state_))
        return false;
    wish_.pause = reason;
    FollowWish();
    // While it loads there is no new place to save, but those who show the state must hear of the
    // pause.
    if (IsLoading(play_state_)) {
        SetPlayState(play_state_);
        return true;
    }
    SaveHistory(true);
    SendVideoPlayProcess(STAGE_PAUSED);
    return true;
}

// History and report come before InternalStop and the change of state, as they tell of the film
// that still plays. A second call returns false and reports nothing twice.
bool CPlayerWndPlayCtrl::Stop(int flag)
{
    if (play_state_ == PLAY_STATE_STOPPED || play_state_ == PLAY_STATE_CLOSED)
        return false;
    if (IsUnderway(play_state_)) // else it was not watched, or all is noted
        SaveHistory(true);
    if (flag == 1)
        CLocalData::GetInstance().GetWatchHistory().Write(); // the client ends
    SendVideoPlay(false);
    InternalStop();
    SetPlayState(PLAY_STATE_STOPPED);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_STOPPED, 0);
    return true;
}

// ---- Position

void CPlayerWndPlayCtrl::ShowPosition()
{
    if (cover_)
        cover_->SetPosition(GetTime(), front_.LengthMs());
}

// Half of a film of 3600000 ms gives 1800000. A ratio of 1 gives the full length, which Seek then
// brings back below the end. With no known length nothing happens.
void CPlayerWndPlayCtrl::SeekToRatio(float ratio)
{
    if (const int length = front_.LengthMs(); length > 0)
        SeekTo(static_cast<int>(std::clamp(ratio, 0.0f, 1.0f) * static_cast<float>(length)));
}

// Counts from the wished place, not from where the engine has got to, so quick presses add up:
// from 60000 two steps of 10 s lead to 70000 and then 80000.
void CPlayerWndPlayCtrl::SeekBy(int seconds)
{
    Seek(wish_.position_ms + seconds * 1000, true);
}

void CPlayerWndPlayCtrl::SeekTo(int ms)
{
    Seek(ms, false);
}

void CPlayerWndPlayCtrl::Seek(int ms, bool is_step)
{
    // Below 0 the place is not known yet, and a step from there would mean nothing.
    if (wish_.position_ms < 0 || (!IsUnderway(play_state_) && !HasEnded(play_state_)))
        return;
    if (HasEnded(play_state_) && ms >= wish_.position_ms)
        return ShowPosition(); // there is no more of it
    const int limit = GetTryWatchLimit();
    const int length = front_.LengthMs();
    // A former member keeps a place beyond what is free. The engine begins no film at its very end.
    const int last = limit > 0 ? std::max(limit, wish_.position_ms) : length > 0 ? length - 1 : std::max(ms, 0);
    // With 300000 ms free and the film at 120000, a seek to 400000 stops at 300000, where
    // IsTrialOver holds. Without a limit a film of 3600000 ms ends at 3599999. Without a length
    // either, the target itself is the bound, if it is not below 0.
    wish_.position_ms = std::clamp(ms, 0, last);
    wish_.goes_on = false; // the viewer has chosen
    if (IsBeingWatched())
        is_step ? place_.Stepped() : place_.Moved();
    ShowPosition();
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_SEEKED, wish_.position_ms / 1000);
    // The ended stream can't be sought in, so the address is asked for again and the new stream
    // begins at the wished place.
    if (HasEnded(play_state_))
        return PlayAgain(PLAY_STATE_REQUESTING);
    if (play_state_ == PLAY_STATE_PLAYING && IsTrialOver())
        return EndTrial();
    FollowWish();
}

bool CPlayerWndPlayCtrl::IsTrialOver()
{
    const int limit = GetTryWatchLimit();
    return limit > 0 && wish_.position_ms >= limit;
}

// 0 means no limit. Membership is asked at each call, so a viewer who becomes a member is free of
// the limit at once, although the record still holds the old one.
int CPlayerWndPlayCtrl::GetTryWatchLimit()
{
    return IsViewerVip() ? 0 : static_cast<int>(front_.record.trialPosition);
}

// ---- Sound and speed

void CPlayerWndPlayCtrl::SetMute(bool mute)
{
    // Without this, taking the mute away at volume 0 would leave the film just as silent.
    if (!mute && preferred_volume_ == 0)
        return SetVolume(kDefaultVolume);
    SetPlayerKernelMute(mute);
    ShowVolume();
}

bool CPlayerWndPlayCtrl::ChangeVolumeBy(int delta)
{
    if (is_muted_ && delta < 0)
        return true; // it can't be quieter
    SetVolume(std::clamp(GetVolume() + delta, 0, 100));
    return true;
}

// A volume above 0 ends the mute, and 0 leaves it as it is. The engine gets preferred_volume_,
// which TakeVolume has brought between 0 and 100.
void CPlayerWndPlayCtrl::SetVolume(int volume)
{
    if (is_muted_ && volume > 0)
        SetPlayerKernelMute(false);
    TakeVolume(volume);
    SetPlayerKernelVolume(preferred_volume_);
}

// Sends nothing to the engine, as the change may have come from there. SetVolume does that
// afterwards.
void CPlayerWndPlayCtrl::TakeVolume(int volume)
{
    preferred_volume_ = std::clamp(volume, 0, 100);
    ShowVolume();
    // Not only when the window closes: the computer may lose its power before. A slider sends many.
    volume_to_keep_.Cancel();
    RunLater(
        kUntilVolumeKept, [this] { KeepVolume(); }, &volume_to_keep_);
}

void CPlayerWndPlayCtrl::TakeMute(bool mute)
{
    // The engine is in this state already. With front_.is_silent left behind, FollowWish could
    // take it for a difference and send it again.
    is_muted_ = front_.is_silent = mute;
    ShowVolume();
}

void CPlayerWndPlayCtrl::ShowVolume()
{
    if (cover_)
        cover_->SetVolume(is_muted_ ? 0 : preferred_volume_);
}

void CPlayerWndPlayCtrl::SetSpeed(float speed, int flag)
{
    // Only flag 0 makes the speed the one for other films too.
    if (flag == 0)
        KeepForOtherFilms(&env::PlayerSettings::play_speed, speed);
    wish_.speed = speed;
    FollowWish();
    // One number carries both: the flag above the lower 16 bits, the speed in hundredths within
    // them. Flag 1 at speed 1.5 gives 65536 + 150 = 65686.
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAY_SPEED_CHANGED, flag << 16 | std::lround(speed * 100));
}

// ---- Quality

bool CPlayerWndPlayCtrl::ChangeResolution(const std::string& definition, int, int)
{
    if (std::ranges::find(front_.definitions, definition, &channel::DefinitionStruct::code) == front_.definitions.end())
        return false;
    const std::string coming = back_.record.definition.empty() ? front_.record.definition : back_.record.definition;
    // Noted only while no other change is under way, and before the new setting is written. Of two
    // quick choices the second would otherwise note the first, which has not shown yet, as the one
    // to come back to.
    if (wish_.definition == front_.definition)
        former_quality_ = CZQClientEnvManager::GetInstance().GetSettings().player.quality;
    KeepForOtherFilms(&env::PlayerSettings::quality, definition);
    wish_.definition = definition;
    // FollowWish thus compares the choice with what plays or is nearly there. Choosing that very
    // quality asks for no stream, and the method returns false.
    asked_definition_ = coming; // whatever was wished before
    FollowWish();
    return definition != coming;
}

// ---- Subtitles

void CPlayerWndPlayCtrl::LoadSubtitles()
{
    is_subtitle_on_ = GetSubtitleMode() != SUBTITLE_OFF;
    if (!is_subtitle_on_)
        SetPlayerKernelSubtitle(-1); // the film may show one of its own
    std::vector<channel::SubTitleStruct> subtitles = front_.record.subtitles;
    // The exact file the viewer picked comes before the language, and both may be missing in this
    // episode.
    auto chosen = std::ranges::find(subtitles, chosen_subtitle_, &channel::SubTitleStruct::subtitlingUrl);
    if (chosen == subtitles.end())
        chosen = std::ranges::find(subtitles, GetSubtitleLanguage(), &channel::SubTitleStruct::language);
    // Brings the chosen one to the front and keeps the others in order: of A, B, C with C chosen
    // it makes C, A, B.
    if (chosen != subtitles.end())
        std::rotate(subtitles.begin(), chosen, chosen + 1);

    LoadNextSubtitle(std::move(subtitles), is_subtitle_on_);
}

// One after another, so that the first that can be had shows.
void CPlayerWndPlayCtrl::LoadNextSubtitle(std::vector<channel::SubTitleStruct> left, bool select)
{
    if (left.empty())
        return;
    const channel::SubTitleStruct subtitle = left.front();
    left.erase(left.begin());
    const auto loaded = [this, subtitle, left = std::move(left), select, uuid = front_.record.uuid](bool ok) {
        // Another play has its own uuid. An answer that comes after the change ends the chain, so
        // no subtitle of the old episode is added to the new one.
        if (front_.record.uuid != uuid)
            return;
        if (ok)
            AddSubtitleOnPLAYER(subtitle, select && is_subtitle_on_);
        else
            SendPlayErrors("字幕下载失败", "no subtitles in " + subtitle.languageAbbr);
        // The right to be selected passes on until one has loaded: if the first fails, the second
        // may show; if it succeeds, the rest are added unselected.
        LoadNextSubtitle(left, select && !ok);
    };
    CDataCenter::GetInstance().DownloadSubtitle(
        subtitle.subtitlingUrl, subtitle.languageAbbr, SubtitleFile(subtitle),
        ToWeakCallback([loaded](bool ok, std::int64_t, const std::string&, const std::wstring&) { loaded(ok); }));
}

void CPlayerWndPlayCtrl::SelectSubtitle(const channel::SubTitleStruct& subtitle)
{
    // The address finds the same file again when this episode reloads, while the language stored
    // next serves where that address does not occur.
    chosen_subtitle_ = subtitle.subtitlingUrl;
    SetSubtitleLanguage(subtitle.language, SUBTITLE_SHOWN);
    SetSubtitle(subtitle.trackId);
}

void CPlayerWndPlayCtrl::SetSubtitleLanguage(const std::string& language, int mode)
{
    CZQClientEnvManager::GetInstance().ChangeSettings([&](auto& settings) {
        settings.subtitle.mode = mode;
        // An empty language changes the mode alone and keeps the stored name.
        if (!language.empty())
            settings.subtitle.name = language;
    });
}

// The interface's until the viewer has chosen any.
std::string CPlayerWndPlayCtrl::GetSubtitleLanguage()
{
    const std::string chosen = CZQClientEnvManager::GetInstance().GetSettings().subtitle.name;
    const std::vector<channel::SubTitleStruct>& all = front_.record.subtitles;
    const auto own = std::ranges::find(all, CZQClientEnvManager::GetInstance().GetLanguageCode(),
                                       &channel::SubTitleStruct::languageAbbr);
    return chosen.empty() && own != all.end() ? own->language : chosen;
}

int CPlayerWndPlayCtrl::GetSubtitleMode()
{
    return CZQClientEnvManager::GetInstance().GetSettings().subtitle.mode;
}

void CPlayerWndPlayCtrl::SetSubtitle(int track)
{
    SetPlayerKernelSubtitle(track);
    // The engine shows only lines that begin after the choice. Who pauses to read this one gets it by a seek to here.
    if (wish_.pause == 0 || !IsStreaming(play_state_) || front_.has_cuts)
        return;
    // A value the wish does not have makes FollowWish see a difference: with the film paused at
    // 90000 it gets -1 back and seeks to 90000. Streams with cuts were left out above, as they
    // would begin anew for it.
    front_.position_ms = -1;
    FollowWish();
}
