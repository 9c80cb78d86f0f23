/*
 * Turns each question of the client into an HTTP request. An Endpoint constant fixes the method,
 * path, thread and treatment of the answer; the request method adds the token and the parameters
 * or JSON body, and usually leaves the rest to Ask. Requests with headers or an address of their
 * own are put together here and handed to Send, while the history upload and the token refresh
 * post a task that calls Fetch and waits for the answer. SetSystemInfo has to come before the
 * sign-in requests, whose bodies carry its two strings.
 */
#include "ZQClient/data/http/DataCenter.h"

#include <algorithm>

#include <boost/json.hpp>

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/json/ToJson.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/data/setting/SettingStruct.h"
#include "ZQClient/net/NetManager.h"
#include "utility/Client.h"
#include "utility/Encrypt.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"
#include "utility/System.h"
#include "utility/Url.h"

namespace {

using enum Method;
using enum Treatment;
using enum uthread::ThreadId;
using data::ToJson;
using std::to_string;

// What comes by itself and nobody waits for: on a slow line a click would stand behind it.
constexpr auto kUnawaited = DEFAULT;

// Start-up and pages
constexpr Endpoint kNavigationBar{Get, "/home/pc/navigationBar", NET, Raw};
constexpr Endpoint kVersionInfo{Get, "/config/pc/version/info/get", kUnawaited};
// Where a line names no thread or treatment, the defaults of Endpoint apply.
constexpr Endpoint kHomePage{Get, "/home/pc/getHome"};
constexpr Endpoint kHomeRank{Get, "/home/pc/getHomeRank"};
constexpr Endpoint kReserveMore{Get, "/cms/pc/reserve/more"};
constexpr Endpoint kHomePopup{Get, "/config/pc/home/popup", kUnawaited};

// Playing
constexpr Endpoint kDramaDetail{Get, "/cms/pc/movieDrama/get?", NET_PLAYER, Encrypted};
// Unlike the drama detail and the play info, which share NET_PLAYER, this one queues with the
// unawaited requests, so it doesn't hold up a film that is being opened.
constexpr Endpoint kSimplePlayInfo{Get, "/cms/pc/movieDrama/getSimplePlayInfo?", kUnawaited, Encrypted};
constexpr Endpoint kPlayInfo{Get, "/media/pc/getPlayInfo?", NET_PLAYER, Encrypted};
constexpr Endpoint kQueryEpisodeList{Get, "/cms/pc/movieDrama/queryEpisodeList"};
constexpr Endpoint kDanmuRealTimeList{Get, "/danmu/5.1-version/realTimeList", kUnawaited};
constexpr Endpoint kDramaDownload{Get, "/app/drama/download"};

// Watch history
constexpr Endpoint kHistoryFindLimit{Get, "/user/behavior/pc/history/findLimit", NET_CHANNEL}; // a film waits for it
constexpr Endpoint kHistoryDelBatch{Post, "/user/behavior/pc/history/delBatch"};
constexpr Endpoint kHistoryAddBatchLog{Post, "/user/behavior/pc/history/addBatchLog"};

// Signing in
constexpr Endpoint kLogin{Post, "/user/auth/pc/login"};
constexpr Endpoint kRegisterCheck{Post, "/user/auth/pc/register/check"};
constexpr Endpoint kRegisterCaptchaSend{Post, "/user/auth/pc/register/captcha/send"};
constexpr Endpoint kRegisterAndLogin{Post, "/user/auth/pc/registerAndLogin"};
constexpr Endpoint kForgotCaptchaSend{Post, "/user/auth/pc/forgot/captcha/send"};
constexpr Endpoint kForgotCaptchaCheck{Post, "/user/auth/pc/forgot/captcha/check"};
constexpr Endpoint kPasswordReset{Post, "/user/auth/pc/pwd/reset"};
constexpr Endpoint kMobileCheck{Post, "/user/auth/pc/mobile/check"};
constexpr Endpoint kMobileForgotCaptchaSend{Post, "/user/auth/pc/mobile/forgot/captcha/send"};
constexpr Endpoint kMobileForgotCaptchaCheck{Post, "/user/auth/pc/mobile/forgot/captcha/check"};
constexpr Endpoint kMobilePasswordReset{Post, "/user/auth/pc/mobile/pwd/reset"};
constexpr Endpoint kQrCodeInfo{Get, "/user/pc/qrcode/info"};
// The thread is written out only because the treatment comes after it in the initializer.
constexpr Endpoint kQrCodeState{Get, "/user/pc/qrcode/state", NET, ForLoginWindow};

// The account
constexpr Endpoint kFastLogin{Post, "/auth/pc/fastLogin"};
constexpr Endpoint kFastLogout{Post, "/auth/pc/fastLogout"};
constexpr Endpoint kUserInfo{Post, "/auth/pc/userInfo"};
constexpr Endpoint kLoginAccount{Post, "/auth/pc/getLoginAccount"};
constexpr Endpoint kRefreshToken{Post, "/auth/pc/refreshToken"};
constexpr Endpoint kUserMessage{Get, "/user/message"};
constexpr Endpoint kUninstallCancel{Post, "/behavior/v4/user/uninstall/cancel"};
constexpr Endpoint kSetShieldInfo{Post, "/user/pc/shield/setInfo"};
constexpr Endpoint kGetShieldInfo{Get, "/user/pc/shield/getInfo"};

// Searching
constexpr Endpoint kSearchWithKeyWord{Post, "/cms/pc/search/searchWithKeyWord"};
constexpr Endpoint kHotSearch{Post, "/cms/pc/search/hot", kUnawaited};
constexpr Endpoint kHotSearchClassify{Post, "/cms/pc/search/hot/classify", kUnawaited};
// Suggestions share NET_CHANNEL with the history lookup and the player's binge-watching request,
// so a slow one of these delays the others.
constexpr Endpoint kSearchLenovo{Post, "/cms/pc/search/searchLenovo", NET_CHANNEL};
constexpr Endpoint kSearchPlaceHolderList{Get, "/cms/pc/search/placeHolder/list", kUnawaited};
constexpr Endpoint kScreenCondition{Get, "/cms/pc/search/screen/condition"};
constexpr Endpoint kScreenList{Post, "/cms/pc/search/screen/list"};

// Subscriptions and favourites
constexpr Endpoint kReserveOperation{Post, "/user/behavior/pc/reserve/operation"};
constexpr Endpoint kReserveCancelBatch{Post, "/user/behavior/pc/reserve/cancelBatch"};
constexpr Endpoint kMyReserveList{Get, "/user/behavior/pc/reserve/myReserveList?"};
constexpr Endpoint kFavoritesAdd{Post, "/user/behavior/pc/favorites/add"};
constexpr Endpoint kFavoritesDelete{Post, "/user/behavior/pc/favorites/delete"};
constexpr Endpoint kFavoritesFindNew{Post, "/user/behavior/pc/favorites/findNew"};
constexpr Endpoint kIsFavorites{Post, "/user/behavior/pc/favorites/isFavorites"};
constexpr Endpoint kBingeWatching{Get, "/user/behavior/pc/history/getBingeWatching"};
// Takes its path from kBingeWatching, so that the two can't drift apart; only the thread differs.
constexpr Endpoint kIsBingeWatching{Get, kBingeWatching.path, NET_CHANNEL}; // beside the first page
constexpr Endpoint kBingeWatchingLikeList{Post, "/cms/pc/movieDrama/bingeWatchingLikeList"};
constexpr Endpoint kLikeList{Post, "/cms/pc/movieDrama/likeList"};

// Membership
constexpr Endpoint kVipGoodsList{Get, "/commodity/pc/market/vip/goods/list"};
constexpr Endpoint kPayChannelList{Get, "/order/h5/pay_channel/list"};
constexpr Endpoint kPreferentialLogAck{Post, "/commodity/pc/preferentialLog/ack"};
constexpr Endpoint kVipPrePay{Post, "/order/h5/vip/aggregation/prePay"};
// No other endpoint here uses NET_ORDERS, so a delivery question doesn't queue behind any of them.
constexpr Endpoint kVipDeliverStatus{Get, "/order/h5/vip/user/deliverStatus", NET_ORDERS};
constexpr Endpoint kSubmitVipCode{Post, "/user/pc/vipcode/submitVipCode"};
constexpr Endpoint kSubscribeGoods{Get, "/order/h5/vip/user/subscribe_goods"};
constexpr Endpoint kCancelSubscription{Post, "/order/h5/vip/subscription/cancel"};
constexpr Endpoint kPlayVipDiscountPopup{Get, "/commodity/pc/market/vip/goods/playVipDiscountPopup", kUnawaited};
constexpr Endpoint kExpiredVipDiscountInfo{Get, "/user/pc/popup/expiredVipDiscount/info", kUnawaited};
constexpr Endpoint kMostFavorableVipGoods{Get, "/commodity/pc/market/vip/goods/most_favorable", kUnawaited};

// 120 records go out as 50, 50 and 20.
constexpr std::size_t kUploadSize = 50; // records of one history upload

using Params = CDataCenter::Params;
using Headers = CDataCenter::Headers;

// A body whose members come in this order.
std::string Body(std::initializer_list<std::pair<boost::json::string_view, boost::json::value_ref>> members)
{
    // The value_ref members only refer to the caller's values, so the list has to be used up
    // within this call; emplace stores the values in the object. It also keeps the first of two
    // equal names and ignores the second.
    boost::json::object object;
    for (const auto& [name, value] : members)
        object.emplace(name, value);
    return boost::json::serialize(object);
}

std::string EmailBody(const std::string& email, const std::string& invitation_code, const std::string& captcha)
{
    return Body({{"email", email}, {"invitationCode", invitation_code}, {"captcha", captcha}});
}

// The arguments come in another order than the members of the body. All three are strings, so the
// compiler doesn't notice when a caller swaps them.
std::string MobileBody(const std::string& mobile, const std::string& area_code, const std::string& captcha)
{
    return Body({{"captcha", captcha}, {"countryCode", area_code}, {"mobile", mobile}});
}

// Who asks, for the endpoints that are not signed like the others.
Headers ShortHeaders()
{
    // The token is not among these headers: each caller adds it to the returned copy, together
    // with whatever else its endpoint needs.
    const auto& environment = CZQClientEnvManager::GetInstance();
    return {
        {"aliId", utility::client::GetClientID()},
        {"ct", environment.GetChannel()},
        {"cv", environment.version_code},
    };
}

} // namespace

