#pragma once

#include <map>
#include <memory>
#include <vector>

#include "ZQClient/ui/cards/CustomBaseBox.h"

namespace ui {
class ListBox;
}

// Rows of cards that no page shows now. Filling a page with them is much quicker than making new ones.
class CRowPool {
public:
    // An emptied row for a page, used or new; its list owns it from then on.
    CCustomBaseBox* Take(CCustomBaseBox::Kind kind);
    // Empties a page. What is not kept for later is destroyed.
    void TakeBack(ui::ListBox& page);

private:
    std::map<CCustomBaseBox::Kind, std::vector<std::unique_ptr<CCustomBaseBox>>> rows_;
};
