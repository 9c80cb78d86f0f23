#pragma once

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/LocalData.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/MachineSleep.h"
#include "tests/support/StandIn.h"
#include "utility/FileSystem.h"
#include "utility/Time.h"

// A case begins with a viewer who is not signed in, the settings of the first one and a service as new: nothing is left
// of what was watched, loaded, ordered and chosen before. On the UI thread.
inline void BeginAnew(const StandIn& service)
{
    service.BeginAnew();
    machine_slept += 3600; // what the client has just asked is old, too
    CZQClientEnvManager& environment = CZQClientEnvManager::GetInstance();
    environment.SetServerTime(utility::time::GetCurrentTimestampInMS());
    static const env::ClientSettings settings = environment.GetSettings();
    environment.SaveSettings(settings);
    using utility::fs::FileSystem;
    for (const std::wstring& folder : {FileSystem::get_album_cache_dir(), FileSystem::get_subtitle_cache_dir()})
        FileSystem::clear_directory(folder);

    FakeViewer& viewer = FakeViewer::Get();
    viewer = {};
    CLocalData& data = CLocalData::GetInstance();
    const std::string id = std::to_string(viewer.id);
    for (const std::string& owner : {id, std::string()}) {
        data.CleanDownloadTasks(owner);
        data.CleanDownloadTasksNotState(owner);
        viewer.token = owner; // whose history it is
        data.GetWatchHistory().Load();
        data.GetWatchHistory().Delete([](const auto&) { return true; });
    }
    for (const pay::Order& order : data.LoadOrders())
        data.DeleteOrder(order.orderSn);
}
