#include "platform/window/x11/Subjects.h"

#include <X11/extensions/Xfixes.h>
#include <X11/extensions/Xrandr.h>
#include <glib.h>

#include <algorithm>
#include <deque>

// What comes from the X server: input waits until the loop asks for it, everything else only reconciles our table.
namespace platform::x11 {

namespace {

struct ConnectionSource {
    GSource source;
    gpointer tag;
};

struct Input {
    XEvent event;
    std::wstring text; // that a key press writes
    std::optional<PointerInfo> contact;
    bool repeats_contact = false;
};

std::deque<Input> inputs;
std::deque<Record> changed; // somebody else has given them another place or state

// To know the new one costs several answers of the server, which may be far away, and who drags a window changes it a
// hundred times a second: only the last of the changes that are read together counts.
void NoteChange(const Record& record)
{
    if (std::ranges::find(changed, record) == changed.end())
        changed.push_back(record);
}

void FollowChanges()
{
    while (!changed.empty()) {
        const Record record = std::move(changed.front());
        changed.pop_front();
        FollowServer(record);
    }
}

bool IsInput(int type)
{
    return type == KeyPress || type == KeyRelease || type == ButtonPress || type == ButtonRelease ||
           type == MotionNotify || type == EnterNotify || type == LeaveNotify;
}

gboolean Prepare(GSource*, gint* timeout)
{
    *timeout = -1;
    if (!IsConnected())
        return FALSE;
    XFlush(TheDisplay());
    return XEventsQueued(TheDisplay(), QueuedAlready) > 0;
}

gboolean Check(GSource* source)
{
    if (!IsConnected())
        return FALSE;
    return g_source_query_unix_fd(source, reinterpret_cast<ConnectionSource*>(source)->tag) != 0 ||
           XEventsQueued(TheDisplay(), QueuedAlready) > 0;
}

gboolean ReadEvents(GSource*, GSourceFunc, gpointer)
{
    while (IsConnected() && XPending(TheDisplay()) > 0) {
        XEvent event;
        XNextEvent(TheDisplay(), &event);
        if (event.type == KeyPress)
            GetServer().last_key_press = NowMilliseconds();
        if (FilterForInputMethod(event))
            continue;
        const std::optional<PointerInfo> contact = ReadContact(event);
        // The input method knows the text of the latest key only.
        const std::wstring text = event.type == KeyPress ? LookUpText(event.xkey, GetFocus()) : std::wstring();
        if ((event.type == KeyPress || event.type == KeyRelease) && IsKeyUsedUp(event.xkey, text))
            continue;
        if (IsInput(event.type))
            inputs.push_back({event, text, contact});
        else if (event.type != GenericEvent)
            HandleEvent(event);
    }
    FollowChanges(); // before the input that came with them
    return IsConnected() ? G_SOURCE_CONTINUE : G_SOURCE_REMOVE;
}

GSourceFuncs functions = {Prepare, Check, ReadEvents, nullptr, nullptr, nullptr};

void HandleClientMessage(XClientMessageEvent& event)
{
    Server& server = GetServer();
    if (event.message_type != server.atoms.WM_PROTOCOLS)
        return;
    const Atom protocol = static_cast<Atom>(event.data.l[0]);
    if (protocol == server.atoms.WM_DELETE_WINDOW) {
        if (const HWND window = WindowInUse(ToHandle(event.window)))
            PostMessage(window, WM_SYSCOMMAND, SC_CLOSE, 0);
        else
            SetForegroundWindow(ToHandle(event.window)); // the dialog that holds it
    } else if (protocol == server.atoms._NET_WM_PING) {
        event.window = server.root;
        XSendEvent(server.display, server.root, False, SubstructureRedirectMask | SubstructureNotifyMask,
                   reinterpret_cast<XEvent*>(&event));
    }
}

void HandleRootProperty(Atom property)
{
    Server& server = GetServer();
    if (property == server.atoms._NET_WORKAREA || property == server.atoms._NET_CURRENT_DESKTOP)
        ForgetMonitors();
    else if (property == server.atoms._NET_SUPPORTING_WM_CHECK || property == server.atoms._NET_SUPPORTED)
        FindDesktop();
}

// Another library, mostly the media engine, has put its own window into one of ours.
void HandleForeignChild(const XCreateWindowEvent& event)
{
    const Record parent = FindById(event.parent);
    if (!parent || FindById(event.window))
        return;
    if (parent->HasFrame())
        StackPopUps(parent);
    else
        XSetWindowBackground(TheDisplay(), event.parent, BlackPixel(TheDisplay(), 0));
}

void HandleWindowEvent(const Record& record, XEvent& event)
{
    switch (event.type) {
    case ConfigureNotify:
        NoteChange(record);
        break;
    case MapNotify:
        record->mapped = true;
        break;
    case UnmapNotify:
        record->mapped = false;
        break;
    case PropertyNotify:
        if (event.xproperty.atom == GetServer().atoms._NET_WM_STATE ||
            event.xproperty.atom == GetServer().atoms.WM_STATE)
            NoteChange(record);
        break;
    case Expose: {
        const XExposeEvent& area = event.xexpose;
        const RECT part{area.x, area.y, area.x + area.width, area.y + area.height};
        if (area.serial >= record->whole_picture) // or it has been answered already
            InvalidateRect(record->handle, &part);
        break;
    }
    case DestroyNotify: // its parent belonged to another process and has gone
        record->id = NoXid;
        DestroyWindow(record->handle);
        break;
    }
}

bool Translate(Input& input, MSG& message)
{
    XEvent& event = input.event;
    if (event.type == KeyPress || event.type == KeyRelease)
        return TranslateKey(event.xkey, input.text, message);
    if (input.contact)
        return TranslateContact(event, *input.contact, message);
    if (event.type == ButtonPress && !input.repeats_contact)
        AbandonContact();
    const bool follows_finger = (event.type == EnterNotify || event.type == LeaveNotify) && IsFingerDown();
    return !follows_finger && TranslateMouse(event, message);
}

} // namespace

void WatchConnection()
{
    GSource* source = g_source_new(&functions, sizeof(ConnectionSource));
    g_source_set_can_recurse(source, TRUE);
    reinterpret_cast<ConnectionSource*>(source)->tag = g_source_add_unix_fd(
        source, ConnectionNumber(TheDisplay()), static_cast<GIOCondition>(G_IO_IN | G_IO_HUP | G_IO_ERR));
    g_source_attach(source, nullptr);
    g_source_unref(source);
}

void HandleEvent(XEvent& event)
{
    Server& server = GetServer();
    if (event.type == ClientMessage || event.type == FocusIn || event.type == FocusOut)
        FollowChanges(); // whom these mean depends on what is minimised
    switch (event.type) {
    case ClientMessage:
        HandleClientMessage(event.xclient);
        return;
    case FocusIn:
    case FocusOut:
        HandleFocusEvent(event.xfocus);
        return;
    case MappingNotify:
        RefreshKeyboard(event.xmapping);
        return;
    case SelectionRequest:
    case SelectionClear:
        HandleSelectionEvent(event);
        return;
    case CreateNotify:
        HandleForeignChild(event.xcreatewindow);
        return;
    }
    if (event.xany.window == server.root) {
        if (event.type == PropertyNotify)
            HandleRootProperty(event.xproperty.atom);
        else if (event.type == ConfigureNotify)
            FollowScreen();
        else if (event.type > LASTEvent) { // there is another compositor, or another keeper of settings
            FindDesktop();
            RefreshShapes();
        }
        return;
    }
    if (event.type == PropertyNotify && event.xproperty.atom == server.atoms._XSETTINGS_SETTINGS)
        FindDesktop();
    // Notices about a child of one of our windows come to the parent too.
    const bool about_itself =
        event.type == Expose || event.type == PropertyNotify ||
        (event.type == ConfigureNotify && event.xconfigure.window == event.xconfigure.event) ||
        (event.type == MapNotify && event.xmap.window == event.xmap.event) ||
        (event.type == UnmapNotify && event.xunmap.window == event.xunmap.event) ||
        (event.type == DestroyNotify && event.xdestroywindow.window == event.xdestroywindow.event);
    const Record record = about_itself ? FindById(event.xany.window) : nullptr;
    if (record)
        HandleWindowEvent(record, event);
}

void PutInputFirst(const XEvent& event)
{
    inputs.push_front({.event = event, .repeats_contact = true});
}

bool TakeInput(MSG& message)
{
    while (!inputs.empty()) {
        Input input = std::move(inputs.front());
        inputs.pop_front();
        XEvent& event = input.event;
        // Only the last of several moves counts.
        if (event.type == MotionNotify && !inputs.empty() && inputs.front().event.type == MotionNotify &&
            inputs.front().event.xmotion.window == event.xmotion.window &&
            inputs.front().contact.has_value() == input.contact.has_value())
            continue;
        if (Translate(input, message))
            return true;
    }
    return false;
}

} // namespace platform::x11
