#include "ZQClient/frame/player/PlayerWndPlayEnd.h"

void CPlayerWndPlayEnd::OnEpisodeEnded()
{
    SaveHistory(true, false, 0, front_.record.durationMs);
    SetPlayState(PLAY_STATE_ENDED);
    SendVideoPlay(true);
    if (!PlayNextEpisode(true))
        SetPlayState(PLAY_STATE_NO_NEXT_EPISODE);
}

void CPlayerWndPlayEnd::PlayNext()
{
    PlayNextEpisode(false);
}

bool CPlayerWndPlayEnd::PlayNextEpisode(bool is_continuous)
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || episode == &drama_detail_.episodeVo.back())
        return false;
    PlayWish({.drama_id = front_.record.dramaId,
              .category = front_.record.category,
              .episode_id = episode[1].id,
              .source = front_.record.source,
              .start_ms = 0,
              .rate = front_.record.rate,
              .definition = front_.record.definition,
              .is_continuous = is_continuous});
    return true;
}

bool CPlayerWndPlayEnd::RePlay()
{
    if (front_.record.url.empty())
        return false;
    SendVideoPlay(false);
    HideTryWatchEndWindows();
    SetPosition(0);
    PlayAgainAt(0, PLAY_STATE_REQUESTING);
    return true;
}

bool CPlayerWndPlayEnd::RestartEpisode()
{
    tries_ = 0;
    ShowInvalidPanel(false);
    HideTryWatchEndWindows();
    SetPlayState(PLAY_STATE_REQUESTING);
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
