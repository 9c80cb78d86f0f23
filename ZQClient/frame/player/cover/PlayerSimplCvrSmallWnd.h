#pragma once

#include "ZQClient/frame/player/cover/PlayerSimplCvrFullScreenWnd.h"

// In the small window the picture moves the window, and has but a few buttons.
class CPlayerSimplCvrSmallWnd : public CPlayerSimplCvrFullScreenWnd {
public:
    void ShowExitSmallWindow(bool show); // in place of the other buttons: what comes next needs the whole window

protected:
    std::vector<SkinPart> GetParts() override;
    void AttachHandlers() override;
    void UpdateMode() override;
    void OnPlayStateChanged() override { ShowStartOrPause(); }
    bool MustKeepBars() const override { return must_leave_ || CPlayerSimplCvrFullScreenWnd::MustKeepBars(); }

private:
    void ShowStartOrPause();

    ui::Box* normal_bars_ = nullptr;
    ui::Box* small_bars_ = nullptr;
    ui::Button* restore_window_ = nullptr;
    ui::Button* close_window_ = nullptr;
    ui::Button* start_ = nullptr;
    ui::Button* pause_ = nullptr;
    ui::Button* exit_ = nullptr;
    bool must_leave_ = false;
};
