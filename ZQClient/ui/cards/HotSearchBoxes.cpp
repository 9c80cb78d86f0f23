/*
 * Shows one hot search entry in two forms, both filled from the same HotSearchItem by shared
 * helpers for rank, tags and cover. The entry beside the results fills a closed and an open face
 * together and switches between them as the mouse comes and goes, fetching its cover when it
 * opens. The entry under the search box has a single face and fetches its cover as soon as it is
 * filled. In both, SetItem and AttachClick do nothing until CustomInit has built the skin.
 */
#include "ZQClient/ui/cards/HotSearchBoxes.h"

#include <algorithm>

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "uikit/core/Window.h"
#include "utility/String.h"

using utility::string::s2ws;

namespace {

constexpr int kWidestRank = 240;

void ShowRank(ui::Label& label, int rank)
{
    constexpr const wchar_t* colors[] = {L"#FFFF3535", L"#FFFF5E30", L"#FFFFA000", L"#FF4B7CA6"};
    label.SetText(std::to_wstring(rank));
    // Ranks 1 to 3 have a colour of their own and later ones share the fourth: rank 7 is clamped
    // to 4 and takes index 3. The clamp also keeps a rank of 0 inside the table.
    label.SetStateTextColor(ui::kNormal, colors[std::clamp(rank, 1, 4) - 1]);
}

// The callback holds a bare pointer to the cover, so the picture has to belong to the same entry
// as the control it fills.
void LoadCover(CWantedPicture& picture, const std::string& url, ui::Control* cover)
{
    picture.Load(url + BuildImageThumbnailSuffix("jpg", 382, 534), PictureCachePath(url),
                 [cover](const std::wstring& path) { cover->SetBkImage(path); });
}

// "New / 2025 / Series / Mystery"
std::wstring MakeTagLine(const search::HotSearchItem& item, bool with_badges)
{
    std::wstring line;
    // An empty word adds no separator either: "New", "" and "Series" become "New / Series".
    const auto add = [&line](const std::wstring& word) {
        line += (line.empty() || word.empty() ? L"" : L" / ") + word;
    };
    if (with_badges)
        for (const auto& [sort, badge] : item.cornerInfoList)
            add(s2ws(badge.name));
    add(s2ws(item.releaseTime));
    // Category 0 is a film; any other value is shown as a TV show.
    add(TextOf(item.category == 0 ? L"STRID_FILM" : L"STRID_TV_SHOW"));
    for (const channel::TagStruct& tag : item.tagList)
        add(s2ws(tag.name));
    return line;
}

} // namespace

// ---- Beside the results

bool CHotSearchItemBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HotSearchItemUI.xml", {{L"tab", tab_},
                                                {L"simple_idx", simple_.idx},
                                                {L"simple_title", simple_.title},
                                                {L"simple_sort", simple_.sort},
                                                {L"detail", detail_button_},
                                                {L"detail_idx", detail_.idx},
                                                {L"detail_cover", cover_},
                                                {L"detail_title", detail_.title},
                                                {L"detail_sort", detail_.sort},
                                                {L"detail_tags", tags_},
                                                {L"detail_desc", introduction_}}))
        return false;
    // Starts closed. This has to wait for the skin, as without tab_ just the height and margin
    // would be set.
    SetSimpleMode();
    When(*simple_.title, ui::EventType::MouseHover, [this] { ShowDetail(); });
    // The line that makes way for the details is left too, but the mouse is still here then.
    for (ui::Control* face : std::initializer_list<ui::Control*>{simple_.title, detail_button_})
        When(*face, ui::EventType::MouseLeave, [this] {
            // Moving from the title to the opened face fires a leave as well. The entry closes
            // only if the control now under the mouse is not part of it.
            if (!IsChild(GetWindow()->GetHoverControl()))
                SetSimpleMode();
        });
    return true;
}

void CHotSearchItemBox::SetItem(const search::HotSearchItem& item)
{
    if (!IsBuilt())
        return;
    // The faces are copied, but they hold pointers, so the labels themselves are filled. With both
    // done here, switching needs no new text.
    for (const Face& face : {simple_, detail_}) {
        ShowRank(*face.idx, item.rank);
        face.title->SetUTF8Text(item.title);
        face.sort->SetText(GroupDigits(s2ws(item.viewCount)));
    }
    detail_button_->SetUTF8ToolTipText(item.title);
    tags_->SetText(MakeTagLine(item, true));
    introduction_->SetUTF8Text(item.introduction);
    // Just remembered here; ShowDetail loads it, so an entry that is never opened fetches no
    // cover.
    cover_url_ = item.coverVerticalUrl;
}

// Either face can be the one on show, so both take the same callback.
void CHotSearchItemBox::AttachClick(const ui::EventCallback& callback)
{
    if (!IsBuilt())
        return;
    simple_.title->AttachClick(callback);
    detail_button_->AttachClick(callback);
}

void CHotSearchItemBox::SetSimpleMode()
{
    // With its margins a closed entry takes 15 + 20 + 15 = 50, an open one 3 + 88 + 3 = 94, so the
    // entries below move when one opens.
    SetFixedHeight(20);
    SetMargin({0, 15, 0, 15});
    if (tab_)
        tab_->SelectItem(L"simple");
}

void CHotSearchItemBox::ShowDetail()
{
    // Keeps at most one entry of the list open. It goes through the parent's children, so the
    // entry must already be in its list; children of other types are passed over.
    for (ui::Control* other : GetParent()->GetItems())
        if (auto* entry = dynamic_cast<CHotSearchItemBox*>(other); entry && entry != this)
            entry->SetSimpleMode();
    SetFixedHeight(88);
    SetMargin({0, 3, 0, 3});
    tab_->SelectItem(L"detail");
    LoadCover(wanted_cover_, cover_url_, cover_);
}

// ---- Under the search box

bool CSearchHistoryWndItemBox::CustomInit()
{
    SetFixedHeight(kHeight);
    return BuildSkin(L"ctx/SearchHistoryWndItemUI.xml", {{L"client", client_},
                                                         {L"idx", idx_},
                                                         {L"cover", cover_},
                                                         {L"corner_container", corner_},
                                                         {L"title", title_},
                                                         {L"sort", sort_},
                                                         {L"tags", tags_},
                                                         {L"rank_info_box", rank_box_},
                                                         {L"rank_info", rank_.strip},
                                                         {L"rank_info_ico", rank_.icon},
                                                         {L"rank_info_txt", rank_.text}});
}

void CSearchHistoryWndItemBox::SetItem(const search::HotSearchItem& item)
{
    if (!IsBuilt())
        return;
    LoadCover(wanted_cover_, item.coverVerticalUrl, cover_);
    ShowRank(*idx_, item.rank);
    title_->SetUTF8Text(item.title);
    client_->SetUTF8ToolTipText(item.title);
    sort_->SetText(GroupDigits(s2ws(item.viewCount)));
    // Without the badges, because ShowCornerLabel puts them on the corner.
    tags_->SetText(MakeTagLine(item, false));
    ShowCornerLabel(*corner_, item.cornerInfoList, L"system_bold_8");
    rank_box_->SetVisible(item.hasRankInfo);
    rank_.Show(item.rankInfo);
    // Comes after Show, since the text has to be there before it can be fitted to the widest size
    // allowed.
    rank_.FitText(kWidestRank);
}

void CSearchHistoryWndItemBox::AttachClick(const ui::EventCallback& callback)
{
    if (IsBuilt())
        client_->AttachClick(callback);
}
