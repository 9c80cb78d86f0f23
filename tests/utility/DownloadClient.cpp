/*
 * Runs CDownloadClient against local servers that send scripted bytes, then checks the call's
 * result, the reports to the callback and the file on disk. A case typically gives TestServer a
 * handler, takes an unused path from NewPath, passes Reports::Callback to the download and looks
 * at Reports::Last and Content. Serving plays a server that honours ranges; other handlers cut
 * off, stall or reset. Limits() and failing_file reach beyond the case that sets them, so such a
 * case puts them back at its end.
 */
#include "utility/DownloadClient.h"

#include <doctest/doctest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <chrono>
#include <future>
#include <mutex>

#include "tests/support/DiskSleep.h"
#include "tests/support/SmallDisk.h"
#include "tests/utility/TestServer.h"
#include "utility/Connection.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using namespace utility::net;
using utility::fs::FileSystem;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

// total and downloaded count from offset, not from the start of the file. A resumed download of
// 300,000 bytes that begins at 100,000 has a total of 200,000.
struct Report {
    DownloadState state;
    std::int64_t offset;
    std::int64_t total;
    std::int64_t downloaded;
    std::string tag;
    std::uint32_t error;
    std::int32_t status;
};

// Keeps every report but the first one, which is always the same.
struct Reports {
    // Downloads that share one Reports append to the same list, so Last() belongs to the latest of
    // them.
    std::vector<Report> all;
    DownloadCallbackState progress_answer = DownloadCallbackState::Continue;

    DownloadCallback Callback()
    {
        // The flag lives in the lambda, so each download needs a Callback() of its own to have its
        // first report dropped. The lambda points to this object, which must outlive the download.
        return [this, first = true](const std::string&, const std::string&, const std::wstring&, DownloadState state,
                                    std::int64_t offset, std::int64_t total, std::int64_t downloaded,
                                    const std::string& tag, std::uint32_t error, std::int32_t status) mutable {
            if (!first)
                all.push_back({state, offset, total, downloaded, tag, error, status});
            first = false;
            return state == DownloadState::Progress ? progress_answer : DownloadCallbackState::Continue;
        };
    }
    // Needs a report after the dropped first one, as back() on an empty vector is undefined.
    const Report& Last() const { return all.back(); }
};

std::wstring NewPath()
{
    // Only makes up a name and creates nothing. The counter has no lock, so call this from one
    // thread at a time.
    static int count = 0;
    return s2ws(std::getenv("HOME")) + L"/file" + std::to_wstring(count++);
}

std::string Content(const std::wstring& path)
{
    // The result of the load is ignored, so a test that must tell a missing file from an empty one
    // asks path_file_exists as well.
    std::string content;
    FileSystem::load_local_string_file(path, content);
    return content;
}

// Serves a content with ranges, as a file server does.
TestServer::Handler Serving(const std::string& content, const std::string& tag)
{
    // Copies content and tag, so callers may pass temporaries.
    return [=](TestServer::Client& client, const std::string& request) {
        const std::size_t field = request.find("Range: bytes=");
        // 13 is the length of "Range: bytes=", and stoul stops at the hyphen: "bytes=100000-"
        // gives 100000.
        const std::size_t begin = field == std::string::npos ? 0 : std::stoul(request.substr(field + 13));
        const std::string size = std::to_string(content.size());
        std::string head = field == std::string::npos ? "HTTP/1.1 200 OK\r\n"
                           : begin < content.size()
                               ? "HTTP/1.1 206 Partial Content\r\nContent-Range: bytes " + std::to_string(begin) + "-" +
                                     std::to_string(content.size() - 1) + "/" + size + "\r\n"
                               : "HTTP/1.1 416 Range Not Satisfiable\r\nContent-Range: bytes */" + size + "\r\n";
        // substr throws when it begins past the end; the min turns that into an empty body for the
        // 416.
        const std::string rest = content.substr(std::min(begin, content.size()));
        // The names in lower case and the quoted tag make the client match headers whatever their
        // case and strip the quotes: tests expect a plain v1.
        client.Send(head + "Content-Type: text/plain\r\netag: \"" + tag +
                    "\"\r\ncontent-length: " + std::to_string(rest.size()) + "\r\n\r\n" + rest);
    };
}