CDataCenter& CDataCenter::GetInstance()
{
    // Created at the first call and never deleted, so a task that still runs while the process
    // ends doesn't meet a destroyed object.
    static CDataCenter& data_center = *new CDataCenter;
    return data_center;
}

void CDataCenter::SetSystemInfo(Text pc_model, Text pc_system)
{
    // No lock guards these strings, and RequestLogin and RequestFastLogin read them. They have to
    // be set before another thread can call either.
    pc_model_ = pc_model;
    pc_system_ = pc_system;
}

// ---- Start-up and pages

void CDataCenter::RequestHighDefenseDomains(AnswerCallback callback)
{
    // The word is looked for anywhere in the name, so it doesn't matter whether the channel comes
    // with its prefix: both "microsoft" and "windows_pc_microsoft" choose the list that ends in
    // "microsoft". Every other channel, also an empty one, gets "default".
    const bool from_store = CZQClientEnvManager::GetInstance().GetChannel().find("microsoft") != std::string::npos;
    const std::string url = "https://" + utility::GetServiceConfig().configuration_host +
                            "/config/high_defense_domain_prd_win_pc_vemo_" + (from_store ? "microsoft" : "default");
    // The endpoint has an empty path because the whole address, on the configuration host, is made
    // above. WithoutHeaders fits a callback that takes only the text to Send, which also hands
    // over the answer's headers.
    Send({{Get, "", NET, DomainList}, url, {}, {}}, WithoutHeaders(std::move(callback)));
}

