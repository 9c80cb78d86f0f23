#pragma once

#include <optional>

#include "ZQClient/ui/windows/ObscureCover.h"

class CModalParentWindow;

// Dims a window, which takes no input, for as long as this object lives: the main window (with the cover that the
// pop-up queue knows of), the player or a dialog. Several may lie over the same one.
class CWindowCover {
public:
    // No window means the main one; a child stands for its top-level window.
    // The modal parent is disabled and enabled with that window, as long as it exists.
    explicit CWindowCover(HWND window, bool dims = true, bool show_next_on_hide = true,
                          CModalParentWindow* modal_parent = nullptr);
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
    CModalParentWindow* modal_parent_ = nullptr;
    std::optional<CObscureCover> main_cover_;
    HWND own_cover_ = nullptr;
};
