#include "ZQClient/frame/browse/RowPool.h"

#include "uikit/controls/ListBox.h"

void CRowPool::TakeBack(ui::ListBox& page)
{
    std::vector<CCustomBaseBox*> rows;
    for (ui::Control* item : page.GetItems()) {
        auto* row = dynamic_cast<CCustomBaseBox*>(item);
        if (row && rows_.contains(typeid(*row)))
            rows.push_back(row);
    }
    page.SetAutoDestroyChild(false);
    for (CCustomBaseBox* row : rows) {
        row->Clear();
        page.Remove(row);
        rows_[typeid(*row)].emplace_back(row);
    }
    page.SetAutoDestroyChild(true);
    page.RemoveAll();
}