void CDataCenter::RequestNavigationBar(Text token, HeadersCallback callback)
{
    // Goes to Send directly because this caller wants the headers of the answer too, which the
    // callbacks given to Ask don't receive.
    Send(Build(kNavigationBar, token), std::move(callback));
}

void CDataCenter::RequestVersionInfo(Text token, AnswerCallback callback)
{
    Ask(kVersionInfo, token, std::move(callback));
}

void CDataCenter::RequestHomePage(Text token, Text navigation_id, AnswerCallback callback)
{
    // Params is named so that Ask takes the list as query values and not as a body. The page is
    // fixed, so only page 0 can be asked for.
    Ask(kHomePage, token, Params{{"navigationId", navigation_id}, {"page", "0"}}, std::move(callback));
}

void CDataCenter::RequestHomeRank(Text token, int navigation_id, int ranking_id, AnswerCallback callback)
{
    // One page of 50 places; a longer ranking is not read any further.
    const Params params{{"navigationId", to_string(navigation_id)},
                        {"page", "0"},
                        {"rankingId", to_string(ranking_id)},
                        {"size", "50"}};
    Ask(kHomeRank, token, params, std::move(callback));
}

void CDataCenter::RequestReserveMore(Text token, int navigation_id, AnswerCallback callback)
{
    Ask(kReserveMore, token, Params{{"navigationId", to_string(navigation_id)}}, std::move(callback));
}

