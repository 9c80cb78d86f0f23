#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

#include "platform/window/Types.h"

class CHoverPopAlbumWindow;

// Links inside the service's answers that lead to a place in the client, or out of it.
inline constexpr std::string_view kJumpInnerPrefix = "pimpim://jump/inner/";
inline constexpr std::string_view kJumpInnerDrama = "pimpim://jump/inner/Drama";
inline constexpr std::string_view kJumpInnerMovie = "pimpim://jump/inner/Movie";
inline constexpr std::string_view kJumpOuterPrefix = "pimpim://jump/outer?url="; // utility::system::OpenLink opens it
inline constexpr std::string_view kJumpVipCharge = "pimpim://jump/inner/vip_charge";
inline constexpr std::string_view kJumpComingSoon = "pimpim://jump/inner/coming_soon";
inline constexpr std::string_view kJumpCategory = "pimpim://jump/inner/category";

// That the player offers, from the fastest.
inline constexpr std::array kPlaySpeeds{2.0F, 1.5F, 1.25F, 1.0F, 0.75F, 0.5F};

// A price tries them together, from the first, until it fits its box.
inline constexpr std::array<std::wstring_view, 7> kPriceFontsLarge{
    L"system_bold_24", L"system_bold_23", L"system_bold_22", L"system_bold_21",
    L"system_bold_20", L"system_bold_19", L"system_bold_18"};
inline constexpr std::array<std::wstring_view, 7> kPriceFontsSmall{
    L"system_bold_14", L"system_bold_13", L"system_bold_12", L"system_bold_11",
    L"system_bold_10", L"system_bold_9",  L"system_bold_8"};

// The enlarged card over each window that shows cards, by that window. UI thread.
inline std::map<HWND, CHoverPopAlbumWindow*> hover_pop_windows;
