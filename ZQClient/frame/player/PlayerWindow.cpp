#include "ZQClient/frame/player/PlayerWindow.h"

#include <stdexcept>

#include "ZQClient/frame/shell/WindowTools.h"

CPlayerWindow* CPlayerWindow::CreateHidden()
{
    auto* player = new CPlayerWindow; // deletes itself with its native window
    if (!CreateWindowLogged(*player, nullptr, L"ZQClientPlayerWindowClass", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN,
                            "CPlayerWindow::CreateHidden", false))
        throw std::runtime_error("player window create failed.");
    return player;
}
