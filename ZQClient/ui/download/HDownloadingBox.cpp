/*
 * Draws one unfinished download from two sources: UpdateProgress brings title, cover, size, bar
 * and status, ShowSpeed the rate. Both write the same label, so while a task keeps running
 * UpdateProgress leaves that label alone. Clicks go out through the commands: start by way of the
 * download gate, removal after a question, pause directly.
 */
#include "ZQClient/ui/download/HDownloadingBox.h"

#include <map>

#include "ZQClient/ui/download/DownloadGate.h"

using channel::DownloadStatus;

namespace {

constexpr int kDownloadingHeight = 90;
constexpr std::int64_t kMegabyte = 1024 * 1024;

struct Look {
    const wchar_t* text;
    // Chooses between the two buttons: pause if true, start if false, so exactly one is shown.
    bool can_pause = false;
    bool is_warning = false;
};

// Read with at(), which throws for a missing key, so a new status needs an entry here.
const std::map<DownloadStatus, Look> kLooks{
    {DownloadStatus::Waiting, {L"STRID_DOWNLOAD_WAITING"}},
    {DownloadStatus::Queued, {L"STRID_DOWNLOAD_WAITING", true}},
    {DownloadStatus::Running, {L"STRID_DOWNLOAD_WAITING", true}}, // until there is a speed
    {DownloadStatus::Paused, {L"STRID_DOWNLOAD_PAUSED"}},
    {DownloadStatus::NeedsVip, {L"STRID_DOWNLOAD_NEEDS_VIP", false, true}},
    {DownloadStatus::DiskFull, {L"STRID_DOWNLOAD_DISK_FULL", false, true}},
    {DownloadStatus::FileFailed, {L"STRID_DOWNLOAD_FILE_FAILED", false, true}},
    {DownloadStatus::NetworkFailed, {L"STRID_DOWNLOAD_NETWORK_FAILED"}},
    {DownloadStatus::Refused, {L"STRID_DOWNLOAD_REFUSED", false, true}},
};

} // namespace

bool CHDownloadingBox::CustomInit()
{
    if (!BuildRow(L"ctx/HDownloadingBoxUI.xml", kDownloadingHeight,
                  {{L"title", title_},
                   {L"speed", speed_},
                   {L"size_info", size_},
                   {L"downloading_process_slider", bar_},
                   {L"start_download", start_},
                   {L"pause_download", pause_}}))
        return false;
    // Bound weakly, as a question or a purchase may come between the click and the command.
    WhenClicked(*start_, [this] { PassDownloadGate(DownloadGate::Row, ToWeakCallback(commands_.start)); });
    WhenClicked(*pause_, commands_.pause);
    WhenClicked(this, L"delete_download",
                [this] { ConfirmDeletion(L"STRID_SURE_DELETE", ToWeakCallback(commands_.remove)); });
    return true;
}

void CHDownloadingBox::UpdateProgress(const channel::DownloadProgress& progress)
{
    if (!IsBuilt())
        return;
    title_->SetText(FormatTitle(progress.task));
    // The poster is loaded only when its address changes, not with each report of progress.
    if (std::exchange(cover_, progress.task.cover) != progress.task.cover)
        HandlePosterImage(cover_);
    const auto total = static_cast<std::int64_t>(progress.task.fileSize);
    // Nothing done and no total give an empty text; nothing done of 13107200 bytes gives
    // "0M/12.50M"; 5242880 done without a total gives "5.00M".
    std::wstring size = progress.done > 0 ? FormatSize(progress.done) : total > 0 ? L"0M" : L"";
    if (total > 0) // the server has said it
        size += L"/" + FormatSize(total);
    size_->SetText(size);
    // 5242880 of 13107200 bytes set the bar to 40. Without a total it stays at 0, which also
    // avoids dividing by zero.
    bar_->SetValue(total > 0 ? 100.0 * static_cast<double>(progress.done) / static_cast<double>(total) : 0);

    // Only Running after Running stops here. The first Running still has to swap the buttons and
    // show the waiting text.
    const bool was_running = std::exchange(is_running_, progress.status == DownloadStatus::Running);
    if (was_running && is_running_)
        return; // the speed shows there
    const Look& look = kLooks.at(progress.status);
    speed_->SetText({});
    speed_->SetTextId(look.text);
    speed_->SetStateTextColor(ui::kNormal, look.is_warning ? L"#FFFF2D61" : L"#73EAEAEA");
    start_->SetVisible(!look.can_pause);
    pause_->SetVisible(look.can_pause);
}

void CHDownloadingBox::ShowSpeed(std::int64_t bytes_per_second)
{
    if (!IsBuilt())
        return;
    std::wstring megabytes = FormatSize(bytes_per_second);
    // Takes off the "M" that FormatSize ends with, to make room for the unit: 2621440 gives "2.50
    // M/s". Exactly one megabyte is still written as "1024 KB/s".
    megabytes.pop_back();
    speed_->SetText(bytes_per_second > kMegabyte ? megabytes + L" M/s"
                                                 : std::to_wstring(bytes_per_second / 1024) + L" KB/s");
}
