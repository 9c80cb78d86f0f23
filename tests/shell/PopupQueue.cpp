/*
 * Checks in which order waiting pop-ups come, what holds them back, and when a closing window lets
 * the next one follow. Shown queues entries that write down their names when they are shown, so a
 * single string tells the order. The last case works on the bare queue, with Cover and Uncover in
 * nested pairs.
 */
#include "ZQClient/frame/shell/PopupQueue.h"

#include <doctest/doctest.h>

#include <string>

namespace {

struct Shown {
    CPopupQueue queue;
    std::string names;

    void Add(int priority, const std::string& name, bool exclusive)
    {
        // The entry points back to this object, so a Shown must stay in place while entries wait.
        queue.Add(priority, {[this, name] { names += name; }, exclusive});
    }
    bool ShowNext()
    {
        const auto next = queue.TakeNext();
        if (next)
            next->show();
        return next.has_value();
    }
};

} // namespace

TEST_CASE("Pop-ups come by priority, equal ones in their order, and of the exclusive ones only the first")
{
    Shown shown;
    // The smaller number goes first. Both updates come before the offer, and because the offer is
    // exclusive, the exclusive news after it is dropped.
    shown.Add(4, "news ", true);
    shown.Add(1, "update ", false);
    shown.Add(2, "offer ", true);
    shown.Add(1, "second update ", false);
    while (shown.ShowNext()) {
    }
    CHECK(shown.names == "update second update offer ");
}

TEST_CASE("Nothing comes while a check runs or a window is covered")
{
    Shown shown;
    shown.queue.BeginSource();
    shown.Add(1, "update", false);
    CHECK_FALSE(shown.ShowNext());
    shown.queue.EndSource();
    shown.queue.EndSource(); // one too many does no harm
    // The check is over by now, so only this cover holds the update back.
    shown.queue.Cover(true);
    CHECK_FALSE(shown.ShowNext());
    CHECK(shown.queue.Uncover() == CPopupQueue::Change::Last);
    CHECK(shown.ShowNext());
}

TEST_CASE("The next pop-up follows the cover of a pop-up, not that of another window")
{
    using Change = CPopupQueue::Change;
    CPopupQueue queue;
    // Permission is taken only when the last cover has gone; otherwise the right side is not
    // evaluated.
    const auto ends_with_permission = [&] { return queue.Uncover() == Change::Last && queue.TakePermission(); };

    CHECK(queue.Cover(true) == Change::First);
    CHECK(ends_with_permission());
    queue.Cover(false);
    CHECK_FALSE(ends_with_permission());

    // A nested cover changes nothing for the outer one.
    queue.Cover(true);
    // The outer cover decides: it belongs to a pop-up, so there is permission at the end although
    // the inner one was another window's.
    CHECK(queue.Cover(false) == Change::None);
    CHECK(queue.Uncover() == Change::None);
    CHECK(ends_with_permission());

    CHECK(queue.Uncover() == Change::None); // nobody has covered it
    queue.Cover(true);
    // Blocking while the cover is still there withholds its permission. Neither Clear nor the
    // cover of a new pop-up brings it back.
    queue.Block();
    CHECK_FALSE(ends_with_permission());

    queue.Clear();
    queue.Cover(true);
    CHECK_FALSE(ends_with_permission());
}
