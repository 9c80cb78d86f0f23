#pragma once

#include <string>
#include <vector>

#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/SubscribeButtons.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/controls/Button.h"
#include "uikit/core/WindowImplBase.h"

class BaseCollectCheckBox;
class CPlayerSelectorTopBox;
struct EpisodesBtnUserData;
namespace ui {
class ListBox;
class TabBox;
class TileScrollableBox;
} // namespace ui

// The album beside the picture: its episodes, or how many wait for one that is yet to come; related series,
// recommendations, the introduction. Clicks go to CPlayerInterface. UI thread.
//
// One of three panels is shown; the lists of all episodes and of all related series lie over it.
class CPlayerSidebarWindow : public ui::WindowImplBase {
public:
    enum Panel { PANEL_SELECTOR = 0, PANEL_TRAILER = 1, PANEL_SHORT_DESC = 2 };

    ~CPlayerSidebarWindow() override; // with extra logging it leaves a dump

    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerSidebarUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"PlayerSidebarUI.xml"; }
    ui::Control* CreateControl(const std::wstring& name) override;

    void SetDramaDetail(const channel::DramaDetailStruct& detail, const std::string& playing_episode_id);
    void Reset();
    void ShowAlbum(bool is_vip); // its episodes, or the trailer of one that is yet to come
    bool SetPanel(int panel);
    void SetPlayingEpisode(const std::string& episode_id);
    const channel::EpisodeStruct* GetPlayingEpisode() const; // none while the episodes are not shown
    void SetVipState(bool is_vip);
    void ShowVipBoxes(bool show);
    bool SetDownloadEnabled(bool enabled);
    void SetDisplayMode(int display_mode) { display_mode_ = display_mode; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    bool TakesFocusByPointer() const override { return false; }

private:
    struct AlbumLists { // each panel has them
        ui::Box* relation = nullptr;
        ui::Box* relation_box = nullptr;
        ui::Button* show_all_relation = nullptr;
        ui::Box* recommendation = nullptr;
    };

    std::vector<SkinPart> GetParts();
    void AttachHandlers();
    // What the viewer asks for; the keyboard goes on there.
    void TurnTo(int panel);
    void ShowList(ui::Box& list); // over the panel
    void OnDownloadClick();
    void OnVipClick();
    bool LoadTrailer();

    // ---- Episodes (PlayerSidebarEpisodes.cpp)
    bool LoadSelector();
    void ClearSelector();
    void FillHeader();
    void AddEpisode(const channel::EpisodeStruct& episode, ui::Box& page);
    void AddEpisodesTab(int page, int first, int last);
    void SelectEpisodesPage(int page); // with its tab
    void TurnTabs(int step);
    void StyleEpisode(const EpisodesBtnUserData& data);
    void ScrollToPlayingEpisode();
    bool OnEpisodeClick(const EpisodesBtnUserData& data);
    const EpisodesBtnUserData* FindEpisode(const std::string& episode_id) const;

    // ---- Albums and introduction (PlayerSidebarAlbums.cpp)
    void MoveCurrentRelationToFront();
    bool IsCurrent(const channel::RefDramaStruct& drama) const;
    void LoadRelations(const AlbumLists& lists, int height, int height_with_more);
    void LoadRecommendations(ui::Box* box);
    void ShowMoreSeries();
    bool LoadShortDesc();

    bool is_complete_ = false;
    channel::DramaDetailStruct drama_detail_;
    std::string playing_episode_id_;
    int active_panel_ = PANEL_SELECTOR;
    bool is_selector_mode_ = true; // else the album is yet to come
    bool is_short_desc_loaded_ = false;
    bool shows_vip_marks_ = false; // on the episodes, for who is signed in without membership
    int display_mode_ = 0;
    int tab_row_width_ = 0; // of the last row of tabs

    ui::HBox* panels_[3] = {};
    ui::HBox* more_series_ = nullptr;
    ui::HBox* all_episodes_ = nullptr;
    CPlayerSelectorTopBox* selector_top_ = nullptr;
    CPlayerSelectorTopBox* trailer_top_ = nullptr;
    ui::Label* selector_title_ = nullptr;
    ui::Label* selector_tags_ = nullptr;
    ui::Label* selector_score_ = nullptr;
    ui::Button* selector_update_ = nullptr;
    ui::ListBox* selector_list_ = nullptr;
    ui::ListBox* trailer_list_ = nullptr;
    BaseCollectCheckBox* selector_collect_ = nullptr;
    BaseCollectCheckBox* trailer_collect_ = nullptr;
    ui::VBox* selector_vip_box_ = nullptr;
    ui::VBox* trailer_vip_box_ = nullptr;
    ui::Button* selector_vip_ = nullptr;
    ui::Button* trailer_vip_ = nullptr;
    ui::TileScrollableBox* episode_list_ = nullptr;
    ui::Button* show_all_episodes_ = nullptr;
    ui::Button* all_episodes_close_ = nullptr;
    ui::HBox* tab_parent_ = nullptr;
    ui::TabBox* tab_list_ = nullptr;
    ui::Button* tabs_left_ = nullptr;
    ui::Button* tabs_right_ = nullptr;
    ui::TabBox* episode_pages_ = nullptr;
    AlbumLists selector_albums_;
    AlbumLists trailer_albums_;
    ui::Button* more_series_close_ = nullptr;
    ui::ListBox* more_series_client_ = nullptr;
    ui::Label* trailer_title_ = nullptr;
    ui::Label* trailer_tags_ = nullptr;
    ui::Button* trailer_short_desc_ = nullptr;
    ui::ListBox* short_desc_parent_ = nullptr;
    ui::Button* short_desc_close_ = nullptr;
    ui::Button* download_ = nullptr;
    ui::Button* subscribe_ = nullptr;
    ui::Button* unsubscribe_ = nullptr;
    ui::Label* online_time_ = nullptr;
    ui::Label* subscribers_ = nullptr;
    ui::Label* subscribe_tip_ = nullptr;
    CSubscribeButtons subscribe_buttons_;
};
