#pragma once

#include "ZQClient/frame/player/cover/PlayerSimplCvrNormalWnd.h"

class CWindowBox;

// In full screen the side bar comes over the picture when the viewer asks for it.
class CPlayerSimplCvrFullScreenWnd : public CPlayerSimplCvrNormalWnd {
public:
    void ShowFullScreenSidebar(bool show);
    bool IsFullScreenSidebarShown() const { return is_sidebar_shown_; }

protected:
    std::vector<SkinPart> GetParts() override;
    void AttachHandlers() override;
    void UpdateMode() override;
    bool MustKeepBars() const override;
    bool CloseWhatLiesOver() override;

private:
    ui::Box* title_line_ = nullptr;
    ui::ButtonBox* episodes_ = nullptr;
    CWindowBox* sidebar_place_ = nullptr;
    bool is_sidebar_shown_ = false;
};