void CDataCenter::RequestHomePopup(Text token, AnswerCallback callback)
{
    Ask(kHomePopup, token, std::move(callback));
}

// ---- Playing

void CDataCenter::RequestDramaDetail(Text token, int category, Text album_id, AnswerCallback callback, Text origin)
{
    // An origin that the caller leaves out is still put into the parameters, with an empty value.
    Ask(kDramaDetail, token, Params{{"category", to_string(category)}, {"id", album_id}, {"origin", origin}},
        std::move(callback));
}

void CDataCenter::RequestSimplePlayInfo(Text token, int category, Text album_id, AnswerCallback callback, Text origin)
{
    // The parameters are those of RequestDramaDetail, but the answer may come late, as it waits
    // among the unawaited requests. What a viewer has clicked for should use RequestDramaDetail.
    Ask(kSimplePlayInfo, token, Params{{"category", to_string(category)}, {"id", album_id}, {"origin", origin}},
        std::move(callback));
}

void CDataCenter::RequestPlayInfo(Text token, int category, Text content_id, Text episode_id, Text definition,
                                  AnswerCallback callback, Text formats)
{
    // The tryCode is the same for every request. Formats is empty unless the caller names some,
    // but keeps its place among the parameters.
    const Params params{{"category", to_string(category)}, {"contentId", content_id}, {"definition", definition},
                        {"episodeId", episode_id},         {"formats", formats},      {"tryCode", "0"}};
    Ask(kPlayInfo, token, params, std::move(callback));
}

void CDataCenter::RequestQueryEpisodeList(Text token, std::uint64_t album_id, int category, AnswerCallback callback)
{
    Ask(kQueryEpisodeList, token, Params{{"category", to_string(category)}, {"id", to_string(album_id)}},
        std::move(callback));
}

void CDataCenter::RequestDanmuRealTimeList(Text album_id, Text episode_id, AnswerCallback callback, Text type,
                                           bool choice)
{
    // The episode's id travels as typeId, next to a type that is "EPISODE" unless the caller says
    // otherwise. A caller that passes another type has to pass an id that fits it.
    const Params params{
        {"choiceDanmu", choice ? "1" : "0"}, {"dramaId", album_id}, {"type", type}, {"typeId", episode_id}};
    Headers headers = ShortHeaders();
    // This method takes no token, but the header is sent all the same, with an empty value.
    headers["token"] = "";
    Send({kDanmuRealTimeList, Address(kDanmuRealTimeList, params), {headers, {}}, {}},
         WithoutHeaders(std::move(callback)));
}

void CDataCenter::RequestDramaDownload(Text token, const DramaDownloadParams& asked, DramaDownloadCallback callback)
{
    const Params params{{"episodeSid", asked.episodeId},
                        {"hsdrOpen", asked.hsdrOpen ? "1" : "0"},
                        {"quality", asked.quality},
                        {"seasonId", asked.seasonId},
                        {"subtitle", to_string(asked.subtitle)}};
    // The address is made once, because the string that is signed and the one that is sent have to
    // be the same.
    const std::string url = Address(kDramaDownload, params);
    Headers headers = ShortHeaders();
    // The time has to be among the headers before the signature is made, as ExtractSignSource is
    // given the headers as they stand at that moment. It is in milliseconds, by the service's
    // clock once that is known and by the local one until then.
    headers["t"] = to_string(CZQClientEnvManager::GetInstance().GetServerTimestamp());
    const std::string signature = utility::encrypt::hmac::HMacSha256(
        utility::url::ExtractSignSource(url, "GET", headers, params), utility::GetServiceConfig().download_signing_key);
    // The signature and the headers below are added after signing, so they are not part of what is
    // signed. Moving the token or "uet" above the signature would hand ExtractSignSource other
    // headers.
    headers["x-ca-sign"] = utility::encrypt::base64::Base64Encode(signature);
    headers["token"] = token;
    headers["uet"] = "8";
    // The lambda holds its own copy of the parameters, since the caller's may be gone when the
    // answer comes. They go back with it, so a caller with several downloads under way knows which
    // one was answered. An empty text with headers becomes "{}"; without headers it stays empty,
    // which means that the network failed.
    Send({kDramaDownload, url, {headers, {}}, {}}, [=](Text answer, const AnswerHeaders& answer_headers) {
        // An answer without a page is the service's all the same: other episodes need not wait for the network.
        if (callback)
            callback(answer.empty() && !answer_headers.empty() ? "{}" : answer, asked);
    });
}

