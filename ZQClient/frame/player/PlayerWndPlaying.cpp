#include "ZQClient/frame/player/PlayerWndPlaying.h"

#include <algorithm>
#include <array>
#include <glog/logging.h>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "platform/window/Window.h"
#include "utility/Time.h"

namespace {

constexpr std::uintptr_t kWatchTimer = 1101;
constexpr int kWatchEveryMs = 1000;
constexpr int kSaveEveryMs = 5000;
constexpr int kEndToleranceMs = 5000;   // an end that comes earlier is a stream that broke off
constexpr int kLongestBreakMs = 5000;   // or that has no more
constexpr int kRecoveredAfterMs = 3000; // of playing
constexpr int kDryAfterMs = 700;        // positions come some times a second
constexpr int kOldPositionMs = 100;     // further on: a film in pieces tells a new one only once a second
constexpr int kSeekTakesMs = 2000;
constexpr int kSeekToleranceMs = 1500;
constexpr int kAllBuffered = 10000;
constexpr int kNoticedStallMs = 2000;
constexpr int kPictureWithinMs = 6000; // of playing
constexpr int kNapMs = 60'000;         // in which nobody watches on elsewhere
constexpr std::array kRetryAfterMs{200, 1000, 3000};

// In looks
constexpr std::array kStalledAfter{8, 12, 16, 20}; // a service that is slow gets longer at each try
constexpr int kLongestStart = 120;                 // on a slow line
constexpr int kPatience = 45;                      // of a viewer who is in the middle of watching
constexpr int kLongestOutage = 120;                // likewise, while the service is away: a router starts anew
constexpr int kBackPatience = 15;                  // what plays goes on meanwhile

// Since the machine was started.
std::int64_t TimeAsleep()
{
    return static_cast<std::int64_t>(utility::time::GetTickCountInMS() - utility::time::GetAwakeTimeInMS());
}

// The last one holds for all further tries.
auto AtTry(const auto& times, int number)
{
    return times[std::min(static_cast<std::size_t>(number), times.size() - 1)];
}

} // namespace

LRESULT CPlayerWndPlaying::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case UWM_PLAYER_TIME_CHANGED:
        OnTimeChanged(static_cast<int>(wParam), static_cast<int>(lParam));
        return 0;
    case UWM_PLAYER_BUFFERING:
        OnBuffering(static_cast<int>(wParam));
        return 0;
    case UWM_PLAYER_VOLUME_CHANGED:
        TakeVolume(static_cast<int>(wParam));
        return 0;
    case UWM_PLAYER_MUTE_CHANGED:
        TakeMute(wParam != 0);
        return 0;
    case UWM_BACK_PLAYER_TIME_CHANGED:
        OnBackPosition(static_cast<int>(wParam));
        return 0;
    case UWM_BACK_PLAYER_STATE_CHANGED:
        if (lParam == player::HasCuts && HasBackStream())
            OnBackHasCuts();
        if (lParam != player::Failed && lParam != player::Ended)
            return 0;
        delete[] reinterpret_cast<char*>(wParam);
        if (HasBackStream())
            KeepDefinition();
        return 0;
    case UWM_BACK_PLAYER_BUFFERING:
        back_watch_.ExpectNothing();
        return 0;
    case WM_TIMER:
        if (wParam == kWatchTimer) {
            CheckProgress();
            return 0;
        }
        break;
    default:
        break;
    }
    return CPlayerWndPlayStart::HandleMessage(message, wParam, lParam);
}

// ---- Progress

void CPlayerWndPlaying::ResetPlayRecord()
{
    CPlayerWndPlayStart::ResetPlayRecord();
    tries_ = 0;
    early_end_ms_ = -1;
}

void CPlayerWndPlaying::SetPlayState(int state, int sub_state)
{
    if (state != play_state_)
        going_on_.Cancel();
    if (!IsUnderway(state))
        platform::KillTimer(GetHWND(), kWatchTimer);
    else if (!IsUnderway(play_state_)) {
        platform::SetTimer(GetHWND(), kWatchTimer, kWatchEveryMs);
        asleep_ms_ = TimeAsleep();
    }
    if (state == PLAY_STATE_PLAYING && play_state_ != PLAY_STATE_PLAYING)
        last_time_ms_ = moved_at_ms_ = utility::time::GetAwakeTimeInMS(); // a pause is neither watched nor a stall
    CPlayerWndPlayStart::SetPlayState(state, sub_state);
}

void CPlayerWndPlaying::OnStreamStarting()
{
    watch_.Begin(front_.position_ms, kLongestStart);
}

