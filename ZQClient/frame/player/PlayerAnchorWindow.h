#pragma once

#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "player/PlayerMessages.h"

// What an engine posts that works out of sight reaches the player under numbers of its own.
inline constexpr UINT kBackMessages = 800;
inline constexpr UINT UWM_BACK_PLAYER_TIME_CHANGED = UWM_PLAYER_TIME_CHANGED + kBackMessages;
inline constexpr UINT UWM_BACK_PLAYER_STATE_CHANGED = UWM_PLAYER_STATE_CHANGED + kBackMessages;
inline constexpr UINT UWM_BACK_PLAYER_BUFFERING = UWM_PLAYER_BUFFERING + kBackMessages;

// The child window of the player that the engine draws into. What the engine posts to it goes on to the player.
class CPlayerAnchorWindow : public ui::WindowImplBase {
public:
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerAnchorUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerAnchorUI.xml"; }

    void SetDisplayMode(int mode) { display_mode_ = mode; }
    void SetBack(bool is_back) { is_back_ = is_back; } // of an engine that works out of sight
    // Hidden, and deaf to its engine, until the engine has stopped: only then may the window go.
    void Retire();

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    int display_mode_ = DISPLAY_MODE_NORMAL;
    bool is_back_ = false;
    bool is_retired_ = false;
};