// ---- Watch history

void CDataCenter::RequestPlayHistoryFindLimit(Text token, AnswerCallback callback)
{
    Ask(kHistoryFindLimit, token, std::move(callback));
}

// With no keys nothing is asked and the callback is never called, so a caller must not wait for
// it.
void CDataCenter::RequestPlayHistoryDelBatch(Text token, const std::vector<channel::HistoryDeleteKey>& keys,
                                             AnswerCallback callback)
{
    // An empty list would clear the whole history.
    if (!keys.empty())
        Ask(kHistoryDelBatch, token, ToJson(keys), std::move(callback));
}

void CDataCenter::RequestPlayHistoryDelBatchAll(Text token, AnswerCallback callback)
{
    // The same endpoint as for single records, but without any body: that is what clears the whole
    // history. Callers that mean only some records must use RequestPlayHistoryDelBatch.
    Ask(kHistoryDelBatch, token, std::move(callback));
}

// It goes by itself while a film plays, which an ended sign-in would end: no code is looked at here.
void CDataCenter::UploadPlayHistoryBatch(Text token, const channel::HistoryUploadList& records,
                                         HistoryUploadCallback callback)
{
    // Also when the client ends, or a phone would not know how far the film was watched until the next start.
    const auto upload = [=, this, token = std::string(token)] {
        // Runs on the thread NET after the method has returned, so the lambda works on its own
        // copies of the token and the records.
        std::string answer;
        std::size_t done = 0;
        // The body runs before the test, so an empty list still sends one request and still gets
        // its callback. With 120 records the parts are [0, 50), [50, 100) and [100, 120); when the
        // second is refused, the third is not sent and the refusal is the answer handed over.
        do {
            const std::size_t end = std::min(done + kUploadSize, records.size());
            const channel::HistoryUploadList part(records.begin() + done, records.begin() + end);
            // Fetch returns only with the answer, so the parts go out one after another and each
            // is judged before the next. Other tasks of the thread NET wait meanwhile.
            answer = Fetch(Build(kHistoryAddBatchLog, token, {}, channel::BuildHistoryUploadBody(part))).text;
            done = end;
        } while (done < records.size() && channel::historyparser::IsUploadAccepted(answer));

        // These are the ids of all records, also of those after a refused part. The callback has
        // to look at the answer before it takes any of them as uploaded.
        std::vector<std::string> ids;
        for (const channel::HistoryAlbumStruct& record : records)
            ids.push_back(record.contentId);
        // Only the report to the UI thread is dropped when the client quits; the upload itself is
        // done by then.
        PostUnlessQuitting(UI, [=] {
            if (callback)
                callback(answer, ids);
        });
    };
    // A plain post instead of PostUnlessQuitting, which would leave the upload out when the client
    // is ending. ToWeakCallback ties the task to this object, which GetInstance keeps for the
    // whole run.
    nbase::PostTaskToThread(NET, ToWeakCallback(upload));
}

// ---- Signing in

void CDataCenter::RequestLogin(int login_type, Text account, Text password, Text area_code, AnswerCallback callback)
{
    // Only 1 means an email address; any other number signs in by telephone. The account goes into
    // "param" either way, and "loginType" says how to read it. The empty token stands for a viewer
    // who isn't signed in yet.
    Ask(kLogin, {},
        Body({{"countryCode", area_code},
              {"loginType", login_type == 1 ? "email" : "mobile"},
              {"param", account},
              {"pwd", password},
              {"pcModel", pc_model_},
              {"pcSystem", pc_system_}}),
        std::move(callback));
}

void CDataCenter::RequestRegisterCheck(Text email, AnswerCallback callback)
{
    Ask(kRegisterCheck, {}, EmailBody(email, {}, {}), std::move(callback));
}

