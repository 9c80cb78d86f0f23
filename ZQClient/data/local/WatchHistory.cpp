/*
 * Holds the watched titles in memory, sorted newest first, and lets the table catch up. Put and
 * Replace change the list and hand the difference to Note, which gathers it in unwritten_ and has
 * Write store it on the database thread 200 ms later. Load builds the list anew from unwritten_
 * and the table together, so what is not stored yet is not lost from view. Only unwritten_ is
 * shared between threads, under its mutex. At sign-in FollowViewer sets the signed-out list aside
 * and TakeAlong later merges it into the viewer's.
 */
#include "ZQClient/data/local/WatchHistory.h"

#include <algorithm>
#include <chrono>
#include <unordered_map>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/Rows.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Client.h"
#include "utility/Time.h"

using channel::historyparser::NewerFirst;
using soci::use;
using utility::time::GetTickCountInMS;
using namespace std::chrono_literals;

namespace {

// Sixty days. OnTimeKnown deletes rows that are older.
constexpr std::uint64_t kKept = 60ULL * 24 * 3600 * 1000; // milliseconds
constexpr std::uint64_t kSameTime = 10;                   // milliseconds; two clocks count
constexpr int kComingOut = 1;                             // a series that gets more episodes

// On the service's clock, by which the places of all devices are compared.
std::uint64_t TimeOf(std::uint64_t ticks)
{
    // Takes the age of the tick count off the service's time. With the service at 1000000 and the
    // ticks at 5000, what was noted at 3000 gets 998000.
    return CZQClientEnvManager::GetInstance().GetServerTimestamp() - (GetTickCountInMS() - ticks);
}

void PutInto(WatchHistory::Records& records, WatchHistory::Record record)
{
    // Erasing first keeps one record for each title. The list has to be sorted already for
    // lower_bound. std::move is just a cast here: the record is moved inside insert, after the
    // position has been found.
    std::erase_if(records, [&](const auto& old) { return old.contentId == record.contentId; });
    records.insert(std::ranges::lower_bound(records, record, NewerFirst), std::move(record));
}

} // namespace

WatchHistory::WatchHistory(Database& database) : database_(database)
{
    Load();
}

bool WatchHistory::IsAhead(const Record& place, const Record& of)
{
    // A negative status means that the number of episodes is unknown. Then, as with a series still
    // coming out, nobody counts as having seen it all.
    const bool is_complete = place.resourceStatus >= 0 && place.resourceStatus != kComingOut;
    const bool is_seen =
        is_complete && place.episodeNo >= place.resourceNum && place.progress >= place.totalDuration - kNearEnd;
    // The episode decides first, then the position: episode 3 at 20 is ahead of episode 2 at 1500.
    // In a complete title of 12 episodes, episode 12 at 2590 of 2600 counts as seen and is ahead
    // of nothing.
    return !is_seen && std::pair(place.episodeNo, place.progress) > std::pair(of.episodeNo, of.progress);
}

// ---- The list

const WatchHistory::Record* WatchHistory::Find(const std::string& content_id) const
{
    // The pointer leads into records_ and holds until the list next changes, so callers copy the
    // record before they Put it.
    const auto found = std::ranges::find(records_, content_id, &Record::contentId);
    return found == records_.end() ? nullptr : &*found;
}

const WatchHistory::Record* WatchHistory::FindEpisode(const std::string& episode_id) const
{
    // Otherwise an empty id would match a record that has no episode.
    if (episode_id.empty())
        return nullptr;
    const auto found = std::ranges::find(records_, episode_id, &Record::contentEpisodeId);
    if (found != records_.end())
        return &*found;
    const auto left = left_.find(episode_id);
    return left == left_.end() ? nullptr : &left->second;
}

void WatchHistory::Put(Record record)
{
    if (const Record* before = Find(record.contentId)) {
        // Has to come before PutInto, which erases the record that before points to.
        Leave(*before, record);
        if (record.resourceStatus < 0) { // how many episodes there are is known from the service's list only
            record.resourceStatus = before->resourceStatus;
            record.resourceNum = before->resourceNum;
        }
    }
    Note({{{record.uid, record.contentId}, record}});
    PutInto(records_, std::move(record));
}

