// The side bar's other albums: related series and recommendations; and the introduction with the cast.

#include <algorithm>

#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/cards/PlayerAlbumBoxes.h"
#include "ZQClient/ui/cards/VActorBox.h"
#include "ZQClient/ui/player/PlayerDescTopBoxes.h"
#include "uikit/controls/ListBox.h"
#include "uikit/render/RenderContext.h"
#include "utility/String.h"

namespace {

constexpr int kColumns = 2;
constexpr int kRelatedHeight = 131;
constexpr int kRecommendedHeight = 231;
// One row of cards and what parts it from the next: 231 for the card and 12 more.
constexpr int kRecommendedStep = 243;
constexpr int kWideHeight = 80;
constexpr int kHeadHeight = 112;
constexpr std::size_t kActorsInGrid = 8;
constexpr ui::UiRect kBelowLast{0, 0, 0, 16}; // it scrolls with the list

// The card comes back as its own type, because the callers fill it with methods that differ:
// SetAlbumData() for related series, SetRecommendData() for recommendations.
template <class Card>
Card* AddCard(ui::Box& box, const char* channel, int height)
{
    auto* card = new Card;
    card->SetSourcePage("详情播放页");
    card->SetSourceChannel(channel);
    card->SetFixedHeight(height);
    box.Add(card);
    return card;
}

ui::Label* AddLabel(ui::Box& box, const wchar_t* text_id, ui::UiRect margin)
{
    auto* label = new ui::Label;
    box.Add(label);
    label->ApplyAttributeList(L"font=\"system_14\" normaltextcolor=\"white45\" height=\"22\"");
    label->SetTextId(text_id);
    label->SetMargin(margin);
    return label;
}

int AlbumRows(std::size_t count)
{
    // Rounds up, so a half-filled row counts: 3 albums give (3 + 1) / 2 = 2 rows, and none give 0.
    return (static_cast<int>(count) + kColumns - 1) / kColumns;
}

} // namespace

// ---- Related series

bool CPlayerSidebarWindow::IsCurrent(const channel::RefDramaStruct& drama) const
{
    // The two ids differ in type, so the number is compared in its decimal form; an id that is
    // empty or not written that way matches no series.
    return std::to_string(drama.id) == drama_detail_.id;
}

// Swaps rather than shifts: with C current, A B C D becomes C B A D. The list inside drama_detail_
// itself is changed, so a second call finds the series in front and changes nothing. If no series
// is current, or there are none, the order stays.
void CPlayerSidebarWindow::MoveCurrentRelationToFront()
{
    auto& related = drama_detail_.refList;
    const auto current = std::ranges::find_if(related, [this](const auto& drama) { return IsCurrent(drama); });
    if (current != related.end())
        std::iter_swap(related.begin(), current);
}

void CPlayerSidebarWindow::LoadRelations(const AlbumLists& lists, int height, int height_with_more)
{
    lists.relation_box->RemoveAll();
    // Two series fill one row; the third brings the second row, and with it the greater height and
    // the button that leads to ShowMoreSeries().
    const bool has_more = AlbumRows(drama_detail_.refList.size()) > 1;
    lists.relation->SetVisible(!drama_detail_.refList.empty());
    lists.relation->SetFixedHeight(has_more ? height_with_more : height);
    lists.show_all_relation->SetVisible(has_more);
    // Before the cards are made, since they are added in the order of the list.
    MoveCurrentRelationToFront();
    for (const channel::RefDramaStruct& drama : drama_detail_.refList)
        AddCard<CVRelateAlbumBox>(*lists.relation_box, "播放器相关系列", kRelatedHeight)
            ->SetAlbumData(drama, IsCurrent(drama));
}

void CPlayerSidebarWindow::ShowMoreSeries()
{
    more_series_client_->RemoveAll();
    MoveCurrentRelationToFront();
    for (const channel::RefDramaStruct& drama : drama_detail_.refList)
        AddCard<CHRelateAlbumBox>(*more_series_client_, "播放器相关系列", kWideHeight)
            ->SetAlbumData(drama, IsCurrent(drama));
    // All series may be missing, and back() needs at least one item.
    if (!more_series_client_->GetItems().empty())
        more_series_client_->GetItems().back()->SetMargin(kBelowLast);
    ShowList(*more_series_);
}

// ---- Recommendations

void CPlayerSidebarWindow::LoadRecommendations(ui::Box* box)
{
    // The box is an optional part of the skin, so the callers pass it on without asking whether it
    // was found.
    if (!box)
        return;
    box->RemoveAll();
    box->GetParent()->SetVisible(!drama_detail_.likeList.empty()); // with its heading
    for (const channel::LikeDramaStruct& drama : drama_detail_.likeList)
        AddCard<CVRecommendAlbumBox>(*box, "播放器相似推荐", kRecommendedHeight)->SetRecommendData(drama);
    // The box gets the height of all its rows: 5 albums make 3 rows, 3 * 243 = 729.
    box->SetFixedHeight(AlbumRows(drama_detail_.likeList.size()) * kRecommendedStep);
}

// ---- Introduction

bool CPlayerSidebarWindow::LoadShortDesc()
{
    // The loaded flag stays down on this way out, so SetPanel() tries again the next time the
    // introduction is turned to.
    if (drama_detail_.id.empty() || !short_desc_parent_)
        return false;
    ui::Box& parent = *short_desc_parent_;
    parent.RemoveAll();
    auto* top = new CPlayerShortDescTopBox;
    parent.Add(top);
    top->SetFixedHeight(kHeadHeight);
    top->SetAlbumData(drama_detail_);

    AddLabel(parent, L"STRID_INTRODUCTION", {0, 24, 0, 8});
    auto* introduction = new ui::Label;
    parent.Add(introduction);
    introduction->ApplyClass(L"introduction");
    introduction->SetText(utility::string::s2ws(drama_detail_.introduction));

    if (!drama_detail_.starList.empty())
        AddLabel(parent, L"STRID_ACTOR_LIST", {0, 16, 0, 8});
    ui::TileBox* grid = nullptr;
    for (const channel::StarStruct& star : drama_detail_.starList) {
        // Ids of zero or less are passed over; a negative one would turn into a huge number in the
        // unsigned id below.
        if (star.starId <= 0)
            continue;
        // A grid is made only when an actor needs it, so none stays empty: 19 actors with valid
        // ids give grids of 8, 8 and 3.
        if (!grid || grid->GetItems().size() == kActorsInGrid) {
            grid = new ui::TileBox;
            parent.Add(grid);
            grid->ApplyClass(L"actors");
        }
        auto* actor = new CVActorBox;
        grid->Add(actor);
        channel::AlbumStruct data;
        data.id = static_cast<std::uint64_t>(star.starId);
        // The role comes first; the actor's own name stands in where no role is given.
        data.title = star.roleName.empty() ? star.localName : star.roleName;
        data.imageUrl = star.image;
        actor->SetAlbumData(data);
    }
    // The last item is a grid, a label or the introduction, depending on the cast. There is always
    // one, as the top box was added above.
    parent.GetItems().back()->SetMargin(kBelowLast);
    is_short_desc_loaded_ = true;
    return true;
}
