#pragma once

#include "ZQClient/ui/cards/AlbumBox.h"

// A wide picture with a title. It leads where its album's link says, or plays the album.
class CBlockAlbumBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetItemSize(ui::CSize size) override; // of the picture alone
    void SetAlbumData(const channel::AlbumStruct& album) override;
    void Clear() override;
    void SetPosterProportion(double proportion) { proportion_ = proportion; } // width over height

protected:
    std::string GetPosterUrlSuffix() const override;

private:
    bool OnBlockClick();

    double proportion_ = 1.0;
};
