#include "utility/DownloadClient.h"

#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>
#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <optional>

#include "utility/Connection.h"
#include "utility/File.h"
#include "utility/FileSystem.h"
#include "utility/HttpClient.h"
#include "utility/String.h"
#include "utility/System.h"
#include "utility/Time.h"

namespace utility::net {

namespace http = boost::beast::http;
using namespace std::chrono_literals;
using fs::FileSystem;

namespace {

constexpr std::int64_t kReportBytes = 200 * 1024;
constexpr std::uint64_t kReportMilliseconds = 3000;
constexpr std::size_t kPiece = 64 * 1024;
constexpr std::int64_t kWriteOutBytes = 8 * 1024 * 1024;
constexpr std::int64_t kSyncBytes = 256 * 1024 * 1024;
constexpr std::uint32_t kDownloadHeaderLimit = 64 * 1024;
// Of a file that comes whole: others wait for its thread.
constexpr auto kMostTime = 60s;
constexpr auto kLongestSilence = 10s;
constexpr std::int64_t kSmallFile = 20'000; // bytes; what a server that names no length is thought to send

thread_local std::string last_failure;

bool IsDownloadAddress(const std::string& url)
{
    last_failure = "no address of http or https";
    return Address().Parse(url);
}

using Parser = http::response_parser<http::buffer_body>;

// An answer whose header block has been read.
struct Answer {
    Answer(const Address& address, const Headers& headers) : connection(address.https, address.host, address.port)
    {
        http::request<http::empty_body> request(http::verb::get, OneLine(address.target), 11);
        request.set(http::field::host, address.host);
        request.set(http::field::user_agent, "Boost.Beast/351");
        for (const auto& [name, value] : headers)
            request.set(name, OneLine(value));
        error_code error;
        http::write(connection, request, error);
        ThrowIf(error, "write");
        buffer.reserve(kPiece); // it is never filled beyond what it has room for
        // Passing over the provisional ones (1xx) before it.
        do {
            parser.emplace();
            parser->header_limit(kDownloadHeaderLimit);
            parser->body_limit(boost::none);
            http::read_header(connection, buffer, *parser, error);
            ThrowIf(error, "read");
        } while (Status() / 100 == 1);
    }

    std::int32_t Status() const { return static_cast<std::int32_t>(parser->get().result_int()); }
    std::string Field(http::field name) const { return std::string(parser->get()[name]); }

    // The entity tag without its quotes.
    std::string Tag() const
    {
        std::string tag = Field(http::field::etag);
        tag.erase(0, tag.starts_with('"'));
        if (tag.ends_with('"'))
            tag.pop_back();
        return tag;
    }

