/*
 * Reads the category noted with a download and gathers finished downloads into albums by
 * `seasonId`.
 */
#include "ZQClient/data/channel/DownloadTask.h"

#include <algorithm>
#include <charconv>
#include <map>

namespace channel {

int GetCategory(const DownloadTask& task)
{
    // from_chars leaves its target alone when there are no digits or the number doesn't fit, so 3
    // remains.
    int category = 3;
    std::from_chars(task.extraData.data(), task.extraData.data() + task.extraData.size(), category);
    return category;
}

std::vector<DownloadedAlbumStruct> GroupDownloadedTasks(const std::vector<DownloadTask>& finished)
{
    std::map<std::string, DownloadedAlbumStruct> by_season;
    for (const DownloadTask& task : finished) {
        DownloadedAlbumStruct& album = by_season[task.seasonId];
        // No tasks yet means operator[] has just made the album; its first task gives it title,
        // cover and quality.
        if (album.tasks.empty())
            album = {task.seasonId, task.seasonTag, task.title, task.cover, task.quality, {}};
        album.tasks.push_back(task);
    }

    std::vector<DownloadedAlbumStruct> albums;
    for (auto& [season, album] : by_season) {
        std::ranges::stable_sort(album.tasks, {}, &DownloadTask::sort);
        albums.push_back(std::move(album));
    }
    // front() needs no check, since every album got a task above.
    std::ranges::stable_sort(albums, std::greater(),
                             [](const DownloadedAlbumStruct& album) { return album.tasks.front().timestamp; });
    return albums;
}

} // namespace channel
