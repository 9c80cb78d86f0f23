#pragma once

#include <string>

#include "ZQClient/data/channel/DownloadTask.h"

// A film that a member has asked for, in the least quality. Nothing of it is there yet.
inline channel::DownloadTask NewDownload(const std::string& user)
{
    return {.uid = user,
            .seasonId = "1001",
            .episodeId = "1001001",
            .title = "Film",
            .quality = "QUIBO_LD",
            .state = channel::DOWNLOAD_STATE_NEW,
            .sort = 1};
}
