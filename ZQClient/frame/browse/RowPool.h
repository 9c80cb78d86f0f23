#pragma once

#include <map>
#include <memory>
#include <typeindex>
#include <vector>

#include "ZQClient/ui/cards/CustomBaseBox.h"

namespace ui {
class ListBox;
}

// Rows of cards that no page shows now. Filling a page with them is much quicker than making new ones.
class CRowPool {
public:
    // An emptied row for a page, used or new; its list owns it from then on.
    template <class Row>
    Row* Take()
    {
        auto& rows = rows_[typeid(Row)];
        if (rows.empty())
            return new Row;
        auto* row = static_cast<Row*>(rows.back().release());
        rows.pop_back();
        return row;
    }
    // Empties a page. What did not come from here is destroyed.
    void TakeBack(ui::ListBox& page);

private:
    std::map<std::type_index, std::vector<std::unique_ptr<CCustomBaseBox>>> rows_;
};
