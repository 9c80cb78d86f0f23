/*
 * Drives the text services of an edit without a real control. FakeHost answers what the services
 * ask, such as properties, font, limit and held keys, from plain fields, and keeps what they
 * report, such as caret, scroll place and changes, in others. Press and Mouse turn short
 * descriptions into window messages, and State writes text and selection back as one string, so
 * that a case can be a start text, some keys and an expected string. Fields like max_length, align
 * or client are set right after construction, before the keys or calls that depend on them.
 */
#include <doctest/doctest.h>

#include <map>
#include <set>

#include "platform/window/Messages.h"
#include "platform/window/Window.h"
#include "tests/uikit/Canvas.h"
#include "uikit/controls/TextServices.h"
#include "uikit/core/TextUtil.h"

using namespace ui;

namespace {

// An edit that is nothing but its answers.
class FakeHost : public ITextHost {
public:
    explicit FakeHost(const std::wstring& text, unsigned properties = 0)
        : properties(properties), services(CreateTextServices(*this))
    {
        services->LoadText(text);
        services->TxSendMessage(WM_SETFOCUS, 0, 0);
    }

    unsigned TxGetPropertyBits(unsigned mask) override { return properties & mask; }
    CharFormat TxGetCharFormat() override
    {
        // Static, since only a pointer to it is handed out, which has to stay good after the call
        // returns.
        static const Font font({L"Noto Sans", 14});
        return {&font, 0xFFFFFFFF};
    }
    TextAlign TxGetParaAlign() override { return align; }
    int TxGetMaxLength() override { return max_length; }
    wchar_t TxGetPasswordChar() override { return L'*'; }
    std::uint32_t TxGetSelectionColor() override { return 0xFF0000FF; }
    UiRect TxGetClientRect() override { return client; }
    bool TxHasScrollBar(ScrollAxis axis) override { return axis == ScrollAxis::Vertical && has_bar; }
    bool TxIsKeyDown(int key) override { return held.contains(key); }
    void TxFilterInput(std::wstring& text) override { std::erase(text, L'#'); }
    void TxSetScrollRange(ScrollAxis axis, int min, int max) override
    {
        if (axis == ScrollAxis::Vertical)
            content = max - min;
    }
    void TxSetScrollPos(ScrollAxis axis, int position) override
    {
        if (axis == ScrollAxis::Vertical)
            scroll = position;
    }
    void TxEnableScrollBar(ScrollAxis, bool) override {}
    void TxInvalidateRect() override {}
    void TxCreateCaret(int, int height) override { caret_height = height; }
    void TxSetCaretPos(int x, int y) override { caret = {x, y}; }
    void TxSetTimer(unsigned, unsigned) override {}
    void TxKillTimer(unsigned) override {}
    void TxSetCapture(bool) override {}
    void TxNotify() override { ++changes; }

    // "Control+Shift+Left", a text to type, or "Input+text" for one that an input method writes at once.
    void Press(const std::wstring& combination)
    {
        // A last part found here is sent as a key, so these words cannot be typed as text. Other
        // words without a plus are typed letter by letter.
        static const std::map<std::wstring, int> keys = {
            {L"Left", VK_LEFT},     {L"Right", VK_RIGHT},     {L"Home", VK_HOME},   {L"End", VK_END},
            {L"Up", VK_UP},         {L"Down", VK_DOWN},       {L"Back", VK_BACK},   {L"Delete", VK_DELETE},
            {L"Return", VK_RETURN}, {L"Control", VK_CONTROL}, {L"Shift", VK_SHIFT}, {L"Insert", VK_INSERT}};
        const std::vector<std::wstring> parts = TextUtil::Split(combination, L"+");
        if (parts.front() == L"Input") {
            // The characters of one input are numbered from 1 in lParam, while typed ones carry 0.
            // Undo takes "Input+世界" back as a whole, but typed "你好吗" by one character.
            for (LPARAM place = 1; const wchar_t character : parts.back())
                services->TxSendMessage(WM_CHAR, static_cast<WPARAM>(character), place++);
            return;
        }
        for (std::size_t i = 0; i + 1 < parts.size(); ++i)
            held.insert(keys.at(parts[i]));
        const auto key = keys.find(parts.back());
        // After the named keys comes a letter with a modifier, sent by its own code. "Control+A"
        // needs the capital, because the key code of a letter is that of its capital. No WM_CHAR
        // follows in either case.
        if (key != keys.end())
            services->TxSendMessage(WM_KEYDOWN, static_cast<WPARAM>(key->second), 0);
        else if (parts.size() > 1)
            services->TxSendMessage(WM_KEYDOWN, static_cast<WPARAM>(parts.back().front()), 0);
        else
            for (const wchar_t character : combination)
                services->TxSendMessage(WM_CHAR, static_cast<WPARAM>(character), 0);
        // Released after each combination, or the next Press would still count Control or Shift as
        // held.
        held.clear();
    }
    void Mouse(UINT message, CPoint point, WPARAM buttons = MK_LBUTTON)
    {
        services->TxSendMessage(message, buttons, MAKELPARAM(point.x, point.y));
    }

