#pragma once

#include <string>
#include <vector>

#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "uikit/core/WindowImplBase.h"

namespace pay {
struct FavorableVipGoods;
}

// The see-through window over the picture, with title, controls and tips. It learns the state of playing from the event
// bus and from the calls below, and acts through CPlayerInterface alone; its window buttons go to OnButtonClicked.
class CPlayerSimplifiedCoverWindow : public ui::WindowImplBase {
public:
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerSimplifiedCoverUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerSimplCvrUI.xml"; }

    // ---- What the player tells
    void SetTitle(const std::wstring& title);
    void SetWindowMode(int display_mode);
    void SetSidebarShown(bool sidebar_hidden);
    void OnMaxRestoreClick(const std::wstring& button); // the window was maximised or restored
    void ShowTopmostButtons(bool topmost);
    void ShowMainFrameButton(bool show);
    void SetPosition(int position_ms, int duration_ms); // some times a second while it plays
    void SetVolume(int volume);
    void ShowLoading(bool show); // nothing new to see: the ring comes after a second
    void SetNextEnabled(bool enabled);
    void ShowSubtitleButton(bool show);
    void ShowExitSmallWindow(bool show); // the trial ended in the small window
    void SetFlag(int flag);

    void ShowFullScreenSidebar(bool show);
    bool IsFullScreenSidebarShown() const;

    enum Tip { TIP_VIP = 0, TIP_LOGIN = 1, TIP_SKIP = 2, TIP_SPEED = 3 };
    void HideTip(int kind);
    void HideTipAnimated();
    void ShowVipGiftTip(const pay::FavorableVipGoods& goods);
    bool IsVipTipVisible() const;
    void TogglePopup(bool show); // false closes what is open

    int GetDanmuDisplayMode() const; // 2: off
    void ShowDanmu();                // the window of the bullet comments comes back
    int CheckDanmuInput(const std::wstring& text);

    // Its pop-ups: enabled and disabled with it.
    std::vector<HWND> GetOwnWindows() const;

    // Keys reach it also while the player window has the focus.
    bool OnPlayerKeyDown(int key);
    bool OnPlayerKeyUp(int key);

protected:
    void InitWindow() override;
};
