#include "ZimZimService/Packages.h"

#include <sys/sendfile.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>

#include "ZimZimService/Log.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/PackageProof.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

namespace ZQTVService {

namespace {

namespace fs = std::filesystem;
namespace package = utility::package;
using utility::File;

constexpr std::chrono::hours kCopiesLast(24); // a package may read itself for as long as it runs

// Whether only root and the service's own account can change what the path leads to.
bool IsOutOfUsersReach(const fs::path& path)
{
    for (fs::path place = path;; place = place.parent_path()) {
        struct stat status = {};
        if (!place.is_absolute() || lstat(place.c_str(), &status) != 0 || S_ISLNK(status.st_mode))
            return false;
        const bool is_ours = status.st_uid == 0 || status.st_uid == geteuid();
        // In a sticky folder others may add names, but not take ours away.
        const bool keeps_ours = place != path && (status.st_mode & S_ISVTX);
        if (!is_ours || ((status.st_mode & (S_IWGRP | S_IWOTH)) && !keeps_ours))
            return false;
        if (place == place.root_path())
            return true;
    }
}

std::string ReadUpdateKey()
{
    const std::wstring file = utility::fs::FileSystem::GetCurrentProcessDirectory() + L"config/service.json";
    const std::string path = utility::string::ws2s(file);
    if (IsOutOfUsersReach(path))
        return utility::ReadServiceConfig(file).update_key;
    Log("no key: the file is missing or a link, or users can change it: " + path);
    return {};
}

// Empty when there is none that can be trusted.
fs::path PrepareFolderOfCopies()
{
    const char* state = std::getenv("STATE_DIRECTORY");
    std::error_code error;
    const fs::path folder = fs::canonical(state ? state : "/var/lib/vemo-service", error) / "packages";
    if (!error)
        mkdir(folder.c_str(), 0700);
    if (error || !IsOutOfUsersReach(folder)) {
        Log("the folder is missing, or users can change it: " + folder.string());
        return {};
    }
    for (const auto& copy : fs::directory_iterator(folder, error))
        if (fs::file_time_type::clock::now() - copy.last_write_time(error) > kCopiesLast)
            fs::remove(copy, error);
    return folder;
}

// No more than a package can have.
bool Copy(const File& original, const fs::path& path)
{
    unlink(path.c_str());
    const File copy(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0700));
    for (std::int64_t left = package::kLargestSize; copy;) {
        const ssize_t copied = sendfile(copy.Get(), original.Get(), nullptr, static_cast<std::size_t>(left));
        if (copied <= 0)
            return copied == 0;
        left -= copied;
    }
    return false;
}

} // namespace

bool IsProvedPackage(const std::string& path)
{
    return package::IsProved(path, package::ReadSignature(path + package::kSignatureSuffix), ReadUpdateKey());
}

PackageCopy CopyAndProvePackage(const std::string& path)
{
    const File original = package::OpenPlainFile(path);
    const std::string signature = package::ReadSignature(path + package::kSignatureSuffix);
    if (!original)
        return {.is_refused = true};
    const fs::path folder = PrepareFolderOfCopies();
    if (folder.empty())
        return {};

    // Named after its signature: asking for one package again and again fills no disk.
    const fs::path unproved = folder / "unproved";
    const fs::path proved = folder / utility::encrypt::sha256::GetSHA256(signature);
    PackageCopy copy;
    if (!Copy(original, unproved)) {
        Log("copy failed:", errno);
    } else if (!package::IsProved(unproved, signature, ReadUpdateKey())) {
        Log("the package has changed: " + path);
        copy.is_refused = true;
    } else if (rename(unproved.c_str(), proved.c_str()) == 0) {
        copy.path = proved;
    }
    unlink(unproved.c_str());
    return copy;
}

} // namespace ZQTVService
