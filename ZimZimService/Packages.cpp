#include "ZimZimService/Packages.h"

#include <sys/sendfile.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>

#include "ZimZimService/Log.h"
#include "ZimZimService/Trust.h"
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

// Empty when there is none that can be trusted.
std::string ReadUpdateKey()
{
    const std::wstring file = utility::fs::FileSystem::GetCurrentProcessDirectory() + L"config/service.json";
    const std::string path = utility::string::ws2s(file);
    if (!IsOutOfUsersReach(path)) {
        Log("no key: the file is missing or a link, or users can change it: " + path);
        return {};
    }
    const std::string key = utility::ReadServiceConfig(file).update_key;
    if (key.empty())
        Log("no key: there is no update_key in " + path);
    return key;
}

// The same.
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

PackageCopy CopyProvedPackage(const std::string& path)
{
    const auto refuse = [&path](const std::string& reason) {
        Log("refused, " + reason + ": " + path);
        return PackageCopy{.is_refused = true};
    };
    const File original = package::OpenPlainFile(path);
    struct stat status = {};
    if (!original || fstat(original.Get(), &status) != 0)
        return refuse("no plain file that can be read");
    if (status.st_size > package::kLargestSize)
        return refuse("larger than a package can be");
    const std::string signature = package::ReadSignature(path + package::kSignatureSuffix);
    if (signature.empty())
        return refuse("no signature lies beside it");
    const std::string key = ReadUpdateKey();
    if (key.empty())
        return refuse("nothing can be proved without a key");
    const fs::path folder = PrepareFolderOfCopies();
    if (folder.empty())
        return {};

    // Named after its signature: asking for one package again and again fills no disk.
    const fs::path unproved = folder / "unproved";
    const fs::path proved = folder / utility::encrypt::sha256::GetSHA256(signature);
    PackageCopy copy;
    if (!Copy(original, unproved))
        Log("copy failed:", errno);
    else if (!package::IsProved(unproved, signature, key))
        copy = refuse("not signed by the holder of update_key");
    else if (rename(unproved.c_str(), proved.c_str()) == 0)
        copy.path = proved;
    unlink(unproved.c_str());
    return copy;
}

} // namespace ZQTVService
