#pragma once

#include <functional>

#include "ZQClient/ui/windows/WindowCover.h"
#include "platform/nbase/WeakCallback.h"

// Dims a window and says that something is being loaded, for as long as this object lives. Answers that are bound
// weakly to it are dropped once nobody waits for them.
class CLoadingCover : public nbase::SupportWeakCallback {
public:
    // With a callback the viewer can give up waiting; it may destroy this object.
    explicit CLoadingCover(HWND window, std::function<void()> on_cancel = {},
                           const wchar_t* text_id = L"STRID_LOADING");
    ~CLoadingCover() override { Dismiss(); }

    explicit operator bool() const { return toast_ != nullptr; }
    // The waiting is over. It goes on dimming, so that the window that was waited for can follow without a flash.
    void Dismiss();

private:
    CWindowCover cover_;
    HWND toast_ = nullptr;
};
