/*
 * Presses real keys on a test desktop and checks whether they reach an input method or the window,
 * for various focused controls. What the edit makes of a word is read from its text and from the
 * pixels on the screen. The tests share one input method, and one of them ends it and starts
 * another. Everything outside answers with delay, so conditions are waited for and not checked
 * once.
 */
#include "tests/desktop/InputMethod.h"

#include <doctest/doctest.h>

#include <optional>

#include "platform/window/KeyListener.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/RichEdit.h"

using namespace ui;
using desktop::WaitUntil;

namespace {

// The caret is red in "edit" alone, so that it can be found by its colour on the screen.
constexpr char kFields[] = R"(<Window>
  <VBox bkcolor="#FF141516" padding="10,10,10,10">
    <RichEdit name="edit" height="30" normaltextcolor="#FFFFFFFF" caretcolor="#FFFF0000"/>
    <RichEdit name="other" height="30"/>
    <RichEdit name="secret" height="30" password="true"/>
    <RichEdit name="fixed" height="30" readonly="true" text="to read"/>
    <Button name="button" height="30" keyboard="true"/>
  </VBox>
</Window>)";
// A window without a field for text, in which the input method must hear nothing.
constexpr char kFilm[] = R"(<Window><VBox bkcolor="#FF000000"/></Window>)";

class Opened {
public:
    Opened(const char* layout, const UiRect& place, HWND owner = nullptr) : window(new LayoutWindow(layout, &gone_))
    {
        REQUIRE(window->Open(place, owner));
        // Keys go to the window in the foreground, so a test may not begin before this one is
        // there.
        REQUIRE(WaitUntil([&] { return platform::GetForegroundWindow() == window->GetHWND(); }));
    }
    ~Opened()
    {
        // A window that has already ended has set the flag, and its pointer must not be used any
        // more.
        if (!gone_)
            platform::DestroyWindow(window->GetHWND());
    }

    RichEdit& Edit(const std::wstring& name) { return dynamic_cast<RichEdit&>(*window->FindControl(name)); }
    void Focus(const std::wstring& name)
    {
        Control* const control = window->FindControl(name);
        control->SetFocus();
        REQUIRE(control->IsFocused());
    }

    LayoutWindow* const window;

private:
    // Initialized after window, so a value written during the window's construction would be
    // replaced by false.
    bool gone_ = false;
};

// One for all tests: a client that has not heard yet of the end of one would wait for its answers.
std::optional<desktop::InputMethod>& TheMethod()
{
    Stage();
    // Made on the first call and kept between tests. The optional lets a test end the method and
    // put a new one in the same place, where references to it stay valid.
    static std::optional<desktop::InputMethod> method(std::in_place);
    return method;
}

// Whether the next letter goes to the input method, and not to the window.
bool IsHeard(const desktop::InputMethod& method)
{
    // The answer comes from a real "x", pressed until the method's count rises or the listener
    // sees it, for at most 20 tries of a second each. A call therefore leaves letters behind, in
    // the window or in the word being written.
    const int before = method.GetKeyCount();
    bool in_window = false;
    platform::SetKeyListener([&](const platform::KeyStroke& key) {
        in_window = in_window || (key.is_down && key.text == "x");
        return false;
    });
    // The first ones are lost while the window manager has not given us the keys yet.
    for (int i = 0; i < 20 && !in_window && method.GetKeyCount() == before; ++i) {
        Stage().Key("x");
        WaitUntil([&] { return in_window || method.GetKeyCount() > before; }, 1000);
    }
    // The inner parentheses are needed because doctest cannot take apart an expression with ||.
    REQUIRE((in_window || method.GetKeyCount() > before));
    // The listener refers to locals of this function and must be gone before it returns.
    platform::SetKeyListener({});
    return !in_window;
}

} // namespace

TEST_CASE("the input method hears what is typed into an edit, and nothing else")
{
    const desktop::InputMethod& method = *TheMethod();
    Opened film(kFilm, {50, 50, 350, 350});
    CHECK_FALSE(IsHeard(method));
    Opened fields(kFields, {400, 50, 800, 350});
    CHECK_FALSE(IsHeard(method));
    struct Case {
        const wchar_t* name;
        bool is_heard;
    };
    // Fields that are heard alternate with others that are not, so switching on and off are both
    // tried; the last two go from one edit straight to another. Password and read-only edits count
    // as not heard although they are edits.
    for (const Case& c : {Case{L"edit", true},
                          {L"button", false},
                          {L"other", true},
                          {L"secret", false},
                          {L"edit", true},
                          {L"fixed", false},
                          {L"other", true},
                          {L"edit", true}}) {
        CAPTURE(TextUtil::UnicodeToMBCS(c.name));
        fields.Focus(c.name);
        CHECK(IsHeard(method) == c.is_heard);
    }
    Stage().Key("space"); // the word is written
    CHECK(WaitUntil([&] { return fields.Edit(L"edit").GetText().ends_with(L"中"); }));

    platform::SetForegroundWindow(film.window->GetHWND());
    CHECK_FALSE(IsHeard(method));
    platform::SetForegroundWindow(fields.window->GetHWND());
    // Either outcome for the focus is accepted after coming back; the method just has to agree
    // with it.
    CHECK(IsHeard(method) == fields.Edit(L"edit").IsFocused());
    {
        const Opened pop_up(kFilm, {500, 100, 600, 200}, fields.window->GetHWND());
        CHECK_FALSE(IsHeard(method));
    }
    // Sets the focus anew, as the pop-up took the foreground in between.
    fields.Focus(L"edit");
    CHECK(IsHeard(method));
}

TEST_CASE("an edit goes on without an input method that ends in the middle of a word, and with the next one")
{
    std::optional<desktop::InputMethod>& method = TheMethod();
    Opened fields(kFields, {400, 50, 800, 350});
    RichEdit& edit = fields.Edit(L"edit");
    fields.Focus(L"edit");
    // Looks for one exact colour in the strip of the screen that holds the first field. These
    // pixels carry no alpha, unlike the colours in the layout.
    const auto sees = [&](std::uint32_t color) {
        const std::vector<std::uint32_t> pixels = Stage().Look({400, 50, 800, 100}).pixels;
        return std::ranges::find(pixels, color) != pixels.end();
    };
    constexpr std::uint32_t caret = 0xFF0000;
    constexpr std::uint32_t word = 0x26292C; // the bubble that it stands in
    const auto begins_word = [&] {           // with the letter after the one that comes while the window still settles
        return WaitUntil([&] { return IsHeard(*method) && WaitUntil([&] { return sees(word); }, 1000); });
    };
    REQUIRE(begins_word());
    CHECK(WaitUntil([&] { return !sees(caret); }));
    // A single look without a caret could have met the dark phase of its blinking, so it has to
    // stay away for this long.
    CHECK_FALSE(WaitUntil([&] { return sees(caret); }, 800)); // longer than it blinks
    fields.Focus(L"other");
    CHECK(WaitUntil([&] { return !sees(word); }));
    fields.Focus(L"edit");
    REQUIRE(begins_word());

    // The method ends while its word is still open. The edit must drop the word, show its caret
    // and take plain keys again.
    method.reset();
    CHECK(WaitUntil([&] { return sees(caret) && !sees(word); }));
    Stage().Type(L"yy");
    CHECK(WaitUntil([&] { return edit.GetText().ends_with(L"yy"); }));

    method.emplace();
    // The lambda reads the optional at each call and so asks the new method.
    CHECK(begins_word());
    Stage().Key("space");
    CHECK(WaitUntil([&] { return edit.GetText().ends_with(L"中"); }));
}
