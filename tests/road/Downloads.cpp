/*
 * Runs real downloads against the service that Road keeps, and judges them by the files on disk,
 * the callbacks and the requests the service noted. Loader and cards are used on the UI thread
 * through Road::OnUi, while the test thread waits in WaitFor or on a promise. Weather makes chosen
 * paths fail, stall or lie; ClearWeather ends that and wipes the notes, so request counts start
 * anew. Cached pictures outlive a case, which is why the posters have names of their own. The last
 * case sets the client to quitting and must stay last.
 */
#include <doctest/doctest.h>

#include <array>
#include <deque>
#include <filesystem>
#include <fstream>

#include <boost/asio/ip/tcp.hpp>

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "tests/road/Road.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace json = boost::json;
using utility::fs::FileSystem;

namespace {

// The length is given because the bytes contain zeros, at which a plain C string would end.
const std::string kPngHeader("\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1", 24);

// A picture of the service, and its address without the host, as the service notes it.
struct Poster {
    std::string url;
    std::string path;

    explicit Poster(const std::string& name, std::size_t size = 5000) : path("/files/" + name)
    {
        const auto& service = Road::Get().service;
        // The header counts towards the size: 24 + 5000 bytes are cut back to 5000. The temporary
        // stream closes the file here, before anyone can ask for it.
        std::ofstream(service.Folder() / "files" / name) << (kPngHeader + std::string(size, 'p')).substr(0, size);
        url = "https://" + service.Host() + path;
    }

