#include "ZQClient/frame/notices/UpdatePackage.h"

#include <glog/logging.h>
#include <sys/stat.h>

#include <cstring>
#include <filesystem>
#include <memory>

#include "ZQClient/core/VersionText.h"
#include "ZQClient/data/http/DataCenter.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/FileSystem.h"
#include "utility/Log.h"
#include "utility/PackageProof.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"
#include "utility/System.h"

namespace update {

namespace {

namespace package = utility::package;
using utility::net::DownloadCallbackState;
using utility::net::DownloadState;
using utility::string::s2ws;
using utility::string::ws2s;

constexpr char kWhileDownloading[] = ".update.tmp";

bool IsHttps(const std::string& url)
{
    return url.starts_with("https://");
}

bool IsProved(const std::string& file, const std::string& package_path)
{
    return package::IsProved(file, package::ReadSignature(package_path + package::kSignatureSuffix),
                             utility::GetServiceConfig().update_key);
}

void Discard(const std::string& path)
{
    for (const char* suffix : {"", kWhileDownloading, package::kSignatureSuffix})
        unlink((path + suffix).c_str());
}

// What is known of the downloads of one package. Thread LARGE_FILE, whose tasks run one after the other.
struct Downloads {
    int whole = 0; // files that have come whole: first the signature, then the package
    bool had_range_error = false;
};

// Downloads the file, if all before it have come.
void Download(const std::shared_ptr<Downloads>& downloads, int number, const std::string& url, const std::string& path,
              std::int64_t largest)
{
    const auto watch = [=](const std::string& address, const auto&, const auto&, DownloadState state, std::int64_t,
                           std::int64_t, std::int64_t downloaded, const auto&, std::uint32_t error, int status) {
        if (downloads->whole < number)
            return DownloadCallbackState::Stop;
        // The first report comes before connecting, also after a redirect.
        if (!IsHttps(address) || downloaded > largest) {
            LOG(ERROR) << "update::FetchPackage not https, or too large: " << utility::log::Masked(address);
            return DownloadCallbackState::Stop;
        }
        if (state == DownloadState::Failed && error != 0)
            LOG(ERROR) << "update::FetchPackage error " << error << ", status " << status << ": "
                       << utility::log::Masked(address) << ": " << utility::net::DownloadFailure();
        downloads->whole += state == DownloadState::Finished;
        downloads->had_range_error |= error == utility::net::RangeNotSatisfiable;
        return DownloadCallbackState::Continue;
    };
    CDataCenter::GetInstance().DownloadLargeFile(url, s2ws(path), watch, kDownloadReferrer);
}

Fetched ProveDownloads(const Downloads& downloads, const std::string& path)
{
    const std::string temporary = path + kWhileDownloading;
    if (downloads.whole == 2 && IsProved(temporary, path) && rename(temporary.c_str(), path.c_str()) == 0) {
        LOG(INFO) << "update::FetchPackage  update package downloaded succeed, force updating.";
        return Fetched::Proved;
    }
    LOG(ERROR) << "update::FetchPackage no package with a valid signature, skip update: " << path;
    Discard(path);
    return downloads.had_range_error ? Fetched::RangeError : Fetched::Failed;
}

Started ProveAndStart(const std::string& path)
{
    if (!IsProved(path, path)) {
        LOG(ERROR) << "update::StartPackage the package has changed since it was proved: " << path;
        return Started::NotProved;
    }
    const int error = chmod(path.c_str(), 0700) == 0 ? utility::system::StartProgram({path}) : errno;
    if (error)
        LOG(ERROR) << "update::StartPackage " << path << ": " << std::strerror(error);
    return error ? Started::Failed : Started::Yes;
}

} // namespace

std::wstring GetPackagePath(const std::string& url)
{
    const std::size_t slash = url.rfind('/');
    if (!IsHttps(url) || slash < std::strlen("https://") || url.find_first_of("?#") != std::string::npos)
        return {};
    const std::wstring name = utility::fs::SafeFileName(s2ws(url.substr(slash + 1)));
    if (name.empty())
        return {};

    const std::wstring cache = utility::fs::FileSystem::get_update_cache_dir();
    const std::wstring folder = cache + s2ws(VersionText()) + L"/";
    if (!utility::fs::FileSystem::path_file_exists(folder))
        utility::fs::FileSystem::clear_directory(cache); // earlier versions have used up what lies there
    std::error_code error;
    std::filesystem::create_directories(ws2s(folder), error);
    if (error)
        LOG(ERROR) << "update::GetPackagePath create update dir failed:" << VersionText();
    return (error ? cache : folder) + name;
}

void FetchPackage(const std::string& url, const std::wstring& path, std::function<void(Fetched)> done)
{
    nbase::PostTaskToThread(uthread::LARGE_FILE, [url, path = ws2s(path), done] {
        if (IsProved(path, path))
            return nbase::PostTaskToThread(uthread::UI, [done] { done(Fetched::Proved); });
        Discard(path);
        const auto downloads = std::make_shared<Downloads>();
        Download(downloads, 0, url + package::kSignatureSuffix, path + package::kSignatureSuffix,
                 package::kSignatureSize);
        Download(downloads, 1, url, path + kWhileDownloading, package::kLargestSize);
        uthread::AskThread(
            uthread::LARGE_FILE, [=] { return ProveDownloads(*downloads, path); }, done);
    });
}

void StartPackage(const std::wstring& path, std::function<void(Started)> done)
{
    uthread::AskThread(
        uthread::LARGE_FILE, [path = ws2s(path)] { return ProveAndStart(path); }, std::move(done));
}

} // namespace update
