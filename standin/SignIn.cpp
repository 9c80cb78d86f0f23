/*
 * Signs people in by password, by a code sent to them, by a token they still hold or by a scanned
 * key, and tells who is signed in. The functions in the table take a Call and return the data of
 * the answer or throw a Refusal. Accounts, tokens, codes and scans share the one state of the
 * store, read in Look and altered in Change. A new account takes SendRegisterCode, then
 * RegisterAndLogin; a lost password takes SendForgotCode, then ResetPassword, with CheckCode
 * possible in between. A scan begins with ScanInfo and is asked after with ScanState until its
 * entry holds a user.
 */
#include "standin/Accounts.h"
#include "standin/Cipher.h"
#include "standin/Records.h"

#include <glog/logging.h>

// Accounts and signing in.
namespace standin {

namespace json = boost::json;

namespace {

const Refusal kWrongCode{"A0506", "This code is wrong or has expired. Ask for a new one."};

std::string Face(const Call& call, const json::object& user)
{
    return call.Address("/pictures/" + json::value_to<std::string>(user.at("face")) + "/face.png");
}

// What a successful sign-in answers, however it was done.
json::object SignedIn(const Call& call, accounts::State& state, std::uint64_t id)
{
    // Writes to the state, so this must run inside Change. The account is fetched after the token
    // is given, and no reference is held across that change.
    const std::string token = accounts::GiveToken(state, id);
    const json::object& user = accounts::Get(state, id);
    return {{"userId", id}, {"token", token}, {"userName", user.at("name")}, {"userHead", Face(call, user)}};
}

json::value Login(Call& call)
{
    return call.service.GetStore().Change([&](accounts::State& state) {
        const std::string account = call.Text("param");
        // Any other loginType, also a missing one, is taken as a phone number together with its
        // country code.
        const std::uint64_t id = call.Text("loginType") == "email"
                                     ? accounts::FindByEmail(state, account)
                                     : accounts::FindByMobile(state, call.Text("countryCode"), account);
        // The id 0 stands for no account, so Get is asked only for one that was found.
        const std::string kept =
            id ? json::value_to<std::string>(accounts::Get(state, id).at("password")) : std::string();
        if (!cipher::Matches(call.Text("pwd"), kept))
            throw Refusal{"A0210", "This account and password do not match."};
        return SignedIn(call, state, id);
    });
}

// The person whom a code is for: an e-mail address or a phone number with its area code.
std::string Whom(const Call& call)
{
    // Codes are given, tested and dropped under this text, so all three must get it from here.
    // Country code 351 and mobile 912 give "+351 912".
    const std::string email = call.Text("email");
    return email.empty() ? "+" + call.Text("countryCode") + " " + call.Text("mobile") : email;
}

// Prefers the e-mail address just as Whom does, so that the code and the account belong to the
// same person. Gives 0 when there is no account.
std::uint64_t Whose(const Call& call, const accounts::State& state)
{
    const std::string email = call.Text("email");
    return email.empty() ? accounts::FindByMobile(state, call.Text("countryCode"), call.Text("mobile"))
                         : accounts::FindByEmail(state, email);
}

json::value IsRegistered(Call& call)
{
    return call.service.GetStore().Look([&](const accounts::State& state) { return Whose(call, state) != 0; });
}

// With toMember the account must exist, as for a forgotten password; without it there must be
// none, as for registering.
json::value SendCode(Call& call, bool toMember)
{
    const std::string whom = Whom(call);
    // With neither address nor number Whom still gives "+ ", which is not empty, so the mobile
    // itself is looked at.
    if (whom.find('@') == std::string::npos && call.Text("mobile").empty())
        throw Refusal{"A0401", "This is not an e-mail address."};
    const std::string code = call.service.GetStore().Change([&](accounts::State& state) {
        if (toMember && !Whose(call, state))
            throw Refusal{"A0201", "There is no such account."};
        if (!toMember && Whose(call, state))
            throw Refusal{"A0111", "This address already has an account. Sign in instead."};
        return accounts::GiveCode(state, whom);
    });
    // The answer does not carry the code; whoever tries the sign-in reads it here.
    LOG(INFO) << "SignIn::SendCode the code for " << whom << " is " << code;
    return nullptr;
}

json::value SendRegisterCode(Call& call)
{
    return SendCode(call, false);
}
json::value SendForgotCode(Call& call)
{
    return SendCode(call, true);
}

json::value CheckCode(Call& call)
{
    // Only tests the code and leaves it in place, because ResetPassword asks for the same one
    // again.
    call.service.GetStore().Look([&](const accounts::State& state) {
        if (!accounts::HasCode(state, Whom(call), call.Text("captcha")))
            throw kWrongCode;
    });
    return nullptr;
}

json::value ResetPassword(Call& call)
{
    call.service.GetStore().Change([&](accounts::State& state) {
        const std::uint64_t id = Whose(call, state);
        // An unknown account gets the same refusal as a wrong code.
        if (!id || !accounts::HasCode(state, Whom(call), call.Text("captcha")))
            throw kWrongCode;
        // Kept in the scrambled form that Login hands to Matches. The code is dropped after the
        // change, so it serves for one reset.
        accounts::Get(state, id)["password"] = cipher::Scramble(call.Text("password"));
        accounts::DropCode(state, Whom(call));
    });
    return nullptr;
}

json::value RegisterAndLogin(Call& call)
{
    return call.service.GetStore().Change([&](accounts::State& state) {
        // The code is dropped only after all three tests, so somebody whose password was too short
        // can try again with the same code. Five bytes are refused, six pass.
        if (!accounts::HasCode(state, Whom(call), call.Text("captcha")))
            throw kWrongCode;
        if (Whose(call, state))
            throw Refusal{"A0111", "This address already has an account. Sign in instead."};
        if (call.Text("pwd").size() < 6)
            throw Refusal{"A0120", "Use a longer password."};
        accounts::DropCode(state, Whom(call));
        // The order is that of OpenAccounts: e-mail, country code, mobile, password, name.
        return SignedIn(call, state, accounts::Create(state, {call.Text("email"), "", "", call.Text("pwd"), ""}));
    });
}

json::value QuickLogin(Call& call)
{
    // Hands back the token that came with the request and makes no new one. Look refuses when that
    // token belongs to nobody.
    return call.Look([&](const json::object& user) {
        return json::object{{"userId", user.at("id")},
                            {"token", call.request.Header("token")},
                            {"userName", user.at("name")},
                            {"userHead", Face(call, user)}};
    });
}

// The token that comes back serves for a later quick sign-in.
json::value QuickLogout(Call& call)
{
    call.RequireUser();
    return json::value(call.service.GetStore().Change([&](accounts::State& state) {
        // Here the old token ends at once, unlike in RefreshToken; the client must keep the new
        // one.
        accounts::DropToken(state, call.request.Header("token"));
        return accounts::GiveToken(state, call.user);
    }));
}

json::value UserInfo(Call& call)
{
    return call.Look([&](const json::object& user) {
        const json::object& vip = user.at("vip").as_object();
        const json::value* late = vip.if_contains("profile"); // a payment of which it does not tell yet
        // While the time in "until" lies ahead, the expireTime kept beside it is told in place of
        // the membership's own.
        const bool isLate = late && late->at("until").to_number<std::int64_t>() > Now();
        const auto until = (isLate ? late->at("expireTime") : vip.at("expireTime")).to_number<std::int64_t>();
        // 1 is a membership that runs, 2 one that has run out, 0 none: an expireTime one second
        // ahead gives 1, one second ago gives 2, and 0 gives 0. Level and name below are filled
        // for 2 as well.
        const int status = until > Now() ? 1 : until > 0 ? 2 : 0;
        return json::object{{"userId", user.at("id")},
                            {"headImgUrl", Face(call, user)},
                            {"countryCode", user.at("countryCode")},
                            {"mobile", user.at("mobile")},
                            {"email", user.at("email")},
                            {"nickName", user.at("name")},
                            {"userVipInfo",
                             {{"vipLevel", status ? 1 : 0},
                              {"vipName", status ? "VEMO VIP" : ""},
                              {"expireTime", until},
                              {"status", status}}}};
    });
}

json::value LoginAccount(Call& call)
{
    return call.Look([](const json::object& user) {
        return json::object{
            {"countryCode", user.at("countryCode")}, {"email", user.at("email")}, {"mobile", user.at("mobile")}};
    });
}

// The old token goes on for the requests that are already under way.
json::value RefreshToken(Call& call)
{
    call.RequireUser();
    return json::value(
        call.service.GetStore().Change([&](accounts::State& state) { return accounts::GiveToken(state, call.user); }));
}

json::value ScanInfo(Call& call)
{
    // Twelve bytes make a key of 24 hex digits.
    const std::string key = cipher::ToHex(cipher::RandomBytes(12));
    const std::int64_t until = Now() + 3 * 60 * 1000;
    call.service.GetStore().Change([&](accounts::State& state) {
        json::object& scans = state.at("scans").as_object();
        // Keeps abandoned scans from piling up. At 200 entries one more is added; the next call
        // finds 201 and clears them all, also those still running, whose clients are then told to
        // ask for a new one.
        if (scans.size() > 200)
            scans.clear();
        scans[key] = {{"until", until}, {"user", 0}};
    });
    return {{"oauthKey", key}, {"url", call.Address("/scan?key=" + key)}, {"expireTime", until}};
}

json::value ScanState(Call& call)
{
    return call.service.GetStore().Change([&](accounts::State& state) -> json::value {
        json::object& scans = state.at("scans").as_object();
        const json::value* scan = scans.if_contains(call.request.Parameter("oauthKey"));
        // A key that is not known, was used already or was cleared away is answered like one whose
        // three minutes are over.
        if (!scan || scan->at("until").as_int64() < Now())
            throw Refusal{"A0412", "This code has expired. Ask for a new one."};
        // Read out before the erase below, which ends what "scan" points to. The entry begins with
        // a signed 0 while ids are unsigned, and to_number takes either kind.
        const std::uint64_t user = scan->at("user").to_number<std::uint64_t>();
        // Nobody has confirmed yet: the answer is a success with the wished data, or null without
        // a wish.
        if (!user)
            return call.service.Wish("waiting");
        // Erased before signing in, so one scan gives one token.
        scans.erase(call.request.Parameter("oauthKey"));
        return SignedIn(call, state, user);
    });
}

// The e-mail and mobile paths share their functions, since Whom and Whose decide by the body. All
// of them keep the defaults of Endpoint: common proof, success "00000", not sealed.
constexpr Endpoint kEndpoints[] = {
    {"POST", "/user/auth/pc/login", Login},
    {"POST", "/user/auth/pc/registerAndLogin", RegisterAndLogin},
    {"POST", "/user/auth/pc/register/check", IsRegistered},
    {"POST", "/user/auth/pc/mobile/check", IsRegistered},
    {"POST", "/user/auth/pc/register/captcha/send", SendRegisterCode},
    {"POST", "/user/auth/pc/forgot/captcha/send", SendForgotCode},
    {"POST", "/user/auth/pc/forgot/captcha/check", CheckCode},
    {"POST", "/user/auth/pc/pwd/reset", ResetPassword},
    {"POST", "/user/auth/pc/mobile/forgot/captcha/send", SendForgotCode},
    {"POST", "/user/auth/pc/mobile/forgot/captcha/check", CheckCode},
    {"POST", "/user/auth/pc/mobile/pwd/reset", ResetPassword},
    {"POST", "/auth/pc/fastLogin", QuickLogin},
    {"POST", "/auth/pc/fastLogout", QuickLogout},
    {"POST", "/auth/pc/userInfo", UserInfo},
    {"POST", "/auth/pc/getLoginAccount", LoginAccount},
    {"POST", "/auth/pc/refreshToken", RefreshToken},
    {"GET", "/user/pc/qrcode/info", ScanInfo},
    {"GET", "/user/pc/qrcode/state", ScanState},
};

} // namespace

std::span<const Endpoint> SignInEndpoints()
{
    return kEndpoints;
}

} // namespace standin
