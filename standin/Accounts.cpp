#include "standin/Accounts.h"

#include <algorithm>

#include "standin/Cipher.h"
#include "standin/Service.h"

namespace standin::accounts {

namespace json = boost::json;

namespace {

constexpr std::size_t kMostTokens = 30;
constexpr std::int64_t kCodeLife = 10 * 60 * 1000;

std::string TokenKey(const std::string& token)
{
    return cipher::ToHex(cipher::HmacSha256("token", token));
}

std::uint64_t FindUser(const State& state, const auto& matches)
{
    for (const auto& member : state.at("users").as_object()) {
        if (matches(member.value().as_object()))
            return member.value().at("id").to_number<std::uint64_t>();
    }
    return 0;
}

} // namespace

std::uint64_t Create(State& state, const NewAccount& account)
{
    json::object& users = state.at("users").as_object();
    const std::uint64_t id = 70001 + users.size();
    const std::string name = account.name.empty() ? account.email.substr(0, account.email.find('@')) : account.name;
    users[std::to_string(id)] = {{"id", id},
                                 {"email", account.email},
                                 {"countryCode", account.countryCode},
                                 {"mobile", account.mobile},
                                 {"password", cipher::Scramble(account.password)},
                                 {"name", name},
                                 {"face", "mira"},
                                 {"vip", {{"level", 0}, {"expireTime", 0}}},
                                 {"tokens", json::array()},
                                 {"history", json::object()},
                                 {"favourites", json::object()},
                                 {"reserved", json::object()},
                                 {"subscriptions", json::array()},
                                 {"shields", json::object()},
                                 {"read", json::array()}};
    return id;
}

std::uint64_t FindByEmail(const State& state, const std::string& email)
{
    return email.empty()
               ? 0
               : FindUser(state, [&](const json::object& user) { return user.at("email") == json::value(email); });
}

std::uint64_t FindByMobile(const State& state, const std::string& countryCode, const std::string& mobile)
{
    return mobile.empty() ? 0 : FindUser(state, [&](const json::object& user) {
        return user.at("mobile") == json::value(mobile) && user.at("countryCode") == json::value(countryCode);
    });
}

json::object& Get(State& state, std::uint64_t user)
{
    return state.at("users").as_object().at(std::to_string(user)).as_object();
}

std::string GiveToken(State& state, std::uint64_t user)
{
    const std::string token = cipher::ToHex(cipher::RandomBytes(24));
    json::array& own = Get(state, user).at("tokens").as_array();
    own.emplace_back(TokenKey(token));
    state.at("tokens").as_object()[TokenKey(token)] = user;
    if (own.size() > kMostTokens) {
        state.at("tokens").as_object().erase(json::value_to<std::string>(own.front()));
        own.erase(own.begin());
    }
    return token;
}

std::uint64_t UserOf(const State& state, const std::string& token)
{
    const json::value* user = token.empty() ? nullptr : state.at("tokens").as_object().if_contains(TokenKey(token));
    return user ? user->to_number<std::uint64_t>() : 0;
}

void DropToken(State& state, const std::string& token)
{
    const std::uint64_t user = UserOf(state, token);
    if (user == 0)
        return;
    json::array& own = Get(state, user).at("tokens").as_array();
    own.erase(std::remove(own.begin(), own.end(), json::value(TokenKey(token))), own.end());
    state.at("tokens").as_object().erase(TokenKey(token));
}

void DropTokens(State& state, std::uint64_t user)
{
    json::array& own = Get(state, user).at("tokens").as_array();
    for (const json::value& key : own)
        state.at("tokens").as_object().erase(key.as_string());
    own.clear();
}

std::string GiveCode(State& state, const std::string& whom)
{
    const auto bytes = cipher::RandomBytes(4);
    unsigned number = 0;
    for (unsigned char byte : bytes)
        number = number << 8 | byte;
    const std::string code = std::to_string(100000 + number % 900000);
    state.at("codes").as_object()[whom] = {{"code", code}, {"until", Now() + kCodeLife}};
    return code;
}

bool HasCode(const State& state, const std::string& whom, const std::string& code)
{
    const json::value* given = state.at("codes").as_object().if_contains(whom);
    return given && !code.empty() && given->at("code") == json::value(code) && given->at("until").as_int64() > Now();
}

void DropCode(State& state, const std::string& whom)
{
    state.at("codes").as_object().erase(whom);
}

void AddMembership(json::object& user, int days)
{
    json::object& vip = user.at("vip").as_object();
    const std::int64_t from = std::max(Now(), vip.at("expireTime").to_number<std::int64_t>());
    vip["expireTime"] = from + days * 24 * 3600 * 1000LL;
    vip["level"] = 1;
}

} // namespace standin::accounts
