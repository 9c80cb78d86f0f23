#pragma once

#include "ZQClient/ui/cards/HCacheCardBox.h"

// A row of at most five wide pictures, in the proportion that the section asks for.
class CHCacheBlockCardBox : public CHCacheCardBox {
public:
    bool CustomInit() override;
    void SetCardData(const channel::HomeSectionStruct& section) override;
    void LayoutCards(ui::CSize item_size, int columns) override;

protected:
    CAlbumBox* MakeCard() const override;
};
