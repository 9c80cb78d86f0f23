/*
 * Plays or deletes one downloaded episode. Play goes through the download gate, except for a
 * signed-out viewer whose id owns the downloads.
 */
#include "ZQClient/ui/download/HDownloadedItem.h"

#include "ZQClient/core/Language.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/ui/download/DownloadGate.h"
#include "utility/String.h"

bool CHDownloadedItem::CustomInit()
{
    if (!BuildRow(L"ctx/HDownloadedItemUI.xml", kHeight, {{L"title", title_}, {L"size_info", size_}}))
        return false;
    WhenClicked(this, L"play", [this] { OnPlayClicked(); });
    // The question gets a copy of the callback, so it does not depend on this row staying alive.
    WhenClicked(this, L"delete", [this] { ConfirmDeletion(L"STRID_SURE_DELETE", remove_); });
    return true;
}

void CHDownloadedItem::SetTaskData(const channel::DownloadTask& task)
{
    if (!IsBuilt())
        return;
    task_ = task;
    title_->SetText(lang::NameEpisode(task.sort));
    size_->SetText(FormatSize(static_cast<std::int64_t>(task.fileSize)));
}

void CHDownloadedItem::OnPlayClicked() const
{
    // Holds its own copy of the task and no pointer to the row, as the gate may run it only after
    // a purchase.
    const auto play = [task = task_] {
        if (CPlayerInterface* player = NeedPlayer())
            player->DoBeforePlayLocalEpisode(utility::string::s2ws(task.localPath), FormatTitle(task));
    };
    // Whose sign-in could not be restored still has what is on this disk.
    if (!IsViewerSignedIn() && GetOwnerOfDownloads() == task_.uid)
        play();
    else
        PassDownloadGate(DownloadGate::Row, play);
}
