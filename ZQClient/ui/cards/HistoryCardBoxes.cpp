/*
 * Shows watched titles as titled groups of cards and changes as little as it can when the history
 * is loaded again. Renew gives each group that has items to SetCardData, which keeps the usable
 * records and sets a height for them without making new cards. ShowCardsInView must follow, since
 * it makes the cards near the view and has them handle their posters. Throughout, the card at an
 * index of container_ belongs to the record at that index of records_. The small groups of the
 * drop-down make their cards at once instead.
 */
#include "ZQClient/ui/cards/HistoryCardBoxes.h"

#include <algorithm>
#include <ranges>

#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"
#include "ZQClient/ui/cards/RenewCards.h"
#include "uikit/controls/ListBox.h"

namespace {

// Space over the first row of a wide group. UpdateHeight, GetRows and ShowCardsBetween all count
// with it, so the three have to agree.
constexpr int kDateHeight = 36;
constexpr int kSmallTitleHeight = 16;

// A text id wins over a plain text, which is then blanked. With both empty the label is cleared,
// which is how Clear uses it.
void ShowTitle(ui::Label& label, const std::wstring& text, const std::wstring& text_id)
{
    label.SetText(text_id.empty() ? text : L"");
    label.SetTextId(text_id);
}

} // namespace

// ---- Rows of wide cards

bool CHistoryGridBox::Build(const std::wstring& file)
{
    return BuildSkin(file, {{L"card_title", card_title_}, {L"container", container_}});
}

// Gives false when the skin was not built, otherwise what RenewCards reports for the cards that
// already exist.
bool CHistoryGridBox::SetCardData(const channel::HistoryGroupStruct& group)
{
    if (!IsBuilt())
        return false;
    title_key_ = group.titleKey;
    ShowTitle(*card_title_, group.title, group.titleKey);
    records_.clear();
    // Records without either id are dropped before anything is counted, so rows, heights and card
    // indexes all refer to the same list.
    std::ranges::copy_if(group.items, std::back_inserter(records_), [](const channel::HistoryAlbumStruct& record) {
        return !record.contentId.empty() && !record.contentEpisodeId.empty();
    });
    // No more cards are renewed than were made before: 12 cards and 40 records renew 12, a new
    // group renews none. The rest wait for ShowCardsBetween.
    const bool has_moved = RenewFirstCards(std::min<std::size_t>(container_->GetCount(), records_.size()));
    UpdateHeight();
    return has_moved;
}

bool CHistoryGridBox::RenewFirstCards(std::size_t count)
{
    // The content id alone decides, so a card stays with its title when another episode was
    // watched; fill then notices the changed record.
    const auto shows = [](const CHistoryRecordBox& card, const channel::HistoryAlbumStruct& record) {
        return card.GetRecord().contentId == record.contentId;
    };
    const auto make = [this] { return WithContext(MakeCard()); };
    const auto fill = [this](CHistoryRecordBox& card, const channel::HistoryAlbumStruct& record) {
        // An equal record leaves the card untouched, its size too, because UpdateAlbums resizes
        // the cards that exist.
        if (card.GetRecord() == record)
            return;
        card.SetItemSize(card_);
        card.SetHistoryAlbumData(record);
    };
    return RenewCards<CHistoryRecordBox>(*container_, records_ | std::views::take(count), shows, make, fill);
}

void CHistoryGridBox::UpdateAlbums(ui::CSize card, int columns)
{
    card_ = card;
    // At least one column, since UpdateHeight divides by it and GetRows steps by it; a zero would
    // never end that loop.
    columns_ = std::max(columns, 1);
    if (!IsBuilt())
        return;
    for (ui::Control* item : container_->GetItems())
        static_cast<CHistoryRecordBox*>(item)->SetItemSize(card_);
    UpdateHeight();
}

