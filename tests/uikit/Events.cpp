/*
 * Sends events by hand to controls that have no screen window, and checks who hears them, in what
 * order, and what state is left. Handlers write words into a log or raise a counter, and the log
 * is emptied between steps so that each check sees its own step alone. Several cases change the
 * tree from inside a handler, by removing the sender, its parent or its siblings, since dispatch
 * has to go on or stop cleanly when the objects it works with disappear.
 */
#include <doctest/doctest.h>

#include "tests/uikit/ControlTree.h"
#include "uikit/controls/ListBox.h"

using namespace ui;

namespace {

// The handlers it hands out keep a pointer to it, so a log has to be declared before the tree that
// holds them and is then destroyed after it.
class Log {
public:
    // The result is what the handler returns to the dispatcher: false ends the event for the
    // handlers after it in the same list.
    EventCallback Note(const std::string& text, bool result = true)
    {
        return [this, text, result](EventArgs*) {
            lines += text + " ";
            return result;
        };
    }
    std::string Take() { return std::exchange(lines, {}); }

private:
    std::string lines;
};

} // namespace

TEST_CASE("Handlers run in order until one ends the event")
{
    Log log;
    ControlTree page(LR"(<VBox name="outer"><Box name="inner"><Button name="button" width="50" height="50">
                  <Event type="mousehover" receiver="button" applyattribute="text=&quot;hovered&quot;"/>
                  </Button></Box></VBox>)");
    auto* button = page.Find<Button>(L"button");
    // Replaces the handlers of the round before and clears the text, so that "hovered" can come
    // from this round alone. The Event element of the layout is not touched by detaching and stays
    // for all rounds.
    auto attach = [&](bool type_result, bool all_result) {
        button->DetachEvent(EventType::MouseHover);
        button->DetachEvent(EventType::All);
        button->AttachEvent(EventType::MouseHover, log.Note("first"));
        button->AttachEvent(EventType::MouseHover, log.Note("second", type_result));
        button->AttachEvent(EventType::MouseHover, log.Note("third"));
        button->AttachEvent(EventType::All, log.Note("all", all_result));
        button->SetText(L"");
        button->SendEvent(EventType::MouseHover);
    };
    page.Find<Box>(L"inner")->AttachBubbledEvent(EventType::MouseHover, log.Note("inner"));
    page.Find<Box>(L"outer")->AttachBubbledEvent(EventType::All, log.Note("outer"));
    // AttachEvent hears events sent to the box itself, not those rising from below, so this word
    // must not turn up in the log.
    page.Find<Box>(L"outer")->AttachEvent(EventType::MouseHover, log.Note("not its own"));

    // The order is the list of the type, then the list for All, then the boxes from the inside
    // out.
    attach(true, true);
    CHECK(log.Take() == "first second third all inner outer ");
    CHECK(button->GetText() == L"hovered");
    // "second" stops "third", but the list for All still runs. As that ends with false too,
    // neither the parents nor the Event element get their turn.
    attach(false, false);
    CHECK(log.Take() == "first second all ");
    CHECK(button->GetText() == L"");
    attach(false, true); // the last list that ran decides
    CHECK(log.Take() == "first second all inner outer ");
    CHECK(button->GetText() == L"hovered");
}

TEST_CASE("A handler may destroy its control, the parent, or what comes after")
{
    const std::wstring layout = LR"(<VBox name="root"><Box name="parent"><Button name="button" width="50" height="50"/>
                                    </Box><Control name="other"/></VBox>)";
    for (const wchar_t* victim : {L"button", L"parent"}) {
        Log log;
        ControlTree page(layout);
        auto* button = page.Find<Button>(L"button");
        button->AttachClick(log.Note("click"));
        // Removing the control destroys it while its own handlers are being run. The dispatcher
        // must then touch neither the sender nor the rest of its list, nor let the event rise to
        // the root.
        button->AttachClick([&](EventArgs*) {
            Control* control = page.Find(victim);
            return control->GetParent()->Remove(control);
        });
        button->AttachClick(log.Note("too late"));
        page.root->AttachBubbledEvent(EventType::Click, log.Note("too late"));
        button->Activate();
        CHECK(log.Take() == "click ");
        CHECK(page.window.FindControl(L"button") == nullptr);
        // The root starts with two children: removing the button leaves both, removing its parent
        // leaves "other".
        CHECK(page.root->GetCount() == (victim == std::wstring(L"parent") ? 1 : 2));
    }

    // The last event comes when the control has left its box.
    ControlTree page(layout);
    auto* parent = page.Find<Box>(L"parent");
    // Starts at -1, so a handler that did not run cannot pass for an empty box.
    int children = -1;
    page.Find(L"button")->AttachEvent(EventType::LastEvent, [&](EventArgs* event) {
        children = parent->GetCount();
        // Remove returns false because the box no longer has this child; a second removal during
        // destruction must not take effect.
        return !parent->Remove(event->sender);
    });
    parent->RemoveAll();
    CHECK(children == 0);
}

