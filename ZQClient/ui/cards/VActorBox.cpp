/*
 * Turns the album card into a portrait of 66 by 84, with the album's title as the name and a
 * square crop for the picture.
 */
#include "ZQClient/ui/cards/VActorBox.h"

#include "ZQClient/net/NetManager.h"

bool CVActorBox::CustomInit()
{
    if (!BuildSkin(
            L"ctx/VActorUI.xml",
            {{L"poster", poster_}, {L"default_poster_image", placeholder_, SkinPart::Optional}, {L"name", name_}}))
        return false;
    SetFixedWidth(66);
    SetFixedHeight(84);
    return true;
}

void CVActorBox::SetAlbumData(const channel::AlbumStruct& album)
{
    if (!IsBuilt())
        return;
    album_ = album;
    name_->SetText(album.title);
}

// Binds to the poster and not to the whole box; without a poster nothing is bound.
void CVActorBox::AttachClick(const ui::EventCallback& callback)
{
    if (poster_)
        poster_->AttachClick(ToWeakCallback(callback));
}

std::string CVActorBox::GetPosterUrlSuffix() const
{
    return BuildSquareCropImageSuffix("jpg");
}
