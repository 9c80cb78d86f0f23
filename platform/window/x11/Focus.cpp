#include "platform/window/Dialogs.h"
#include "platform/window/x11/Subjects.h"

// Who gets the keys. X knows only which top-level window has them; which of our windows inside it, or which
// pop-up in its frame or drop-down above it, is our own affair.
namespace platform {

using namespace x11;

namespace {

HWND focus = nullptr;
HWND active = nullptr;     // a top-level window
bool in_front = false;     // the active window is the one that the user works with
HWND key_holder = nullptr; // the top-level window that the server sends keys to
HWND asked_for = nullptr;  // which one we want there
std::int64_t asked_until = 0;
bool is_answered = true;                 // it has had the keys since
constexpr int FocusPatience = 500;       // milliseconds for the window manager
constexpr int LongFocusPatience = 10000; // as long as it has given them to nobody
unsigned verification = 0;               // waits until the window manager has made up its mind

bool IsInside(HWND window, HWND ancestor)
{
    for (; window; window = Find(window) && Find(window)->IsChild() ? GetParent(window) : nullptr) {
        if (window == ancestor)
            return true;
    }
    return false;
}

// Only what the window manager knows has the keys of the X server; it keeps them for its pop-ups.
HWND KeyHolder(HWND window)
{
    Record record = Find(window);
    while (record && !record->managed && record->owner)
        record = Find(record->owner);
    return record ? record->handle : nullptr;
}

void MoveFocus(HWND window)
{
    const HWND before = focus;
    if (before == window)
        return;
    focus = window;
    FocusInputMethod(window);
    if (before)
        SendMessage(before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(window), 0);
    if (window && focus == window)
        SendMessage(window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before), 0);
}

void Activate(HWND window, int how)
{
    const HWND before = active;
    if (before == window)
        return;
    active = window;
    const Record record = Find(window);
    if (record && !record->drop_down && !HeadOf(record)->Has(WS_MINIMIZE))
        HeadOf(record)->last_active = window;
    if (before) {
        SendMessage(before, WM_NCACTIVATE, WA_INACTIVE, 0);
        SendMessage(before, WM_ACTIVATE, WA_INACTIVE, reinterpret_cast<LPARAM>(window));
    }
    if (!window || active != window)
        return;
    SendMessage(window, WM_NCACTIVATE, WA_ACTIVE, 0);
    SendMessage(window, WM_ACTIVATE, static_cast<WPARAM>(how), reinterpret_cast<LPARAM>(before));
    // The handler may have given the focus to a window of its choice.
    if (active == window && !IsInside(focus, window))
        MoveFocus(window);
}

void LoseForeground()
{
    in_front = false;
    ReleaseAllKeys();
    Activate(nullptr, WA_INACTIVE);
    if (!active)
        MoveFocus(nullptr);
}

// It gets them when its window of the desktop does.
void AwaitKeys(const Record& record)
{
    if (!record->drop_down)
        HeadOf(record)->last_active = record->handle;
}

void VerifySoon(int milliseconds);

void AskForKeys(HWND window)
{
    const Record holder = Find(KeyHolder(window));
    if (!holder || !holder->id || !holder->Has(WS_VISIBLE))
        return;
    if (std::exchange(asked_for, holder->handle) == holder->handle && key_holder == holder->handle)
        return; // asking again would lift it above its own drop-down
    Server& server = GetServer();
    if (server.has_window_manager) {
        constexpr long from_a_pager = 2; // the user has asked for it, so the window manager need not doubt
        SendToRoot(holder->id, server.atoms._NET_ACTIVE_WINDOW, from_a_pager,
                   static_cast<long>(server.last_event_time));
    } else {
        XSetInputFocus(server.display, holder->id, RevertToPointerRoot, CurrentTime);
    }
    asked_until = NowMilliseconds() + FocusPatience;
    is_answered = false;
    VerifySoon(FocusPatience);
}

// The top-level window of ours that the server sends keys to.
HWND ServersChoice()
{
    ::Window id = NoXid;
    int revert;
    XGetInputFocus(TheDisplay(), &id, &revert);
    return id > PointerRoot && FindById(id) ? GetTopLevel(ToHandle(id)) : nullptr;
}

// It may have much to do before it shows our window and gives it the keys; until then nobody has them.
bool IsManagerBusy()
{
    const Record asked = Find(asked_for);
    if (is_answered || !asked || !asked->Has(WS_VISIBLE) || !GetServer().has_window_manager ||
        NowMilliseconds() > asked_until + LongFocusPatience)
        return false;
    const std::vector<unsigned long> active = ReadNumbers(GetServer().root, GetServer().atoms._NET_ACTIVE_WINDOW);
    return !asked->mapped || active.empty() || active[0] == NoXid;
}

void Verify()
{
    verification = 0;
    if (!IsConnected())
        return;
    const HWND choice = ServersChoice();
    if (!choice && IsManagerBusy())
        return VerifySoon(FocusPatience);
    key_holder = asked_for = choice;
    is_answered = true;
    if (!choice || FindHolder(Find(choice)))
        return LoseForeground();
    in_front = true;
    const HWND window = WindowInUse(choice);
    if (window && KeyHolder(active) != choice && active != window)
        Activate(window, WA_ACTIVE);
}

void VerifySoon(int milliseconds)
{
    StopLater(verification);
    verification = RunLater(milliseconds, Verify);
}

} // namespace