void CPlayerWndPlaying::OnTimeChanged(int position_ms, int duration_ms)
{
    if (!has_stream_ || !IsUnderway(play_state_))
        return;
    PauseAfterSleep();
    const bool is_first = IsLoading(play_state_);
    const std::uint64_t now = utility::time::GetAwakeTimeInMS();
    if (now - sought_at_ms_ < kSeekTakesMs && std::abs(position_ms - wish_.position_ms) > kSeekToleranceMs)
        return; // said before the engine heard of the seek
    if ((position_ms > 0 || sought_at_ms_ > 0) && position_ms == front_.position_ms)
        return; // the engine repeats what it was told, and has nothing to show yet
    PlayRecord& record = front_.record;
    if (duration_ms > 0)
        front_.length_ms = duration_ms;
    if (record.durationMs < 1)
        record.durationMs = front_.length_ms;
    if (is_first ? tries_ > 0 : play_state_ == PLAY_STATE_PLAYING)
        ReportStall();
    if (cover_ && now - last_time_ms_ > kDryAfterMs)
        cover_->ShowLoading(false);
    if (play_state_ == PLAY_STATE_PLAYING && now - last_time_ms_ < kNoticedStallMs) {
        const std::uint64_t played = now - last_time_ms_;
        record.playedMs += played;
        if (played_ms_ < kPictureWithinMs && played_ms_ + played >= kPictureWithinMs)
            CheckPicture();
        played_ms_ += played;
    }
    last_time_ms_ = now;
    if (std::abs(position_ms - moved_to_ms_) > kOldPositionMs) {
        moved_to_ms_ = position_ms;
        moved_at_ms_ = now;
    }
    watch_.OnPicture();
    sought_at_ms_ = 0;
    if (std::exchange(front_.position_ms, position_ms) == wish_.position_ms) // else the viewer has gone elsewhere
        wish_.position_ms = position_ms;
    if (wish_.pause == 0)
        place_.Moved();
    if (position_ms > early_end_ms_ + kSeekToleranceMs)
        early_end_ms_ = -1; // it goes on there
    ShowPosition();
    if (is_first)
        OnFirstFrame();

    if (wish_.pause != 0)
        PausePlayerKernel(0); // an engine that was just about to go on does not hear it the first time
    if (played_ms_ > kRecoveredAfterMs)
        tries_ = 0;
    if (play_state_ != PLAY_STATE_PLAYING)
        return;
    if (IsTrialOver())
        return EndTrial();
    if (now - last_save_ms_ >= kSaveEveryMs) {
        last_save_ms_ = now;
        SaveHistory(false);
    }
}

// Of a new stream, or of the one before, which has come back by itself: what was asked for meanwhile is not needed.
void CPlayerWndPlaying::OnFirstFrame()
{
    request_.Cancel();
    if (play_state_ == PLAY_STATE_STARTING)
        front_.definition = asked_definition_;
    else if (front_.definition.empty()) // another one was chosen before it showed
        front_.definition = front_.record.definition;
    asked_definition_ = front_.definition;
    played_ms_ = 0;
    LOG(INFO) << "CPlayerWndPlaying::OnFirstFrame [PLAY] episode " << front_.record.episodeId;
    if (front_.record.firstFrameTime == 0 && GetTryWatchLimit() > 0)
        RequestMostFavorableVipGoods();
    if (front_.record.firstFrameTime == 0)
        front_.record.firstFrameTime = NowInMs();
    has_unreported_play_ = true;
    SetPlayState(PLAY_STATE_FIRST_POSITION);
    if (wish_.pause == 0)
        SetPlayState(PLAY_STATE_PLAYING, 0);
    SendVideoPlayProcess(STAGE_FIRST_FRAME);
    AskVideoSize();
    LoadSubtitles();
    if (cover_ && front_.record.isOnline) {
        cover_->SetSkipMarks(GetSkipMarks());
        cover_->LoadDanmu(front_.record.dramaId, front_.record.episodeId);
    }
    FollowWish();
    if (wish_.pause != 0) // by a viewer who did not wait for it; a pause saves only what shows
        SaveHistory(true);
}

void CPlayerWndPlaying::ReportStall()
{
    const std::uint64_t now = utility::time::GetAwakeTimeInMS();
    if (!has_unreported_play_ || now - last_time_ms_ < kNoticedStallMs)
        return;
    LOG(INFO) << "CPlayerWndPlaying::ReportStall [PLAY] the picture stood for " << now - last_time_ms_ << " ms";
    SendVideoPlayProcess(STAGE_STALLED, static_cast<int>(now - last_time_ms_));
}

void CPlayerWndPlaying::OnBuffering(int hundredths)
{
    watch_.OnBuffering(hundredths, front_.position_ms);
    if (cover_ && play_state_ == PLAY_STATE_PLAYING)
        cover_->ShowLoading(hundredths < kAllBuffered);
}

bool CPlayerWndPlaying::HasPicture() const
{
    return IsStreaming(play_state_) &&
           (play_state_ != PLAY_STATE_PLAYING || utility::time::GetAwakeTimeInMS() - last_time_ms_ < kNoticedStallMs);
}

