/*
 * Sends real key presses through the desktop and checks the messages that a window gets for them:
 * key numbers, characters, their order and the state of held keys. The test window records its
 * messages, and the tests compare that record. ShowWithKeys comes first, as it waits for the focus
 * and empties the record of earlier keys. A test then presses keys and waits for the last release,
 * by which time whatever came before it has been recorded.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <thread>

#include "platform/window/KeyListener.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

// Joins the characters in the order they came. A wchar_t has 32 bits on Linux, so U+1F600 comes in
// one message and not as a pair.
std::wstring TextOf(const TestWindow& window)
{
    std::wstring text;
    for (const MSG& message : window.messages) {
        if (message.message == WM_CHAR)
            text += static_cast<wchar_t>(message.wParam);
    }
    return text;
}

void ShowWithKeys(TestWindow& window)
{
    window.Show();
    // Early presses may be lost while the window has no focus yet, so Escape is repeated until one
    // arrives. More of them may then still be under way.
    REQUIRE(WaitUntil([&] {
        TheDesktop().Key("Escape");
        return window.Last(WM_KEYDOWN).wParam == VK_ESCAPE; // and no key that the test before has left
    }));
    TheDesktop().Key("Pause"); // comes after the last Escape
    REQUIRE(WaitUntil([&] { return window.Last(WM_KEYUP).wParam == VK_PAUSE; }));
    window.messages.clear();
}

} // namespace

TEST_CASE("keys come by their numbers, text in every script")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    struct Case {
        const char* name;
        int key;
    };
    for (const Case& c : {Case{"Return", VK_RETURN},
                          {"Tab", VK_TAB},
                          {"Page_Up", VK_PRIOR},
                          {"Left", VK_LEFT},
                          {"F1", VK_F1},
                          {"Delete", VK_DELETE},
                          {"v", 'V'},
                          {"7", '7'},
                          {"KP_Add", VK_ADD}}) {
        CAPTURE(c.name);
        screen.Key(c.name);
        // The release comes after the press and its character, so both are there once it has been
        // seen.
        CHECK(WaitUntil([&] { return window.Last(WM_KEYUP).wParam == static_cast<WPARAM>(c.key); }));
        CHECK(window.Last(WM_KEYDOWN).wParam == static_cast<WPARAM>(c.key));
    }
    // Page_Up, Left, F1 and Delete write nothing; the plus is from the number pad.
    CHECK(TextOf(window) == L"\r\tv7+");

    window.messages.clear();
    const std::wstring text = L"Aé ж中ع\U0001F600";
    screen.Type(text);
    CHECK(WaitUntil([&] { return TextOf(window) == text; }));
}

TEST_CASE("a character follows its key as a message of its own, before what the key's handler posts")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    window.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_KEYDOWN)
            PostMessage(window, WM_USER, 0, 0);
        return message == WM_KEYDOWN; // handled, and the character comes all the same
    };
    screen.Key("x");
    CHECK(WaitUntil([&] { return window.Got(WM_USER) && window.Got(WM_KEYUP); }));
    // The handler posts while the key is being handled, so the character must already be ahead of
    // WM_USER in the queue.
    CHECK(window.Order({WM_KEYDOWN, WM_CHAR, WM_USER}) == std::vector<UINT>{WM_KEYDOWN, WM_CHAR, WM_USER});
}

TEST_CASE("what a key without a number writes comes before the next key, however busy the program is")
{
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    TheDesktop().Type(L"中文");
    TheDesktop().Key("Tab");
    // Sleeping handles no messages, so the keys pile up and are then taken in one go.
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // all of them are there
    CHECK(WaitUntil([&] { return window.Last(WM_KEYUP).wParam == VK_TAB; }));
    CHECK(TextOf(window) == L"中文\t");
    // The two Chinese characters come without a WM_KEYDOWN; the last pair is Tab with its own
    // character.
    CHECK(window.Order({WM_CHAR, WM_KEYDOWN}) == std::vector<UINT>{WM_CHAR, WM_CHAR, WM_KEYDOWN, WM_CHAR});
}

TEST_CASE("a listener hears each key first and may keep it")
{
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    std::string heard;
    SetKeyListener([&](const KeyStroke& key) {
        heard += (key.is_down ? "+" : "-") + key.text;
        // True keeps the key from the window, for the press as for the release.
        return key.text == "a";
    });
    for (const char* key : {"a", "Left", "b"})
        TheDesktop().Key(key);
    CHECK(WaitUntil([&] { return window.Last(WM_KEYUP).wParam == 'B'; }));
    // The listener refers to a local string and has to be gone before the test returns.
    SetKeyListener({});
    CHECK(heard == "+a-a+Left-Left+b-b");
    CHECK(TextOf(window) == L"b");
}

TEST_CASE("accents and letters make one character, also without an input method")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    // The last round checks that the input method works again after it was switched off.
    for (const bool enabled : {true, false, true}) {
        CAPTURE(enabled);
        SetInputMethodEnabled(window, enabled);
        window.messages.clear();
        screen.Key("dead_acute");
        screen.Key("e");
        screen.Key("dead_caron");
        screen.Key("s");
        screen.Key("x");
        // The plain x marks the end: once it is there, both accents have been dealt with. Five
        // keys make three characters.
        CHECK(WaitUntil([&] { return TextOf(window).ends_with(L"x"); }));
        CHECK(TextOf(window) == L"éšx");
    }
}

TEST_CASE("held keys are those of the message that is handled")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    bool control_with_a = false;
    // Starts as true, so that the check below also fails if the handler has never run.
    bool shift_with_a = true;
    window.handler = [&](UINT message, WPARAM wParam, LPARAM, LRESULT&) {
        if (message == WM_KEYDOWN && wParam == 'A') {
            control_with_a = IsKeyDown(VK_CONTROL);
            shift_with_a = IsKeyDown(VK_SHIFT);
        }
        return false;
    };
    screen.Key("Control+a"); // released long before we look
    // By the time A is handled, Control is already up on the real keyboard, yet IsKeyDown has to
    // report it as held.
    CHECK(WaitUntil([&] { return window.Last(WM_KEYUP).wParam == VK_CONTROL; }));
    CHECK(control_with_a);
    CHECK_FALSE(shift_with_a);
    CHECK_FALSE(IsKeyDown(VK_CONTROL));
    screen.HoldKey("Control");
    // Asked without handling any messages in between, so the answer has to come from the keyboard
    // itself.
    CHECK(IsKeyDownNow(VK_CONTROL));
    screen.ReleaseKey("Control");
    CHECK_FALSE(IsKeyDownNow(VK_CONTROL));
}

TEST_CASE("the window manager's close and Alt+F4 are a close command")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    ShowWithKeys(window);
    // Taking the command keeps the window open, which shows that closing is a request the program
    // can refuse.
    window.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) { return message == WM_SYSCOMMAND; };
    screen.Key("Alt+F4");
    CHECK(WaitUntil([&] { return window.Last(WM_SYSCOMMAND).wParam == SC_CLOSE; }));
    CHECK(IsWindow(window));
}
