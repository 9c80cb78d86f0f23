/*
 * Ties together a row of small posters, one large background and a button that acts on the current
 * banner. The row reports its choice through OnBannerChanged, which keeps a copy in item_ for the
 * button and fetches the picture for the background. A window timer drives Turn, which moves the
 * row on after enough ticks without use. The null checks on row_ let the page call most of these
 * methods before the skin is built.
 */
#include "ZQClient/ui/cards/BannerBox.h"

#include "ZQClient/core/Constants.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/cards/BannerVBox.h"
#include "ZQClient/ui/cards/CardActions.h"
#include "ZQClient/ui/cards/HBannerAlbumCardBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/automation/UIAProvider.h"
#include "utility/System.h"

namespace {

constexpr int kStays = 3000; // milliseconds
constexpr int kLookEvery = 500;

ui::Control* CreateBannerControl(const std::wstring& name)
{
    if (name == L"BannerListBox")
        return new CHBannerAlbumCardBox;
    if (name == L"BannerVBox")
        return new BannerVBox;
    return nullptr;
}

// True when the banner leads somewhere else than to its album.
bool HandleBannerJump(const CCustomBaseBox& box, const channel::BannerItemStruct& item)
{
    if (item.contentType == "html" && !item.jumpAddress.empty())
        utility::system::OpenLink(item.jumpAddress);
    if (item.contentType == "APP_URL" && item.jumpAddress == kJumpVipCharge)
        OpenVipFromCard(box);
    // The type alone decides. An html banner without an address opens nothing but still counts as
    // handled, so ActivateBannerItem does not go on to play an album.
    return item.contentType == "html" || item.contentType == "APP_URL";
}

} // namespace

bool ActivateBannerItem(const CCustomBaseBox& box, const channel::BannerItemStruct& item)
{
    return HandleBannerJump(box, item) || PlayOnClick(box, {item.id, item.category, item.title});
}

std::string GetBannerPictureUrl(const std::string& url)
{
    // An empty address stays empty; with the suffix added it would look like a picture to fetch.
    return url.empty() ? url : url + BuildImageThumbnailSuffix("jpg", 1920, 960);
}

bool CBannerBox::CustomInit()
{
    if (!BuildSkin(L"ctx/BannerUI.xml",
                   {{L"banner_bk", background_}, {L"main_banner_list", row_}, {L"banner_btn", button_}},
                   CreateBannerControl))
        return false;
    if (ui::Control* title = row_->FindSubControl(L"hot_drama_title"))
        GetUIAProvider()->SetLabelledBy(*title); // what its button plays
    row_->SetListener(this);
    button_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return ActivateBannerItem(*this, item_); }));
    SetFixedHeight(422);
    return true;
}

void CBannerBox::SetPos(ui::UiRect rect)
{
    // The height is fixed before the base class lays out the children. A box 1600 wide in a window
    // 810 high gets min(800, 720) = 720. An empty rectangle would make the height 0, so it is left
    // out.
    if (!rect.IsEmpty())
        SetFixedHeight(GetBannerHeight(rect.GetWidth(), GetWindow()->GetWindowPos().GetHeight()));
    CCustomBaseBox::SetPos(rect);
}

// The height that its width will tell it, so that one layout is enough.
void CBannerBox::AdjustToScreen(int width, int height)
{
    SetFixedHeight(GetBannerHeight(width - GetMargin().left - GetMargin().right, height));
}

void CBannerBox::ResetContent()
{
    if (row_)
        row_->ResetContent();
    if (background_)
        background_->ClearItems();
}

void CBannerBox::Clear()
{
    ResetContent();
    if (row_)
        row_->Clear();
    item_ = {};
    wanted_backgrounds_.clear();
    SetSourceChannel({});
    SetSourceChannelPrefix({});
    SetSourcePage({});
}

void CBannerBox::SetBannerData(const channel::BannerListStruct& list)
{
    if (!row_)
        return;
    row_->CopyContext(*this);
    row_->SetCardData(list);
    // A negative index means that no banner is chosen yet. A row that has a current one keeps it.
    if (row_->GetCurrent() < 0)
        ShowNext();
}

void CBannerBox::StartTurning()
{
    unused_ = 0;
    platform::SetTimer(GetWindow()->GetHWND(), kBannerTimer, kLookEvery);
}

void CBannerBox::Turn()
{
    // Each use sets the count back to 0, so a banner stays for the full time after the mouse or
    // the focus has left: the sixth unused tick in a row reaches 3000.
    const bool is_used = IsMouseOver(*this) || IsChild(GetWindow()->GetFocusControl());
    unused_ = is_used ? 0 : unused_ + kLookEvery;
    if (unused_ < kStays)
        return;
    unused_ = 0;
    ShowNext();
}

void CBannerBox::ShowNext()
{
    if (row_)
        row_->ShowNext();
}

void CBannerBox::ShowAlbum(std::uint64_t id)
{
    if (row_)
        row_->ShowAlbum(id);
}

int CBannerBox::GetTextTop() const
{
    return row_ ? row_->GetTextTop() - GetPos().top : 0;
}

void CBannerBox::OnBannerChanged(const channel::BannerItemStruct& item)
{
    item_ = item;
    const std::wstring path = PictureCachePath(item.imageUrl);
    // The path is a copy, but item_ is read when the lambda runs. A picture that arrives after the
    // carousel has turned on therefore no longer matches and does not replace the newer
    // background.
    const auto is_shown = [=, this] { return PictureCachePath(item_.imageUrl) == path; };
    const auto show = [=, this](const std::wstring& file) {
        if (is_shown())
            background_->ShowPicture(file);
    };
    wanted_backgrounds_[path].Load(GetBannerPictureUrl(item.imageUrl), path, show, [=] { return is_shown() ? 0 : 1; });
    // If Load has already called show, the background has this path. Otherwise it is emptied, so
    // that the former banner's picture does not stand behind the new one.
    if (background_->GetPicture() != path) // it is still to come
        background_->ShowPicture({});
}