namespace x11 {

HWND WindowInUse(HWND window)
{
    const Record record = Find(window);
    const HWND last = record ? HeadOf(record)->last_active : nullptr;
    return TakesKeys(Find(last)) && KeyHolder(last) == window ? last : GetDialogOver(window);
}

// Also while nothing in it has the keys, between a dialog and what follows.
Record HeadInFront()
{
    const Record record = in_front ? Find(active ? active : asked_for) : nullptr;
    const Record head = record ? HeadOf(record) : nullptr;
    return head && !head->Has(WS_MINIMIZE) ? head : nullptr;
}

void ActivateShown(const Record& record)
{
    if (MayTakeKeys(record))
        SetForegroundWindow(record->handle);
    else
        AwaitKeys(record);
}

void ReturnFocus(const Record& head)
{
    const HWND window = WindowInUse(head->handle);
    if (window && active == head->handle)
        Activate(window, WA_ACTIVE);
}

void RenewKeys(const Record& record)
{
    if (in_front && active == record->handle)
        AskForKeys(active);
}

// A busy window manager may minimise it only now. Asking for the keys brings it back after that, so it has to ask even
// while it still has them.
void ForgetKeys(const Record& record)
{
    if (key_holder == record->handle)
        key_holder = nullptr;
}

void HandleFocusEvent(const XFocusChangeEvent& event)
{
    // A grab, as for a short cut of the window manager, gives the keys back in a moment.
    if (event.mode == NotifyGrab || event.mode == NotifyUngrab || event.detail == NotifyPointer ||
        event.detail == NotifyInferior)
        return;
    const Record record = FindById(event.window);
    if (!record || record->host)
        return;
    key_holder = event.type == FocusIn ? record->handle : nullptr;
    is_answered = is_answered || (key_holder && key_holder == asked_for);
    if (event.type == FocusOut) {
        if (KeyHolder(active) == record->handle)
            VerifySoon(50); // another window of ours may be next
        return;
    }
    ForgetReleasedKeys();
    if (asked_for && asked_for != record->handle && NowMilliseconds() < asked_until)
        return VerifySoon(FocusPatience); // the answer to something that we wanted before, unless nothing follows it
    const HWND window = WindowInUse(record->handle);
    if (window && KeyHolder(window) != record->handle) {
        SetForegroundWindow(window);
        return;
    }
    StopLater(verification);
    if (FindHolder(record))
        return LoseForeground(); // what has the keys of another window does not get those of this one
    in_front = true;
    asked_for = key_holder;
    if (KeyHolder(active) != record->handle && window)
        Activate(window, WA_ACTIVE);
}

void ActivateByClick(const Record& record)
{
    const HWND clicked = GetTopLevel(record->handle);
    if (FindHolder(Find(clicked))) {
        SetForegroundWindow(clicked);
        return;
    }
    const HWND window = GetDialogOver(clicked);
    const Record top = Find(window);
    if (!top || (active == window && in_front) || (top->extended_style & WS_EX_NOACTIVATE))
        return;
    if (!top->Has(WS_VISIBLE)) // it has closed under the click
        return;
    if (SendMessage(record->handle, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(window), HTCLIENT) == MA_NOACTIVATE ||
        !top->alive)
        return;
    in_front = true;
    AskForKeys(window);
    if (!GetServer().has_window_manager)
        BringWindowToTop(top->host ? top->host : window);
    Activate(window, WA_CLICKACTIVE);
}

void LeaveFocusOf(const Record& record)
{
    const HWND window = record->handle;
    if (active == window) {
        Record owner = Find(record->owner);
        while (owner && owner->Has(WS_DISABLED)) // what dims a window takes no keys
            owner = Find(owner->owner);
        const bool takes_over = owner && owner->Has(WS_VISIBLE) && !owner->Has(WS_MINIMIZE) && !owner->destroying;
        Activate(takes_over ? owner->handle : nullptr, WA_ACTIVE);
        if (takes_over && in_front && record->managed)
            AskForKeys(active);
        else if (!takes_over)
            VerifySoon(50);
    }
    if (IsInside(focus, window)) {
        const HWND top = GetTopLevel(window);
        MoveFocus(top != window && top == active ? top : nullptr);
    }
}

} // namespace x11