int CPlayerWndPlaying::PositionNow() const
{
    const std::uint64_t since = utility::time::GetAwakeTimeInMS() - moved_at_ms_;
    if (play_state_ != PLAY_STATE_PLAYING || sought_at_ms_ > 0 || since > kNoticedStallMs)
        return wish_.position_ms;
    return moved_to_ms_ + static_cast<int>(static_cast<float>(since) * wish_.speed);
}

// Who has closed the lid over a film may have watched on elsewhere. What plays on by itself would make the place here
// the newer one.
void CPlayerWndPlaying::PauseAfterSleep()
{
    const std::int64_t asleep = TimeAsleep();
    if (asleep - std::exchange(asleep_ms_, asleep) > kNapMs)
        Pause(PLAY_STATE_PAUSED);
}

void CPlayerWndPlaying::CheckProgress()
{
    PauseAfterSleep();
    const bool is_starting = play_state_ == PLAY_STATE_STARTING;
    const bool expects_progress = is_starting || play_state_ == PLAY_STATE_PLAYING;
    watch_.Look();
    if (!expects_progress)
        watch_.ExpectNothing();
    // An engine that runs dry does not always say so.
    if (cover_ && play_state_ == PLAY_STATE_PLAYING)
        cover_->ShowLoading(utility::time::GetAwakeTimeInMS() - last_time_ms_ > kDryAfterMs);
    back_watch_.Look();
    if (HasBackStream() && back_.pause != 0) // it waits for the film
        back_watch_.ExpectNothing();
    if (!back_.record.definition.empty() && back_watch_.Silence() > kBackPatience)
        KeepDefinition();
    if ((is_starting || IsStreaming(play_state_)) && watch_.GoesAstray(wish_.position_ms))
        return PlayAgain(PLAY_STATE_REQUESTING);
    // A disk may have to wake, and for a file there is no other try that could help.
    const bool is_online = front_.record.isOnline;
    const bool is_on_its_way = is_starting || (expects_progress && sought_at_ms_ > 0);
    if (watch_.Silence() > (is_online ? AtTry(kStalledAfter, tries_) : kPatience) ||
        (is_online && is_on_its_way && watch_.TakesTooLong()))
        OnPlayFault(FAULT_STALL, "no progress");
}

// ---- Failures

void CPlayerWndPlaying::OnPlayerStateChanged(int state, const std::string& error)
{
    CPlayerWndPlayStart::OnPlayerStateChanged(state, error);
    if (state == player::Playing)
        watch_.OnOpened();
    front_.has_cuts |= state == player::HasCuts;
    const bool is_starting = play_state_ == PLAY_STATE_STARTING;
    if (!is_starting && !IsStreaming(play_state_))
        return;
    const int limit = GetTryWatchLimit();
    if (state == player::Ended && limit > 0 && wish_.position_ms >= limit - kEndToleranceMs) {
        wish_.position_ms = front_.position_ms = std::max(wish_.position_ms, limit); // a former member was further on
        return EndTrial();
    }
    // The service may think a film longer than it is. So may the header of a file that is not the service's.
    const auto [least, most] = std::minmax(front_.length_ms, front_.record.durationMs);
    const int length = least > 0 ? least : most;
    if (state == player::Failed)
        OnPlayFault(FAULT_STREAM, error);
    else if (state == player::Ended && is_starting && front_.record.firstFrameTime == 0)
        OnPlayFault(FAULT_STREAM, "the stream ended without a picture");
    else if (state == player::Ended && wish_.position_ms < length - kEndToleranceMs && !wish_.drama_id.empty() &&
             (is_starting || !EndsThereAgain()))
        OnPlayFault(FAULT_STREAM, "the stream ended too early");
    else if (state == player::Ended)
        OnEpisodeEnded();
}

// A stream that has broken off goes on soon. There is no more of one that still ends at the same place a while later.
bool CPlayerWndPlaying::EndsThereAgain()
{
    const std::uint64_t now = utility::time::GetAwakeTimeInMS();
    if (early_end_ms_ >= 0 && std::abs(wish_.position_ms - early_end_ms_) < kSeekToleranceMs)
        return now - ended_early_at_ms_ >= kLongestBreakMs;
    early_end_ms_ = wish_.position_ms;
    ended_early_at_ms_ = now;
    return false;
}

