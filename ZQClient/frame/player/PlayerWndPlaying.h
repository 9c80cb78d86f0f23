#pragma once

#include "ZQClient/frame/player/PlayerWndPlayStart.h"

// What happens while an episode plays. A stream that stands still, breaks off or whose address has expired gets a new
// address and goes on at the same place; after some tries in vain a panel offers another one.
class CPlayerWndPlaying : public CPlayerWndPlayStart {
public:
    void TryPlayAfterFault(int flag) override;

protected:
    bool InitWnd_InitListener() override;
    void DoClosePlayer(bool by_viewer) override;
    void OnPlayerStateChanged(int state, const std::string& error) override;
    void OnPlayFault(Fault fault, const std::string& errors) override;
    void OnStreamStarting() override;
    void OnLoginStateChanged(bool signed_in) override;
    virtual void OnEpisodeEnded() = 0;

    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void OnTimeChanged(int position_ms, int duration_ms);
    void OnBuffering(int hundredths);
    void OnFirstFrame();
    void CheckProgress(); // once a second
    void OnTrialEnded();
    void GiveUp(Fault fault, const std::string& errors);

    int tries_ = 0; // since the last picture
    std::int64_t last_progress_ms_ = 0;
    std::int64_t last_save_ms_ = 0;
    std::int64_t stall_start_ms_ = 0;
    nbase::WeakCallbackFlag retry_flag_;
};
