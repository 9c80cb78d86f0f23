#pragma once

#include <string>

#include "SimplePlayer/preview/PreviewMemory.h"
#include "platform/window/Types.h"

// What the command line has told of the client. Written before there are other threads.
struct SharedPlayerData {
    CPreviewMemory memory;
    int index = 0;
    std::wstring language;
    HWND main_window = nullptr; // the client's
};
