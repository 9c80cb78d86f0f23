// Another quality of what plays: without a gap, unless other films are cut into it.

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "ZQClient/frame/player/PlayerWndPlaying.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "utility/Time.h"

namespace {

constexpr int kLeadMs = 1500;         // how long the second engine needs at least until it shows something
constexpr int kLongestWaitMs = 12000; // for the film to get there
constexpr int kUnseenMs = 600;        // a jump that nobody minds
constexpr int kFrameMs = 40;
constexpr int kNearEndMs = 5000;
constexpr int kLongestBackStart = 45; // seconds, while it arrives
constexpr int kMostRounds = 5;        // in which the second stream comes too late: the line is not for both

} // namespace

std::string CPlayerWndPlaying::GetWishedDefinition() const
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    return episode ? ChooseDefinition(*episode) : front_.record.definition;
}

void CPlayerWndPlaying::ChangeDefinition()
{
    InternalStopBack();
    if (!HasPicture()) {
        tries_ = 0;
        return PlayAgain(PLAY_STATE_PAUSED_FOR_DEFINITION);
    }
    const std::string definition = GetWishedDefinition();
    if (definition == front_.record.definition)
        return;
    back_.record.definition = definition;
    back_watch_ = {};
    AskForAddress(definition, back_work_.ToWeakCallback([this, definition](const std::string& answer) {
        OnBackAddress(definition, answer);
    }));
}

void CPlayerWndPlaying::OnBackAddress(const std::string& definition, const std::string& answer)
{
    const channel::PlayInfoStruct info = channel::drama_parser::ParsePlay(answer);
    if (info.mediaUrl.empty())
        return KeepDefinition();
    if (!HasPicture() || front_.has_cuts) // a second stream could not be led to where this one is
        return OnAddress(definition, answer);
    back_lead_ms_ = kLeadMs;
    back_rounds_ = 0;
    const int start = FindBackStart();
    if (start < 0)
        return PostponeDefinition();
    back_watch_.Begin(start, kLongestBackStart);
    DoInternalBackPlay({.url = info.mediaUrl, .start_ms = start, .rate = wish_.speed});
    back_sought_ms_ = utility::time::GetAwakeTimeInMS();
    back_.record.url = info.mediaUrl;
    back_.record.definition = info.currentDefinition.empty() ? definition : info.currentDefinition;
}

// The list of this quality has cuts, and that of the other had none.
void CPlayerWndPlaying::OnBackHasCuts()
{
    front_.record.url = back_.record.url;
    front_.record.definition = back_.record.definition;
    front_.has_cuts = true;
    GiveToEngine();
}

// The film gets there while the other stream needs to show something. Below 0 when it is about to end.
int CPlayerWndPlaying::FindBackStart() const
{
    const float lead = wish_.pause == 0 ? static_cast<float>(back_lead_ms_) * wish_.speed : 0;
    const int start = PositionNow() + static_cast<int>(lead);
    return start > front_.LengthMs() - kNearEndMs ? -1 : start;
}

void CPlayerWndPlaying::OnBackPosition(int position_ms)
{
    // The engine repeats what it was told, and has nothing to show yet.
    if (!HasBackStream() || std::exchange(back_.position_ms, position_ms) == position_ms || back_.pause != 0)
        return;
    back_watch_.ExpectNothing(); // it may have to go elsewhere, which can take as long as its start
    back_.pause = PLAY_STATE_PAUSED_FOR_DEFINITION;
    const auto took = static_cast<int>(utility::time::GetAwakeTimeInMS() - back_sought_ms_);
    // Once it is open it goes elsewhere much sooner than it began.
    back_lead_ms_ = std::clamp(back_rounds_ == 0 ? took / 3 : took + took / 4, kLeadMs, kLongestWaitMs);
    PauseBackPlayerKernel();
    MeetBackStream();
}

// It waits until the film comes there. When that is past already, or the viewer has gone elsewhere, it goes after it.
void CPlayerWndPlaying::MeetBackStream()
{
    const int ahead = back_.position_ms - PositionNow();
    const bool runs = wish_.pause == 0;
    const bool is_there = runs ? ahead > -kUnseenMs && ahead < kFrameMs : std::abs(ahead) < kLeadMs;
    if (is_there || !HasPicture())
        return ShowBackStream();
    if (runs && ahead > 0 && ahead < kLongestWaitMs)
        return RunLater(
            std::chrono::milliseconds(static_cast<int>(static_cast<float>(ahead) / wish_.speed)),
            [this] { MeetBackStream(); }, &back_work_);
    if (++back_rounds_ > kMostRounds)
        return KeepDefinition();
    back_.position_ms = FindBackStart();
    if (back_.position_ms < 0)
        return PostponeDefinition();
    back_.pause = 0;
    SetBackPlayerKernelTime(back_.position_ms);
    back_sought_ms_ = utility::time::GetAwakeTimeInMS();
}

void CPlayerWndPlaying::ShowBackStream()
{
    const int now = PositionNow();
    const bool fits = std::abs(now - back_.position_ms) < kUnseenMs;

    PlayRecord record = front_.record;
    record.url = back_.record.url;
    record.definition = back_.record.definition;
    record.hasAddedSubtitle = false;
    record.addedSubtitleUrls.clear();
    back_.record = std::move(record);
    back_.length_ms = front_.length_ms;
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

// The film goes on as it is, and so does the choice.
void CPlayerWndPlaying::KeepDefinition()
{
    PostponeDefinition();
    wish_.definition = front_.definition;
    KeepForOtherFilms(&env::PlayerSettings::quality, former_quality_);
    if (cover_)
        cover_->ShowWord(L"STRID_QUALITY_NOT_LOADED");
}

// It is not worth the while for the film's last seconds. Who goes back in it gets it there.
void CPlayerWndPlaying::PostponeDefinition()
{
    InternalStopBack();
    asked_definition_ = front_.definition;
}
