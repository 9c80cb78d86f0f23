/*
 * Reads, writes, merges and groups the records of what a viewer has watched. Records from the
 * service are read by ParseHistoryData and folded into the local ones by MergeLocalHistory, which
 * keeps one side's progress for each `contentId`. For display, SplitByDate sorts the records and
 * cuts them into ranges by day, from which either plain groups or sections of albums are made.
 * Both the day limits and the check for times still to come use the service's clock.
 */
#include "ZQClient/data/channel/HistoryStruct.h"

#include "ZQClient/core/Language.h"
#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/json/Digits.h"
#include "uikit/core/LangStrings.h"

#include <algorithm>
#include <ctime>
#include <limits>
#include <unordered_map>

namespace channel {

using namespace data;

// What is sent is what is read, but for the parts that only describe the album.
constexpr auto Table(Of<HistoryAlbumStruct>)
{
    using R = HistoryAlbumStruct;
    // The members marked ReadOnly are left out when a record is written. `rate` has no entry at
    // all, which is why MergeHistoryRow has to carry it over by hand. The last step marks the
    // record as the service's.
    return Record{
        kIsLeftOut,
        Member("category", &R::category, 0),
        As<NumberAsText<std::int64_t>>("contentEpisodeId", &R::contentEpisodeId),
        Member("contentId", &R::contentId),
        Member("definition", &R::definition),
        Member("episodeNo", &R::episodeNo),
        Member("progress", &R::progress),
        Member("timestamp", &R::timestamp),
        Member("totalDuration", &R::totalDuration),
        ReadOnly{Member("contentTitle", &R::contentTitle)},
        ReadOnly{Member("horizontalUrl", &R::horizontalUrl)},
        ReadOnly{Member("resourceStatus", &R::resourceStatus)},
        ReadOnly{Member("resourceNum", &R::resourceNum)},
        ReadOnly{List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges)},
        ReadOnly{Member("score", &R::score, 0)},
        Then{[](R& record) { record.state = HISTORY_STATE_FROM_SERVICE; }},
    };
}

constexpr auto Table(Of<HistoryDeleteKey>)
{
    using R = HistoryDeleteKey;
    return Record{
        kBreaksAll,
        Member("contentId", &R::contentId),
        Member("category", &R::category),
    };
}

namespace {

// The 64-bit type matters: 60 days are 5,184,000,000 ms, more than 32 bits hold.
constexpr std::uint64_t kDayInMS = 24 * 60 * 60 * 1000;

std::uint64_t Now()
{
    return CZQClientEnvManager::GetInstance().GetServerTimestamp();
}

// When today began where the viewer is, in milliseconds.
std::uint64_t LocalMidnight()
{
    const auto now = static_cast<std::time_t>(Now() / 1000);
    std::tm day{};
    localtime_r(&now, &day);
    day.tm_hour = day.tm_min = day.tm_sec = 0;
    // -1 lets mktime find out whether summer time holds at midnight. On a day when the clocks
    // change, the value for now could put midnight an hour off.
    day.tm_isdst = -1;
    return static_cast<std::uint64_t>(std::mktime(&day)) * 1000;
}

struct DateGroup {
    const wchar_t* title;
    const wchar_t* key;
    int days_back; // from the start of today
};
// The limits must grow from row to row, since each group begins where the one before ended. Six
// days back from midnight make seven days with today. Records from before the last limit, 60 days
// back, come into no group.
constexpr DateGroup kDateGroups[] = {
    {L"今天", L"STRID_TODAY", 0},
    {L"七日内", L"STRID_IN_SEVEN", 6},
    {L"更早", L"STRID_EARLIER", 60},
};

// Sorts the records, newest first, and gives each group those that are older than the group before reaches.
template <class Add>
void SplitByDate(std::vector<HistoryAlbumStruct>& records, Add add)
{
    // The caller's own vector is reordered, and the ranges passed to `add` point into it.
    std::ranges::sort(records, historyparser::NewerFirst);
    const std::uint64_t today = LocalMidnight();
    auto next = records.cbegin();
    for (const DateGroup& group : kDateGroups) {
        const auto first = next;
        // The numbers are unsigned, so min() keeps the start at 0 where the subtraction would wrap
        // round to a huge value.
        const std::uint64_t start = today - std::min(today, group.days_back * kDayInMS);
        // Newest come first, so the first record older than `start` ends the group. A record
        // exactly at midnight still belongs to today, as does one with a time to come.
        next = std::find_if(first, records.cend(), [&](const auto& record) { return record.timestamp < start; });
        add(group, first, next);
    }
}

} // namespace

std::string BuildHistoryUploadBody(const HistoryUploadList& records)
{
    HistoryUploadList sent;
    // Only records with an episode number other than 0 are sent; one with the id "0" stays behind.
    // The caller's list isn't changed.
    std::ranges::copy_if(records, std::back_inserter(sent), [](const auto& record) {
        return data::LeadingNumber<std::int64_t>(record.contentEpisodeId) != 0;
    });
    return ToJson(sent);
}

int HistoryAlbumStruct::ProgressMs() const
{
    // The limit is 2147483 seconds, which gives 2147483000 ms and still fits an int. Negative
    // progress counts as 0.
    return std::clamp(progress, 0, std::numeric_limits<int>::max() / 1000) * 1000;
}