HWND SetFocus(HWND window)
{
    const HWND before = focus;
    const Record record = Find(window);
    if (window && (!record || record->destroying || !IsWindowEnabled(window)))
        return nullptr;
    const HWND top = record ? GetTopLevel(window) : active;
    const Record head = Find(top) ? HeadOf(Find(top)) : nullptr;
    if (head && (head->Has(WS_MINIMIZE) || (HeadInFront() && HeadInFront() != head))) {
        AwaitKeys(Find(top));
        return before;
    }
    if (top != active) {
        if (Find(top) && Find(top)->id && in_front)
            AskForKeys(top);
        Activate(top, WA_ACTIVE);
    }
    if (!record || record->alive)
        MoveFocus(window);
    return before;
}

HWND GetFocus()
{
    return focus;
}

bool SetForegroundWindow(HWND window)
{
    Record record = Find(GetTopLevel(window));
    const Record holder = FindHolder(record);
    if (holder)
        record = holder;
    if (record && (holder || HeadOf(record) != record)) // a dialog comes with its window
        Unminimize(HeadOf(record), true);
    if (const HWND enabled = record ? GetDialogOver(record->handle) : nullptr)
        record = Find(enabled);
    if (!record || !record->Has(WS_VISIBLE) || record->destroying)
        return false;
    in_front = true;
    AskForKeys(record->handle);
    if (record->host && !GetServer().has_window_manager)
        BringWindowToTop(record->host);
    BringWindowToTop(record->handle);
    Activate(record->handle, WA_ACTIVE);
    return true;
}

HWND GetForegroundWindow()
{
    return in_front ? active : nullptr;
}

void SetActiveWindow(HWND window)
{
    SetForegroundWindow(window);
}

void BringWindowToTop(HWND window)
{
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

bool EnableWindow(HWND window, bool enable)
{
    const Record record = Find(window);
    if (!record)
        return false;
    const bool was_disabled = record->Has(WS_DISABLED);
    record->style = enable ? record->style & ~WS_DISABLED : record->style | WS_DISABLED;
    if (!enable && IsInside(focus, window))
        MoveFocus(nullptr);
    return was_disabled;
}

bool IsWindowEnabled(HWND window)
{
    const Record record = Find(window);
    return record && !record->Has(WS_DISABLED) && (!Find(record->parent) || IsWindowEnabled(record->parent));
}

} // namespace platform
