/*
 * Changes the stacking of windows, both in the program's own lists, whose first entry is the
 * highest, and on the server. Restack picks PutLowest, PutBelow or Raise; the latter two call
 * NoteOrder before anything else. That order is needed because StackPopUps works out the stack
 * inside a frame from these lists.
 */
#include "platform/window/x11/Subjects.h"

#include <algorithm>

// What lies above what. On the desktop a window manager keeps pop-ups above their owner; without one, and inside a
// frame, that is our work.
namespace platform::x11 {

namespace {

bool IsTopmost(const Record& record)
{
    return record->extended_style & WS_EX_TOPMOST;
}

// The window goes up before those it owns, and these from the last to the first, so that each
// lands above the one before and the list's order holds on the screen.
void RaiseWithOwned(const Record& record)
{
    if (!record->host)
        XRaiseWindow(TheDisplay(), record->id);
    for (auto owned = record->owned.rbegin(); owned != record->owned.rend(); ++owned) {
        const Record above = Find(*owned);
        if (above && above->id && above->Has(WS_VISIBLE))
            RaiseWithOwned(above);
    }
}

void RaiseTopmost()
{
    for (auto window = TopLevels().rbegin(); window != TopLevels().rend(); ++window) {
        const Record record = Find(*window);
        if (record->id && record->Has(WS_VISIBLE) && IsTopmost(record))
            RaiseWithOwned(record);
    }
}

// Behind that window, or in front of all without one.
void Reorder(std::vector<HWND>& order, HWND window, HWND above)
{
    // Erased before the search, since erasing would spoil the iterator. From A, B, C, putting C
    // behind A gives A, C, B; an unknown window above means the front.
    std::erase(order, window);
    const auto place = above ? std::find(order.begin(), order.end(), above) : order.end();
    order.insert(place == order.end() ? order.begin() : place + 1, window);
}

void NoteOrder(const Record& record, HWND above)
{
    const Record parent = Find(record->parent);
    const Record owner = Find(record->owner);
    // A child whose parent is not found enters no list, or it would pass for a top-level window.
    if (parent || !record->IsChild())
        Reorder(parent ? parent->children : TopLevels(), record->handle, above);
    if (owner)
        Reorder(owner->owned, record->handle, above);
}

void PutBelow(const Record& record, HWND above)
{
    NoteOrder(record, above);
    if (record->host)
        return StackPopUps(Find(record->host));
    const Record other = Find(above);
    // A window inside a frame is no sibling of one on the desktop, so its frame stands in for it.
    const ::Window sibling = ToId(other && other->host ? other->host : above);
    // A window manager may have put the window into a frame of its own, where the server would not
    // accept the sibling; so it is asked instead.
    if (IsManagedNow(record) && record->Has(WS_VISIBLE)) {
        constexpr long from_a_pager = 2; // which may order windows as it likes
        SendToRoot(record->id, GetServer().atoms._NET_RESTACK_WINDOW, from_a_pager, static_cast<long>(sibling), Below);
        return;
    }
    XWindowChanges changes{};
    changes.sibling = sibling;
    changes.stack_mode = Below;
    XConfigureWindow(TheDisplay(), record->id, CWSibling | CWStackMode, &changes);
}

void PutLowest(const Record& record)
{
    if (!record->host)
        XLowerWindow(TheDisplay(), record->id);
    else if (TopLevels().back() != record->handle)
        PutBelow(record, TopLevels().back());
}

} // namespace

void StackPopUps(const Record& head)
{
    std::vector<Record> waiting; // the lowest first
    for (auto window = TopLevels().rbegin(); window != TopLevels().rend(); ++window) {
        if (Find(*window)->host == head->handle)
            waiting.push_back(Find(*window));
    }
    // Both partitions keep the order within their groups, and the second outweighs the first:
    // dialogs' windows end up highest, and topmost ones highest within each group.
    std::ranges::stable_partition(waiting, std::not_fn(IsTopmost));
    std::ranges::stable_partition(waiting, std::not_fn(IsOfDialog));

    std::vector<::Window> stack; // the highest first
    while (!waiting.empty()) {
        // Takes the lowest window whose owner is no longer waiting, so an owner is always placed
        // before what it owns. This counts on owners not forming a ring.
        const auto next = std::ranges::find_if(
            waiting, [&](const Record& record) { return std::ranges::count(waiting, Find(record->owner)) == 0; });
        // A hidden window is left out of the stack but still leaves the queue, or those it owns
        // would wait for ever.
        if ((*next)->Has(WS_VISIBLE))
            stack.insert(stack.begin(), (*next)->id);
        waiting.erase(next);
    }
    if (stack.empty() || !head->id)
        return;
    // XRestackWindows leaves the first window where it is and lines up the rest below it, so the
    // first has to be raised beforehand.
    XRaiseWindow(TheDisplay(), stack.front());
    XRestackWindows(TheDisplay(), stack.data(), static_cast<int>(stack.size()));
}

void Raise(const Record& record)
{
    NoteOrder(record, nullptr);
    if (record->host)
        return StackPopUps(Find(record->host));
    if (record->IsChild() || IsManagedNow(record)) {
        XRaiseWindow(TheDisplay(), record->id);
        return;
    }
    RaiseWithOwned(record);
    // Nobody else puts the topmost windows back above the one just raised.
    if (!IsTopmost(record) && !GetServer().has_window_manager)
        RaiseTopmost();
}

void Restack(const Record& record, HWND insert_after)
{
    if (!record->id)
        return;
    // The style is set before the stacking below, which asks IsTopmost.
    if (insert_after == HWND_TOPMOST || insert_after == HWND_NOTOPMOST) {
        const UINT style = record->extended_style & ~WS_EX_TOPMOST;
        SetWindowExtendedStyle(record->handle, insert_after == HWND_TOPMOST ? style | WS_EX_TOPMOST : style);
    }
    if (insert_after == HWND_BOTTOM)
        PutLowest(record);
    else if (ToId(insert_after))
        PutBelow(record, insert_after);
    else
        Raise(record);
}

} // namespace platform::x11
