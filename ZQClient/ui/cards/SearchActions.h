#pragma once

#include "ZQClient/core/PlayRecord.h"
#include "ZQClient/ui/cards/CardActions.h"
#include "uikit/controls/Control.h"

// What the results of a search, their episode lists and the hot searches share.

// How usage events call these places.
inline constexpr char kSearchPageName[] = "搜索结果页";
inline constexpr char kHotSearchSection[] = "热搜榜单";
inline constexpr char kSearchVipOffer[] = "开通VIP，享精彩内容";

struct SearchedAlbum {
    CardContent content;
    PlaySourceInfo source;
    int position = 0; // in its list, from 1
};

// Plays it, or that episode of it, and reports the click. False without a player.
bool PlaySearchedAlbum(const SearchedAlbum& album, std::optional<int> episode = std::nullopt);
void ReportSearchClick(const CardContent& content, int position);

void ShowVipCorner(ui::Control& episode, bool show); // after its width is set
