#pragma once

#include "ZQClient/frame/player/PlayerWndPlayStart.h"
#include "ZQClient/frame/player/StreamWatch.h"

// What happens while an episode plays. A stream that stands still, breaks off or whose address has expired gets a new
// address and goes on at the same place, unless it goes on by itself before; when the tries are in vain, a panel offers
// another one.
//
// What the viewer sees is given up only for another picture that is there.
class CPlayerWndPlaying : public CPlayerWndPlayStart {
public:
    void TryPlayAfterFault(int flag) override;

protected:
    void OnPlayerStateChanged(int state, const std::string& error) override;
    void OnPlayFault(Fault fault, const std::string& errors) override;
    void OnStreamStarting() override;
    void OnKeptBack() override;
    void SetPlayState(int state, int sub_state = -1) override;
    void ResetPlayRecord() override;
    void OnLoginStateChanged(bool signed_in) override;
    void ChangeDefinition() override;
    void EndTrial() override;
    virtual void OnEpisodeEnded() = 0;

    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    int tries_ = 0;                    // since it last played on
    nbase::WeakCallbackFlag going_on_; // once the viewer is there for it; another state ends the wait

private:
    void OnTimeChanged(int position_ms, int duration_ms);
    void OnBuffering(int hundredths);
    void OnFirstFrame();
    void CheckProgress(); // once a second
    void PauseAfterSleep();
    bool HasPicture() const; // that moves, or pauses. A film that stands has nothing to lose.
    int PositionNow() const; // the engine tells it now and then
    void ReportStall();      // when the picture has stood still for a while
    bool EndsThereAgain();   // before its time
    bool MayTryAgain() const;
    void GiveUp();

    // ---- Another quality: a second engine gets as far as this one, and takes over without a gap.
    void OnBackAddress(const std::string& definition, const std::string& answer);
    void OnBackHasCuts();
    int FindBackStart() const;
    void OnBackPosition(int position_ms);
    void MeetBackStream();
    void ShowBackStream();
    std::string GetWishedDefinition() const;
    void KeepDefinition(); // which plays, for want of the wished one
    void PostponeDefinition();

    CStreamWatch watch_;
    CStreamWatch back_watch_;
    std::uint64_t played_ms_ = 0;    // since the picture came
    std::uint64_t last_save_ms_ = 0; // of utility::time::GetAwakeTimeInMS, as the next one
    std::uint64_t last_time_ms_ = 0;
    std::uint64_t first_fault_ms_ = 0;
    int moved_to_ms_ = 0; // the last position that was new when the engine told it
    std::uint64_t moved_at_ms_ = 0;
    std::int64_t asleep_ms_ = 0; // how long the machine had slept when this was last looked at
    int back_lead_ms_ = 0;       // how far ahead of the film the second stream begins
    std::uint64_t back_sought_ms_ = 0;
    int back_rounds_ = 0;   // how often it has come too late
    int early_end_ms_ = -1; // where the stream ended before its time
    std::uint64_t ended_early_at_ms_ = 0;
};
