#include "ZQClient/frame/account/ModuleGrid.h"

#include "ZQClient/frame/browse/CardGrid.h"

namespace {

constexpr int kBesideModuleCards = 48; // for the scroll bar
constexpr int kUnderCards = 24;

} // namespace

bool CModuleGrid::Bind(ui::Box* skin, const wchar_t* list, const wchar_t* cards, const AddCard& add_card)
{
    if (!FindParts(skin, {{list, list_}}))
        return false;
    const auto make = [=, this](ui::Box& row, std::size_t index) { return MakeCard(add_card, row, index); };
    cards_ = CCardGridBox::AddTo(*list_, make, row_gap_);
    cards_->SetName(cards);
    cards_->SetMargin({0, 0, kBesideModuleCards, kUnderCards - row_gap_});
    return true;
}

CAlbumBox* CModuleGrid::MakeCard(const AddCard& add_card, ui::Box& row, std::size_t index)
{
    CModuleAlbumBox* card = add_card(row, index);
    card->SetSourcePage("个人主页");
    card->SetSourceChannel(page_name_);
    card->SetSourceLocation(static_cast<int>(index));
    ShowMarks(*card);
    if (auto* tickable = dynamic_cast<CTickAlbumBox*>(card))
        tickable->on_ticked = [this, index](bool is_ticked) {
            marks_[index].is_ticked = is_ticked;
            on_ticked(static_cast<int>(std::ranges::count(marks_, true, &Mark::is_ticked)));
        };
    return card;
}

void CModuleGrid::ShowMarks(CAlbumBox& card) const
{
    const Mark& mark = marks_[static_cast<std::size_t>(card.GetSourceLocation())];
    if (auto* tickable = dynamic_cast<CTickAlbumBox*>(&card)) {
        tickable->SetEditMode(is_editing_);
        if (mark.is_ticked)
            tickable->Tick();
    }
    card.ShowLeaving(mark.is_leaving);
}

void CModuleGrid::ShowAllMarks() const
{
    for (CAlbumBox* card : cards_->GetCards())
        ShowMarks(*card);
}

void CModuleGrid::SetCount(std::size_t count, std::size_t same)
{
    if (same < marks_.size())
        these_cards_.Cancel();
    marks_.resize(same);
    marks_.resize(count);
    cards_->SetCardCount(count, same);
}

void CModuleGrid::ArrangeCards(int width)
{
    const auto [columns, size] = FitModuleGrid(width, ratio_, under_cover_);
    if (size.cx == 0 || (size == card_size_ && std::cmp_equal(columns, cards_->GetColumns())))
        return;
    place_.Remember(*list_);
    card_size_ = size;
    cards_->SetGrid(columns, size);
    place_.Restore(*list_);
}

bool CModuleGrid::IsNearItsEnd() const
{
    return list_->GetScrollPos().cy >= list_->GetScrollRange().cy - card_size_.cy;
}

void CModuleGrid::SetEditMode(bool on)
{
    is_editing_ = on;
    if (!on)
        std::ranges::for_each(marks_, [](Mark& mark) { mark.is_ticked = false; });
    ShowAllMarks();
}

int CModuleGrid::SelectAll()
{
    std::ranges::for_each(marks_, [](Mark& mark) { mark.is_ticked = true; });
    ShowAllMarks();
    return static_cast<int>(marks_.size());
}

std::function<void(const std::string&)> CModuleGrid::DeleteTicked(bool (*has_agreed)(const std::string&),
                                                                  std::function<void(Deletion)> on_end)
{
    std::ranges::for_each(marks_, [](Mark& mark) { mark.is_leaving = mark.is_ticked; });
    ShowAllMarks();
    return [=, this, shown = these_cards_.GetWeakFlag()](const std::string& answer) {
        const bool is_replaced = shown.expired();
        if (!is_replaced && has_agreed(answer))
            return on_end(Deletion::Done);
        std::ranges::for_each(marks_, [](Mark& mark) { mark.is_leaving = false; }); // the first cards may be the same
        ShowAllMarks();
        on_end(is_replaced ? Deletion::ListReplaced : Deletion::Failed);
    };
}
