#pragma once

#include <optional>
#include <string_view>

#include "platform/window/Touch.h"
#include "platform/window/x11/Table.h"

// What the files of this folder ask of each other.
namespace platform::x11 {

// Server.cpp
void SetSecondDisplay(Display* display); // the composer's, which sees to its own loss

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
void PutInputFirst(const XEvent& event); // of the mouse

// Place.cpp
POINT ScreenOrigin(const Record& record);
// Everything that moves or resizes a window ends here: notes it, tells the server if wanted, then the window.
void TakeRectangle(const Record& record, const RECT& next, WINDOWPOS place, bool tell_server);
void SendRectangle(const Record& record); // to the server
void PlaceXWindow(::Window id, const RECT& in_its_parent);
void TellSize(const Record& record);
void TellMove(const Record& record);

// Show.cpp
void Map(const Record& record, bool activate);
void Show(const Record& record, bool activate, LPARAM reason = 0);
void Hide(const Record& record, LPARAM reason = 0);
void Minimize(const Record& record, bool tell_server);
void Unminimize(const Record& record, bool tell_server);
void HideForDestruction(const Record& record);

// Order.cpp
void Raise(const Record& record);
void Restack(const Record& record, HWND insert_after);
void StackPopUps(const Record& head); // those in its frame

// Frames.cpp
Record HeadOf(const Record& record);             // the last of its owners, or itself
void HousePopUp(const Record& record);           // before it is mapped
void KeepMovesFromManager(const Record& record); // after it is unmapped
void SettlePopUps(); // those that reach out of their frame leave it, and come back when they fit
bool IsCausedByRehousing(const XEvent& event);
// The frame has moved so far, and with it those that show in it.
std::vector<Record> CarryPopUps(const Record& head, POINT by);

// WindowManager.cpp
void DescribeToWindowManager(const WindowRecord& window);
void DescribeKind(const WindowRecord& window); // whether it is managed, and above which other
bool ManagerKnows(Atom hint);
bool IsManagedNow(const Record& record);      // the window manager answers for this window
bool IsHeldByManager(const Record& record);   // it is hidden, but the window manager may not have let go of it
void AwaitManager(const Record& record);      // it was asked for something
void PublishLimits(const Record& record);     // asks the window for them
void WriteManagerState(const Record& record); // before the window is mapped
bool TellManagerState(const Record& record);  // what has changed; true when the place follows from the state
void FollowServer(const Record& record);      // somebody else has changed its place or state

// Relations.cpp
bool PlaceForeign(HWND window, int x, int y, int width, int height, UINT flags);
RECT ForeignRect(::Window id);

// Dialogs.cpp
bool TakesKeys(const Record& record);
bool IsOfDialog(const Record& record);   // it or one of its owners lies over all else
bool MayTakeKeys(const Record& record);  // a pop-up only while its window of the desktop is in front
Record FindHolder(const Record& record); // the window of the desktop with the dialog that holds this one from there

// Focus.cpp
void ActivateByClick(const Record& record);
void LeaveFocusOf(const Record& record);  // it is hidden or dies: its owner, or nobody, takes over
void ReturnFocus(const Record& head);     // its pop-ups are back
Record HeadInFront();                     // the window of the desktop that the user works with; none of another program
void ActivateShown(const Record& record); // if it may take the keys; else it gets them with its window
void RenewKeys(const Record& record);     // it has left its frame or gone into it
void ForgetKeys(const Record& record);    // it was minimised
HWND WindowInUse(HWND window);            // whom the user means with this window of the desktop; none when all wait
void HandleFocusEvent(const XFocusChangeEvent& event);

// Mouse.cpp
bool TranslateMouse(XEvent& event, MSG& message);
void ForgetMouse(HWND window);
void TakeMouseFromWindows();
HWND FindTouched(const XEvent& press); // and activates it; none where a contact is only the mouse, or nothing

// Touch.cpp
void WatchTouches(::Window id);
// Some when the event is one of a finger or a pen; it has the form of a mouse event then.
std::optional<PointerInfo> ReadContact(XEvent& event);
bool TranslateContact(XEvent& event, const PointerInfo& info, MSG& message);
void LeaveContactToMouse();
void AbandonContact(); // its end will not come
bool IsFingerDown();   // a grab of the pointer would take it from us

// Drag.cpp
// The user moves or resizes the window from here on; the press is its screen point, or 0.
bool StartDrag(const Record& record, LRESULT hit, LPARAM press);
bool ContinueDrag(const XEvent& event, POINT pointer, bool is_held); // true when the event belongs to a drag
void ForgetDrag(HWND window);

// Keyboard.cpp
bool IsKeyUsedUp(XKeyEvent& event, const std::wstring& text); // by the listener
bool TranslateKey(XKeyEvent& event, const std::wstring& text, MSG& message);
void RefreshKeyboard(XMappingEvent& event);
void SetModifiers(unsigned state);
void ReleaseAllKeys();
void ForgetReleasedKeys(); // while no window had the keys
WPARAM HeldKeys();         // MK_ flags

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
void ShapeAnew(const Record& record);        // WS_EX_TRANSPARENT came or went, or its frame

// Others
void ForgetTooltip(HWND window);
void HandleSelectionEvent(XEvent& event);
void ForgetMonitors();                       // until somebody asks: each window has to be asked for its strip
void FollowScreen();                         // it has another size
void FitWindows();                           // into it, once the window manager has placed them
void FetchFromOutside(const Record& record); // if most of it is there: a panel may cover the rest
void ForgetTrayIcons(HWND window);
bool PostForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool SendForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam, std::string_view bytes, int milliseconds,
                 LRESULT* result);
bool TakesMessages(HWND window); // it belongs to a process that knows this channel
std::string ChannelName();       // where other processes reach this one; empty when there is none

} // namespace platform::x11
