#include "uikit/core/WindowImplBase.h"

#include <algorithm>
#include <cmath>
#include <glog/logging.h>

#include "uikit/automation/UIAWindowProvider.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/Combo.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/XmlBuilder.h"
#include "uikit/core/TextUtil.h"

namespace ui {

namespace {

// Stays clickable in the band that moves the window.
bool TakesClicks(Control* control)
{
    return dynamic_cast<RichEdit*>(control) || dynamic_cast<Button*>(control) || dynamic_cast<ButtonBox*>(control) ||
           dynamic_cast<Combo*>(control);
}

// On a screen that is smaller than that, the edges of the window would be out of reach with their buttons.
CSize GetLeastSize(const Window& window)
{
    const UiRect screen = platform::MonitorFromWindow(window.GetHWND()).work_area;
    const CSize least = window.GetMinInfo(true);
    return {std::min(least.cx, screen.GetWidth()), std::min(least.cy, screen.GetHeight())};
}

} // namespace

// ---- Messages

LRESULT WindowImplBase::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    using Handler = LRESULT (WindowImplBase::*)(UINT, WPARAM, LPARAM, bool&);
    static const std::map<UINT, Handler> handlers = {
        {WM_DESTROY, &WindowImplBase::OnDestroy},
        {WM_SIZE, &WindowImplBase::OnSize},
        {WM_SETFOCUS, &WindowImplBase::OnSetFocus},
        {WM_KILLFOCUS, &WindowImplBase::OnKillFocus},
        {WM_CLOSE, &WindowImplBase::OnClose},
        {WM_GETMINMAXINFO, &WindowImplBase::OnGetMinMaxInfo},
        {WM_WINDOWPOSCHANGING, &WindowImplBase::OnWindowPosChanging},
        {WM_NCCALCSIZE, &WindowImplBase::OnNcCalcSize},
        {WM_NCHITTEST, &WindowImplBase::OnNcHitTest},
        {WM_NCPAINT, &WindowImplBase::OnNcPaint},
        {WM_NCACTIVATE, &WindowImplBase::OnNcActivate},
        {WM_KEYDOWN, &WindowImplBase::OnKeyDown},
        {WM_CHAR, &WindowImplBase::OnChar},
        {WM_SYSCOMMAND, &WindowImplBase::OnSysCommand},
        {WM_MOUSEMOVE, &WindowImplBase::OnMouseMove},
        {WM_LBUTTONDOWN, &WindowImplBase::OnLButtonDown},
        {WM_LBUTTONUP, &WindowImplBase::OnLButtonUp},
        {WM_MOUSEWHEEL, &WindowImplBase::OnMouseWheel},
        {WM_MOUSEHOVER, &WindowImplBase::OnMouseHover},
        {UWM_CLOSE_REQUEST, &WindowImplBase::OnCloseRequest},
    };
    if (message == WM_CREATE)
        return OnCreate();

    const auto handler = handlers.find(message);
    if (handler != handlers.end()) {
        const nbase::WeakFlag alive = GetWeakFlag();
        bool handled = true;
        const LRESULT result = (this->*handler->second)(message, wParam, lParam, handled);
        if (handled || alive.expired())
            return result;
    }
    return Window::HandleMessage(message, wParam, lParam);
}

void WindowImplBase::OnFinalMessage(HWND window)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    Window::OnFinalMessage(window);
    if (alive.expired())
        return;
    ForgetControl(GetRoot());
    DeleteThis();
}

LRESULT WindowImplBase::OnCreate()
{
    platform::SetWindowStyle(GetHWND(), GetStyle());
    InitNativeWindow(GetHWND());
    SetResourcePath(GetSkinFolder());

    const std::wstring skin = GetResourcePath() + GetSkinFile();
    XmlBuilder builder;
    auto* root = dynamic_cast<Box*>(builder.Create(
        skin, [this](const std::wstring& name) { return CreateControl(name); }, this));
    if (!root) {
        LOG(ERROR) << "WindowImplBase::OnCreate failed to load " << TextUtil::UnicodeToMBCS(skin);
        return -1;
    }
    AttachRoot(shadow_.AttachShadow(root));
    InitWindow();

    CSize size = UiRect(platform::GetWindowRect(GetHWND())).GetSize();
    if (GetAutoSize(size))
        platform::MoveWindow(GetHWND(), 0, 0, size.cx, size.cy, false);
    for (const wchar_t* name : {L"closebtn", L"minbtn", L"maxbtn", L"restorebtn"})
        if (auto* button = dynamic_cast<Button*>(FindControl(name)))
            button->AttachClick(ToWeakCallback([this](EventArgs* event) { return OnButtonClick(event); }));
    return 0;
}

