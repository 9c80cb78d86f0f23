#pragma once

#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/cards/SubscribeButtons.h"

// The poster of a title that is not out yet, with its date and the button that reminds the viewer.
class CSubscribeAlbumBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetItemSize(ui::CSize size) override;
    void SetAlbumData(const channel::AlbumStruct& album) override;

private:
    ui::Button* subscribe_ = nullptr;
    ui::Button* un_subscribe_ = nullptr;
    ui::Label* up_time_ = nullptr;
    CSubscribeButtons buttons_;
};