    // The text with "|" for the caret or "[" and "]" around the selection.
    std::wstring State() const
    {
        std::wstring text = services->GetText();
        const TextRange selection = services->GetSelection();
        if (selection.IsEmpty())
            return text.insert(static_cast<std::size_t>(selection.start), L"|");
        // The end goes first, because a mark at the start would move it by one. For a selection
        // from 0 to 1 in "one two" this gives "o]ne two", then "[o]ne two".
        text.insert(static_cast<std::size_t>(selection.end), L"]");
        return text.insert(static_cast<std::size_t>(selection.start), L"[");
    }

    unsigned properties;
    TextAlign align = TextAlign::Left;
    int max_length = 100;
    UiRect client{10, 10, 210, 30};
    bool has_bar = false;
    std::set<int> held;
    int content = 0;
    int scroll = 0;
    int caret_height = 0;
    CPoint caret;
    int changes = 0;
    // Members are built in this order and destroyed in reverse, so the answers above are set
    // before CreateTextServices gets the host, and they outlive the services.
    std::unique_ptr<ITextServices> services;
};

constexpr unsigned kLines = TXTBIT_MULTILINE | TXTBIT_WORDWRAP;

std::string Utf8(const std::wstring& text)
{
    return TextUtil::UnicodeToMBCS(text);
}

} // namespace

TEST_CASE("Keys move the caret, select and change the text")
{
    struct Case {
        std::wstring text;
        std::vector<std::wstring> keys;
        std::wstring state;
        unsigned properties = 0;
    };
    // Undo goes by steps: a typed word, a run of deletions, one input or a single Chinese
    // character. Moving the caret ends a step, so "on", Left, Right, "e" loses only the e. In the
    // case that ends with "a[bc]", Delete takes the selected c and Back the b; two undos bring
    // back "ab[c]" with its caret at the left end, and Shift+Left then widens it to "a[bc]".
    const Case cases[] = {
        {L"", {L"ab", L"Left", L"c"}, L"ac|b"},
        {L"one two", {L"Control+Right"}, L"one| two"},
        {L"one two", {L"End", L"Control+Left"}, L"one |two"},
        {L"one two", {L"Control+Shift+Right", L"Delete"}, L"| two"},
        {L"one two", {L"Shift+End", L"Left"}, L"|one two"},
        {L"one two", {L"Control+A", L"x"}, L"x|"},
        {L"one two", {L"End", L"Control+Back"}, L"one |"},
        {L"one two", {L"Control+Delete"}, L"| two"},
        {L"one two", {L"Right", L"Shift+Home"}, L"[o]ne two"},
        // What a reader sees as one character is one.
        {L"e\u0301a", {L"Right"}, L"e\u0301|a"},
        {L"\U0001F469\u200D\U0001F4BBx", {L"Right", L"Back"}, L"|x"},
        {L"\U0001F469\u200D\U0001F4BBx", {L"Delete"}, L"|x"},
        {L"\u0E01\u0E33", {L"End", L"Back"}, L"\u0E01|"}, // Thai loses its marks one by one
        // Right and left are those of the screen, whatever way the letters run.
        {L"\u0645\u0631\u062D", {L"Left"}, L"\u0645|\u0631\u062D"},
        // Undo
        {L"", {L"one two", L"Control+Z"}, L"one |"},
        {L"abc", {L"End", L"Back", L"Back", L"Control+Z"}, L"abc|"},
        {L"abc", {L"Delete", L"Delete", L"Control+Z"}, L"|abc"},
        {L"\U0001F469\u200D\U0001F4BBx", {L"End", L"Back", L"Back", L"Control+Z"}, L"\U0001F469\u200D\U0001F4BBx|"},
        {L"abc", {L"End", L"Shift+Left", L"Delete", L"Back", L"Control+Z", L"Control+Z", L"Shift+Left"}, L"a[bc]"},
        {L"one two", {L"Control+Shift+Right", L"six", L"Control+Z"}, L"[one] two"},
        {L"", {L"on", L"Left", L"Right", L"e", L"Control+Z"}, L"on|"},
        {L"", {L"你好吗", L"Control+Z"}, L"你好|"},
        {L"", {L"ไทย", L"Control+Z"}, L"ไท|"},
        {L"", {L"Input+你好", L"Input+世界", L"Control+Z"}, L"你好|"},
        {L"", {L"Input+你好", L"Input+世界", L"Control+Z", L"Control+Z", L"Control+Y"}, L"你好|"},
        {L"", {L"س", L"Input+لا", L"م", L" لك", L"Control+Z"}, L"سلام |"}, // one key writes two letters
        {L"سلام لك", {L"Control+Shift+Left", L"Delete", L"Control+Z"}, L"[سلام] لك"},
        {L"abc", {L"Control+A", L"x", L"Control+Z", L"Control+Y"}, L"x|"},
        {L"abc", {L"x", L"Control+Z", L"y", L"Control+Shift+Z"}, L"y|abc"},
        // What does not belong into the text
        {L"", {L"a\x1b\x07#b", L"Return"}, L"ab|"},
        {L"", {L"a", L"Return", L"b"}, L"a\rb|", kLines},
        {L"abc", {L"x", L"Back", L"Delete", L"Control+Z"}, L"|abc", TXTBIT_READONLY},
        // A password has no words.
        {L"one two", {L"Control+Right"}, L"one two|", TXTBIT_USEPASSWORD},
        {L"one two", {L"End", L"Control+Back"}, L"|", TXTBIT_USEPASSWORD},
        // Lines
        {L"abc\rde", {L"End", L"Down"}, L"abc\rde|", kLines},
        {L"abc\rde\rfgh", {L"End", L"Down", L"Down"}, L"abc\rde\rfgh|", kLines},
        {L"abc\rde", {L"Control+End", L"Home", L"Up", L"Up"}, L"|abc\rde", kLines},
        {L"abc\rde", {L"Control+End", L"Home", L"Back"}, L"abc|de", kLines},
    };
    for (const Case& test : cases) {
        FakeHost host(test.text, test.properties);
        for (const std::wstring& key : test.keys)
            host.Press(key);
        CAPTURE(Utf8(test.text));
        CAPTURE(Utf8(test.keys.back()));
        CHECK(Utf8(host.State()) == Utf8(test.state));
    }
}

