#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/nbase/WeakCallback.h"
#include "platform/window/Messages.h"
#include "platform/window/Types.h"

using cairo_surface_t = struct _cairo_surface;

// Native windows over X11. The table of windows in this process is the truth for place, visibility, focus and
// state: a call has done its work when it returns, messages that it causes are delivered inside it, and X events
// only reconcile. Everything belongs to the UI thread unless it says "any thread". Every call bears a null or
// dead handle and then does nothing.
//
// A window is frameless: its client area is the whole window.
namespace platform {

// ---- The display

// Connects to the X server. False without one; message-only windows, timers and tasks still work. Called by the first
// window too.
bool OpenDisplay();
// For a program that is nothing without windows: where there is no X server it says so on stderr and ends with code 1.
void RequireDisplay();
bool HasCompositor();
// Called when the X server has gone; the message loop then ends by itself.
void SetDisplayLostHandler(std::function<void()> handler);

// ---- Creation

using WindowProcedure = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// What lies at some point of a window and is one thing to the viewer, such as a button.
struct ClickTarget {
    nbase::WeakFlag object;
    RECT place; // in the window
};

struct WindowClass {
    std::wstring name;                   // other processes find the window by it
    WindowProcedure procedure = nullptr; // none: DefaultWindowProcedure
    bool double_clicks = false;          // the second press comes as WM_LBUTTONDBLCLK instead of WM_LBUTTONDOWN
    // At a screen point; an empty one where nothing hears a press now. None: the window is one thing.
    ClickTarget (*find)(HWND window, POINT place) = nullptr;
};

// Delivers WM_NCCREATE and WM_CREATE before it returns; both carry a CREATESTRUCT. A WM_CREATE that answers -1
// destroys the window again. With WS_CHILD the window lies inside its parent; otherwise the parent's top-level
// window becomes its owner: it stays above its owner, hides when that is minimised and dies with it.
// WS_EX_LAYERED counts only here. A pop-up with an owner and WS_EX_TOOLWINDOW is a drop-down: the window manager does
// not know it, its owner keeps the active look, and a click elsewhere takes the focus from it.
HWND CreateWindow(const WindowClass& window_class, const std::wstring& title, UINT style, UINT extended_style,
                  const RECT& rectangle, HWND parent, void* creation_data);
// Why the last CreateWindow of this process gave none; never 0 then.
int LastCreateError();

// Children and owned windows go first; WM_NCDESTROY is the last message. Synchronous.
bool DestroyWindow(HWND window);
// Any thread, and any window of the session.
bool IsWindow(HWND window);

// What a window does with a message that its own procedure leaves alone.
LRESULT DefaultWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// One pointer of the caller's for each window.
void SetWindowData(HWND window, void* data);
void* GetWindowData(HWND window);

// ---- State

UINT GetWindowStyle(HWND window);
void SetWindowStyle(HWND window, UINT style);
UINT GetWindowExtendedStyle(HWND window);
void SetWindowExtendedStyle(HWND window, UINT style);

bool ShowWindow(HWND window, int command); // an SW_ value; returns whether it was visible before
bool IsWindowVisible(HWND window);         // with all its parents
bool IsIconic(HWND window);
bool IsZoomed(HWND window);
bool EnableWindow(HWND window, bool enable); // a disabled window and its children get no input
bool IsWindowEnabled(HWND window);

void SetWindowText(HWND window, const std::wstring& text);
std::wstring GetWindowText(HWND window);
void SetWindowIcon(HWND window, const std::string& picture_file);
// The window is cut to a rectangle with such corners (width and height of the corner's ellipse); 0 x 0 lifts it.
void SetRoundCorners(HWND window, SIZE ellipse);

// ---- Place, order and relations

bool SetWindowPos(HWND window, HWND insert_after, int x, int y, int width, int height, UINT flags);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint);
RECT GetWindowRect(HWND window); // screen; empty without a window
RECT GetClientRect(HWND window); // begins at 0, 0
RECT GetNormalRect(HWND window); // what a maximised or minimised window is restored to
POINT ScreenToClient(HWND window, POINT point);
POINT ClientToScreen(HWND window, POINT point);
HWND WindowFromPoint(POINT screen_point);

HWND GetParent(HWND window);      // the parent of a child, the owner of a pop-up
HWND GetOwner(HWND window);       // none for a child
HWND GetTopLevel(HWND window);    // the window itself or the top of its parents
HWND GetFirstChild(HWND window);  // front-most first; also children that another library made
HWND GetNextSibling(HWND window); // the next one below

// ---- Focus and activation

HWND SetFocus(HWND window); // WM_KILLFOCUS and WM_SETFOCUS are delivered inside; returns who had it
HWND GetFocus();
bool SetForegroundWindow(HWND window);
HWND GetForegroundWindow(); // none while another program is in front
void SetActiveWindow(HWND window);
void BringWindowToTop(HWND window);

// ---- Messages

// Runs the window's procedure and returns its result. From another thread the caller waits until the UI thread has
// handled it, also inside a nested loop; 0 when the window dies or the loop ends meanwhile.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// Called for a posted message that nobody will get, because its window died first.
using DroppedMessage = void (*)(WPARAM wParam, LPARAM lParam);

