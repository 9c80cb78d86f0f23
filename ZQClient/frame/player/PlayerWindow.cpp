/*
 * Builds the player window and makes it known to the rest of the program. The native window comes
 * first, and registration under "player" follows only when it exists; OnFinalMessage takes the
 * entry out again. If the program was launched to open a file, that file is handed to the player
 * before the pointer is returned.
 */
#include "ZQClient/frame/player/PlayerWindow.h"

#include <stdexcept>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/ui/windows/WindowTools.h"

CPlayerWindow* CPlayerWindow::CreatePlayerWindow()
{
    auto* player = new CPlayerWindow; // deletes itself with its native window
    if (!CreateWindowLogged(*player, nullptr, ipc::kMainWindowTitle, WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN,
                            "CPlayerWindow::CreatePlayerWindow", false))
        throw std::runtime_error("player window create failed.");
    CInterfaceComponent::GetInstance().Register("player", player);

    const CZQClientEnvManager& env = CZQClientEnvManager::GetInstance();
    if (env.launch_mode == LAUNCH_FILE_OPEN)
        player->DoBeforePlayLocalEpisode(env.file_to_open, {});
    return player;
}