void CHistoryGridBox::UpdateHeight()
{
    // Rounds up: 13 records in 6 columns give (13 + 5) / 6 = 3 rows. With cards 207 high and a gap
    // of 32 the group is 36 + 3 * 239 = 753 high. No records leave just the title's height.
    const int rows = (static_cast<int>(records_.size()) + columns_ - 1) / columns_;
    auto* layout = static_cast<ui::TileLayout*>(container_->GetLayout());
    layout->SetColumns(columns_);
    layout->SetAttribute(L"childvmargin", std::to_wstring(row_gap_));
    SetFixedHeight(kDateHeight + rows * (card_.cy + row_gap_));
}

bool CHistoryGridBox::RemoveAlbums(const std::set<std::string>& content_ids)
{
    const std::size_t before = records_.size();
    // Goes from the back, so that a removal does not shift the indexes still to be visited. Record
    // and card go together to keep them paired.
    for (std::size_t index = before; index-- > 0;) {
        if (!content_ids.contains(records_[index].contentId))
            continue;
        records_.erase(records_.begin() + static_cast<std::ptrdiff_t>(index));
        container_->RemoveAt(index);
    }
    // Nothing removed means false, even for a group that was empty before.
    if (records_.size() == before)
        return false;
    UpdateHeight();
    return records_.empty();
}

void CHistoryGridBox::ResetContent()
{
    records_.clear();
    if (container_)
        container_->RemoveAll();
}

void CHistoryGridBox::Clear()
{
    if (card_title_)
        ShowTitle(*card_title_, {}, {});
    ResetContent();
}

// Works from the records and not from the cards, so rows whose cards were never made count too. In
// a short last row the middle and the end fall back to its last record: 8 records in 6 columns
// give a second row with record 7 for both.
std::vector<CHistoryGridBox::Row> CHistoryGridBox::GetRows(const ui::ListBox& list)
{
    std::vector<Row> rows;
    int top = kDateHeight;
    for (const ui::Control* item : list.GetItems()) {
        const auto& group = *static_cast<const CHistoryGridBox*>(item);
        const int columns = group.columns_;
        const int end = static_cast<int>(group.records_.size()) - 1;
        for (int first = 0; first <= end; first += columns)
            rows.push_back({top + first / columns * (group.card_.cy + group.row_gap_),
                            group.records_[std::min(first + columns / 2, end)].timestamp,
                            group.records_[std::min(first + columns - 1, end)].timestamp});
        top += item->GetFixedHeight();
    }
    return rows;
}

bool CHistoryGridBox::Renew(ui::ListBox& list, const std::vector<channel::HistoryGroupStruct>& groups,
                            const std::function<CHistoryGridBox*()>& make)
{
    const int position = list.GetScrollPos().cy;
    // Taken before RenewCards, which changes the records and heights that these places come from.
    const std::vector<Row> before = GetRows(list);
    const auto read = std::ranges::find_if(before, [&](const Row& row) { return row.top >= position; });
    const auto has_items = [](const channel::HistoryGroupStruct& group) { return !group.items.empty(); };
    const auto shows = [](const CHistoryGridBox& box, const channel::HistoryGroupStruct& group) {
        return box.title_key_ == group.titleKey;
    };
    const auto fill = [](CHistoryGridBox& box, const auto& group) { return box.SetCardData(group); };
    const bool has_moved = RenewCards<CHistoryGridBox>(list, groups | std::views::filter(has_items), shows, make, fill);
    list.SetPos(list.GetPos()); // it learns how far it can scroll now

    // What was watched last stands first, so a place in the list is a time. A title more or less above moves one card
    // of a row to the next, but not its middle.
    int moved = 0;
    // A list at its very top stays there, so new titles come into sight.
    if (position > 0 && read != before.end()) {
        const std::vector<Row> now = GetRows(list);
        // Times fall down the list, so the first row that ends no later than the old middle is the
        // one that holds it now. If that row stood at 514 and a new row above pushes it to 753,
        // the scroll position grows by 239. When no row fits, the position stays.
        const auto found = std::ranges::find_if(now, [&](const Row& row) { return row.last <= read->middle; });
        moved = found == now.end() ? 0 : found->top - read->top;
    }
    list.SetScrollPosY(position + moved);
    return has_moved;
}