namespace historyparser {

std::optional<std::vector<HistoryAlbumStruct>> ParseHistoryData(const std::string& answer)
{
    return ParseList<HistoryAlbumStruct>(
        {.parser = "channel::historyparser::ParseHistoryData", .exception = nullptr, .needs_message = false}, answer,
        10000);
}

bool ParseHistoryDeleteResponse(const std::string& answer)
{
    return Judge({.parser = "channel::historyparser::ParseHistoryDeleteResponse"}, answer).good;
}

bool IsUploadAccepted(const std::string& answer)
{
    return WorthOf(answer) == Worth::Good;
}

bool NewerFirst(const HistoryAlbumStruct& a, const HistoryAlbumStruct& b)
{
    // Equal times must give false both ways, as sorting requires; with >= the order would be
    // invalid.
    return a.timestamp > b.timestamp;
}

void RemoveIncompleteHistory(std::vector<HistoryAlbumStruct>& records)
{
    std::erase_if(records,
                  [](const auto& record) { return record.contentEpisodeId.empty() || record.totalDuration <= 0; });
}

std::vector<HistoryGroupStruct> GroupHistoryByDate(std::vector<HistoryAlbumStruct>& records)
{
    std::vector<HistoryGroupStruct> groups;
    // `add` runs for every row of kDateGroups, so groups without records are returned too. The
    // items are copies and don't depend on `records` afterwards.
    SplitByDate(records, [&](const DateGroup& group, auto first, auto last) {
        groups.push_back({.title = group.title, .titleKey = group.key, .items = {first, last}});
    });
    return groups;
}

// The albums point back into `records` through `sourceRecord`. The vector must outlive them and
// may not be sorted, grown or shrunk while they are in use.
std::vector<HomeSectionStruct> HistoryToAlbumGroups(std::vector<HistoryAlbumStruct>& records)
{
    std::vector<HomeSectionStruct> sections;
    SplitByDate(records, [&](const DateGroup& group, auto first, auto last) {
        HomeSectionStruct& section = sections.emplace_back();
        section.homeSectionName = group.title;
        section.titleKey = group.key;
        std::transform(first, last, std::back_inserter(section.recommendContentVOList), MakeHistoryAlbum);
    });
    return sections;
}

double WatchedShare(const HistoryAlbumStruct& record)
{
    // A length below 1 gives 0 and avoids a division by zero; progress beyond the end counts as 1.
    return record.totalDuration < 1 ? 0 : std::clamp(double(record.progress) / record.totalDuration, 0.0, 1.0);
}

AlbumStruct MakeHistoryAlbum(const HistoryAlbumStruct& record)
{
    AlbumStruct album;
    album.id = data::LeadingNumber<std::int64_t>(record.contentId);
    album.episodeId = record.contentEpisodeId;
    album.title = utility::string::s2ws(record.contentTitle);
    if (record.episodeNo > 0 && record.category != 0)
        album.episodeLabel = L" (" + lang::NameEpisode(record.episodeNo) + L")";
    // The share is cut, not rounded: 450 of 1200 seconds give 37.5 and show 37%. The float matters
    // too: 29 of 100 gives 29, while in double the product falls just short of 29 and would show
    // 28.
    album.subTitle = ui::LangStrings::Instance()->GetText(L"STRID_WATCHED") +
                     std::to_wstring(static_cast<int>(static_cast<float>(WatchedShare(record)) * 100)) + L"%";
    album.imageUrl = record.horizontalUrl;
    album.category = record.category;
    album.cornerInfoList = record.cornerInfoList;
    album.score = static_cast<float>(record.score);
    album.sourceRecord = &record;
    return album;
}

std::vector<HistoryAlbumStruct> MergeLocalHistory(const std::vector<HistoryAlbumStruct>& service,
                                                  std::vector<HistoryAlbumStruct> local)
{
    std::unordered_map<std::string, std::size_t> places;
    for (const HistoryAlbumStruct& record : local)
        places.emplace(record.contentId, places.size());
    for (const HistoryAlbumStruct& record : service) {
        // local.size() is the place that push_back gives a new record. For a known `contentId`
        // emplace changes nothing and returns the place noted earlier.
        const auto [place, is_new] = places.emplace(record.contentId, local.size());
        if (is_new)
            local.push_back(record);
        else
            MergeHistoryRow(local[place->second], record);
    }
    // Merging can change times, so the order is made only at the end.
    std::ranges::stable_sort(local, NewerFirst);
    return local;
}

void MergeHistoryRow(HistoryAlbumStruct& local, const HistoryAlbumStruct& from_service)
{
    // A time that is still to come was a wrong clock's, and tells nothing of what the service has been told since.
    const bool has_time = local.timestamp <= Now() || local.state == HISTORY_STATE_LOCAL;
    // With now at 3000 and the service's record at 1500, a local time of 1000 loses and one of
    // 2000 wins. One of 5000 loses too, unless its state is HISTORY_STATE_LOCAL. On equal times
    // the local record stays.
    if (!has_time || local.timestamp < from_service.timestamp) {
        const double rate = local.rate; // the service knows none
        local = from_service;
        local.rate = rate;
        return;
    }
    const std::string cover = from_service.horizontalUrl.empty() ? local.horizontalUrl : from_service.horizontalUrl;
    // Only the HistoryLooks part is assigned, so local progress and time stay. The cover is worked
    // out beforehand because this would replace it even with an empty one.
    static_cast<HistoryLooks&>(local) = from_service;
    local.horizontalUrl = cover;
}

} // namespace historyparser

} // namespace channel

// Delete keys are written singly or as a list, and each form needs its own instantiation beside
// the table.
template std::string data::ToJson(const channel::HistoryDeleteKey&);
template std::string data::ToJson(const std::vector<channel::HistoryDeleteKey>&);
