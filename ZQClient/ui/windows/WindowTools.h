#pragma once

#include <string>

#include "platform/window/Types.h"
#include "uikit/controls/Label.h"
#include "uikit/core/Window.h"

// What the makers of windows share.

// The styles of a window over another one; it has no frame and is drawn with its own alpha.
inline constexpr UINT kPopupStyle = 0x84000000;       // WS_POPUP | WS_CLIPSIBLINGS
inline constexpr UINT kPopupParentStyle = 0x82000000; // WS_POPUP | WS_CLIPCHILDREN

// Creates the native window of a window that was made with new; on failure it says so in the log. The object can be
// used either way: without a native window it does nothing.
bool CreateWindowLogged(ui::Window& window, HWND parent, const std::wstring& name, UINT style, const char* caller,
                        bool layered = true);

// A window takes no input while anybody holds it. Each Hold needs its Release.
void HoldInput(HWND window);
void ReleaseInput(HWND window);

// For code that asks for places before the next paint.
void LayOutNow(ui::Window& window);

// The size of the label's text in lines of at most this width. The label is as large as its text from then on.
ui::CSize FitLabelToText(ui::Label& label, int width);

// True for the window itself, its children and its pop-ups.
bool BelongsTo(HWND window, HWND owner);
// The main window or the player, for whatever belongs to it.
HWND GetFamilyHead(HWND window);
// Where a window is on the screen without its shadow, and where a control is.
ui::UiRect GetContentRect(HWND window);
ui::UiRect GetScreenRect(const ui::Control& control);
// How many pixels lie between a control and what its window shows; more than any list is long when the viewer sees none
// of it.
int DistanceFromView(const ui::Control& control);

// True while the mouse is over the window; its edges count.
bool IsMouseOverWindow(HWND window);
bool IsMouseOver(const ui::Control& control); // whatever lies between
