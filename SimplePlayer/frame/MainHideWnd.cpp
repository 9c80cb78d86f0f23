/*
 * Answers the client's window messages on behalf of the preview program. InitWindow reads the
 * settings from the shared memory, tells the client this window's handle and then creates the
 * stage. A start message makes it read a new block from that memory, while the other commands
 * carry all they need in wParam. Until the stage exists, commands only reach the base class.
 */
#include "SimplePlayer/frame/MainHideWnd.h"

#include <glog/logging.h>

#include <cerrno>

void CMainHideWnd::InitWindow()
{
    PreviewPlayerInitBlock settings;
    if (!ReadSettings(settings)) {
        PostMessage(WM_CLOSE);
        return;
    }
    platform::AllowForeignMessages(UWM_PREVIEW_CHILD, UWM_PREVIEW_ZORDER);
    platform::PostMessage(client_.main_window, ChildMessage(), PREVIEW_CHILD_WINDOW,
                          reinterpret_cast<LPARAM>(GetHWND()));
    // The callback runs on the engine's thread, so it holds copies of the handle and the message
    // number and uses no member.
    stage_.emplace(uthread::PLAYER, settings, true, [window = client_.main_window, message = ChildMessage()] {
        platform::PostMessage(window, message, PREVIEW_CHILD_READY, 0);
    });
}

bool CMainHideWnd::ReadSettings(PreviewPlayerInitBlock& settings)
{
    if (!client_.memory.Read(settings)) {
        // Saved first, because logging may change errno.
        const int error = errno;
        LOG(ERROR) << "CMainHideWnd::InitWindow SimplePlayer Init Failed: share memory data get failed. error code="
                   << error;
        return false;
    }
    if (IsTextFieldEnded(settings.logPath))
        return true;
    // The path has no terminator in this case, so the view is bounded to 259 characters instead of
    // being read as a C string.
    LOG(ERROR) << "CMainHideWnd::InitWindow SimplePlayer Init Failed: share memory data content error. data: volume="
               << settings.volume << " log path=" << std::string_view(settings.logPath, sizeof settings.logPath - 1);
    return false;
}

LRESULT CMainHideWnd::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == ChildMessage()) {
        if (wParam == PREVIEW_CHILD_QUIT)
            PostMessage(WM_CLOSE);
        return wParam == PREVIEW_CHILD_ALIVE;
    }
    if (stage_ && message == UWM_PREVIEW_START)
        OnStartPreview();
    else if (stage_)
        stage_->HandleCommand(message, wParam);
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}

void CMainHideWnd::OnStartPreview()
{
    PreviewStartBlock preview;
    if (client_.memory.Read(preview))
        stage_->OnStartPreview(preview);
    else
        PLOG(ERROR) << "CMainHideWnd::OnStartPreview the client holds the mutex";
}

void CMainHideWnd::OnFinalMessage(HWND window)
{
    WindowImplBase::OnFinalMessage(window);
    platform::PostQuitMessage(0);
}
