/*
 * Shows one banner title in large text above or beside a strip of cards, whichever the layout
 * gives, and keeps the two in step. SetCardData fills list_ and the strip in the same order, so an
 * index is valid in both. ShowNext and ShowAlbum choose a card and pass its item to
 * SetBannerAlbum, which writes the texts, records current_, dims the other cards and tells the
 * listener.
 */
#include "ZQClient/ui/cards/HBannerAlbumCardBox.h"

#include <algorithm>

#include <glog/logging.h>

#include "ZQClient/ui/cards/BannerAlbumBox.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"
#include "utility/String.h"

namespace {

constexpr int kRankLimit = 400;

std::wstring DescribeInShort(const channel::BannerItemStruct& item)
{
    // Year 2024 with the tags A and B gives "2024 / A / B"; without a year the text starts with
    // the first tag.
    std::string text = item.year > 0 ? std::to_string(item.year) : "";
    for (const std::string& tag : item.tagList)
        text += (text.empty() ? "" : " / ") + tag;
    return utility::string::s2ws(text);
}

void ShowText(ui::Label* label, const std::wstring& text)
{
    label->SetText(text);
    label->SetFadeVisible(!text.empty());
}

} // namespace

bool CHBannerAlbumCardBox::CustomInit()
{
    ui::Button* left = nullptr;
    ui::Button* right = nullptr;
    if (!BuildSkin(L"ctx/BannerListBoxUI.xml", {{L"hot_drama_title", title_},
                                                {L"hot_drama_tags", tags_},
                                                {L"hot_drama_desc", desc_},
                                                {L"card_container", strip_},
                                                {L"left_slide_btn", left},
                                                {L"right_slide_btn", right},
                                                {L"rank_info", rank_.strip},
                                                {L"rank_info_ico", rank_.icon},
                                                {L"rank_info_txt", rank_.text}}))
        return false;
    pages_.Attach(strip_, left, right);
    SetFixedHeight(280);
    return true;
}

void CHBannerAlbumCardBox::SetPos(ui::UiRect rect)
{
    CCustomBaseBox::SetPos(rect);
    // The paging is worked out again once the base has placed the strip, since its position and
    // size may have changed.
    pages_.Update();
}

void CHBannerAlbumCardBox::LoadVisibleImages()
{
    if (!strip_)
        return;
    for (ui::Control* item : strip_->GetItems())
        static_cast<CBannerAlbumBox*>(item)->HandlePosterImage();
}

void CHBannerAlbumCardBox::ResetContent()
{
    if (strip_)
        strip_->RemoveAll();
    pages_.Reset();
}

void CHBannerAlbumCardBox::Clear()
{
    if (!IsBuilt())
        return;
    ClearTexts();
    ResetContent();
    list_ = {};
    current_ = -1;
}

void CHBannerAlbumCardBox::ClearTexts()
{
    title_->SetText({});
    ShowText(tags_, {});
    ShowText(desc_, {});
    rank_.strip->SetFadeVisible(false);
}

void CHBannerAlbumCardBox::SetCardData(const channel::BannerListStruct& list)
{
    if (!IsBuilt())
        return;
    // An empty list returns before anything is cleared, so the former banner stays on view.
    if (list.items.empty()) {
        LOG(ERROR) << "CHBannerAlbumCardBox::SetCardData card data of the banner is empty.";
        return;
    }
    ClearTexts();
    ResetContent();
    list_ = list;
    // The list's own title stands here only until SetBannerAlbum puts a card's title in its place.
    title_->SetText(list.title);
    for (int index = 0; const channel::BannerItemStruct& item : list_.items)
        AddBannerAlbum(item, index++);
}

void CHBannerAlbumCardBox::AddBannerAlbum(const channel::BannerItemStruct& item, int index)
{
    auto* card = new CBannerAlbumBox(this);
    // CopyContext overwrites the whole source, so the section and location must be set after it.
    // The card is added before it gets its item, because a card takes data only once it is built.
    card->CopyContext(*this);
    card->SetSourceSection("Banner");
    card->SetSourceLocation(index);
    strip_->Add(card);
    card->SetBannerItem(item);
}

void CHBannerAlbumCardBox::ShowNext()
{
    const int count = strip_ ? strip_->GetCount() : 0;
    if (count == 0)
        return;
    // With current_ at -1 this picks card 0; of five cards, 4 is followed by 5 % 5 = 0.
    auto* card = static_cast<CBannerAlbumBox*>(strip_->GetItemAt((current_ + 1) % count));
    card->SetTitleColor(true);
    SetBannerAlbum(card->GetBannerItem());
}

void CHBannerAlbumCardBox::ShowAlbum(std::uint64_t id)
{
    const auto item = std::ranges::find(list_.items, id, &channel::BannerItemStruct::id);
    if (id == 0 || item == list_.items.end())
        return;
    // ShowNext moves one ahead, so current_ is put one before the wanted card: for index 0 it
    // becomes -1.
    current_ = static_cast<int>(item - list_.items.begin()) - 1;
    ShowNext();
}

void CHBannerAlbumCardBox::SetBannerAlbum(const channel::BannerItemStruct& item)
{
    if (!strip_ || list_.items.empty())
        return;
    title_->SetText(item.title);
    ShowText(tags_, DescribeInShort(item));
    ShowText(desc_, utility::string::s2ws(item.introduction));
    rank_.Show({item.rankType, item.rankDesc});
    rank_.FitText(kRankLimit);

    // By its card and not by its id, which banners that are links share.
    for (int i = 0; i < strip_->GetCount(); ++i) {
        auto* card = static_cast<CBannerAlbumBox*>(strip_->GetItemAt(i));
        // The addresses are compared, so the caller must pass the reference it got from a card. A
        // copy would match none: every card would be dimmed and current_ would stay as it was.
        if (&card->GetBannerItem() == &item)
            current_ = i;
        else
            card->Dim();
    }
    // The listener comes last, when the texts and current_ already belong to the new item.
    if (listener_)
        listener_->OnBannerChanged(item);
}
