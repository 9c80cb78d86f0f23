#include "ZQClient/frame/download/DownloadingTaskWindow.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/ui/download/DownloadGate.h"
#include "ZQClient/ui/download/HDownloadingBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/window/Window.h"

using channel::DownloadStatus;

namespace {

constexpr std::uintptr_t TIMER_ID_DOWNLOAD_SPEED = 1;
constexpr std::chrono::seconds kLongestSilence{4}; // of a transfer on a slow line

} // namespace

CDownloadingTaskWindow::CDownloadingTaskWindow()
    : scheduler_({.on_added = [this](Entry& entry) { AddBox(entry); },
                  .on_changed = [this](Entry& entry) { UpdateBox(entry); },
                  .on_removed = [this](Entry& entry) { RemoveBox(entry); }})
{
}

void CDownloadingTaskWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"empty_box", empty_box_},
                               {L"start_all_download", start_all_},
                               {L"pause_all_download", pause_all_},
                               {L"delete_all_download", delete_all_}}) ||
        !FindParts(GetRoot(), {{L"vlist_root", list_}}))
        return;
    WhenClicked(*start_all_,
                [this] { PassDownloadGate(DownloadGate::List, ToWeakCallback([this] { scheduler_.StartAll(); })); });
    WhenClicked(*pause_all_, [this] { scheduler_.PauseAll(); });
    WhenClicked(*delete_all_, [this] {
        ConfirmDeletion(L"STRID_SURE_DELETE_ALL", ToWeakCallback([this] { scheduler_.DeleteAll(); }));
    });
    // With each answer who the viewer is: the list of whoever signed in, and what waits for a membership.
    WhenAnnounced(*this, EVENT_ID_LOGIN_SUCCEEDED, [this] { LoadDownloadTask(); });
    UpdateTools();
    LoadDownloadTask();
}

void CDownloadingTaskWindow::LoadDownloadTask()
{
    if (list_)
        scheduler_.LoadDownloadTask();
}

void CDownloadingTaskWindow::AddBox(Entry& entry)
{
    // A removed box lives on for a moment, and a question may be answered after its task has finished.
    const auto command = [this, &entry](void (CDownloadScheduler::*operation)(Entry&)) {
        return [this, target = &entry, operation] {
            if (boxes_.contains(target))
                (scheduler_.*operation)(*target);
        };
    };
    auto* box = new CHDownloadingBox({.start = command(&CDownloadScheduler::StartDownloadTask),
                                      .pause = command(&CDownloadScheduler::PauseDownloadTask),
                                      .remove = command(&CDownloadScheduler::DeleteDownloadTask)});
    list_->Add(box);
    boxes_[&entry] = box;
    UpdateBox(entry);
}

void CDownloadingTaskWindow::RemoveBox(Entry& entry)
{
    HoldClicks(GetHWND());
    CHDownloadingBox* box = boxes_.extract(&entry).mapped();
    const int position = list_->GetScrollPos().cy - box->GetFixedHeight();
    const bool is_above = position >= list_->GetItemIndex(box) * box->GetFixedHeight();
    list_->Remove(box);
    if (is_above) { // what is being read, and may be about to be clicked, stays where it is
        list_->SetPos(list_->GetPos());
        list_->SetScrollPosY(position);
    }
    if (measured_ == &entry)
        measured_ = nullptr;
    UpdateTools();
}

void CDownloadingTaskWindow::UpdateBox(Entry& entry)
{
    boxes_.at(&entry)->UpdateProgress(entry);
    if (entry.status == DownloadStatus::Running && measured_ != &entry) {
        measured_ = &entry;
        measured_bytes_ = entry.received;
        measured_at_ = std::chrono::steady_clock::now();
        platform::SetTimer(GetHWND(), TIMER_ID_DOWNLOAD_SPEED, 1000);
    } else if (entry.status != DownloadStatus::Running && measured_ == &entry) {
        measured_ = nullptr;
    }
    UpdateTools();
}

void CDownloadingTaskWindow::UpdateTools()
{
    const auto& entries = scheduler_.GetEntries();
    const bool can_start = !measured_ || std::ranges::any_of(entries, [](const Entry& entry) {
        return entry.status == DownloadStatus::Paused;
    });
    empty_box_->SetVisible(entries.empty());
    list_->SetVisible(!entries.empty());
    start_all_->SetVisible(can_start);
    pause_all_->SetVisible(!can_start);
    start_all_->SetEnabled(!entries.empty());
    delete_all_->SetEnabled(!entries.empty());
}

void CDownloadingTaskWindow::ShowSpeed()
{
    if (!measured_)
        return platform::KillTimer(GetHWND(), TIMER_ID_DOWNLOAD_SPEED);
    const auto now = std::chrono::steady_clock::now();
    const std::chrono::duration<double> passed = now - measured_at_;
    const std::int64_t growth = measured_->received - measured_bytes_;
    if (growth == 0 && passed < kLongestSilence)
        return;
    measured_bytes_ = measured_->received;
    measured_at_ = now;
    boxes_.at(measured_)->ShowSpeed(std::max<std::int64_t>(std::llround(growth / passed.count()), 0));
}

LRESULT CDownloadingTaskWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_TIMER && wParam == TIMER_ID_DOWNLOAD_SPEED)
        return ShowSpeed(), 0;
    return CModuleWindow::HandleMessage(message, wParam, lParam);
}
