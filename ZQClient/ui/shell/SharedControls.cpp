/*
 * Maps two control names to newly allocated controls; any other name gives null.
 */
#include "ZQClient/ui/shell/SharedControls.h"

#include "ZQClient/ui/player/WindowBox.h"
#include "ZQClient/ui/shell/LoadingRing.h"

ui::Control* CreateSharedControl(const std::wstring& name)
{
    if (name == L"LoadingRing")
        return new CLoadingRing;
    if (name == L"WindowBox")
        return new CWindowBox;
    return nullptr;
}
