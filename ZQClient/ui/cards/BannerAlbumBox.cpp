/*
 * Shows one item of a banner as a small poster with a title. A click on either activates the item,
 * and entering the poster with the mouse highlights it and tells listener_. SetBannerItem stores
 * the item and its title; the picture is fetched later, by SetPos or SetVisible, until
 * is_poster_shown_ is set.
 */
#include "ZQClient/ui/cards/BannerAlbumBox.h"

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/core/Window.h"

bool CBannerAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/BannerAlbumUI.xml", {{L"poster", poster_}, {L"title", title_}}))
        return false;
    const ui::EventCallback activate =
        ToWeakCallback([this](ui::EventArgs*) { return ActivateBannerItem(*this, item_); });
    poster_->AttachClick(activate);
    title_->AttachClick(activate);
    When(*poster_, ui::EventType::MouseEnter, ToWeakCallback([this] { SetTitleColor(false); }));
    SetFixedWidth(80);
    SetFixedHeight(69);
    return true;
}

void CBannerAlbumBox::SetBannerItem(const channel::BannerItemStruct& item)
{
    if (!IsBuilt())
        return;
    // is_poster_shown_ isn't reset here, so a card that already has a picture needs Clear before
    // it will fetch another.
    item_ = item;
    title_->SetText(item.title);
}

void CBannerAlbumBox::Clear()
{
    item_ = {};
    is_poster_shown_ = false;
    wanted_poster_.Forget();
    if (!IsBuilt())
        return;
    title_->SetText({});
    poster_->SetBkImage({});
}

bool CBannerAlbumBox::SetTitleColor(bool silent)
{
    if (IsBuilt()) {
        poster_->SetForeStateImage(ui::kNormal, {});
        title_->SetStateTextColor(ui::kNormal, L"white85");
    }
    // The silent form restores the bright look, undoing Dim, without telling the listener.
    if (!silent && listener_)
        listener_->OnBannerChanged(item_);
    return true;
}

void CBannerAlbumBox::Dim()
{
    if (!IsBuilt())
        return;
    poster_->SetForeStateImage(ui::kNormal, L"public/zqclient/poster_fore_cover.png");
    title_->SetStateTextColor(ui::kNormal, L"white60");
}

// ---- The poster

void CBannerAlbumBox::SetPos(ui::UiRect rect)
{
    CCustomBaseBox::SetPos(rect);
    // Without a window the test is skipped and the poster is fetched.
    if (GetWindow()) {
        const ui::CSize window = GetWindow()->GetWindowPos(true).GetSize();
        if (rect.right < 0 || rect.left > window.cx || rect.bottom < 0 || rect.top > window.cy)
            return;
    }
    HandlePosterImage();
}

void CBannerAlbumBox::SetVisible(bool value)
{
    CCustomBaseBox::SetVisible(value);
    // Fetches without the window test, which only SetPos makes.
    HandlePosterImage();
}

void CBannerAlbumBox::HandlePosterImage()
{
    if (is_poster_shown_ || !IsBuilt())
        return;
    wanted_poster_.Load(
        GetBannerPictureUrl(item_.coverUrl), PictureCachePath(item_.coverUrl),
        [this](const std::wstring& path) {
            poster_->SetBkImage(path);
            // Set on arrival, not on request: until then each layout asks again.
            is_poster_shown_ = true;
        },
        [this] { return DistanceFromView(*this); });
}
