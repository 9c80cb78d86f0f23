/*
 * Says which JSON keys fill which members, and parses the service's answers with that. Each record
 * has a Table, picked by its type, which the generic reading functions go through. The parsers
 * below differ mainly in their AnswerRules: which code counts as success, what is demanded of the
 * answer and what the log says. Answers that consist of a bare token share ParseToken, and
 * IsTokenInvalid turns the rules around to recognize one particular refusal.
 */
#include "ZQClient/data/login/LoginStruct.h"

#include "ZQClient/data/json/Answer.h"

namespace login {

using namespace data;

constexpr auto Table(Of<UserVipInfo>)
{
    using R = UserVipInfo;
    return Record{
        kBreaksAll,
        Member("vipLevel", &R::vipLevel),
        Member("vipName", &R::vipName),
        Member("expireTime", &R::expireTime),
        Member("status", &R::status),
    };
}

// The nested userVipInfo is read through the Table of its own type above.
constexpr auto Table(Of<UserInfo>)
{
    using R = UserInfo;
    return Record{
        kBreaksAll,
        Member("userId", &R::userId),
        Member("headImgUrl", &R::headImgUrl),
        Member("countryCode", &R::countryCode),
        Member("mobile", &R::mobile),
        Member("email", &R::email),
        Member("nickName", &R::nickName),
        Object("userVipInfo", &R::userVipInfo, Need::Key),
    };
}

namespace {

// A text that may be missing, but not null.
template <class Text>
struct IfPresent {
    // Stands in a Record beside the Member entries and offers its own Read for it. Key and member
    // pointer are all its state, so it can be part of a constexpr table.
    const char* name;
    Text LoginInfo::*field;

