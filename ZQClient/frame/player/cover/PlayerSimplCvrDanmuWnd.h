#pragma once

#include "ZQClient/frame/player/cover/DanmuLoader.h"
#include "ZQClient/frame/player/cover/PlayerSimplCvrWndPlayCtrl.h"

class CDanmuBox;

// The bullet comments of the episode that plays, as the switch in the bar wants them.
class CPlayerSimplCvrDanmuWnd : public CPlayerSimplCvrWndPlayCtrl {
public:
    ui::Control* CreateControl(const std::wstring& name) override;
    void SetPosition(int position_ms, int duration_ms) override;

    void LoadDanmu(const std::string& album_id, const std::string& episode_id); // each time that its stream starts
    void ClearDanmu();
    int GetDanmuDisplayMode() const;
    int CheckDanmuInput(const std::wstring& text) const; // 1: it would be shown as it is

protected:
    std::vector<SkinPart> GetParts() override;
    void AttachHandlers() override;
    void UpdateMode() override;

private:
    void RequestDanmu();

    CDanmuBox* danmu_ = nullptr;
    CDanmuLoader loader_;
    std::string album_id_;
    std::string episode_id_;
};