TEST_CASE("Only what the viewer enters is limited")
{
    FakeHost host(L"");
    host.max_length = 3;
    host.Press(L"abcd");
    CHECK(host.State() == L"abc|");
    host.Press(L"Shift+Home");
    // The three selected letters give way to the x, so three new ones fit and only the 1 is
    // dropped.
    host.Press(L"xyz1");
    CHECK(host.State() == L"xyz|");
    // An end of -1 means the end of the text. ReplaceSelection does not heed the limit: 6 letters
    // go in where only 3 may be typed.
    host.services->SetSelection(0, -1);
    host.services->ReplaceSelection(L"longer", false);
    CHECK(host.State() == L"longer|");
}

TEST_CASE("A change is told once, also when the text stays the same")
{
    FakeHost host(L"abc");
    const auto replace_all = [&](const std::wstring& text) {
        // Counted from before SetSelection, so selecting must not tell of a change either. Putting
        // nothing into an empty text tells of none.
        host.changes = 0;
        host.services->SetSelection(0, -1);
        host.services->ReplaceSelection(text, false);
        return host.changes;
    };
    CHECK(replace_all(L"abc") == 1);
    CHECK(replace_all(L"a\r\nb\nc") == 1);
    CHECK(host.services->GetText() == L"a\rb\rc");
    CHECK(replace_all(L"") == 1);
    CHECK(replace_all(L"") == 0);
}

