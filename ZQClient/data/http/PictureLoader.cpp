#include "ZQClient/data/http/PictureLoader.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <limits>
#include <tuple>

#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/pingback/Pingback.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/render/PictureDecoder.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/Time.h"
#include "utility/Url.h"

using namespace std::chrono_literals;

namespace {

using utility::fs::FileSystem;

constexpr int kAtOnce = 6; // two for each of the threads, so that none waits for the UI thread
constexpr int kTries = 6;
constexpr int kTriesOfRefused = 2;
constexpr auto kBeforeNextPictureTry = 100ms;
constexpr std::uint64_t kRest = 30'000;   // milliseconds
constexpr std::uint64_t kSlowTry = 2'500; // no other follows it at once: that would hold up the others
constexpr std::uint64_t kShortestPause = 1000;
constexpr std::uint64_t kLongestPause = 15'000;

void ReportFailure(const std::string& url)
{
    PingbackErrorsEvent event;
    event.errorsType = "图片下载失败";
    event.errors = url;
    event.errorTime = std::to_string(utility::time::GetCurrentTimestampInMS());
    pingback::SendErrors(event);
}

void Remove(const std::wstring& path)
{
    std::error_code ignored;
    std::filesystem::remove(utility::string::ws2s(path), ignored);
}

} // namespace

PictureLoader& GetPictureLoader()
{
    static PictureLoader& loader = []() -> PictureLoader& {
        ui::SetPictureRepair([](const std::wstring& file, auto done) { GetPictureLoader().Replace(file, done); });
        return *new PictureLoader;
    }();
    return loader;
}

std::wstring PictureCachePath(const std::string& url, const std::string& size_mark, const std::wstring& folder)
{
    const std::string extension = FileSystem::get_url_file_ext(url.substr(0, url.find('?')));
    const bool is_plain = !extension.empty() && std::ranges::all_of(extension, [](unsigned char character) {
        return std::isalnum(character) != 0;
    });
    if (!is_plain)
        return {};
    const std::string name = utility::encrypt::md5::GetMD5(url) + size_mark + "." + extension;
    return (folder.empty() ? FileSystem::get_album_cache_dir() : folder) + utility::string::s2ws(name);
}

bool PictureLoader::Picture::IsForgotten() const
{
    return std::ranges::all_of(waiting, [](const Wish& wish) { return nbase::IsExpired(wish.callback); });
}

int PictureLoader::Picture::GetDistance() const
{
    int nearest = std::numeric_limits<int>::max();
    for (const Wish& wish : waiting)
        if (!nbase::IsExpired(wish.callback))
            nearest = std::min(nearest, wish.distance ? wish.distance() : 0);
    return nearest;
}

void PictureLoader::Load(const std::string& url, const std::wstring& path, Callback callback, Distance distance)
{
    if (url.empty() || path.empty())
        return callback(false);
    if (sources_.contains(path) && FileSystem::path_file_exists(path)) // the system still knows that
        return callback(true);
    if (IsResting(path))
        return callback(false);

    const auto [picture, is_new] = wanted_.try_emplace(path, Picture{url});
    picture->second.waiting.push_back({std::move(callback), std::move(distance)});
    if (!is_new)
        return;
    if (missing_.contains(path))
        picture->second.failures = kTries - 1;
    LookFor(path);
}

// An earlier run may have left it. A page of such files takes a slow disk a while.
void PictureLoader::LookFor(const std::wstring& path)
{
    const auto look = [path] {
        const std::string file = utility::string::ws2s(path);
        const bool is_there = FileSystem::path_file_exists(path) && ui::ReadPictureHeader(file).width > 0;
        if (!is_there) {
            Remove(path);
            std::error_code ignored; // the download fails then
            std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
        }
        return is_there;
    };
    uthread::AskThread(uthread::BANNER_IMAGE, look, [this, path](bool is_there) {
        if (is_there)
            return Finish(path, true);
        queue_.push_back(path);
        FetchNext();
    });
}

void PictureLoader::Replace(const std::wstring& path, Callback callback)
{
    const auto found = sources_.find(path);
    if (found == sources_.end())
        return callback(false);
    Source& source = found->second;
    Remove(path);
    if (std::exchange(source.was_replaced, true) && !wanted_.contains(path))
        Rest(path);
    Load(source.url, path, std::move(callback));
}

void PictureLoader::Rest(const std::wstring& path)
{
    resting_[path] = utility::time::GetTickCountInMS() + kRest;
}

bool PictureLoader::IsResting(const std::wstring& path) const
{
    const auto rest = resting_.find(path);
    return rest != resting_.end() && utility::time::GetTickCountInMS() < rest->second;
}

// A server that never answers keeps a thread for ten seconds with each picture. So those that have done it, and those
// of a server that has brought none yet while others have, go aside: one at a time, on a thread of their own.
bool PictureLoader::GoesAside(const std::wstring& path) const
{
    return silent_.contains(path) ||
           (!servers_.empty() && !servers_.contains(utility::url::ServerOf(wanted_.at(path).url)));
}

