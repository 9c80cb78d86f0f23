#include "ZQClient/ui/windows/WindowBox.h"

#include "platform/window/Window.h"
#include "uikit/core/Window.h"

void CWindowBox::AttachWindow(HWND window, ui::UiRect inset)
{
    attached_ = {window, inset};
    Place(attached_);
}

bool CWindowBox::IsAttachedVisible() const
{
    return platform::IsWindowVisible(attached_.window);
}

void CWindowBox::Show()
{
    Place(attached_);
    platform::ShowWindow(attached_.window, SW_SHOWNOACTIVATE);
}

void CWindowBox::Hide()
{
    platform::ShowWindow(attached_.window, SW_HIDE);
}

void CWindowBox::SetPos(ui::UiRect rect)
{
    Box::SetPos(rect);
    Place(attached_);
}

void CWindowBox::Place(const Attached& attached) const
{
    if (!GetWindow() || !platform::IsWindow(attached.window))
        return;
    ui::UiRect place = GetPos();
    place.Deflate(attached.inset);
    if (place.IsEmpty())
        return;
    const bool is_child = platform::GetWindowStyle(attached.window) & WS_CHILD;
    const POINT corner = is_child ? POINT{place.left, place.top}
                                  : platform::ClientToScreen(GetWindow()->GetHWND(), {place.left, place.top});
    platform::SetWindowPos(attached.window, nullptr, corner.x, corner.y, place.GetWidth(), place.GetHeight(),
                           SWP_NOZORDER | SWP_NOACTIVATE);
}

void CWindowTransCoverBox::AttachCover(HWND window, ui::UiRect inset)
{
    cover_ = {window, inset};
    Place(cover_);
}

void CWindowTransCoverBox::Show(bool with_cover)
{
    CWindowBox::Show();
    if (!with_cover)
        return;
    Place(cover_);
    platform::ShowWindow(cover_.window, SW_SHOWNOACTIVATE);
}

void CWindowTransCoverBox::Hide(bool with_cover)
{
    if (with_cover)
        platform::ShowWindow(cover_.window, SW_HIDE);
    CWindowBox::Hide();
}

void CWindowTransCoverBox::SetPos(ui::UiRect rect)
{
    CWindowBox::SetPos(rect);
    Place(cover_);
}
