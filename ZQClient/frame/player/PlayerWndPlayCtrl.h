#pragma once

#include "ZQClient/frame/player/PlayerWndChildWnd.h"

// What the viewer does to an episode that plays.
class CPlayerWndPlayCtrl : public CPlayerWndChildWnd {
public:
    // ---- CPlayerInterface
    bool Start() override;
    bool Pause(int reason) override;
    bool Stop(int flag) override;
    void SeekToRatio(float ratio) override;
    int GetTime() override { return front_.position_ms; }
    void SeekTo(int ms) override;
    void SeekBy(int seconds) override;
    int IsMute() override { return is_muted_; }
    void SetMute(bool mute) override;
    bool ChangeVolumeBy(int delta) override;
    void SetVolume(int volume) override;
    float GetRate() override { return front_.record.rate; }
    void SetSpeed(float speed, int flag) override;
    bool ChangeResolution(const std::string& definition, int reserved, int seamless) override;
    std::string GetCurrentDefinition() override { return front_.record.definition; }
    int GetTryWatchLimit() override;

    void SelectSubtitle(const channel::SubTitleStruct& subtitle) override;
    bool SetSubtitleLanguage(const std::string& language, int value) override;
    std::string GetSubtitleLanguage() override;
    void SetSubtitle(int track) override;
    int GetSubtitleMode() override;

protected:
    // Asks for the address of the episode again and goes on at the position, when the engine can no longer do so.
    virtual void PlayAgainAt(int position_ms, int state) = 0;
    virtual void ChangeDefinition() = 0; // to the one that the record asks for

    bool IsStreaming() const; // the engine has something to show, though it may pause
    void SetPosition(int position_ms);
    // Of the episode that has begun: the viewer's choice first, then the others.
    void LoadSubtitles();
};
