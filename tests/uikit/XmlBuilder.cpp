#include <doctest/doctest.h>

#include "tests/desktop/Desktop.h"
#include "tests/uikit/ControlTree.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/ChildBox.h"
#include "uikit/controls/TreeView.h"

using namespace ui;

TEST_CASE("Elements become controls")
{
    const Toolkit toolkit;
    int inits = 0;
    struct Card : Box {
        explicit Card(int& inits) : inits(inits) {}
        void Init() override { ++inits; }
        int& inits;
    };
    XmlBuilder builder;
    Window window;
    auto* root = dynamic_cast<Box*>(builder.Create(
        LR"(<Window><VBox><Card name="card"><Label name="inside"/></Card><Unknown><Label name="lost"/></Unknown>
            <Label><Button name="in a label"/></Label><Label name="last"/></VBox></Window>)",
        [&](const std::wstring& name) { return name == L"Card" ? new Card(inits) : nullptr; }, &window));
    REQUIRE(root);
    window.AttachRoot(root);
    CHECK(inits == 1);
    CHECK(window.FindControl(L"inside")->GetParent() == window.FindControl(L"card"));
    CHECK(window.FindControl(L"lost") == nullptr);
    CHECK(window.FindControl(L"in a label") == nullptr);
    CHECK(window.FindControl(L"last") != nullptr);

    // The text is read once; each tree is a new one.
    const std::unique_ptr<Control> again(builder.CreateFromDocument({}));
    CHECK(dynamic_cast<Box*>(again.get())->GetCount() == 2);
    CHECK(inits == 1);
    for (const wchar_t* text : {L"<Window/>", L"<Window><Font/></Window>", L"<Window><VBox", L"missing.xml"})
        CHECK(XmlBuilder().Create(text) == nullptr);
}

TEST_CASE("Included files")
{
    const Toolkit toolkit;
    Toolkit::Write("line.xml", R"(<Window><Label name="line"/></Window>)");
    Toolkit::Write("endless.xml", R"(<Window><Box><Include source="endless.xml"/></Box></Window>)");
    ControlTree page(LR"(<VBox><Include source="line.xml" count="3"/><Include source="line.xml" count="0"/>
                         <Include source="none.xml"/><ChildBox name="child" xmlfile="endless.xml"/></VBox>)");
    CHECK(page.root->GetCount() == 4);

    auto* child = page.Find<ChildBox>(L"child");
    CHECK(child->GetCount() == 1);
    child->Init();
    CHECK(child->GetCount() == 1);
    child->SetXmlFile(L"none.xml");
    child->Init();
    CHECK(child->GetCount() == 0);
}

TEST_CASE("A window takes its settings from the root")
{
    const Toolkit toolkit;
    desktop::Desktop screen;
    auto* window = new LayoutWindow(R"(<Window shadowattached="true" size="300,200" mininfo="100,50" sizebox="4,4,4,4"
        caption="0,0,0,30"><TextColor name="own" value="#FF123456"/><Class name="small" width="7"/>
        <VBox><Control name="control" class="small" bkcolor="own"/></VBox></Window>)");
    REQUIRE(window->Open({}));
    CHECK(window->GetInitSize(true) == CSize(328, 228));
    CHECK(window->GetMinInfo() == CSize(100, 50));
    CHECK(window->GetCaptionRect() == UiRect(0, 0, 0, 30));
    Control* control = window->FindControl(L"control");
    REQUIRE(control);
    CHECK(control->GetFixedWidth() == 7);
    CHECK(control->GetColor(L"own") == 0xFF123456);
    CHECK(UiResources::GetTextColor(L"own") == 0);
    platform::DestroyWindow(window->GetHWND());
}

TEST_CASE("Tree nodes stand in the order of the tree")
{
    const Toolkit toolkit;
    ControlTree page(LR"(<TreeView name="tree" indent="10"><Label/><TreeNode name="A" height="10"><TreeNode name="A1"
                         height="10"/></TreeNode><TreeNode name="B" height="10"/></TreeView>)");
    auto* tree = page.Find<TreeView>(L"tree");
    auto* a = page.Find<TreeNode>(L"A");
    auto names = [&] {
        std::wstring text;
        for (const Control* item : tree->GetItems())
            if (item->IsVisible())
                text += item->GetName() + L" ";
        return text;
    };
    CHECK(names() == L"A A1 B ");
    auto* c = new TreeNode();
    c->SetName(L"C");
    CHECK(a->AddChildNode(c));
    auto* wrong = new TreeNode();
    CHECK_FALSE(a->AddChildNodeAt(wrong, 5));
    delete wrong;
    CHECK(names() == L"A A1 C B ");
    CHECK(c->GetLayout()->GetPadding().left == 10);
    CHECK(a->GetLayout()->GetPadding().left == 0);

    std::string log;
    tree->AttachBubbledEvent(EventType::Expand, [&](EventArgs*) { return !(log += "+").empty(); });
    tree->AttachBubbledEvent(EventType::Unexpand, [&](EventArgs*) { return !(log += "-").empty(); });
    a->Activate();
    CHECK(names() == L"A B ");
    a->Activate();
    CHECK(names() == L"A A1 C B ");
    a->SetExpand(true, true);
    CHECK(log == "-+");
}
