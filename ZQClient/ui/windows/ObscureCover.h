#pragma once

#include "platform/window/Types.h"

// Dims the main window, which takes no input, for as long as this object lives. Whoever shows a window over the main
// one keeps it with that window (in a member, or in a std::shared_ptr for callbacks): then no path leaves the cover
// behind.
//
//     CObscureCover cover;
//     if (!cover || !CreateWindowLogged(*window, cover.GetOwner(), ...))
//         return false;
class CObscureCover {
public:
    // The next pop-up that waits may come when the cover goes, unless the argument says no.
    explicit CObscureCover(bool show_next_on_hide = true);
    ~CObscureCover() { Lift(); }
    CObscureCover(CObscureCover&& other) noexcept;
    CObscureCover& operator=(CObscureCover&& other) noexcept;

    // False when there is no cover: no main window, or the client ends.
    explicit operator bool() const { return is_up_; }
    HWND GetOwner() const; // for the window that goes over the cover

    // The window over the cover; it gets the system's wish to close.
    void SetWindow(HWND window);
    void Lift();

private:
    bool is_up_ = false;
};