void CPlayerWndPlaying::OnPlayFault(Fault fault, const std::string& errors)
{
    LOG(ERROR) << "CPlayerWndPlaying::OnPlayFault [PLAY] fault " << fault << " try " << tries_ << ": " << errors;
    SendPlayError(fault, errors, std::to_string(fault));
    if (!front_.record.isOnline)
        return StopWithNotice(L"STRID_FILE_UNPLAYABLE");
    InternalStopBack(); // the next try is for the wished quality, too
    if (tries_ == 0) {
        first_fault_ms_ = utility::time::GetAwakeTimeInMS();
        SendPlayErrors(fault == FAULT_DETAIL    ? "详情接口错误"
                       : fault == FAULT_ADDRESS ? "播放接口错误"
                       : fault == FAULT_STALL   ? "播放卡顿"
                                                : "播放器错误",
                       errors);
    }
    if (tries_ == std::ssize(kRetryAfterMs) && !front_.definition.empty() && asked_definition_ != front_.definition)
        KeepDefinition();
    if (!MayTryAgain())
        return GiveUp();
    const int state = fault == FAULT_STALL ? PLAY_STATE_REPLAY_AFTER_LAG : PLAY_STATE_ERROR_RETRY;
    SetPlayState(state);
    request_.Cancel();
    const bool had_stream = fault == FAULT_STREAM || fault == FAULT_STALL;
    RunLater(
        std::chrono::milliseconds(AtTry(kRetryAfterMs, tries_++)),
        [this, state, had_stream] { had_stream ? PlayAgain(state) : RetryStart(); }, &request_);
}

// Who has just clicked wants to know soon that it does not work; who is watching wants the film to go on.
bool CPlayerWndPlaying::MayTryAgain() const
{
    const std::uint64_t patience = 1000 * (is_away_ ? kLongestOutage : kPatience);
    return tries_ < std::ssize(kRetryAfterMs) ||
           (IsBeingWatched() && utility::time::GetAwakeTimeInMS() - first_fault_ms_ < patience);
}

void CPlayerWndPlaying::GiveUp()
{
    ReportStall();
    last_time_ms_ = utility::time::GetAwakeTimeInMS();
    SaveHistory(true);
    StopEngine();
    SetPlayState(PLAY_STATE_STALLED_OUT);
    invalid_reason_->SetTextId(is_refused_ ? L"STRID_EPISODE_REFUSED" : L"STRID_EPISODE_NOT_LOADED");
    ShowInWholeWindow([this] { ShowInvalidPanel(true); });
}

void CPlayerWndPlaying::TryPlayAfterFault(int)
{
    tries_ = 0;
    PlayAgain(PLAY_STATE_ERROR_RETRY);
}

// ---- What the viewer may watch

void CPlayerWndPlaying::EndTrial()
{
    const TrialEnd end = NeedsOnlyLogin() ? TRIAL_END_LOGIN : TRIAL_END_VIP;
    wish_.pause = end == TRIAL_END_VIP ? PLAY_STATE_PAUSED_FOR_VIP : PLAY_STATE_PAUSED_FOR_LOGIN;
    SetPlayState(wish_.pause);
    FollowWish();
    SaveHistory(true);
    ShowTryWatchEndWindow(end);
}

void CPlayerWndPlaying::OnKeptBack()
{
    const bool needs_login = NeedsOnlyLogin();
    SetPlayState(needs_login ? PLAY_STATE_NEXT_NEEDS_LOGIN : PLAY_STATE_NEXT_NEEDS_VIP);
    ShowTryWatchEndWindow(needs_login ? TRIAL_END_LOGIN : TRIAL_END_VIP);
}

void CPlayerWndPlaying::OnLoginStateChanged(bool signed_in)
{
    CPlayerWndPlayStart::OnLoginStateChanged(signed_in);
    const bool is_vip = signed_in && IsViewerVip();
    if (sidebar_)
        sidebar_->SetVipState(is_vip);
    going_on_.Cancel();
    if (!signed_in || IsHeldFromAbove())
        return;
    // Who has signed in or paid in the main window comes back to the film later.
    const auto go_on = [this](const std::function<void()>& how) {
        ShowOnceOnTop(GetHWND(), going_on_.ToWeakCallback(how));
    };
    if (play_state_ == PLAY_STATE_NEXT_NEEDS_LOGIN || (is_vip && play_state_ == PLAY_STATE_NEXT_NEEDS_VIP)) {
        go_on([this] { RestartEpisode(); });
    } else if (is_vip && IsPausedByTrial()) { // the stream itself may be on its way anew
        go_on([this] { Start(); });
    } else if (wish_.pause == PLAY_STATE_PAUSED_FOR_LOGIN) {
        // Only the service knows how much this viewer may watch.
        go_on([this] {
            GoOn(
                [this] {
                    HideTryWatchEndWindows();
                    wish_.pause = 0;
                    PlayAgain(PLAY_STATE_REQUESTING);
                },
                true);
        });
    } else if (is_vip && front_.record.isOnline && (HasPicture() || play_state_ == PLAY_STATE_STARTING) &&
               GetWishedDefinition() != front_.record.definition) { // it may be for members only
        ChangeDefinition();
    }
}
