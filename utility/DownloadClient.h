#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace utility::net {

enum class DownloadState { Progress = 1, Failed = 2, Finished = 3 };
enum class DownloadCallbackState { Continue = 0, Stop = 1, StopAndDelete = 2 };

// Come with DownloadState::Failed, beside the numbers of utility::system::ErrorCode.
enum DownloadError : std::uint32_t {
    TransferFailed = 0x4000, // a short write, or the connection broke during the body
    BadStatus = 0x4001,      // not HTTP, or a status that is no file; status 0 when no answer came at all
    NoLocation = 0x4002,
    RangeNotSatisfiable = 0x4003, // the file on disk is complete already
    SizeMismatch = 0x4004,
    ShutdownFailed = 0x4005,
};

// Runs on the downloading thread. Its answer counts for the first call, which comes before connecting (Failed with
// error 0), and for every progress report.
using DownloadCallback = std::function<DownloadCallbackState(
    const std::string& url, const std::string& requested_url, const std::wstring& path, DownloadState state,
    std::int64_t offset, std::int64_t total, std::int64_t downloaded, const std::string& tag, std::uint32_t error,
    std::int32_t status)>;

// Bytes. On a full disk nobody can save anything: we neither, a place in a film or a renewed sign-in.
inline constexpr std::int64_t kLeftFree = 100 * 1024 * 1024;

// Downloads one file into a path, on the caller's thread. Any size; any number of threads. Whether the file is whole
// is said by the Finished report; the result only says that the answer came to an end. Use DownloadWholeFile where a
// half file must never be seen.
class CDownloadClient {
public:
    // From the start. An existing file is replaced once the new content begins to arrive.
    bool Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                  const std::string& referrer, const DownloadCallback& callback);

    // Goes on at an offset of a film or a package: a web page in its place counts as no answer, and where it would
    // leave less than kLeftFree, or than its own size, the disk counts as full, before the first byte. Whatever lies
    // behind the offset is cut off first. With the tag that an earlier report gave, a file that has changed on the
    // server meanwhile is fetched anew instead of being glued to the old half: the reports' offset is 0 then.
    bool Download(const std::string& url, const std::wstring& path, std::int64_t offset,
                  const DownloadCallback& callback, const std::string& referrer, const std::string& tag = {});

    // Whether the address answers 302, and where it leads.
    bool Check302(const std::string& url, std::string& location);
};

// Why the last download of this thread has failed, in words for the log.
const std::string& DownloadFailure();

// Downloads next to the path and moves the file there when it is complete, replacing what was there. True then.
struct WholeFileRules {
    std::int64_t most_bytes = 0;                           // it is given up beyond; 0: any size
    std::function<bool(const std::wstring& file)> is_good; // a look at it before it is moved; may be missing
};
bool DownloadWholeFile(CDownloadClient& client, const std::string& url, const std::wstring& path,
                       const std::string& referrer = {}, const WholeFileRules& rules = {});

} // namespace utility::net
