#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "uikit/controls/Label.h"

namespace login {
struct UserVipInfo;
}
namespace pay {
struct GiveConfig;
}

// How membership and its prices are written, wherever they show.

void ShowPrice(ui::Label& unit_label, ui::Label& price_label, const std::string& unit, int price);
std::wstring FormatPriceWithUnit(const std::string& unit, int price); // empty for no price

// The text id for the days that come with goods as a gift; empty without such a gift.
std::wstring GetGiftTextId(const std::vector<pay::GiveConfig>& gifts);

std::wstring FormatDays(std::int64_t days); // "1 day", "3 days"

// The badge, and beside it until when somebody is a member, since when they are none, or that they never were.
void ShowVipState(ui::Control& badge, ui::Label& time, const login::UserVipInfo& vip);

// What a button that opens the purchase offers the viewer.
std::wstring GetVipButtonTextId();

int GetTextWidth(ui::Label& label);             // of a label of one line
int GetTextHeight(ui::Label& label, int width); // in lines of at most this width