void WatchHistory::PutPlace(Record record, std::uint64_t time)
{
    record.timestamp = TimeOf(time);
    // A place of somebody other than the present owner does not enter records_. It is just noted
    // under its own uid and so reaches the table.
    if (record.uid != GetOwner()) {
        if (signed_out_ && record.uid.empty()) // somebody has signed in over the film
            PutInto(*signed_out_, record);
        return Note({{{record.uid, record.contentId}, record}});
    }

    const Record* before = Find(record.contentId);
    // A title in the list is compared by its timestamp. One that is not there is compared by tick
    // count with the last deletion, which is one moment for all titles.
    if (before ? IsNewer(*before, time) : time <= deleted_at_)
        return;
    if (before) // or a wrong clock's time would bring it back
        record.timestamp = std::max(record.timestamp, before->timestamp + 1);
    // The timestamp may rest on a wrong clock so far. The tick count is kept so that OnTimeKnown
    // can work it out again.
    if (!is_time_known_)
        moved_at_[record.contentId] = time;
    Put(std::move(record));
}

// A time that is still to come was a wrong clock's.
bool WatchHistory::IsNewer(const Record& place, std::uint64_t time)
{
    // If the place asked about is from 1000 and it is now 5000, a record of 1010 is not newer, one
    // of 1011 is, and one of 5001 is not.
    return place.timestamp > TimeOf(time) + kSameTime && place.timestamp <= TimeOf(GetTickCountInMS());
}

void WatchHistory::Delete(const std::function<bool(const Record&)>& which)
{
    // FindEpisode looks here too and would still find what was deleted.
    std::erase_if(left_, [&](const auto& place) { return which(place.second); });
    // Works on a copy, because Replace finds the deletions by comparing with records_ as it still
    // is.
    Records kept = records_;
    std::erase_if(kept, which);
    Replace(std::move(kept));
    Write(); // nor does a crash
}

bool WatchHistory::Replace(Records records)
{
    std::unordered_map<std::string, const Record*> before;
    for (const Record& record : records_)
        before.emplace(record.contentId, &record);
    Changes changes;
    for (const Record& record : records) {
        // extract takes each title that stays out of the map, so what remains after the loop has
        // been deleted. With A and B before and a changed B and C now, B and C are noted as
        // records and A as a deletion. The pointers in the map hold until records_ is assigned
        // below.
        const auto old = before.extract(record.contentId);
        if (!old.empty())
            Leave(*old.mapped(), record);
        if (old.empty() || *old.mapped() != record)
            changes[{record.uid, record.contentId}] = record;
    }
    for (const auto& [content_id, record] : before)
        changes[{record->uid, content_id}] = std::nullopt;
    if (!before.empty())
        deleted_at_ = GetTickCountInMS(); // a film that stands still does not bring its title back
    const bool has_changed = !changes.empty();
    Note(std::move(changes));
    std::ranges::stable_sort(records, NewerFirst);
    records_ = std::move(records);
    return has_changed;
}

void WatchHistory::Leave(const Record& before, const Record& now)
{
    if (before.contentEpisodeId != now.contentEpisodeId)
        left_[before.contentEpisodeId] = before;
}

// ---- The table

void WatchHistory::FollowViewer()
{
    // An empty owner_ equals no name, so after a sign-out or a failed load this loads again even
    // for the same viewer.
    if (owner_ == GetOwner())
        return;
    // Set aside before Load clears the list. Until TakeAlong has run, IsKnown stays false.
    if (owner_ == "" && IsViewerSignedIn())
        signed_out_ = records_;
    Load();
}

void WatchHistory::TakeAlong()
{
    // The exchange empties signed_out_ first, so a second call finds nothing and IsKnown is true
    // from here on.
    for (Record& record : std::exchange(signed_out_, std::nullopt).value_or(Records())) {
        if (!record.uid.empty())
            continue;                                           // the device's are there for everybody
        Note({{{record.uid, record.contentId}, std::nullopt}}); // or it would become the place of whoever signs in next
        const Record* theirs = Find(record.contentId);
        if (theirs && (theirs->timestamp >= record.timestamp || IsAhead(*theirs, record)))
            continue;
        record.uid = GetOwner();
        Put(std::move(record));
    }
}

