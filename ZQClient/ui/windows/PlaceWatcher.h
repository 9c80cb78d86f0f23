#pragma once

#include <functional>

#include "uikit/core/Window.h"

// Tells, for as long as it lives, when another window has got a new place or size.
class CPlaceWatcher : private ui::IUIMessageFilter {
public:
    CPlaceWatcher() = default;
    ~CPlaceWatcher() override { Stop(); }
    CPlaceWatcher(const CPlaceWatcher&) = delete;
    CPlaceWatcher& operator=(const CPlaceWatcher&) = delete;

    void Watch(HWND window, std::function<void()> on_change);
    void Stop();

private:
    LRESULT MessageHandler(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    HWND window_ = nullptr;
    ui::UiRect place_;
    std::function<void()> on_change_;
};
