#pragma once

#include <string>
#include <vector>

#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/player/PlayerCtrlBox.h"
#include "uikit/core/WindowImplBase.h"

// The see-through window over the picture is one object of several layers, each a class that derives from the one
// before:
//
//     CPlayerSimplCvrWndBaseAndInit  the window, its title line, and when all of it hides
//     CPlayerSimplCvrWndPlayCtrl     the controls, the keys, the tips
//     CPlayerSimplCvrDanmuWnd        the bullet comments
//     CPlayerSimplCvrNormalWnd       the buttons of the side bar, and the window's own while that is hidden
//     CPlayerSimplCvrFullScreenWnd   the side bar over the full screen
//     CPlayerSimplCvrSmallWnd        the few buttons of the small window
//     CPlayerSimplifiedCoverWindow   the whole
//
// It is never quite transparent: the desktop would take the mouse for the window below. What lies on it hides three
// seconds after the mouse has come to rest.
class CPlayerSimplCvrWndBaseAndInit : public ui::WindowImplBase {
public:
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerSimplifiedCoverUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerSimplCvrUI.xml"; }
    ui::Control* CreateControl(const std::wstring& name) override;

    void SetTitle(const std::wstring& title);
    void ShowTopmostButtons(bool topmost);
    void ShowMainFrameButton(bool show);
    void OnMaxRestoreClick(const std::wstring& button); // the window was maximised or restored
    void ShowLoading(bool show);                        // nothing new to see: the ring comes after a second
    virtual void SetWindowMode(int display_mode);

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    bool TakesFocusByPointer() const override { return false; }

    // The parts of the layout; each layer adds its own. A part that is missing leaves the cover without handlers.
    virtual std::vector<SkinPart> GetParts();
    virtual void AttachHandlers();
    virtual void UpdateMode() {} // the layout for the display mode
    virtual void ShowBars(bool show);
    virtual bool MustKeepBars() const { return false; }
    virtual void OnMouseMoved() {}
    virtual bool CloseWhatLiesOver() { return false; } // by a click beside it; false when nothing was open

    void ForgetPress();                     // it was meant for what was here before
    void WakeBars();                        // shows them for three seconds more
    void SendToPlayer(ui::Control* button); // its clicks are the player window's own

    bool is_complete_ = false;
    bool are_bars_shown_ = true;
    int display_mode_ = DISPLAY_MODE_NORMAL;

private:
    void WatchMouse();
    bool HideCursor() const;

    ui::Box* bars_ = nullptr;
    ui::Button* picture_ = nullptr; // all of it that carries no control
    ui::Box* show_main_frame_box_ = nullptr;
    ui::Button* show_main_frame_ = nullptr;
    ui::Label* title_ = nullptr;
    ui::Label* small_title_ = nullptr;
    ui::Button* topmost_open_ = nullptr;
    ui::Button* topmost_close_ = nullptr;
    ui::Button* max_ = nullptr;
    ui::Button* restore_ = nullptr;
    ui::Box* loading_ = nullptr;

    bool is_loading_ = false;
    bool has_main_frame_button_ = false;
    POINT last_mouse_{-1, -1};
    nbase::WeakCallbackFlag click_; // a click on the picture waits: it may be the first of two
    bool has_toggled_ = false;      // no second one came in time, so the film was paused or played on
};