// Any thread; never blocks. Messages come in the order in which they were posted; false for a dead window (dropped is
// called then too). A window of another process of the same user takes only the messages that it has allowed.
bool PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DroppedMessage dropped = nullptr);

// To a window of this or another process, for at most so long. On time-out the message still arrives later.
bool SendMessageTimeout(HWND window, UINT message, WPARAM wParam, LPARAM lParam, int milliseconds, LRESULT* result);
// Sends WM_COPYDATA: the bytes are copied to the other process.
bool SendCopyData(HWND window, HWND sender, const COPYDATASTRUCT& data, int milliseconds, LRESULT* result);
// Messages that windows of this process take from other processes of the same user; WM_COPYDATA is always one. All
// others, and everything from another user, are dropped.
void AllowForeignMessages(UINT first, UINT last);
// A top-level window of any process of this session; an empty title fits all.
HWND FindWindow(const std::wstring& class_name, const std::wstring& title);

// Timers are periodic until killed; setting one again restarts it. They die with their window.
void SetTimer(HWND window, std::uintptr_t id, int milliseconds);
void KillTimer(HWND window, std::uintptr_t id);

// ---- The loop

// Waits for the next posted message, input or paint. Tasks, timers and sent messages run meanwhile, so every loop
// built on this keeps the whole program alive. False for WM_QUIT.
bool GetMessage(MSG& message);
LRESULT DispatchMessage(const MSG& message);
// Until WM_QUIT; returns its result.
int RunMessageLoop();
// Any thread: the UI loop ends once its queue is empty.
void PostQuitMessage(int result);
// Makes a GetMessage that waits look again at what its loop waits for; it then returns WM_NULL.
void WakeMessageLoop();

// ---- Painting

void InvalidateRect(HWND window, const RECT* rectangle); // none: the whole window. One WM_PAINT takes the union
RECT GetUpdateRect(HWND window);
void ValidateWindow(HWND window);
void UpdateWindow(HWND window); // paints now what is invalid

// Shows this part of the picture, whose size is the client area's (ARGB32, premultiplied). A layered window is shown
// with the picture's alpha times the constant one and lets the mouse through where it is empty; others are opaque.
void PresentSurface(HWND window, cairo_surface_t* picture, const RECT& part, std::uint8_t alpha = 255);

// ---- Input

void SetCapture(HWND window);
void ReleaseCapture();
HWND GetCapture();
// In its window the next press is not judged by the last one: that began a stroke, or the viewer has scrolled since.
void ForgetPress();
// For half a second a press there concerns nobody: it was meant for what has just gone from there by itself.
void IgnorePresses(const RECT& place);

// One WM_MOUSEHOVER after the pointer has rested so long, and one WM_MOUSELEAVE; each must be asked for again.
void TrackMouseLeave(HWND window);
void TrackMouseHover(HWND window, int milliseconds = 400);

POINT GetCursorPos();
bool IsKeyDown(int key);     // as of the message that is handled now
bool IsKeyDownNow(int key);  // as of this moment
int MillisecondsSinceKey();  // since one was last pressed in a window of this program, also for an input method
int MillisecondsSinceMove(); // of the pointer over a window of this program
std::uint32_t GetTickCount();

enum class Cursor { Arrow, Hand, Text, SizeHorizontal, SizeVertical, SizeFalling, SizeRising, SizeAll, Wait, Hidden };
void SetCursor(Cursor cursor);

void SetClipboardText(const std::wstring& text);
std::wstring GetClipboardText(); // waits a short while for the program that owns it
// What was selected last on this desktop. The middle button pastes it.
void SetSelectedText(const std::wstring& text);
std::wstring GetSelectedText();

// Unfinished text stands in a bubble of its own at this client point, between WM_IME_STARTCOMPOSITION and
// WM_IME_ENDCOMPOSITION; what is committed comes as WM_CHAR.
void SetInputMethodEnabled(HWND window, bool enabled);
void SetInputMethodPosition(HWND window, POINT caret, int line_height);

// One for each window; a new text replaces the old one. Line breaks are kept, long lines wrap at the width.
void ShowTooltip(HWND window, const std::wstring& text, int max_width);
void HideTooltip(HWND window);

// ---- Monitors

struct Monitor {
    RECT area;
    RECT work_area; // without panels; the same as the area when there is no window manager
    bool primary = false;
};

const std::vector<Monitor>& Monitors(); // at least one
Monitor MonitorFromWindow(HWND window); // the nearest; the primary one without a window
Monitor MonitorFromPoint(POINT point);  // the nearest

// ---- Tray icon

struct TrayMenuEntry {
    std::wstring text;
    std::function<void()> choose;
};

// Mouse messages of the icon come as `message` to the window: wParam is the id, lParam WM_LBUTTONUP and so on. Many a
// tray shows the menu by itself instead of sending WM_RBUTTONUP, or by each click: it begins there with `tip`, which
// sends WM_LBUTTONUP. The icon shows as soon as there is a tray.
void AddTrayIcon(HWND window, UINT id, UINT message, const std::string& picture_file, const std::wstring& tip,
                 const std::vector<TrayMenuEntry>& menu);
void RemoveTrayIcon(HWND window, UINT id);

} // namespace platform
