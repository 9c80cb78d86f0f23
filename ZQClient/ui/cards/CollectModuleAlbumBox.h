/*
 * Turns a favourite into a card and keeps the whole record, because playing needs its ids and type
 * as well as what the card displays.
 */
#pragma once

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/ui/cards/ModuleAlbumBox.h"

// One of the viewer's favourites.
class CCollectModuleAlbumBox : public CTickAlbumBox {
public:
    bool CustomInit() override { return BuildCard(L"ctx/CollectModuleAlbumUI.xml"); }

    void SetCollectAlbumData(const channel::CollectAlbumStruct& favourite)
    {
        favourite_ = favourite;
        ShowEntry(favourite.title, favourite.coverHorizontalUrl,
                  {favourite.resourceStatus, favourite.resourceNum, static_cast<float>(favourite.score),
                   favourite.cornerInfoList, favourite.type});
    }

private:
    bool Play() override
    {
        // A negative id plays nothing: the test returns false before Resume is reached.
        return favourite_.id >= 0 && Resume(favourite_.contentId, favourite_.type, favourite_.id, favourite_.id);
    }

    channel::CollectAlbumStruct favourite_;
};
