#include "ZQClient/ui/windows/Uninvited.h"

#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/LoadingToastWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WeakCallback.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Dialogs.h"
#include "platform/window/Window.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/core/TimerQueue.h"

namespace {

using namespace std::chrono_literals;

constexpr int kPauseInTyping = 3000; // milliseconds
constexpr auto kUntilNextLook = 1s;
constexpr auto kDeafFor = 500ms;
constexpr int kOnItsWay = 1000; // milliseconds in which a hand that has come clicks
constexpr int kStaysOn = 2000;

bool is_uninvited = false;

// No dialog has its input, and nothing dims it.
bool IsFree(HWND window)
{
    CMainInterface* main = GetMainInterface();
    const HWND cover = main && main->GetHWND() == window ? main->GetObscureCoverHwnd() : nullptr;
    return platform::IsWindowEnabled(window) && !platform::IsWindowVisible(cover);
}

bool IsSeen(HWND window)
{
    return IsOnScreen(window) && IsFree(window);
}

// Nothing of the client lies over it, as the main window does over the player when it is clicked.
bool IsOnTop(HWND window)
{
    const bool stays_on_top = platform::GetWindowExtendedStyle(platform::GetTopLevel(window)) & WS_EX_TOPMOST;
    return IsInFront(window) || (stays_on_top && IsOnScreen(window));
}

// A scroll bar, a seek bar, a window, a selection: what comes now would end that.
bool IsDragging()
{
    return platform::IsKeyDownNow(VK_LBUTTON);
}

// Whoever has the caret in a field goes on typing after any pause.
bool IsInField()
{
    const ui::Window* window = ui::Window::FromHandle(platform::GetFocus());
    return window && dynamic_cast<ui::RichEdit*>(window->GetFocusControl());
}

void ShowWhen(bool (*may_show)(HWND), HWND over, std::function<void()> show)
{
    if (!platform::IsWindow(over) || nbase::IsExpired(show))
        return;
    if (may_show(over) && !IsDragging())
        return ShowByItself(show);
    nbase::PostDelayedTaskToThread(
        uthread::UI, [=] { ShowWhen(may_show, over, show); }, kUntilNextLook);
}

} // namespace

bool IsOnScreen(HWND window)
{
    return platform::IsWindowVisible(window) && !platform::IsIconic(platform::GetTopLevel(window));
}

bool IsInFront(HWND window)
{
    return IsOnScreen(window) && BelongsTo(platform::GetForegroundWindow(), platform::GetTopLevel(window));
}

bool MayInterrupt(HWND window)
{
    return IsInFront(window) && IsFree(window) && !CDropDownWindow::GetShown() && !IsInField() &&
           platform::MillisecondsSinceKey() >= kPauseInTyping && !IsDragging();
}

bool IsViewerHere()
{
    const HWND front = platform::GetForegroundWindow();
    return front && !IsLoadingToast(platform::GetDialogOver(GetFamilyHead(front))) &&
           platform::MillisecondsSinceKey() >= kPauseInTyping;
}

void ShowByItself(const std::function<void()>& show)
{
    const bool before = std::exchange(is_uninvited, true);
    show();
    is_uninvited = before;
}

void ShowUninvited(HWND over, std::function<void()> show)
{
    ShowWhen(MayInterrupt, over, std::move(show));
}

void ShowOnceSeen(HWND over, std::function<void()> show)
{
    ShowWhen(IsSeen, over, std::move(show));
}

void ShowOnceOnTop(HWND window, std::function<void()> show)
{
    ShowWhen(IsOnTop, window, std::move(show));
}

void ShowOnceLetGo(HWND window, std::function<void()> show)
{
    ShowWhen([](HWND) { return true; }, window, std::move(show));
}

void ShowOnceHere(std::function<void()> show)
{
    if (CMainInterface* main = GetMainInterface())
        ShowWhen([](HWND) { return IsViewerHere(); }, main->GetHWND(), std::move(show));
}

bool IsUninvited()
{
    return is_uninvited;
}

void EndAfter(ui::Window& window, int milliseconds, std::function<void()> end)
{
    ui::TimerQueue::Instance()->AddTimer(
        window.GetWeakFlag(), [&window, end = std::move(end)] { EndByItself(window, end); },
        static_cast<unsigned>(milliseconds));
}

void EndByItself(ui::Window& window, std::function<void()> end)
{
    if (nbase::IsExpired(end))
        return;
    const HWND handle = window.GetHWND();
    const bool is_held = !platform::IsWindowEnabled(handle); // by a dialog over it, which would go with it
    if (is_held || (platform::IsWindowVisible(handle) && !MayGo(GetContentRect(handle))))
        return EndAfter(window, kStaysOn, std::move(end));
    end();
}

bool MayGo(const ui::UiRect& place)
{
    if (platform::MillisecondsSinceMove() < kOnItsWay && place.Contains(platform::GetCursorPos()))
        return false;
    platform::IgnorePresses(place);
    return true;
}

void HoldClicks(HWND window)
{
    if (IsUninvited() && platform::IsWindowVisible(window))
        ui::Window::FromHandle(window)->BeDeafFor(kDeafFor);
}

void HoldClicks(ui::Box& part)
{
    part.SetMouseChildEnabled(false);
    ui::TimerQueue::Instance()->AddTimer(
        part.GetWeakFlag(), [&part] { part.SetMouseChildEnabled(true); }, static_cast<unsigned>(kDeafFor / 1ms));
}