// A server in a process of its own, for a test that forks: a child inherits the locks that other threads hold.
class ServerProcess {
public:
    // Forks first and builds the server in the child, so that the server's threads and their locks
    // never exist in the test's process. The address comes back through a pipe, and reading it
    // also waits until the server is up.
    explicit ServerProcess(const TestServer::Handler& handler)
    {
        int ends[2];
        REQUIRE(pipe(ends) == 0);
        process_ = fork();
        if (process_ == 0) {
            // The kernel kills the child when its parent dies, so a crashed test leaves no server
            // behind.
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            const TestServer server(handler);
            if (const std::string url = server.Url("/a"); write(ends[1], url.c_str(), url.size()) > 0)
                pause();
            // _exit skips the exit handlers and buffered output that the child copied from the
            // test program.
            _exit(1);
        }
        // With this end still open here, the read below would hang if the child died; now it
        // returns 0 and REQUIRE fails.
        close(ends[1]);
        // Reads 63 bytes at most into 64 zeroed ones, so url_ stays terminated.
        REQUIRE(read(ends[0], url_, sizeof url_ - 1) > 0);
        close(ends[0]);
    }
    ~ServerProcess()
    {
        // The child sleeps in pause() and has no other way to end. waitpid then collects it, so no
        // zombie remains.
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }

    std::string Url() const { return url_; }

private:
    pid_t process_;
    char url_[64] = {};
};

// The same size gives the same bytes each time, and they vary enough that misplaced ones show. The
// sum wraps at 32 bits, and the top byte is taken because the low bits of such a generator repeat
// quickly. The first value is 1664525 + 1013904223 = 1015568748, which gives the byte 60.
std::string Pattern(std::size_t size)
{
    std::string content(size, '\0');
    std::uint32_t value = 1;
    for (char& byte : content)
        byte = static_cast<char>((value = value * 1664525 + 1013904223) >> 24);
    return content;
}

} // namespace

TEST_CASE("A download from the start")
{
    const std::string content = Pattern(1'000'000);
    const Certificate certificate = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    CDownloadClient client;
    // Null means plain HTTP, the certificate TLS. The cast gives both entries one type, which the
    // braced list needs.
    for (const Certificate* used : {static_cast<const Certificate*>(nullptr), &certificate}) {
        TestServer server(Serving(content, "v1"), used);
        const std::wstring path = NewPath();
        // The old file is twice as long as the new content, so a tail that was not cut off would
        // show in the comparison.
        FileSystem::save_local_string_file(path, std::string(2'000'000, 'x'));
        Reports reports;
        std::int64_t downloaded = -1;
        CHECK(client.Download(server.Url("/a"), path, downloaded, "", reports.Callback()));
        CHECK(downloaded == 1'000'000);
        // The second pair of parentheses makes this a plain bool, so a failure does not print a
        // megabyte of bytes.
        CHECK((Content(path) == content));
        // 1,000,000 / 204,800 is 4.9, hence four progress reports and the final one.
        CHECK(reports.all.size() == 5); // one every 200 KiB and the end
        CHECK(reports.all[0].state == DownloadState::Progress);
        CHECK(reports.all[0].downloaded >= 204800);
        CHECK(reports.Last().state == DownloadState::Finished);
        CHECK(reports.Last().total == 1'000'000);
        CHECK(reports.Last().tag == "v1");
    }
}

TEST_CASE("A short file does not wait for the server to close")
{
    TestServer server(Serving("small", "v1"));
    const auto begin = std::chrono::steady_clock::now();
    const std::wstring path = NewPath();
    CDownloadClient client;
    CHECK(DownloadWholeFile(client, server.Url("/a"), path));
    CHECK(Content(path) == "small");
    // Serving leaves the connection open, so the client has to stop at Content-Length by itself.
    CHECK(std::chrono::steady_clock::now() - begin < std::chrono::seconds(2));
}

