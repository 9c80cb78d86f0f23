#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/data/channel/HistoryStruct.h"
#include "platform/nbase/WeakCallback.h"

class Database;

// What was watched on this computer, one record for each title: the signed-in viewer's, or what was watched signed out,
// and what earlier versions kept for the device. The list answers at once. The table "play_history" follows on its own
// thread, and what it did not take, on a full disk for example, is written with the next change or when the client
// ends.
//
// UI thread, but for Write.
class WatchHistory : public nbase::SupportWeakCallback {
public:
    using Record = channel::HistoryAlbumStruct;
    using Records = std::vector<Record>;

    static constexpr int kNearEnd = 10; // seconds; who stopped there has seen the whole episode

    explicit WatchHistory(Database& database);

    // Further into their title, and with something left to see: who has seen it all has no place in it to go on from.
    static bool IsAhead(const Record& place, const Record& of);

    const Records& GetAll() const { return records_; } // newest first
    const Record* Find(const std::string& content_id) const;
    // Also where its title was left for another episode since the client has started.
    const Record* FindEpisode(const std::string& episode_id) const;

    void Put(Record record);       // in place of what its title had
    bool Replace(Records records); // all; what is not among them is deleted. False when they are as before
    // The viewer whom the record names was there at that time, of utility::time::GetTickCountInMS. What was watched
    // elsewhere since, or deleted, stays so.
    void PutPlace(Record record, std::uint64_t time);
    static bool IsNewer(const Record& place, std::uint64_t time);
    void Delete(const std::function<bool(const Record&)>& which); // at once, and for good

    void Load();         // the list of who watches now
    void FollowViewer(); // loads when that is another than before
    // What was watched before signing in becomes the viewer's, except titles in which they are as far already, or have
    // watched since: call it when the service has told their history.
    void TakeAlong();
    bool IsKnown() const { return !signed_out_; }
    // Keeps only what the service does not have yet.
    void OnSignedOut(const std::string& owner);
    // The service has told its time: only now it is known what is too old, or what a wrong clock has noted.
    void OnTimeKnown();
    bool Write(); // at once, all that is not written yet; any thread

private:
    // Of an owner and a title. Nothing stands for a deletion.
    using Changes = std::map<std::pair<std::string, std::string>, std::optional<Record>>;

    void Leave(const Record& before, const Record& now); // of one title
    void Note(Changes changes);

    Database& database_;
    Records records_;
    std::map<std::string, Record> left_; // by episode
    std::optional<Records> signed_out_;  // waits for TakeAlong
    std::optional<std::string> owner_;   // of the records; none when some of theirs may be missing
    bool is_time_known_ = false;
    std::map<std::string, std::uint64_t> moved_at_; // by title, of what was noted before the time was known
    std::uint64_t deleted_at_ = 0;
    std::mutex unwritten_mutex_;
    Changes unwritten_;
};
