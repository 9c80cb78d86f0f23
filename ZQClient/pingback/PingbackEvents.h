#pragma once

#include <map>
#include <string>

// What the client reports about its use. An event is a record of texts, named after the keys under which the operator
// finds them ("UM_Key_SourcePage" is `sourcePage`); its writer puts them into the map that pingback::post_log sends.

struct PingbackEvent {
    explicit PingbackEvent(std::string event_name = {}) : eventName(std::move(event_name)) {}

    std::string eventName;
    std::string userId;
    std::string userType = "未登录用户";
    std::string userLevel;
    std::string country;
    std::string channel; // of distribution
    std::string versionCode;
    std::string version;
    std::string deviceId;
    std::string areaCode;
    std::string keke = "false";
    std::string localTimestamp;
};

enum PingbackPageEventType { PINGBACK_PAGE_VIEW = 0, PINGBACK_PAGE_LEAVE = 1 };

struct PingbackPageEvent : PingbackEvent {
    explicit PingbackPageEvent(int type);

    std::string pageName;
    std::string duration;
    std::string distinctId;
    std::string sourcePage;
    std::string sourceChannel;
    std::string sourceSection;
};

struct PingbackModularClickEvent : PingbackEvent {
    PingbackModularClickEvent() : PingbackEvent("UM_Event_ModularClick") {}

    std::string buttonName;
    std::string sourcePage;
    std::string sourceChannel;
    std::string sourceSection;
    std::string sourceLocation;
    std::string sourceGroup;
};

struct PingbackContentExposureEvent : PingbackEvent {
    PingbackContentExposureEvent() : PingbackEvent("UM_Event_ContentExposure") {}

    std::string contentName;
    std::string contentId;
    std::string contentType;
    std::string exposurePage;
    std::string exposureChannel;
    std::string exposureSection;
    std::string exposureLocation;
    std::string sourceGroup;
    std::string specialTag;
};

struct PingbackContentClickEvent : PingbackEvent {
    PingbackContentClickEvent() : PingbackEvent("UM_Event_ContentClick") {}

    std::string contentName;
    std::string contentId;
    std::string contentType;
    std::string sourcePage;
    std::string sourceChannel;
    std::string sourceSection;
    std::string sourceLocation;
};

struct PingbackSearchEvent : PingbackEvent {
    PingbackSearchEvent() : PingbackEvent("UM_Event_SearchSuc") {}

    std::string searchKeyword;
    std::string keywordType;
    std::string sourcePage;
    std::string sourceChannel;
    std::string searchRecommend;
};

struct PingbackModularExposureEvent : PingbackEvent {
    PingbackModularExposureEvent() : PingbackEvent("UM_Event_ModularExposure") {}

    std::string modularName;
    std::string sourceGroup;
    std::string exposurePage;
    std::string distinctId;
    std::string exposureChannel;
    std::string exposureSection;
    std::string exposureLocation;
};

// The entrance to a purchase was shown. The caller names the event.
struct PingbackEvent1 : PingbackEvent {
    using PingbackEvent::PingbackEvent;

    std::string purchaseEntrance;
};

// A button was clicked. The caller names the event.
struct PingbackEvent2 : PingbackEvent {
    using PingbackEvent::PingbackEvent;

    std::string buttonName;
    std::string place; // the module that has the button, or the entrance to the purchase
};

struct PingbackErrorsEvent : PingbackEvent {
    PingbackErrorsEvent() : PingbackEvent("UM_Event_Errors") {}

    std::string stage;
    std::string errorsType;
    std::string errors;
    std::string errorsId;
    std::string fileSize;
    std::string videoKbps;
    std::string videoName;
    std::string videoId;
    std::string uuid;
    std::string videoUrl;
    std::string downloadKey;
    std::string downloadPercent;
    std::string seasonId;
    std::string videoType;
    std::string percentage;
    std::string duration;
    std::string downloadDuration;
    std::string changeAddressOrNot;
    std::string playerFirm;
    std::string definition;
    std::string rate;
    std::string totalDuration;
    std::string requestTime;
    std::string responseTime;
    std::string firstFrameTime;
    std::string errorTime;
    std::string cumulativeDuration;
};

struct PingbackVideoEvent : PingbackEvent {
    using PingbackEvent::PingbackEvent;

    std::string videoName;
    std::string videoId;
    std::string seasonId;
    std::string uuid;
    std::string videoUrl;
    std::string videoCategory1;
    std::string videoCategory2;
    std::string videoType;
    std::string playType;
    std::string playPage;
    std::string areaId;
    std::string upTime;
    std::string state;
    std::string setNumber;
    std::string trial;
    std::string sourcePage;
    std::string sourceChannel;
    std::string sourceSection;
    std::string sourceGroup;
    std::string sourceLocation;
    std::string definition;
    std::string stuckTime;
};

struct PingbackVideoPlayEvent : PingbackVideoEvent {
    PingbackVideoPlayEvent() : PingbackVideoEvent("UM_Event_VideoPlay") { trial = "否"; }

    std::string autoPlay;
    std::string continuousPlay;
    std::string fullScreen;
    std::string rate;
    std::string duration;
    std::string videoDuration;
    std::string requestTime;
    std::string responseTime;
    std::string firstFrameTime;
    std::string playEndTime;
    std::string startFrame;
    std::string lang;
    std::string playSpeed;
};

namespace pingback {

struct VideoPlayProcessEvent : PingbackEvent {
    VideoPlayProcessEvent() : PingbackEvent("UM_Event_VideoPlayProcess") {}

    std::string stage;
    std::string videoName;
    std::string videoId;
    std::string seasonId;
    std::string uuid;
    std::string videoUrl;
    std::string videoCategory1;
    std::string videoCategory2;
    std::string videoType;
    std::string playType;
    std::string playPage;
    std::string roomId;
    std::string area;
    std::string sourcePage;
    std::string sourceChannel;
    std::string sourceSection;
    std::string sourceGroup;
    std::string specialTag;
    std::string upTime;
    std::string definition;
    std::string setNumber;
    int stuckTime = 0; // sent when above 0
};

using FieldMap = std::map<std::string, std::string>;

// Each writes all fields of its record, the common ones included. What the map holds already stays.
void WriteCommonFields(FieldMap& map, const PingbackEvent& event);
void WritePageViewFields(FieldMap& map, const PingbackPageEvent& event);
void WriteButtonClickFields(FieldMap& map, const PingbackModularClickEvent& event);
void WriteContentExposureFields(FieldMap& map, const PingbackContentExposureEvent& event);
void WriteContentClickFields(FieldMap& map, const PingbackContentClickEvent& event);
void WriteSearchFields(FieldMap& map, const PingbackSearchEvent& event);
void WriteModularExposureFields(FieldMap& map, const PingbackModularExposureEvent& event);
void WriteErrorFields(FieldMap& map, const PingbackErrorsEvent& event);
void WriteVideoPlayProcessFields(FieldMap& map, const VideoPlayProcessEvent& event);
void WriteVideoFields(FieldMap& map, const PingbackVideoEvent& event);
void WriteVideoPlayFields(FieldMap& map, const PingbackVideoPlayEvent& event);

} // namespace pingback
