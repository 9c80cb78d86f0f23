/*
 * Turns an uninstall operation into the JSON text of a request and reads the flag and days out of
 * the answer. It sends nothing itself: the caller passes the text on and brings the answer back.
 * The Table functions tie JSON names to struct fields for both directions.
 */
#include "ZQClient/installer/CancelVip.h"

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "utility/Client.h"

namespace installer {

namespace {

struct UninstallCancelVIPRequest {
    std::string clientType;
    std::string clientVersion;
    std::string aliId;
    std::int64_t userId = 0;
    int operationType = 0;
};

// The quoted names are the JSON keys. A field added to the struct needs an entry here too, or it
// is not written.
constexpr auto Table(data::Of<UninstallCancelVIPRequest>)
{
    using R = UninstallCancelVIPRequest;
    return data::Record(data::kBreaksAll, data::Member("clientType", &R::clientType),
                        data::Member("clientVersion", &R::clientVersion), data::Member("aliId", &R::aliId),
                        data::Member("userId", &R::userId), data::Member("operationType", &R::operationType));
}

} // namespace

constexpr auto Table(data::Of<UninstallCancelVIPResult>)
{
    using R = UninstallCancelVIPResult;
    return data::Record(data::kBreaksAll, data::Member("flag", &R::flag), data::Member("days", &R::days));
}

std::string BuildUninstallCancelVIPRequest(int operation)
{
    const auto& environment = CZQClientEnvManager::GetInstance();
    UninstallCancelVIPRequest request{.clientType = environment.GetChannel(),
                                      .clientVersion = environment.version_code,
                                      .aliId = utility::client::ReadClientID(),
                                      .operationType = operation};
    // Taken from whoever is the viewer at the moment of building, so the text should not be kept
    // across a change of account.
    request.userId = GetViewer().userId;
    return data::ToJson(request);
}

UninstallCancelVIPResult ParseUninstallCancelVIPResponse(const std::string& answer)
{
    // The code that marks an answer as successful is the text 0000, not a number.
    static constexpr data::AnswerRules rules{.parser = "installer::ParseUninstallCancelVIPResponse", .success = "0000"};
    return data::ParseRecord<UninstallCancelVIPResult>(rules, answer);
}

} // namespace installer
