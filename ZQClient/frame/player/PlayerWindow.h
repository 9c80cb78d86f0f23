#pragma once

#include "ZQClient/frame/player/PlayerWndPlayEnd.h"

// The one player window, made at start-up and hidden between films.
class CPlayerWindow final : public CPlayerWndPlayEnd {
public:
    // Throws a standard exception when the window or one that it needs cannot be made.
    static CPlayerWindow* CreatePlayerWindow();
};
