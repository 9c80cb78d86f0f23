// Where the player window and the native windows in it are.

#include "ZQClient/frame/player/PlayerWndInternal.h"

#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "platform/window/DesktopState.h"
#include "platform/window/Window.h"

namespace {

// Both are close to 16:9 and hold until the size of the video is known. After that only their
// heights count.
constexpr SIZE kSmallestSmallWindow{356, 200};
constexpr SIZE kLargestSmallWindow{952, 536};

} // namespace

void CPlayerWndInternal::UpdateAnchorLayout()
{
    if (!player_client_ || !front_.anchor)
        return;
    player_client_->AttachWindow(front_.anchor->GetHWND());
    player_client_->SetPos(player_client_->GetPos());
    player_client2_->SetPos(player_client_->GetPos());
    // Not over a dialog, under which the next episode may begin.
    if (const HWND cover = GetCoverHWND(); platform::IsWindowVisible(cover) && platform::IsWindowEnabled(GetHWND()))
        platform::SetWindowPos(cover, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void CPlayerWndInternal::RelayoutWindow()
{
    GetRoot()->Arrange();
    Paint();
}

CPlayerWndInternal::Geometry CPlayerWndInternal::GetGeometry() const
{
    const HWND window = Window::GetHWND();
    // A maximised window is remembered by the place it would be restored to, not by the area it
    // fills now.
    return {.place = platform::IsZoomed(window) ? platform::GetNormalRect(window) : platform::GetWindowRect(window),
            .smallest = GetMinInfo(true),
            .largest = GetMaxInfo(true),
            .topmost = (platform::GetWindowExtendedStyle(window) & WS_EX_TOPMOST) != 0};
}

// The limits come first: those of before would cut the new size.
void CPlayerWndInternal::SetGeometry(const Geometry& geometry)
{
    SetMinInfo(geometry.smallest.cx, geometry.smallest.cy, true);
    SetMaxInfo(geometry.largest.cx, geometry.largest.cy, true);
    // A maximised window has to be restored first, or the new rectangle would go to a window that
    // still counts as maximised.
    if (platform::IsZoomed(GetHWND()))
        SendMessage(WM_SYSCOMMAND, SC_RESTORE);
    const ui::UiRect place = platform::FitToScreen(geometry.place);
    const UINT quietly = IsInFront(GetHWND()) ? 0 : SWP_NOACTIVATE; // the film may have ended by itself
    platform::SetWindowPos(GetHWND(), geometry.topmost ? HWND_TOPMOST : HWND_NOTOPMOST, place.left, place.top,
                           place.GetWidth(), place.GetHeight(), SWP_SHOWWINDOW | quietly);
}

bool CPlayerWndInternal::EnterSmallWindow()
{
    // Checked before anything is saved or changed, so a false return leaves the window and
    // normal_geometry_ as they were.
    if (!front_.anchor)
        return false;
    normal_geometry_ = GetGeometry();

    Geometry small{.smallest = kSmallestSmallWindow, .largest = kLargestSmallWindow, .topmost = true};
    // A height of 0 would divide by zero, so without a video size the default limits stay. The
    // heights are fixed and the widths are cut to whole pixels: 4:3 gives 266x200 to 714x536,
    // 1920x1080 gives 355x200 to 952x536.
    if (front_.video_size.cx > 0 && front_.video_size.cy > 0) {
        const float aspect = static_cast<float>(front_.video_size.cx) / static_cast<float>(front_.video_size.cy);
        small.smallest.cx = static_cast<int>(aspect * static_cast<float>(small.smallest.cy));
        small.largest.cx = static_cast<int>(aspect * static_cast<float>(small.largest.cy));
    }
    // Only the corner of the last place is used; the window opens at its smallest size. Without a
    // last place it is centred on the normal window: left 100, right 1300 and width 356 give x =
    // (1400 - 356) / 2 = 522.
    const ui::UiRect last = small_window_rect_;
    const ui::UiRect normal = normal_geometry_.place;
    ui::CPoint corner = last.GetTopLeft();
    if (last.IsEmpty())
        corner = {(normal.left + normal.right - small.smallest.cx) / 2,
                  (normal.top + normal.bottom - small.smallest.cy) / 2};
    small.place = {corner.x, corner.y, corner.x + small.smallest.cx, corner.y + small.smallest.cy};
    SetGeometry(small);
    ShowTopmostButtons(true);
    return true;
}

bool CPlayerWndInternal::RestoreWindowFromSmallWindow()
{
    small_window_rect_ = platform::GetNormalRect(GetHWND()); // the desktop's own keys may have enlarged it
    // Being topmost belongs to the small window, so it is not brought back even if the window had
    // it before.
    normal_geometry_.topmost = false;
    SetGeometry(normal_geometry_);
    ShowTopmostButtons(false);
    ShowMainFrameButton(true);
    return true;
}
