/*
 * Keeps one pop-up for each top-level window, found through a registered interface, and lays it
 * over a poster under the mouse. OpenOver does not repeat the checks of MayOpenOver, so that has
 * to be asked first. OpenOver notes the poster and its place on the screen, and while the pop-up
 * is visible a timer has HideIfLeft compare them with the present state. Hiding goes through
 * ShowWindow(false), which ends the timer, the preview and the shadow together.
 */
#include "ZQClient/frame/preview/HoverPopAlbumWindow.h"

#include <glog/logging.h>

#include <algorithm>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/Constants.h"
#include "ZQClient/ui/cards/HoverPopAlbumBox.h"
#include "ZQClient/ui/windows/ShadowWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"

namespace {

// A page can be switched, scrolled, filled anew or covered in many ways: the pop-up looks for itself.
constexpr std::uintptr_t kHoverTimer = 2050;
constexpr int kWatchPeriod = 50;

// Clicks do not activate such a window. IsInFront looks for WS_EX_NOACTIVATE and then accepts the
// owner as the front window in its place.
constexpr UINT kNoFocusStyle = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE;

class CHoverPopWindows : public CHoverPopInterface {
public:
    CHoverPopup* FindHoverPopAlbumWindow(HWND host) override
    {
        const auto entry = hover_pop_windows.find(platform::GetTopLevel(host));
        return entry == hover_pop_windows.end() ? nullptr : entry->second;
    }

    CHoverPopup* CreateHoverPopAlbumWindow(HWND host) override
    {
        const HWND owner = platform::GetTopLevel(host);
        // A null entry counts as present too: after a failed creation the window is not tried
        // again, and callers get null until CloseAll empties the map.
        if (hover_pop_windows.contains(owner) || GetAppGlobalState().quitting)
            return FindHoverPopAlbumWindow(host);
        auto* window = new CHoverPopAlbumWindow;
        if (!window->Create(owner, L"ZQClientHoverPopAlbumWindow", kPopupParentStyle, kNoFocusStyle, false)) {
            LOG(ERROR) << "CAlbumBox::CreateHoverPopAlbumWindow Window create failed. error code:"
                       << ui::Window::GetLastCreateError();
            return hover_pop_windows[owner] = nullptr;
        }
        // Takes the entry out when the window closes, or a later lookup would return a dead
        // pointer. The comma makes the handler return true whatever erase counts.
        window->AttachWindowClose([owner](ui::EventArgs*) { return hover_pop_windows.erase(owner), true; });
        return hover_pop_windows[owner] = window;
    }
};

} // namespace

void CHoverPopAlbumWindow::OfferToCards()
{
    static CHoverPopWindows windows;
    CInterfaceComponent::GetInstance().Register("hover_pop", &windows);
}

void CHoverPopAlbumWindow::CloseAll()
{
    // The map is emptied before the loop because the close handler erases from it, which could
    // invalidate the iteration.
    for (const auto& [owner, window] : std::exchange(hover_pop_windows, {})) {
        if (!window)
            continue;
        window->ShowWindow(false);
        window->Close(1);
    }
}

void CHoverPopAlbumWindow::InitWindow()
{
    // Without this box card_ stays null, and MayOpenOver then refuses whatever poster it is asked
    // about.
    auto* client = dynamic_cast<ui::Box*>(FindControl(L"client"));
    if (!client)
        return;
    card_ = new CHoverPopAlbumBox(
        *this, [this] { ShowWindow(false); }, [this] { return IsCursorOnPoster(); });
    client->Add(card_);
}

// ---- Opening and hiding

bool CHoverPopAlbumWindow::MayOpenOver(const ui::Control& poster)
{
    return card_ && !platform::IsWindowVisible(GetHWND()) && !platform::GetCapture() && IsInFront() &&
           IsMouseOver(poster);
}

