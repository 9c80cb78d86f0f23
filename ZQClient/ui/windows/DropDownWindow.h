#pragma once

#include "uikit/core/WindowImplBase.h"

// Where a list opens from a button: under it, or above it where the screen has more room, and no higher than that room.
// Its middle is the button's as far as the sides of the room allow.
ui::UiRect PlaceList(const ui::UiRect& button, ui::CSize size, const ui::UiRect& room);

// A pop-up under a button. It stays while the mouse is over either, and hides a moment after it has left both; opened
// by a key it stays until Esc or a click elsewhere. Whoever has pressed the button has the keyboard in here. Made once
// with new, it lives as long as the button's window. One shows at a time.
class CDropDownWindow : public ui::WindowImplBase {
public:
    // Makes the native window, so that it can be filled before it shows. True when that exists.
    bool Prepare(const ui::Control& button);
    // Under the button's middle, as far as it fits into the button's window and the screen, or above it. Again after a
    // change of size.
    bool ShowUnder(const ui::Control& button);
    void Hide();
    bool IsShown() const;
    static CDropDownWindow* GetShown();

    std::wstring GetSkinFolder() const override { return L"main"; }

protected:
    virtual void OnHidden() {}
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    int linger_ = 500; // milliseconds

private:
    bool IsMouseNear() const;
    void WatchMouse();

    ui::UiRect button_; // on the screen
    ui::UiRect owner_;
    bool follows_mouse_ = false;
    int away_ = 0; // milliseconds
};