void WatchHistory::Load()
{
    // Set again only once the reading has succeeded. After a failure the list holds what was found
    // until then, and the next FollowViewer tries again.
    owner_.reset();
    std::unordered_map<std::string, std::optional<Record>> found; // the first of a title counts
    database_.Run("LoadHistory", "local history data load failed, ", [&](soci::session& session) {
        // emplace does not overwrite, so the order decides: the viewer before the device, and for
        // each of them the unwritten changes before the table. A noted deletion takes the title's
        // place as well and so hides its rows.
        for (const std::string& owner : {GetOwner(), utility::client::GetClientID()}) {
            {
                const std::lock_guard lock(unwritten_mutex_);
                for (const auto& [key, record] : unwritten_)
                    if (key.first == owner)
                        found.emplace(key.second, record);
            }
            for (Record& record : Select<Record>(session, "play_history WHERE UID=:UID", owner))
                found.emplace(record.contentId, std::move(record));
        }
        owner_ = GetOwner();
        return true;
    });
    records_.clear();
    left_.clear();
    for (auto& [content_id, record] : found)
        if (record)
            records_.push_back(std::move(*record));
    std::ranges::sort(records_, NewerFirst);
}

void WatchHistory::Note(Changes changes)
{
    if (changes.empty())
        return;
    {
        const std::lock_guard lock(unwritten_mutex_);
        // merge moves over only those keys that changes does not have yet.
        changes.merge(unwritten_); // the newer change of a title counts
        unwritten_ = std::move(changes);
    }
    nbase::PostDelayedTaskToThread(uthread::DB, ToWeakCallback([this] { Write(); }), 200ms);
}

bool WatchHistory::Write()
{
    // Whoever reads the table waits for the connection, so a change is found either here or there.
    return database_.Run("WriteHistory", "save local history data failed, ", [this](soci::session& session) {
        Changes changes;
        {
            const std::lock_guard lock(unwritten_mutex_);
            // Taking everything out under a short lock lets the UI thread note more while the
            // table is being written.
            changes.swap(unwritten_);
        }
        try {
            soci::transaction transaction(session);
            const std::string device = utility::client::GetClientID();
            for (const auto& [key, record] : changes) {
                if (record)
                    Insert(session, "INSERT OR REPLACE", "play_history", *record);
                else // the device's record of the title would take its place
                    session << "DELETE FROM play_history WHERE SEASON_ID=:ID AND UID IN (:UID,:DEVICE)",
                        use(key.second), use(key.first), use(device);
            }
            transaction.commit();
        } catch (...) {
            const std::lock_guard lock(unwritten_mutex_);
            // The transaction has been rolled back on leaving the try block, so all changes go
            // back. A title that was changed again meanwhile keeps its newer change.
            unwritten_.merge(changes);
            throw;
        }
        return true;
    });
}

void WatchHistory::OnSignedOut(const std::string& owner)
{
    std::erase_if(records_, [&](const Record& record) { return record.uid == owner; });
    signed_out_.reset();
    owner_.reset();
    // Comes before the deletion: a change still waiting would otherwise be written afterwards and
    // bring the row back.
    Write();
    database_.Run("DeleteHistory", "delete local history data failed, ", [&](soci::session& session) {
        session << "DELETE FROM play_history WHERE UID=:UID AND STATE<>0", use(owner);
        return true;
    });
}

void WatchHistory::OnTimeKnown()
{
    if (std::exchange(is_time_known_, true))
        return;
    for (const auto& [content_id, moved_at] : std::exchange(moved_at_, {})) {
        if (const Record* found = Find(content_id)) {
            Record record = *found;
            // The same moment as before, now worked out with the service's time. The record is a
            // copy, since Put changes the list that found points into.
            record.timestamp = TimeOf(moved_at);
            Put(std::move(record));
        }
    }
    // What the service has had with a time that is still to come, it has to be told with a later one.
    database_.Run("DeleteExpiredHistory", "delete local history data failed, ", [](soci::session& session) {
        const std::uint64_t now = TimeOf(GetTickCountInMS());
        // The numbers are unsigned: without min, a time below sixty days would wrap around to a
        // huge limit and delete everything.
        session << "DELETE FROM play_history WHERE LOCAL_TIMESTAMP < " << now - std::min(now, kKept);
        session << "UPDATE play_history SET LOCAL_TIMESTAMP=" << now << " WHERE STATE=0 AND LOCAL_TIMESTAMP > " << now;
        return true;
    });
    // The statements changed the table behind the list's back. The places corrected above may
    // still be unwritten, and Load takes those first.
    Load();
}
