#pragma once

#include "ZQClient/frame/player/cover/PlayerSimplCvrDanmuWnd.h"

// In the player's own window: the buttons that show and hide the side bar. While that is hidden, its buttons of the
// window are here.
class CPlayerSimplCvrNormalWnd : public CPlayerSimplCvrDanmuWnd {
public:
    void SetSidebarShown(bool shown);

protected:
    std::vector<SkinPart> GetParts() override;
    void AttachHandlers() override;
    void UpdateMode() override;

private:
    ui::Button* show_sidebar_ = nullptr;
    ui::Button* hide_sidebar_ = nullptr;
    ui::Box* window_buttons_ = nullptr;
    ui::Button* feedback_ = nullptr;
    ui::Button* small_window_ = nullptr;
    ui::Button* minimize_ = nullptr;
    ui::Button* close_ = nullptr;
    bool is_sidebar_hidden_ = false;
};