TEST_CASE("What servers do to a download")
{
    struct Case {
        const char* what;
        std::string answer; // the server closes after it
        bool result;
        std::uint32_t error;
        std::int32_t status;
        std::string content; // what the file holds then; it held "old"
    };
    const std::string ok = "HTTP/1.1 200 OK\r\n";
    // A true result does not mean a whole file: "cut off" promises 10 bytes, gets 4, and returns
    // true with SizeMismatch. Where the header is refused the file still holds "old", as it is
    // emptied only after a usable one. The last length is too big for 64 bits, which makes the
    // header unusable, so the status is 0 although the server said 200.
    for (const auto& expected : {
             Case{"cut off", ok + "Content-Length: 10\r\n\r\nhalf", true, DownloadError::SizeMismatch, 200, "half"},
             {"chunked", ok + "Transfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n2\r\nde\r\n0\r\n\r\n", true, 0, 200,
              "abcde"},
             {"cut off chunks", ok + "Transfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n2\r\nd", true,
              DownloadError::SizeMismatch, 200, "abcd"},
             {"a chunk that does not come to its point",
              ok + "Transfer-Encoding: chunked\r\n\r\n1;" + std::string(200'000, 'x') + "\r\na\r\n0\r\n\r\n", false,
              DownloadError::TransferFailed, 200, ""},
             {"after provisional ones",
              "HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 103 Hints\r\nLink: </a>\r\n\r\n" + ok +
                  "Content-Length: 3\r\n\r\nabc",
              true, 0, 200, "abc"},
             {"no length", ok + "ETag:\r\n\r\nuntil the end", true, 0, 200, "until the end"},
             {"empty", ok + "Content-Length: 0\r\n\r\n", true, 0, 200, ""},
             {"missing", "HTTP/1.1 404 No\r\nContent-Length: 4\r\n\r\nsorry", false, DownloadError::BadStatus, 404,
              "old"},
             {"other protocol", "ICY 200 OK\r\n\r\nmusic", false, DownloadError::BadStatus, 0, "old"},
             {"nothing", "", false, DownloadError::BadStatus, 0, "old"},
             {"nowhere", "HTTP/1.1 302 Found\r\n\r\n", false, DownloadError::NoLocation, 302, "old"},
             {"huge number", ok + "Content-Length: 99999999999999999999\r\n\r\nx", false, DownloadError::BadStatus, 0,
              "old"},
         }) {
        CAPTURE(expected.what);
        TestServer server([&](TestServer::Client& client, const std::string&) {
            client.Send(expected.answer);
            client.Drop();
        });
        const std::wstring path = NewPath();
        FileSystem::save_local_string_file(path, "old");
        Reports reports;
        std::int64_t downloaded = 0;
        CDownloadClient client;
        CHECK(client.Download(server.Url("/a"), path, downloaded, "", reports.Callback()) == expected.result);
        // These contents stay below the 200 KiB step, so only the final report follows the dropped
        // one.
        CHECK(reports.all.size() == 1);
        CHECK(reports.Last().error == expected.error);
        CHECK(reports.Last().status == expected.status);
        CHECK(Content(path) == expected.content);

        const std::wstring whole = NewPath();
        // DownloadWholeFile is stricter than Download: it succeeds only without an error and
        // otherwise leaves no file.
        CHECK(DownloadWholeFile(client, server.Url("/a"), whole) == (expected.error == 0));
        CHECK(FileSystem::path_file_exists(whole) == (expected.error == 0));
    }
}

TEST_CASE("Where no length is given, only TLS's goodbye tells that a file is whole; a film ends with its connection")
{
    enum End { Goodbye, Closed, Reset, Silence };
    // Content-Range can stand in for a length: "4-7/8" leaves four bytes to come, which do arrive,
    // while "4-98/99" leaves 95.
    const struct {
        End end;
        std::string head;
        bool is_whole_file;
        bool is_whole_film;
    } cases[] = {
        {Goodbye, "200 OK\r\n", true, true},
        {Closed, "200 OK\r\n", false, true},
        {Reset, "200 OK\r\n", false, false},
        {Silence, "200 OK\r\n", false, false},
        {Closed, "200 OK\r\nContent-Length: 99\r\n", false, false},
        {Closed, "200 OK\r\nTransfer-Encoding: chunked\r\n", false, false},
        {Closed, "206 Partial\r\nContent-Range: bytes 4-7/8\r\n", false, true},
        {Closed, "206 Partial\r\nContent-Range: bytes 4-98/99\r\n", false, false},
    };
    const Certificate certificate = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    CDownloadClient client;
    // The Silence row ends only when this limit runs out, so it is kept short.
    Limits().transfer = std::chrono::milliseconds(300);
    for (const auto& row : cases) {
        CAPTURE(row.head);
        CAPTURE(row.end);
        TestServer server(
            [&](TestServer::Client& out, const std::string&) {
                out.Send("HTTP/1.1 " + row.head + "\r\n4\r\n1"); // four bytes, or a chunk that lacks three
                if (row.end == Goodbye)
                    out.SayGoodbye();
                // A reset can discard bytes that the client has not read yet; the pause lets it
                // take them first.
                if (row.end == Reset)
                    usleep(50'000);
                if (row.end != Silence)
                    out.Drop(row.end == Reset);
            },
            &certificate);
        CHECK(DownloadWholeFile(client, server.Url("/a"), NewPath()) == row.is_whole_file);

        const std::wstring film = NewPath();
        FileSystem::save_local_string_file(film, "half");
        Reports reports;
        // The 206 rows begin at byte 4, just after the "half" on disk. The others start the film
        // anew.
        const std::int64_t offset = row.head.starts_with("206") ? 4 : 0;
        // This overload begins at the offset it is given and takes the callback fourth. The one
        // that starts from scratch writes its byte count to the third argument, so it needs a
        // variable there.
        client.Download(server.Url("/a"), film, offset, reports.Callback(), "");
        CHECK((reports.Last().state == DownloadState::Finished) == row.is_whole_film);
    }
    Limits() = {};
}

TEST_CASE("What is small has room where a film has none, and nothing fills the disk")
{
    const std::wstring folder = NewPath();
    SmallDisk disk(ws2s(folder));
    if (!disk.Resize("size=5m")) {
        MESSAGE("skipped: only root can make a small disk");
        return;
    }
    CDownloadClient client;
    // 3 MiB would fit on a disk of 5 and must still fail, so the client wants free room beyond the
    // file itself. The 2 MiB that pass with a length fail without one.
    for (const auto& [megabytes, names_length, fits] :
         {std::tuple{2, true, true}, {3, true, false}, {6, true, false}, {2, false, false}}) {
        CAPTURE(megabytes);
        TestServer server([&](TestServer::Client& out, const std::string&) {
            const std::string size = std::to_string(megabytes << 20);
            out.Send("HTTP/1.1 200 OK\r\n" + (names_length ? "Content-Length: " + size + "\r\n\r\n" : "\r\n"));
            out.Send(std::string(static_cast<std::size_t>(megabytes) << 20, 'p'));
            out.Drop();
        });
        Reports reports;
        client.Download(server.Url("/a"), folder + L"/package", std::int64_t{0}, reports.Callback(), "");
        // 112 is the error reported when there is not enough room.
        CHECK(reports.Last().error == (fits ? 0 : 112));
        CHECK(FileSystem::path_file_exists(folder + L"/package") == fits);
        // Frees the small disk for the next row; removing a file that isn't there does no harm.
        std::filesystem::remove(ws2s(folder + L"/package"));
    }
}

TEST_CASE("Broken connections and silence are reported")
{
    // Four of ten bytes arrive. "/reset" then breaks the connection, while "/silent" leaves it
    // open until the client's limit of 300 ms ends the wait.
    TestServer server([](TestServer::Client& client, const std::string& request) {
        client.Send("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nhalf");
        if (request.find("/reset") != std::string::npos) {
            usleep(50'000);
            client.Drop(true);
        }
    });
    Limits().transfer = std::chrono::milliseconds(300);
    CDownloadClient client;
    for (const char* target : {"/reset", "/silent"}) {
        Reports reports;
        std::int64_t downloaded = 0;
        const std::wstring path = NewPath();
        // Unlike an orderly close, which returns true with SizeMismatch, these count as failed
        // transfers. What arrived stays on disk either way.
        CHECK_FALSE(client.Download(server.Url(target), path, downloaded, "", reports.Callback()));
        CHECK(reports.Last().error == DownloadError::TransferFailed);
        CHECK(Content(path) == "half");
    }
    Limits() = {};
}

TEST_CASE("A whole file may come slowly, but not for ever")
{
    // Sends 50,000 bytes in steps of a tenth of a second: 1000 at once take 5 seconds, 2 at once
    // about 2500. IsOpen ends the loop once the client has given up.
    const auto serve = [](const std::string& head, int bytes_at_once) {
        return [=](TestServer::Client& client, const std::string&) {
            client.Send("HTTP/1.1 200 OK\r\n" + head);
            for (int left = 50'000; left > 0 && client.IsOpen(); left -= bytes_at_once) {
                client.Send(std::string(static_cast<std::size_t>(bytes_at_once), 'p'));
                usleep(100'000);
            }
            client.Drop();
        };
    };
    TestServer slow(serve("Content-Length: 50000\r\n\r\n", 1000));
    TestServer endless(serve("Content-Length: 50000\r\n\r\n", 2));
    TestServer nameless(serve("\r\n", 2));
    // The bytes that follow lengthen this header line without end, so giving up must work before
    // any body begins.
    TestServer without_end_of_header(serve("X: ", 2));
    // Six seconds without a byte, then everything almost at once: waiting for the header must not
    // make a download count as too slow.
    TestServer late([](TestServer::Client& client, const std::string&) {
        sleep(6);
        client.Send("HTTP/1.1 200 OK\r\nContent-Length: 50000\r\n\r\n");
        for (const std::size_t size : {100, 49'900}) {
            client.Send(std::string(size, 'p'));
            usleep(100'000);
        }
    });
    // NewPath runs once, here, before any task starts. The address is copied into the task, which
    // has a client of its own.
    const auto fetch = [path = NewPath()](const TestServer& server) {
        return std::async(std::launch::async, [url = server.Url("/a"), path] {
            CDownloadClient client;
            return DownloadWholeFile(client, url, path + utility::string::s2ws(url.substr(url.rfind(':'), 5)));
        });
    };
    // All five run side by side, so the case lasts as long as the slowest and not as long as their
    // sum.
    std::future<bool> all[] = {fetch(slow), fetch(late), fetch(endless), fetch(nameless), fetch(without_end_of_header)};
    for (std::future<bool>& one : all)
        REQUIRE(one.wait_for(std::chrono::seconds(40)) == std::future_status::ready);
    // Slow and late must succeed; the three that trickle must be given up, each well before its
    // server would be done.
    for (std::future<bool>* one : {&all[0], &all[1]})
        CHECK(one->get());
    for (std::future<bool>* one : {&all[2], &all[3], &all[4]})
        CHECK_FALSE(one->get());
}

TEST_CASE("Redirects")
{
    std::string referrer;
    std::string status = "302 Found";
    TestServer server([&](TestServer::Client& client, const std::string& request) {
        // Skips "GET " and takes what stands before the next space.
        const std::string target = request.substr(4, request.find(' ', 4) - 4);
        referrer = request.find("Referer: https://from/\r\n") == std::string::npos ? "" : "sent";
        // /two leads to /one and /one to /file. The first Location is relative and the second a
        // full address, so both forms are covered.
        const std::string location = target == "/loop"  ? "/loop"
                                     : target == "/two" ? "/one"
                                     : target == "/one" ? "/file"
                                                        : "";
        if (location.empty())
            client.Send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok");
        else
            client.Send("HTTP/1.1 " + status + "\r\nContent-Length: 0\r\nLocation: " +
                        (location == "/file" ? server.Url(location) : location) + "\r\n\r\n");
    });
    CDownloadClient client;
    std::int64_t downloaded = 0;
    const std::wstring path = NewPath();
    CHECK(client.Download(server.Url("/two"), path, downloaded, "https://from/", nullptr));
    CHECK(Content(path) == "ok");
    // The handler records this anew for each request, so it shows that the last one, two redirects
    // on, still carried the referrer.
    CHECK(referrer == "sent");
    // /loop redirects to itself, so the client must stop following at some point. The file from
    // the download before stays as it was.
    CHECK_FALSE(client.Download(server.Url("/loop"), path, downloaded, "", nullptr));
    CHECK(Content(path) == "ok");

    std::string requested;
    CHECK(client.Download(
        server.Url("/one"), path, std::int64_t{0},
        [&](const auto&, const std::string& address, auto&&...) {
            return requested = address, DownloadCallbackState::Continue;
        },
        ""));
    // Reports name the address that the caller asked for, not the one it was redirected to.
    CHECK(requested == server.Url("/one"));
    // The overload with an offset follows one redirect but not two.
    CHECK_FALSE(client.Download(server.Url("/two"), path, std::int64_t{0}, nullptr, ""));

    for (const char* other : {"301 Moved", "303 See Other", "307 Temporary", "308 Permanent"}) {
        CAPTURE(other);
        status = other;
        CHECK(DownloadWholeFile(client, server.Url("/two"), NewPath()));
        CHECK(client.Download(server.Url("/one"), NewPath(), std::int64_t{0}, nullptr, ""));
    }
    status = "302 Found";

    std::string location;
    // Check302 follows nothing: it returns the next address, completed from the relative "/one",
    // and is false where the answer is no redirect.
    CHECK(client.Check302(server.Url("/two"), location));
    CHECK(location == server.Url("/one"));
    CHECK_FALSE(client.Check302(server.Url("/file"), location));
}

TEST_CASE("Going on with a file")
{
    const std::string content = Pattern(300'000);
    TestServer server(Serving(content, "v1"));
    CDownloadClient client;
    struct Case {
        const char* what;
        std::string on_disk;
        std::int64_t offset;
        std::string tag;
        bool result;
        std::uint32_t error;
        std::int64_t reported_offset;
        std::string content;
    };
    const std::string half = content.substr(0, 100'000);
    // What the file holds beyond the offset is dropped and fetched again. A file shorter than the
    // offset is refused and kept. A range at the very end of a complete file fails with
    // RangeNotSatisfiable, which the caller has to tell from a real failure. A different tag, or
    // an offset beyond the server's size such as 300,003 of 300,000, starts over from 0.
    for (const auto& expected : {
             Case{"the rest", half, 100'000, "", true, 0, 100'000, content},
             {"more on disk than was saved", half + "garbage", 99'000, "v1", true, 0, 99'000, content},
             {"less on disk", "short", 100'000, "", false, DownloadError::SizeMismatch, 100'000, "short"},
             {"complete", content, 300'000, "v1", false, DownloadError::RangeNotSatisfiable, 300'000, content},
             {"changed on the server", half, 100'000, "v0", true, 0, 0, content},
             {"shorter on the server now", content + "old", 300'003, "", true, 0, 0, content},
         }) {
        CAPTURE(expected.what);
        const std::wstring path = NewPath();
        FileSystem::save_local_string_file(path, expected.on_disk);
        Reports reports;
        CHECK(client.Download(server.Url("/a"), path, expected.offset, reports.Callback(), "", expected.tag) ==
              expected.result);
        CHECK(reports.Last().error == expected.error);
        CHECK(reports.Last().offset == expected.reported_offset);
        CHECK((Content(path) == expected.content));
    }

    const std::wstring missing = NewPath();
    // There is nothing to go on with, so the call fails and does not create the file.
    CHECK_FALSE(client.Download(server.Url("/a"), missing, std::int64_t{100}, nullptr, ""));
    CHECK_FALSE(FileSystem::path_file_exists(missing));

    TestServer no_ranges([](TestServer::Client& out, const std::string&) {
        out.Send("HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nall");
    });
    const std::wstring path = NewPath();
    FileSystem::save_local_string_file(path, half);
    Reports reports;
    // The server ignored the range. Appending its whole content at byte 100 would ruin the file,
    // so the answer is refused and the file left alone.
    CHECK_FALSE(client.Download(no_ranges.Url("/a"), path, std::int64_t{100}, reports.Callback(), ""));
    CHECK(reports.Last().error == DownloadError::BadStatus);
    CHECK((Content(path) == half));

    TestServer sign_in_page([](TestServer::Client& out, const std::string&) {
        out.Send("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nContent-Length: 3\r\n\r\nall");
    });
    // An HTML page in place of the file is refused even at offset 0, before the old file is
    // emptied, and the status is reported as 0 although the server said 200.
    for (const std::int64_t offset : {0, 100}) {
        CHECK_FALSE(client.Download(sign_in_page.Url("/a"), path, offset, reports.Callback(), ""));
        CHECK(reports.Last().status == 0);
        CHECK((Content(path) == half));
    }
}

TEST_CASE("The caller stops a download")
{
    TestServer server(Serving(Pattern(1'000'000), "v1"));
    CDownloadClient client;
    for (auto answer : {DownloadCallbackState::Stop, DownloadCallbackState::StopAndDelete}) {
        const std::wstring path = NewPath();
        Reports reports;
        reports.progress_answer = answer;
        std::int64_t downloaded = 0;
        CHECK_FALSE(client.Download(server.Url("/a"), path, downloaded, "", reports.Callback()));
        // The answer to the first progress report takes effect at once, and no final report
        // follows it.
        CHECK(reports.all.size() == 1);
        // Stop keeps the part that arrived; StopAndDelete removes it.
        CHECK(FileSystem::path_file_exists(path) == (answer == DownloadCallbackState::Stop));
        CHECK(downloaded < 1'000'000);
    }
    const int before = server.Connections();
    std::int64_t downloaded = 0;
    const std::wstring path = NewPath();
    // The first report comes before the client connects, so stopping there costs no connection and
    // creates no file.
    CHECK_FALSE(
        client.Download(server.Url("/a"), path, downloaded, "", [](auto&&...) { return DownloadCallbackState::Stop; }));
    CHECK(server.Connections() == before);
    CHECK_FALSE(FileSystem::path_file_exists(path));
}

TEST_CASE("Files that can't be written")
{
    TestServer server(Serving("x", "v1"));
    CDownloadClient client;
    Reports reports;
    std::int64_t downloaded = 0;
    client.Download(server.Url("/a"), L"/no/such/folder/a", downloaded, "", reports.Callback());
    CHECK(reports.Last().error == 2);
    // /dev/full can be opened, but each write to it fails for lack of space.
    client.Download(server.Url("/a"), L"/dev/full", downloaded, "", reports.Callback());
    CHECK(reports.Last().error != 0);

    const std::wstring elsewhere = NewPath(), link = NewPath();
    FileSystem::save_local_string_file(elsewhere, "another's");
    std::filesystem::create_symlink(ws2s(elsewhere), ws2s(link));
    // Following the link would overwrite a file that the caller never named.
    client.Download(server.Url("/a"), link, downloaded, "", reports.Callback());
    CHECK(reports.Last().error != 0);
    CHECK(Content(elsewhere) == "another's");

    // Two downloads into one file would mix.
    TestServer slow([](TestServer::Client& out, const std::string&) {
        out.Send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\na");
        usleep(500'000);
        out.Send("b");
    });
    const std::wstring path = NewPath();
    std::thread first([&] {
        std::int64_t size = 0;
        CDownloadClient().Download(slow.Url("/a"), path, size, "", nullptr);
    });
    // Waits until the first download has written its byte and so holds the file; otherwise either
    // of the two might get it first.
    while (FileSystem::get_file_size(path) == 0)
        usleep(1000);
    client.Download(server.Url("/a"), path, downloaded, "", reports.Callback());
    // 32 is the error for a file that another download is using. The first one still completes it
    // undisturbed.
    CHECK(reports.Last().error == 32);
    first.join();
    CHECK(Content(path) == "ab");
}

TEST_CASE("A stick that was pulled out, and is back at its path when the download notices, keeps its file")
{
    for (const bool has_begun : {true, false}) {
        CAPTURE(has_begun);
        const std::wstring path = NewPath() + L"/film";
        const std::filesystem::path file = ws2s(path);
        const std::filesystem::path pulled = ws2s(NewPath());
        // The folder plays the stick: renaming it away pulls it out, and a new folder of the same
        // name puts it back.
        std::filesystem::create_directory(file.parent_path());
        if (has_begun)
            std::ofstream(file) << "half";
        TestServer server([&](TestServer::Client& out, const std::string&) {
            if (has_begun) {
                out.Send("HTTP/1.1 206 Partial Content\r\nContent-Range: bytes 4-99/100\r\n"
                         "Content-Length: 96\r\n\r\nmore");
                // Waits for "half" and "more", 8 bytes, so that the download has written to the
                // file before it moves away.
                while (FileSystem::get_file_size(path) < 8)
                    usleep(1000);
            }
            struct stat status = {};
            stat(file.c_str(), &status);
            // The inode number stays with the open file through the rename, while the new file at
            // the path has another. If there is no file yet, stat fails and the zeroed status
            // gives 0.
            failing_file = status.st_ino;
            std::filesystem::rename(file.parent_path(), pulled);
            std::filesystem::create_directory(file.parent_path());
            std::ofstream(file) << "half";
            out.Drop();
        });
        Reports reports;
        CDownloadClient client;
        client.Download(server.Url("/a"), path, std::int64_t{has_begun ? 4 : 0}, reports.Callback(), "");
        failing_file = 0;
        CHECK(reports.Last().state == DownloadState::Failed);
        // The file at the path is no longer the one that the download opened, so it must be
        // neither deleted nor changed.
        CHECK(Content(path) == "half");
        // The file that had begun stays on the pulled stick. Where nothing had begun, no empty
        // file is left there.
        CHECK(std::filesystem::is_empty(pulled) == !has_begun);
    }
}

TEST_CASE("More than 2 GiB, killed again and again, without one wrong byte")
{
    // Zeros, which take no room on the disk, and one block again and again over the last part.
    constexpr std::int64_t kSize = (std::int64_t{2} << 30) + 12'345;
    // A multiple of 1 MiB, so a position's remainder by 1 MiB is also its place within the
    // pattern.
    constexpr std::int64_t kBlocksBegin = (std::int64_t{2} << 30) - (40 << 20);
    const std::string zeros(1 << 20, '\0');
    const std::string pattern = Pattern(1 << 20);
    // The return type is spelled out because the lambda would otherwise copy a megabyte on each
    // call.
    auto block_at = [&](std::int64_t at) -> const std::string& { return at < kBlocksBegin ? zeros : pattern; };
    const ServerProcess server([&](TestServer::Client& client, const std::string& request) {
        const std::size_t field = request.find("Range: bytes=");
        std::int64_t at = field == std::string::npos ? 0 : std::stoll(request.substr(field + 13));
        // This Content-Range gives neither end nor size, so the client has to get the total from
        // Content-Length.
        client.Send((at ? "HTTP/1.1 206 Partial\r\nContent-Range: bytes " + std::to_string(at) + "-/\r\n"
                        : "HTTP/1.1 200 OK\r\n") +
                    "ETag: \"v1\"\r\nContent-Length: " + std::to_string(kSize - at) + "\r\n\r\n");
        while (at < kSize && client.IsOpen()) {
            // Sends up to the next 1 MiB boundary and whole blocks after that. A request from
            // 2,117,483,648 lies 408,704 bytes into its block, so its first piece has 639,872
            // bytes.
            const std::size_t begin = static_cast<std::size_t>(at % (1 << 20));
            const std::size_t size = std::min(zeros.size() - begin, static_cast<std::size_t>(kSize - at));
            client.Send(block_at(at).substr(begin, size));
            at += static_cast<std::int64_t>(size);
        }
    });
    const std::wstring path = NewPath();
    // As after a kill near its end: the file is longer than the progress that was saved, by bytes that are no good.
    const std::int64_t saved = (std::int64_t{2} << 30) - 30'000'000;
    {
        FILE* file = fopen(ws2s(path).c_str(), "w");
        // Seeking past the end leaves a hole that reads as zeros, just what the server sends
        // there. The loop writes whole blocks and so overshoots; truncate then cuts the file to
        // 100 bytes past the saved progress.
        fseek(file, kBlocksBegin, SEEK_SET);
        for (std::int64_t at = kBlocksBegin; at < saved; at += 1 << 20)
            fwrite(pattern.data(), 1, pattern.size(), file);
        fclose(file);
        REQUIRE(truncate(ws2s(path).c_str(), saved + 100) == 0);
    }
    // Progress goes through a pipe to us, who outlive the downloader.
    std::int64_t progress = saved;
    for (int round = 0; round < 3; ++round) {
        int channel[2];
        REQUIRE(pipe(channel) == 0);
        const pid_t child = fork();
        if (child == 0) {
            // The child starts from the progress that the parent held at the fork. Its own changes
            // to the variable would not reach the parent, hence the pipe.
            CDownloadClient().Download(
                server.Url(), path, progress,
                [&](const auto&, const auto&, const auto&, DownloadState state, std::int64_t offset, std::int64_t,
                    std::int64_t downloaded, auto&&...) {
                    // The position in the whole file, which the next round can use as its offset.
                    // It must never run ahead of what the file holds, or going on would fail.
                    const std::int64_t now = offset + downloaded;
                    if (state == DownloadState::Progress && write(channel[1], &now, sizeof now) < 0)
                        return DownloadCallbackState::Stop;
                    return DownloadCallbackState::Continue;
                },
                "", "v1");
            _exit(0);
        }
        // Without this, a read would hang after a child that ended early; now it returns 0 and the
        // last progress stands.
        close(channel[1]);
        // 20 reports of 200 KiB are about 4 MB a round, or 12 of the 30 MB still to come, so the
        // last download has work left.
        for (int reports = 0; reports < 20; ++reports)
            if (std::int64_t now = 0; read(channel[0], &now, sizeof now) == sizeof now)
                progress = now;
        // SIGKILL leaves the child no chance to flush or tidy up, and it may have written more
        // than it last reported.
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(channel[0]);
    }
    CHECK(progress > saved);
    Reports reports;
    CHECK(CDownloadClient().Download(server.Url(), path, progress, reports.Callback(), "", "v1"));
    CHECK(reports.Last().state == DownloadState::Finished);
    CHECK(reports.Last().offset + reports.Last().total == kSize);

    FILE* file = fopen(ws2s(path).c_str(), "r");
    std::string read_back(zeros.size(), '\0');
    std::int64_t right = 0;
    // Reads in the same 1 MiB steps as the blocks. A block that differs adds nothing, so one wrong
    // byte keeps the sum below kSize.
    for (std::size_t size = 0; (size = fread(read_back.data(), 1, read_back.size(), file)) > 0;)
        right += read_back.compare(0, size, block_at(right), 0, size) == 0 ? static_cast<std::int64_t>(size) : 0;
    fclose(file);
    CHECK(right == kSize);
    unlink(ws2s(path).c_str());
}
