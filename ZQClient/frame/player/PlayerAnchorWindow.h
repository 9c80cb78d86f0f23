#pragma once

#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "player/PlayerMessages.h"

// What the engine posts to its anchor goes on to the player window; that of the back engine with these numbers.
inline constexpr UINT kBackPlayerMessages = 800;
inline constexpr UINT UWM_BACK_PLAYER_TIME_CHANGED = UWM_PLAYER_TIME_CHANGED + kBackPlayerMessages;
inline constexpr UINT UWM_BACK_PLAYER_STATE_CHANGED = UWM_PLAYER_STATE_CHANGED + kBackPlayerMessages;
inline constexpr UINT UWM_BACK_PLAYER_BUFFERING = UWM_PLAYER_BUFFERING + kBackPlayerMessages;

// The child window of the player that an engine draws into.
class CPlayerAnchorWindow : public ui::WindowImplBase {
public:
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerAnchorUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerAnchorUI.xml"; }

    void SetDisplayMode(int mode) { display_mode_ = mode; }
    void SetBack(bool back) { is_back_ = back; }
    void ShowWindow(bool show = true, bool take_focus = true) override; // one of the back engine stays hidden

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    int display_mode_ = DISPLAY_MODE_NORMAL;
    bool is_back_ = false;
};
