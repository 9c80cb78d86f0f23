#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/http/DataCenterDownLoad.h"
#include "ZQClient/data/http/DataCenterStruct.h"
#include "ZQClient/data/http/ServerConfig.h"

namespace channel {
struct AlbumStruct;
struct CollectCheckRequest;
struct CollectDeleteRequest;
struct CollectFindRequest;
struct CollectKey;
struct LikeListRequest;
} // namespace channel
namespace pay {
struct PreferentialAckRequest;
struct VipCodeRequest;
struct VipPrePayRequest;
} // namespace pay
namespace setting {
struct ShieldSetRequest;
}

// Every question that the client asks the service. A method returns at once; the answer's text reaches the callback on
// the UI thread, unless the client quits. It is empty when there was no answer, and the parsers of the records take it
// as it is. The token is the signed-in viewer's (CLoginInterface::GetToken), empty when there is none. A window binds
// its callbacks weakly.
class CDataCenter : public CDataCenterDownLoad {
public:
    using Text = const std::string&;

    static CDataCenter& GetInstance();

    // What the sign-in requests say about this computer. Set at start-up.
    void SetSystemInfo(Text pc_model, Text pc_system);

    // ---- Start-up and pages
    void RequestHighDefenseDomains(AnswerCallback callback); // hands over plain text for dc::ParseDomainInfoArray
    void RequestNavigationBar(Text token, HeadersCallback callback);
    void RequestVersionInfo(Text token, AnswerCallback callback);
    void RequestHomePage(Text token, Text navigation_id, AnswerCallback callback);
    void RequestHomeRank(Text token, int navigation_id, int ranking_id, AnswerCallback callback);
    void RequestReserveMore(Text token, int navigation_id, AnswerCallback callback);
    void RequestHomePopup(Text token, AnswerCallback callback);

    // ---- Playing
    void RequestDramaDetail(Text token, int category, Text album_id, AnswerCallback callback, Text origin = {});
    void RequestSimplePlayInfo(Text token, int category, Text album_id, AnswerCallback callback, Text origin = {});
    void RequestPlayInfo(Text token, int category, Text content_id, Text episode_id, Text definition,
                         AnswerCallback callback, Text formats = {});
    void RequestQueryEpisodeList(Text token, std::uint64_t album_id, int category, AnswerCallback callback);
    void RequestDanmuRealTimeList(Text album_id, Text episode_id, AnswerCallback callback, Text type = "EPISODE",
                                  bool choice = false);
    using DramaDownloadCallback = std::function<void(const std::string& answer, const DramaDownloadParams& params)>;
    void RequestDramaDownload(Text token, const DramaDownloadParams& params, DramaDownloadCallback callback);

    // ---- Watch history
    void RequestPlayHistoryFindLimit(Text token, AnswerCallback callback);
    // Asks nothing for an empty list, with which the service would clear the whole history.
    void RequestPlayHistoryDelBatch(Text token, const std::vector<channel::HistoryDeleteKey>& keys,
                                    AnswerCallback callback);
    void RequestPlayHistoryDelBatchAll(Text token, AnswerCallback callback);
    // In requests of 50 records. Hands over the last answer, and the content ids of all records.
    using HistoryUploadCallback =
        std::function<void(const std::string& answer, const std::vector<std::string>& content_ids)>;
    void UploadPlayHistoryBatch(Text token, const channel::HistoryUploadList& records, HistoryUploadCallback callback);

    // ---- Signing in. These need no token.
    void RequestLogin(int login_type, Text account, Text password, Text area_code, AnswerCallback callback); // 1: email
    void RequestRegisterCheck(Text email, AnswerCallback callback);
    void RequestRegisterCaptchaSend(Text email, AnswerCallback callback);
    void RequestRegisterAndLogin(Text email, Text password, Text captcha, AnswerCallback callback);
    void RequestForgotCaptchaSend(Text email, Text invitation_code, AnswerCallback callback);
    void RequestForgotCaptchaCheck(Text email, Text captcha, AnswerCallback callback);
    void RequestPasswordReset(Text email, Text captcha, Text new_password, AnswerCallback callback);
    void RequestMobileCheck(Text mobile, Text area_code, AnswerCallback callback);
    void RequestMobileForgotCaptchaSend(Text mobile, Text area_code, Text captcha, AnswerCallback callback);
    void RequestMobileForgotCaptchaCheck(Text mobile, Text area_code, Text captcha, AnswerCallback callback);
    void RequestMobilePasswordReset(Text mobile, Text captcha, Text new_password, Text area_code,
                                    AnswerCallback callback);
    void RequestQrCodeInfo(AnswerCallback callback);
    void RequestQrCodeState(Text oauth_key, AnswerCallback callback); // answered only while the login window is shown