TEST_CASE("A handler may attach and detach while it runs")
{
    Control control;
    int runs = 0;
    // The handler detaches itself and the one it has just added, and then still uses what it
    // captured, so the running callback must outlive its place in the list. The added one would
    // have raised runs to 2.
    control.AttachClick([&](EventArgs*) {
        control.AttachClick([&](EventArgs*) { return ++runs > 0; });
        control.DetachEvent(EventType::Click);
        return ++runs > 0;
    });
    control.SendEvent(EventType::Click);
    control.SendEvent(EventType::Click);
    CHECK(runs == 1);
}

TEST_CASE("A press that ends on the button is a click")
{
    ControlTree page(LR"(<Box><Button name="button" width="50" height="50" keyboard="true"/></Box>)");
    auto* button = page.Find<Button>(L"button");
    int clicks = 0;
    button->AttachClick([&](EventArgs*) { return ++clicks > 0; });
    // Presses inside the button at (10, 10) and lets go at the given point, which alone decides
    // whether it was a click.
    auto press = [&](CPoint end, EventType up = EventType::ButtonUp) {
        button->SendEvent(EventType::ButtonDown, 0, 0, 0, {10, 10});
        CHECK(button->GetState() == kPushed);
        button->SendEvent(up, 0, 0, 0, end);
    };
    press({20, 20});
    CHECK(clicks == 1);
    CHECK(button->GetState() == kHot);
    // x = 60 lies outside the 50 wide button, so there is no click and the button does not stay
    // hot.
    press({60, 20});
    CHECK(clicks == 1);
    CHECK(button->GetState() == kNormal);
    // Ending with PointerUp clicks as well, but leaves the normal state and not the hot one.
    press({20, 20}, EventType::PointerUp);
    CHECK(clicks == 2);
    CHECK(button->GetState() == kNormal);
    button->SendEvent(EventType::KeyDown, 0, 0, L' ');
    CHECK(clicks == 3);
    button->SetEnabled(false);
    button->SendEvent(EventType::ButtonDown, 0, 0, 0, {10, 10});
    button->SendEvent(EventType::ButtonUp, 0, 0, 0, {10, 10});
    CHECK(clicks == 3);
}

TEST_CASE("One option of a group is selected")
{
    Log log;
    // Option and OptionBox are different classes in one group; "d" is already selected in another
    // group and must stay so.
    ControlTree page(LR"(<HBox><Option name="a" group="g"/><OptionBox name="b" group="g"/><Option name="c" group="g"/>
                  <Option name="d" group="other" selected="true"/></HBox>)");
    page.root->AttachBubbledEvent(EventType::Select, log.Note("select"));
    page.root->AttachBubbledEvent(EventType::Unselect, log.Note("unselect"));
    page.Find(L"a")->Activate();
    log.Take();
    page.Find(L"b")->Activate();
    // Unselect goes to both other members, even to "c", which was not selected. A handler must not
    // take it as a sign that the sender was selected before.
    CHECK(log.Take() == "unselect unselect select ");
    CHECK_FALSE(page.Find<Option>(L"a")->IsSelected());
    CHECK(page.Find<OptionBox>(L"b")->IsSelected());
    CHECK(page.Find<Option>(L"d")->IsSelected());

    // Without reselecting, activating the selected option sends no event at all.
    page.Find<OptionBox>(L"b")->SetReselect(false);
    page.Find(L"b")->Activate();
    CHECK(log.Take() == "");

    // A handler removes another member of the group meanwhile.
    page.Find(L"a")->AttachEvent(EventType::Unselect, [&](EventArgs*) { return page.root->Remove(page.Find(L"b")); });
    // While the group is gone through, the handler of "a" takes "b" out of it. The walk must cope
    // with a member that has vanished; "a" and "c" remain, hence 2.
    page.Find(L"c")->Activate();
    CHECK(page.Find<Option>(L"c")->IsSelected());
    CHECK(page.window.GetOptionGroup(L"g")->size() == 2);
}

TEST_CASE("Visibility and enabled state reach everything below a box")
{
    ControlTree page(
        LR"(<VBox><Box name="box"><Control name="shown"/><Control name="hidden" visible="false"/></Box></VBox>)");
    auto* box = page.Find<Box>(L"box");
    int changes = 0;
    box->AttachEvent(EventType::VisibleChange, [&](EventArgs*) { return ++changes > 0; });
    box->SetVisible(false);
    // Setting the same value again is no change and sends no event.
    box->SetVisible(false);
    CHECK(changes == 1);
    CHECK_FALSE(page.Find(L"shown")->IsVisible());
    auto* added = new Control();
    // The box owns the control from here on. The new child takes over the hidden state of its box,
    // though it was never hidden itself.
    box->Add(added);
    CHECK_FALSE(added->IsVisible());
    box->SetVisible(true);
    CHECK(page.Find(L"shown")->IsVisible());
    CHECK(added->IsVisible());
    // Its own visible="false" outlasts hiding and showing the box.
    CHECK_FALSE(page.Find(L"hidden")->IsVisible());

    page.Find(L"shown")->SetFocus();
    CHECK(page.Find(L"shown")->IsFocused());
    // Disabling the box reaches the focused control below, which must also give up the focus.
    box->SetEnabled(false);
    CHECK(page.Find(L"shown")->GetState() == kDisabled);
    CHECK(page.window.GetFocusControl() == nullptr);
}

