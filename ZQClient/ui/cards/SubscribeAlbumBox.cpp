/*
 * Shows a title that is still to come, with its date, the number of reservations and a pair of
 * buttons to reserve it or take that back. CustomInit connects buttons_ to the two buttons and to
 * the label of the count; SetAlbumData then hands it the state of each album.
 */
#include "ZQClient/ui/cards/SubscribeAlbumBox.h"

#include "ZQClient/ui/EpisodeTexts.h"
#include "utility/String.h"

bool CSubscribeAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/VSubscribeAlbumUI.xml", {{L"poster", poster_},
                                                  {L"default_poster_image", placeholder_, SkinPart::Optional},
                                                  {L"title", title_},
                                                  {L"desc", desc_},
                                                  {L"poster_gap", poster_gap_},
                                                  {L"subscribe", subscribe_},
                                                  {L"un_subscribe", un_subscribe_},
                                                  {L"up_time", up_time_}}))
        return false;
    BindPlayClick();
    BindHoverPopup();
    buttons_.show_count = [this](const std::wstring& text) { desc_->SetText(text); };
    buttons_.Attach(subscribe_, un_subscribe_, [this] { ReportContentClick(*this, GetContent()); });
    // The size until SetItemSize gives another; its height is also what the shares there are
    // measured against.
    SetFixedWidth(191);
    SetFixedHeight(350);
    return true;
}

void CSubscribeAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);
    // Rounds down: at a height of 280, the 24 of the title becomes 19 and the 36 of the buttons
    // 28.
    const auto share = [&](int part) { return static_cast<int>(static_cast<float>(size.cy * part) / 350.0F); };
    // Follows the card's width, not its height: 191 gives 248.
    poster_->SetFixedHeight(static_cast<int>(size.cx * 1.3));
    poster_gap_->SetFixedHeight(share(8));
    title_->SetFixedHeight(share(24));
    subscribe_->SetFixedHeight(share(36));
    un_subscribe_->SetFixedHeight(share(36));
}

void CSubscribeAlbumBox::SetAlbumData(const channel::AlbumStruct& album)
{
    if (!IsBuilt())
        return;
    CAlbumBox::SetAlbumData(album);
    buttons_.Show(GetContent(), album.reserved, album.reserveNum);
    up_time_->SetTextId(L"STRID_SUBSCRIBE_ONLINE_DATE");
    up_time_->SetText(utility::string::s2ws(album.onlineTime)); // the id shows while this is empty

    AlbumExtraInfo info = MakeExtraInfo(album);
    info.resourceStatus = -1; // there are no episodes yet
    // Comes after the base call, so that the info without episodes is the last one set.
    SetExtraInfo(info);
}
