#include "ZQClient/frame/player/PlayerWndPlayEnd.h"

#include "ZQClient/ui/windows/Uninvited.h"

void CPlayerWndPlayEnd::OnEpisodeEnded()
{
    InternalStopBack(); // another quality would begin it again
    SaveHistory(true, false, 0, front_.record.durationMs);
    SetPlayState(PLAY_STATE_ENDED);
    SendVideoPlay(true);
    ShowByItself([this] {
        if (!PlayNextEpisode(true))
            SetPlayState(PLAY_STATE_NO_NEXT_EPISODE);
    });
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
    if (front_.record.url.empty())
        return false;
    places_.Cancel();
    SendVideoPlay(false);
    HideTryWatchEndWindows();
    wish_.position_ms = wish_.pause = 0;
    ShowPosition();
    PlayAgain(PLAY_STATE_REQUESTING);
    return true;
}

bool CPlayerWndPlayEnd::RestartEpisode()
{
    tries_ = wish_.pause = 0;
    ShowInvalidPanel(false);
    HideTryWatchEndWindows();
    SetPlayState(PLAY_STATE_REQUESTING);
    request_.Cancel();
    if (IsBeingWatched())
        GoOn([this] { RetryStart(); });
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
