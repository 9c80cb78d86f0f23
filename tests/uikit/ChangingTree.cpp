// Trees that change while they are taken in, laid out or switched.

#include <doctest/doctest.h>

#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/TabBox.h"

using namespace ui;

namespace {

// Opens a window of 400 by 300 around the given content and takes it down through its handle at
// the end of the test.
struct OpenWindow {
    explicit OpenWindow(const std::string& content)
    {
        Stage();
        window = new LayoutWindow("<Window>" + content + "</Window>");
        REQUIRE(window->Open({100, 100, 500, 400}));
        // The test's changes then meet a window that has been painted once.
        window->Paint();
    }
    ~OpenWindow() { platform::DestroyWindow(window->GetHWND()); }

    LayoutWindow* window = nullptr;
};

class Card : public VBox {
public:
    void DoInit() override
    {
        edit = new RichEdit;
        edit->SetRich(true);
        // The texts are set before Add, while the field belongs to no window yet; they have to
        // survive until it does.
        edit->SetText(L"a");
        edit->AddColorText(L"b", L"#FFFF0000");
        edit->AddColorTextWithFont(L"c", L"#FFFF0000", L"");
        Add(edit);
    }

    RichEdit* edit = nullptr;
};

class Hook : public Control {
public:
    void SetPos(UiRect rect) override
    {
        Control::SetPos(rect);
        // The step is taken out before it runs: it may cause another SetPos, which must not run it
        // again.
        if (const auto step = std::exchange(when_placed, {}))
            step();
    }

    std::function<void()> when_placed;
};

} // namespace

TEST_CASE("What a card adds to itself is initialised, with the texts that waited, when its row enters the window")
{
    const OpenWindow open("<VBox/>");
    auto* row = new HBox;
    auto* card = new Card;
    // The card goes into a row that is itself outside the window, so its DoInit is expected only
    // when the row is added to the root.
    row->Add(card);
    open.window->GetRoot()->Add(row);
    REQUIRE(card->edit);
    CHECK(card->edit->GetText() == L"abc");
}

TEST_CASE("What a control asks for while it is placed is laid out without further help")
{
    for (const char* box : {"<Box/>", "<VBox/>", "<HBox/>", "<TileBox/>"}) {
        CAPTURE(box);
        const OpenWindow open(box);
        Box* root = open.window->GetRoot();
        auto* hook = new Hook;
        hook->SetFixedHeight(11);
        // Runs in the middle of the box's layout: it adds 40 siblings to the list being gone
        // through, then asks for a new height after the hook has been given its place.
        hook->when_placed = [&] {
            for (int i = 0; i < 40; ++i) // the list of children moves in memory
                root->Add(new Control);
            hook->SetFixedHeight(120);
        };
        root->Add(hook);
        root->Add(new Control);
        // Nothing here asks for a layout; the change from 11 to 120 has to arrive through the
        // event loop alone.
        CHECK(desktop::WaitUntil([&] { return hook->GetHeight() == 120; }, 5000));
    }
}

TEST_CASE("The focus goes to the new page of a tab box, and Tab works before the next layout")
{
    // The fields with wanttab="false" let Tab move the focus on instead of keeping the key for
    // themselves.
    const OpenWindow open(R"(<VBox><RichEdit name="outside" wanttab="false"/><TabBox name="tabs">
        <Box><RichEdit name="first"/></Box><Box><RichEdit name="second" wanttab="false"/></Box></TabBox></VBox>)");
    Window& window = *open.window;
    window.SetFocusControl(window.FindControl(L"first"));
    static_cast<TabBox*>(window.FindControl(L"tabs"))->SelectItem(1);
    CHECK(window.GetFocusControl() == window.FindControl(L"second"));
    // No loop has run since SelectItem, so the new page is not laid out yet. From the last field
    // Tab goes round to the first, passing over the hidden page.
    window.SendMessage(WM_KEYDOWN, VK_TAB);
    CHECK(window.GetFocusControl() == window.FindControl(L"outside"));
}
