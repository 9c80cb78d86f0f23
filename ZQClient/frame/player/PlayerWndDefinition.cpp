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
    InternalStopBack();
    if (IsLoading(play_state_))
        return PlayAgain(PLAY_STATE_REQUESTING);
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    const std::string definition = episode ? ChooseDefinition(*episode) : front_.record.definition;
    if (definition == front_.record.definition)
        return;
    back_.record.definition = definition;
    AskForAddress(definition, back_work_.ToWeakCallback([this](const std::string& answer) { OnBackAddress(answer); }));
    RunLater(
        kPatience, [this] { ChangeDefinitionWithGap(); }, &back_work_);
}

void CPlayerWndPlaying::ChangeDefinitionWithGap()
{
    InternalStopBack();
    PausePlayerKernel(0);
    PlayAgain(PLAY_STATE_PAUSED_FOR_DEFINITION);
}

void CPlayerWndPlaying::OnBackAddress(const std::string& answer)
{
    const channel::PlayInfoStruct info = channel::drama_parser::ParsePlay(answer);
    const int lead = wish_.pause == 0 ? static_cast<int>(kLeadMs * wish_.speed) : 0;
    const int start = PositionNow() + lead;
    if (info.mediaUrl.empty() || start > front_.record.durationMs - kNearEndMs)
        return ChangeDefinitionWithGap();
    const std::string definition = info.currentDefinition.empty() ? back_.record.definition : info.currentDefinition;
    DoInternalBackPlay({.url = info.mediaUrl, .start_ms = start, .rate = wish_.speed});
    back_.record.url = info.mediaUrl;
    back_.record.definition = definition;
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
    const int wait = static_cast<int>(static_cast<float>(position_ms - PositionNow()) / wish_.speed);
    RunLater(
        std::chrono::milliseconds(wish_.pause == 0 && wait > 0 && wait < 2 * kLeadMs ? wait : 0),
        [this] { ShowBackStream(); }, &back_work_);
}

void CPlayerWndPlaying::ShowBackStream()
{
    if (!IsStreaming(play_state_))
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
    back_.definition = wish_.definition;
    back_.position_ms = wish_.position_ms = now;
    back_.speed = wish_.speed;
    back_.pause = wish_.pause;
    SwapEngines({.start_ms = fits ? -1 : now, .rate = wish_.speed, .volume = preferred_volume_}, wish_.pause == 0);
    AskVideoSize();
    LoadSubtitles();
    SetPlayState(play_state_, play_sub_state_); // those who show the quality look again
}

int CPlayerWndPlaying::PositionNow() const
{
    if (play_state_ != PLAY_STATE_PLAYING)
        return wish_.position_ms;
    const auto since = static_cast<float>(utility::time::GetTickCountInMS() - last_time_ms_);
    return wish_.position_ms + static_cast<int>(since * wish_.speed);
}
