#include "ZQClient/core/PlayerInterface.h"

#include "ZQClient/core/MainInterface.h"

CPlayerInterface* NeedPlayer()
{
    if (CMainInterface* main = GetMainInterface())
        main->MakePlayer();
    return GetPlayerInterface();
}
