#pragma once

#include <sqlite3.h>

#include <filesystem>
#include <stdexcept>
#include <string>

#include "utility/String.h"

// Runs statements past the client, as another program or an earlier version would; gives the first value of each row.
inline std::string Sql(const std::wstring& file, const std::string& text)
{
    const std::filesystem::path path = utility::string::ws2s(file);
    std::filesystem::create_directories(path.parent_path());
    sqlite3* database = nullptr;
    std::string result;
    const auto take = [](void* to, int, char** values, char**) {
        *static_cast<std::string*>(to) += values[0] ? values[0] : "NULL";
        return 0;
    };
    const bool is_done = sqlite3_open(path.c_str(), &database) == SQLITE_OK &&
                         sqlite3_busy_timeout(database, 10'000) == SQLITE_OK && // the client may be writing
                         sqlite3_exec(database, text.c_str(), take, &result, nullptr) == SQLITE_OK;
    sqlite3_close(database);
    if (!is_done)
        throw std::runtime_error("the database refuses " + text);
    return result;
}
