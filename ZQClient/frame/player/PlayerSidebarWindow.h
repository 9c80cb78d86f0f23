#pragma once

#include <string>

#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "uikit/core/WindowImplBase.h"

// The album beside the picture: episodes, related series, recommendations, introduction. Clicks go to CPlayerInterface.
class CPlayerSidebarWindow : public ui::WindowImplBase {
public:
    enum Panel { PANEL_SELECTOR = 0, PANEL_TRAILER = 1, PANEL_SHORT_DESC = 2 };

    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerSidebarUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerSidebarUI.xml"; }

    void SetDramaDetail(const channel::DramaDetailStruct& detail, const std::string& playing_episode_id);
    void Refresh();
    void Reset();
    // After new details: the episodes, or the trailer of an album that is yet to come.
    void ShowAlbum(bool is_vip);
    bool SetPanel(int panel);
    void SetPlayingEpisode(const std::string& episode_id);
    std::string GetPlayingEpisode() const;
    void SetVipState(bool is_vip);
    void ShowVipBoxes(bool show);
    bool SetDownloadEnabled(bool enabled);
    void SetDisplayMode(int display_mode);

protected:
    void InitWindow() override;
};
