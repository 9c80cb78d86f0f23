#pragma once

#include <utility>
#include <vector>

#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/cards/SearchActions.h"

namespace ui {
class RichEdit;
}

// One result of a search: the poster, the name with the searched words marked, what it is about, and its episodes.
class CSearchAlbumBox : public CAlbumBox {
public:
    struct Segment {
        std::wstring text;
        bool is_marked = false;
        bool operator==(const Segment&) const = default;
    };
    // The name in pieces, those marked that are the keyword but for their letter case.
    static std::vector<Segment> SplitHighlightSegments(const std::wstring& name, const std::wstring& keyword);

    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override;
    void AttachClick(const ui::EventCallback& callback) override;

    void SetSearchData(const search::SearchResultItem& record, const std::wstring& keyword);
    void SetCompactLayout(bool compact);
    void UpdateEpisodeCorners(bool show_vip_button, bool show_corners);

protected:
    std::string GetPosterUrlSuffix() const override;
    std::wstring GetPosterFolder() const override;

private:
    void ShareTitleRow(int width);
    void AddEpisodeButton(const search::EpisodeStructInSearchAlbum& episode);
    void DressEpisodeButtons();
    SearchedAlbum GetSearchedAlbum() const { return {GetContent(), GetSource(record_.name), record_.position}; }
    bool OnEpisodeClick(const search::EpisodeStructInSearchAlbum& episode);
    bool OnVipClick();

    search::SearchResultItem record_;
    bool is_compact_ = false;
    bool shows_corners_ = false;

    ui::ButtonBox* title_box_ = nullptr;
    ui::RichEdit* title_txt_ = nullptr;
    ui::Control* rank_box_ = nullptr;
    ui::Control* desc_box_ = nullptr;
    ui::Label* tags_ = nullptr;
    ui::Label* introduction_ = nullptr;
    ui::Button* play_ = nullptr;
    ui::Button* vip_btn_ = nullptr;
    ui::HBox* episode_box_ = nullptr;
    CRankStrip rank_strip_;
};
