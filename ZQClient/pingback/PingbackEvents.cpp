#include "ZQClient/pingback/PingbackEvents.h"

PingbackPageEvent::PingbackPageEvent(int type)
{
    if (type == PINGBACK_PAGE_VIEW)
        eventName = "UM_Event_PageView";
    else if (type == PINGBACK_PAGE_LEAVE)
        eventName = "UM_Event_PageLeave";
}

namespace pingback {

namespace {

template <class Event>
struct Field {
    const char* key;
    std::string Event::*text;
};

template <class Event, std::size_t N>
void Write(FieldMap& map, const Event& event, const Field<Event> (&fields)[N])
{
    for (const auto& [key, text] : fields)
        map.try_emplace(key, event.*text);
}

constexpr Field<PingbackEvent> kCommonFields[] = {
    {"UM_Key_EventName", &PingbackEvent::eventName},
    {"UM_Key_UserID", &PingbackEvent::userId},
    {"UM_Key_UserType", &PingbackEvent::userType},
    {"UM_Key_UserLevel", &PingbackEvent::userLevel},
    {"UM_Key_Country", &PingbackEvent::country},
    {"um_channel", &PingbackEvent::channel},
    {"um_versionCode", &PingbackEvent::versionCode},
    {"um_version", &PingbackEvent::version},
    {"deviceId", &PingbackEvent::deviceId},
    {"areaCode", &PingbackEvent::areaCode},
    {"keke", &PingbackEvent::keke},
    {"local_timestamp", &PingbackEvent::localTimestamp},
};

constexpr Field<PingbackPageEvent> kPageFields[] = {
    {"UM_Key_PageName", &PingbackPageEvent::pageName},
    {"duration", &PingbackPageEvent::duration},
    {"UM_Key_DistinctID", &PingbackPageEvent::distinctId},
    {"UM_Key_SourcePage", &PingbackPageEvent::sourcePage},
    {"UM_Key_SourceChannel", &PingbackPageEvent::sourceChannel},
    {"UM_Key_SourceSection", &PingbackPageEvent::sourceSection},
};

constexpr Field<PingbackModularClickEvent> kModularClickFields[] = {
    {"UM_Key_ButtonName", &PingbackModularClickEvent::buttonName},
    {"UM_Key_SourcePage", &PingbackModularClickEvent::sourcePage},
    {"UM_Key_SourceChannel", &PingbackModularClickEvent::sourceChannel},
    {"UM_Key_SourceSection", &PingbackModularClickEvent::sourceSection},
    {"UM_Key_SourceLocation", &PingbackModularClickEvent::sourceLocation},
    {"UM_Key_SourceGroup", &PingbackModularClickEvent::sourceGroup},
};

constexpr Field<PingbackContentExposureEvent> kContentExposureFields[] = {
    {"UM_Key_ContentName", &PingbackContentExposureEvent::contentName},
    {"UM_Key_ContentID", &PingbackContentExposureEvent::contentId},
    {"UM_Key_ContentType", &PingbackContentExposureEvent::contentType},
    {"UM_Key_ExposurePage", &PingbackContentExposureEvent::exposurePage},
    {"UM_Key_ExposureChannel", &PingbackContentExposureEvent::exposureChannel},
    {"UM_Key_ExposureSection", &PingbackContentExposureEvent::exposureSection},
    {"UM_Key_ExposureLocation", &PingbackContentExposureEvent::exposureLocation},
    {"UM_Key_SourceGroup", &PingbackContentExposureEvent::sourceGroup},
    {"UM_Key_SpecialTag", &PingbackContentExposureEvent::specialTag},
};

constexpr Field<PingbackContentClickEvent> kContentClickFields[] = {
    {"UM_Key_ContentName", &PingbackContentClickEvent::contentName},
    {"UM_Key_ContentID", &PingbackContentClickEvent::contentId},
    {"UM_Key_ContentType", &PingbackContentClickEvent::contentType},
    {"UM_Key_SourcePage", &PingbackContentClickEvent::sourcePage},
    {"UM_Key_SourceChannel", &PingbackContentClickEvent::sourceChannel},
    {"UM_Key_SourceSection", &PingbackContentClickEvent::sourceSection},
    {"UM_Key_SourceLocation", &PingbackContentClickEvent::sourceLocation},
};

constexpr Field<PingbackSearchEvent> kSearchFields[] = {
    {"UM_Key_SearchKeyword", &PingbackSearchEvent::searchKeyword},
    {"UM_Key_KeywordType", &PingbackSearchEvent::keywordType},
    {"UM_Key_SourcePage", &PingbackSearchEvent::sourcePage},
    {"UM_Key_SourceChannel", &PingbackSearchEvent::sourceChannel},
    {"UM_key_SearchRecommend", &PingbackSearchEvent::searchRecommend},
};

constexpr Field<PingbackModularExposureEvent> kModularExposureFields[] = {
    {"UM_Key_ModularName", &PingbackModularExposureEvent::modularName},
    {"UM_Key_SourceGroup", &PingbackModularExposureEvent::sourceGroup},
    {"UM_Key_ExposurePage", &PingbackModularExposureEvent::exposurePage},
    {"UM_Key_DistinctID", &PingbackModularExposureEvent::distinctId},
    {"UM_Key_ExposureChannel", &PingbackModularExposureEvent::exposureChannel},
    {"UM_Key_ExposureSection", &PingbackModularExposureEvent::exposureSection},
    {"UM_Key_ExposureLocation", &PingbackModularExposureEvent::exposureLocation},
};

constexpr Field<PingbackErrorsEvent> kErrorsFields[] = {
    {"UM_Key_Stage", &PingbackErrorsEvent::stage},
    {"UM_Key_ErrorsType", &PingbackErrorsEvent::errorsType},
    {"UM_Key_Errors", &PingbackErrorsEvent::errors},
    {"UM_Key_ErrorsID", &PingbackErrorsEvent::errorsId},
    {"UM_Key_FileSize", &PingbackErrorsEvent::fileSize},
    {"UM_Key_VideoKBPS", &PingbackErrorsEvent::videoKbps},
    {"UM_Key_VideoName", &PingbackErrorsEvent::videoName},
    {"UM_Key_VideoID", &PingbackErrorsEvent::videoId},
    {"UM_Key_UUID", &PingbackErrorsEvent::uuid},
    {"UM_Key_VideoURL", &PingbackErrorsEvent::videoUrl},
    {"UM_Key_Download_Key", &PingbackErrorsEvent::downloadKey},
    {"UM_Key_Download_Percent", &PingbackErrorsEvent::downloadPercent},
    {"UM_Key_SeasonID", &PingbackErrorsEvent::seasonId},
    {"UM_Key_VideoType", &PingbackErrorsEvent::videoType},
    {"UM_Key_Percentage", &PingbackErrorsEvent::percentage},
    {"UM_Key_Duration", &PingbackErrorsEvent::duration},
    {"UM_Key_DownloadDuration", &PingbackErrorsEvent::downloadDuration},
    {"UM_Key_ChangeAddressOrNot", &PingbackErrorsEvent::changeAddressOrNot},
    {"UM_Key_PlayerFirm", &PingbackErrorsEvent::playerFirm},
    {"UM_Key_Definition", &PingbackErrorsEvent::definition},
    {"UM_Key_Rate", &PingbackErrorsEvent::rate},
    {"UM_Key_TotalDuration", &PingbackErrorsEvent::totalDuration},
    {"UM_Key_RequestTime", &PingbackErrorsEvent::requestTime},
    {"UM_Key_ResponseTime", &PingbackErrorsEvent::responseTime},
    {"UM_Key_FirstFrameTime", &PingbackErrorsEvent::firstFrameTime},
    {"UM_Key_ErrorTime", &PingbackErrorsEvent::errorTime},
    {"UM_Key_CumulativeDuration", &PingbackErrorsEvent::cumulativeDuration},
};

constexpr Field<PingbackVideoEvent> kVideoFields[] = {
    {"UM_Key_VideoName", &PingbackVideoEvent::videoName},
    {"UM_Key_VideoID", &PingbackVideoEvent::videoId},
    {"UM_Key_SeasonID", &PingbackVideoEvent::seasonId},
    {"UM_Key_UUID", &PingbackVideoEvent::uuid},
    {"UM_Key_VideoURL", &PingbackVideoEvent::videoUrl},
    {"UM_Key_VideoCategory1", &PingbackVideoEvent::videoCategory1},
    {"UM_Key_VideoCategory2", &PingbackVideoEvent::videoCategory2},
    {"UM_Key_VideoType", &PingbackVideoEvent::videoType},
    {"UM_Key_PlayType", &PingbackVideoEvent::playType},
    {"UM_Key_PlayPage", &PingbackVideoEvent::playPage},
    {"UM_Key_AreaID", &PingbackVideoEvent::areaId},
    {"UM_Key_UpTime", &PingbackVideoEvent::upTime},
    {"UM_Key_State", &PingbackVideoEvent::state},
    {"UM_Key_SetNumber", &PingbackVideoEvent::setNumber},
    {"UM_Key_Trial", &PingbackVideoEvent::trial},
    {"UM_Key_SourcePage", &PingbackVideoEvent::sourcePage},
    {"UM_Key_SourceChannel", &PingbackVideoEvent::sourceChannel},
    {"UM_Key_SourceSection", &PingbackVideoEvent::sourceSection},
    {"UM_Key_SourceGroup", &PingbackVideoEvent::sourceGroup},
    {"UM_Key_SourceLocation", &PingbackVideoEvent::sourceLocation},
    {"UM_Key_Definition", &PingbackVideoEvent::definition},
    {"UM_Key_StuckTime", &PingbackVideoEvent::stuckTime},
};

constexpr Field<PingbackVideoPlayEvent> kVideoPlayFields[] = {
    {"UM_Key_AutoPlay", &PingbackVideoPlayEvent::autoPlay},
    {"UM_Key_ContinuousPlay", &PingbackVideoPlayEvent::continuousPlay},
    {"UM_Key_FullScreen", &PingbackVideoPlayEvent::fullScreen},
    {"UM_Key_Rate", &PingbackVideoPlayEvent::rate},
    {"UM_Key_Duration", &PingbackVideoPlayEvent::duration},
    {"UM_Key_VideoDuration", &PingbackVideoPlayEvent::videoDuration},
    {"UM_Key_RequestTime", &PingbackVideoPlayEvent::requestTime},
    {"UM_Key_ResponseTime", &PingbackVideoPlayEvent::responseTime},
    {"UM_Key_FirstFrameTime", &PingbackVideoPlayEvent::firstFrameTime},
    {"UM_Key_PlayEndTime", &PingbackVideoPlayEvent::playEndTime},
    {"UM_Key_StartFrame", &PingbackVideoPlayEvent::startFrame},
    {"UM_Key_Lang", &PingbackVideoPlayEvent::lang},
    {"UM_Key_PlaySpeed", &PingbackVideoPlayEvent::playSpeed},
};

constexpr Field<VideoPlayProcessEvent> kVideoPlayProcessFields[] = {
    {"UM_Key_Stage", &VideoPlayProcessEvent::stage},
    {"UM_Key_VideoName", &VideoPlayProcessEvent::videoName},
    {"UM_Key_VideoID", &VideoPlayProcessEvent::videoId},
    {"UM_Key_SeasonID", &VideoPlayProcessEvent::seasonId},
    {"UM_Key_UUID", &VideoPlayProcessEvent::uuid},
    {"UM_Key_VideoURL", &VideoPlayProcessEvent::videoUrl},
    {"UM_Key_VideoCategory1", &VideoPlayProcessEvent::videoCategory1},
    {"UM_Key_VideoCategory2", &VideoPlayProcessEvent::videoCategory2},
    {"UM_Key_VideoType", &VideoPlayProcessEvent::videoType},
    {"UM_Key_PlayType", &VideoPlayProcessEvent::playType},
    {"UM_Key_PlayPage", &VideoPlayProcessEvent::playPage},
    {"UM_Key_RoomID", &VideoPlayProcessEvent::roomId},
    {"UM_Key_Area", &VideoPlayProcessEvent::area},
    {"UM_Key_SourcePage", &VideoPlayProcessEvent::sourcePage},
    {"UM_Key_SourceChannel", &VideoPlayProcessEvent::sourceChannel},
    {"UM_Key_SourceSection", &VideoPlayProcessEvent::sourceSection},
    {"UM_Key_SourceGroup", &VideoPlayProcessEvent::sourceGroup},
    {"UM_Key_SpecialTag", &VideoPlayProcessEvent::specialTag},
    {"UM_Key_UpTime", &VideoPlayProcessEvent::upTime},
    {"UM_Key_Definition", &VideoPlayProcessEvent::definition},
    {"UM_Key_SetNumber", &VideoPlayProcessEvent::setNumber},
};

} // namespace

void WriteCommonFields(FieldMap& map, const PingbackEvent& event)
{
    Write(map, event, kCommonFields);
}

void WritePageViewFields(FieldMap& map, const PingbackPageEvent& event)
{
    Write(map, event, kPageFields);
    WriteCommonFields(map, event);
}

void WriteButtonClickFields(FieldMap& map, const PingbackModularClickEvent& event)
{
    Write(map, event, kModularClickFields);
    WriteCommonFields(map, event);
}

void WriteContentExposureFields(FieldMap& map, const PingbackContentExposureEvent& event)
{
    Write(map, event, kContentExposureFields);
    WriteCommonFields(map, event);
}

void WriteContentClickFields(FieldMap& map, const PingbackContentClickEvent& event)
{
    Write(map, event, kContentClickFields);
    WriteCommonFields(map, event);
}

void WriteSearchFields(FieldMap& map, const PingbackSearchEvent& event)
{
    Write(map, event, kSearchFields);
    WriteCommonFields(map, event);
}

void WriteModularExposureFields(FieldMap& map, const PingbackModularExposureEvent& event)
{
    Write(map, event, kModularExposureFields);
    WriteCommonFields(map, event);
}

void WriteErrorFields(FieldMap& map, const PingbackErrorsEvent& event)
{
    Write(map, event, kErrorsFields);
    WriteCommonFields(map, event);
}

void WriteVideoFields(FieldMap& map, const PingbackVideoEvent& event)
{
    Write(map, event, kVideoFields);
    WriteCommonFields(map, event);
}

void WriteVideoPlayFields(FieldMap& map, const PingbackVideoPlayEvent& event)
{
    Write(map, event, kVideoPlayFields);
    WriteVideoFields(map, event);
}

void WriteVideoPlayProcessFields(FieldMap& map, const VideoPlayProcessEvent& event)
{
    Write(map, event, kVideoPlayProcessFields);
    if (event.stuckTime > 0)
        map.try_emplace("UM_Key_StuckTime", std::to_string(event.stuckTime));
    WriteCommonFields(map, event);
}

} // namespace pingback
