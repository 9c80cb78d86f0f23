#pragma once

#include "ZQClient/core/InterfaceComponent.h"
#include "uikit/core/Geometry.h"

class CHoverPopAlbumBox;
namespace ui {
class Control;
}

inline constexpr ui::CSize kHoverPopupSize{300, 389};

// The window with the enlarged card, as the cards under it know it.
class CHoverPopup {
public:
    virtual CHoverPopAlbumBox* GetCard() = 0; // none when its layout is broken
    // Not while the viewer does something else: holds a button, or works in another window.
    virtual bool MayOpenOver(const ui::Control& poster) = 0;
    // At that place of the screen. It hides by itself when the mouse or the poster goes away.
    virtual void OpenOver(ui::Control& poster, ui::UiRect place) = 0;
    virtual void HideIfLeft() = 0;

protected:
    ~CHoverPopup() = default;
};

// Registered as "hover_pop".
class CHoverPopInterface : public CInterface {
public:
    // The one for the top-level window of that window; none when it cannot be made.
    virtual CHoverPopup* CreateHoverPopAlbumWindow(HWND host) = 0;
    virtual CHoverPopup* FindHoverPopAlbumWindow(HWND host) = 0;
};

// Where the pop-up lies over a card of a row that wide: in its middle, but flush with a card at either end.
inline ui::UiRect PlaceHoverPopup(ui::UiRect card, ui::UiRect row)
{
    const int overhang = kHoverPopupSize.cx - card.GetWidth();
    int left = card.left - overhang / 2;
    if (!row.IsEmpty() && card.left - row.left < card.GetWidth())
        left = card.left;
    else if (!row.IsEmpty() && row.right - card.right < card.GetWidth())
        left = card.left - overhang;
    return {{left, card.top - (kHoverPopupSize.cy - card.GetHeight()) / 2}, kHoverPopupSize};
}
