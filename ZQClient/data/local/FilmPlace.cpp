#include "ZQClient/data/local/FilmPlace.h"

#include <cstdlib>
#include <utility>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/data/local/LocalData.h"
#include "utility/Time.h"

using utility::time::GetTickCountInMS;

namespace {

constexpr std::uint64_t kLongStandMs = 30'000;
constexpr int kSavesUntilTheirs = 36; // some three minutes of watching
constexpr int kSamePlace = 3;         // seconds

WatchHistory& History()
{
    return CLocalData::GetInstance().GetWatchHistory();
}

bool IsSame(const FilmPlace::Record& place, const FilmPlace::Record& other)
{
    return place.contentEpisodeId == other.contentEpisodeId && std::abs(place.progress - other.progress) <= kSamePlace;
}

} // namespace

void FilmPlace::Begin()
{
    *this = {};
    viewer_ = GetOwner();
    watched_at_ = GetTickCountInMS();
}

void FilmPlace::Moved()
{
    watched_at_ = GetTickCountInMS();
    has_moved_ = true;
}

void FilmPlace::Stepped()
{
    if (!HasStoodLong())
        watched_at_ = GetTickCountInMS();
    has_moved_ = true;
}

bool FilmPlace::HasStoodLong() const
{
    return GetTickCountInMS() - watched_at_ >= kLongStandMs;
}

// Who signs in where strangers may watch no further may do so to go on from their own place.
bool FilmPlace::HasNewViewer(bool after_trial) const
{
    return after_trial && viewer_.empty() && IsViewerSignedIn();
}

bool FilmPlace::MayBeOld(bool after_trial) const
{
    return HasStoodLong() || HasNewViewer(after_trial);
}

const FilmPlace::Record* FilmPlace::FindNewer(const Record& here, bool after_trial) const
{
    const Record* place = History().Find(here.contentId);
    if (!place || IsSame(*place, here))
        return nullptr;
    const bool is_newer =
        HasNewViewer(after_trial) ? WatchHistory::IsAhead(*place, here) : WatchHistory::IsNewer(*place, watched_at_);
    return is_newer ? place : nullptr;
}

void FilmPlace::Save(Record here)
{
    const Record* before = History().Find(here.contentId);
    if (viewer_.empty() && IsViewerSignedIn() && History().IsKnown()) { // somebody has signed in over the film
        if (before && WatchHistory::IsAhead(*before, here) && ++saves_over_theirs_ <= kSavesUntilTheirs)
            return; // perhaps to go on there: it is theirs only when they stay with it
        viewer_ = GetOwner();
    }
    if (viewer_.empty() && history::IsSyncDue())
        history::Sync([](const std::string&) {}); // the service did not answer when they signed in

    if (std::exchange(has_moved_, false) || !before) {
        here.uid = viewer_;
        return History().PutPlace(std::move(here), watched_at_);
    }
    Record same = *before;
    same.rate = here.rate; // it can be chosen in a pause, too
    History().Put(std::move(same));
}
