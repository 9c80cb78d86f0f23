/*
 * Provides what window tests stand on: a desktop, the UI resources and an owner window that others
 * open over. The desktop and the resources are set up once for the whole program, while the owner
 * window comes and goes with each Shell. Soon puts a step into the timer queue, for cases whose
 * next call runs a loop of its own.
 */
#pragma once

#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"
#include "uikit/controls/Control.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/core/UiResources.h"
#include "utility/FileSystem.h"

// A desktop with a plain window of 800 x 600 that others open over.
class Shell {
public:
    Shell()
    {
        Screen();
        // The static makes the resources start with the first Shell only, however many the cases
        // build.
        static const bool started = [] {
            ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/",
                                     CreateSharedControl, false, L"themes/default", L"lang/en");
            return true;
        }();
        (void)started;
        auto* window = new CNothingWindow(CNothingWindow::MainCover);
        CreateWindowLogged(*window, nullptr, L"owner", kPopupStyle, "Shell");
        owner = window->GetHWND();
        // The window covers 100 to 900 across and 100 to 700 down. Cases click and measure by
        // these numbers, so they change together.
        platform::SetWindowPos(owner, nullptr, 100, 100, 800, 600, SWP_SHOWWINDOW);
    }
    ~Shell() { platform::DestroyWindow(owner); }

    static desktop::Desktop& Screen()
    {
        static auto& screen = *new desktop::Desktop; // outlives a UI thread
        return screen;
    }

    HWND owner = nullptr;
};

// Runs the step as soon as the loop runs.
inline void Soon(int milliseconds, std::function<void()> step)
{
    // The flag lives as long as the program, so a step still runs when its case is over. What it
    // captures by reference must last until then.
    static nbase::WeakCallbackFlag flag;
    ui::TimerQueue::Instance()->AddTimer(flag.GetWeakFlag(), std::move(step), static_cast<unsigned>(milliseconds));
}