TEST_CASE("The mouse sets the caret, selects letters and, after a double click, words")
{
    FakeHost host(L"one two three");
    // Moves the caret to the position and reads back where it was put; row 20 is the middle of the
    // field. This drops the selection, so both places are fetched before the button goes down.
    const auto place_of = [&](int position) {
        host.services->SetSelection(position, position);
        return CPoint(host.caret.x, 20);
    };
    const CPoint second = place_of(5);
    const CPoint last = place_of(13);
    host.Mouse(WM_LBUTTONDOWN, second);
    CHECK(host.State() == L"one t|wo three");
    host.Mouse(WM_MOUSEMOVE, last);
    CHECK(host.State() == L"one t[wo three]");
    host.Mouse(WM_LBUTTONUP, last, 0);
    host.Mouse(WM_MOUSEMOVE, second, 0);
    CHECK(host.State() == L"one t[wo three]");

    host.Mouse(WM_LBUTTONDBLCLK, second);
    CHECK(host.State() == L"one [two] three");
    // place_of runs before the move is sent and leaves the caret at 10. That the selection still
    // comes out as "two three" needs the double-clicked word to be remembered apart from the
    // selection.
    host.Mouse(WM_MOUSEMOVE, place_of(10));
    CHECK(host.State() == L"one [two three]");
}

TEST_CASE("The caret stays in view")
{
    FakeHost host(L"");
    for (int i = 0; i < 10; ++i)
        host.Press(L"long text ");
    CHECK(host.caret.x < host.client.right);
    CHECK(host.caret.x > host.client.right - 5);
    host.Press(L"Home");
    CHECK(host.caret.x == host.client.left);

    FakeHost lines(L"", kLines);
    lines.has_bar = true;
    lines.client = {0, 0, 100, 50};
    for (int i = 0; i < 5; ++i)
        lines.Press(L"Return");
    // Five returns make six lines of 20, so 120 in all. With 50 in view the scroll place is 120 -
    // 50 = 70, and the last line, at 100, has its caret at 100 - 70 = 30.
    CHECK(lines.caret_height == 20);
    CHECK(lines.content == 6 * 20);
    CHECK(lines.scroll == 6 * 20 - 50);
    CHECK(lines.caret.y == 30);
}

TEST_CASE("The caret stands at the end that it means, and always inside the field")
{
    enum End { Left, Right };
    struct Case {
        std::wstring text;
        End start;
        End end;
    };
    // Side of the text at which the caret stands after Home and after End. The first letter sets
    // the way of the line: "Vemo مرحبا" ends right although its last word runs to the left. Digits
    // alone run left to right.
    const Case cases[] = {
        {L"", Left, Left},           {L"lantern7", Left, Right},   {L"351", Left, Right},
        {L"مرحبا", Right, Left},     {L"Vemo مرحبا", Left, Right}, {L"مرحبا Vemo", Right, Left},
        {L"مرحبا 351", Right, Left},
    };
    for (const Case& test : cases) {
        for (const TextAlign align : {TextAlign::Left, TextAlign::Right}) {
            FakeHost host(test.text);
            host.align = align;
            const int width = host.services->TxGetNaturalSize(0).cx;
            // Right-aligned text leaves room for the caret: in the field from 10 to 210 it ends at
            // 210 - kCaretWidth, so a caret at its right end is still inside.
            const int left = align == TextAlign::Left ? host.client.left : host.client.right - kCaretWidth - width;
            CAPTURE(Utf8(test.text));
            host.Press(L"Home");
            CHECK(host.caret.x == left + (test.start == Right ? width : 0));
            host.Press(L"End");
            CHECK(host.caret.x == left + (test.end == Right ? width : 0));
        }
    }
}

TEST_CASE("A line that can only be read ends where its edit does")
{
    const std::wstring text = L"a title of many words";
    CHECK(FakeHost(text, TXTBIT_WORDWRAP | TXTBIT_READONLY).services->TxGetNaturalSize(50).cx <= 50);
    CHECK(FakeHost(text, TXTBIT_WORDWRAP).services->TxGetNaturalSize(50).cx > 50);
}

TEST_CASE("A text is drawn where its letters are measured")
{
    FakeHost host(L"Hello");
    host.align = TextAlign::Right;
    Canvas canvas(220, 40);
    host.services->TxDraw(*canvas, host.client, {0, 0, 220, 40});
    const UiRect drawn = canvas.Drawn();
    const int width = host.services->TxGetNaturalSize(0).cx;
    const int right = host.client.right - kCaretWidth;
    CHECK(drawn.right <= right);
    CHECK(drawn.right >= right - 3);
    CHECK(drawn.left >= right - width);

    // The selection lies under all of it.
    host.services->SetSelection(0, -1);
    host.services->TxDraw(*canvas, host.client, {0, 0, 220, 40});
    // The canvas is not cleared in between. The earlier letters lie within the selection, so the
    // whole drawing is its rectangle, as wide as the measured text and as high as the field.
    CHECK(canvas.Drawn() == UiRect(right - width, 10, right, 30));
    CHECK(canvas.At(right - width, 10) == 0xFF0000FF);
}
