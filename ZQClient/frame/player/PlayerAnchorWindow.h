#pragma once

#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "player/PlayerMessages.h"

// The child window of the player that the engine draws into. What the engine posts to it goes on to the player.
class CPlayerAnchorWindow : public ui::WindowImplBase {
public:
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerAnchorUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerAnchorUI.xml"; }

    void SetDisplayMode(int mode) { display_mode_ = mode; }
    // Hidden, and deaf to its engine, until the engine has stopped: only then may the window go.
    void Retire();

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    int display_mode_ = DISPLAY_MODE_NORMAL;
    bool is_retired_ = false;
};
