#pragma once

#include "ZQClient/core/PlayerInterface.h"

// A player that does nothing. Tests override what they look at, and register it as "player".
class EmptyPlayer : public CPlayerInterface {
public:
    void DoBeforePlayLocalEpisode(const std::wstring&, const std::wstring&) override {}
    bool PlayUrl(const std::wstring&, const std::string&, const PlaySourceInfo&) override { return {}; }
    bool PlayEpisode(const std::string&, int, const std::string&, const std::string&, const PlaySourceInfo&, int, float,
                     const std::string&) override
    {
        return {};
    }
    bool Play(const std::string&, int, const std::string&, const PlaySourceInfo&, int) override { return {}; }
    bool PlayEpisodeOfDrama(const std::string&, int, int, const std::string&, const PlaySourceInfo&, int, float,
                            const std::string&) override
    {
        return {};
    }
    bool PlayFromHistory(const std::string&, int, const std::string&, const std::string&, const PlaySourceInfo&, int,
                         float, const std::string&) override
    {
        return {};
    }
    bool RePlay() override { return {}; }
    bool RestartEpisode() override { return {}; }
    void PlayNext() override {}
    void TryPlayAfterFault(int) override {}
    std::function<void()> GetWayBack() override { return {}; }
    bool Start() override { return {}; }
    bool Pause(int) override { return {}; }
    int GetPlayState() override { return {}; }
    bool IsPauseWished() override { return {}; }
    std::shared_ptr<void> HoldFilm() override { return {}; }
    bool Stop(int) override { return {}; }
    void ClosePlayer() override {}
    void ClosePlayerEx() override {}
    bool StopAndQuit() override { return {}; }
    void SeekToRatio(float) override {}
    int GetTime() override { return {}; }
    void SeekTo(int) override {}
    void SeekBy(int) override {}
    int IsMute() override { return {}; }
    void SetMute(bool) override {}
    bool ChangeVolumeBy(int) override { return {}; }
    void SetVolume(int) override {}
    int GetVolume() override { return {}; }
    int GetEngineVolume() override { return {}; }
    float GetRate() override { return {}; }
    void SetSpeed(float, int) override {}
    bool ChangeResolution(const std::string&, int, int) override { return {}; }
    std::string GetCurrentDefinition() override { return {}; }
    int GetTryWatchLimit() override { return {}; }
    void EpisodeListAction(int, int) override {}
    void SelectSubtitle(const channel::SubTitleStruct&) override {}
    void SetSubtitleLanguage(const std::string&, int) override {}
    std::string GetSubtitleLanguage() override { return {}; }
    std::vector<channel::SubTitleStruct> GetSubtitles() override { return {}; }
    std::vector<channel::SubTitleStruct> GetPlayerSubtitleList() override { return {}; }
    int GetSubtitle() override { return {}; }
    void SetSubtitle(int) override {}
    bool IsSubtitleOn() override { return {}; }
    int SetSubtitleOn(bool) override { return {}; }
    int GetSubtitleMode() override { return {}; }
    void EnterFullScreen() override {}
    void ExitFullScreen() override {}
    bool IsFullScreen() override { return {}; }
    HWND GetHWND() override { return {}; }
    HWND GetAnchorHWND() override { return {}; }
    HWND GetCoverHWND() override { return {}; }
    HWND GetSidebarHWND() override { return {}; }
    HWND GetDefaultOwnerHWND() override { return {}; }
    int Minimize() override { return {}; }
    int MinimizeAfter(int) override { return {}; }
    bool OnButtonClicked(const ui::EventArgs&) override { return {}; }
    void ShowSidebar(bool) override {}
    bool IsSidebarHidden() override { return {}; }
    int ShowSidebarSelector() override { return {}; }
    int ShowSidebarTrailer() override { return {}; }
    PlayerPlayInfo GetPlayInfo() override { return {}; }
    channel::DramaDetailStruct GetDramaDetail() override { return {}; }
    void SetSimilarAlbumCollected(const std::string&, int) override {}
    int CheckDanmuInput(const std::wstring&) override { return {}; }
    void SetCoverFlag(int) override {}
    void OpenVipPayWindow(const std::string&, HWND, std::function<void()>) override {}
    int ShowLogin(HWND) override { return {}; }
    void OpenDownloadWindow() override {}
    void SetVipOfferKind(int) override {}
    void ClearVipDiscountOffer() override {}
    void RequestMostFavorableVipGoods() override {}
    void ClearFavorableVipGoods() override {}
};
