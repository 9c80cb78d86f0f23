#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace channel {

enum DownloadTaskState {
    DOWNLOAD_STATE_NEW = 1, // no download address yet
    DOWNLOAD_STATE_WAITING = 2,
    DOWNLOAD_STATE_DOWNLOADING = 3,
    DOWNLOAD_STATE_PAUSED = 4,
    DOWNLOAD_STATE_RECEIVING = 5, // downloading, and the first data has arrived
    DOWNLOAD_STATE_FINISHED = 6,
    DOWNLOAD_STATE_RESET = 7,   // the download address must be fetched again
    DOWNLOAD_STATE_DELETED = 8, // by the viewer; the row goes when its files have gone
};

// One episode downloaded for offline viewing; also a row of the local table "download", whose key is
// (uid, episodeId, quality).
struct DownloadTask {
    std::string uid;
    std::string seasonId;
    std::string episodeId;
    std::string title;
    std::string seasonTag;
    std::string cover;
    std::string quality;     // definition code
    std::string downloadUrl; // where the file is fetched from
    std::string srcUrl;      // what the service gave, from which `downloadUrl` is obtained
    std::string localPath;
    std::string etag;
    std::string extraData; // the album's category in decimal
    int state = 0;         // DownloadTaskState
    int sort = 0;          // episode number within the album
    std::uint64_t fileSize = 0;
    std::uint64_t downloadedSize = 0;
    std::uint64_t timestamp = 0; // local time of adding, as the digits yyyymmddhhmmss
};

int GetCategory(const DownloadTask& task); // 3, as in the details, when it was not noted

enum class DownloadStatus {
    Waiting,
    Queued, // waiting, after "start all"
    Running,
    Paused,
    NeedsVip,
    DiskFull,
    FileFailed,
    NetworkFailed,
    Refused, // by the service
};

// An unfinished task as it stands in this run of the client.
struct DownloadProgress {
    DownloadTask task;
    DownloadStatus status = DownloadStatus::Waiting;
    std::int64_t done = 0;     // bytes
    std::int64_t received = 0; // of them, by the transfer that ran last
};

// The finished downloads of one album.
struct DownloadedAlbumStruct {
    std::string seasonId;
    std::string seasonTag;
    std::string title;
    std::string cover;
    std::string quality;
    std::vector<DownloadTask> tasks; // in episode order
};

// Groups finished tasks, given oldest first, by album: the album whose lowest-numbered episode was added last
// comes first.
std::vector<DownloadedAlbumStruct> GroupDownloadedTasks(const std::vector<DownloadTask>& finished);

} // namespace channel
