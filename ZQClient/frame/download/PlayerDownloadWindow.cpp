#include "ZQClient/frame/download/PlayerDownloadWindow.h"

#include <glog/logging.h>

#include <algorithm>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/download/DownloadFiles.h"
#include "ZQClient/frame/download/PlayerDownloadStartedTipWindow.h"
#include "ZQClient/ui/download/ResolutionTipWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "utility/String.h"

using utility::string::s2ws;

namespace {

constexpr int kShowList = 2; // a result beside the usual ones

void ShowDownloadList()
{
    if (CPlayerInterface* player = GetPlayerInterface())
        player->MinimizeAfter(500);
    if (CMainInterface* main = GetMainInterface())
        main->ShowPersonalCenterModule(MODULE_DOWNLOADING);
}

std::string GetUser()
{
    return IsViewerVip() ? GetOwner() : "";
}

} // namespace

void CPlayerDownloadWindow::Show(HWND over, const channel::DramaDetailStruct& album, const Qualities& qualities,
                                 const std::string& quality)
{
    auto* window = new CPlayerDownloadWindow;
    window->album_ = album;
    window->qualities_ = qualities;
    window->quality_ = quality;
    const auto after_tip = [](int result) {
        if (result == Accepted)
            ShowDownloadList();
    };
    const auto after = [over, after_tip](int result) {
        if (result == kShowList)
            ShowDownloadList();
        else if (result == Accepted)
            (new CPlayerDownloadStartedTipWindow)->Open(over, after_tip, {L"ZQClientPlayerDownloadStartedTipWindow"});
    };
    window->Open(over, after, {.name = L"ZQClientDownloadWindow"});
}

void CPlayerDownloadWindow::InitWindow()
{
    ui::VBox* grid_parent = nullptr;
    ui::Label* title = nullptr;
    if (!FindParts(GetRoot(), {{L"sidebar_selector_card_parent", grid_parent},
                               {L"album_title", title},
                               {L"download_quality_btn", quality_button_},
                               {L"start_download", start_},
                               {L"select_all", select_all_}}))
        return;
    title->SetText(s2ws(album_.name));
    AddEpisodes(*grid_parent);
    WhenClicked(*quality_button_, [this] { ShowQualityTipWindow(); });
    WhenClicked(*start_, [this] { OnStartDownloadClicked(); });
    WhenClicked(GetRoot(), L"go_to_download_center", [this] { End(kShowList); });
    When(*select_all_, ui::EventType::Select, [this] { SelectAll(true); });
    When(*select_all_, ui::EventType::Unselect, [this] { SelectAll(false); });
    // A sign-in that expires closes the player, and this would come back over the next film.
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [this] { End(Cancelled); });

    if (qualities_.empty())
        qualities_.push_back({quality_, quality_});
    const auto current = std::ranges::find(qualities_, quality_, &channel::DefinitionStruct::code);
    OnQualitySelected(current != qualities_.end() ? *current : qualities_.front());
}

void CPlayerDownloadWindow::AddEpisodes(ui::Box& parent)
{
    auto* grid = new ui::TileBox;
    parent.Add(grid);
    grid->ApplyClass(L"episode_grid");
    for (const channel::EpisodeStruct& episode : album_.episodeVo) {
        auto* box = new ui::CheckBox;
        box->SetName(L"download_episode_" + std::to_wstring(episode.seriesNo));
        grid->Add(box);
        box->ApplyClass(L"episode");
        box->SetText(std::to_wstring(episode.seriesNo));
        for (const ui::EventType type : {ui::EventType::Select, ui::EventType::Unselect})
            When(*box, type, [this] { UpdateButtons(); });
        episodes_[episode.id] = {episode.seriesNo, box};
    }
}

void CPlayerDownloadWindow::ShowQualityTipWindow()
{
    if (!quality_tip_)
        quality_tip_ = new CResolutionTipWindow(
            ToWeakCallback([this](const channel::DefinitionStruct& quality) { OnQualitySelected(quality); }));
    quality_tip_->Show(*quality_button_, qualities_, quality_);
}

// What the viewer has in this quality already, or is getting, cannot be picked.
void CPlayerDownloadWindow::OnQualitySelected(const channel::DefinitionStruct& quality)
{
    quality_ = quality.code;
    quality_button_->SetText(s2ws(quality.description));
    std::vector<channel::DownloadTask> finished;
    std::vector<channel::DownloadTask> tasks;
    CLocalData::GetInstance().LoadDownloadTasks(GetUser(), channel::DOWNLOAD_STATE_FINISHED, finished);
    CLocalData::GetInstance().LoadDownloadTasksNotState(GetUser(), tasks);
    tasks.insert(tasks.end(), finished.begin(), finished.end());

    for (const auto& [id, episode] : episodes_)
        episode.box->SetEnabled(true);
    for (const channel::DownloadTask& task : tasks) {
        const auto episode = episodes_.find(task.episodeId);
        if (episode == episodes_.end() || task.quality != quality_ || task.state == channel::DOWNLOAD_STATE_DELETED)
            continue;
        episode->second.box->Selected(false);
        episode->second.box->SetEnabled(false);
    }
    UpdateButtons();
}

void CPlayerDownloadWindow::SelectAll(bool selected)
{
    for (const auto& [id, episode] : episodes_)
        episode.box->Selected(selected && episode.box->IsEnabled());
    UpdateButtons();
}

void CPlayerDownloadWindow::UpdateButtons()
{
    int open = 0;
    int selected = 0;
    for (const auto& [id, episode] : episodes_) {
        open += episode.box->IsEnabled();
        selected += episode.box->IsSelected();
    }
    start_->SetEnabled(selected > 0);
    start_->SetTextId(selected > 0 ? L"[STRID_START_DOWNLOAD_FORE](" + std::to_wstring(selected) + L")"
                                   : L"STRID_START_DOWNLOAD");
    select_all_->SetEnabled(open > 0);
    select_all_->Selected(open > 0 && selected == open);
}

void CPlayerDownloadWindow::OnStartDownloadClicked()
{
    channel::DownloadTask task{.uid = GetUser(),
                               .seasonId = album_.id,
                               .title = album_.name,
                               .cover = album_.coverHorizontalUrl,
                               .quality = quality_,
                               .extraData = std::to_string(album_.category),
                               .state = channel::DOWNLOAD_STATE_NEW};
    if (task.uid.empty()) {
        LOG(ERROR) << "CPlayerDownloadWindow::OnStartDownloadClicked only logined vip user can download media.";
        CToastWindow::Show(GetHWND(), L"STRID_DOWNLOAD_NEEDS_VIP");
        return;
    }
    bool is_any_added = false;
    for (const auto& [id, episode] : episodes_) {
        if (!episode.box->IsSelected() || task.seasonId.empty() || task.quality.empty()) // nobody could fetch it
            continue;
        task.episodeId = id;
        task.sort = episode.number;
        const bool is_added = download::AddTask(task);
        LOG(INFO) << "CPlayerDownloadWindow::OnStartDownloadClicked InsertDownloadTask "
                  << (is_added ? "succeed:" : "failed:") << task.title << ' ' << id;
        is_any_added = is_any_added || is_added;
    }
    if (!is_any_added) {
        CToastWindow::Show(GetHWND(), L"STRID_DOWNLOAD_NOT_ADDED");
        return;
    }
    CEventBus::Instance().Notify(EVENT_ID_DOWNLOAD_TASK_ADDED);
    End(Accepted);
}
