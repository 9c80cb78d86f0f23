#pragma once

#include <cstddef>

namespace ui {
class ScrollableBox;
}

// What stands at the top of a scrolled list: a title, not a pixel. It is there again after the cards have got another
// size.
//
//     place.Remember(list);
//     ... // other columns, other heights
//     place.Restore(list);
class CListPlace {
public:
    // So many pixels of the list's view lie under something else. What was restored last counts until the viewer
    // scrolls.
    void Remember(const ui::ScrollableBox& list, int covered = 0);
    void Restore(ui::ScrollableBox& list); // lays the window out first

private:
    int covered_ = 0;
    int position_ = 0; // how far the list was scrolled; the others name what stood at the top then
    std::size_t item_ = 0;
    std::size_t card_ = 0; // the first of the row, when the item is a grid
    double above_ = 0;     // how much of the item or row lies above the view
};
