#pragma once

#include <cstdint>
#include <ctime>
#include <string>

#include "ZQClient/data/login/LoginStruct.h"

namespace login {

// How often offers were shown to a viewer on the day of the last one: on the home page (M) and in the player (P).
struct VipLocalDiscountInfoStruct {
    int MDNC = 0;
    std::tm MDNT{};
    int PDNC = 0;
    std::tm PDNT{};
};

// A viewer as the local database keeps them.
struct SavedUserInfo {
    std::string token;
    std::string headImgUrl;
    std::string extraData;
    std::uint64_t userId = 0;
    int userLevel = 0;
    VipRechargeContinueInfo vipRechargeContinueInfo;
    UserVipInfo userVipInfo;
    std::tm timestamp{}; // of the last save; only read
    std::string name;
    std::string account; // e-mail address, or "+", area code, blank and phone number
    int accountType = -1;
    VipLocalDiscountInfoStruct vipLocalDiscountInfo;
};

} // namespace login