void CDataCenter::RequestRegisterCaptchaSend(Text email, AnswerCallback callback)
{
    Ask(kRegisterCaptchaSend, {}, EmailBody(email, {}, {}), std::move(callback));
}

void CDataCenter::RequestRegisterAndLogin(Text email, Text password, Text captcha, AnswerCallback callback)
{
    // Does not depend on SetSystemInfo, unlike RequestLogin: the model is sent empty and the
    // system's numbers are read at the time of the call.
    Ask(kRegisterAndLogin, {},
        Body({{"email", email},
              {"pwd", password},
              {"captcha", captcha},
              {"pcModel", ""},
              {"pcSystem", utility::system::GetSystemNumbers()}}),
        std::move(callback));
}

void CDataCenter::RequestForgotCaptchaSend(Text email, Text invitation_code, AnswerCallback callback)
{
    Ask(kForgotCaptchaSend, {}, EmailBody(email, invitation_code, {}), std::move(callback));
}

void CDataCenter::RequestForgotCaptchaCheck(Text email, Text captcha, AnswerCallback callback)
{
    Ask(kForgotCaptchaCheck, {}, EmailBody(email, {}, captcha), std::move(callback));
}

void CDataCenter::RequestPasswordReset(Text email, Text captcha, Text new_password, AnswerCallback callback)
{
    // The new password is called "password" here and in RequestMobilePasswordReset, but "pwd" when
    // signing in or registering, so these bodies can't share one builder as they are.
    Ask(kPasswordReset, {}, Body({{"email", email}, {"password", new_password}, {"captcha", captcha}}),
        std::move(callback));
}

void CDataCenter::RequestMobileCheck(Text mobile, Text area_code, AnswerCallback callback)
{
    // The captcha is sent empty, as this step comes without one.
    Ask(kMobileCheck, {}, MobileBody(mobile, area_code, {}), std::move(callback));
}

void CDataCenter::RequestMobileForgotCaptchaSend(Text mobile, Text area_code, Text captcha, AnswerCallback callback)
{
    Ask(kMobileForgotCaptchaSend, {}, MobileBody(mobile, area_code, captcha), std::move(callback));
}

void CDataCenter::RequestMobileForgotCaptchaCheck(Text mobile, Text area_code, Text captcha, AnswerCallback callback)
{
    Ask(kMobileForgotCaptchaCheck, {}, MobileBody(mobile, area_code, captcha), std::move(callback));
}

void CDataCenter::RequestMobilePasswordReset(Text mobile, Text captcha, Text new_password, Text area_code,
                                             AnswerCallback callback)
{
    Ask(kMobilePasswordReset, {},
        Body({{"mobile", mobile}, {"captcha", captcha}, {"countryCode", area_code}, {"password", new_password}}),
        std::move(callback));
}

void CDataCenter::RequestQrCodeInfo(AnswerCallback callback)
{
    Ask(kQrCodeInfo, {}, std::move(callback));
}

void CDataCenter::RequestQrCodeState(Text oauth_key, AnswerCallback callback)
{
    // The callback may never come: its endpoint is treated as ForLoginWindow, so a caller must not
    // count on an answer after that window has gone.
    Ask(kQrCodeState, {}, Params{{"oauthKey", oauth_key}}, std::move(callback));
}

// ---- The account

void CDataCenter::RequestFastLogin(Text token, AnswerCallback callback)
{
    // Sends the same two strings about the computer as RequestLogin, but proves who the viewer is
    // by the token instead of a password.
    Ask(kFastLogin, token, Body({{"pcModel", pc_model_}, {"pcSystem", pc_system_}}), std::move(callback));
}

void CDataCenter::RequestFastLogout(Text token, AnswerCallback callback)
{
    Ask(kFastLogout, token, std::move(callback));
}

void CDataCenter::RequestUserInfo(Text token, AnswerCallback callback)
{
    Ask(kUserInfo, token, std::move(callback));
}

void CDataCenter::RequestLoginAccount(Text token, AnswerCallback callback)
{
    Ask(kLoginAccount, token, std::move(callback));
}

void CDataCenter::RequestRefreshToken(Text token, AnswerCallback callback)
{
    // The request is built on the caller's thread and copied into the task, so the token may
    // change or go away afterwards. Fetch and the callback both run on NET: the callback must not
    // touch windows, and everything queued on that thread waits until it returns. An empty text
    // means that there was no answer.
    PostUnlessQuitting(NET, [callback, request = Build(kRefreshToken, token)] {
        const std::string answer = Fetch(request).text;
        if (callback)
            callback(answer);
    });
}

