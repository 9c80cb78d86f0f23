#include <glib.h>

#include <atomic>

#include "platform/window/Window.h"

// Serves tasks only, until the windows bring their own loop: these two are then replaced at link time.
namespace platform {

namespace {
std::atomic<bool> quit;
}

[[gnu::weak]] int RunMessageLoop()
{
    while (!quit.exchange(false))
        g_main_context_iteration(nullptr, TRUE);
    return 0;
}

[[gnu::weak]] void PostQuitMessage(int)
{
    quit = true;
    g_main_context_wakeup(nullptr);
}

} // namespace platform
