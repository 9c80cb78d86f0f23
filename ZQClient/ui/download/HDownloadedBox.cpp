/*
 * Shows the finished downloads of a season as one row that unfolds into a row per episode.
 * SetTaskData keeps the season and fills the texts; ShowEpisodeList creates or drops the episode
 * rows and sets the heights. Removing and adding are passed to the commands given at construction,
 * and season_ changes only through SetTaskData.
 */
#include "ZQClient/ui/download/HDownloadedBox.h"

#include "ZQClient/ui/download/DownloadGate.h"
#include "ZQClient/ui/download/HDownloadedItem.h"
#include "uikit/core/Window.h"
#include "utility/String.h"

using utility::string::s2ws;

namespace {

constexpr int kDownloadedHeight = 90;

} // namespace

bool CHDownloadedBox::CustomInit()
{
    ui::Control* poster = nullptr;
    if (!BuildRow(L"ctx/HDownloadedBoxUI.xml", kDownloadedHeight,
                  {{L"poster", poster},
                   {L"episode_list_parent_box", list_parent_},
                   {L"episode_list_box", list_},
                   {L"title", title_},
                   {L"tag", tag_},
                   {L"size_info", size_},
                   {L"expand_sub_episodes", expand_},
                   {L"fold_sub_episodes", fold_}}))
        return false;
    WhenClicked(*expand_, [this] { ShowEpisodeList(true); });
    WhenClicked(*fold_, [this] { ShowEpisodeList(false); });
    WhenClicked(*poster, [this] { ShowEpisodeList(!IsOpen()); });
    // Bound weakly, because the gate may run it after a purchase, when this box may be gone.
    WhenClicked(this, L"add_download",
                [this] { PassDownloadGate(DownloadGate::Row, ToWeakCallback([this] { commands_.add(season_); })); });
    // Passed on without a question at this point, whereas an episode's own row asks before it
    // calls.
    WhenClicked(this, L"delete_season", [this] { commands_.remove(season_.tasks); });
    return true;
}

void CHDownloadedBox::SetTaskData(const channel::DownloadedAlbumStruct& season)
{
    if (!IsBuilt())
        return;
    // Stored before ShowSize, which walks the tasks in season_. Episode rows already open stay as
    // they are until ShowEpisodeList runs again.
    season_ = season;
    title_->SetText(s2ws(season.title));
    tag_->SetText(s2ws(season.seasonTag));
    std::map<std::string, std::int64_t> sizes; // that the files had when they came
    for (const channel::DownloadTask& task : season.tasks)
        sizes[task.localPath] = static_cast<std::int64_t>(task.fileSize);
    ShowSize(sizes);
    for (ui::Button* button : {expand_, fold_})
        button->SetTextId(L"[STRID_DOWNLOAD_VIDEOS_FORE]" + std::to_wstring(season.tasks.size()) +
                          L"[STRID_DOWNLOAD_VIDEOS_BACK]");
    HandlePosterImage(season.cover);
}

void CHDownloadedBox::ShowSize(const std::map<std::string, std::int64_t>& on_disk)
{
    std::int64_t bytes = 0;
    // A file not found on disk adds nothing: of three files of 100 MB with one missing, "200.00M"
    // is shown.
    for (const channel::DownloadTask& task : season_.tasks) {
        if (const auto found = on_disk.find(task.localPath); found != on_disk.end())
            bytes += found->second;
    }
    if (IsBuilt())
        size_->SetText(FormatSize(bytes));
}

void CHDownloadedBox::ShowEpisodeList(bool open)
{
    if (!IsBuilt())
        return;
    // Emptied in both cases: opening twice makes no duplicates, and closing leaves no rows to
    // count below.
    list_->RemoveAll();
    for (std::size_t index = 0; open && index < season_.tasks.size(); ++index) {
        // The list may be built anew while the viewer is asked.
        const channel::DownloadTask& task = season_.tasks[index];
        // Tied to the window and not to this box, with copies of command and task, so a yes still
        // works when the rows have been replaced. The box must be in a window by now.
        auto* item =
            new CHDownloadedItem(GetWindow()->ToWeakCallback([remove = commands_.remove, task] { remove({task}); }));
        // Added before it is filled, since SetTaskData ignores an item that is not built.
        list_->Add(item);
        item->SetTaskData(task);
    }
    // Three episodes make 3 * 48 = 144, and the box 90 + 144 = 234; closed, the count is 0 and 90
    // remains.
    const int height = CHDownloadedItem::kHeight * list_->GetCount();
    list_parent_->SetFixedHeight(height);
    list_parent_->SetVisible(open);
    SetFixedHeight(kDownloadedHeight + height);
    expand_->SetVisible(!open);
    fold_->SetVisible(open);
}