    Connection connection;
    boost::beast::flat_buffer buffer{kDownloadHeaderLimit + kPiece}; // a chunk's own header has no other limit
    std::optional<Parser> parser;
};

std::int64_t Number(std::string_view text)
{
    std::int64_t number = -1;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

struct Job {
    std::string url;
    std::string requested_url; // before redirects
    std::wstring path;
    std::int64_t offset = 0;
    std::string referrer;
    std::string known_tag; // of the part that is there
    bool is_large = false; // a film or a package
};

// One request and what becomes of its answer.
class Transfer {
public:
    Transfer(Job job, const DownloadCallback& callback, std::int64_t& downloaded)
        : job_(std::move(job)), callback_(callback), downloaded_(downloaded)
    {
    }

    // Whether the answer's body came to its end.
    bool Run();

    const std::string& Location() const { return location_; } // of a redirect
    bool HasChanged() const { return has_changed_; }          // on the server, since the first part was fetched

private:
    DownloadCallbackState Report(DownloadState state, std::uint32_t error);
    bool Fail(std::uint32_t error, const std::string& reason);
    bool FailOnDisk(int error);
    bool OpenFile();
    bool JudgeStatus(const Answer& answer);
    bool ReceiveBody(Answer& answer);
    bool HasRoom() const;
    bool Store(const char* data, std::size_t size);
    bool Sync();
    void Delete();
    bool ReportProgress();

    const Job job_;
    const DownloadCallback& callback_;

    std::int64_t& downloaded_;
    std::int64_t total_ = 0;
    std::int32_t status_ = 0;
    std::string tag_;
    std::string location_;
    bool has_changed_ = false;

    File folder_;
    File file_;
    bool is_new_file_ = false;
    std::int64_t synced_ = 0; // bytes of the file that the disk has taken
    std::int64_t reported_ = 0;
    std::uint64_t report_time_ = time::GetTickCountInMS();
};

DownloadCallbackState Transfer::Report(DownloadState state, std::uint32_t error)
{
    if (!callback_)
        return DownloadCallbackState::Continue;
    return callback_(job_.url, job_.requested_url, job_.path, state, job_.offset, total_, downloaded_, tag_, error,
                     status_);
}

bool Transfer::Fail(std::uint32_t error, const std::string& reason)
{
    last_failure = reason;
    Report(DownloadState::Failed, error);
    return false;
}

bool Transfer::FailOnDisk(int error)
{
    return Fail(system::ErrorCode(error), std::string("file: ") + std::strerror(error));
}

// Early, so that a path that can't be written is reported before anything is asked for. The content stays until new
// content comes.
bool Transfer::OpenFile()
{
    const std::filesystem::path folder = std::filesystem::path(string::ws2s(job_.path)).parent_path();
    folder_ = File(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    is_new_file_ = !FileSystem::path_file_exists(job_.path);
    file_ = OpenToWrite(job_.path);
    if (!file_)
        return FailOnDisk(errno);
    // Nothing may be missing between what is there and what will come.
    return FileSystem::get_file_size(job_.path) >= job_.offset ||
           Fail(DownloadError::SizeMismatch, "file: shorter than the part that is there");
}

bool Transfer::Run()
{
    last_failure = "stopped"; // unless something else is found
    if (Report(DownloadState::Failed, 0) != DownloadCallbackState::Continue)
        return false;
    downloaded_ = 0;
    bool finished = false;
    Address address;
    if (address.Parse(job_.url) && OpenFile()) {
        try {
            Headers headers;
            if (job_.offset > 0)
                headers["Range"] = "bytes=" + std::to_string(job_.offset) + "-";
            if (!job_.referrer.empty())
                headers["Referer"] = job_.referrer;
            Answer answer(address, headers);
            finished = JudgeStatus(answer) && ReceiveBody(answer);
            location_ = address.Resolve(location_);
            error_code error;
            answer.connection.Finish(error);
            if (error && !finished)
                Report(DownloadState::Failed, DownloadError::ShutdownFailed);
        } catch (const std::exception& exception) {
            std::cerr << "Error: " << exception.what() << std::endl;
            // The caller hears only from reports that there is no connection.
            Fail(status_ == 0 ? DownloadError::BadStatus : DownloadError::TransferFailed, exception.what());
        }
    }
    if (file_ && downloaded_ > 0) // it was cut, or stopped
        Sync();
    if (file_ && is_new_file_ && downloaded_ == 0)
        Delete(); // nobody shall take the empty file for a download
    file_ = File();
    return finished;
}

bool Transfer::JudgeStatus(const Answer& answer)
{
    status_ = answer.Status();
    const std::string status = "status " + std::to_string(status_);
    // The sign-in page of a hotel's network, for example: nothing was heard of the server.
    if (job_.is_large && status_ < 300 && answer.Field(http::field::content_type).starts_with("text/html")) {
        status_ = 0;
        return Fail(DownloadError::BadStatus, "a web page in its place");
    }
    if (IsRedirect(status_)) {
        location_ = answer.Field(http::field::location);
        last_failure = "redirected too often"; // unless another request follows
        return location_.empty() && Fail(DownloadError::NoLocation, "redirected to nowhere");
    }
    if (status_ != 416 && status_ != (job_.offset > 0 ? 206 : 200))
        return Fail(DownloadError::BadStatus, status);

    tag_ = answer.Tag();
    total_ = static_cast<std::int64_t>(answer.parser->content_length().value_or(0));
    const std::string range = answer.Field(http::field::content_range); // "bytes 5-9/10" or "bytes */10"
    const std::int64_t size = std::max<std::int64_t>(Number(std::string_view(range).substr(range.find('/') + 1)), 0);
    if (status_ == 416)
        total_ = size;
    else if (total_ == 0 && size > job_.offset)
        total_ = size - job_.offset;
    const bool is_other_content = !job_.known_tag.empty() && !tag_.empty() && tag_ != job_.known_tag;
    if (job_.offset > 0 && (is_other_content || (status_ == 416 && total_ > 0 && total_ < job_.offset))) {
        has_changed_ = true;
        return false;
    }
    if (status_ == 416)
        return Fail(DownloadError::RangeNotSatisfiable, status);
    if (status_ == 206 && Number(std::string_view(range).substr(std::min<std::size_t>(6, range.size()))) != job_.offset)
        return Fail(DownloadError::BadStatus, "another part than asked for");
    return true;
}

bool Transfer::ReceiveBody(Answer& answer)
{
    if (ftruncate(file_.Get(), job_.offset) != 0 || lseek(file_.Get(), job_.offset, SEEK_SET) < 0)
        return FailOnDisk(errno);
    synced_ = job_.offset;
    // Not later: who tries again and again would fill the disk with beginnings.
    if (!HasRoom())
        return FailOnDisk(ENOSPC);

    char buffer[kPiece];
    error_code error;
    // Done is known from the length or the last chunk: nobody waits for the server to close the connection.
    while (!answer.parser->is_done() && !error) {
        auto& body = answer.parser->get().body();
        body.data = buffer;
        body.size = sizeof buffer;
        http::read_some(answer.connection, answer.buffer, *answer.parser, error);
        if (error == http::error::need_buffer)
            error = {};
        if (!Store(buffer, sizeof buffer - body.size) || !ReportProgress())
            return false;
    }
    // Where no length is named, a film ends with its connection: many servers close without TLS's goodbye, and it would
    // come again and again. A package has its proof.
    const bool was_cut = error == http::error::partial_message || (answer.connection.WasCut() && !job_.is_large);
    if (error && !was_cut && error != http::error::end_of_stream)
        return Fail(DownloadError::TransferFailed, "read: " + error.message());
    if (!Sync())
        return FailOnDisk(errno);
    file_ = File();
    if (total_ == 0 && !was_cut)
        total_ = downloaded_; // the server had not said it before
    const bool is_whole = total_ == downloaded_ && !was_cut;
    if (is_whole) {
        last_failure.clear();
        Report(DownloadState::Finished, 0);
    } else {
        Fail(DownloadError::SizeMismatch, "cut after " + std::to_string(downloaded_) + " bytes");
    }
    return true;
}

// For all that is still to come, and as much again: what is small, as many an update, fills no disk.
bool Transfer::HasRoom() const
{
    struct statvfs disk = {};
    if (!job_.is_large || fstatvfs(file_.Get(), &disk) != 0)
        return true;
    const auto free = static_cast<std::int64_t>(disk.f_bavail * disk.f_frsize);
    const std::int64_t size = total_ > 0 ? job_.offset + total_ : kLeftFree;
    return free - std::max<std::int64_t>(total_ - downloaded_, 0) >= std::min(size, kLeftFree);
}

bool Transfer::Store(const char* data, std::size_t size)
{
    errno = 0;
    const std::size_t stored = WriteFully(file_, data, size);
    downloaded_ += static_cast<std::int64_t>(stored);
    if (stored == size)
        return true;
    return errno ? FailOnDisk(errno) : Fail(DownloadError::TransferFailed, "file: a short write");
}

// A disk may fail long after it took the bytes. What it lost is cut off: nobody shall go on from there.
bool Transfer::Sync()
{
    if (fdatasync(file_.Get()) == 0) {
        synced_ = job_.offset + downloaded_;
        return true;
    }
    const int error = errno;
    if (ftruncate(file_.Get(), synced_) != 0)
        std::cerr << "Error: a disk has gone: " << std::strerror(errno) << std::endl;
    errno = error;
    return false;
}

// Never by its path: a stick that was pulled out may be back there, and with it the good file.
void Transfer::Delete()
{
    unlinkat(folder_.Get(), std::filesystem::path(string::ws2s(job_.path)).filename().c_str(), 0);
}

// False when the caller wants no more.
bool Transfer::ReportProgress()
{
    const std::uint64_t now = time::GetTickCountInMS();
    if (downloaded_ - reported_ < kReportBytes && now - report_time_ <= kReportMilliseconds)
        return true;
    // The disk works beside the network, and is seldom waited for: a download goes on from what the file holds, not
    // from what was reported.
    if (downloaded_ / kWriteOutBytes != reported_ / kWriteOutBytes) {
        sync_file_range(file_.Get(), 0, 0, SYNC_FILE_RANGE_WRITE);
        if (!HasRoom()) // others write there, too
            return FailOnDisk(ENOSPC);
    }
    if (downloaded_ / kSyncBytes != reported_ / kSyncBytes && !Sync())
        return FailOnDisk(errno);
    reported_ = downloaded_;
    report_time_ = now;
    const DownloadCallbackState answer = Report(DownloadState::Progress, 0);
    if (answer == DownloadCallbackState::StopAndDelete)
        Delete();
    return answer != DownloadCallbackState::Stop && answer != DownloadCallbackState::StopAndDelete;
}

} // namespace

bool CDownloadClient::Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                               const std::string& referrer, const DownloadCallback& callback)
{
    std::string address = url;
    for (int redirects = 0; redirects <= kMostRedirects; ++redirects) {
        if (!IsDownloadAddress(address))
            return false;
        Transfer transfer({address, address, path, 0, referrer, ""}, callback, downloaded);
        if (transfer.Run())
            return true;
        if (transfer.Location().empty())
            return false;
        address = transfer.Location();
    }
    return false;
}

bool CDownloadClient::Download(const std::string& url, const std::wstring& path, std::int64_t offset,
                               const DownloadCallback& callback, const std::string& referrer, const std::string& tag)
{
    std::int64_t downloaded = 0;
    std::string address = url;
    bool redirected = false;
    for (;;) {
        if (!IsDownloadAddress(address))
            return false;
        Transfer transfer({address, url, path, offset, referrer, tag, true}, callback, downloaded);
        if (transfer.Run())
            return true;
        if (transfer.HasChanged()) {
            offset = 0;
        } else if (!transfer.Location().empty() && !redirected) {
            address = transfer.Location();
            redirected = true;
        } else {
            return false;
        }
    }
}

bool CDownloadClient::Check302(const std::string& url, std::string& location)
{
    Address address;
    if (!address.Parse(url))
        return false;
    try {
        Answer answer(address, {});
        if (answer.Status() != 302)
            return false;
        if (std::string found = answer.Field(http::field::location); !found.empty())
            location = address.Resolve(found);
        return true;
    } catch (const std::exception& exception) {
        std::cerr << "Error: " << exception.what() << std::endl;
        return false;
    }
}

const std::string& DownloadFailure()
{
    return last_failure;
}

bool DownloadWholeFile(CDownloadClient& client, const std::string& url, const std::wstring& path,
                       const std::string& referrer, const WholeFileRules& rules)
{
    const std::wstring temporary = path + L"." + std::to_wstring(time::GetHighPrecisionTickCount()) + L".vemo.tmp";
    Deadline deadline(kLongestSilence);
    Deadline::Clock::time_point began; // when it was first seen to come: a server may need a while until then
    bool is_whole = false;
    auto note = [&](const auto&, const auto&, const auto&, DownloadState state, std::int64_t, std::int64_t total,
                    std::int64_t downloaded, auto...) {
        if (state == DownloadState::Progress) {
            const auto now = Deadline::Clock::now();
            if (began == Deadline::Clock::time_point())
                began = now;
            const std::chrono::duration<double> passed = now - began;
            if (passed * std::max({total, downloaded, kSmallFile}) > kMostTime * downloaded) { // it would take longer
                last_failure = "too slow";
                return DownloadCallbackState::Stop;
            }
            deadline.Move(kLongestSilence);
        }
        const bool is_too_large = rules.most_bytes > 0 && std::max(total, downloaded) > rules.most_bytes;
        if (is_too_large)
            last_failure = "too large";
        is_whole = state == DownloadState::Finished && !is_too_large;
        return is_too_large ? DownloadCallbackState::Stop : DownloadCallbackState::Continue;
    };
    std::int64_t size = 0;
    client.Download(url, temporary, size, referrer, note);
    if (is_whole) {
        last_failure = "not what was asked for";
        if (!rules.is_good || rules.is_good(temporary)) {
            if (rename(string::ws2s(temporary).c_str(), string::ws2s(path).c_str()) == 0)
                return true;
            last_failure = std::string("file: ") + std::strerror(errno);
        }
    }
    unlink(string::ws2s(temporary).c_str());
    return false;
}

} // namespace utility::net
