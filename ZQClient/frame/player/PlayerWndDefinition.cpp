// Another quality of what plays, without a gap.

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "ZQClient/frame/player/PlayerWndPlaying.h"
#include "utility/Time.h"

using namespace std::chrono_literals;

namespace {

constexpr int kLeadMs = 1500;   // how long the second engine needs until it shows something
constexpr auto kPatience = 15s; // what plays goes on meanwhile
constexpr int kUnseenMs = 400;  // a jump that nobody minds
constexpr int kNearEndMs = 5000;

} // namespace

void CPlayerWndPlaying::ChangeDefinition()
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || play_state_ != PLAY_STATE_PLAYING)
        return ChangeDefinitionWithGap();
    AskForAddress(ChooseDefinition(*episode),
                  back_work_.ToWeakCallback([this](const std::string& answer) { OnBackAddress(answer); }));
    RunLater(
        kPatience, [this] { ChangeDefinitionWithGap(); }, &back_work_);
}

void CPlayerWndPlaying::ChangeDefinitionWithGap()
{
    InternalStopBack();
    PausePlayerKernel(PLAY_STATE_PAUSED_FOR_DEFINITION);
    PlayAgainAt(front_.position_ms, PLAY_STATE_PAUSED_FOR_DEFINITION);
}

void CPlayerWndPlaying::OnBackAddress(const std::string& answer)
{
    const channel::PlayInfoStruct info = channel::drama_parser::ParsePlay(answer);
    const float rate = front_.record.rate;
    const int start = PositionNow() + static_cast<int>(kLeadMs * rate);
    if (info.mediaUrl.empty() || start > front_.record.durationMs - kNearEndMs)
        return ChangeDefinitionWithGap();
    DoInternalBackPlay({.url = info.mediaUrl, .start_ms = start, .rate = rate});
    back_.record.url = info.mediaUrl;
    back_.record.definition =
        info.currentDefinition.empty() ? front_.record.requestedDefinition : info.currentDefinition;
    RunLater(
        kPatience, [this] { ChangeDefinitionWithGap(); }, &back_work_);
}

void CPlayerWndPlaying::OnBackReady(int position_ms)
{
    if (!HasBackStream() || back_.position_ms > 0)
        return;
    back_.position_ms = std::max(position_ms, 1);
    PauseBackPlayerKernel();
    // Anything else than a short wait means that the viewer has gone elsewhere in the film.
    const int wait = static_cast<int>(static_cast<float>(position_ms - PositionNow()) / front_.record.rate);
    RunLater(
        std::chrono::milliseconds(wait > 0 && wait < 2 * kLeadMs ? wait : 0), [this] { ShowBackStream(); },
        &back_work_);
}

void CPlayerWndPlaying::ShowBackStream()
{
    if (play_state_ != PLAY_STATE_PLAYING && !IsPaused())
        return; // whatever happens there ends the second stream too
    const int now = PositionNow();
    const bool fits = std::abs(now - back_.position_ms) < kUnseenMs;

    PlayRecord record = front_.record;
    record.url = back_.record.url;
    record.definition = back_.record.definition;
    record.hasAddedSubtitle = false;
    record.addedSubtitleUrls.clear();
    back_.record = std::move(record);
    back_.definitions = front_.definitions;
    back_.position_ms = now;
    SwapEngines({.start_ms = fits ? -1 : now, .rate = front_.record.rate, .volume = preferred_volume_},
                play_state_ == PLAY_STATE_PLAYING);
    AskVideoSize();
    LoadSubtitles();
    SetPlayState(play_state_, play_sub_state_); // those who show the quality look again
}

int CPlayerWndPlaying::PositionNow() const
{
    if (play_state_ != PLAY_STATE_PLAYING)
        return front_.position_ms;
    const auto since = static_cast<float>(utility::time::GetTickCountInMS() - last_time_ms_);
    return front_.position_ms + static_cast<int>(since * front_.record.rate);
}
