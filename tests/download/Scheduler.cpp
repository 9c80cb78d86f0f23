/*
 * Runs the real download scheduler on the client's threads against a service whose answers are
 * bent by Weather rules, and against a FileServer that sends computed bytes. Downloads holds the
 * pieces together: it starts with an empty list, Add stores tasks and loads the queue, and Do runs
 * a step on the UI thread, where the scheduler lives. The tests then poll the entries with
 * WaitUntil and compare the finished file, the place where the last request began, or the order in
 * which episodes were asked for. FileServer::Set changes what later requests get, which is how
 * files change or lines mend in the middle of a test.
 */
#include <doctest/doctest.h>

#include <fstream>
#include <mutex>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/download/DownloadFiles.h"
#include "ZQClient/frame/download/DownloadScheduler.h"
#include "ZQClient/main/StartUp.h"
#include "tests/road/Road.h"
#include "tests/support/BeginAnew.h"
#include "tests/support/DiskSleep.h"
#include "tests/support/SlowFolder.h"
#include "tests/support/SmallDisk.h"
#include "tests/support/Sql.h"
#include "tests/utility/TestServer.h"
#include "utility/FileSystem.h"

namespace fs = std::filesystem;
using namespace channel;
using namespace std::chrono_literals;

namespace {

// Each byte follows from its place and the version alone, so any part can be computed by itself
// and a wrong offset or a mix of two versions shows. Place 0 of version 1 is 1; place 1 is 324027
// + 1, of which the low byte 188 stays, and 189 in version 2.
std::string Bytes(std::int64_t from, std::int64_t to, int version)
{
    std::string bytes;
    for (std::int64_t at = from; at < to; ++at)
        bytes += static_cast<char>((static_cast<std::uint64_t>(at) * 2654435761u >> 13) + version);
    return bytes;
}

// Where the stand-in's film addresses lead.
struct FileServer {
    struct File {
        std::int64_t size = 1'500'000;
        int version = 1;
        bool has_tag = true;
        bool knows_ranges = true;
        // Counted from where the answer starts, not from the start of the file; a negative number
        // sends all of it.
        std::int64_t cut_after = -1; // bytes of each answer
        bool is_slow = false;
        bool is_web_page = false; // of a network that wants a sign-in first
    };

    void Set(File next)
    {
        const std::lock_guard lock(mutex);
        current = next;
    }

