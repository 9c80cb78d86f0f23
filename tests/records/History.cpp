/*
 * Feeds hand-made watch records to the history functions and compares the results with fixed
 * values: parsing and upload, grouping by day, the card of a record, and the merge of the
 * service's list with the local one. The cases hand nothing to each other, but the time zone and
 * the loaded texts stay set for the whole process.
 */
#include "Support.h"

#include "ZQClient/data/channel/HistoryStruct.h"
#include "uikit/core/LangStrings.h"
#include "utility/Time.h"

#include <doctest/doctest.h>

#include <fstream>

using namespace channel;
using namespace channel::historyparser;

namespace {

HistoryAlbumStruct Watched(const char* album, const char* title, std::uint64_t timestamp, int progress = 0)
{
    HistoryAlbumStruct record;
    record.contentId = album;
    record.contentTitle = title;
    record.timestamp = timestamp;
    record.progress = progress;
    return record;
}

} // namespace

TEST_CASE("records of the service are read and sent back")
{
    const auto records = ParseHistoryData(Answer(R"([{"category":1,"contentId":"7","contentEpisodeId":5000000000,
        "episodeNo":3,"progress":60,"totalDuration":100,"timestamp":1700000000000,"contentTitle":"A","score":8}])"))
                             .value();
    REQUIRE(records.size() == 1);
    CHECK(records[0].state == HISTORY_STATE_FROM_SERVICE);
    // The id arrives as a number too big for 32 bits and is kept as text; a record without one
    // gets "0".
    CHECK(records[0].contentEpisodeId == "5000000000");
    CHECK(ParseHistoryData(Answer("[{}]")).value().at(0).contentEpisodeId == "0");
    // A category given as text spoils the first record, which is dropped, so the second moves up
    // to index 0.
    CHECK(ParseHistoryData(Answer(R"([{"category":"1"},{"contentId":"7"}])")).value().at(0).contentId == "7");

    // A record without a numeric episode can't be sent and must not hold up the others.
    CHECK(BuildHistoryUploadBody({Watched("1", "", 1), records[0]}) ==
          R"([{"category":1,"contentEpisodeId":5000000000,"contentId":"7","definition":"","episodeNo":3,)"
          R"("progress":60,"timestamp":1700000000000,"totalDuration":100}])");
}

TEST_CASE("records fall into groups by the day they were watched")
{
    constexpr std::uint64_t day = 86400000;
    constexpr std::uint64_t ahead = day / 3;
    setenv("TZ", "ABC-8", 1); // eight hours ahead of UTC
    tzset();
    // Local midnight in UTC: 20:00 UTC is 04:00 of the next local day, and (20 + 8) / 24 * 24 - 8
    // gives 16:00 UTC, when that day began.
    const std::uint64_t today = (utility::time::GetCurrentTimestampInMS() + ahead) / day * day - ahead;
    std::vector<HistoryAlbumStruct> records{
        Watched("5", "", today - 60 * day), Watched("1", "", today),           Watched("6", "", today - 60 * day - 1),
        Watched("2", "", today - 1),        Watched("3", "", today - 6 * day), Watched("4", "", today - 6 * day - 1),
    };
    const auto groups = GroupHistoryByDate(records);
    REQUIRE(groups.size() == 3);
    std::string albums;
    for (const auto& group : groups) {
        for (const auto& record : group.items)
            albums += record.contentId;
        albums += ' ';
    }
    // Both limits are inclusive: exactly 6 and exactly 60 days before midnight still belong, while
    // one millisecond more moves record 4 on and drops record 6.
    CHECK(albums == "1 23 45 ");

    const auto sections = HistoryToAlbumGroups(records);
    REQUIRE(sections.size() == 3);
    CHECK(sections[1].titleKey == L"STRID_IN_SEVEN");
    REQUIRE(sections[1].recommendContentVOList.size() == 2);
    // Record 2 was put in at index 3, so the vector has been sorted in place, newest first. The
    // card points into it and needs it alive and unchanged.
    CHECK(sections[1].recommendContentVOList[0].sourceRecord == &records[1]);
}

TEST_CASE("a card tells the episode and how much was watched")
{
    // The temporary stream is closed at the end of this statement, so the texts are on disk before
    // they are loaded.
    std::ofstream("texts.ini") << "STRID_EPISODE=Ep.\nSTRID_WATCHED=Watched:\n";
    REQUIRE(ui::LangStrings::Instance()->LoadFromFile(L"texts.ini"));
    std::remove("texts.ini");

    HistoryAlbumStruct record = Watched("x7", "A", 1, 1);
    record.category = 2;
    record.episodeNo = 3;
    record.totalDuration = 3;
    const AlbumStruct album = MakeHistoryAlbum(record);
    CHECK(album.id == 0); // no number: a card that leads nowhere, not a crash
    CHECK(album.episodeLabel == L" (Ep.3)");
    CHECK(album.subTitle == L"Watched:33%");
    record.progress = 4; // the film is longer than the service says
    CHECK(MakeHistoryAlbum(record).subTitle == L"Watched:100%");

    record.category = 0;
    // A zero duration must not be used as a divisor; progress is still 4, and the card says 0%.
    record.totalDuration = 0;
    CHECK(MakeHistoryAlbum(record).episodeLabel.empty());
    CHECK(MakeHistoryAlbum(record).subTitle == L"Watched:0%");
}

TEST_CASE("the service's records are merged into the local ones")
{
    std::vector<HistoryAlbumStruct> local{Watched("same", "A", 10, 1), Watched("older", "B", 20, 1),
                                          Watched("renamed", "C", 30, 1)};
    local[1].rate = 1.5;
    std::vector<HistoryAlbumStruct> service{Watched("same", "A", 10, 2), Watched("older", "B", 21, 2),
                                            Watched("renamed", "Ц", 5, 2), Watched("new", "D", 1, 2)};
    service[0].horizontalUrl = "cover";
    service[0].resourceNum = 12;
    const auto merged = MergeLocalHistory(service, local);

    std::string result;
    for (const auto& record : merged)
        result += record.contentId + '/' + record.contentTitle + '/' + std::to_string(record.progress) + ' ';
    // The later timestamp decides the progress, and on a tie (10 and 10) the local record wins.
    // The title is the service's even where its record is older. The list runs from time 30 down
    // to 1.
    CHECK(result == "renamed/Ц/1 older/B/2 same/A/1 new/D/2 ");
    CHECK(merged[1].rate == 1.5); // chosen here; the service knows none
    CHECK(merged[2].horizontalUrl == "cover");
    CHECK(merged[2].resourceNum == 12);

    // A wrong clock's time, which is still to come, holds up nothing that the service has been told since.
    HistoryAlbumStruct ahead = Watched("same", "A", utility::time::GetCurrentTimestampInMS() + 3'600'000, 3);
    CHECK(MergeLocalHistory(service, {ahead})[0].progress == 3);
    ahead.state = HISTORY_STATE_UPLOADED;
    // Once uploaded, the local record gives way to the service's older one, so its 3 no longer
    // leads.
    CHECK(MergeLocalHistory(service, {ahead})[0].progress != 3);
}
