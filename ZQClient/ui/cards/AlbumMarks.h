#pragma once

#include <string>

#include "ZQClient/data/channel/BadgeStruct.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Label.h"

// What lies over or under a poster, the same on all cards.

// The strip that tells an album's place in a rank list.
struct CRankStrip {
    ui::HBox* strip = nullptr; // "rank_info"
    ui::Control* icon = nullptr;
    ui::Label* text = nullptr;
    std::wstring words;

    // Hidden for a kind of list that has no look of its own.
    void Show(const channel::RankInfoStruct& rank);
    // As wide as its text, but not wider than this. What follows a comma goes whole when there is no room for it.
    void FitText(int max_width);
};

// The first badge of the album, in place of the one that the box shows.
void ShowCornerLabel(ui::Box& corner, const channel::CornerInfoMap& badges, const std::wstring& font);
