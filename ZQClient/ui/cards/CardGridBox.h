#pragma once

#include <functional>
#include <limits>
#include <vector>

#include "ZQClient/ui/cards/AlbumBox.h"
#include "uikit/controls/ScrollableBox.h"

// One row of a grid of cards.
class CHCategoryCardBox : public ui::HBox {
public:
    static constexpr int kGap = 16;
    CHCategoryCardBox() { GetLayout()->SetChildMargin(kGap); }
};

// Any number of cards in rows, inside a list that scrolls. Only the rows near the view have their cards, and fetch
// their posters; the others are empty, so that a thousand titles cost no more than forty.
class CCardGridBox : public ui::VBox {
public:
    static constexpr int kRowGap = 24;

    // Adds the card with that number to the row, and fills it.
    using AddCard = std::function<CAlbumBox*(ui::Box& row, std::size_t index)>;

    // Whether that card has a rank strip, for which its whole row makes room.
    std::function<bool(std::size_t index)> has_rank_info;

    // Makes one, as the last item of the list. The gap lies under each row.
    static CCardGridBox* AddTo(ui::ScrollableBox& list, AddCard add_card, int row_gap = kRowGap);

    // The first cards stay as they are, so many of them: 0 for other content.
    void SetCardCount(std::size_t count, std::size_t same = std::numeric_limits<std::size_t>::max());
    std::vector<CAlbumBox*> GetCards() const; // that are there now
    void SetGrid(int columns, ui::CSize card);
    std::size_t GetColumns() const { return columns_; }
    // A row of such cards without content, in another box. Where there are rank strips, few rows have none.
    template <class Card>
    ui::Control* AddEmptyRow(ui::Box& list) const
    {
        const bool is_ranked = has_rank_info != nullptr;
        auto* row = new CHCategoryCardBox;
        list.Add(row);
        row->SetFixedHeight(GetRowHeight(is_ranked));
        for (std::size_t column = 0; column < columns_; ++column) {
            auto* card = new Card;
            row->Add(card);
            FitCard(*card, is_ranked);
        }
        return row;
    }

    void SetPos(ui::UiRect rect) override;
    void LoadImageCache() override;

private:
    CCardGridBox(ui::ScrollableBox& list, AddCard add_card, int row_gap)
        : list_(list), add_card_(std::move(add_card)), row_gap_(row_gap)
    {
    }
    ui::Box& GetRow(std::size_t row) const { return static_cast<ui::Box&>(*GetItemAt(row)); }
    void MakeRows();
    bool IsRanked(std::size_t row) const;
    int GetRowHeight(bool is_ranked) const;
    void FitCard(CAlbumBox& card, bool is_ranked) const;
    void FillRowsInView();
    void WorkAhead();
    bool HasFocus(const ui::Box& row) const;
    int DistanceFromView(std::size_t row) const;
    bool AddNextCard(std::size_t row); // false when it has all

    ui::ScrollableBox& list_;
    AddCard add_card_;
    const int row_gap_;
    std::size_t count_ = 0;
    std::size_t columns_ = 1;
    ui::CSize card_;
    bool works_ahead_ = false;
};
