#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/data/channel/HistoryStruct.h"

class CCustomBaseBox;
struct PlaySourceInfo;

// What a click on a card does, whatever the card looks like.

struct CardContent {
    std::uint64_t id = 0;
    int category = 0; // 0 film, 1 series
    std::wstring title;
};

// Where the viewer stopped: what this computer knows or what a card was told, as of another device, whichever is newer.
// Without an episode when neither says anything.
channel::HistoryAlbumStruct FindPlace(std::uint64_t content_id, const channel::HistoryAlbumStruct& told = {});

// Plays the content from where the viewer stopped, and reports the click. False, and nothing happens, when there is no
// player yet or no content.
bool PlayOnClick(const CCustomBaseBox& card, const CardContent& content, const channel::HistoryAlbumStruct& told = {});
// For the card of a history record.
bool ResumeOnClick(const CCustomBaseBox& card, const channel::HistoryAlbumStruct& shown);

// For those who report the click in their own way. They give the uuid of the play, or nothing.
std::string StartPlaying(const PlaySourceInfo& source, const CardContent& content,
                         const channel::HistoryAlbumStruct& place);
std::string StartEpisode(const PlaySourceInfo& source, const CardContent& content, int number);
// As from the history also when that knows nothing of it.
std::string StartFromHistory(const PlaySourceInfo& source, const std::string& content_id, int category);

// Only tells that the card was clicked.
void ReportContentClick(const CCustomBaseBox& card, const CardContent& content);

// A link of the service: to a page outside, or to a place in the client. False when it is neither.
bool FollowJump(const CCustomBaseBox& card, const std::string& address);
void OpenVipFromCard(const CCustomBaseBox& card);
