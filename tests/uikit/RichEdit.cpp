/*
 * Drives RichEdit through a real window, with mouse clicks and keys sent by the desktop and
 * results read from the control, the clipboard, the selection, the accessibility object or the
 * screen's pixels. Input arrives some time after it is sent, so Fields waits: its constructor for
 * layout and foreground, Click for the focus, Reads for the expected text. Tests have to click a
 * field before they type into it. Calls made directly on a control are checked at once, except
 * where the screen has to catch up.
 */
#include <atk/atk.h>
#include <doctest/doctest.h>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollBar.h"

using namespace ui;
using desktop::WaitUntil;

namespace {

constexpr char kEdits[] = R"(<Window>
  <VBox bkcolor="#FF141516" padding="10,10,10,10">
    <RichEdit name="first" height="30" align="vcenter" normaltextcolor="#FFFFFFFF" caretcolor="#FFFF0000"
              prompttext="Search" promptcolor="#FF00FF00" text="one two"/>
    <RichEdit name="second" height="30" wanttab="false" wantreturnmsg="true" normaltextcolor="#FFFFFFFF"/>
    <Label text="Code" height="20"/>
    <RichEdit name="code" height="30" number="true"/>
    <RichEdit name="secret" height="30" password="true" text="hunter2"/>
    <RichEdit name="lines" height="60" multiline="true" vscrollbar="true" normaltextcolor="#FFFFFFFF"/>
    <Control name="rest" height="stretch"/>
  </VBox>
</Window>)";

// Opens the window for one test and closes it again. A test may end with the window already
// destroyed, and gone then keeps the destructor from touching it.
struct Fields {
    Fields() : screen(Stage()), window(new LayoutWindow(kEdits, &gone))
    {
        REQUIRE(window->Open({100, 100, 400, 400}));
        // Keys go to the foreground window and clicks need real rectangles, so no test may start
        // before both are there.
        WaitUntil(
            [&] { return Edit(L"first")->GetHeight() > 0 && platform::GetForegroundWindow() == window->GetHWND(); });
    }
    ~Fields()
    {
        if (!gone)
            platform::DestroyWindow(window->GetHWND());
    }

    // Gives null when the name is unknown or belongs to another kind of control.
    RichEdit* Edit(const std::wstring& name) { return dynamic_cast<RichEdit*>(window->FindControl(name)); }
    POINT On(const std::wstring& name)
    {
        // Control rectangles count from the window's corner, which Open put at 100, 100 on the
        // screen. Four pixels from the left edge is within the first letter of a text that starts
        // there, which the middle click test relies on.
        const UiRect rect = Edit(name)->GetPos();
        return {100 + rect.left + 4, 100 + rect.GetCenter().y};
    }
    void Click(const std::wstring& name)
    {
        screen.Click(On(name));
        REQUIRE(WaitUntil([&] { return Edit(name)->IsFocused(); }));
    }
    bool Reads(const std::wstring& name, const std::wstring& text)
    {
        const bool reads = WaitUntil([&] { return Edit(name)->GetText() == text; });
        // After a timeout the text that was really there goes into the test's output.
        if (!reads)
            MESSAGE(TextUtil::UnicodeToMBCS(Edit(name)->GetText()));
        return reads;
    }

    // Members are initialised in this order: the stage stands before the window is made, and gone
    // is already false when its address is handed over.
    desktop::Desktop& screen;
    bool gone = false;
    LayoutWindow* window;
};

} // namespace

