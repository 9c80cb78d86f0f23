#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include <sqlite3.h>

#include "ZQClient/data/local/LocalData.h"
#include "utility/String.h"

// Reads the watch history of a busy viewer, as every start of the client does.
int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    setenv("XDG_DATA_HOME", folder, 1);
    const std::string file = std::string(folder) + "/zqclient.db";
    const std::wstring path = utility::string::s2ws(file);
    CLocalData{path};

    sqlite3* database = nullptr;
    sqlite3_open(file.c_str(), &database);
    const int result = sqlite3_exec(
        database,
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<10000) INSERT INTO play_history SELECT "
        "'',"
        "i,i*1000,'A title of some length',1,3,'https://example.org/pictures/poster/'||i||'.jpg','2700','1200',1100,"
        "'2026-01-01 "
        "12:00:00','QUIBO_HD',1.0,0,strftime('%s','now')*1000-i,0,1,'','0','0','[{\"id\":1,\"name\":\"new\",\"sort\":1}"
        "]',"
        "8.5,2,12 FROM n",
        nullptr, nullptr, nullptr);
    sqlite3_close(database);

    CLocalData data(path);
    const auto start = std::chrono::steady_clock::now();
    data.GetWatchHistory().Load();
    const std::size_t count = data.GetWatchHistory().GetAll().size();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    std::filesystem::remove_all(folder);
    if (result != SQLITE_OK || count != 10000)
        return 1;
    std::printf("load_10000_history_ms %.1f ms\n", took.count());
}
