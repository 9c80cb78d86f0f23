#pragma once

#include <string>

#include "tests/e2e/Watched.h"
#include "tests/support/Sql.h"

// The table of the client's history, reached past the client.
namespace e2e {

// The number that the statement gives, 0 without one.
inline int AskDatabase(const std::string& statement)
{
    const std::string number = Sql(DatabaseFile(), statement);
    return number.empty() ? 0 : std::stoi(number);
}

// Into a database that exists: albums with ids from `first` on, watched a second apart and not uploaded yet. The
// service knows those from 1001 to 1120. The owner is a user's id, or empty.
inline void StoreHistory(const std::string& owner, int first, int count)
{
    AskDatabase("WITH RECURSIVE n(i) AS (SELECT " + std::to_string(first) + " UNION ALL SELECT i+1 FROM n WHERE i<" +
                std::to_string(first + count - 1) +
                ") INSERT INTO play_history (UID,SEASON_ID,EPISODE_ID,TITLE,CATEGORY,EPISODE_SORT,DURATION,POSITION,"
                "QUALITY,LOCAL_TIMESTAMP,STATE) SELECT '" +
                owner +
                "',i,i*1000+1,'Album '||i,1,1,'2700','1200','QUIBO_HD',(strftime('%s','now')+1000-i)*1000,0 FROM n");
}

} // namespace e2e
