#pragma once

#include "ZQClient/data/channel/RankListStruct.h"
#include "ZQClient/ui/cards/AlbumBox.h"

// A title of a ranking: its place on the poster, and how hot it is under its name.
class CRankListAlbumBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetItemSize(ui::CSize size) override;

    void SetRankIcon(int place); // from 1
    void SetHotMark(const channel::RankContentStruct& entry);

private:
    ui::Label* hot_label_ = nullptr;
    ui::Label* rank_icon_ = nullptr;
};
