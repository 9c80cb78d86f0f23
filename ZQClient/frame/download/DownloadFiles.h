#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "ZQClient/data/channel/DownloadTask.h"

// The files of a download: its bytes gather in a partial file beside the final one, which is always whole.
namespace download {

// ---- On the disk, which may be a stick that sleeps: the UI thread never looks there itself, it asks DOWNLOAD_DISK.
struct Files {
    std::wstring partial;
    bool is_whole = false;  // the final one is there
    std::int64_t bytes = 0; // of whichever is there
};
Files FindFiles(const channel::DownloadTask& task);
Files FinishFiles(const channel::DownloadTask& task); // the partial file becomes the final one, unless there is one
std::map<std::string, std::int64_t> MeasureFiles(const std::vector<channel::DownloadTask>& tasks); // by local path

// ---- Rows with their files. UI thread.
bool AddTask(channel::DownloadTask task); // false when there is one
// It is gone for the viewer at once, and its files go behind it, unless another viewer has the same. What a client that
// ends leaves behind is marked, to be deleted again.
void DeleteTask(channel::DownloadTask task);

// The same episode and quality always get the same name, with the extension that the address has before its query.
std::string MakeFileName(const channel::DownloadTask& task, const std::string& address);
// The address in the service's answer; empty, with a line in the log, when there is none.
std::string ReadAddress(const std::string& answer);

} // namespace download