void CDataCenter::RequestUserMessage(Text token, Text action_type, int page, AnswerCallback callback)
{
    // A page holds 20 messages; the caller counts the pages.
    const Params params{
        {"actionType", action_type}, {"page", to_string(page)}, {"rows", "20"}, {"vipExtension", "true"}};
    Headers headers = ShortHeaders();
    headers["token"] = token;
    Send({kUserMessage, Address(kUserMessage, params), {headers, {}}, {}}, WithoutHeaders(std::move(callback)));
}

void CDataCenter::RequestUninstallCancel(Text token, Text body, AnswerCallback callback)
{
    Headers headers = ShortHeaders();
    headers["token"] = token;
    // ShortHeaders names no content type, so it is set here for the JSON text, which the caller
    // has already written out and which is sent as it is.
    headers["Content-Type"] = "application/json";
    Send({kUninstallCancel, Address(kUninstallCancel), {headers, {}}, body}, WithoutHeaders(std::move(callback)));
}

void CDataCenter::RequestSetShieldInfo(Text token, const setting::ShieldSetRequest& request, AnswerCallback callback)
{
    Ask(kSetShieldInfo, token, setting::BuildShieldSetBody(request), std::move(callback));
}

void CDataCenter::RequestGetShieldInfo(Text token, AnswerCallback callback)
{
    Ask(kGetShieldInfo, token, std::move(callback));
}

// ---- Searching

