#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/window/Messages.h"

// What the client and the preview program tell each other. The client starts the program with
//
//     --memory=FILE --mutex=FILE --lang=CODE --h_main=HEXADECIMAL --idx=INDEX
//
// and hands it records through that memory (PreviewMemory.h). Everything else is window messages.

// ---- Between the client's main window and the program's hidden window. The index of the program is added.
inline constexpr UINT UWM_PREVIEW_CHILD = WM_USER + 4000;
inline constexpr int kMostPreviewPrograms = 12; // or its number would be another message's
enum PreviewChildWord : WPARAM {
    PREVIEW_CHILD_WINDOW = 0, // from the program; lParam is its hidden window
    PREVIEW_CHILD_ALIVE = 1,  // to the program, which answers 1
    PREVIEW_CHILD_READY = 2,  // from the program: it has its engine
    PREVIEW_CHILD_QUIT = 3,   // to the program
};

// ---- To the hidden window
inline constexpr UINT UWM_PREVIEW_START = WM_USER + 4012;  // there is a new PreviewStartBlock
inline constexpr UINT UWM_PREVIEW_STOP = WM_USER + 4013;   // also back to the notify window: it cannot go on
inline constexpr UINT UWM_PREVIEW_SHOW = WM_USER + 4014;   // wParam: the video window shows
inline constexpr UINT UWM_PREVIEW_MUTE = WM_USER + 4015;   // wParam: muted
inline constexpr UINT UWM_PREVIEW_ZORDER = WM_USER + 4030; // wParam: the window that the video window goes behind

// ---- To the notify window
inline constexpr UINT UWM_PREVIEW_BUFFERING = WM_USER + 4017;      // wParam 1: the picture stands, 0: it moves
inline constexpr UINT UWM_PREVIEW_ERROR = WM_USER + 4018;          // it failed, or stands for good
inline constexpr UINT UWM_PREVIEW_ANCHOR_CREATED = WM_USER + 4050; // wParam 1; lParam is the video window
inline constexpr UINT UWM_PREVIEW_MUTE_CHANGED = WM_USER + 4051;   // wParam: muted

// Written once, before the program starts.
struct PreviewPlayerInitBlock {
    char logPath[260] = {}; // of the engine; may be empty
    std::int32_t volume = 100;
};

// Written for each preview.
struct PreviewStartBlock {
    HWND notifyWindow = nullptr; // the video window becomes its child
    char url[8182] = {};
    char reserved[2] = {};
    std::int32_t startMs = 0;
    float rate = 1;
    std::int32_t volume = 50;
    std::int32_t mute = 1;
    char uuid[256] = {};
    std::int32_t loopStartMs = -1; // negative: no loop
    std::int32_t loopEndMs = -1;
    std::int32_t previewKind = 0;
    std::int32_t reserved2 = 0;
};

static_assert(sizeof(PreviewPlayerInitBlock) == 264);
static_assert(sizeof(PreviewStartBlock) == 8480 && offsetof(PreviewStartBlock, startMs) == 8192);

// Into a field that holds nothing yet. False, and nothing is written, when the text does not fit with its end.
template <std::size_t Size>
bool FillTextField(char (&field)[Size], std::string_view text)
{
    if (text.size() >= Size)
        return false;
    text.copy(field, text.size());
    return true;
}

template <std::size_t Size>
bool IsTextFieldEnded(const char (&field)[Size])
{
    return field[Size - 1] == 0;
}
