/*
 * Decides what follows when an episode has run out, or when the viewer asks for the next one or
 * for the same again. The end is saved and reported first, then the next episode is wished for
 * through PlayWish. At the last one of an online album the details are fetched once more, in case
 * the list has grown. Replaying and restarting keep the episode and ask for its address anew.
 */
#include "ZQClient/frame/player/PlayerWndPlayEnd.h"

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/windows/Uninvited.h"

void CPlayerWndPlayEnd::OnEpisodeEnded()
{
    InternalStopBack(); // a stream of another quality that still came would begin the episode again
    place_.Moved();
    SetPlayState(PLAY_STATE_ENDED);
    SaveHistory(true);
    SendVideoPlay(true);
    const auto go_on = [this] {
        if (PlayNextEpisode(true))
            return;
        SetPlayState(PLAY_STATE_NO_NEXT_EPISODE);
        if (wish_.is_online)
            LookForNewEpisode();
    };
    ShowOnceLetGo(GetHWND(), going_on_.ToWeakCallback(go_on)); // not when the seek bar takes the viewer back
}

// One may have come out while this one played.
void CPlayerWndPlayEnd::LookForNewEpisode()
{
    const auto on_detail = [this](const std::string& answer) {
        channel::DramaDetailStruct detail = channel::drama_parser::ParseDetail(answer);
        // Only a longer list counts. 12 episodes after 12, or an answer with none, leave the album
        // and the ended state alone; with 13 the next one can be found.
        if (detail.episodeVo.size() <= drama_detail_.episodeVo.size())
            return;
        drama_detail_ = std::move(detail);
        LoadSidebar(drama_detail_, wish_.episode_id);
        ShowOnceLetGo(GetHWND(), going_on_.ToWeakCallback([this] { PlayNextEpisode(true); }));
    };
    CDataCenter::GetInstance().RequestDramaDetail(GetViewerToken(), wish_.category, wish_.drama_id,
                                                  request_.ToWeakCallback(on_detail));
}

void CPlayerWndPlayEnd::PlayNext()
{
    PlayNextEpisode(false);
}

bool CPlayerWndPlayEnd::PlayNextEpisode(bool is_continuous)
{
    const channel::EpisodeStruct* episode = FindEpisode(wish_.episode_id); // which may be yet to begin
    // The last episode is ruled out here, which is what makes episode[1] below valid.
    if (!episode || episode == &drama_detail_.episodeVo.back())
        return false;
    // Going on by itself begins at 0. A viewer who asks for the next one gets -1, the unknown
    // place, so PlayWish looks for where they stopped.
    PlayWish({.drama_id = wish_.drama_id,
              .category = wish_.category,
              .episode_id = episode[1].id,
              .position_ms = is_continuous ? 0 : -1,
              .source = wish_.source,
              .is_continuous = is_continuous});
    return true;
}

bool CPlayerWndPlayEnd::RePlay()
{
    // Without an address this film has not got as far as the engine, so there is nothing to
    // repeat.
    if (front_.record.url.empty())
        return false;
    question_.Cancel();
    SendVideoPlay(false);
    HideTryWatchEndWindows();
    wish_.position_ms = wish_.pause = 0;
    ShowPosition();
    PlayAgain(PLAY_STATE_REQUESTING);
    return true;
}

bool CPlayerWndPlayEnd::RestartEpisode()
{
    // Read before SetPlayState overwrites the state. Such an episode is checked for a newer place
    // even when nobody is watching just now.
    const bool was_held_back = play_state_ == PLAY_STATE_NEXT_NEEDS_LOGIN || play_state_ == PLAY_STATE_NEXT_NEEDS_VIP;
    tries_ = wish_.pause = 0;
    ShowInvalidPanel(false);
    HideTryWatchEndWindows();
    SetPlayState(PLAY_STATE_REQUESTING);
    request_.Cancel();
    if (IsBeingWatched() || was_held_back)
        GoOn([this] { RetryStart(); }, was_held_back);
    else
        RetryStart();
    return true;
}

void CPlayerWndPlayEnd::EpisodeListAction(int kind, int)
{
    if (kind == 0)
        SeekTo(GetSkipMarks().intro_end_ms);
    else if (kind == 1)
        PlayNext();
}
