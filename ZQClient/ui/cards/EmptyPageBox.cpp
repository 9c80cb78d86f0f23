#include "ZQClient/ui/cards/EmptyPageBox.h"

#include "ZQClient/core/MainInterface.h"
#include "uikit/controls/Button.h"

bool CEmptyPageBox::CustomInit()
{
    ui::Button* refresh = nullptr;
    if (!BuildSkin(L"ctx/EmptyPageUI.xml", {{L"refresh", refresh}}))
        return false;
    WhenClicked(*refresh, [] {
        if (CMainInterface* main = GetMainInterface())
            main->RefreshCurrentPage();
    });
    return true;
}