UINT WindowImplBase::GetStyle() const
{
    return platform::GetWindowStyle(GetHWND()) & ~WS_CAPTION;
}

Control* WindowImplBase::CreateControl(const std::wstring&)
{
    return nullptr;
}

// ---- The standard buttons

bool WindowImplBase::OnButtonClick(EventArgs* event)
{
    const std::wstring& name = event->sender->GetName();
    if (name == L"closebtn") {
        Close(1);
    } else if (name == L"minbtn") {
        SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
    } else {
        const bool maximize = name == L"maxbtn";
        ShowMaximizeButton(!maximize);
        SendMessage(WM_SYSCOMMAND, maximize ? SC_MAXIMIZE : SC_RESTORE);
    }
    return true;
}

// One of the two is seen; a window that has only one keeps it.
void WindowImplBase::ShowMaximizeButton(bool show)
{
    Control* maximize = FindControl(L"maxbtn");
    Control* restore = FindControl(L"restorebtn");
    if (!maximize || !restore)
        return;
    maximize->SetFadeVisible(show);
    restore->SetFadeVisible(!show);
}

// ---- Closing

LRESULT WindowImplBase::OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool&)
{
    if ((wParam & ~WPARAM{0xF}) != SC_CLOSE)
        return Window::HandleMessage(message, wParam, lParam);
    HWND top = GetHWND();
    for (HWND window = top; window && platform::IsWindow(window); window = GetCloseParent(window))
        top = window;
    platform::SendMessage(top, UWM_CLOSE_REQUEST, 0, 0);
    return 0;
}

HWND WindowImplBase::GetCloseParent(HWND window) const
{
    return platform::GetParent(window);
}

HWND WindowImplBaseSysCmdCloseThis::GetCloseParent(HWND window) const
{
    return window == GetHWND() ? nullptr : platform::GetParent(window);
}

LRESULT WindowImplBase::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    SendMessage(WM_CLOSE);
    return 0;
}

// ---- Place and size

LRESULT WindowImplBase::OnNcHitTest(UINT message, WPARAM, LPARAM lParam, bool&)
{
    // What lies inside another window leaves that one's border to it.
    if (platform::GetWindowStyle(GetHWND()) & WS_CHILD) {
        const LRESULT around = platform::SendMessage(platform::GetParent(GetHWND()), message, 0, lParam);
        if (around >= HTLEFT && around <= HTBOTTOMRIGHT)
            return HTTRANSPARENT;
    }
    const CPoint point = platform::ScreenToClient(GetHWND(), PointFromLParam(lParam));
    UiRect content = platform::GetClientRect(GetHWND());
    content.Deflate(GetShadowCorner());
    if (!platform::IsZoomed(GetHWND()))
        if (const LRESULT border = HitTestBorders(point, content); border != HTNOWHERE)
            return border;

    const UiRect& caption = GetCaptionRect();
    const UiRect band(content.left + caption.left, content.top + caption.top, content.right - caption.right,
                      content.top + caption.bottom);
    if (!band.Contains(point) || TakesClicks(FindControlAt(point)))
        return HTCLIENT;
    return HTCAPTION;
}

// The part of the frame under the point. The shadow outside of it belongs to the client area; nowhere: no border.
LRESULT WindowImplBase::HitTestBorders(CPoint point, const UiRect& content) const
{
    static constexpr LRESULT kBorders[3][3] = {
        {HTTOPLEFT, HTTOP, HTTOPRIGHT},
        {HTLEFT, HTNOWHERE, HTRIGHT},
        {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT},
    };
    const auto third = [](int at, int low, int high) { return at < low ? 0 : at > high ? 2 : 1; };
    const auto border = [&](const UiRect& inside) {
        return kBorders[third(point.y, inside.top, inside.bottom)][third(point.x, inside.left, inside.right)];
    };
    UiRect inside = content;
    inside.Deflate(GetSizeBox());
    UiRect straight = content;
    const int radius = GetRoundCorner().cx / 2;
    straight.Deflate(radius, radius);
    const CPoint nearest(std::clamp(point.x, straight.left, straight.right),
                         std::clamp(point.y, straight.top, straight.bottom));
    const int width = GetSizeBox().left;
    const bool in_corner = width > 0 && radius > 0 && nearest.x != point.x && nearest.y != point.y;
    // A round corner's border lies along its arc.
    const double depth = radius - std::hypot(point.x - nearest.x, point.y - nearest.y);
    const LRESULT part = !in_corner ? border(inside) : depth < width ? border(straight) : HTNOWHERE;
    const bool in_shadow =
        point.x < content.left || point.x > content.right || point.y < content.top || point.y > content.bottom;
    return part != HTNOWHERE && in_shadow ? HTCLIENT : part;
}

