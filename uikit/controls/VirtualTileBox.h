#pragma once

#include "uikit/controls/VirtualBox.h"

namespace ui {

// Tiles of one size in rows. The first row that is shown always stands at the top of the view.
class VirtualTileBox : public VirtualBox {
public:
    VirtualTileBox();

    std::wstring GetType() const override { return L"VirtualTileBox"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    void SetDataProvider(VirtualDataProvider* provider) override;
    void InitElement(); // as many as the view holds, and one more row

protected:
    void Rebuild() override { InitElement(); }
    int GetFirstIndex() const override;
    UiRect GetElementRect(int index) const override;
    CSize GetContentSize(CSize room) const override;

private:
    struct Grid {
        CSize cell; // with the gap
        CSize item;
        int columns = 1;
    };
    Grid GetGrid() const;
    const TileLayout& GetTiles() const { return static_cast<const TileLayout&>(*GetLayout()); }

    bool auto_columns_ = true;
};

} // namespace ui
