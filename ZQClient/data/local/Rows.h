/*
 * Pairs the members of each stored record with the columns of its table, and says how a value is
 * converted where the two differ in form. The tag type Of<> picks the Columns overload, which
 * builds its tuple on the first call and returns a reference to it. A converter such as Badges is
 * a type with static functions: Write turns the member into what the column takes, and Read fills
 * the member from a row at a given index.
 */
#pragma once

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/json/ToJson.h"
#include "ZQClient/data/local/Database.h"
#include "ZQClient/data/login/SavedUserInfo.h"
#include "ZQClient/data/pay/Order.h"

// How the records lie in the tables of the local database.

namespace channel {

// Badges, keyed by their place, as JSON text.
struct Badges {
    static std::string Write(const CornerInfoMap& badges) { return CornerInfoToText(badges); }
    static void Read(const soci::row& row, std::size_t at, CornerInfoMap& badges)
    {
        // SOCI throws when a NULL is read as a plain std::string, so the column has to hold a
        // text, even for a title without badges.
        badges = CornerInfoFromText(row.get<std::string>(at));
    }
};

// WatchHistory finds, replaces and deletes rows by UID and SEASON_ID, and its SQL also names STATE
// and LOCAL_TIMESTAMP. Whoever renames one of these columns has to change those statements too.
inline const auto& Columns(Of<HistoryAlbumStruct>)
{
    using R = HistoryAlbumStruct;
    // A local static is initialized once even when two threads come here together, which happens:
    // the list is loaded on the UI thread and written on the database thread. LOCAL_TIMESTAMP goes
    // through Number because it is compared with numbers in SQL.
    static const auto columns = std::tuple(
        Column("UID", &R::uid), Column("SEASON_ID", &R::contentId), Column("EPISODE_ID", &R::contentEpisodeId),
        Column("TITLE", &R::contentTitle), Column("CATEGORY", &R::category), Column("EPISODE_SORT", &R::episodeNo),
        Column("COVER", &R::horizontalUrl), Column<Digits>("DURATION", &R::totalDuration),
        Column<Digits>("POSITION", &R::progress), Column("REAL_PLAY_TIME", &R::realPlayTime),
        Column("LAST_WATCH_TIME", &R::lastWatchTime), Column("QUALITY", &R::definition), Column("RATE", &R::rate),
        Column("TYPE", &R::type), Column<Number<long long>>("LOCAL_TIMESTAMP", &R::timestamp),
        Column<Number<int>>("FINISH", &R::finish), Column("STATE", &R::state),
        Column("BACKEND_HISTORY_ID", &R::backendHistoryId), Column<Digits>("BACKEND_UID", &R::backendUid),
        Column<Digits>("BACKEND_TAG", &R::backendTag), Column<Badges>("CORNER_INFO", &R::cornerInfoList),
        Column("SCORE", &R::score), Column("RESOURCE_STATUS", &R::resourceStatus),
        Column("RESOURCE_NUM", &R::resourceNum));
    return columns;
}

// The time of adding, as the digits yyyymmddhhmmss.
struct StampDigits : Stamp {
    // Replaces the reading only; the rest of the conversion is what Stamp brings along.
    static void Read(const soci::row& row, std::size_t at, std::uint64_t& digits)
    {
        // SOCI gives a std::tm only for a column whose type it knows as a date, and throws for
        // another.
        const std::tm time = row.get<std::tm>(at);
        // Each step moves the digits two places to the left and adds the next part. 5 March 2024,
        // 07:08:09 grows from 2024 to 202403, 20240305 and at last 20240305070809. The first
        // factor is 1, so digits has to come in as 0. tm_year counts from 1900 and tm_mon from 0,
        // hence the additions.
        for (const auto& [factor, part] : {std::pair{1, time.tm_year + 1900},
                                           {100, time.tm_mon + 1},
                                           {100, time.tm_mday},
                                           {100, time.tm_hour},
                                           {100, time.tm_min},
                                           {100, time.tm_sec}})
            digits = digits * factor + part;
    }
};

inline const auto& Columns(Of<DownloadTask>)
{
    using R = DownloadTask;
    // TIMESTAMP is a date in the table but a number in the record, which is why it has its own
    // converter. Both sizes go through Digits.
    static const auto columns =
        std::tuple(Column("UID", &R::uid), Column("SEASON_ID", &R::seasonId), Column("EPISODE_ID", &R::episodeId),
                   Column("TITLE", &R::title), Column("SEASON_TAG", &R::seasonTag), Column("SORT", &R::sort),
                   Column("COVER", &R::cover), Column("QUALITY", &R::quality), Column("STATE", &R::state),
                   Column("SRC_URL", &R::srcUrl), Column("DOWNLOAD_URL", &R::downloadUrl),
                   Column<Digits>("FILESIZE", &R::fileSize), Column<Digits>("DOWNLOADED_SIZE", &R::downloadedSize),
                   Column("LOCAL_PATH", &R::localPath), Column("ETAG", &R::etag),
                   Column<StampDigits>("TIMESTAMP", &R::timestamp), Column("EXTRA_DATA", &R::extraData));
    return columns;
}

} // namespace channel

