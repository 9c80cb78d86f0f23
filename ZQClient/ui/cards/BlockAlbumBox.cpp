/*
 * Shows an album as a picture with a title below and sends a click either to the album's link or
 * to its playback.
 */
#include "ZQClient/ui/cards/BlockAlbumBox.h"

#include <cmath>

#include "ZQClient/net/NetManager.h"

namespace {
constexpr int kTitleHeight = 28;
constexpr int kPictureWidth = 500;
} // namespace

bool CBlockAlbumBox::CustomInit()
{
    if (!BuildSkin(
            L"ctx/BlockAlbumUI.xml",
            {{L"poster", poster_}, {L"default_poster_image", placeholder_, SkinPart::Optional}, {L"title", title_}}))
        return false;
    AttachClick([this](ui::EventArgs*) { return OnBlockClick(); });
    SetFixedWidth(191);
    SetFixedHeight(303);
    return true;
}

void CBlockAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    // A picture of 191 by 275 makes a box 303 high, the size set in CustomInit.
    SetFixedHeight(size.cy + kTitleHeight);
    poster_->SetFixedWidth(size.cx);
    poster_->SetFixedHeight(size.cy);
}

void CBlockAlbumBox::SetAlbumData(const channel::AlbumStruct& album)
{
    if (!IsBuilt())
        return;
    album_ = album;
    title_->SetText(album.title);
}

void CBlockAlbumBox::Clear()
{
    CAlbumBox::Clear();
    proportion_ = 1.0;
}

std::string CBlockAlbumBox::GetPosterUrlSuffix() const
{
    // Rounded up: a proportion of 1.6 gives 312.5 and so 313. The proportion must be above zero.
    return BuildImageThumbnailSuffix("jpg", kPictureWidth, static_cast<int>(std::ceil(kPictureWidth / proportion_)));
}

bool CBlockAlbumBox::OnBlockClick()
{
    // An address with a known prefix counts as followed even if it leads nowhere, so the album
    // plays only without one.
    return FollowJump(*this, album_.jumpAddress) || OnClick();
}
