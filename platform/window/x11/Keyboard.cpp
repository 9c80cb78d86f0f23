/*
 * Turns X key events into VK_ codes and window messages, and keeps track of which keys are down.
 * TranslateKey maps the key through KeyFromCode, brings the shared `held` set up to date, posts
 * the written text as WM_CHAR and gives the key message back to its caller. IsKeyDown and HeldKeys
 * answer from `held`, so they agree with the message being handled, while IsKeyDownNow asks the
 * server. IsKeyUsedUp offers a key to the listener and leaves `held` alone.
 */
#include "platform/window/x11/Subjects.h"

#include <X11/XKBlib.h>
#include <X11/keysym.h>

#include <algorithm>
#include <bitset>
#include <climits>
#include <cwctype>
#include <iterator>

#include "platform/window/KeyListener.h"

// Keys by their numbers, and which are held.
namespace platform {

using namespace x11;

namespace {

std::bitset<256> held; // by VK_ code, as of the message that is handled
std::function<bool(const KeyStroke&)> key_listener;

struct KeyName {
    KeySym symbol;
    int key;
};

// Several symbols may give one key: both Shift keys become VK_SHIFT, so nobody who reads `held`
// can tell the sides apart.
constexpr KeyName Names[] = {
    {XK_BackSpace, VK_BACK},
    {XK_Tab, VK_TAB},
    {XK_ISO_Left_Tab, VK_TAB},
    {XK_Return, VK_RETURN},
    {XK_KP_Enter, VK_RETURN},
    {XK_Shift_L, VK_SHIFT},
    {XK_Shift_R, VK_SHIFT},
    {XK_Control_L, VK_CONTROL},
    {XK_Control_R, VK_CONTROL},
    {XK_Alt_L, VK_MENU},
    {XK_Alt_R, VK_MENU},
    {XK_Pause, VK_PAUSE},
    {XK_Caps_Lock, VK_CAPITAL},
    {XK_Escape, VK_ESCAPE},
    {XK_space, VK_SPACE},
    {XK_Page_Up, VK_PRIOR},
    {XK_Page_Down, VK_NEXT},
    {XK_End, VK_END},
    {XK_Home, VK_HOME},
    {XK_Left, VK_LEFT},
    {XK_Up, VK_UP},
    {XK_Right, VK_RIGHT},
    {XK_Down, VK_DOWN},
    {XK_Insert, VK_INSERT},
    {XK_Delete, VK_DELETE},
    {XK_Super_L, VK_LWIN},
    {XK_KP_Page_Up, VK_PRIOR},
    {XK_KP_Page_Down, VK_NEXT},
    {XK_KP_End, VK_END},
    {XK_KP_Home, VK_HOME},
    {XK_KP_Left, VK_LEFT},
    {XK_KP_Up, VK_UP},
    {XK_KP_Right, VK_RIGHT},
    {XK_KP_Down, VK_DOWN},
    {XK_KP_Insert, VK_INSERT},
    {XK_KP_Delete, VK_DELETE},
    {XK_KP_Multiply, VK_MULTIPLY},
    {XK_KP_Add, VK_ADD},
    {XK_KP_Subtract, VK_SUBTRACT},
    {XK_KP_Decimal, VK_DECIMAL},
    {XK_KP_Divide, VK_DIVIDE},
    {XK_plus, VK_OEM_PLUS},
    {XK_equal, VK_OEM_PLUS},
    {XK_comma, VK_OEM_COMMA},
    {XK_minus, VK_OEM_MINUS},
    {XK_period, VK_OEM_PERIOD},
};

// Letters and digits have VK_ codes equal to their ASCII capitals and digits, so XK_c, two past
// XK_a, gives 'A' + 2 = 'C'. A symbol that is in no range and not in the table gives 0, which
// callers take as "no key".
int KeyFromSymbol(KeySym symbol)
{
    if (symbol >= XK_a && symbol <= XK_z)
        return static_cast<int>(symbol - XK_a) + 'A';
    if ((symbol >= XK_A && symbol <= XK_Z) || (symbol >= XK_0 && symbol <= XK_9))
        return static_cast<int>(symbol);
    if (symbol >= XK_KP_0 && symbol <= XK_KP_9)
        return static_cast<int>(symbol - XK_KP_0) + VK_NUMPAD0;
    if (symbol >= XK_F1 && symbol <= XK_F24)
        return static_cast<int>(symbol - XK_F1) + VK_F1;
    for (const KeyName& name : Names) {
        if (name.symbol == symbol)
            return name.key;
    }
    return 0;
}

// The place of the letters on the keyboard, for layouts that write others: Ctrl+C is the same key everywhere.
int LetterAt(unsigned keycode)
{
    struct Row {
        unsigned first;
        const char* letters;
    };
    // Each row starts at the key code of its leftmost letter: 54 lies in the third row at 54 - 52
    // = 2, which is 'C'.
    constexpr Row rows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    for (const Row& row : rows) {
        if (keycode >= row.first && keycode < row.first + std::string_view(row.letters).size())
            return row.letters[keycode - row.first];
    }
    return 0;
}

int KeyFromCode(unsigned keycode, unsigned state)
{
    Display* display = TheDisplay();
    const int group = XkbGroupForCoreState(state);
    const KeySym shifted = XkbKeycodeToKeysym(display, static_cast<KeyCode>(keycode), group, 1);
    // Num Lock is usually Mod2. The digit stands on the shifted level of the key, so with the lock
    // off the same key falls through to its plain symbol, such as XK_KP_Home.
    if ((state & Mod2Mask) && shifted >= XK_KP_0 && shifted <= XK_KP_9)
        return KeyFromSymbol(shifted); // the number block with its lock on
    // The unshifted level is asked for whatever the state says, so Shift+1 is still the key '1'
    // and not an exclamation mark, which has no entry.
    const int key = KeyFromSymbol(XkbKeycodeToKeysym(display, static_cast<KeyCode>(keycode), group, 0));
    return key ? key : LetterAt(keycode);
}

} // namespace

namespace x11 {

void SetModifiers(unsigned state)
{
    held[VK_SHIFT] = state & ShiftMask;
    held[VK_CONTROL] = state & ControlMask;
    held[VK_MENU] = state & Mod1Mask;
    held[VK_LBUTTON] = state & Button1Mask;
    held[VK_RBUTTON] = state & Button3Mask;
}

void ReleaseAllKeys()
{
    held.reset();
}

void ForgetReleasedKeys()
{
    char keys[32];
    XQueryKeymap(TheDisplay(), keys);
    std::bitset<256> now;
    now[VK_LBUTTON] = now[VK_RBUTTON] = true; // none of the keyboard's
    // The server gives one bit for each key code, and codes begin at 8. Code 38 is bit 6 of byte
    // 4.
    for (unsigned code = 8; code < 256; ++code)
        if (keys[code / 8] >> (code % 8) & 1)
            now[static_cast<std::size_t>(KeyFromCode(code, 0))] = true;
    // An intersection can only let keys go. A key that is down but whose press has not been
    // handled yet must not appear in `held` early.
    held &= now;
}

WPARAM HeldKeys()
{
    return (held[VK_LBUTTON] ? MK_LBUTTON : 0) | (held[VK_RBUTTON] ? MK_RBUTTON : 0) | (held[VK_SHIFT] ? MK_SHIFT : 0) |
           (held[VK_CONTROL] ? MK_CONTROL : 0);
}

void RefreshKeyboard(XMappingEvent& event)
{
    XRefreshKeyboardMapping(&event);
}

bool IsKeyUsedUp(XKeyEvent& event, const std::wstring& text)
{
    if (!key_listener || !event.keycode) // committed text comes with none
        return false;
    KeySym symbol = NoSymbol;
    XLookupString(&event, nullptr, 0, &symbol, nullptr);
    const char* const name = XKeysymToString(symbol);
    // A single visible character is passed as itself, anything else by the name of its symbol.
    // Ctrl+C writes a control character, so the listener gets "c"; the space bar gives "space".
    const bool is_letter = text.size() == 1 && std::iswgraph(static_cast<wint_t>(text[0]));
    return key_listener({event.type == KeyPress, static_cast<unsigned>(symbol), event.keycode, event.state,
                         static_cast<unsigned>(event.time),
                         is_letter ? ToUtf8(text)
                         : name    ? name
                                   : ""});
}

bool TranslateKey(XKeyEvent& event, const std::wstring& text, MSG& message)
{
    const bool down = event.type == KeyPress;
    if (event.keycode)
        GetServer().last_event_time = event.time;
    const HWND window = GetFocus();
    const int key = KeyFromCode(event.keycode, event.state);
    // X reports the state from before the event, so the first press of Shift comes without
    // ShiftMask. The key's own bit must therefore be set after this, or the modifiers would
    // overwrite it.
    SetModifiers(event.state);
    const bool repeated = held[static_cast<std::size_t>(key)] && down;
    held[static_cast<std::size_t>(key)] = down;
    if (down && !repeated)
        ForgetPress(); // a key between two clicks parts them: it may have scrolled
    // Checked only after `held` is up to date, so a release is noted even when no window can take
    // the message.
    if (!window || !IsWindowEnabled(window))
        return false;

    const bool with_alt = event.state & Mod1Mask;
    if (down && !with_alt) {
        // Numbers the characters that one key has written, starting at 1.
        LPARAM place = 0;
        for (const wchar_t character : text) {
            if (character != 0x7F) // the delete key writes nothing
                PostMessage(window, WM_CHAR, static_cast<WPARAM>(character), ++place);
        }
    }
    if (!key) {
        message = {}; // the text that it has written comes before the next key
        return !text.empty();
    }
    // Bit 30 says that the key was down before, which holds for repeats and releases. The low 1 is
    // the repeat count, so a repeated press carries 0x40000001.
    constexpr LPARAM was_down = LPARAM{1} << 30;
    const UINT kind = with_alt ? (down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (down ? WM_KEYDOWN : WM_KEYUP);
    message = {window, kind, static_cast<WPARAM>(key), 1 | (repeated || !down ? was_down : 0)};
    return true;
}

} // namespace x11

void SetKeyListener(std::function<bool(const KeyStroke&)> new_listener)
{
    key_listener = std::move(new_listener);
}

// Codes outside 0 to 255 count as not held; without the check they would index past the set.
bool IsKeyDown(int key)
{
    return key >= 0 && key < 256 && held[static_cast<std::size_t>(key)];
}

bool IsKeyDownNow(int key)
{
    if (!IsConnected())
        return false;
    Display* display = TheDisplay();
    ::Window window;
    int place;
    unsigned state = 0;
    XQueryPointer(display, GetServer().root, &window, &window, &place, &place, &place, &place, &state);
    switch (key) {
    case VK_LBUTTON:
        return state & Button1Mask;
    case VK_RBUTTON:
        return state & Button3Mask;
    case VK_SHIFT:
        return state & ShiftMask;
    case VK_CONTROL:
        return state & ControlMask;
    case VK_MENU:
        return state & Mod1Mask;
    }
    char keys[32];
    XQueryKeymap(display, keys);
    // Decoded with the present state, so a key of the number block matches VK_NUMPAD7 or VK_HOME
    // depending on its lock.
    for (unsigned code = 8; code < 256; ++code) {
        if ((keys[code / 8] >> (code % 8) & 1) && KeyFromCode(code, state) == key)
            return true;
    }
    return false;
}

int MillisecondsSinceKey()
{
    // Capped at INT_MAX, about 24.8 days, so that a longer pause does not turn negative.
    return static_cast<int>(std::min<std::int64_t>(NowMilliseconds() - GetServer().last_key_press, INT_MAX));
}

} // namespace platform
