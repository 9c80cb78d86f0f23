#pragma once

#include "ZQClient/data/local/LocalData.h"
#include "utility/FileSystem.h"

// What the client has written down about the films that it played.
namespace e2e {

inline std::wstring DatabaseFile()
{
    return utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db";
}

inline channel::HistoryAlbumStruct LastWatched()
{
    const auto rows = CLocalData(DatabaseFile()).GetWatchHistory().GetAll();
    return rows.empty() ? channel::HistoryAlbumStruct() : rows.front();
}

} // namespace e2e
