#include "ZQClient/frame/vip/VipService.h"

#include <glog/logging.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/net/NetManager.h"

namespace vip {

namespace {

struct StockRequest {
    Stock stock;
    int awaited = 2;
    std::function<void(Stock)> on_answer;

    template <class List>
    void Take(const std::string& answer, std::optional<List> read, List& to, const char* what)
    {
        if (read) {
            to = std::move(*read);
        } else if (data::WorthOf(answer) != data::Worth::Refused) { // then nothing is sold
            LOG(ERROR) << "vip::RequestStock " << what << " list info return empty.";
            stock.is_complete = false;
        }
        if (on_answer && (--awaited == 0 || !stock.is_complete))
            std::exchange(on_answer, {})(std::exchange(stock, {}));
    }
};

} // namespace

std::uint64_t GetServiceTime()
{
    return CNetManager::GetInstance().GetHttpClient().GetServerTime();
}

std::chrono::milliseconds GetAddedTime(const ViewerChange& change)
{
    const std::int64_t ended = std::max(change.before.userVipInfo.expireTime, std::int64_t(GetServiceTime()));
    const std::int64_t added = change.IsOtherViewer() ? 0 : change.now.userVipInfo.expireTime - ended;
    return std::chrono::milliseconds(std::max<std::int64_t>(added, 0));
}

void RequestStock(std::function<void(Stock)> on_answer)
{
    const auto request = std::make_shared<StockRequest>();
    request->on_answer = std::move(on_answer);
    CDataCenter::GetInstance().RequestVipGoodsList(GetViewerToken(), [request](const std::string& answer) {
        request->Take(answer, pay::vip_pay_parser::ParseVipGoods(answer), request->stock.page, "vip goods");
    });
    CDataCenter::GetInstance().RequestPayChannelList(GetViewerToken(), [request](const std::string& answer) {
        request->Take(answer, pay::vip_pay_parser::ParsePayChannels(answer), request->stock.channels,
                      "vip good payments");
    });
}

void AcknowledgeOffers(const std::vector<SeenOffer>& offers)
{
    CLoginInterface* login = GetLoginInterface();
    if (!login || offers.empty())
        return;
    pay::PreferentialAckRequest request;
    for (const SeenOffer& offer : offers)
        request.list.push_back({.endTime = offer.end,
                                .marketVipGoodsId = offer.goods_id,
                                .preferentialId = offer.offer_id,
                                .userId = login->GetUserInfo().userId});
    CDataCenter::GetInstance().RequestPreferentialLogAck(login->GetToken(), request, {});
}

} // namespace vip
