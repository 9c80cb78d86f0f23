/*
 * Finds out which window stands in for one that is disabled, and which windows may have the
 * keyboard. Both rest on the head that HeadOf gives: a dialog over a window is one that shares its
 * head, takes keys and was shown active. FindHolder goes further and looks for another head whose
 * dialog may be what disables this one.
 */
#include "platform/window/Dialogs.h"

#include <algorithm>

#include "platform/window/x11/Subjects.h"

namespace platform {

using namespace x11;

namespace x11 {

bool TakesKeys(const Record& record)
{
    return record && record->Has(WS_VISIBLE) && !record->Has(WS_DISABLED) && !record->drop_down && !record->destroying;
}

bool IsOfDialog(const Record& record)
{
    // Goes up the chain of owners, and a missing record ends it with false.
    return record && (record->lies_over_all || IsOfDialog(Find(record->owner)));
}

bool MayTakeKeys(const Record& record)
{
    return HeadOf(record) == record || HeadOf(record) == HeadInFront();
}

Record FindHolder(const Record& record)
{
    if (!record || !record->Has(WS_DISABLED) || record->Has(WS_MINIMIZE))
        return nullptr;
    if (IsOfDialog(Find(GetDialogOver(record->handle)))) // not a notice that lies there
        return nullptr;
    const auto holds = [&](HWND window) {
        const Record head = Find(window);
        // The head is disabled, so GetDialogOver gives a dialog or null here, never the window
        // itself.
        return !head->owner && head->Has(WS_VISIBLE) && head->Has(WS_DISABLED) && head != HeadOf(record) &&
               (head->Has(WS_MINIMIZE) || GetDialogOver(window));
    };
    const auto holder = std::ranges::find_if(TopLevels(), holds);
    return holder == TopLevels().end() ? nullptr : Find(*holder);
}

} // namespace x11

void LieOverAll(HWND window)
{
    if (const Record record = Find(window))
        record->lies_over_all = true;
}

void SetShadowMargin(HWND window, const RECT& margin)
{
    if (const Record record = Find(window))
        record->shadow = margin;
}

HWND GetDialogOver(HWND window)
{
    const Record record = Find(window);
    if (!record || !record->Has(WS_DISABLED))
        return window;
    const Record head = HeadOf(record);
    const auto is_dialog = [&](HWND other) {
        return TakesKeys(Find(other)) && Find(other)->shown_active && HeadOf(Find(other)) == head;
    };
    // The dialog used last wins over the others; the search below is for when that one is gone,
    // hidden or disabled.
    if (is_dialog(head->last_active))
        return head->last_active;
    const auto dialog = std::ranges::find_if(TopLevels(), is_dialog);
    return dialog == TopLevels().end() ? nullptr : *dialog;
}

} // namespace platform