TEST_CASE("Typing with real keys, and text from one field to the next")
{
    Fields fields;
    int changes = 0;
    fields.Edit(L"first")->AttachTextChange([&](EventArgs*) {
        ++changes;
        return true;
    });
    // A screen reader reads out what it is told of.
    std::vector<std::string> told;
    // The signal calls a plain C function, so the lambda captures nothing and gets the list as its
    // user data. The unary plus turns it into a function pointer, which G_CALLBACK can cast.
    const auto listen = [](AtkObject*, int, int, const char* text, std::vector<std::string>* list) {
        list->push_back(text);
    };
    g_signal_connect(fields.Edit(L"first")->GetUIAProvider()->GetAccessible(), "text-insert", G_CALLBACK(+listen),
                     &told);
    fields.Click(L"first");
    fields.screen.Key("End");
    fields.screen.Type(L" é中م");
    CHECK(fields.Reads(L"first", L"one two é中م"));
    // Each typed character is announced by itself and counts as one change, the leading space
    // included.
    CHECK(told == std::vector<std::string>{" ", "é", "中", "م"});
    CHECK(changes == 4);

    fields.screen.Key("Control+a");
    fields.screen.Key("Control+c");
    fields.Click(L"second");
    fields.screen.Key("Control+v");
    CHECK(fields.Reads(L"second", L"one two é中م"));

    // What is selected goes to the middle button, and the clipboard keeps what it has.
    fields.screen.DoubleClick(fields.On(L"first"));
    REQUIRE(WaitUntil([] { return platform::GetSelectedText() == L"one"; }));
    fields.screen.Click(fields.On(L"second"), 2);
    // The click sets the caret after the "o", and the selected "one" goes in there: "o" + "one" +
    // "ne two".
    CHECK(fields.Reads(L"second", L"oonene two é中م")); // behind its first letter
    CHECK(platform::GetClipboardText() == L"one two é中م");

    // One line, and digits only, also from the clipboard, which keeps what it has.
    platform::SetClipboardText(L"\n\na1b2\nc9");
    fields.Click(L"code");
    fields.screen.Key("Control+v");
    fields.screen.Key("Shift+Insert");
    fields.screen.Type(L"x3٤۵６");
    // A paste skips the empty lines at the start, takes "a1b2" up to the next break and drops the
    // letters, so two pastes give "1212". Of the typed characters "x" is dropped, and the Arabic,
    // Persian and full-width digits are turned into 4, 5 and 6.
    CHECK(fields.Reads(L"code", L"12123456"));
    CHECK(platform::GetClipboardText() == L"\n\na1b2\nc9");
}

TEST_CASE("One step back takes a paste or a word")
{
    Fields fields;
    platform::SetClipboardText(L"pasted");
    fields.Click(L"second");
    fields.screen.Key("Control+v");
    fields.screen.Type(L"s\uFEFBe"); // the second key writes two letters
    CHECK(fields.Reads(L"second", L"pasteds\u0644\u0627e"));
    // Everything typed since the paste forms one step, including the two letters that came from
    // one key. The paste is a step of its own, and redo brings back just that one.
    fields.screen.Key("Control+z");
    CHECK(fields.Reads(L"second", L"pasted"));
    fields.screen.Key("Control+z");
    CHECK(fields.Reads(L"second", L""));
    fields.screen.Key("Control+Shift+z");
    CHECK(fields.Reads(L"second", L"pasted"));
}

TEST_CASE("A password goes nowhere but to the program")
{
    Fields fields;
    platform::SetClipboardText(L"before");
    platform::SetSelectedText(L"before");
    RichEdit* secret = fields.Edit(L"secret");
    fields.Click(L"secret");
    // Copy and cut are tried in both of their key forms while all is selected. End then drops the
    // selection, so the "!" is appended; had a cut worked or the selection stayed, "hunter2" would
    // be missing below.
    for (const char* keys : {"Control+a", "Control+c", "Control+x", "Control+Insert", "Shift+Delete", "End"})
        fields.screen.Key(keys);
    fields.screen.Type(L"!");
    CHECK(fields.Reads(L"secret", L"hunter2!"));
    CHECK(platform::GetClipboardText() == L"before");
    CHECK(platform::GetSelectedText() == L"before");
    CHECK(secret->GetUIAProvider()->IsPassword());
    // The accessibility value must not give the text away, although GetText still returns it to
    // the program.
    CHECK(secret->GetUIAProvider()->GetValue().find(L"hunter") == std::wstring::npos);
    secret->SetPassword(false);
    CHECK(secret->GetText() == L"hunter2!");
}

TEST_CASE("Tab and Return mean what the field wants them to")
{
    Fields fields;
    int returns = 0;
    fields.Edit(L"second")->AttachEvent(EventType::Return, [&](EventArgs*) {
        ++returns;
        return true;
    });
    fields.Click(L"second");
    fields.screen.Type(L"a");
    fields.screen.Key("Return");
    CHECK(WaitUntil([&] { return returns == 1; }));
    // With wanttab off, Tab moves the focus past the label to the next edit, which takes digits
    // only; hence the "5". Return raised the event and left no character in "second".
    fields.screen.Key("Tab");
    fields.screen.Type(L"5");
    CHECK(fields.Reads(L"code", L"5"));
    CHECK(fields.Edit(L"second")->GetText() == L"a");

    fields.Click(L"lines");
    fields.screen.Type(L"b");
    fields.screen.Key("Return");
    fields.screen.Key("Tab");
    // A multiline edit takes both keys as text, and a line break reads back as a single \r.
    CHECK(fields.Reads(L"lines", L"b\r\t"));
}

