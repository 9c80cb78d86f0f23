#pragma once

#include "ZQClient/ui/cards/HCacheCardBox.h"

// A row of titles that are not out yet.
class CHCacheSubscribeCardBox : public CHCacheCardBox {
public:
    bool CustomInit() override;
    void LayoutCards(ui::CSize item_size, int columns) override;

protected:
    CAlbumBox* MakeCard() const override;
};