bool PictureLoader::MustWait(const std::wstring& path) const
{
    return GoesAside(path) ? fetching_aside_ > 0 : fetching_ >= kAtOnce;
}

void PictureLoader::FetchNext()
{
    std::erase_if(
        queue_, [this](const std::wstring& path) { return wanted_.at(path).IsForgotten() && wanted_.erase(path) > 0; });
    while (!queue_.empty()) {
        const auto next = std::ranges::min_element(queue_, {}, [this](const auto& path) {
            const Picture& picture = wanted_.at(path);
            // Those aside take turns by server: all that a dead one has would hold up a new one for minutes.
            const std::uint64_t last_kept = GoesAside(path) ? kept_by_[utility::url::ServerOf(picture.url)] : 0;
            return std::tuple(MustWait(path), last_kept, picture.GetDistance());
        });
        const std::wstring path = *next;
        if (MustWait(path))
            return;
        queue_.erase(next);
        Picture& picture = wanted_.at(path);
        picture.try_began = utility::time::GetTickCountInMS();
        picture.is_aside = GoesAside(path);
        ++(picture.is_aside ? fetching_aside_ : fetching_);
        CDataCenter::GetInstance().DownloadPosterImage(
            picture.url, path,
            [this, path](bool ok, std::int64_t size, const auto&, const auto&) {
                OnFetched(path, ok, !ok && size > 0);
            },
            picture.is_aside);
    }
}

void PictureLoader::OnFetched(const std::wstring& path, bool ok, bool was_refused)
{
    Picture& picture = wanted_.at(path);
    --(picture.is_aside ? fetching_aside_ : fetching_);
    if (ok)
        servers_.insert(utility::url::ServerOf(picture.url));
    const bool was_slow = utility::time::GetTickCountInMS() - picture.try_began > kSlowTry;
    if (!ok && was_slow) {
        silent_.insert(path);
        kept_by_[utility::url::ServerOf(picture.url)] = utility::time::GetTickCountInMS();
    }
    if (ok && picture.is_aside)
        silent_.clear(); // it may have been the line
    if (!ok && missing_.insert(path).second) {
        ReportFailure(picture.url);
        between_probes_.Reset(); // the viewer waits for this one, however long others have been missing
        next_probe_ = 0;
    }
    const bool is_back = ok && std::exchange(is_cut_off_, false);
    if (ok || was_slow || ++picture.failures >= (was_refused ? kTriesOfRefused : kTries)) {
        if (was_refused)
            Rest(path);
        Finish(path, ok);
        is_cut_off_ = is_cut_off_ || (!ok && !was_refused);
    } else {
        auto try_again = [this, path] {
            queue_.push_back(path);
            FetchNext();
        };
        nbase::PostDelayedTaskToThread(uthread::UI, try_again, kBeforeNextPictureTry);
    }
    FetchNext();
    if (is_back) {
        between_probes_.Reset();
        TryLate();
    }
}

void PictureLoader::Finish(const std::wstring& path, bool ok)
{
    if (ok) {
        sources_.try_emplace(path, Source{wanted_.at(path).url});
        missing_.erase(path);
    }
    const std::vector<Wish> waiting = std::move(wanted_.at(path).waiting);
    wanted_.erase(path); // a callback may ask for it again
    for (const Wish& wish : waiting)
        wish.callback(ok);
}

void PictureLoader::TryLater(std::function<void()> ask, int times_missed)
{
    const std::uint64_t pause = std::min(kShortestPause << std::min(times_missed, 10), kLongestPause);
    const auto place = std::ranges::lower_bound(late_, times_missed, {}, &LateTry::times_missed);
    late_.insert(place, {std::move(ask), times_missed, utility::time::GetTickCountInMS() + pause});
    ScheduleLate();
}

void PictureLoader::ScheduleLate()
{
    next_late_.Cancel();
    if (late_.empty())
        return;
    const std::uint64_t now = utility::time::GetTickCountInMS();
    const std::uint64_t due = std::ranges::min(late_, {}, &LateTry::due).due;
    const std::uint64_t next = std::max({now, due, is_cut_off_ ? next_probe_ : 0});
    nbase::PostDelayedTaskToThread(uthread::UI, next_late_.ToWeakCallback([this] { TryLate(); }),
                                   std::chrono::milliseconds(next - now));
}

void PictureLoader::TryLate()
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    bool is_enough = false;
    for (LateTry& late : std::exchange(late_, {})) {
        if (nbase::IsExpired(late.ask))
            continue;
        if (late.due > now || is_enough) {
            late_.push_back(std::move(late));
            continue;
        }
        late.ask();
        is_enough = is_cut_off_;
    }
    if (is_enough)
        next_probe_ = now + between_probes_.Next().count();
    ScheduleLate();
}
