#pragma once

#include "ZQClient/frame/player/PlayerWndPlaying.h"

// The end of an episode, and what plays after it.
class CPlayerWndPlayEnd : public CPlayerWndPlaying {
public:
    bool RePlay() override;
    bool RestartEpisode() override;
    void PlayNext() override;
    void EpisodeListAction(int kind, int value) override;

protected:
    void OnEpisodeEnded() override;

private:
    bool PlayNextEpisode(bool is_continuous); // false when there is none
    void LookForNewEpisode();
};
