/*
 * Walks down a tree of controls through its visible children and checks at each label that the
 * text fits its place.
 */
#pragma once

#include <doctest/doctest.h>

#include "uikit/controls/Box.h"
#include "uikit/controls/Label.h"
#include "utility/String.h"

// Each text that shows has the room that it needs.
inline void CheckTexts(ui::Control& control)
{
    if (const auto* box = dynamic_cast<ui::Box*>(&control)) {
        for (ui::Control* child : box->GetItems())
            if (child->IsVisible())
                CheckTexts(*child);
    }
    auto* label = dynamic_cast<ui::Label*>(&control);
    // A label without a place has not been laid out or takes no room, so there is nothing to
    // measure.
    if (!label || label->GetPos().IsEmpty())
        return;
    // Names the text in the message of a check that fails.
    CAPTURE(utility::string::ws2s(label->GetText()));
    bool again = false;
    const ui::CSize room = label->GetPos().GetSize();
    const ui::CSize text = label->EstimateText(room, again);
    CHECK(text.cx <= room.cx + 1);
    CHECK(text.cy <= room.cy + 8); // less than a line
    // In a box that scrolls, a label may well lie below the edge.
    if (const ui::Box* around = label->GetParent(); around && !around->IsScrollable())
        CHECK(label->GetPos().bottom <= around->GetPos().bottom + 8);
}
