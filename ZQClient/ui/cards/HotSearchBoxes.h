#pragma once

#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/ui/cards/AlbumMarks.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/TabBox.h"

// An entry of the hot searches beside the results: one line, which opens to a cover and a description while the mouse
// rests on it.
class CHotSearchItemBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    void SetItem(const search::HotSearchItem& item);
    void AttachClick(const ui::EventCallback& callback);

    void SetSimpleMode();
    void ShowDetail(); // and closes the other entries of its list

private:
    struct Face {
        ui::Label* idx = nullptr;
        ui::Label* title = nullptr;
        ui::Label* sort = nullptr;
    };
    ui::TabBox* tab_ = nullptr;
    Face simple_;
    Face detail_;
    ui::ButtonBox* detail_button_ = nullptr;
    ui::Control* cover_ = nullptr;
    ui::Label* tags_ = nullptr;
    ui::Label* introduction_ = nullptr;
    std::string cover_url_;
    CWantedPicture wanted_cover_;
};

// An entry of the hot searches under the search box.
class CSearchHistoryWndItemBox : public CCustomBaseBox {
public:
    static constexpr int kHeight = 88;

    bool CustomInit() override;
    void SetItem(const search::HotSearchItem& item);
    void AttachClick(const ui::EventCallback& callback);

private:
    ui::ButtonBox* client_ = nullptr;
    ui::Label* idx_ = nullptr;
    ui::Control* cover_ = nullptr;
    ui::HBox* corner_ = nullptr;
    ui::Label* title_ = nullptr;
    ui::Label* sort_ = nullptr;
    ui::Label* tags_ = nullptr;
    ui::HBox* rank_box_ = nullptr;
    CRankStrip rank_;
    CWantedPicture wanted_cover_;
};