namespace login {

// Keeps a whole struct in one text column. What Write produces has to stay readable for the parser
// in Read, also in rows that were saved long ago.
struct Reminders {
    static std::string Write(const VipRechargeContinueInfo& info) { return data::ToJson(info); }
    static void Read(const soci::row& row, std::size_t at, VipRechargeContinueInfo& info)
    {
        info = login_parser::ParseVipRechargeContinueInfo(row.get<std::string>(at));
    }
};

// The same four column names stand again in the list of SavedUserInfo below, where they are
// reached through its member vipLocalDiscountInfo. A change here has to be made there too.
inline const auto& Columns(Of<VipLocalDiscountInfoStruct>)
{
    using R = VipLocalDiscountInfoStruct;
    static const auto columns = std::tuple(Column("MDNC", &R::MDNC), Column("MDNT", &R::MDNT), Column("PDNC", &R::PDNC),
                                           Column("PDNT", &R::PDNT));
    return columns;
}

inline const auto& Columns(Of<SavedUserInfo>)
{
    using R = SavedUserInfo;
    // A member pointer cannot reach into a nested struct, so those columns take a lambda. It has
    // to return a reference: what is read from a row is stored through it, and a copy would be
    // lost. With auto& as parameter the same lambda also takes a const user when writing.
    static const auto columns =
        std::tuple(Column<Digits>("UID", &R::userId), Column("TOKEN", &R::token), Column("USER_LEVEL", &R::userLevel),
                   Column("USER_HEAD_IMAGE", &R::headImgUrl),
                   Column(
                       "VIP_LEVEL", [](auto& user) -> auto& { return user.userVipInfo.vipLevel; }),
                   Column<Digits>(
                       "VIP_EXPIRED_TIME", [](auto& user) -> auto& { return user.userVipInfo.expireTime; }),
                   Column(
                       "VIP_STATUS", [](auto& user) -> auto& { return user.userVipInfo.status; }),
                   Column("EXTRA_DATA", &R::extraData), Column<Stamp>("TIMESTAMP", &R::timestamp),
                   Column<Reminders>("VIP_RECHARGE_CONTINUE_INFO", &R::vipRechargeContinueInfo),
                   Column("NAME", &R::name), Column("ACCOUNT", &R::account), Column("ACCOUNT_TYPE", &R::accountType),
                   Column(
                       "MDNC", [](auto& user) -> auto& { return user.vipLocalDiscountInfo.MDNC; }),
                   Column(
                       "MDNT", [](auto& user) -> auto& { return user.vipLocalDiscountInfo.MDNT; }),
                   Column(
                       "PDNC", [](auto& user) -> auto& { return user.vipLocalDiscountInfo.PDNC; }),
                   Column(
                       "PDNT", [](auto& user) -> auto& { return user.vipLocalDiscountInfo.PDNT; }));
    return columns;
}

} // namespace login

namespace pay {

inline const auto& Columns(Of<Order>)
{
    using R = Order;
    // VIP_EXPIRED_TIME is a number here, while the column of the same name for SavedUserInfo goes
    // through Digits, so the two cannot share one entry. PAID is stored as an int.
    static const auto columns = std::tuple(
        Column("ORDER_SN", &R::orderSn), Column<Digits>("UID", &R::userId), Column<Number<long long>>("MADE", &R::made),
        Column<Number<long long>>("VIP_EXPIRED_TIME", &R::expireTime), Column<Number<int>>("PAID", &R::is_paid));
    return columns;
}

} // namespace pay
