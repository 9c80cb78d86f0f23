#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/cards/ModuleAlbumBox.h"
#include "platform/nbase/WeakCallback.h"

// The cards of favourites or reminders in their scrolled list: four to seven of them fill a row. A card is only there
// while it is near the view, so its tick is kept here. The module keeps the entries, and has the grid change their
// list.
class CModuleGrid {
public:
    static constexpr double kTickCardRatio = 0.74; // height over width

    CModuleGrid(std::string page_name, double ratio, int row_gap = CCardGridBox::kRowGap)
        : page_name_(std::move(page_name)), ratio_(ratio), row_gap_(row_gap)
    {
    }

    // The cards get a name of their own in that list. One is filled each time that its entry comes near the view.
    template <class Card, class Fill>
    bool Bind(ui::Box* skin, const wchar_t* list, const wchar_t* cards, Fill fill)
    {
        under_cover_ = Card::kUnderCover;
        return Bind(skin, list, cards, [fill](ui::Box& row, std::size_t index) {
            auto* card = new Card;
            row.Add(card);
            fill(*card, index);
            return card;
        });
    }
    std::function<void(int count)> on_ticked; // how many are now

    // The module has other entries now. The viewer stays at the same place, and the cards before the first change stay.
    template <class Entry>
    void ShowChange(const std::vector<Entry>& before, const std::vector<Entry>& now)
    {
        const auto same = std::ranges::mismatch(before, now).in1 - before.begin();
        SetCount(now.size(), static_cast<std::size_t>(same));
    }
    void SetCount(std::size_t count, std::size_t same); // the first entries are the same
    bool IsEmpty() const { return marks_.empty(); }

    void ArrangeCards(int width); // of the module
    ui::ScrollableBox& GetList() const { return *list_; }
    bool IsNearItsEnd() const;

    void SetEditMode(bool on);
    int SelectAll(); // how many are ticked then
    template <class Entry>
    std::vector<Entry> GetTicked(const std::vector<Entry>& entries) const
    {
        return Pick(entries, &Mark::is_ticked, true);
    }

    // The ticked cards show that they are leaving until the service has answered: what comes back takes that answer.
    // Then the module removes them, unless it has not agreed. When the list was replaced meanwhile, the new one may be
    // from before.
    enum class Deletion { Done, Failed, ListReplaced };
    std::function<void(const std::string& answer)> DeleteTicked(bool (*has_agreed)(const std::string& answer),
                                                                std::function<void(Deletion)> on_end);
    template <class Entry>
    std::size_t RemoveLeaving(std::vector<Entry>& entries) // how many those were
    {
        const std::vector<Entry> before = std::exchange(entries, Pick(entries, &Mark::is_leaving, false));
        ShowChange(before, entries);
        return before.size() - entries.size();
    }

private:
    using AddCard = std::function<CModuleAlbumBox*(ui::Box& row, std::size_t index)>;
    struct Mark { // what the viewer has done to an entry
        bool is_ticked = false;
        bool is_leaving = false;
    };

    template <class Entry>
    std::vector<Entry> Pick(const std::vector<Entry>& entries, bool Mark::*mark, bool value) const
    {
        std::vector<Entry> picked;
        for (std::size_t i = 0; i < entries.size(); ++i)
            if (marks_[i].*mark == value)
                picked.push_back(entries[i]);
        return picked;
    }
    bool Bind(ui::Box* skin, const wchar_t* list, const wchar_t* cards, const AddCard& add_card);
    CAlbumBox* MakeCard(const AddCard& add_card, ui::Box& row, std::size_t index);
    void ShowMarks(CAlbumBox& card) const;
    void ShowAllMarks() const;

    std::string page_name_; // in usage events
    double ratio_;
    int under_cover_ = 0;
    int row_gap_;
    ui::ScrollableBox* list_ = nullptr;
    CCardGridBox* cards_ = nullptr;
    ui::CSize card_size_;
    CListPlace place_;
    std::vector<Mark> marks_; // of all entries
    bool is_editing_ = false;
    nbase::WeakCallbackFlag these_cards_; // until they are replaced
};
