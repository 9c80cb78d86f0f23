#pragma once

#include <cstddef>

namespace ui {
class ScrollableBox;
}

// What stands at the top of a scrolled list: a title, not a pixel. It is there again after the cards have got another
// size.
//
//     const CListPlace place(list);
//     ... // other columns, other heights
//     place.Restore();
class CListPlace {
public:
    explicit CListPlace(ui::ScrollableBox& list);
    void Restore() const; // lays the window out first

private:
    ui::ScrollableBox& list_;
    bool is_scrolled_ = false;
    std::size_t item_ = 0;
    std::size_t card_ = 0; // the first of the row, when the item is a grid
    double above_ = 0;     // how much of the item or row lies above the view
};
