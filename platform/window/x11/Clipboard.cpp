/*
 * Trades text with other programs through X selections, using one hidden window that owns what is
 * offered and receives what is asked for. Setting a text stores it by selection and claims
 * ownership; it travels only when another program requests it and HandleSelectionEvent answers.
 * Reading takes the stored text if the hidden window is the owner, else it asks the owner and
 * blocks, within a time limit, for the reply. Replies land in one property of that window, so
 * requests must run one after another.
 */
#include <poll.h>

#include "platform/window/x11/Subjects.h"

// Text that other programs paste from us and we from them.
namespace platform {

using namespace x11;

namespace {

// Limits a single wait, not the whole paste: ReceivePieces starts it afresh for each event, so a
// long text may take longer.
constexpr int OwnersPatience = 500; // milliseconds for the program that owns the text

std::map<Atom, std::string> own_texts; // on the clipboard, and selected

// Never shown; owns the selection and receives the text of others.
::Window Helper()
{
    static const ::Window window = XCreateSimpleWindow(TheDisplay(), GetServer().root, 0, 0, 1, 1, 0, 0, 0);
    return window;
}

bool WaitFor(int type, XEvent& event, std::int64_t deadline)
{
    Display* display = TheDisplay();
    // Other events stay queued. A check that finds nothing also flushes our requests; otherwise
    // poll could wait for an answer to a question not yet sent.
    while (!XCheckTypedWindowEvent(display, Helper(), type, &event)) {
        const std::int64_t left = deadline - NowMilliseconds();
        if (left <= 0 || !IsConnected())
            return false;
        pollfd waiting{ConnectionNumber(display), POLLIN, 0};
        // Any traffic from the server ends this, not just the wanted event, hence the loop and the
        // recomputed remainder.
        poll(&waiting, 1, static_cast<int>(left));
    }
    return true;
}

// What has arrived. The owner goes on when it is deleted.
std::string TakeText()
{
    const Atom property = GetServer().atoms.VEMO_CLIPBOARD;
    std::string text = ReadText(Helper(), property);
    XDeleteProperty(TheDisplay(), Helper(), property);
    return text;
}

std::string ReceivePieces()
{
    std::string text;
    for (;;) {
        XEvent event;
        if (!WaitFor(PropertyNotify, event, NowMilliseconds() + OwnersPatience))
            return {};
        // TakeText's own deletion is reported here too, as a change of another state.
        if (event.xproperty.state != PropertyNewValue || event.xproperty.atom != GetServer().atoms.VEMO_CLIPBOARD)
            continue;
        const std::string piece = TakeText();
        // An empty piece marks the end of the transfer.
        if (piece.empty())
            return text;
        text += piece;
    }
}

std::string AskOwner(Atom selection, Atom target)
{
    Server& server = GetServer();
    XEvent event;
    while (XCheckTypedWindowEvent(server.display, Helper(), PropertyNotify, &event)) {
    }
    XSelectInput(server.display, Helper(), PropertyChangeMask);
    XConvertSelection(server.display, selection, target, server.atoms.VEMO_CLIPBOARD, Helper(), server.last_event_time);
    if (!WaitFor(SelectionNotify, event, NowMilliseconds() + OwnersPatience) || event.xselection.property == NoXid)
        return {};
    // The owner's first write has left a notice. It must go before TakeText deletes the property,
    // which calls for the first piece: later, ReceivePieces would take it for a piece, find
    // nothing and stop.
    while (XCheckTypedWindowEvent(server.display, Helper(), PropertyNotify, &event)) {
    }
    const bool in_pieces = !ReadNumbers(Helper(), server.atoms.VEMO_CLIPBOARD).empty(); // their length
    const std::string text = TakeText();
    return in_pieces ? ReceivePieces() : text;
}

void Answer(const XSelectionRequestEvent& request)
{
    Server& server = GetServer();
    const Atoms& atoms = server.atoms;
    const Atom property = request.property ? request.property : request.target;
    const std::string& text = own_texts[request.selection];
    bool done = true;
    if (request.target == atoms.TARGETS) {
        const Atom targets[] = {atoms.TARGETS, atoms.UTF8_STRING, atoms.TEXT_PLAIN, atoms.TEXT, XA_STRING};
        SetAtoms(request.requestor, property, targets, 5);
    } else if (request.target == atoms.UTF8_STRING || request.target == atoms.TEXT_PLAIN ||
               request.target == atoms.TEXT || request.target == XA_STRING) {
        // The maximum counts units of four bytes, and 100 bytes stay free for the request's
        // header: 4194303 units give a bound of 16777112. Longer text is refused.
        const long most = XExtendedMaxRequestSize(server.display) * 4 - 100;
        done = static_cast<long>(text.size()) < most;
        if (done)
            XChangeProperty(server.display, request.requestor, property,
                            request.target == atoms.TEXT ? atoms.UTF8_STRING : request.target, 8, PropModeReplace,
                            reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
    } else {
        done = false;
    }
    XEvent answer{};
    answer.xselection.type = SelectionNotify;
    answer.xselection.requestor = request.requestor;
    answer.xselection.selection = request.selection;
    answer.xselection.target = request.target;
    // A refusal is sent too, so that the requestor need not wait for its time-out.
    answer.xselection.property = done ? property : NoXid;
    answer.xselection.time = request.time;
    XSendEvent(server.display, request.requestor, False, 0, &answer);
}

} // namespace

namespace x11 {

// Whatever is not a SelectionRequest is read as a SelectionClear, so callers may pass only these
// two.
void HandleSelectionEvent(XEvent& event)
{
    if (event.type == SelectionRequest)
        Answer(event.xselectionrequest);
    else
        own_texts.erase(event.xselectionclear.selection); // another program has taken its place
}

} // namespace x11

namespace {

void SetText(Atom selection, const std::wstring& text)
{
    own_texts[selection] = ToUtf8(text);
    XSetSelectionOwner(TheDisplay(), selection, Helper(), GetServer().last_event_time);
}

std::wstring GetText(Atom selection)
{
    // Asking ourselves would time out, since WaitFor leaves our own SelectionRequest unanswered in
    // the queue.
    if (XGetSelectionOwner(TheDisplay(), selection) == Helper())
        return FromUtf8(own_texts[selection]);
    const std::string text = AskOwner(selection, GetServer().atoms.UTF8_STRING);
    return FromUtf8(text.empty() ? AskOwner(selection, XA_STRING) : text);
}

} // namespace

void SetClipboardText(const std::wstring& text)
{
    if (OpenDisplay())
        SetText(GetServer().atoms.CLIPBOARD, text);
}

std::wstring GetClipboardText()
{
    return OpenDisplay() ? GetText(GetServer().atoms.CLIPBOARD) : std::wstring();
}

void SetSelectedText(const std::wstring& text)
{
    if (OpenDisplay())
        SetText(XA_PRIMARY, text);
}

std::wstring GetSelectedText()
{
    return OpenDisplay() ? GetText(XA_PRIMARY) : std::wstring();
}

} // namespace platform
