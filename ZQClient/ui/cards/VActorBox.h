#pragma once

#include "ZQClient/ui/cards/AlbumBox.h"

// One of the cast: a portrait with the name. Nothing happens on a click.
class CVActorBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetAlbumData(const channel::AlbumStruct& album) override; // the title is the name
    void AttachClick(const ui::EventCallback& callback) override;

protected:
    std::string GetPosterUrlSuffix() const override;

private:
    ui::Label* name_ = nullptr;
};
