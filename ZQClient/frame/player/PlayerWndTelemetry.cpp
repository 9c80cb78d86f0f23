// What the operator learns about the course of a play.

#include "ZQClient/frame/player/PlayerWndInternal.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/pingback/Pingback.h"

namespace {

// Puts the separator before an id when something already stands in the text, so ids 3 and 7 with
// "/" give "3/7" and an empty list gives an empty string.
std::string JoinIds(const std::vector<channel::TagStruct>& tags, const char* separator)
{
    std::string text;
    for (const channel::TagStruct& tag : tags)
        text += (text.empty() ? "" : separator) + std::to_string(tag.id);
    return text;
}

const char* VideoType(int category)
{
    return category == 2 ? "短视频" : pingback::CategoryName(category);
}

} // namespace

// Looks the code of the playing quality up in the list that came with the stream. When the list
// doesn't hold it, the code itself is reported, so the field still tells which quality it was.
std::string CPlayerWndInternal::DefinitionText() const
{
    const std::string& code = front_.record.definition;
    const auto known = std::ranges::find(front_.definitions, code, &channel::DefinitionStruct::code);
    return known == front_.definitions.end() ? code : known->description;
}

void CPlayerWndInternal::SendVideoPlayProcess(int stage, int stuck_ms)
{
    const PlayRecord& record = front_.record;
    const channel::DramaDetailStruct& detail = drama_detail_;
    // Stays 1 when no episode in the details has the id that plays, for instance while the episode
    // list is empty.
    int number = 1;
    for (const channel::EpisodeStruct& episode : detail.episodeVo)
        if (episode.id == record.episodeId)
            number = episode.seriesNo;

    pingback::VideoPlayProcessEvent event;
    event.stage = std::to_string(stage);
    event.videoName = detail.name.empty() ? record.source.title : detail.name;
    event.videoId = record.dramaId;
    event.seasonId = std::to_string(detail.seriesNo);
    event.uuid = record.uuid;
    event.videoUrl = record.url;
    event.videoCategory1 = detail.drameTypeVo.drameType;
    event.videoCategory2 = JoinIds(detail.tagList, "/");
    event.videoType = VideoType(detail.category);
    event.playType = "在线";
    event.playPage = "详情播放页";
    event.area = JoinIds(detail.areaList, ";");
    event.sourcePage = record.source.page;
    event.sourceChannel = pingback::JoinSource(record.source.channelPrefix, record.source.channel);
    event.sourceSection = pingback::JoinSource(record.source.sectionPrefix, record.source.section);
    event.upTime = std::to_string(detail.year);
    event.definition = DefinitionText();
    event.setNumber = "第" + std::to_string(number) + "集";
    event.stuckTime = stuck_ms;
    pingback::SendVideoPlayProcess(event);
}

// Reports one fault and moves the mark from which the next one is measured. The wished position,
// not one asked of the engine, gives both the percentage and the duration in seconds.
void CPlayerWndInternal::SendPlayError(int stage, const std::string& errors, const std::string& code)
{
    PlayRecord& record = front_.record;
    const std::int64_t now = NowInMs();
    // 100.0 makes this a floating-point product: in int, a position beyond about six hours in
    // milliseconds would overflow. 45,000 of 60,000 ms gives 75. A length of 0, not known yet,
    // gives 0 instead of a division by zero.
    const int share =
        front_.LengthMs() == 0 ? 0 : static_cast<int>(std::lround(wish_.position_ms * 100.0 / front_.LengthMs()));

    PingbackErrorsEvent event;
    event.stage = std::to_string(stage);
    event.errorsType = "PC播放错误";
    event.errors = errors;
    event.errorsId = code;
    event.videoName = drama_detail_.name.empty() ? record.source.title : drama_detail_.name;
    event.videoId = record.dramaId;
    event.uuid = record.uuid;
    event.videoUrl = record.url;
    event.seasonId = std::to_string(drama_detail_.seriesNo);
    event.videoType = VideoType(drama_detail_.category);
    event.percentage = event.rate = std::to_string(share);
    event.duration = std::to_string(wish_.position_ms / 1000);
    event.playerFirm = "VLCPlayer";
    event.definition = DefinitionText();
    event.totalDuration = std::to_string(front_.LengthMs() / 1000);
    event.requestTime = std::to_string(record.requestTime);
    event.responseTime = std::to_string(record.responseTime);
    event.firstFrameTime = std::to_string(record.firstFrameTime);
    event.errorTime = std::to_string(now);
    // The time counts from the later of first frame and last report. With the frame at 1,000, a
    // report at 5,000 and now at 9,000, it is 4,000. Before the first frame, now stands in for it
    // and the result is 0.
    const std::int64_t first_frame = record.firstFrameTime == 0 ? now : record.firstFrameTime;
    event.cumulativeDuration = std::to_string(now - std::max(first_frame, record.lastErrorReportTime));
    // Has to follow the subtraction above, which needs the previous report's time.
    record.lastErrorReportTime = now;
    pingback::SendErrors(event);
}

void CPlayerWndInternal::SendPlayErrors(const std::string& errors_type, const std::string& errors)
{
    constexpr int while_starting = 4;
    constexpr int while_playing = 5;
    pingback::SendPlayErrors(front_.record.firstFrameTime == 0 ? while_starting : while_playing, drama_detail_,
                             front_.record, errors_type, errors);
}

void CPlayerWndInternal::SendVideoPlay(bool at_end)
{
    // Takes the flag and clears it in one step, so a second call for the same play sends nothing
    // until the flag is set again.
    if (!std::exchange(has_unreported_play_, false))
        return;
    SendVideoPlayProcess(at_end ? STAGE_ENDED : STAGE_LEFT);
    PlayRecord& record = front_.record;
    const int total = front_.LengthMs() / 1000;
    // Whole seconds, capped at the length: 45,900 ms played counts as 45, and 95,500 ms of a
    // 90-second film as 90. A film that reached its end counts as fully played, whatever was
    // measured.
    const int played = at_end ? total : std::min(static_cast<int>(record.playedMs / 1000), total);
    pingback::SendVideoPlay(drama_detail_, GetPlayInfo(), total, played, wish_.speed);
    record.playedMs = 0;
}