void CHoverPopAlbumWindow::OpenOver(ui::Control& poster, ui::UiRect place)
{
    // These three belong to one opening. The place must be taken now, as later checks compare the
    // poster's current place with it.
    poster_ = &poster;
    poster_place_ = GetScreenRect(poster);
    was_on_preview_ = false;
    const ui::UiRect screen = platform::MonitorFromPoint(platform::GetCursorPos()).work_area;
    const ui::CPoint corner = screen.PlaceInside(place.GetSize(), place.GetCenter());
    // Size and position come before showing, because ShowWindow lays out the content from the
    // client area it finds.
    platform::SetWindowPos(GetHWND(), nullptr, corner.x, corner.y, place.GetWidth(), place.GetHeight(),
                           SWP_NOZORDER | SWP_NOACTIVATE);
    ShowWindow(true, false);
}

void CHoverPopAlbumWindow::ShowWindow(bool show, bool take_focus)
{
    if (!show) {
        platform::KillTimer(GetHWND(), kHoverTimer);
        StopPreview();
        if (shadow_window_)
            shadow_window_->ShowWindow(false);
        return WindowImplBase::ShowWindow(false);
    }
    GetRoot()->SetPos(platform::GetClientRect(GetHWND()));
    if (card_)
        card_->SetPlayButton();
    ShowShadow();
    WindowImplBase::ShowWindow(true, take_focus);
    platform::BringWindowToTop(GetHWND());
    Paint();
    // HandleMessage does not look at the timer's number, so any WM_TIMER of this window leads to
    // HideIfLeft.
    platform::SetTimer(GetHWND(), kHoverTimer, kWatchPeriod);
}

void CHoverPopAlbumWindow::ShowShadow()
{
    // Made at the first showing and then kept. When creation fails the pop-up still opens, without
    // a shadow, and the next showing tries again.
    if (!shadow_window_) {
        auto* shadow = new CShadowWindow;
        if (!shadow->Create(platform::GetOwner(GetHWND()), L"ZQClientHoverPopAlbumShadow", kPopupParentStyle,
                            kNoFocusStyle | WS_EX_TRANSPARENT)) {
            LOG(ERROR) << "CHoverPopAlbumWindow::ShowWindow Window create failed. error code:" << GetLastCreateError();
            return;
        }
        shadow->SetShadowedWindow(GetHWND());
        shadow_window_ = shadow;
    }
    shadow_window_->UpdatePosition();
    shadow_window_->ShowWindow(true, false);
}

void CHoverPopAlbumWindow::HideIfLeft()
{
    if (!platform::IsWindowVisible(GetHWND()))
        return;
    const bool has_mouse = GetWindowPos().Contains(platform::GetCursorPos()) || IsCursorOnPoster();
    // A page scrolled by 40 pixels moves the poster away from poster_place_, so the pop-up goes
    // even with the mouse on it.
    if (!has_mouse || !IsInFront() || !IsPosterInPlace())
        ShowWindow(false);
}

bool CHoverPopAlbumWindow::IsCursorOnPoster() const
{
    return IsPosterInPlace() && IsMouseOver(*poster_);
}

bool CHoverPopAlbumWindow::IsPosterInPlace() const
{
    return poster_ && poster_->IsVisible() && poster_->GetWindow() &&
           platform::IsWindowVisible(poster_->GetWindow()->GetHWND()) && GetScreenRect(*poster_) == poster_place_;
}

// The mouse may rest on the small poster below the picture. Only when it has been on the picture can it leave that.
bool CHoverPopAlbumWindow::IsCursorOutsidePreview()
{
    // Mouse on the poster only: false, the preview stays. Mouse on the picture: the flag is set.
    // Mouse off it again: true, the preview ends. The flag holds until the next OpenOver.
    if (!IsCursorOnPreview())
        return was_on_preview_;
    was_on_preview_ = true;
    return false;
}

LRESULT CHoverPopAlbumWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_TIMER:
    case WM_MOUSELEAVE:
        HideIfLeft();
        break;
    case WM_MOUSEWHEEL: // the page under it scrolls on
        ShowWindow(false);
        break;
    case WM_SYSCOMMAND:
        // The system uses the low four bits of wParam itself, so they are masked out before
        // comparing.
        if ((wParam & 0xFFF0) == SC_CLOSE)
            ShowWindow(false);
        break;
    }
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
