#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "ZQClient/data/channel/ChannelPageStruct.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

enum HistoryState {
    HISTORY_STATE_LOCAL = 0, // waits for its upload
    HISTORY_STATE_UPLOADED = 1,
    HISTORY_STATE_FROM_SERVICE = 2,
};

// How an album looks in the history. The service knows it best: a title may have got another language since.
struct HistoryLooks {
    std::string contentTitle;
    std::string horizontalUrl;
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
    double score = -1.0;

    bool operator==(const HistoryLooks&) const = default;
};

// What a viewer watched last of one album; also a row of the local table "play_history".
struct HistoryAlbumStruct : HistoryLooks {
    int category = -1;
    std::string contentId; // of the album, in decimal; the key of a record in every list
    std::string contentEpisodeId;
    int episodeNo = 0;
    int totalDuration = 0; // seconds
    int progress = 0;      // seconds
    std::string lastWatchTime;
    std::string definition;
    int type = 0;
    std::uint64_t timestamp = 0; // when the film last moved there, by the service's clock, in milliseconds
    bool finish = false;
    int realPlayTime = 0;
    double rate = 0; // as the viewer chose last: the service knows none
    std::string backendHistoryId;
    std::uint64_t backendUid = 0;
    std::uint64_t backendTag = 0;
    int state = HISTORY_STATE_LOCAL;
    std::string uid; // the signed-in user, in decimal; empty when nobody was signed in

    int ProgressMs() const; // whatever the service has told
    bool operator==(const HistoryAlbumStruct&) const = default;
};

// One date group of the history pages.
struct HistoryGroupStruct {
    int id = -1;
    std::wstring title;
    std::wstring titleKey;
    std::vector<HistoryAlbumStruct> items; // newest first

    bool operator==(const HistoryGroupStruct&) const = default;
};

using HistoryUploadList = std::vector<HistoryAlbumStruct>;

// One entry to delete on the service. A list of them is written with data::ToJson.
struct HistoryDeleteKey {
    std::string contentId;
    int category = 0;
};

// The body of an upload. A record whose episode id is not a number is left out.
std::string BuildHistoryUploadBody(const HistoryUploadList& records);

namespace historyparser {

std::optional<std::vector<HistoryAlbumStruct>> ParseHistoryData(const std::string& answer);
bool ParseHistoryDeleteResponse(const std::string& answer);
bool IsUploadAccepted(const std::string& answer);

bool NewerFirst(const HistoryAlbumStruct& a, const HistoryAlbumStruct& b);
void RemoveIncompleteHistory(std::vector<HistoryAlbumStruct>& records);

// Today, the last seven days, and what is older. Both sort the caller's list, newest first. The cards of the second
// point to the caller's records.
std::vector<HistoryGroupStruct> GroupHistoryByDate(std::vector<HistoryAlbumStruct>& records);
std::vector<HomeSectionStruct> HistoryToAlbumGroups(std::vector<HistoryAlbumStruct>& records);

// From 0 to 1: a film may be longer than the service says.
double WatchedShare(const HistoryAlbumStruct& record);
// The card of a record; it points to the record, which must outlive it.
AlbumStruct MakeHistoryAlbum(const HistoryAlbumStruct& record);

// The local list with the service's records in it, newest first.
std::vector<HistoryAlbumStruct> MergeLocalHistory(const std::vector<HistoryAlbumStruct>& service,
                                                  std::vector<HistoryAlbumStruct> local);
// Both of one album.
void MergeHistoryRow(HistoryAlbumStruct& local, const HistoryAlbumStruct& from_service);

} // namespace historyparser

} // namespace channel
