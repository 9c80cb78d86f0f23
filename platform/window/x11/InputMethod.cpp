#include "platform/window/x11/Subjects.h"
#include "platform/window/x11/TextBubble.h"

#include <algorithm>
#include <map>
#include <memory>

// Text that is made of several keys. Each top-level window in which text is written has a context of the user's input
// method; what is not finished yet stands in a bubble at the caret, whichever that is. Where nobody writes, or the
// input method has gone, Xlib's own one joins accents and letters.
namespace platform {

using namespace x11;

namespace {

struct Context {
    XIC input = nullptr;
    XIC accents = nullptr;
    POINT caret; // in the window that has the focus
    XPoint candidates{};
    std::wstring unfinished;
    TextBubble bubble;

    void DropUnfinished()
    {
        unfinished.clear();
        bubble.Hide();
    }
};

XIM method = nullptr; // the user's, if that runs
XIM accents_method = nullptr;
bool methods_opened = false;
XIC hearing = nullptr; // the one context that hears keys
std::map<HWND, Context> contexts;

void AwaitMethod();

void ForgetMethod(XIM, XPointer, XPointer)
{
    method = nullptr;
    for (auto& [window, context] : contexts) {
        if (hearing == context.input)
            hearing = nullptr;
        context.input = nullptr;
        context.DropUnfinished();
    }
    PostMessage(GetFocus(), WM_IME_ENDCOMPOSITION, 0, 0);
    FocusInputMethod(GetFocus());
    AwaitMethod();
}

void TakeMethod(Display*, XPointer, XPointer)
{
    if (method || !(method = XOpenIM(TheDisplay(), nullptr, nullptr, nullptr)))
        return;
    XIMCallback gone{nullptr, ForgetMethod};
    XSetIMValues(method, XNDestroyCallback, &gone, nullptr);
    FocusInputMethod(GetFocus());
}

// It may start after us, or anew.
void AwaitMethod()
{
    Display* display = TheDisplay();
    const char* name = XSetLocaleModifiers("");
    if (!name || !*name) // the user has none
        return;
    XUnregisterIMInstantiateCallback(display, nullptr, nullptr, nullptr, TakeMethod, nullptr);
    XRegisterIMInstantiateCallback(display, nullptr, nullptr, nullptr, TakeMethod, nullptr);
}

// Not before the first edit or key: reading the table of accents takes as long as drawing the main window.
void OpenMethods()
{
    if (std::exchange(methods_opened, true))
        return;
    XSetLocaleModifiers("@im=none");
    accents_method = XOpenIM(TheDisplay(), nullptr, nullptr, nullptr);
    AwaitMethod();
    FocusInputMethod(GetFocus());
}

bool Supports(XIMStyle style)
{
    XIMStyles* styles = nullptr;
    XGetIMValues(method, XNQueryInputStyle, &styles, nullptr);
    bool found = false;
    for (unsigned short i = 0; styles && i < styles->count_styles; ++i)
        found = found || styles->supported_styles[i] == style;
    if (styles)
        XFree(styles);
    return found;
}

// ---- Called by the input method. Its data is the top-level window.

Context* FindContext(XPointer window)
{
    const auto found = contexts.find(reinterpret_cast<HWND>(window));
    return found == contexts.end() ? nullptr : &found->second;
}

int BeginComposition(XIC, XPointer, XPointer)
{
    PostMessage(GetFocus(), WM_IME_STARTCOMPOSITION, 0, 0);
    return -1; // as long as it likes
}

void EndComposition(XIC, XPointer window, XPointer)
{
    if (Context* context = FindContext(window))
        context->DropUnfinished();
    PostMessage(GetFocus(), WM_IME_ENDCOMPOSITION, 0, 0);
}

std::wstring TextOf(const XIMText* text)
{
    if (!text || !text->string.multi_byte)
        return {};
    if (text->encoding_is_wchar)
        return {text->string.wide_char, text->length};
    return FromUtf8(text->string.multi_byte);
}

void DrawComposition(XIC, XPointer window, XPointer data)
{
    Context* context = FindContext(window);
    const auto* change = reinterpret_cast<XIMPreeditDrawCallbackStruct*>(data);
    if (!context || !change)
        return;
    std::wstring& text = context->unfinished;
    const std::size_t first = std::min<std::size_t>(static_cast<std::size_t>(change->chg_first), text.size());
    text.replace(first, static_cast<std::size_t>(change->chg_length), TextOf(change->text));
    context->bubble.Show(reinterpret_cast<HWND>(window), text, ClientToScreen(GetFocus(), context->caret), 0, 0);
}

void MoveCaret(XIC, XPointer, XPointer) {}

// Xlib has one type for callbacks of several.
template <typename Function>
XIMCallback MakeCallback(HWND window, Function* function)
{
    return {reinterpret_cast<XPointer>(window), reinterpret_cast<XIMProc>(reinterpret_cast<void (*)()>(function))};
}

XIC CreatePlainInput(XIM of, const Record& record)
{
    return XCreateIC(of, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow, record->id, XNFocusWindow,
                     record->id, nullptr);
}

XIC CreateInput(const Record& record)
{
    constexpr XIMStyle callbacks = XIMPreeditCallbacks | XIMStatusNothing;
    if (!Supports(callbacks))
        return CreatePlainInput(method, record);
    XIMCallback begin = MakeCallback(record->handle, BeginComposition);
    XIMCallback end = MakeCallback(record->handle, EndComposition);
    XIMCallback draw = MakeCallback(record->handle, DrawComposition);
    XIMCallback caret = MakeCallback(record->handle, MoveCaret);
    const std::unique_ptr<void, decltype(&XFree)> attributes(
        XVaCreateNestedList(0, XNPreeditStartCallback, &begin, XNPreeditDoneCallback, &end, XNPreeditDrawCallback,
                            &draw, XNPreeditCaretCallback, &caret, nullptr),
        XFree);
    return XCreateIC(method, XNInputStyle, callbacks, XNClientWindow, record->id, XNFocusWindow, record->id,
                     XNPreeditAttributes, attributes.get(), nullptr);
}

void PlaceCandidates(Context& context)
{
    const std::unique_ptr<void, decltype(&XFree)> attributes(
        XVaCreateNestedList(0, XNSpotLocation, &context.candidates, nullptr), XFree);
    XSetICValues(context.input, XNPreeditAttributes, attributes.get(), nullptr);
}

// None when there is no input method, or the window is none of the screen.
XIC InputOf(HWND window)
{
    const Record record = Find(window);
    const Record top = Find(GetTopLevel(window));
    if (!record || !top || !top->id)
        return nullptr;
    OpenMethods();
    Context& context = contexts[top->handle];
    if (method && record->takes_text && !context.input && (context.input = CreateInput(top)))
        PlaceCandidates(context);
    if (method && record->takes_text && context.input)
        return context.input;
    if (accents_method && !context.accents)
        context.accents = CreatePlainInput(accents_method, top);
    return context.accents;
}

} // namespace

namespace x11 {

bool FilterForInputMethod(XEvent& event)
{
    // The server names the frame, or whichever pop-up in it the pointer is over; the context is that of our focus.
    const Record focused = Find(GetTopLevel(GetFocus()));
    if ((event.type == KeyPress || event.type == KeyRelease) && focused && focused->id) {
        OpenMethods();
        event.xkey.window = focused->id;
    }
    return XFilterEvent(&event, NoXid);
}

void FocusInputMethod(HWND window)
{
    const XIC next = methods_opened ? InputOf(window) : nullptr;
    if (next == hearing)
        return;
    if (hearing)
        XUnsetICFocus(hearing);
    for (auto& [top, context] : contexts)
        context.DropUnfinished(); // not every input method says that it has given it up
    hearing = next;
    if (hearing)
        XSetICFocus(hearing);
}

void ForgetInputMethod(HWND window)
{
    const auto context = contexts.find(window);
    if (context == contexts.end())
        return;
    for (const XIC input : {context->second.input, context->second.accents}) {
        if (input == hearing)
            hearing = nullptr;
        if (input && IsConnected())
            XDestroyIC(input);
    }
    contexts.erase(window);
}

std::wstring LookUpText(XKeyEvent& event, HWND window)
{
    char bytes[256];
    KeySym symbol;
    const XIC input = InputOf(window);
    if (!input) {
        const int length = XLookupString(&event, bytes, sizeof bytes, &symbol, nullptr); // Latin-1
        const auto* begin = reinterpret_cast<unsigned char*>(bytes);
        return std::wstring(begin, begin + length);
    }
    int status = 0;
    std::string text;
    int length = Xutf8LookupString(input, &event, bytes, sizeof bytes, &symbol, &status);
    if (status == XBufferOverflow) {
        text.resize(static_cast<std::size_t>(length));
        length = Xutf8LookupString(input, &event, text.data(), length, &symbol, &status);
    } else {
        text.assign(bytes, static_cast<std::size_t>(length));
    }
    return status == XLookupChars || status == XLookupBoth ? FromUtf8(text) : std::wstring();
}

} // namespace x11

void SetInputMethodEnabled(HWND window, bool enabled)
{
    const Record record = Find(window);
    if (!record || std::exchange(record->takes_text, enabled) == enabled || window != GetFocus())
        return;
    OpenMethods();
    FocusInputMethod(window);
}

void SetInputMethodPosition(HWND window, POINT caret, int line_height)
{
    const HWND top = GetTopLevel(window);
    if (!Find(top))
        return;
    Context& context = contexts[top];
    context.caret = caret;
    // The list of candidates opens below the line.
    const POINT place = ScreenToClient(top, ClientToScreen(window, caret));
    context.candidates = {static_cast<short>(place.x), static_cast<short>(place.y + line_height)};
    if (context.input)
        PlaceCandidates(context);
}

} // namespace platform
