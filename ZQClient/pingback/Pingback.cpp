/*
 * Turns what viewers do into events and hands each to post_log as a map of text fields. Typed
 * events arrive partly filled: Send adds the common fields, has a writer turn the event into a map
 * and posts it. SendWith serves events that need just one or two fields more. App starts and play
 * errors fill a map directly, with FillCommonMapFields for the common part. For a played episode,
 * FillVideoPlayContent tells what was played and FillVideoPlayTimes how and when.
 */
#include "ZQClient/pingback/Pingback.h"

#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/pingback/PostLog.h"
#include "utility/Client.h"
#include "utility/Encrypt.h"
#include "utility/Time.h"

#include <charconv>

namespace pingback {

namespace {

std::string FormatVersion(const utility::client::ClientVersion& version)
{
    return std::to_string(version.major) + "." + std::to_string(version.minor) + "." + std::to_string(version.build);
}

// The number that a list of episodes gives to the one that plays; 1 when it is not in there.
std::string SetNumber(const channel::DramaDetailStruct& detail, const std::string& episode_id)
{
    // The loop does not stop at a match, so if an id occurs twice the last one counts.
    int number = 1;
    for (const channel::EpisodeStruct& episode : detail.episodeVo)
        if (episode.id == episode_id)
            number = episode.seriesNo;
    return "第" + std::to_string(number) + "集";
}

// Ids 3 and 8 give "3/8"; an empty list gives an empty text.
std::string JoinIds(const std::vector<channel::TagStruct>& tags)
{
    std::string ids;
    for (const channel::TagStruct& tag : tags)
        ids += (ids.empty() ? "" : "/") + std::to_string(tag.id);
    return ids;
}

std::string TwoDigits(std::uint32_t number)
{
    return (number < 10 ? "0" : "") + std::to_string(number);
}

// 59:59, from one hour on 1:00:00
std::string FormatPosition(std::uint32_t seconds)
{
    // 3725 seconds: 62 % 60 is 2 and the rest is 5, so "02:05", and with the hour in front
    // "1:02:05".
    const std::string rest = TwoDigits(seconds / 60 % 60) + ":" + TwoDigits(seconds % 60);
    return seconds < 3600 ? rest : std::to_string(seconds / 3600) + ":" + rest;
}

// Six decimals and a point, whatever the locale.
std::string FormatSpeed(float speed)
{
    // A float has at most 39 digits before the point; with sign, point and six decimals that makes
    // 47 characters, so the conversion can't run out of room.
    char text[64];
    const auto end = std::to_chars(text, text + sizeof text, speed, std::chars_format::fixed, 6);
    return std::string(text, end.ptr);
}

void SetSource(PingbackVideoEvent& event, const PlaySourceInfo& source)
{
    event.sourcePage = source.page;
    event.sourceChannel = JoinSource(source.channelPrefix, source.channel);
    event.sourceSection = JoinSource(source.sectionPrefix, source.section);
}

// Completes an event and sends what its writer makes of it, after the fields that are given.
template <class Event>
void Send(Event& event, void (*write)(FieldMap&, const Event&))
{
    // Writes into the caller's event, so one that is sent again gets a new timestamp here.
    FillCommonFields(event);
    FieldMap map;
    write(map, event);
    post_log(map);
}

// The map is a copy that starts with the event's own fields; the common ones are added to it.
void SendWith(PingbackEvent& event, FieldMap map)
{
    FillCommonFields(event);
    WriteCommonFields(map, event);
    post_log(map);
}

void SendAppStart(const char* type)
{
    // The name has to be in the map first, because FillCommonMapFields reads it from there.
    FieldMap map{{"UM_Key_EventName", "UM_Event_AppStart"}};
    FillCommonMapFields(map);
    map["UM_Key_AppStartType"] = type;
    post_log(map);
}

} // namespace

const char* CategoryName(int category)
{
    // A category other than 0 and 1 gives an empty text instead of reading past the array.
    constexpr const char* names[] = {"电影", "剧集"};
    return category == 0 || category == 1 ? names[category] : "";
}

std::string JoinSource(const std::string& parent, const std::string& name)
{
    // "a" and "b" give "a#@#b". Without a parent the name stands alone, with no separator in
    // front.
    return parent.empty() ? name : parent + "#@#" + name;
}

void FillCommonFields(PingbackEvent& event, bool with_user)
{
    const CZQClientEnvManager& env = CZQClientEnvManager::GetInstance();
    const utility::client::ClientVersion version = utility::client::GetClientVersion();
    event.channel = env.GetChannel();
    // When the environment has no version code the minor number takes its place: "2" for 1.2.3.
    event.versionCode = env.version_code.empty() ? std::to_string(version.minor) : env.version_code;
    event.version = FormatVersion(version);
    event.deviceId = utility::client::ReadClientID();
    event.areaCode = env.area_code;
    event.localTimestamp = std::to_string(utility::time::GetCurrentTimestampInMS());
    event.country = CNetManager::GetInstance().GetHttpClient().GetPingbackCountry();

    // Without a signed-in viewer, or when the caller declines, the user fields keep what the event
    // already holds.
    if (!with_user || !IsViewerSignedIn())
        return;
    const login::UserInfo user = GetViewer();
    event.userId = std::to_string(user.userId);
    event.userType = user.userVipInfo.IsMember() ? "会员" : "已登录用户";
    event.userLevel.clear();
}

void FillCommonMapFields(FieldMap& map)
{
    PingbackEvent event;
    FillCommonFields(event);
    // If the map has no name yet, this adds an empty one.
    event.eventName = map["UM_Key_EventName"];
    // These events have words of their own for who the viewer is.
    if (!event.userId.empty())
        event.userType = event.userType == "会员" ? "付费用户" : "非付费用户";

    FieldMap common{{"UM_Key_ErrorsType", ""}, {"UM_Key_Errors", ""}};
    WriteCommonFields(common, event);
    // Common values replace equal keys in the map, the empty error fields included; other keys
    // stay. Whoever has an error to report must therefore write it after this call.
    for (const auto& [key, value] : common)
        map[key] = value;
}

void WriteMediaMapFields(FieldMap& map, const channel::DramaDetailStruct& detail, const PlayRecord& record)
{
    // An empty episode id means that nothing plays. Name, season, definition and set number are
    // then sent empty, while the address is not written at all; the ids are copied as they are.
    const bool playing = !record.episodeId.empty();
    if (playing)
        map["UM_Key_VideoURL"] = record.url;
    map["UM_Key_VideoName"] = playing ? detail.name : "";
    map["UM_Key_VideoID"] = record.episodeId;
    map["UM_Key_UUID"] = record.uuid;
    map["UM_Key_SeasonID"] = playing ? detail.id : "";
    map["UM_Key_Definition"] = playing ? record.definition : "";
    map["UM_Key_SetNumber"] = playing ? SetNumber(detail, record.episodeId) : "";
}

void FillVideoPlayContent(PingbackVideoPlayEvent& event, const channel::DramaDetailStruct& detail,
                          const PlayerPlayInfo& play)
{
    const PlayRecord& record = play.record;
    event.videoName = detail.name;
    event.videoId = record.episodeId;
    event.seasonId = record.dramaId;
    event.uuid = record.uuid;
    event.videoUrl = record.url;
    event.videoCategory1 = detail.drameTypeVo.drameType;
    // A record without an address counts as played offline.
    event.playType = record.url.empty() ? "离线" : "在线";
    event.playPage = "详情播放页";
    event.videoCategory2 = JoinIds(detail.tagList);
    event.areaId = JoinIds(detail.areaList);
    event.videoType = CategoryName(detail.category);
    SetSource(event, record.source);
    event.upTime = std::to_string(detail.year);
    // The code is only the fallback: a definition with the same code among those of the player
    // replaces it with its description.
    event.definition = record.definition;
    for (const channel::DefinitionStruct& definition : play.definitions)
        if (definition.code == record.definition)
            event.definition = definition.description;
    event.setNumber = SetNumber(detail, record.episodeId);
}

void FillVideoPlayTimes(PingbackVideoPlayEvent& event, const PlayRecord& record, int total, float rate)
{
    event.fullScreen = record.isFullScreen ? "是" : "否";
    event.duration = std::to_string(record.playedMs / 1000);
    event.videoDuration = std::to_string(total);
    event.lang = CZQClientEnvManager::GetInstance().GetLanguageCode();
    // A rate of zero or less counts as normal speed and is sent as "1.000000".
    event.playSpeed = FormatSpeed(rate > 0 ? rate : 1);
    event.requestTime = std::to_string(record.requestTime);
    event.responseTime = std::to_string(record.responseTime);
    event.firstFrameTime = std::to_string(record.firstFrameTime);
    // The end is the moment of this call, not a value from the record, so the times have to be
    // filled in when playing is over.
    event.playEndTime = std::to_string(utility::time::GetCurrentTimestampInMS());
    event.autoPlay = record.isContinuousPlay ? "自动播放" : "";
    event.continuousPlay = record.isContinuousPlay ? "连续1集" : "";
    event.startFrame = FormatPosition(record.startMs / 1000);
}

void SendAppColdStart()
{
    SendAppStart(CZQClientEnvManager::GetInstance().launch_mode == LAUNCH_AUTORUN ? "自启动" : "冷启动");
}

void SendAppHotStart()
{
    SendAppStart("热启动");
}

void SendLoginSucceeded()
{
    const std::string& type = CZQClientEnvManager::GetInstance().login_type;
    // Any type but "email" and "mobile" counts as a login by QR code, an empty one too.
    const char* way = type == "email" ? "邮箱登录" : type == "mobile" ? "手机号登录" : "扫码登录";
    PingbackEvent event("UM_Event_LoginSuc");
    SendWith(event, {{"UM_Key_LoginType", way}});
}

void SendPage(PingbackPageEvent& event)
{
    Send(event, WritePageViewFields);
}

void SendContentExposure(PingbackContentExposureEvent& event)
{
    Send(event, WriteContentExposureFields);
}

void SendContentExposureList(std::vector<PingbackContentExposureEvent>& events)
{
    // Each event is posted on its own, and an empty list posts nothing.
    for (PingbackContentExposureEvent& event : events)
        SendContentExposure(event);
}

void SendContentClick(PingbackContentClickEvent& event)
{
    Send(event, WriteContentClickFields);
}

void SendModularExposure(PingbackModularExposureEvent& event)
{
    Send(event, WriteModularExposureFields);
}

void SendSearch(PingbackSearchEvent& event)
{
    Send(event, WriteSearchFields);
}

void SendButtonClick(PingbackModularClickEvent& event)
{
    Send(event, WriteButtonClickFields);
}

void SendErrors(PingbackErrorsEvent& event)
{
    Send(event, WriteErrorFields);
}

void SendButtonModularClick(PingbackEvent2& event)
{
    SendWith(event, {{"UM_Key_ButtonName", event.buttonName}, {"UM_Key_Modular", event.place}});
}

void SendPurchaseEntrance(PingbackEvent1& event)
{
    SendWith(event, {{"UM_Key_PurchaseEntrance", event.purchaseEntrance}});
}

void SendBuyVideoButtonClick(PingbackEvent2& event)
{
    // Unlike in SendButtonModularClick, the place goes out as the purchase entrance here, not as
    // the module.
    SendWith(event, {{"UM_Key_ButtonName", event.buttonName}, {"UM_Key_PurchaseEntrance", event.place}});
}

void SendVideoPlayClick(const std::string& uuid, const std::string& name, const std::string& season_id, int category,
                        const PlaySourceInfo& source)
{
    PingbackVideoEvent event("UM_Event_VideoPlayClick");
    event.videoName = name;
    event.seasonId = season_id;
    event.uuid = uuid;
    event.videoType = CategoryName(category);
    event.playPage = "详情播放页";
    event.trial = "否";
    SetSource(event, source);
    Send(event, WriteVideoFields);
}

void SendVideoPlay(const channel::DramaDetailStruct& detail, const PlayerPlayInfo& play, int total, int played,
                   float rate)
{
    PingbackVideoPlayEvent event;
    FillVideoPlayContent(event, detail, play);
    // 600 of 2400 gives 60000 / 2400, so "25%". A total below 1 gives "0%" instead of a division
    // by zero, and the 64-bit product can't overflow, as an int would from 21474837 on.
    event.rate = std::to_string(total < 1 ? 0 : std::int64_t(played) * 100 / total) + "%";
    FillVideoPlayTimes(event, play.record, total, rate);
    Send(event, WriteVideoPlayFields);
}

void SendVideoPlayProcess(VideoPlayProcessEvent& event)
{
    Send(event, WriteVideoPlayProcessFields);
}

void SendPlayErrors(int stage, const channel::DramaDetailStruct& detail, const PlayRecord& record,
                    const std::string& errors_type, const std::string& errors)
{
    FieldMap map{{"UM_Key_EventName", "UM_Event_Errors"}};
    // Comes before the error texts are set, since it writes empty ones over them.
    FillCommonMapFields(map);
    WriteMediaMapFields(map, detail, record);
    // Other stages are sent without this field.
    if (stage == 4 || stage == 5)
        map["UM_Key_Stage"] = stage == 4 ? "开始播放" : "播放中";
    map["UM_Key_ErrorsType"] = errors_type;
    // Only the error text is URL-encoded; its type goes out as given.
    map["UM_Key_Errors"] = utility::encrypt::url::UrlEncode(errors);
    post_log(map);
}

} // namespace pingback
