#pragma once

#include "platform/window/Window.h"

namespace platform::x11 {

// A small window with a text that neither takes the focus nor the mouse.
class TextBubble {
public:
    // Beside the place: below it, or above where the monitor ends. Long lines wrap at the width; 0 does not wrap.
    void Show(HWND owner, const std::wstring& text, POINT place, int clearance, int max_width);
    void Hide();
    void ForgetWindow(HWND window); // that the bubble belongs to

private:
    HWND owner_ = nullptr;
    HWND bubble_ = nullptr;
    std::wstring text_;
};

} // namespace platform::x11
