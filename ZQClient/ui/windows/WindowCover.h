#pragma once

#include <optional>

#include "ZQClient/ui/windows/ObscureCover.h"
#include "uikit/core/Ref.h"

class CNothingWindow;

// Dims a window, which takes no input, for as long as this object lives: the main window (with the cover that the
// pop-up queue knows of), the player or a dialog. Where a dialog holds that window already, this lies over the dialog.
class CWindowCover {
public:
    // No window means the main one; a child stands for its top-level window.
    explicit CWindowCover(HWND window, bool show_next_on_hide = true);
    ~CWindowCover();
    CWindowCover(const CWindowCover&) = delete;
    CWindowCover& operator=(const CWindowCover&) = delete;

    explicit operator bool() const { return owner_ != nullptr; } // false: no such window, or the client ends
    HWND GetCovered() const { return covered_; }
    HWND GetOwner() const { return owner_; } // for the window that goes over the cover

    void SetWindow(HWND window); // the one over the cover; it gets the system's wish to close
    void GiveInputBack();        // before the end, while it still dims

private:
    HWND covered_ = nullptr;
    HWND owner_ = nullptr;
    HWND focus_before_ = nullptr;
    bool holds_input_ = false;
    std::optional<CObscureCover> main_cover_;
    ui::Ref<CNothingWindow> own_cover_;
};
