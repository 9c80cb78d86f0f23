/*
 * Lays out the episodes as numbered buttons, one page at a time, with a tab for each page. The
 * constructor drops entries without an id, so pages are counted over what can be played.
 * InitWindow then builds the tabs, fills the first page and takes the window's size from it.
 */
#include "ZQClient/frame/search/SearchAlbumEpisodesListWindow.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/Button.h"

namespace {

constexpr std::size_t kOnPage = 50;

} // namespace

CSearchAlbumEpisodesListWindow::CSearchAlbumEpisodesListWindow(SearchedAlbum album,
                                                               std::vector<search::SearchAlbumEpisodeInfo> episodes)
    : album_(std::move(album)), episodes_(std::move(episodes))
{
    std::erase_if(episodes_, [](const search::SearchAlbumEpisodeInfo& episode) { return episode.id == 0; });
}

void CSearchAlbumEpisodesListWindow::InitWindow()
{
    ui::Label* title = nullptr;
    ui::Box* tab_parent = nullptr;
    if (!FindParts(GetRoot(), {{L"album_title", title}, {L"tab_parent", tab_parent}, {L"client", client_}}) ||
        !tabs_.Find(GetRoot()))
        return;
    title->SetText(album_.content.title);
    for (std::size_t first = 0; first < episodes_.size(); first += kOnPage) {
        // With 101 episodes the tabs read 1-50, 51-100 and 101; a last page with one entry gets no
        // dash. The tabs count places in the list, while the buttons show seriesNo.
        const std::size_t last = std::min(first + kOnPage, episodes_.size());
        tabs_.Add(L"range_tab", std::to_wstring(first + 1) + (last > first + 1 ? L"-" + std::to_wstring(last) : L""),
                  [this, first] { FillEpisodeGrid(first); });
    }
    tab_parent->SetVisible(episodes_.size() > kOnPage);
    // Must come before the size is asked for, since it sets the height of the grid.
    FillEpisodeGrid(0);

    ui::CSize size;
    if (GetAutoSize(size))
        SetInitSize(size.cx, size.cy, true);
}

void CSearchAlbumEpisodesListWindow::FillEpisodeGrid(std::size_t first)
{
    client_->RemoveAll();
    // The last page may be short, so the end is cut to the number of episodes.
    for (std::size_t i = first; i < std::min(first + kOnPage, episodes_.size()); ++i) {
        const int number = episodes_[i].seriesNo;
        auto* button = new ui::Button;
        client_->Add(button);
        button->ApplyClass(L"episode_btn");
        button->SetText(std::to_wstring(number));
        button->SetName(L"listed_episode_" + button->GetText());
        // Marks a paid episode only for a viewer without the membership.
        ShowVipCorner(*button, episodes_[i].paidMode > 0 && LacksVip());
        WhenClicked(*button, [this, number] {
            End(Accepted); // first, or the main window would come back over the player
            PlaySearchedAlbum(album_, number);
        });
    }
    // The first page has at least as many buttons as any other, so its height is enough for all.
    if (first == 0) // the other pages keep this size
        client_->SetFixedHeight(client_->EstimateSize({client_->GetFixedWidth(), 0}).cy);
}
