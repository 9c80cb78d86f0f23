#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/ui/cards/HCardBox.h"

class CHistoryRecordBox;
namespace ui {
class ListBox;
}

// The history comes in groups, by the day it was watched; each is a title over its cards.

// A group as rows of wide cards. It is as high as all of them from the start, but a card is only made when its place
// comes near the view.
class CHistoryGridBox : public CCustomBaseBox {
public:
    bool SetCardData(const channel::HistoryGroupStruct& group); // see RenewCards
    void UpdateAlbums(ui::CSize card, int columns);
    // True when that has left it empty.
    bool RemoveAlbums(const std::set<std::string>& content_ids);

    void ResetContent() override;
    void Clear() override;

    // Brings a list of such groups up to date, see RenewCards. It stays at the titles that are being read, also when
    // others have come above them.
    static bool Renew(ui::ListBox& list, const std::vector<channel::HistoryGroupStruct>& groups,
                      const std::function<CHistoryGridBox*()>& make);
    // After the list was filled, scrolled or resized; its view is at most so high.
    static void ShowCardsInView(ui::ListBox& list, int height);

protected:
    CHistoryGridBox(ui::CSize card, int columns, int row_gap) : card_(card), columns_(columns), row_gap_(row_gap) {}
    bool Build(const std::wstring& file);
    virtual CHistoryRecordBox* MakeCard() const = 0;

private:
    struct Row {
        int top;              // in the list
        std::uint64_t middle; // when its titles were watched
        std::uint64_t last;
    };
    static std::vector<Row> GetRows(const ui::ListBox& list);

    void UpdateHeight();
    void ShowCardsBetween(int top, int bottom); // from its own top
    bool RenewFirstCards(std::size_t count);

    std::wstring title_key_;
    std::vector<channel::HistoryAlbumStruct> records_; // the first of them have their cards
    ui::CSize card_;
    int columns_;
    int row_gap_;

    ui::Label* card_title_ = nullptr;
    ui::TileBox* container_ = nullptr;
};

class CHistoryFullCardBox : public CHistoryGridBox {
public:
    CHistoryFullCardBox();
    bool CustomInit() override { return Build(L"ctx/HistoryFullCardBoxUI.xml"); }

private:
    CHistoryRecordBox* MakeCard() const override;
};

class CHistoryModuleCardBox : public CHistoryGridBox {
public:
    CHistoryModuleCardBox() : CHistoryGridBox({279, 207}, 6, 32) {}
    bool CustomInit() override { return Build(L"ctx/HistoryModuleCardBoxUI.xml"); }

private:
    CHistoryRecordBox* MakeCard() const override;
};

// A group of the drop-down: small cards, one under the other.
class CHistorySmallTipCardBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    bool SetCardData(const channel::HomeSectionStruct& group); // see RenewCards
    const std::wstring& GetTitleKey() const { return title_key_; }
    void ResetContent() override;
    void Clear() override;

private:
    std::wstring title_key_;
    ui::Label* card_title_ = nullptr;
    ui::VBox* container_ = nullptr;
};

// A row of wide cards without a title, for a layout of the personal centre.
class CHistoryHCardBox : public CHCardBox {
public:
    bool CustomInit() override;
    void ReportExposure() override {}
};
