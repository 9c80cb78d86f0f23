#pragma once

#include "ZQClient/pingback/PingbackEvents.h"

#include <string>
#include <vector>

namespace channel {
struct DramaDetailStruct;
}
struct PlayRecord;
struct PlayerPlayInfo;
struct PlaySourceInfo;

// Completes and sends the usage events that the windows report. UI thread.
namespace pingback {

// ---- Completing. An event that is sent by post_log itself needs the first of these.
void FillCommonFields(PingbackEvent& event, bool with_user = true);
void FillCommonMapFields(FieldMap& map);
void WriteMediaMapFields(FieldMap& map, const channel::DramaDetailStruct& detail, const PlayRecord& record);
void FillVideoPlayContent(PingbackVideoPlayEvent& event, const channel::DramaDetailStruct& detail,
                          const PlayerPlayInfo& play);
void FillVideoPlayTimes(PingbackVideoPlayEvent& event, const PlayRecord& record, int total, float rate);

// "parent#@#name", or the name alone without a parent: how events name a channel or section.
std::string JoinSource(const std::string& parent, const std::string& name);
// How events name what kind of title an album is.
const char* CategoryName(int category);

// ---- Sending. The common fields of the events are filled in here.
void SendAppColdStart();
void SendAppHotStart(); // shown again, from the tray or by a second start
void SendLoginSucceeded();

void SendPage(PingbackPageEvent& event); // a page was seen, or left
void SendContentExposure(PingbackContentExposureEvent& event);
void SendContentExposureList(std::vector<PingbackContentExposureEvent>& events);
void SendContentClick(PingbackContentClickEvent& event);
void SendModularExposure(PingbackModularExposureEvent& event);
void SendSearch(PingbackSearchEvent& event);
void SendButtonClick(PingbackModularClickEvent& event);
void SendButtonModularClick(PingbackEvent2& event);
void SendPurchaseEntrance(PingbackEvent1& event);
void SendBuyVideoButtonClick(PingbackEvent2& event);
void SendErrors(PingbackErrorsEvent& event);

// A click on a card that plays; the source is the card's.
void SendVideoPlayClick(const std::string& uuid, const std::string& name, const std::string& season_id, int category,
                        const PlaySourceInfo& source);
// Total and played time are in the same unit.
void SendVideoPlay(const channel::DramaDetailStruct& detail, const PlayerPlayInfo& play, int total, int played,
                   float rate);
void SendVideoPlayProcess(VideoPlayProcessEvent& event); // a step of a play
void SendPlayErrors(int stage, const channel::DramaDetailStruct& detail, const PlayRecord& record,
                    const std::string& errors_type, const std::string& errors);

} // namespace pingback