    // ---- The account
    void RequestFastLogin(Text token, AnswerCallback callback); // with a stored token
    void RequestFastLogout(Text token, AnswerCallback callback);
    void RequestUserInfo(Text token, AnswerCallback callback);
    void RequestLoginAccount(Text token, AnswerCallback callback);
    void RequestRefreshToken(Text token, AnswerCallback callback); // calls back on the thread NET
    void RequestUserMessage(Text token, Text action_type, int page, AnswerCallback callback);
    void RequestUninstallCancel(Text token, Text body, AnswerCallback callback);
    void RequestSetShieldInfo(Text token, const setting::ShieldSetRequest& request, AnswerCallback callback);
    void RequestGetShieldInfo(Text token, AnswerCallback callback);

    // ---- Searching
    void RequestSearchWithKeyWord(Text token, const dc::SearchWithKeyWordRequest& request, AnswerCallback callback);
    void RequestHotSearch(Text token, AnswerCallback callback);
    void RequestHotSearchClassify(Text token, Text code, AnswerCallback callback);              // MOVIE, TV or COMIC
    void RequestSearchLenovo(Text token, const std::wstring& keyword, AnswerCallback callback); // suggestions
    void RequestSearchPlaceHolderList(Text token, AnswerCallback callback);
    void RequestScreenCondition(Text token, AnswerCallback callback);
    void RequestScreenList(Text token, const CategoryFilterQuery& query, AnswerCallback callback);

    // ---- Subscriptions to coming titles, favourites, and what follows from them
    void RequestReserveOperation(Text token, Text content_id, int category, bool reserve, AnswerCallback callback);
    void RequestReserveCancelBatch(Text token, const std::vector<std::uint64_t>& ids, AnswerCallback callback);
    void RequestMyReserveList(Text token, AnswerCallback callback);
    void RequestFavoritesAdd(Text token, const channel::CollectKey& key, AnswerCallback callback);
    void RequestFavoritesDelete(Text token, const channel::CollectDeleteRequest& request, AnswerCallback callback);
    void RequestFavoritesFindNew(Text token, const channel::CollectFindRequest& request, AnswerCallback callback);
    void RequestIsFavorites(Text token, const channel::CollectCheckRequest& request, AnswerCallback callback);
    void RequestBingeWatching(Text token, AnswerCallback callback);
    void RequestBingeWatchingForPlayer(Text token, AnswerCallback callback); // the same, for the navigation bar
    void RequestBingeWatchingLikeList(Text token, const std::vector<channel::AlbumStruct>& albums,
                                      AnswerCallback callback);
    void RequestLikeList(Text token, const channel::LikeListRequest& request, AnswerCallback callback);

    // ---- Membership
    void RequestVipGoodsList(Text token, AnswerCallback callback);
    void RequestPayChannelList(Text token, AnswerCallback callback);
    void RequestPreferentialLogAck(Text token, pay::PreferentialAckRequest request, AnswerCallback callback);
    void RequestVipPrePay(Text token, pay::VipPrePayRequest request, AnswerCallback callback);
    void RequestVipDeliverStatus(Text token, Text order_sn, AnswerCallback callback);
    void RequestSubmitVipCode(Text token, const pay::VipCodeRequest& request, AnswerCallback callback);
    void RequestSubscribeGoods(Text token, AnswerCallback callback);
    void RequestCancelSubscription(Text token, Text sign_no, AnswerCallback callback);
    void RequestPlayVipDiscountPopup(Text token, AnswerCallback callback);
    void RequestExpiredVipDiscountInfo(Text token, AnswerCallback callback);
    void RequestMostFavorableVipGoods(Text token, AnswerCallback callback);

private:
    CDataCenter() = default;

    std::string pc_model_;
    std::string pc_system_;
};
