#pragma once

#include "ZQClient/frame/player/PlayerWndPlayStart.h"
#include "player/ArrivalMeter.h"

// What happens while an episode plays. A stream that stands still, breaks off or whose address has expired gets a new
// address and goes on at the same place; when the tries are in vain, a panel offers another one.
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

    int tries_ = 0; // since it last played on

private:
    void OnTimeChanged(int position_ms, int duration_ms);
    void OnBuffering(int hundredths);
    void OnFirstFrame();
    void CheckProgress(); // once a second
    bool PlaysUnseen() const;
    void ReportStall(); // when the picture has stood still for a while
    bool MayTryAgain() const;
    void GiveUp();

    // ---- Another quality: a second engine gets as far as this one, and takes over without a gap.
    void OnBackAddress(const std::string& answer);
    void OnBackReady(int position_ms);
    void ShowBackStream();
    void ChangeDefinitionWithGap(); // where that does not work
    int PositionNow() const;        // the engine tells it four times a second

    player::ArrivalMeter arrivals_;
    std::uint64_t played_in_stream_ms_ = 0;
    std::uint64_t last_progress_ms_ = 0; // of utility::time::GetTickCountInMS, as the next ones
    std::uint64_t stream_start_ms_ = 0;
    std::uint64_t first_fault_ms_ = 0;
    std::uint64_t last_save_ms_ = 0;
    std::uint64_t last_time_ms_ = 0;
    std::uint64_t buffering_since_ms_ = 0;
    std::int64_t buffering_ms_ = 0; // that it took until now
    int buffered_ = 0;              // in hundredths of a percent
};
