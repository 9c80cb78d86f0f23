/*
 * Fills the cards of the viewer's reminders: one kind for a title still to come, with the two
 * reminder buttons, and one for a title that is out, which resumes playback. Both take the same
 * structure and pass title, cover and corner marks to ShowEntry. The first ignores sizes and data
 * until CustomInit has built it.
 */
#include "ZQClient/ui/cards/SubscribeModuleBoxes.h"

#include "ZQClient/data/json/Digits.h"
#include "utility/String.h"

namespace {

// Height set aside for the buttons when the poster is fitted in.
constexpr int kButtonRoom = 54;

} // namespace

bool CNotLaunchedSubscribeModuleBox::CustomInit()
{
    ui::Button* subscribe = nullptr;
    ui::Button* un_subscribe = nullptr;
    if (!BuildSkin(L"ctx/HSubscribeModuleBoxUI.xml", {{L"poster", poster_},
                                                      {L"default_poster_image", placeholder_, SkinPart::Optional},
                                                      {L"title", title_},
                                                      {L"desc", desc_},
                                                      {L"poster_gap", poster_gap_},
                                                      {L"subscribe", subscribe},
                                                      {L"un_subscribe", un_subscribe}}))
        return false;
    AttachClick([this](ui::EventArgs*) { return PlayOnClick(*this, content_); });
    buttons_.Attach(subscribe, un_subscribe);
    SetFixedWidth(225);
    SetFixedHeight(227);
    return true;
}

void CNotLaunchedSubscribeModuleBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    // The base class goes first, because the poster height it leaves is the upper limit below.
    CModuleAlbumBox::SetItemSize(size);
    poster_gap_->SetFixedHeight(8 * size.cy / 207);
    // For a height of 227 the gap is 8 * 227 / 207 = 8, which leaves 165 less the two text
    // heights.
    const int rest =
        size.cy - poster_gap_->GetFixedHeight() - title_->GetFixedHeight() - desc_->GetFixedHeight() - kButtonRoom;
    // Only ever shrinks the poster. A negative rest, from a size too small for the texts, changes
    // nothing.
    if (rest >= 0 && rest < poster_->GetFixedHeight())
        poster_->SetFixedHeight(rest);
}

void CNotLaunchedSubscribeModuleBox::SetSubscribeAlbumData(const channel::SubscribeAlbumStruct& reminder,
                                                           bool is_subscribed)
{
    if (!IsBuilt())
        return;
    // The id becomes a number here, since the buttons compare ids as numbers. The click handler
    // reads content_ too.
    content_ = {data::WholeNumber(reminder.contentId), reminder.category, utility::string::s2ws(reminder.title)};
    ShowEntry(reminder.title, reminder.coverHorizontalUrl,
              {.cornerInfoList = reminder.cornerInfoList, .category = reminder.category});
    desc_->SetTextId(L"STRID_SUBSCRIBE_ONLINE_DATE");
    buttons_.Show(content_, is_subscribed);
}

void CLaunchedSubscribeAlbumBox::SetSubScribeAlbumData(const channel::SubscribeAlbumStruct& reminder)
{
    // Kept for Play, which takes the ids and the category from it.
    reminder_ = reminder;
    ShowEntry(reminder.title, reminder.coverHorizontalUrl,
              {reminder.resourceStatus, reminder.resourceNum, static_cast<float>(reminder.score),
               reminder.cornerInfoList, reminder.category});
}

bool CLaunchedSubscribeAlbumBox::Play()
{
    return Resume(reminder_.contentId, reminder_.category, reminder_.id, data::WholeNumber(reminder_.contentId));
}
