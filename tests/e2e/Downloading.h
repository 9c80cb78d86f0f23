#pragma once

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"
#include "tests/e2e/StoredHistory.h"
#include "tests/support/NewDownload.h"

// The steps of a member who downloads.
namespace e2e {

inline constexpr int kWholeEpisode = 400'000; // milliseconds; the stand-in makes the film as it is read

inline int CountFinishedDownloads()
{
    return AskDatabase("SELECT COUNT(*) FROM download WHERE STATE = 6");
}

// As an earlier run would have left it.
inline void StoreDownload(const std::string& user)
{
    CLocalData(DatabaseFile()).InsertDownloadTask(NewDownload(user));
}

// In the player, in the least quality.
inline void AskForDownload(Viewer& viewer, int episode)
{
    Use(viewer, "download_btn");
    Use(viewer, "download_quality_btn");
    Use(viewer, "quality_QUIBO_LD");
    Use(viewer, "download_episode_" + std::to_string(episode));
    Use(viewer, "start_download");
    REQUIRE(WaitUntil([] { return AskDatabase("SELECT COUNT(*) FROM download WHERE QUALITY = 'QUIBO_LD'") == 1; },
                      kPatience));
    REQUIRE(Goes(viewer, "start_download"));
    REQUIRE(Goes(viewer, "go_download_list"));
}

inline void ShowDownloads(Viewer& viewer)
{
    WaitForFirstPage(viewer);
    REQUIRE(GetsSignedIn(viewer));
    REQUIRE(Goes(viewer, "tip"));
    Use(viewer, "main_download_btn");
    REQUIRE(Comes(viewer, "delete_all_download"));
}

} // namespace e2e
