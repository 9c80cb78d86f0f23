/*
 * Measures how long the client's local data takes to load 10,000 entries of watch history. The
 * database is made in a temporary folder and filled directly by SQL, and then a second CLocalData
 * reads it against the clock.
 */
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "ZQClient/data/local/LocalData.h"
#include "tests/support/Sql.h"

// Reads the watch history of a busy viewer, as every start of the client does.
int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    setenv("XDG_DATA_HOME", folder, 1);
    const std::wstring path = utility::string::s2ws(folder) + L"/zqclient.db";
    // A temporary that is gone at the end of this line. It sets up the database, so that the
    // play_history table exists for the INSERT below.
    CLocalData{path};

    // The recursive query counts i from 1 to 10000 and makes one row of each. The local timestamp
    // is the present in milliseconds less i, so no two rows share one and a higher i is older.
    Sql(path, R"(
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<10000)
        INSERT INTO play_history (UID,SEASON_ID,EPISODE_ID,TITLE,CATEGORY,EPISODE_SORT,COVER,DURATION,POSITION,
            REAL_PLAY_TIME,LAST_WATCH_TIME,QUALITY,LOCAL_TIMESTAMP,STATE,CORNER_INFO,SCORE,RESOURCE_STATUS,RESOURCE_NUM)
        SELECT '',i,i*1000,'A title of some length',1,3,'https://example.org/pictures/poster/'||i||'.jpg','2700','1200',
            1100,'2026-01-01 12:00:00','QUIBO_HD',strftime('%s','now')*1000-i,1,'[{"id":1,"name":"new","sort":1}]',8.5,2,
            12 FROM n)");

    CLocalData data(path);
    const auto start = std::chrono::steady_clock::now();
    data.GetWatchHistory().Load();
    const std::size_t count = data.GetWatchHistory().GetAll().size();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    std::filesystem::remove_all(folder);
    // A time is printed only if all the rows came back.
    if (count != 10000)
        return 1;
    std::printf("load_10000_history_ms %.1f ms\n", took.count());
}
