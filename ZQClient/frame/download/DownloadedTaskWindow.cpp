#include "ZQClient/frame/download/DownloadedTaskWindow.h"

#include <set>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/download/DownloadFiles.h"
#include "ZQClient/frame/download/PlayerDownloadWindow.h"
#include "ZQClient/ui/download/DownloadGate.h"
#include "ZQClient/ui/download/HDownloadedBox.h"
#include "platform/nbase/WorkerThreads.h"

void CDownloadedTaskWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"empty_box", empty_box_}, {L"delete_all_download", delete_all_}}) ||
        !FindParts(GetRoot(), {{L"vlist_root", list_}}))
        return;
    WhenClicked(*delete_all_,
                [this] { ConfirmDeletion(L"STRID_SURE_DELETE_ALL", ToWeakCallback([this] { Delete(tasks_); })); });
    LoadDownloadTask();
}

// Until a sign-in can be restored, they are those of the viewer who was signed in last.
void CDownloadedTaskWindow::LoadDownloadTask()
{
    Tasks tasks;
    if (const std::string owner = GetOwnerOfDownloads(); !owner.empty())
        CLocalData::GetInstance().LoadDownloadTasks(owner, channel::DOWNLOAD_STATE_FINISHED, tasks);
    BuildDownloadedList(std::move(tasks));
}

void CDownloadedTaskWindow::BuildDownloadedList(Tasks tasks)
{
    if (!list_)
        return;
    HoldClicks(GetHWND());
    tasks_ = std::move(tasks);
    std::set<std::string> open;
    for (ui::Control* item : list_->GetItems()) {
        if (const auto* box = static_cast<CHDownloadedBox*>(item); box->IsOpen())
            open.insert(box->GetSeason().seasonId);
    }
    const int position = list_->GetScrollPos().cy;
    list_->RemoveAll();
    for (channel::DownloadedAlbumStruct& season : channel::GroupDownloadedTasks(tasks_)) {
        auto* box = new CHDownloadedBox({.remove = [this](const Tasks& chosen) { Delete(chosen); },
                                         .add = [this](const auto& chosen) { OpenDownloadWindow(chosen); }});
        list_->Add(box);
        box->SetTaskData(season);
        box->ShowEpisodeList(open.contains(season.seasonId));
    }
    list_->SetVisible(!tasks_.empty());
    list_->SetPos(list_->GetPos());
    list_->SetScrollPosY(position);
    empty_box_->SetVisible(tasks_.empty());
    delete_all_->SetEnabled(!tasks_.empty());
    ShowSizes();
}

// A file may have gone without the client.
void CDownloadedTaskWindow::ShowSizes()
{
    uthread::AskThread(
        uthread::DOWNLOAD_DISK, [tasks = tasks_] { return download::MeasureFiles(tasks); },
        ToWeakCallback([this](const std::map<std::string, std::int64_t>& sizes) {
            for (ui::Control* item : list_->GetItems())
                static_cast<CHDownloadedBox*>(item)->ShowSize(sizes);
        }));
}

void CDownloadedTaskWindow::Delete(Tasks tasks)
{
    for (const channel::DownloadTask& task : tasks) {
        download::DeleteTask(task);
        std::erase_if(tasks_, [&](const channel::DownloadTask& other) {
            return other.episodeId == task.episodeId && other.quality == task.quality;
        });
    }
    BuildDownloadedList(tasks_);
}

void CDownloadedTaskWindow::OpenDownloadWindow(const channel::DownloadedAlbumStruct& season)
{
    const channel::DownloadTask& task = season.tasks.front();
    details_.Start({.ask =
                        [task](CPageLoad::Answer answer) {
                            CDataCenter::GetInstance().RequestDramaDetail(GetViewerToken(), channel::GetCategory(task),
                                                                          task.seasonId, answer);
                        },
                    .show =
                        [quality = season.quality](const std::string& answer) {
                            const channel::DramaDetailStruct album = channel::drama_parser::ParseDetail(answer);
                            if (album.episodeVo.empty())
                                return false;
                            // After the loading toast has gone.
                            nbase::PostTaskToThread(uthread::UI, [=] {
                                CPlayerDownloadWindow::Show(nullptr, album, album.episodeVo[0].definitionList, quality);
                            });
                            return true;
                        },
                    .with_toast = true});
}
