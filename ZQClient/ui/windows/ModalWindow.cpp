/*
 * Runs a window over a disabled one in two ways: ShowModal returns at once and EndModal undoes it,
 * while DoModal stays in a message loop of its own. Each such loop has an entry in one shared
 * list. A posted WM_CLOSE for a listed window isn't dispatched but becomes the result of its loop,
 * so a loop further out ends only after those inside it have returned.
 */
#include "ZQClient/ui/windows/ModalWindow.h"

#include <list>
#include <optional>

#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

struct Loop {
    HWND window = nullptr;
    std::optional<int> result;
};

// A list, because each running loop holds a reference to its entry while inner loops add and
// remove theirs.
std::list<Loop> loops; // those on the stack, the outermost first

// A loop may get the close of a loop further out: it is kept for that one.
bool IsCloseOfLoop(const MSG& message)
{
    if (message.message != WM_CLOSE)
        return false;
    for (Loop& loop : loops) {
        if (loop.window != message.hwnd)
            continue;
        loop.result = static_cast<int>(message.wParam);
        return true;
    }
    return false;
}

// The object of the window may be gone when this returns.
int RunUntilClosed(HWND window)
{
    Loop& loop = loops.emplace_back(Loop{window, {}});
    while (!loop.result && platform::IsWindow(window)) {
        MSG message;
        if (!platform::GetMessage(message)) {
            platform::PostQuitMessage(static_cast<int>(message.wParam)); // the loops further out must end too
            loop.result = 1;                                             // nobody has said yes
            break;
        }
        if (!IsCloseOfLoop(message))
            platform::DispatchMessage(message);
    }
    const int result = loop.result.value_or(0);
    loops.pop_back();
    return result;
}

} // namespace

int CModalWindow::ShowModal(CModalParentWindow* parent)
{
    // Kept so that EndModal gives the input back to the same one that lost it here.
    modal_parent_ = parent;
    if (parent)
        parent->DisableForModal();
    else
        HoldInput(platform::GetParent(GetHWND()));
    platform::ShowWindow(GetHWND(), SW_SHOWNORMAL);
    return 0;
}

int CModalWindow::EndModal()
{
    platform::ShowWindow(GetHWND(), SW_HIDE);
    if (modal_parent_)
        modal_parent_->EnableAfterModal();
    else
        ReleaseInput(platform::GetParent(GetHWND()));
    return 0;
}

int CModalWindow::DoModal(CModalParentWindow* parent)
{
    const HWND parent_window = parent ? platform::GetTopLevel(parent->GetParentHWND()) : nullptr;
    if (parent)
        parent->DisableForModal();
    platform::ShowWindow(GetHWND(), SW_SHOW);
    const int result = RunUntilClosed(GetHWND());
    // Without a parent the handle is null, so this test guards the pointer too. The parent may
    // also be destroyed while the loop runs.
    if (platform::IsWindow(parent_window)) {
        // Enabled before it gets the focus, which a disabled window can't take.
        parent->EnableAfterModal();
        platform::SetFocus(parent_window);
    }
    return result;
}

int CModalWindow::DoModal(HWND parent)
{
    if (!parent)
        parent = platform::GetParent(GetHWND());
    HoldInput(parent);
    platform::ShowWindow(GetHWND(), SW_SHOW);
    platform::ReleaseCapture();
    const int result = RunUntilClosed(GetHWND());
    ReleaseInput(parent);
    platform::SetFocus(parent);
    return result;
}

bool CModalWindow::CancelAll()
{
    // With two loops, the inner one reads both closes: it stores 1 for the outer loop, then 1 for
    // itself. The outer loop ends as soon as it has control again.
    for (const Loop& loop : loops)
        platform::PostMessage(loop.window, WM_CLOSE, 1, 0);
    return !loops.empty();
}