void CHistoryGridBox::ShowCardsInView(ui::ListBox& list, int height)
{
    // Turned into a distance from the top of each group in turn. Scrolled to 800 with a view of
    // 600, a first group 753 high gets 800 to 1400 and the next one 47 to 647.
    int top = list.GetScrollPos().cy;
    for (ui::Control* item : list.GetItems()) {
        static_cast<CHistoryGridBox*>(item)->ShowCardsBetween(top, top + height);
        top -= item->GetFixedHeight();
    }
}

void CHistoryGridBox::ShowCardsBetween(int top, int bottom)
{
    const int row_height = card_.cy + row_gap_;
    const int first = std::max(top - kDateHeight, 0) / row_height * columns_;
    // A row more than fits, so that its posters are there when it comes.
    const int rows = std::max(bottom - kDateHeight + 2 * row_height, 0) / row_height;
    const int end = std::min(rows * columns_, static_cast<int>(records_.size()));
    // Also ends here for groups out of view: above it first lies past the records, far below it
    // end is 0.
    if (first >= end)
        return;
    // Cards are made from the start of the group up to end, even if the view begins further down,
    // because a gap would break the pairing by index.
    if (container_->GetCount() < end)
        RenewFirstCards(end);
    for (int index = first; index < end; ++index)
        static_cast<CHistoryRecordBox*>(container_->GetItemAt(index))->HandlePosterImage();
}

CHistoryFullCardBox::CHistoryFullCardBox() : CHistoryGridBox(CHistoryAlbumBox::kSize, 3, 16) {}

CHistoryRecordBox* CHistoryFullCardBox::MakeCard() const
{
    return new CHistoryAlbumBox;
}

CHistoryRecordBox* CHistoryModuleCardBox::MakeCard() const
{
    return new CHistoryModuleAlbumBox;
}

// ---- Small cards

bool CHistorySmallTipCardBox::CustomInit()
{
    SetFixedWidth(CHSmallAlbumBox::kSize.cx);
    return BuildSkin(L"ctx/HistoryTipCardBoxUI.xml", {{L"card_title", card_title_}, {L"container", container_}});
}

bool CHistorySmallTipCardBox::SetCardData(const channel::HomeSectionStruct& group)
{
    if (!IsBuilt())
        return false;
    title_key_ = group.titleKey;
    ShowTitle(*card_title_, group.homeSectionName, group.titleKey);
    const auto shows = [](const CHSmallAlbumBox& card, const channel::AlbumStruct& album) {
        return card.GetAlbum().id == album.id;
    };
    const auto make = [this] { return WithContext(new CHSmallAlbumBox); };
    // An album without its source record gets kNoProgress instead of a share watched.
    const auto fill = [](CHSmallAlbumBox& card, const channel::AlbumStruct& album) {
        card.SetHistoryData(album, {},
                            album.sourceRecord ? channel::historyparser::WatchedShare(*album.sourceRecord)
                                               : CHSmallAlbumBox::kNoProgress);
    };
    const bool has_moved = RenewCards<CHSmallAlbumBox>(*container_, group.recommendContentVOList, shows, make, fill);
    // Counts the cards after they were renewed, so it has to come after RenewCards.
    SetFixedHeight(kSmallTitleHeight + container_->GetCount() * CHSmallAlbumBox::kSize.cy);
    return has_moved;
}

void CHistorySmallTipCardBox::ResetContent()
{
    if (container_)
        container_->RemoveAll();
}

void CHistorySmallTipCardBox::Clear()
{
    if (card_title_)
        ShowTitle(*card_title_, {}, {});
    ResetContent();
}

// ---- A plain row

bool CHistoryHCardBox::CustomInit()
{
    // The base builds the row first, since title_box_ and refresh_btn_ are used right after. With
    // both hidden, the height of a card is enough.
    if (!CHCardBox::CustomInit())
        return false;
    title_box_->SetVisible(false);
    refresh_btn_->SetVisible(false);
    SetFixedHeight(CHistoryAlbumBox::kSize.cy);
    return true;
}
