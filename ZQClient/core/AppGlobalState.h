#pragma once

#include <atomic>

#include "platform/window/Types.h"

// What several parts of the client share without knowing one another.
struct AppGlobalState {
    std::atomic<bool> quitting = false; // set once; answers are dropped and downloads stop from then on
    int preview_counter = 0;            // the number of the next preview
};

inline AppGlobalState& GetAppGlobalState()
{
    static AppGlobalState& state = *new AppGlobalState;
    return state;
}