LRESULT WindowImplBase::OnGetMinMaxInfo(UINT, WPARAM, LPARAM lParam, bool& handled)
{
    auto& info = *reinterpret_cast<MINMAXINFO*>(lParam);
    const platform::Monitor monitor = platform::MonitorFromWindow(GetHWND());
    const UiRect work_area = monitor.work_area;
    info.ptMaxPosition = work_area.GetTopLeft() - UiRect(monitor.area).GetTopLeft();
    info.ptMaxSize = {work_area.GetWidth(), work_area.GetHeight()};

    const auto limit = [](POINT& track, CSize size) {
        if (size.cx != 0)
            track.x = size.cx;
        if (size.cy != 0)
            track.y = size.cy;
    };
    limit(info.ptMaxTrackSize, GetMaxInfo(true));
    limit(info.ptMinTrackSize, GetLeastSize(*this));
    handled = false;
    return 0;
}

// A size keeps within the limits from the start: the desktop would see to that only when the window has been centred
// by another one. A maximised window on another monitor than the first takes that one's size.
LRESULT WindowImplBase::OnWindowPosChanging(UINT, WPARAM, LPARAM lParam, bool& handled)
{
    handled = false;
    auto& place = *reinterpret_cast<WINDOWPOS*>(lParam);
    const auto limit = [](int length, int least, int most) {
        return std::max(most > 0 ? std::min(length, most) : length, least);
    };
    const CSize least = GetLeastSize(*this);
    place.cx = limit(place.cx, least.cx, GetMaxInfo(true).cx);
    place.cy = limit(place.cy, least.cy, GetMaxInfo(true).cy);
    if (!platform::IsZoomed(GetHWND()) || !(place.flags & SWP_FRAMECHANGED))
        return 0;
    const platform::Monitor monitor = platform::MonitorFromWindow(GetHWND());
    if (monitor.primary)
        return 0;
    const UiRect area = monitor.work_area;
    place.x = area.left;
    place.y = area.top;
    place.cx = area.GetWidth();
    place.cy = area.GetHeight();
    return 0;
}

LRESULT WindowImplBase::OnSize(UINT, WPARAM wParam, LPARAM, bool& handled)
{
    handled = false;
    if (!platform::IsIconic(GetHWND()) && GetRoundCorner() != CSize() && !IsLayeredWindow()) // those are drawn round
        platform::SetRoundCorners(GetHWND(), GetRoundCorner());
    if (GetRoot() && wParam == SIZE_RESTORED)
        ShowMaximizeButton(true);
    return 0;
}

void WindowImplBase::BringToFront()
{
    const HWND window = GetHWND();
    if (!platform::IsWindow(window))
        return;
    if (platform::IsIconic(window)) {
        platform::ShowWindow(window, SW_RESTORE);
        return;
    }
    if (!platform::IsWindowVisible(window))
        platform::ShowWindow(window, SW_SHOW);
    platform::SetForegroundWindow(window);
}

void WindowImplBase::SetTitleText(const std::wstring& text)
{
    platform::SetWindowText(GetHWND(), text);
    GetUIAProvider()->SetTitle(text);
}

// ---- A window has no frame of the system's

LRESULT WindowImplBase::OnNcActivate(UINT, WPARAM wParam, LPARAM, bool& handled)
{
    handled = !platform::IsIconic(GetHWND());
    return wParam == 0 ? 1 : 0;
}

LRESULT WindowImplBase::OnNcCalcSize(UINT, WPARAM, LPARAM, bool&)
{
    return 0;
}

LRESULT WindowImplBase::OnNcPaint(UINT, WPARAM, LPARAM, bool&)
{
    return 0;
}

} // namespace ui
