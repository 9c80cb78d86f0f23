#pragma once

#include <algorithm>
#include <cstdint>

#include "ZQClient/frame/player/PlayerWndChildWnd.h"

// What the viewer does to a film, whatever state it is in.
class CPlayerWndPlayCtrl : public CPlayerWndChildWnd {
public:
    // ---- CPlayerInterface
    bool Start() override;
    bool Pause(int reason) override;
    bool Stop(int flag) override;
    void SeekToRatio(float ratio) override;
    int GetTime() override { return std::max(wish_.position_ms, 0); }
    void SeekTo(int ms) override;
    void SeekBy(int seconds) override;
    int IsMute() override { return is_muted_ || preferred_volume_ == 0; }
    void SetMute(bool mute) override;
    bool ChangeVolumeBy(int delta) override;
    void SetVolume(int volume) override;
    float GetRate() override { return wish_.speed; }
    void SetSpeed(float speed, int flag) override;
    bool ChangeResolution(const std::string& definition, int reserved, int seamless) override;
    std::string GetCurrentDefinition() override { return front_.record.definition; }
    int GetTryWatchLimit() override;

    void SelectSubtitle(const channel::SubTitleStruct& subtitle) override;
    void SetSubtitleLanguage(const std::string& language, int value) override;
    std::string GetSubtitleLanguage() override;
    void SetSubtitle(int track) override;
    int GetSubtitleMode() override;

protected:
    // Asks for the address of the episode again and goes on as is wished, when the engine can no longer do so.
    virtual void PlayAgain(int state) = 0;
    virtual void BeginThere() = 0;       // anew, at the wished place
    virtual void ChangeDefinition() = 0; // to the one that is wished
    virtual void EndTrial() = 0;         // the viewer has come to the end of what is free

    // Brings the engine to the wish, as far as it can be led just now. What it can't do yet waits: a new stream begins
    // as is wished, and whoever sees that it shows something calls this again.
    void FollowWish();
    void ShowPosition();
    // What the desktop's volume control has done to the engine is a wish, too.
    void TakeVolume(int volume);
    void TakeMute(bool mute);
    // Of the episode that has begun: the viewer's choice first, then the others.
    void LoadSubtitles();

    bool IsTrialOver();

    std::uint64_t sought_at_ms_ = 0; // of utility::time::GetAwakeTimeInMS; 0 once the film is there

    // A chosen quality takes a while to show. Meanwhile wish_.definition is the chosen one, front_.record.definition
    // the one that plays, and front_.definition the one that was chosen when that began to show.
    std::string asked_definition_; // chosen, and its address or stream is on its way, or has come
    std::string former_quality_;   // the setting of before, which comes back when that stream does not

private:
    void Seek(int ms, bool is_step);
    void ShowVolume();
    void LoadNextSubtitle(std::vector<channel::SubTitleStruct> left, bool select);

    std::string chosen_subtitle_; // its address: an episode may have two in one language
};
