#pragma once

#include <string_view>

#include "platform/window/x11/Table.h"

// What the files of this folder ask of each other.
namespace platform::x11 {

// Loop.cpp
void BecomeUiThread();
bool IsUiThread();
void SetReachable(HWND window, bool reachable); // for PostMessage and SendMessage; drops what waits for it
bool IsReachable(HWND window);
void KillTimers(HWND window);
// Once, on the UI thread. The result stops it again.
unsigned RunLater(int milliseconds, std::function<void()> function);
void StopLater(unsigned& source);

// Events.cpp
void WatchConnection();
void HandleEvent(XEvent& event); // all but input, which waits for the loop
bool TakeInput(MSG& message);

// Place.cpp
POINT ScreenOrigin(const Record& record);
// Everything that moves or resizes a window ends here: notes it, tells the server if wanted, then the window.
void TakeRectangle(const Record& record, const RECT& next, WINDOWPOS place, bool tell_server);
void TellSize(const Record& record);
void TellMove(const Record& record);

// Show.cpp
void Show(const Record& record, bool activate, LPARAM reason = 0);
void Hide(const Record& record, LPARAM reason = 0);
void Minimize(const Record& record, bool tell_server);
void Unminimize(const Record& record, bool tell_server);
void HideForDestruction(const Record& record);

// Order.cpp
void Raise(const Record& record);
void Restack(const Record& record, HWND insert_after);

// WindowManager.cpp
bool IsManagedNow(const Record& record); // the window manager answers for this window
void AwaitManager(const Record& record); // it was asked for something
void ChangeManagerState(const Record& record, bool on, Atom first, Atom second = NoXid);
void WriteManagerState(const Record& record); // before the window is mapped
void TellFullScreen(const Record& record);    // if that has changed
void ReadPlace(const Record& record);         // the server has moved or resized it
void ReadState(const Record& record);         // the window manager has minimised or maximised it

// Relations.cpp
bool PlaceForeign(HWND window, int x, int y, int width, int height, UINT flags);
RECT ForeignRect(::Window id);

// Focus.cpp
void ActivateByClick(const Record& record);
void LeaveFocusOf(const Record& record); // it is hidden or dies: its owner, or nobody, takes over
void HandleFocusEvent(const XFocusChangeEvent& event);

// Mouse.cpp
bool TranslateMouse(XEvent& event, MSG& message);
void ForgetMouse(HWND window);
// The user moves or resizes the window from here on; the press is its screen point, or 0.
bool StartDrag(const Record& record, LRESULT hit, LPARAM press);

// Keyboard.cpp
bool TranslateKey(XKeyEvent& event, const std::wstring& text, MSG& message);
void RefreshKeyboard(XMappingEvent& event);
void SetModifiers(unsigned state);
void ReleaseAllKeys();
WPARAM HeldKeys(); // MK_ flags

// InputMethod.cpp
bool FilterForInputMethod(XEvent& event); // true when the input method has taken it
void FocusInputMethod(HWND window);
void ForgetInputMethod(HWND window);
std::wstring LookUpText(XKeyEvent& event, HWND window); // that this key press writes

// Painting.cpp
bool TakePaint(MSG& message, bool idle);
void FinishPaint(const Record& record, unsigned invalidations);
unsigned InvalidationCount();
void ForgetPainting(const Record& record);
void RefreshShapes();                        // the compositor came or went
void ShapeForChildren(const Record& record); // one of them moved, came or went
void ShapeForMouse(const Record& record);    // WS_EX_TRANSPARENT came or went

// Others
void ForgetTooltip(HWND window);
void HandleSelectionEvent(XEvent& event);
void ReadMonitors();
void ForgetTrayIcons(HWND window);
bool PostForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool SendForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam, std::string_view bytes, int milliseconds,
                 LRESULT* result);
bool TakesMessages(HWND window); // it belongs to a process that knows this channel
std::string ChannelName();       // where other processes reach this one; empty when there is none

} // namespace platform::x11
