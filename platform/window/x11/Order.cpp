#include "platform/window/x11/Subjects.h"

#include <algorithm>

// What lies above what. A window manager keeps pop-ups above their owner; without one that is our work.
namespace platform::x11 {

namespace {

void RaiseWithOwned(const Record& record)
{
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
        if (record->id && record->Has(WS_VISIBLE) && (record->extended_style & WS_EX_TOPMOST))
            RaiseWithOwned(record);
    }
}

// Behind that window, or in front of all without one.
void Reorder(std::vector<HWND>& order, HWND window, HWND above)
{
    std::erase(order, window);
    const auto place = above ? std::find(order.begin(), order.end(), above) : order.end();
    order.insert(place == order.end() ? order.begin() : place + 1, window);
}

void NoteOrder(const Record& record, HWND above)
{
    const Record parent = Find(record->parent);
    const Record owner = Find(record->owner);
    if (parent || !record->IsChild())
        Reorder(parent ? parent->children : TopLevels(), record->handle, above);
    if (owner)
        Reorder(owner->owned, record->handle, above);
}

void PutBelow(const Record& record, HWND above)
{
    NoteOrder(record, above);
    if (IsManagedNow(record) && record->Has(WS_VISIBLE)) {
        constexpr long from_a_pager = 2; // which may order windows as it likes
        SendToRoot(record->id, GetServer().atoms._NET_RESTACK_WINDOW, from_a_pager, static_cast<long>(ToId(above)),
                   Below);
        return;
    }
    XWindowChanges changes{};
    changes.sibling = ToId(above);
    changes.stack_mode = Below;
    XConfigureWindow(TheDisplay(), record->id, CWSibling | CWStackMode, &changes);
}

} // namespace

void Raise(const Record& record)
{
    NoteOrder(record, nullptr);
    if (record->IsChild() || IsManagedNow(record)) {
        XRaiseWindow(TheDisplay(), record->id);
        return;
    }
    RaiseWithOwned(record);
    if (!(record->extended_style & WS_EX_TOPMOST))
        RaiseTopmost();
}

void Restack(const Record& record, HWND insert_after)
{
    if (!record->id)
        return;
    if (insert_after == HWND_TOPMOST || insert_after == HWND_NOTOPMOST) {
        const UINT style = record->extended_style & ~WS_EX_TOPMOST;
        SetWindowExtendedStyle(record->handle, insert_after == HWND_TOPMOST ? style | WS_EX_TOPMOST : style);
    }
    if (insert_after == HWND_BOTTOM)
        XLowerWindow(TheDisplay(), record->id);
    else if (ToId(insert_after))
        PutBelow(record, insert_after);
    else
        Raise(record);
}

} // namespace platform::x11