    void Read(const JsonObject& from, LoginInfo& to) const
    {
        // A missing key leaves the member as it was, which is what lets two entries share one
        // member.
        if (const JsonValue* value = from.if_contains(name))
            ReadValue(*value, to.*field);
    }
};
// Lets the entries below be written without a template argument: the type of the text follows from
// the member pointer.
template <class Text>
IfPresent(const char*, Text LoginInfo::*) -> IfPresent<Text>;

} // namespace

constexpr auto Table(Of<LoginInfo>)
{
    using R = LoginInfo;
    // Both token keys fill the same member, so their order matters. With "a" under jwtToken and
    // "b" under token the result is "b"; with jwtToken alone it stays "a".
    return Record{
        kBreaksAll,
        Member("userId", &R::userId),
        IfPresent{"jwtToken", &R::token},
        IfPresent{"token", &R::token}, // wins over the other
        IfPresent{"userName", &R::userName},
        IfPresent{"userHead", &R::userHead},
    };
}

// Unlike the other tables here, a broken message is set to become a default one, so that it need
// not cost the whole page.
constexpr auto Table(Of<UserMessage>)
{
    using R = UserMessage;
    return Record{
        Broken{.becomes_default = true, .logged_as = "login::tag_invoke"},
        Member("id", &R::id),
        Member("isRead", &R::isRead),
        Member("createTime", &R::createTime),
        Member("updateTime", &R::updateTime),
        Member("createTimeStr", &R::createTimeStr),
        Member("content", &R::content),
        Member("targetLink", &R::targetLink),
    };
}

constexpr auto Table(Of<UserMessagePage>)
{
    using R = UserMessagePage;
    return Record{
        kBreaksAll,
        Member("currentPage", &R::currentPage),
        List("results", &R::results, Need::Right),
        Member("isEnd", &R::isEnd),
    };
}

constexpr auto Table(Of<AccountInfo>)
{
    using R = AccountInfo;
    return Record{
        kBreaksAll,
        Member("countryCode", &R::countryCode),
        Member("email", &R::email),
        Member("mobile", &R::mobile),
    };
}

// Texts with these keys also lie in the local database, in the column VIP_RECHARGE_CONTINUE_INFO.
// Renaming a key would make the rows saved before lose that value.
constexpr auto Table(Of<VipRechargeContinueInfo>)
{
    using R = VipRechargeContinueInfo;
    return Record{
        kBreaksAll,
        Member("VEBWS", &R::VEBWS),
        Member("VECTT", &R::VECTT),
        Member("RWCCST", &R::RWCCST),
        Member("RWCSPG", &R::RWCSPG),
        Member("RWCBCSC", &R::RWCBCSC),
    };
}

namespace {

constexpr const char* kFailed = "parse json failed: ";
constexpr const char* kWrongCode = "parse json wrong code: ";
constexpr const char* kWrongData = "parse json wrong data: ";

// An answer whose "data" is a token.
std::string ParseToken(const AnswerRules& rules, const std::string& answer)
{
    // Any data but a string is refused and leaves the token untouched.
    return ParseAnswer<std::string>(rules, answer, [](const JsonValue& data, std::string& token) {
        if (data.is_string())
            ReadValue(data, token);
        return data.is_string();
    });
}

} // namespace

LoginInfo login_parser::ParseLoginInfo(const std::string& answer)
{
    return ParseRecord<LoginInfo>({.parser = "login::login_parser::ParseLoginInfo"}, answer);
}

UserInfo login_parser::ParsePersonalInfo(const std::string& answer)
{
    return ParseRecord<UserInfo>(
        {.parser = "login::login_parser::ParsePersonalInfo", .not_json = kFailed, .wrong_code = kWrongCode}, answer);
}

std::string login_parser::ParseLogoutInfo(const std::string& answer)
{
    return ParseToken({.parser = "login::login_parser::ParseLogoutInfo", .not_json = kFailed, .wrong_code = kWrongCode},
                      answer);
}

VipRechargeContinueInfo login_parser::ParseVipRechargeContinueInfo(const std::string& text)
{
    // The text is the bare record, without the code and data of an answer, hence ReadText. Its
    // result is not looked at: if nothing could be read, the record goes back with its defaults.
    VipRechargeContinueInfo info;
    ReadText({.parser = "login::login_parser::ParseVipRechargeContinueInfo"}, text, [&](const JsonValue& value) {
        ReadValue(value, info);
        return true;
    });
    return info;
}

std::optional<UserMessagePage> user_message::ParseUserMessagePage(const std::string& answer)
{
    // The success code is named here, while the other parsers of data in this file leave it to the
    // default.
    const AnswerRules rules{.parser = "login::user_message::ParseUserMessagePage",
                            .success = "0000",
                            .wrong_code = kWrongCode,
                            .wrong_data = kWrongData,
                            .needs_object = false};
    return ReadAnswer<UserMessagePage>(rules, answer, [](const JsonValue& data, UserMessagePage& page) {
        // The order matters: get_object is reached only for an object. A results of another kind
        // is refused by returning false, while at throws when the key is missing. An empty array
        // still makes a page.
        if (!data.is_object() || !data.get_object().at("results").is_array())
            return false;
        ReadValue(data, page);
        return true;
    });
}

// Differs from the logout answer in its rules: wrong data gets its own log text, and needs_object
// is off.
std::string refresh_token::ParseRefreshToken(const std::string& answer)
{
    return ParseToken({.parser = "login::refresh_token::ParseRefreshToken",
                       .wrong_code = kWrongCode,
                       .wrong_data = kWrongData,
                       .needs_object = false},
                      answer);
}

std::optional<AccountInfo> account_info::ParseAccountInfo(const std::string& answer)
{
    return ParsePage<AccountInfo>({.parser = "login::account_info::ParseAccountInfo",
                                   .wrong_code = kWrongCode,
                                   .wrong_data = kWrongData,
                                   .needs_object = false},
                                  answer);
}

bool check_token::IsTokenInvalid(const std::string& answer)
{
    // The rules are turned around: the code that asks for a new sign-in counts as success, so good
    // means that the token is invalid. An ordinary answer then has the wrong code, and wrong_code
    // is null because that is nothing to log. An answer that cannot be read gives false as well,
    // so false does not prove that the token is valid.
    const AnswerRules rules{.parser = "login::check_token::IsTokenInvalid",
                            .success = kSignInAgain,
                            .wrong_code = nullptr,
                            .needs_message = false,
                            .needs_object = false};
    const bool invalid = Judge(rules, answer).good;
    // Logged here by hand, since to the rules this case is a success.
    if (invalid)
        LogAnswer(rules, kWrongCode, answer);
    return invalid;
}

} // namespace login

// Rows.h calls this for its column, but the Table of the struct is defined in this file. The
// instantiation gives that call something to link to.
template std::string data::ToJson(const login::VipRechargeContinueInfo&);