    void Answer(TestServer::Client& client, const std::string& request)
    {
        // The guard lives until the end of the whole expression, so the copy is made under the
        // lock. The answer keeps to this copy, and a Set in the meantime counts from the next
        // request on.
        File file = (std::lock_guard(mutex), current);
        if (request.find("/large") != std::string::npos) // beside smaller ones
            file.size = 450'000'000;
        if (file.is_web_page)
            return client.Send("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nContent-Length: 2\r\n\r\nhi");
        const std::size_t range = request.find("bytes=");
        // "bytes=500000-" gives 500000, as stoll stops at the dash. Without a range, or when the
        // server is to know none, the answer starts at 0.
        const std::int64_t from =
            range != std::string::npos && file.knows_ranges ? std::stoll(request.substr(range + 6)) : 0;
        const std::string size = std::to_string(file.size);
        const std::string part = std::to_string(from) + "-" + std::to_string(file.size - 1);
        last_start = from;
        // For 1500000 bytes asked from 500000 on this is a 206 with "bytes 500000-1499999/1500000"
        // and a length of 1000000. The length promises the whole rest even where cut_after ends it
        // sooner, so the client can tell a cut from a shorter file. At or beyond the end it is a
        // 416 with length 0, and the loop below sends nothing.
        client.Send(std::string("HTTP/1.1 ") +
                    (from >= file.size ? "416"
                     : from > 0        ? "206"
                                       : "200") +
                    " x\r\n" + (file.has_tag ? "ETag: \"" + std::to_string(file.version) + "\"\r\n" : "") +
                    "Content-Range: bytes " + (from >= file.size ? "*" : part) + "/" + size +
                    "\r\nContent-Length: " + std::to_string(std::max<std::int64_t>(file.size - from, 0)) + "\r\n\r\n");
        const std::int64_t end = file.cut_after < 0 ? file.size : std::min(file.size, from + file.cut_after);
        // Goes out in pieces of 50000 so that a client that leaves is noticed between them, and so
        // that is_slow can stretch the answer.
        for (std::int64_t at = from; at < end && client.IsOpen(); at += 50'000) {
            client.Send(Bytes(at, std::min(at + 50'000, end), file.version));
            std::this_thread::sleep_for(file.is_slow ? 20ms : 0ms);
        }
        client.Drop();
    }

    std::mutex mutex;
    File current;
    std::atomic<std::int64_t> last_start = -1;
    // Stands last so that it is made after the members that Answer uses, and destroyed before
    // them.
    TestServer server{[this](TestServer::Client& client, const std::string& request) { Answer(client, request); }};
};

// A member, a scheduler and an empty list of downloads.
class Downloads {
public:
    Downloads()
    {
        const Road& road = Road::Get();
        Road::OnUi([&] {
            startup::CheckCacheDirs();
            startup::FillEnvironment();
            startup::ChooseDownloadFolder();
            BeginAnew(road.service);
            viewer.token = road.SignIn("tor@example.org");
            viewer.is_vip = true;
            const auto nothing = [](auto&) {};
            // Nothing is done on the scheduler's calls, since the tests poll its entries instead.
            scheduler_.emplace(CDownloadScheduler::Listener{nothing, nothing, nothing});
        });
        // Leftovers would break Result, which insists on a single file. The folder itself goes
        // too, so a test that plants a file needs it created first.
        fs::remove_all(Folder());
    }
    // The scheduler has to end on the thread it was made on. The empty steps then let each thread
    // finish what was queued before them, so that nothing late reaches into the next test.
    ~Downloads()
    {
        Road::OnUi([this] { scheduler_.reset(); });
        for (const auto thread : {uthread::DOWNLOAD_DISK, uthread::VIDEO_DOWNLOAD, uthread::UI})
            Road::On(thread, [] {});
    }

    static fs::path Folder() { return CZQClientEnvManager::GetInstance().GetSettings().app.video_cache_dir; }
    static DownloadTask Task(int episode, int state = DOWNLOAD_STATE_NEW)
    {
        // The episode is the last digit of the id, which Asked reads, and also sort, by which
        // tests find an entry; it has to stay a single digit. A title with a slash would lead into
        // another folder if it were used in a path.
        return {.uid = "7",
                .seasonId = "1001",
                .episodeId = "100100" + std::to_string(episode),
                .title = "A/B",
                .quality = "QUIBO_LD",
                .state = state,
                .sort = episode};
    }

    // The episodes, a digit each.
    static std::string Asked()
    {
        std::string episodes;
        // std::size counts the closing zero, so 18 - 1 = 17 is the index just behind the fixed
        // part: "episodeSid=1001003" gives 3. The query has to begin with that name.
        for (const boost::json::value& request : Road::Get().Noted("/app/drama/download"))
            episodes += std::string_view(request.at("query").as_string())[std::size("episodeSid=100100") - 1];
        return episodes;
    }

    void Add(const std::vector<DownloadTask>& tasks)
    {
        // Leads the film addresses to the FileServer. Tests that want other answers for films set
        // their rules before they call Add.
        Road::Get().Weather(R"({"path":"/films/*","location":")" + files.server.Url("/film") + R"("})");
        Do([&](CDownloadScheduler& scheduler) {
            for (const DownloadTask& task : tasks)
                CLocalData::GetInstance().InsertDownloadTask(task);
            scheduler.LoadDownloadTask();
        });
    }
    void Do(const std::function<void(CDownloadScheduler&)>& step)
    {
        Road::OnUi([&] { step(*scheduler_); });
    }
    void Do(void (CDownloadScheduler::*operation)(DownloadProgress&))
    {
        // Acts on the first entry only, and does nothing when the list is empty. GetEntries hands
        // out const entries while the operations want to change them, hence the cast.
        Do([&](CDownloadScheduler& scheduler) {
            if (!scheduler.GetEntries().empty())
                (scheduler.*operation)(const_cast<DownloadProgress&>(scheduler.GetEntries().front()));
        });
    }
    bool WaitUntil(const std::function<bool(const std::list<DownloadProgress>&)>& condition)
    {
        // The condition is asked on the UI thread, so it may read the entries without a lock. It
        // gives up after 9000 rounds of 10 ms, at least 90 seconds; longer waits of the scheduler
        // cannot be tested with it.
        bool holds = false;
        for (int waited = 0; !holds && waited < 9000; ++waited, std::this_thread::sleep_for(10ms))
            Do([&](CDownloadScheduler& scheduler) { holds = condition(scheduler.GetEntries()); });
        return holds;
    }
    bool Stands(DownloadStatus status)
    {
        return WaitUntil([&](const auto& entries) { return !entries.empty() && entries.front().status == status; });
    }
    // The one file that is left, once nothing is unfinished.
    std::string Result()
    {
        // A finished download leaves the list, so an empty one means that all is done. The single
        // file also shows that no unfinished part lies beside it.
        REQUIRE(WaitUntil([](const auto& entries) { return entries.empty(); }));
        REQUIRE(std::distance(fs::directory_iterator(Folder()), {}) == 1);
        const fs::path file = fs::directory_iterator(Folder())->path();
        CHECK(file.extension() == ".mkv");
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    FakeViewer& viewer = FakeViewer::Get();
    FileServer files;

private:
    std::optional<CDownloadScheduler> scheduler_;
};

} // namespace

TEST_CASE("Pausing and starting in quick succession changes no byte")
{
    Downloads downloads;
    // 80 pieces with 20 ms after each take at least 1.6 seconds, while the sleeps of the rounds
    // add up to 570 ms, so the rounds meet a download that is still under way.
    downloads.files.Set({.size = 4'000'000, .is_slow = true});
    downloads.Add({Downloads::Task(1)});
    REQUIRE(downloads.WaitUntil([](const auto& entries) { return entries.front().done > 0; }));
    for (int round = 0; round < 20; ++round) {
        downloads.Do(&CDownloadScheduler::PauseDownloadTask);
        downloads.Do(&CDownloadScheduler::StartDownloadTask);
        // The second start meets a task that has just been started; a second transfer would write
        // into the same file.
        downloads.Do(&CDownloadScheduler::StartDownloadTask);
        std::this_thread::sleep_for(round * 3ms);
    }
    // The inner parentheses keep doctest from taking the comparison apart and printing millions of
    // bytes when it fails.
    CHECK((downloads.Result() == Bytes(0, 4'000'000, 1)));
}

TEST_CASE("After a cut it says so, and what then comes is the server's file of now")
{
    const struct {
        const char* name;
        FileServer::File before;
        FileServer::File after;
        bool resumes;
    } cases[] = {
        {"the same", {}, {}, true},
        {"another tag", {}, {.version = 2}, false},
        {"shorter than what is there", {}, {.size = 300'000, .version = 2}, false},
        {"no tags, another size", {.has_tag = false}, {.size = 1'600'000, .version = 2, .has_tag = false}, false},
        {"no tags, as long as what is there",
         {.has_tag = false},
         {.size = 500'000, .version = 2, .has_tag = false},
         false},
        {"no ranges", {}, {.knows_ranges = false}, false},
    };
    // A copy, because cut_after is set on it.
    for (auto row : cases) {
        CAPTURE(row.name);
        Downloads downloads;
        row.before.cut_after = 500'000;
        downloads.files.Set(row.before);
        downloads.Add({Downloads::Task(1)});
        // Two starts follow the first cut. The first meets a sign-in page, which comes with status
        // 200 and must neither pass for the film nor spoil the 500000 bytes that are there; the
        // second meets the file of the row.
        for (const FileServer::File& next : {FileServer::File{.is_web_page = true}, row.after}) {
            REQUIRE(downloads.Stands(DownloadStatus::NetworkFailed));
            downloads.files.Set(next);
            downloads.Do(&CDownloadScheduler::StartDownloadTask);
        }
        CHECK((downloads.Result() == Bytes(0, row.after.size, row.after.version)));
        // Only the unchanged file may go on at 500000. Where the new one is no longer than that,
        // such a request gets a 416, and the download still has to begin again at 0 by itself.
        CHECK(downloads.files.last_start == (row.resumes ? 500'000 : 0));
    }
}

TEST_CASE("What a line has cut goes on by itself, and soon")
{
    // How the service answers when it is asked where the file is now.
    for (const char* answer : {R"("times":1,"delay":0)", R"("times":2,"part":0)",
                               R"("times":1,"body":"<html>Sign in to this network</html>")"}) {
        CAPTURE(answer);
        Downloads downloads;
        downloads.files.Set({.cut_after = 500'000});
        downloads.Add({Downloads::Task(1)});
        REQUIRE(downloads.Stands(DownloadStatus::NetworkFailed));
        downloads.files.Set({});
        // Spoils only the next one or two requests for the address. Nothing here starts the
        // download again, so it has to get over the cut and the bad answer alone, within the 28
        // seconds.
        Road::Get().Weather(R"({"path":"/app/drama/download",)" + std::string(answer) + "}");
        const auto cut = std::chrono::steady_clock::now();
        CHECK((downloads.Result() == Bytes(0, 1'500'000, 1)));
        CHECK(std::chrono::steady_clock::now() - cut < 28s);
    }
}

TEST_CASE("A server that sends whole files only, and cuts them, is not asked for the same bytes without a rest")
{
    Downloads downloads;
    downloads.files.Set({.knows_ranges = false, .cut_after = 500'000});
    downloads.Add({Downloads::Task(1)});
    REQUIRE(downloads.Stands(DownloadStatus::NetworkFailed));
    downloads.files.Set({.knows_ranges = false, .cut_after = 600'000}); // further, but from the start again
    REQUIRE(downloads.WaitUntil([](const auto&) { return Downloads::Asked() == "11"; }));
    // The two requests are the first one and one retry. Were the 600000 bytes taken for progress
    // over the 500000 before, a third could follow within these seconds.
    std::this_thread::sleep_for(6s);
    CHECK(Downloads::Asked() == "11");
}

TEST_CASE("A service that is away is asked more and more seldom")
{
    Downloads downloads;
    Road::Get().Weather(R"({"path":"/app/drama/download","code":"B0001"})");
    downloads.Add({Downloads::Task(1), Downloads::Task(2)});
    // If the pause stayed at 10 seconds there would be six requests by now: two at the start, then
    // one each at 10, 20, 30 and 40 seconds.
    std::this_thread::sleep_for(45s);
    CHECK(Downloads::Asked().size() <= 4); // both at once, then after 10 and 20 seconds
}

TEST_CASE("A file that has changed is resumed by its new tag")
{
    Downloads downloads;
    downloads.files.Set({.cut_after = 500'000});
    downloads.Add({Downloads::Task(1)});
    // The first cut leaves 500000 bytes of version 1. Version 2 has another tag, so it begins at 0
    // and is cut at 700000; the last request can start there only if the new tag was stored along
    // with the new bytes.
    for (const FileServer::File next : {FileServer::File{.version = 2, .cut_after = 700'000}, {.version = 2}}) {
        REQUIRE(downloads.Stands(DownloadStatus::NetworkFailed));
        downloads.files.Set(next);
        downloads.Do(&CDownloadScheduler::StartDownloadTask);
    }
    CHECK((downloads.Result() == Bytes(0, 1'500'000, 2)));
    CHECK(downloads.files.last_start == 700'000);
}

TEST_CASE("An address that has expired is asked for again, but not for ever")
{
    Downloads downloads;
    Road::Get().Weather(R"({"path":"/films/*","status":403,"times":6})");
    downloads.Add({Downloads::Task(1)});
    REQUIRE(downloads.Stands(DownloadStatus::Refused));
    // Each new address meets one 403, and after the fourth the scheduler gives up. Two of the six
    // are left, which the next try has to get through before the film comes.
    CHECK(Road::Get().Noted("/app/drama/download").size() == 4);
    downloads.Do([](CDownloadScheduler& scheduler) {
        scheduler.LoadDownloadTask();
    }); // as each answer does that tells who the viewer is
    CHECK((downloads.Result() == Bytes(0, 1'500'000, 1)));
}

TEST_CASE("What the service refuses, or cannot give, waits until the others are there")
{
    // In "1231" episode 1 fails, 2 and 3 go ahead, and then 1 has its second turn. In "1111231"
    // episode 1 uses up four addresses, each answered by 403, before the others get theirs.
    const struct {
        const char* name;
        const char* rule;
        const char* asked; // the episodes
    } cases[] = {
        {"no such episode", R"({"path":"/app/drama/download","times":1,"code":"A0404"})", "1231"},
        {"no address for it", R"({"path":"/app/drama/download","times":1,"data":{}})", "1231"},
        {"no such file", R"({"path":"/films/*","times":1,"status":404})", "1231"},
        {"an address that keeps expiring", R"({"path":"/films/*","times":4,"status":403})", "1111231"},
        {"a fault of the service", R"({"path":"/app/drama/download","times":1,"code":"B0001"})", "1231"},
        {"a fault without a word", R"({"path":"/app/drama/download","times":1,"status":500,"body":""})", "1231"},
        {"a fault of its server", R"({"path":"/films/*","times":1,"status":500})", "1231"},
        {"its server is away", R"({"path":"/films/*","times":1,"location":"http://127.0.0.1:1/"})", "1231"},
    };
    for (const auto& row : cases) {
        CAPTURE(row.name);
        Downloads downloads;
        Road::Get().Weather(row.rule);
        downloads.Add({Downloads::Task(1), Downloads::Task(2), Downloads::Task(3)});
        REQUIRE(downloads.WaitUntil([](const auto& entries) { return entries.empty(); }));
        CHECK(Downloads::Asked() == row.asked);
    }
}

TEST_CASE("When the membership has ended the queue says so, and asks for no more")
{
    Downloads downloads;
    Road::Get().Weather(R"({"path":"/app/drama/download","code":"A0301"})");
    std::vector<DownloadTask> tasks;
    for (int episode = 1; episode <= 9; ++episode)
        tasks.push_back(Downloads::Task(episode));
    downloads.Add(tasks);
    REQUIRE(downloads.WaitUntil([&](const auto&) { return downloads.viewer.refusals > 0; }));
    // Both happen in one step on the UI thread, so the scheduler never sees the one without the
    // other.
    downloads.Do([&](CDownloadScheduler& scheduler) {
        downloads.viewer.is_vip = false;
        scheduler.LoadDownloadTask(); // as each answer does that tells who the viewer is
    });
    CHECK(downloads.WaitUntil([](const auto& entries) {
        const auto count = [&](DownloadStatus status) {
            return std::ranges::count(entries, status, &DownloadProgress::status);
        };
        // The nine tasks give one entry that tells the reason and eight that keep waiting, rather
        // than nine refusals.
        return count(DownloadStatus::NeedsVip) == 1 && count(DownloadStatus::Waiting) == 8;
    }));
    CHECK(Road::Get().Noted("/app/drama/download").size() <= 2); // the next may have been under way
}

TEST_CASE("Files above 2 GiB go on where they were")
{
    // This is 4294967301, of which 32 bits would keep only 5. An offset that passes through a
    // narrower type anywhere would therefore ask for the wrong bytes.
    constexpr std::int64_t there = 0x1'0000'0000 + 5;
    Downloads downloads;
    downloads.files.Set({.size = there + 400'000});
    // Looks like a download that an earlier run left in the middle. The tag equals the server's
    // version 1; with another one it would begin at 0 instead of going on.
    DownloadTask task = Downloads::Task(1, DOWNLOAD_STATE_DOWNLOADING);
    task.downloadUrl = downloads.files.server.Url("/film");
    task.localPath = Downloads::Folder() / "large.mkv";
    task.etag = "1";
    fs::create_directories(Downloads::Folder());
    std::ofstream(task.localPath + ".zqdownload").put(0);
    // Only sets the length, so the usual Linux file systems leave a hole there and 4 GiB need not
    // be written.
    fs::resize_file(task.localPath + ".zqdownload", there);
    downloads.Add({task});
    REQUIRE(downloads.WaitUntil([](const auto& entries) { return entries.empty(); }));
    std::ifstream stream(task.localPath, std::ios::binary);
    // Only the 400000 bytes behind the planted part are compared, since the rest is zeros.
    stream.seekg(there);
    CHECK((std::string(std::istreambuf_iterator<char>(stream), {}) == Bytes(there, there + 400'000, 1)));
    std::vector<DownloadTask> rows;
    downloads.Do([&](auto&) { CLocalData::GetInstance().LoadDownloadTasks("7", DOWNLOAD_STATE_FINISHED, rows); });
    CHECK(rows.at(0).fileSize == there + 400'000);
}

TEST_CASE("A full disk is named, before the first byte and in the middle; no download fills it to the last byte")
{
    Downloads downloads;
    SmallDisk disk(Downloads::Folder());
    if (!disk.Resize("size=499m")) {
        MESSAGE("skipped: only root can make a small disk");
        return;
    }
    downloads.files.Set({.size = 450'000'000, .is_slow = true});
    downloads.Add({Downloads::Task(1)});
    CHECK(downloads.Stands(DownloadStatus::DiskFull));
    // At 501m a new download may begin, as the small one further down shows, yet this one is
    // refused: 450000000 of 525336576 bytes would leave only about 75 million free. So 499m tries
    // the check before the size is known, and 501m the one after.
    disk.Resize("size=501m");
    downloads.Do(&CDownloadScheduler::StartDownloadTask);
    CHECK(downloads.Stands(DownloadStatus::DiskFull));
    CHECK(fs::is_empty(Downloads::Folder())); // each try would leave more there
    disk.Resize("size=900m");
    downloads.Do(&CDownloadScheduler::StartDownloadTask);
    REQUIRE(downloads.WaitUntil([](const auto& entries) { return entries.front().done > 0; }));
    // The film needs at least 9000 pieces * 20 ms = 180 seconds, so the disk shrinks while it is
    // being written.
    disk.Resize("size=300m"); // others write there, too
    CHECK(downloads.Stands(DownloadStatus::DiskFull));
    CHECK(fs::space(Downloads::Folder()).available > utility::net::kLeftFree);

    downloads.Do(&CDownloadScheduler::DeleteDownloadTask);
    // Lets the disk thread finish the deletion before the next download comes into the folder.
    Road::On(uthread::DOWNLOAD_DISK, [] {});
    downloads.files.Set({.cut_after = 300'000});
    downloads.Add({Downloads::Task(2)});
    // In the first round there is room to begin, and the server cuts the film after 300000 bytes.
    // In the second the other 1200000 do not fit on a disk of 1m, although the server would now
    // send them all.
    for (const auto& [size, status] :
         {std::pair{"size=501m", DownloadStatus::NetworkFailed}, {"size=1m", DownloadStatus::DiskFull}}) {
        disk.Resize(size);
        downloads.Do(&CDownloadScheduler::StartDownloadTask);
        CHECK(downloads.Stands(status));
        downloads.files.Set({});
    }
    disk.Resize("size=4m"); // twice what it is large
    // Far less room than a new download needs, but this one has begun and its size is known, so it
    // is measured by that.
    downloads.Do(&CDownloadScheduler::StartDownloadTask);
    CHECK((downloads.Result() == Bytes(0, 1'500'000, 1)));
}

TEST_CASE("What the disk does not take says so, the others go first, and it goes on when the viewer has helped")
{
    // Episodes 1 and 3 are waiting and go before 2, which is new. "132": 1 is asked for and turns
    // out too large, then 3 and 2 follow. "32": the missing folder is noticed before the service
    // is asked for 1. "3": neither 1 nor 2 has a file yet, so both need the room for new ones, and
    // only 3 goes.
    const struct {
        const char* name;
        const char* disk;
        const char* folder; // of the first
        DownloadStatus says;
        const char* asked; // the episodes
    } cases[] = {
        {"it is too large", "size=510m", "", DownloadStatus::DiskFull, "132"},
        {"its folder is gone", "size=510m", "gone/", DownloadStatus::FileFailed, "32"},
        {"there is no room for new ones", "size=499m", "", DownloadStatus::DiskFull, "3"},
    };
    for (const auto& row : cases) {
        CAPTURE(row.name);
        Downloads downloads;
        const fs::path folder = Downloads::Folder();
        SmallDisk disk(folder);
        if (!disk.Resize(row.disk)) {
            MESSAGE("skipped: only root can make a small disk");
            return;
        }
        // A plain file in the folder's place, so nothing can be created below it until it is
        // removed.
        std::ofstream(folder / "gone") << "no folder";
        DownloadTask first = Downloads::Task(1, DOWNLOAD_STATE_WAITING);
        // An empty path marks a download that has not yet chosen its file.
        first.localPath = *row.folder ? folder / row.folder / "1.mkv" : fs::path();
        DownloadTask begun = Downloads::Task(3, DOWNLOAD_STATE_WAITING);
        begun.localPath = folder / "3.mkv";
        downloads.files.Set({.is_slow = true});
        Road::Get().Weather(R"({"path":"/films/lantern-tide/1.*","location":")" + downloads.files.server.Url("/large") +
                            R"("})");
        downloads.Add({first, Downloads::Task(2), begun});

        const auto says = [&](const auto& entries) {
            return std::ranges::any_of(
                entries, [&](const auto& entry) { return entry.task.sort == 1 && entry.status == row.says; });
        };
        CHECK(downloads.WaitUntil([&](const auto& entries) {
            return says(entries) && std::ranges::count(entries, DownloadStatus::Running, &DownloadProgress::status) > 0;
        }));
        // Then only the disk is asked, again and again.
        for (int round = 0; round < 3; ++round) {
            CHECK(downloads.WaitUntil([&](const auto& entries) {
                return says(entries) &&
                       std::ranges::count(entries, DownloadStatus::Running, &DownloadProgress::status) == 0;
            }));
            // The string must not grow from round to round: LoadDownloadTask gives the refused one
            // another try, which has to fail at the disk and not cost the service a request.
            CHECK(Downloads::Asked() == row.asked);
            downloads.Do([](CDownloadScheduler& scheduler) { scheduler.LoadDownloadTask(); }); // as a look at the list
        }

        disk.Resize("size=900m");
        fs::remove(folder / "gone");
        downloads.Do([](CDownloadScheduler& scheduler) { scheduler.LoadDownloadTask(); });
        // Waits for the first million only, as all 450000000 bytes would take longer at this speed
        // than WaitUntil allows.
        CHECK(downloads.WaitUntil([](const auto& entries) {
            return std::ranges::any_of(
                entries, [](const auto& entry) { return entry.task.sort == 1 && entry.done > 1'000'000; });
        }));
    }
}

TEST_CASE("While there is no room for a new one, a begun one that has failed has its turns")
{
    Downloads downloads;
    SmallDisk disk(Downloads::Folder());
    if (!disk.Resize("size=400m")) {
        MESSAGE("skipped: only root can make a small disk");
        return;
    }
    DownloadTask begun = Downloads::Task(2, DOWNLOAD_STATE_WAITING);
    begun.localPath = Downloads::Folder() / "2.mkv";
    Road::Get().Weather(R"({"path":"/films/*","times":1,"status":503})");
    downloads.Add({Downloads::Task(1), begun});
    // 400m is too little for the new episode 1, so that one stays. The list shrinks to one only if
    // episode 2, which has its file already, is tried again after the 503.
    CHECK(downloads.WaitUntil([](const auto& entries) { return entries.size() == 1; }));
}

TEST_CASE("A film is called downloaded once its disk has it for good, and a minute later that is tried again")
{
    for (const char* failing : {"1.mkv.zqdownload", ""}) { // its bytes, its name
        CAPTURE(failing);
        Downloads downloads;
        DownloadTask task = Downloads::Task(1, DOWNLOAD_STATE_DOWNLOADING);
        task.downloadUrl = downloads.files.server.Url("/film");
        task.localPath = Downloads::Folder() / "1.mkv";
        task.etag = "1";
        fs::create_directories(Downloads::Folder());
        // All bytes are there from the start, so a failure can only come from the steps that make
        // them last.
        std::ofstream(task.localPath + ".zqdownload") << Bytes(0, 1'500'000, 1);
        struct stat status = {};
        // With the empty name this is the folder itself, which holds the film's name; with the
        // other it is the file with its bytes.
        REQUIRE(stat((Downloads::Folder() / failing).c_str(), &status) == 0);
        failing_file = status.st_ino;
        downloads.Add({task});
        CHECK(downloads.Stands(DownloadStatus::FileFailed));
        failing_file = 0;
        // The first round asks for another try at once. The second leaves it to the scheduler's
        // own minute, for which the 90 seconds of WaitUntil are enough.
        if (*failing) // one of them waits for the minute
            downloads.Do([](CDownloadScheduler& scheduler) { scheduler.LoadDownloadTask(); });
        CHECK((downloads.Result() == Bytes(0, 1'500'000, 1)));
    }
}

TEST_CASE("Half a film is not called whole when another disk has come to its path meanwhile")
{
    Downloads downloads;
    downloads.files.Set({.size = 4'000'000, .is_slow = true});
    downloads.Add({Downloads::Task(1)});
    REQUIRE(downloads.WaitUntil([](const auto& entries) { return entries.front().done > 0; }));
    const fs::path file = fs::directory_iterator(Downloads::Folder())->path();
    // The open file moves along and goes on growing in the other folder, while its old path gets a
    // different file with only the first 2000000 of 4000000 bytes. Writing without an error is
    // thus no proof that the path holds the whole film.
    fs::rename(Downloads::Folder(), std::string(std::getenv("HOME")) + "/pulled");
    fs::create_directories(Downloads::Folder());
    std::ofstream(file) << Bytes(0, 2'000'000, 1);
    CHECK(downloads.Stands(DownloadStatus::FileFailed));
    downloads.Do([](CDownloadScheduler& scheduler) { scheduler.LoadDownloadTask(); });
    CHECK((downloads.Result() == Bytes(0, 4'000'000, 1)));
}

TEST_CASE("A download that could not be noted says so, and lets the others go first")
{
    Downloads downloads;
    const std::wstring database = utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db";
    // Refuses to store a path for episode 1 and lets other updates and rows pass, so only this one
    // download cannot be noted.
    Sql(database, "CREATE TRIGGER full BEFORE UPDATE ON download WHEN NEW.SORT=1 AND NEW.LOCAL_PATH<>'' "
                  "BEGIN SELECT RAISE(ABORT, 'full'); END");
    downloads.files.Set({.size = 10'000'000, .is_slow = true});
    downloads.Add({Downloads::Task(1), Downloads::Task(2)});
    CHECK(downloads.WaitUntil([](const auto& entries) {
        return std::ranges::count(entries, DownloadStatus::FileFailed, &DownloadProgress::status) == 1 &&
               std::ranges::count(entries, DownloadStatus::Running, &DownloadProgress::status) == 1;
    }));
    // No start follows: with the trigger gone, the first has to come back by itself.
    Sql(database, "DROP TRIGGER full");
    downloads.files.Set({});
    CHECK(downloads.WaitUntil([](const auto& entries) { return entries.empty(); }));
}

TEST_CASE("Who goes first; a deleted task leaves no file, and the next one follows")
{
    Downloads downloads;
    downloads.files.Set({.size = 400'000'000, .is_slow = true});
    // Given in another order than they are to run: 3 is DOWNLOADING and goes first, then 4, which
    // is WAITING, then the new 2. The paused 1 has to stay where it is.
    downloads.Add({Downloads::Task(1, DOWNLOAD_STATE_PAUSED), Downloads::Task(2),
                   Downloads::Task(3, DOWNLOAD_STATE_DOWNLOADING), Downloads::Task(4, DOWNLOAD_STATE_WAITING)});
    for (const int episode : {3, 4, 2}) {
        // Found in one step on the UI thread and used in the next, which works because a std::list
        // does not move its elements.
        const DownloadProgress* running = nullptr;
        REQUIRE(downloads.WaitUntil([&](const auto& entries) {
            for (const DownloadProgress& entry : entries)
                running = entry.done > 0 ? &entry : running;
            return running != nullptr;
        }));
        downloads.Do([&](CDownloadScheduler& scheduler) {
            CHECK(running->task.sort == episode);
            scheduler.DeleteDownloadTask(const_cast<DownloadProgress&>(*running));
        });
    }
    // The files are removed after the entries, on other threads, so the folder can only be judged
    // once these have caught up.
    Road::On(uthread::DOWNLOAD_DISK, [] {});
    Road::On(uthread::VIDEO_DOWNLOAD, [] {});
    CHECK(fs::is_empty(Downloads::Folder()));
    CHECK(downloads.Stands(DownloadStatus::Paused));

    downloads.Do([&](auto&) { downloads.viewer.is_vip = false; });
    downloads.Do(&CDownloadScheduler::StartDownloadTask);
    CHECK(downloads.Stands(DownloadStatus::NeedsVip));
}

TEST_CASE("A file that two viewers have stays until the second deletes it")
{
    Downloads downloads;
    DownloadTask mine = Downloads::Task(1, DOWNLOAD_STATE_FINISHED);
    mine.localPath = Downloads::Folder() / "shared.mkv";
    // The same path under another uid. Deleting the first row must leave the file, as the second
    // still names it.
    DownloadTask theirs = mine;
    theirs.uid = "8";
    fs::create_directories(Downloads::Folder());
    std::ofstream(mine.localPath) << "film";
    downloads.Add({mine, theirs});
    for (const auto& [task, stays] : {std::pair{mine, true}, {theirs, false}}) {
        // The init capture is there because not every compiler lets a lambda capture a structured
        // binding by its name.
        downloads.Do([&task = task](auto&) { download::DeleteTask(task); });
        Road::On(uthread::DOWNLOAD_DISK, [] {});
        CHECK(fs::exists(mine.localPath) == stays);
    }
}

TEST_CASE("What is deleted goes at once, its files behind it; what comes anew meanwhile keeps its bytes")
{
    Downloads downloads;
    downloads.files.Set({.is_slow = true});
    downloads.Add({Downloads::Task(1)});
    downloads.Result();
    const SlowFolder folder(Downloads::Folder(), 100ms);
    downloads.files.Set({.version = 2});
    // One single step on the UI thread, so the same episode is deleted, added and loaded again
    // while the slow folder may still hold the old film. A late removal must not hit the new file.
    downloads.Do([](CDownloadScheduler& scheduler) {
        std::vector<DownloadTask> rows;
        CLocalData::GetInstance().LoadDownloadTasks("7", DOWNLOAD_STATE_FINISHED, rows);
        download::DeleteTask(rows.at(0));
        CLocalData::GetInstance().LoadDownloadTasks("7", DOWNLOAD_STATE_FINISHED, rows);
        CHECK(rows.empty());
        scheduler.LoadDownloadTask();
        CHECK(scheduler.GetEntries().empty());
        CHECK(download::AddTask(Downloads::Task(1)));
        // The same task a second time is refused while the first is in the list.
        CHECK_FALSE(download::AddTask(Downloads::Task(1)));
        scheduler.LoadDownloadTask();
    });
    // Version 2 shows that the old film was not taken for the new one, and the single file in
    // Result that it was removed.
    CHECK((downloads.Result() == Bytes(0, 1'500'000, 2)));
    downloads.Do([](auto&) {
        std::vector<DownloadTask> rows;
        CLocalData::GetInstance().LoadDownloadTasks("7", DOWNLOAD_STATE_FINISHED, rows);
        CHECK(rows.size() == 1);
    });
}

TEST_CASE("A deletion that the end of the client cut short is taken up at the next start")
{
    Downloads downloads;
    DownloadTask task = Downloads::Task(1, DOWNLOAD_STATE_DELETED); // as it stands until the files have gone
    task.localPath = Downloads::Folder() / "1.mkv";
    fs::create_directories(Downloads::Folder());
    std::ofstream(task.localPath) << "film";
    // Loading the queue, which Add does at its end, plays the next start here.
    downloads.Add({task});
    CHECK(downloads.WaitUntil([](const auto& entries) {
        std::vector<DownloadTask> rows;
        CLocalData::GetInstance().LoadDownloadTasksNotState("7", rows);
        return rows.empty() && entries.empty() && fs::is_empty(Downloads::Folder());
    }));
}

TEST_CASE("An address gives a file its extension and nothing else")
{
    const std::string name = download::MakeFileName(Downloads::Task(1), "https://a.b/c.mp4");
    // 32 characters are the bare name: this address has no query and adds nothing. The next has
    // one and adds .mp4, and the dot in its t=1.5 does not count.
    CHECK(name.size() == 32);
    CHECK(download::MakeFileName(Downloads::Task(1), "https://a.b/c.mp4?t=1.5") == name + ".mp4");
    // None of this may get into a file name: a way up to other folders, a backslash, a line break,
    // or a dot that stands only in the query.
    for (const char* address : {"https://a.b/../../x?t", "https://a/c.d\\e?t", "https://a/c.\n?t", "https://a/c?t.x"})
        CHECK(download::MakeFileName(Downloads::Task(1), address) == name);
    // Whatever the length of the unusable sign, here 0, 3 or 25 characters, the result has to be
    // an empty address rather than a broken one.
    for (const char* sign : {"", "abc", "0123456789012345678901234"})
        CHECK(download::ReadAddress(std::string(R"({"code":"0000","data":{"m3u8":{"url":"AAAA/w=="},"newSign":")") +
                                    sign + "\"}}")
                  .empty());
}
