#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/data/channel/DownloadTask.h"

// The files of a download: its bytes gather in a partial file beside the final one, which is always whole.
namespace download {

std::wstring FinalFile(const channel::DownloadTask& task); // both are empty until the task has an address
std::wstring PartialFile(const channel::DownloadTask& task);
std::int64_t SizeOnDisk(const std::wstring& file); // 0 when there is none

// The same episode and quality always get the same name, with the extension that the address has before its query.
std::string MakeFileName(const channel::DownloadTask& task, const std::string& address);
// The address in the service's answer; empty, with a line in the log, when there is none.
std::string ReadAddress(const std::string& answer);

// Deletes the task's row, and its files unless the task of another viewer has the same. False when the row stays.
bool DeleteTask(const channel::DownloadTask& task);

} // namespace download