TEST_CASE("Removed controls belong to whoever wants to keep them")
{
    Control* kept = nullptr;
    {
        ControlTree page(LR"(<VBox><Box name="box"><Option name="kept" group="g"/></Box><Box name="next"/></VBox>)");
        kept = page.Find(L"kept");
        auto* box = page.Find<Box>(L"box");
        // Without this, Remove would destroy the control. With it the caller becomes the owner and
        // has to delete it.
        box->SetAutoDestroyChild(false);
        CHECK(box->Remove(kept));
        CHECK_FALSE(box->Remove(kept));
        // Leaving the tree also takes the control out of the window's names and groups; a group
        // without members is reported as null.
        CHECK(page.window.FindControl(L"kept") == nullptr);
        CHECK(page.window.GetOptionGroup(L"g") == nullptr);
        page.Find<Box>(L"next")->Add(kept);
        CHECK(page.window.FindControl(L"kept") == kept);
        CHECK(kept->GetParent() == page.Find(L"next"));
        // The setting belongs to the box and not to the child, so the new parent needs it too;
        // otherwise the delete at the end would be a second one.
        page.Find<Box>(L"next")->SetAutoDestroyChild(false);
        page.Find<Box>(L"next")->Remove(kept);
    }
    delete kept; // after its window
}

TEST_CASE("A list keeps one item selected")
{
    ControlTree page(LR"(<VListBox name="list" vscrollbar="true"><ListContainerElement height="30"/>
                  <ListContainerElement height="30"/><ListContainerElement height="30"/>
                  <ListContainerElement height="30"/></VListBox>)");
    auto* list = page.Find<ListBox>(L"list");
    std::string log;
    // Writes "+i" and "-i" for items selected and unselected, and "old>new" for the list's own
    // Select, with the old index in lParam and the new one in wParam.
    list->AttachBubbledEvent(EventType::All, [&](EventArgs* event) {
        const auto* item = dynamic_cast<ListContainerElement*>(event->sender);
        if (event->type == EventType::Select && item)
            log += "+" + std::to_string(item->GetIndex()) + " ";
        else if (event->type == EventType::Unselect)
            log += "-" + std::to_string(item->GetIndex()) + " ";
        else if (event->type == EventType::Select)
            log += std::to_string(event->lParam) + ">" + std::to_string(event->wParam) + " ";
        return true;
    });
    auto take = [&] { return std::exchange(log, {}); };
    auto key = [&](wchar_t code) { list->SendEvent(EventType::KeyDown, 0, 0, code); };

    list->SelectItem(1);
    // "-1>1" is one entry of the list: from no selection, -1, to item 1. It is not an item being
    // unselected.
    CHECK(take() == "+1 -1>1 ");
    key(VK_DOWN);
    CHECK(take() == "-1 +2 1>2 ");
    key(VK_END);
    key(VK_DOWN);
    // Down at the last item selects that item anew, with the full set of events.
    CHECK(take() == "-2 +3 2>3 -3 +3 3>3 ");
    key(VK_HOME);
    take();

    auto* first = new ListContainerElement();
    list->AddAt(first, 0);
    // Home had selected item 0. The selection stays with the item, which the insertion pushed to
    // index 1.
    CHECK(list->GetCurSel() == 1);
    CHECK(first->GetOwner() == list);
    list->SelectItem(2);
    take();
    list->RemoveAt(2); // the next one is selected in its place
    // The log gives 1 as the old index although item 2 was selected, and 2 as the new one, since
    // the next item has moved up into that place.
    CHECK(take() == "-1 +2 1>2 ");
    CHECK(list->GetCurSel() == 2);
    list->GetItemAt(3)->SetEnabled(false);
    // The last item is disabled, and End does not look for another one before it: the selection is
    // given up with an Unselect and without a Select.
    key(VK_END);
    CHECK(list->GetCurSel() == -1);
    CHECK(take() == "-2 ");
    // Moving the last item to the front shifts the others, so every stored index has to be
    // renewed.
    list->SetItemIndex(list->GetItemAt(3), 0);
    for (int i = 0; i < list->GetCount(); ++i)
        CHECK(dynamic_cast<ListContainerElement*>(list->GetItemAt(i))->GetIndex() == i);

    // A handler empties the list while an item of it is being selected.
    list->GetItemAt(1)->AttachEvent(EventType::Select, [&](EventArgs*) {
        list->RemoveAll();
        return true;
    });
    // The items are destroyed inside this call, so after the handler returns the list must not use
    // the item it was selecting.
    list->SelectItem(1, true);
    CHECK(list->GetCount() == 0);
}