void CDataCenter::RequestSearchWithKeyWord(Text token, const dc::SearchWithKeyWordRequest& request,
                                           AnswerCallback callback)
{
    Ask(kSearchWithKeyWord, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestHotSearch(Text token, AnswerCallback callback)
{
    // Posts an empty JSON object, whereas RequestUserInfo and others post no body at all.
    Ask(kHotSearch, token, std::string("{}"), std::move(callback));
}

void CDataCenter::RequestHotSearchClassify(Text token, Text code, AnswerCallback callback)
{
    Ask(kHotSearchClassify, token, Body({{"code", code}}), std::move(callback));
}

void CDataCenter::RequestSearchLenovo(Text token, const std::wstring& keyword, AnswerCallback callback)
{
    // The keyword is converted from wide characters first. The size is a JSON number, unlike the
    // numbers among query parameters, which are written as text.
    Ask(kSearchLenovo, token, Body({{"searchKeyWord", utility::string::ws2s(keyword)}, {"size", 10}}),
        std::move(callback));
}

void CDataCenter::RequestSearchPlaceHolderList(Text token, AnswerCallback callback)
{
    Ask(kSearchPlaceHolderList, token, std::move(callback));
}

void CDataCenter::RequestScreenCondition(Text token, AnswerCallback callback)
{
    Ask(kScreenCondition, token, std::move(callback));
}

void CDataCenter::RequestScreenList(Text token, const CategoryFilterQuery& query, AnswerCallback callback)
{
    Ask(kScreenList, token, ToJson(query), std::move(callback));
}

// ---- Subscriptions and favourites

void CDataCenter::RequestReserveOperation(Text token, Text content_id, int category, bool reserve,
                                          AnswerCallback callback)
{
    // The token is sent twice, for the request itself and as "registrationToken" in the body. The
    // status is a JSON boolean: true subscribes and false cancels.
    Ask(kReserveOperation, token,
        Body({{"category", category}, {"contentId", content_id}, {"registrationToken", token}, {"status", reserve}}),
        std::move(callback));
}

void CDataCenter::RequestReserveCancelBatch(Text token, const std::vector<std::uint64_t>& ids, AnswerCallback callback)
{
    // The ids 7 and 9 give {"ids":[7,9]}. An empty list is not held back as in
    // RequestPlayHistoryDelBatch, but sent as {"ids":[]}.
    Ask(kReserveCancelBatch, token, Body({{"ids", boost::json::array(ids.begin(), ids.end())}}), std::move(callback));
}

void CDataCenter::RequestMyReserveList(Text token, AnswerCallback callback)
{
    Ask(kMyReserveList, token, std::move(callback));
}

void CDataCenter::RequestFavoritesAdd(Text token, const channel::CollectKey& key, AnswerCallback callback)
{
    Ask(kFavoritesAdd, token, ToJson(key), std::move(callback));
}

void CDataCenter::RequestFavoritesDelete(Text token, const channel::CollectDeleteRequest& request,
                                         AnswerCallback callback)
{
    Ask(kFavoritesDelete, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestFavoritesFindNew(Text token, const channel::CollectFindRequest& request,
                                          AnswerCallback callback)
{
    Ask(kFavoritesFindNew, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestIsFavorites(Text token, const channel::CollectCheckRequest& request, AnswerCallback callback)
{
    Ask(kIsFavorites, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestBingeWatching(Text token, AnswerCallback callback)
{
    Ask(kBingeWatching, token, std::move(callback));
}

void CDataCenter::RequestBingeWatchingForPlayer(Text token, AnswerCallback callback)
{
    // Gets the same answer as RequestBingeWatching, only by way of NET_CHANNEL.
    Ask(kIsBingeWatching, token, std::move(callback));
}

void CDataCenter::RequestBingeWatchingLikeList(Text token, const std::vector<channel::AlbumStruct>& albums,
                                               AnswerCallback callback)
{
    // Only the id, as text, and the category of each album are sent, in the order of the list.
    // Without albums the request still goes out, with no entries.
    channel::BingeWatchingLikeListRequest request;
    for (const channel::AlbumStruct& album : albums)
        request.contentVo.push_back({std::to_string(album.id), album.category});
    Ask(kBingeWatchingLikeList, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestLikeList(Text token, const channel::LikeListRequest& request, AnswerCallback callback)
{
    Ask(kLikeList, token, ToJson(request), std::move(callback));
}

// ---- Membership

void CDataCenter::RequestVipGoodsList(Text token, AnswerCallback callback)
{
    Ask(kVipGoodsList, token, std::move(callback));
}

void CDataCenter::RequestPayChannelList(Text token, AnswerCallback callback)
{
    Ask(kPayChannelList, token, Params{{"payScene", "vip"}}, std::move(callback));
}

void CDataCenter::RequestPreferentialLogAck(Text token, pay::PreferentialAckRequest request, AnswerCallback callback)
{
    // The request is taken by value, so the times are written into a copy and the caller's offers
    // stay as they are. A startTime that the caller has set is overwritten. The time comes from
    // the HTTP client's clock and not from GetServerTimestamp.
    for (pay::PreferentialAckItem& offer : request.list)
        offer.startTime = CNetManager::GetInstance().GetHttpClient().GetServerTime();
    Ask(kPreferentialLogAck, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestVipPrePay(Text token, pay::VipPrePayRequest request, AnswerCallback callback)
{
    // Written into the method's own copy, over anything that the caller has put there, so every
    // order names the channel of this client.
    request.packageName = CZQClientEnvManager::GetInstance().GetChannel();
    Ask(kVipPrePay, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestVipDeliverStatus(Text token, Text order_sn, AnswerCallback callback)
{
    Ask(kVipDeliverStatus, token, Params{{"orderSn", order_sn}}, std::move(callback));
}

void CDataCenter::RequestSubmitVipCode(Text token, const pay::VipCodeRequest& request, AnswerCallback callback)
{
    Ask(kSubmitVipCode, token, ToJson(request), std::move(callback));
}

void CDataCenter::RequestSubscribeGoods(Text token, AnswerCallback callback)
{
    Ask(kSubscribeGoods, token, std::move(callback));
}

void CDataCenter::RequestCancelSubscription(Text token, Text sign_no, AnswerCallback callback)
{
    Ask(kCancelSubscription, token, Body({{"signNo", sign_no}}), std::move(callback));
}

void CDataCenter::RequestPlayVipDiscountPopup(Text token, AnswerCallback callback)
{
    // Like the two methods below, it queues among the unawaited requests, so the offer may arrive
    // late and the callback has to check that it still has a place to show it.
    Ask(kPlayVipDiscountPopup, token, std::move(callback));
}

void CDataCenter::RequestExpiredVipDiscountInfo(Text token, AnswerCallback callback)
{
    Ask(kExpiredVipDiscountInfo, token, std::move(callback));
}

void CDataCenter::RequestMostFavorableVipGoods(Text token, AnswerCallback callback)
{
    Ask(kMostFavorableVipGoods, token, std::move(callback));
}
