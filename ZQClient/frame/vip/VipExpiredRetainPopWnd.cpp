#include "ZQClient/frame/vip/VipExpiredRetainPopWnd.h"

#include "ZQClient/ui/windows/Skin.h"

void CVipExpiredRetainPopWnd::InitWindow()
{
    WhenClicked(GetRoot(), L"close_btn", [this] { PostMessage(WM_CLOSE); });
    WhenClicked(GetRoot(), L"open_vip_btn", [this] {
        PostMessage(WM_CLOSE);
        on_renew_();
    });
}

LRESULT CVipExpiredRetainPopWnd::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    PostMessage(WM_CLOSE);
    return 0;
}

// Not the toolkit's way, which would take the focus from the purchase that follows.
LRESULT CVipExpiredRetainPopWnd::OnClose(UINT, WPARAM, LPARAM, bool&)
{
    platform::DestroyWindow(GetHWND());
    return 0;
}
