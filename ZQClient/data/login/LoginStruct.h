#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace login {

struct UserVipInfo {
    int vipLevel = 0;
    std::string vipName;
    std::int64_t expireTime = 0; // milliseconds
    int status = 0;

    bool IsMember() const { return status == 1; }
    bool HasExpired() const { return status == 2; }
    bool operator==(const UserVipInfo&) const = default;
};

// The signed-in user; `userId` 0 means nobody.
struct UserInfo {
    std::uint64_t userId = 0;
    std::string headImgUrl;
    std::string countryCode;
    std::string mobile;
    std::string email;
    std::wstring nickName;
    UserVipInfo userVipInfo;
    int accountType = -1; // 0 e-mail address, 1 phone number, -1 not set

    bool operator==(const UserInfo&) const = default;
};

// The result of a login.
struct LoginInfo {
    std::uint64_t userId = 0;
    std::wstring userName;
    std::string userHead;
    std::string token;
    int accountType = -1; // as in UserInfo
};

struct UserMessage {
    std::uint64_t id = 0;
    bool isRead = false;
    std::uint64_t createTime = 0;
    std::uint64_t updateTime = 0;
    std::string createTimeStr;
    std::string content;
    std::string targetLink;
};

struct UserMessagePage {
    int currentPage = 0;
    std::vector<UserMessage> results;
    bool isEnd = false;
};

// The account that a user signs in with.
struct AccountInfo {
    std::wstring countryCode;
    std::wstring email;
    std::wstring mobile;
};

// How often the reminders of membership were shown to a user; times are in seconds. The local database keeps it as
// the text that data::ToJson writes.
struct VipRechargeContinueInfo {
    int VEBWS = 0;            // expiry reminders queued so far
    std::uint64_t VECTT = 0;  // when the retention pop-up was last shown
    std::uint64_t RWCCST = 0; // names the day that the two counters below belong to
    int RWCSPG = 0;           // offers shown that day
    int RWCBCSC = 0;          // lowest prices shown that day
};

namespace login_parser {
LoginInfo ParseLoginInfo(const std::string& answer);
UserInfo ParsePersonalInfo(const std::string& answer);
std::string ParseLogoutInfo(const std::string& answer); // the token to keep for a quick login
VipRechargeContinueInfo ParseVipRechargeContinueInfo(const std::string& text);
} // namespace login_parser

namespace user_message {
std::optional<UserMessagePage> ParseUserMessagePage(const std::string& answer);
}

namespace refresh_token {
std::string ParseRefreshToken(const std::string& answer);
}

namespace account_info {
std::optional<AccountInfo> ParseAccountInfo(const std::string& answer);
}

namespace check_token {
bool IsTokenInvalid(const std::string& answer);
}

} // namespace login
