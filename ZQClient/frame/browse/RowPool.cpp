#include "ZQClient/frame/browse/RowPool.h"

#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/cards/HCacheBlockCardBox.h"
#include "ZQClient/ui/cards/HCacheSubscribeCardBox.h"
#include "uikit/controls/ListBox.h"

CCustomBaseBox* CRowPool::Take(CCustomBaseBox::Kind kind)
{
    auto& rows = rows_[kind];
    if (!rows.empty()) {
        CCustomBaseBox* row = rows.back().release();
        rows.pop_back();
        return row;
    }
    switch (kind) {
    case CCustomBaseBox::SubscribeRow:
        return new CHCacheSubscribeCardBox;
    case CCustomBaseBox::BlockRow:
        return new CHCacheBlockCardBox;
    case CCustomBaseBox::Banner:
        return new CBannerBox;
    default:
        return new CHCacheCardBox;
    }
}

void CRowPool::TakeBack(ui::ListBox& page)
{
    std::vector<CCustomBaseBox*> rows;
    for (ui::Control* item : page.GetItems()) {
        auto* row = dynamic_cast<CCustomBaseBox*>(item);
        if (row && row->GetKind() >= CCustomBaseBox::AlbumRow && row->GetKind() <= CCustomBaseBox::Banner)
            rows.push_back(row);
    }
    page.SetAutoDestroyChild(false);
    for (CCustomBaseBox* row : rows) {
        row->Clear();
        page.Remove(row);
        rows_[row->GetKind()].emplace_back(row);
    }
    page.SetAutoDestroyChild(true);
    page.RemoveAll();
}
