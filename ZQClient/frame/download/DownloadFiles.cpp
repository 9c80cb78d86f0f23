#include "ZQClient/frame/download/DownloadFiles.h"

#include <glog/logging.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/local/LocalData.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

using utility::fs::FileSystem;
using utility::string::s2ws;
using utility::string::ws2s;

namespace download {

namespace {

constexpr std::size_t kKeyStart = 4; // in the answer's sign
constexpr std::size_t kKeyLength = 16;

std::string GetVector()
{
    const std::string& digits = utility::GetServiceConfig().download_address_vector;
    std::string bytes;
    for (std::size_t at = 0; at + 2 <= digits.size(); at += 2)
        bytes += static_cast<char>(std::strtol(digits.substr(at, 2).c_str(), nullptr, 16));
    return bytes;
}

std::wstring FinalFile(const channel::DownloadTask& task)
{
    return utility::fs::LocalPath(s2ws(task.localPath));
}

std::wstring PartialFile(const channel::DownloadTask& task)
{
    return task.localPath.empty() ? std::wstring() : utility::fs::LocalPath(s2ws(task.localPath + ".zqdownload"));
}

void RemoveFile(const std::wstring& file)
{
    if (unlink(ws2s(file).c_str()) != 0 && errno != ENOENT)
        PLOG(ERROR) << "download::RemoveFile " << ws2s(file);
}

void RemoveFiles(const channel::DownloadTask& task)
{
    const std::wstring partial = PartialFile(task);
    RemoveFile(FinalFile(task));
    RemoveFile(partial);
    // A transfer that was just stopped may still make the file.
    nbase::PostTaskToThread(uthread::VIDEO_DOWNLOAD, [partial] { RemoveFile(partial); });
}

bool IsNeededByOthers(const channel::DownloadTask& task)
{
    std::vector<channel::DownloadTask> users;
    CLocalData::GetInstance().LoadDownloadTasksOfFile(task.localPath, users);
    return std::ranges::any_of(users, [&](const channel::DownloadTask& user) {
        return user.uid != task.uid && user.state != channel::DOWNLOAD_STATE_DELETED;
    });
}

} // namespace

Files FindFiles(const channel::DownloadTask& task)
{
    const std::wstring final_file = FinalFile(task);
    Files files{.partial = PartialFile(task), .is_whole = FileSystem::path_file_exists(final_file)};
    files.bytes = FileSystem::get_file_size(files.is_whole ? final_file : files.partial);
    return files;
}

// Who reads that a film is there may pull out the stick at once.
Files FinishFiles(const channel::DownloadTask& task)
{
    using namespace utility::fs;
    const std::wstring final_file = FinalFile(task);
    Files files = FindFiles(task);
    // Another disk may lie at the path by now, with half of the film.
    const bool has_come = files.bytes > 0 && (task.fileSize == 0 || std::cmp_equal(files.bytes, task.fileSize));
    if (!files.is_whole && has_come)
        files.is_whole = SecureFile(files.partial) && MoveFileTo(files.partial, final_file);
    files.is_whole = files.is_whole && SecureFile(final_file);
    if (files.is_whole)
        RemoveFile(files.partial);
    else
        PLOG(ERROR) << "download::FinishFiles no whole video file is on the disk, episode:" << task.episodeId;
    return files;
}

std::map<std::string, std::int64_t> MeasureFiles(const std::vector<channel::DownloadTask>& tasks)
{
    std::map<std::string, std::int64_t> sizes;
    for (const channel::DownloadTask& task : tasks)
        sizes[task.localPath] = FindFiles(task).bytes;
    return sizes;
}

bool AddTask(channel::DownloadTask task)
{
    // The files of an earlier one may still be on their way out. Whatever comes now waits for that.
    const int state = std::exchange(task.state, channel::DOWNLOAD_STATE_DELETED);
    CLocalData::GetInstance().DeleteDownloadTask(task);
    task.state = state;
    return CLocalData::GetInstance().InsertDownloadTask(task);
}

void DeleteTask(channel::DownloadTask task)
{
    CLocalData& data = CLocalData::GetInstance();
    task.state = channel::DOWNLOAD_STATE_DELETED;
    const bool is_marked = data.UpdateDownloadTaskState(task); // a full disk takes that only when the files have gone
    const bool has_files = !task.localPath.empty() && !IsNeededByOthers(task);
    uthread::AskThread(
        uthread::DOWNLOAD_DISK,
        [task, has_files] {
            if (has_files)
                RemoveFiles(task);
        },
        [task, is_marked, &data] {
            const bool is_deleted = (is_marked || data.UpdateDownloadTaskState(task)) && data.DeleteDownloadTask(task);
            LOG(INFO) << "download::DeleteTask delete download task " << (is_deleted ? "succeed" : "failed")
                      << ": episode:" << task.episodeId << ' ' << task.quality;
        });
}

std::string MakeFileName(const channel::DownloadTask& task, const std::string& address)
{
    const std::string name =
        utility::encrypt::md5::GetMD5(task.title + task.seasonId + task.episodeId + task.quality + "0");
    const std::size_t query = address.find('?');
    const std::size_t dot = query == std::string::npos ? query : address.rfind('.', query);
    if (dot == std::string::npos)
        return name;
    const std::string whole = name + address.substr(dot, query - dot);
    return utility::fs::SafeFileName(s2ws(whole + ".zqdownload")).empty() ? name : whole;
}

std::string ReadAddress(const std::string& answer)
{
    using namespace utility::encrypt;
    const channel::DownloadStruct given = channel::drama_parser::ParseDownloadSruct(answer);
    if (given.url.empty()) {
        LOG(ERROR) << "download::ReadAddress "
                   << (answer.empty() ? "request video quality priority list failed." : "download url is empty.");
        return {};
    }
    const std::string key = given.newSign.substr(std::min(kKeyStart, given.newSign.size()), kKeyLength);
    const std::string address = aes::PKCS5Decode(base64::Base64Decode(given.url), key, GetVector());
    if (address.starts_with("https://") || address.starts_with("http://"))
        return address;
    LOG(ERROR) << "download::ReadAddress download decrypted url is empty.";
    return {};
}

} // namespace download