TEST_CASE("Prompt, text and caret are seen when they should be")
{
    Fields fields;
    RichEdit* first = fields.Edit(L"first");
    const UiRect rect = first->GetPos();
    // Looks for at least one pixel of the field close to the colour. Text edges are blended with
    // the background, so a distance of 24 is allowed.
    const auto is_seen = [&](std::uint32_t color) {
        const desktop::Picture picture =
            fields.screen.Look({100 + rect.left, 100 + rect.top, 100 + rect.right, 100 + rect.bottom});
        return std::any_of(picture.pixels.begin(), picture.pixels.end(),
                           [&](std::uint32_t pixel) { return desktop::IsNear(pixel, color, 24); });
    };
    const auto shows = [&](std::uint32_t color) { return WaitUntil([&] { return is_seen(color); }); };
    const auto stays_away = [&](std::uint32_t color) { // for longer than the caret blinks
        // The colour has to go first and then stay unseen for the whole second wait. A single look
        // could fall into the dark half of a blink.
        return WaitUntil([&] { return !is_seen(color); }) && !WaitUntil([&] { return is_seen(color); }, 600);
    };
    // White is the text, green the prompt and red the caret, as set in kEdits. The field has text
    // but no focus, so only white may show.
    CHECK(shows(0xFFFFFF));
    CHECK(stays_away(0x00FF00));
    CHECK(stays_away(0xFF0000));
    first->SetText(L"");
    CHECK(shows(0x00FF00));
    first->SetFocus();
    CHECK(shows(0xFF0000));
    first->SetText(L"text");
    // A selection hides the caret even though the field keeps the focus.
    first->SetSelAll();
    CHECK(stays_away(0xFF0000));
    first->SetSelNone();
    CHECK(shows(0xFF0000));
    first->SetEnabled(false);
    CHECK_FALSE(first->IsFocused());
    CHECK(stays_away(0xFF0000));
}

TEST_CASE("A bar comes when the text needs it, and the text makes room")
{
    Fields fields;
    RichEdit* lines = fields.Edit(L"lines");
    CHECK_FALSE(lines->IsVScrollBarValid());
    // The natural height of the still empty edit is one line plus one pixel.
    const int line = lines->GetNaturalSize(0).cy - 1;
    lines->SetText(L"1\n2\n3\n4\n5");
    CHECK(lines->IsVScrollBarValid());
    // Five lines less the field's own height of 60 is what can be scrolled; a position beyond that
    // is held at this end.
    CHECK(lines->GetScrollRange().cy == 5 * line - 60);
    lines->SetScrollPos({0, 12});
    CHECK(lines->GetScrollPos().cy == 12);
    lines->SetScrollPos({0, 500});
    CHECK(lines->GetScrollPos().cy == 5 * line - 60);
    lines->SetText(L"1");
    CHECK_FALSE(lines->IsVScrollBarValid());
}

TEST_CASE("A handler may destroy the edit whose text changes")
{
    Fields fields;
    RichEdit* first = fields.Edit(L"first");
    bool destroyed = false;
    first->AttachCallback([&] { destroyed = true; });
    first->AttachTextChange([&](EventArgs*) {
        // The edit goes away while it is still reporting its own change. The pointer is dead
        // afterwards, so only the flag set by its callback tells the outcome.
        first->GetParent()->Remove(first);
        return true;
    });
    fields.Click(L"first");
    fields.screen.Type(L"x");
    CHECK(WaitUntil([&] { return destroyed; }));
}

TEST_CASE("Coloured pieces keep their colour, and what follows does not take it")
{
    Fields fields;
    RichEdit* edit = fields.Edit(L"second");
    // Without rich mode the call adds nothing.
    edit->AddColorText(L"not yet", L"#FFFF0000");
    CHECK(edit->GetTextLength() == 0);
    edit->SetRich(true);
    edit->AddColorText(L"\u25A0", L"#FFFF0000");
    edit->AddColorText(L"\u25A0\u25A0", L"#FF00FF00");
    // Replaces the empty selection at the end, right behind the green squares, and must come out
    // in the field's normal white.
    edit->ReplaceSel(L"\u25A0", false);
    CHECK(edit->GetText() == L"\u25A0\u25A0\u25A0\u25A0");
    const UiRect rect = edit->GetPos();
    CHECK(WaitUntil([&] {
        const auto pixels =
            fields.screen.Look({100 + rect.left, 100 + rect.top, 100 + rect.right, 100 + rect.bottom}).pixels;
        const auto count = [&](std::uint32_t color) { return std::count(pixels.begin(), pixels.end(), color); };
        // Filled squares have enough pixels of the pure colour to be counted without tolerance.
        // Green stands for two squares and so needs twice as many.
        return count(0xFF0000) > 20 && count(0x00FF00) > 40 && count(0xFFFFFF) > 20;
    }));
}
