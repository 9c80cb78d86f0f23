#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/ui/cards/ModuleAlbumBox.h"
#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/ScrollableBox.h"

// The cards of favourites or reminders in their scrolled tiles: four to seven of them fill a row.
class CModuleGrid {
public:
    static constexpr double kTickCardRatio = 0.74; // height over width

    // Spare is the part of the width that the cards leave beside their gaps.
    CModuleGrid(std::string page_name, double ratio, int spare = 0)
        : page_name_(std::move(page_name)), ratio_(ratio), spare_(spare)
    {
    }
    bool Bind(ui::Box* skin, const wchar_t* list, const wchar_t* tiles);

    template <class Card>
    Card* Add()
    {
        auto* card = new Card;
        Adopt(card);
        return card;
    }
    template <class Card = CTickAlbumBox>
    std::vector<Card*> GetCards(bool only_ticked = false) const
    {
        std::vector<Card*> cards;
        for (ui::Control* item : tiles_->GetItems())
            if (auto* card = dynamic_cast<Card*>(item); card && (!only_ticked || card->IsTicked()))
                cards.push_back(card);
        return cards;
    }
    void Clear(); // with as many new cards the viewer stays at the same place
    bool IsEmpty() const { return tiles_->GetCount() == 0; }

    void ArrangeCards(int width); // of the module
    ui::ScrollableBox& GetList() const { return *list_; }
    bool IsNearItsEnd() const;

    void SetEditMode(bool on);
    int SelectAll(); // how many are ticked then
    // The ticked cards show that they are leaving until the service has answered: what comes back takes that answer.
    // Then they go, or stay when it has not agreed. When the list was replaced meanwhile, the new one may be from
    // before.
    enum class Deletion { Done, Failed, ListReplaced };
    std::function<void(const std::string& answer)> DeleteTicked(bool (*has_agreed)(const std::string& answer),
                                                                std::function<void(Deletion)> on_end);

private:
    void Adopt(CModuleAlbumBox* card);

    std::string page_name_; // in usage events
    double ratio_;
    int spare_;
    ui::ScrollableBox* list_ = nullptr;
    ui::Box* tiles_ = nullptr;
    ui::CSize card_size_;
    CListPlace place_;
    nbase::WeakCallbackFlag these_cards_; // until they are replaced
};
