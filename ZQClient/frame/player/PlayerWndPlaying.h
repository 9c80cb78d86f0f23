#pragma once

#include "ZQClient/frame/player/PlayerWndPlayStart.h"
#include "player/ArrivalMeter.h"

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
    bool PlaysUnseen() const;
    bool GoesAstray() const;
    bool HasPicture() const; // that moves, or pauses. A film that stands has nothing to lose.
    int PositionNow() const; // the engine tells it four times a second
    void ReportStall();      // when the picture has stood still for a while
    bool MayTryAgain() const;
    void GiveUp();

    // ---- Another quality: a second engine gets as far as this one, and takes over without a gap.
    void OnBackAddress(const std::string& definition, const std::string& answer);
    int FindBackStart() const;
    void OnBackPosition(int position_ms);
    void MeetBackStream();
    void ShowBackStream();
    std::string GetWishedDefinition() const;
    void KeepDefinition(); // which plays, for want of the wished one
    void PostponeDefinition();

    player::ArrivalMeter arrivals_;
    std::uint64_t played_ms_ = 0;    // since the picture came
    std::uint64_t last_save_ms_ = 0; // of utility::time::GetAwakeTimeInMS, as the next one
    std::uint64_t last_time_ms_ = 0;
    std::int64_t asleep_ms_ = 0; // how long the machine had slept when this was last looked at
    int back_lead_ms_ = 0;

    // Patience is counted in looks, one a second: while a machine sleeps nobody looks, and nothing is late.
    int looks_ = 0;
    int last_progress_ = 0; // the look at that moment, as the next ones
    int stream_start_ = 0;
    int first_fault_ = 0;
    int buffering_since_ = 0;
    int buffering_ = 0;    // looks that it took until now
    int buffered_ = 0;     // in hundredths of a percent
    int way_to_ms_ = 0;    // the place that this is for
    bool is_open_ = false; // the engine knows the film by now
    int back_progress_ = 0;
};
