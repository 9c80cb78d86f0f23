#include "ZQClient/frame/download/DownloadFiles.h"

#include <fcntl.h>
#include <glog/logging.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>

#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/local/LocalData.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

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

// The name goes at once. Freeing gigabytes takes a while, and happens where the last handle is closed.
void RemoveFile(const std::wstring& file)
{
    const int handle = open(ws2s(file).c_str(), O_PATH | O_CLOEXEC);
    if (handle < 0)
        return;
    if (unlink(ws2s(file).c_str()) != 0)
        PLOG(ERROR) << "download::RemoveFile " << ws2s(file);
    struct statvfs disk;
    if (fstatvfs(handle, &disk) == 0 && disk.f_bavail == 0)
        close(handle); // the row that names the file needs the room to be deleted
    else
        nbase::PostTaskToThread(uthread::FILE, [handle] { close(handle); });
}

bool IsNeededByOthers(const channel::DownloadTask& task)
{
    std::vector<channel::DownloadTask> users;
    CLocalData::GetInstance().LoadDownloadTasksOfFile(task.localPath, users);
    return std::ranges::any_of(users, [&](const channel::DownloadTask& user) { return user.uid != task.uid; });
}

} // namespace

std::wstring FinalFile(const channel::DownloadTask& task)
{
    return utility::fs::LocalPath(s2ws(task.localPath));
}

std::wstring PartialFile(const channel::DownloadTask& task)
{
    return task.localPath.empty() ? std::wstring() : utility::fs::LocalPath(s2ws(task.localPath + ".zqdownload"));
}

std::int64_t SizeOnDisk(const std::wstring& file)
{
    return std::max<std::int64_t>(utility::fs::FileSystem::get_file_size(file), 0);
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

bool DeleteTask(const channel::DownloadTask& task)
{
    // The files first: a client that is killed in between leaves a row, which can be deleted again.
    if (!task.localPath.empty() && !IsNeededByOthers(task)) {
        RemoveFile(FinalFile(task));
        RemoveFile(PartialFile(task));
        // A transfer that was just stopped may still make the file.
        nbase::PostTaskToThread(uthread::VIDEO_DOWNLOAD, [file = PartialFile(task)] { RemoveFile(file); });
    }
    const bool is_deleted = CLocalData::GetInstance().DeleteDownloadTask(task);
    LOG(INFO) << "download::DeleteTask delete download task " << (is_deleted ? "succeed" : "failed")
              << ": episode:" << task.episodeId << ' ' << task.quality;
    return is_deleted;
}

} // namespace download