    std::size_t TimesAsked() const { return Road::Get().Noted(path).size(); }
};

struct Owner : nbase::SupportWeakCallback {};

// Fits only files of Poster's default size.
bool IsWhole(const std::wstring& path)
{
    return FileSystem::get_file_size(path) == 5000;
}

std::size_t FilesIn(const std::wstring& folder)
{
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

// Cards whose pictures may be missing, and a server that takes connections and never answers.
class Cards {
public:
    // The cards are made on the UI thread and go there too, before the counter that their
    // callbacks raise is destroyed.
    ~Cards()
    {
        Road::OnUi([&] { cards_.clear(); });
    }

    void Want(const std::string& url)
    {
        Road::OnUi(
            [&] { cards_.emplace_back().Load(url, PictureCachePath(url), [&](const std::wstring&) { ++shown; }); });
    }

    std::string SilentServer() const { return "https://127.0.0.1:" + std::to_string(silent_.local_endpoint().port()); }

    // Raised by callbacks while the test thread reads it in WaitFor, hence atomic.
    std::atomic<int> shown = 0;

private:
    boost::asio::io_context context_;
    // Port 0 lets the system pick a free one. The socket listens but nothing calls accept: the
    // system completes the connection, and the client then waits for an answer that doesn't come.
    // It needs context_, which is therefore declared before it.
    boost::asio::ip::tcp::acceptor silent_{context_, {boost::asio::ip::make_address("127.0.0.1"), 0}};
    // Adding at the end of a deque leaves the earlier cards where they are, while a vector would
    // have to move them as it grows, in the middle of their loading.
    std::deque<CWantedPicture> cards_;
};

template <class Done>
void WaitFor(Done done)
{
    // Up to 1000 rounds of 10 ms, so about ten seconds; after that the check fails instead of the
    // run hanging.
    for (int waited = 0; !done() && waited < 1000; ++waited)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(done());
}

} // namespace

TEST_CASE("a picture's file is named after its address")
{
    const std::wstring folder = FileSystem::get_album_cache_dir();
    // The name is pinned as it is: if it were derived differently, pictures cached by earlier runs
    // would no longer be found.
    CHECK(PictureCachePath("https://a/b.jpg") == folder + L"5EB5178598287696DFCDC03FBB58E07A.jpg");
    CHECK(PictureCachePath("https://a/b.jpg", "small", L"/x/").ends_with(L"small.jpg"));
    // The query is cut off before the extension is looked for, otherwise it would be ".2". With no
    // extension, or one with odd characters, the path is empty.
    CHECK(PictureCachePath("https://a/b.png?v=1.2").ends_with(L".png"));
    for (const char* url : {"", "https://a/b", "https://a/b.", "https://a/b.j'pg", "https://a/b.x\\y"})
        CHECK(PictureCachePath(url).empty());
}

TEST_CASE("however many ask for a picture, it is fetched once, and all are told")
{
    const Poster poster("one.jpg");
    const std::wstring path = PictureCachePath(poster.url);
    int told = 0;
    const auto count = [&](bool ok) { told += ok; };
    // All three are asked for within one UI task, and none is answered before it ends.
    Road::OnUi([&] {
        for (int i = 0; i < 3; ++i)
            GetPictureLoader().Load(poster.url + BuildImageThumbnailSuffix("jpg", 10, 10), path, count);
        CHECK(told == 0);
    });
    WaitFor([&] { return told == 3; });
    CHECK(IsWhole(path));
    // Now the file is there, and the callback runs inside Load itself. The address lacks the
    // thumbnail suffix this time, but the path is the same and that is what counts.
    Road::OnUi([&] {
        GetPictureLoader().Load(poster.url, path, count);
        CHECK(told == 4);
    });
    CHECK(poster.TimesAsked() == 1);
}

TEST_CASE("a picture that breaks off leaves nothing behind and is tried again")
{
    const Poster poster("half.jpg");
    const std::wstring path = PictureCachePath(poster.url);
    // The first two answers stop halfway and the third is whole, hence three requests for a single
    // Load.
    Road::Get().Weather(R"({"path":")" + poster.path + R"(","times":2,"part":0.5})");
    const std::size_t files = FilesIn(FileSystem::get_album_cache_dir());
    std::atomic<bool> told = false;
    Road::OnUi([&] { GetPictureLoader().Load(poster.url, path, [&](bool ok) { told = ok && IsWhole(path); }); });
    WaitFor([&] { return told.load(); });
    CHECK(poster.TimesAsked() == 3);
    // One more file than before is the picture itself, so no partial file of the failed tries is
    // left.
    CHECK(FilesIn(FileSystem::get_album_cache_dir()) == files + 1);
}

TEST_CASE("what did not come is asked for again by itself, and at once by who asks anew")
{
    const Poster poster("late.jpg");
    const std::wstring path = PictureCachePath(poster.url);
    Road::Get().Weather(R"({"path":")" + poster.path + R"(","times":9,"part":0})");
    std::atomic<int> refused = 0;
    for (int i = 1; i <= 2; ++i) {
        Road::OnUi([&] { GetPictureLoader().Load(poster.url, path, [&](bool ok) { refused += !ok; }); });
        // The second Load must wait for the first refusal, or it would merely join the one under
        // way.
        WaitFor([&] { return refused == i; });
    }
    // Seven requests for two refusals: the loader repeats a failed request by itself before it
    // gives up.
    CHECK(poster.TimesAsked() == 7);

    std::atomic<bool> shown = false;
    // An optional, so that the card can be both made and destroyed on the UI thread.
    std::optional<CWantedPicture> wanted;
    Road::OnUi([&] {
        wanted.emplace();
        for (int i = 0; i < 3; ++i)
            wanted->Load(poster.url, path, [&](const std::wstring& file) { shown = file == path && IsWhole(path); });
    });
    WaitFor([&] { return shown.load(); });
    // Nine requests fail, seven of them above, so the card's third brings the file. Asking three
    // times for the same picture adds no requests.
    CHECK(poster.TimesAsked() == 10);
    Road::OnUi([&] { wanted.reset(); });
}

TEST_CASE("while no picture comes one is asked for in place of all; when it comes the others follow")
{
    constexpr int kPictures = 12;
    Road::Get().Weather(R"({"path":"/files/cut*","part":0})");
    const auto count = [] { return Road::Get().Noted("/files/cut*").size(); };
    std::atomic<int> shown = 0;
    std::array<CWantedPicture, kPictures> wanted;
    Road::OnUi([&] {
        for (int i = 0; i < kPictures; ++i) {
            const Poster poster("cut" + std::to_string(i) + ".jpg");
            wanted.at(i).Load(poster.url, PictureCachePath(poster.url), [&](const std::wstring&) { ++shown; });
        }
    });
    // Each picture is tried six times before it is given up: 72 requests in all.
    constexpr std::size_t kFirstTries = 6 * kPictures;
    WaitFor([&] { return count() >= kFirstTries; });
    std::this_thread::sleep_for(std::chrono::seconds(5));
    CHECK(count() > kFirstTries);
    // In five seconds some requests are added, but fewer than 12. Had every picture been asked for
    // again, there would be at least 84.
    CHECK(count() < kFirstTries + kPictures);
    Road::Get().ClearWeather();
    WaitFor([&] { return shown == kPictures; });
    CHECK(Road::Get().Noted("/files/cut*").size() == kPictures); // the notes are gone with the weather
    // Destroys the loading state on the UI thread while the counter captured by the callbacks
    // still exists.
    Road::OnUi([&] { wanted = {}; });
}

TEST_CASE("pictures that are missing for good hold up none that can come")
{
    Cards cards;
    const std::string server = "https://" + Road::Get().service.Host();
    // Rules left by earlier cases would otherwise hit these paths too.
    Road::Get().ClearWeather();
    std::string name = "wanted";
    SUBCASE("because they are not there, after a short cut")
    {
        for (int i = 0; i < 20; ++i)
            cards.Want(server + "/files/none" + std::to_string(i) + ".jpg");
        std::this_thread::sleep_for(std::chrono::seconds(4));
        Road::Get().Weather(R"({"path":"/files/wanted*","part":0})");
    }
    SUBCASE("because their server never answers")
    {
        // doctest runs the case anew for each subcase. Other names are needed, as the pictures of
        // the first run are in the cache and would be shown at once.
        name = "more";
        for (int i = 0; i < 3; ++i)
            cards.Want(cards.SilentServer() + "/" + std::to_string(i) + ".jpg");
        std::this_thread::sleep_for(std::chrono::seconds(12)); // by then they are asked for again
    }
    // Good pictures alternate with ones that can't come, so that the good ones have to get past
    // the others in the queue. Only the good ones ever raise the counter, which makes 20 the goal.
    for (int i = 0; i < 20; ++i) {
        cards.Want(Poster(name + std::to_string(i) + ".jpg").url);
        cards.Want(cards.SilentServer() + "/beside" + std::to_string(i) + ".jpg");
    }
    std::this_thread::sleep_for(std::chrono::seconds(2));
    Road::Get().ClearWeather();
    const auto back = std::chrono::steady_clock::now();
    WaitFor([&] { return cards.shown == 20; });
    // Stricter than the ten seconds of WaitFor: a queue that sat out the timeouts of the silent
    // server would be too late.
    CHECK(std::chrono::steady_clock::now() - back < std::chrono::seconds(4));
}

TEST_CASE("a server that is new, and lacks a picture, does not wait for all pictures of a dead one")
{
    Cards cards;
    Road::Get().ClearWeather();
    cards.Want(Poster("known.jpg").url); // what has brought none is dead only where others bring some
    WaitFor([&] { return cards.shown == 1; });
    for (int i = 0; i < 5; ++i)
        cards.Want(cards.SilentServer() + "/" + std::to_string(i) + ".jpg");
    std::this_thread::sleep_for(std::chrono::seconds(3));

    const std::string& host = Road::Get().service.Host();
    // The same service under another name, with the port kept from its colon on. To the loader it
    // is a server it has not met.
    const std::string new_server = "https://localhost" + host.substr(host.find(':'));
    // The new server's first request finds nothing, yet that must not make it count as dead: the
    // two pictures after it have to come.
    cards.Want(new_server + "/files/lacking.jpg");
    for (const char* name : {"new0.jpg", "new1.jpg"})
        cards.Want(new_server + Poster(name).path);
    WaitFor([&] { return cards.shown == 3; });
}

TEST_CASE("what is no picture is neither kept nor trusted")
{
    // Turns a call with a callback into a plain result by blocking the test thread. The callback
    // has to come exactly once, since a promise can't be set twice.
    const auto ask = [](const std::function<void(PictureLoader::Callback)>& call) {
        std::promise<bool> ok;
        Road::OnUi([&] { call([&](bool result) { ok.set_value(result); }); });
        return ok.get_future().get();
    };
    const auto load = [&](const Poster& poster) {
        return ask([&](auto done) { GetPictureLoader().Load(poster.url, PictureCachePath(poster.url), done); });
    };
    const auto replace = [&](const Poster& poster) {
        return ask([&](auto done) { GetPictureLoader().Replace(PictureCachePath(poster.url), done); });
    };

    const Poster page("page.jpg");
    // Only the first answer is the HTML page. The loader sees that it is no picture and asks again
    // within the same Load, which then succeeds.
    Road::Get().Weather(R"({"path":"/files/page.jpg","times":1,"body":"<html>Please wait</html>"})");
    CHECK(load(page));
    CHECK(IsWhole(PictureCachePath(page.url)));

    const Poster left("left.jpg"); // by an earlier run
    // A file that is already in the cache is looked into as well, and fetched if it is no picture.
    FileSystem::save_local_string_file(PictureCachePath(left.url), "<html>");
    CHECK(load(left));
    CHECK(IsWhole(PictureCachePath(left.url)));

    const Poster never("never.jpg");
    Road::Get().Weather(R"({"path":"/files/never.jpg","body":"<html>"})");
    CHECK_FALSE(load(never));
    CHECK_FALSE(load(never)); // it rests
    // Both requests belong to the first Load, which repeats after a wrong body as it did for the
    // page above; the second is refused without asking.
    CHECK(never.TimesAsked() == 2);

    CHECK(replace(left)); // its header is good, the rest does not decode: one more try, and no third
    CHECK_FALSE(replace(left));
    // One request from the Load and one from the first Replace. The second Replace is refused
    // without a request and the file is removed, so it isn't shown again.
    CHECK(left.TimesAsked() == 2);
    CHECK_FALSE(FileSystem::path_file_exists(PictureCachePath(left.url)));

    // It has the same header as the accepted posters and differs only in its size, which is above
    // what the loader takes.
    const Poster huge("huge.jpg", 21 * 1024 * 1024);
    const std::size_t files = FilesIn(FileSystem::get_album_cache_dir());
    CHECK_FALSE(load(huge));
    CHECK(FilesIn(FileSystem::get_album_cache_dir()) == files);
}

TEST_CASE("a picture whose cards are gone is not fetched")
{
    const Poster poster("gone.jpg");
    Road::Get().Weather(R"({"path":"/files/slow*","delay":300})");
    int told = 0;
    auto owner = std::make_unique<Owner>();
    Road::OnUi([&] {
        // Six slow pictures keep the loader busy, so the seventh is still waiting when its owner
        // goes.
        for (int i = 0; i < 6; ++i) {
            const Poster slow("slow" + std::to_string(i) + ".jpg");
            GetPictureLoader().Load(slow.url, PictureCachePath(slow.url), [&](bool) { ++told; });
        }
        // The weak callback dies with its owner, and the loader can tell by it that nobody wants
        // the picture any more.
        GetPictureLoader().Load(poster.url, PictureCachePath(poster.url), owner->ToWeakCallback([&](bool) { ++told; }));
        owner.reset();
    });
    WaitFor([&] { return told == 6; });
    // Lets what is still under way finish; otherwise a late request could be missed by the check.
    Road::Settle();
    CHECK(poster.TimesAsked() == 0);
}

TEST_CASE("what the viewer looks at is fetched first, wherever they scroll")
{
    constexpr int kPictures = 60;
    constexpr int kAtOnce = 6;
    constexpr int kInView = 6;
    Road::Get().ClearWeather();
    // With this delay most pictures are still queued when the view moves.
    Road::Get().Weather(R"({"path":"/files/row*","delay":100})");
    std::vector<Poster> posters;
    for (int i = 0; i < kPictures; ++i)
        posters.emplace_back("row" + std::to_string(i) + ".jpg");
    std::atomic<int> told = 0;
    std::atomic<int> first_in_view = 40;
    Road::OnUi([&] {
        for (int i = 0; i < kPictures; ++i)
            GetPictureLoader().Load(
                posters[i].url, PictureCachePath(posters[i].url), [&](bool) { ++told; },
                [&, i] {
                    // How many rows the picture is from the view, 0 if inside. With the view at
                    // 40, rows 40 to 45 give 0, row 38 gives 2 and row 46 gives 46 - 40 - 6 + 1 =
                    // 1.
                    return std::max({0, first_in_view - i, i - first_in_view - kInView + 1});
                });
    });
    WaitFor([&] { return told >= kAtOnce + kInView; });
    // The loader has to ask for the distances again to notice this. With the old ones it would go
    // on outward from 40 and reach row 10 only after all the rows from 11 to 59.
    first_in_view = 10; // back to what was asked for long ago
    WaitFor([&] { return told == kPictures; });

    std::map<std::string, int> order;
    // The number is the count of paths noted before; emplace keeps the first entry if a path is
    // asked for twice.
    for (const json::value& request : Road::Get().Noted(""))
        order.emplace(request.at("path").as_string(), static_cast<int>(order.size()));
    for (int i = 0; i < kInView; ++i) {
        // Six may be under way before any choice is made, then the six in view must follow: places
        // 0 to 11.
        CHECK(order.at(posters[40 + i].path) < kAtOnce + kInView);
        // Below 30 of 60. Twelve were done before the view moved, and the rest leaves room for
        // what was already under way.
        CHECK(order.at(posters[10 + i].path) < 2 * kAtOnce + 2 * kInView + kAtOnce);
    }
}

TEST_CASE("files come whole or not at all")
{
    const Poster file("text.srt");
    const std::wstring path = FileSystem::get_subtitle_cache_dir() + L"a.srt";
    std::filesystem::create_directories(FileSystem::get_subtitle_cache_dir());
    // One server error must not reach the caller; the download is repeated.
    Road::Get().Weather(R"({"path":"/files/text.srt","times":1,"status":500})");
    std::promise<std::string> key;
    CDataCenter::GetInstance().DownloadSubtitle(file.url, "id", path, [&](bool ok, auto size, auto& id, auto&) {
        CHECK(ok);
        CHECK(size == 5000);
        key.set_value(id);
    });
    CHECK(key.get_future().get() == "id");

    // A missing file and a port where nobody listens both end in the callback with an empty body,
    // so a caller that waits for it isn't left hanging.
    for (const auto& [url, size] : {std::pair{file.url, 5000}, {file.url + "x", 0}, {"https://127.0.0.1:1/a", 0}}) {
        std::promise<std::size_t> got;
        CDataCenter::GetInstance().DownloadFile(url, L"",
                                                [&](auto& body, auto&, auto&) { got.set_value(body.size()); });
        CHECK(got.get_future().get() == size);
    }
}

TEST_CASE("a video goes on where it stopped, and stops when the client quits")
{
    using namespace utility::net;
    const Poster film("film.mkv");
    const std::wstring path = FileSystem::get_appdata_dir() + L"film.mkv";
    // The first 2000 of 5000 bytes are there, as an interrupted download would leave them.
    FileSystem::save_local_string_file(path, std::string(2000, 'p'));
    std::promise<std::int64_t> finished;
    CDataCenter::GetInstance().DownloadVideoFile(
        film.url, path, 2000, [&](auto&, auto&, auto&, DownloadState state, std::int64_t offset, auto...) {
            // The callback comes for other states too, and a promise can be set only once.
            if (state == DownloadState::Finished)
                finished.set_value(offset);
            return DownloadCallbackState::Continue;
        });
    // The offset reported at the end is where this download began, not the size reached.
    CHECK(finished.get_future().get() == 2000);
    CHECK(IsWhole(path));

    const Poster large("large.mkv", 5'000'000);
    Road::Get().Weather(R"({"path":"/files/large.mkv","rate":1000000})");
    std::atomic<int> reports = 0;
    CDataCenter::GetInstance().DownloadLargeFile(large.url, path, [&](auto&&...) {
        ++reports;
        GetAppGlobalState().quitting = true; // never ends again: the last test
        return DownloadCallbackState::Continue;
    });
    std::promise<void> free;
    // The task gets its turn only when the thread is done with the download, so waiting for it
    // shows that quitting has freed the thread.
    nbase::PostTaskToThread(uthread::LARGE_FILE, [&] { free.set_value(); });
    free.get_future().wait();
    // The callback asked to continue, yet no second report came: the quitting flag outranks its
    // answer.
    CHECK(reports == 1);
    CHECK(FileSystem::get_file_size(path) < 2'000'000);
}
