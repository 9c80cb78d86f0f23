#include "ZQClient/data/http/DataCenterPrivate.h"

#include <algorithm>
#include <random>

#include <boost/json.hpp>
#include <glog/logging.h>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/net/NetManager.h"
#include "utility/Client.h"
#include "utility/Encrypt.h"
#include "utility/Log.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"
#include "utility/Time.h"
#include "utility/Url.h"

namespace {

namespace json = boost::json;
using namespace utility::encrypt;
using utility::string::to_lower;

const std::string kNoVector(16, '\0');
constexpr std::int64_t kSignatureLasts = 30'000; // milliseconds, with every service

// ---- Signing

// Sixteen digits of a new GUID. Which ones, the service knows by the seed.
std::string MakeRequestKey()
{
    std::string digits = utility::uuid::GenerateGUID();
    std::erase(digits, '-');
    std::mt19937 engine(utility::GetServiceConfig().request_key_seed);
    std::uniform_int_distribution<std::size_t> position(0, digits.size() - 1);
    std::string key;
    for (int i = 0; i < 16; ++i)
        key += digits[position(engine)];
    return key;
}

std::string Sign(const std::string& key, const std::string& text, std::int64_t time)
{
    const std::string cipher = aes::PKCS5Encode(text + std::to_string(time), key, kNoVector);
    return to_lower(md5::GetMD5(base64::Base64Encode(cipher)));
}

// The values of an object in the order of their names.
std::string TextToSign(const json::object& object)
{
    std::map<std::string_view, const json::value*> members;
    for (const auto& member : object)
        members.emplace(member.key(), &member.value());

    std::string text;
    for (const auto& [name, value] : members) {
        if (value->is_string()) {
            text += url::ZimZimSortValueEncode(std::string(value->get_string()));
        } else if (value->is_array()) {
            for (const json::value& element : value->get_array()) {
                if (element.is_string())
                    text += std::string_view(element.get_string());
                else
                    text += element.is_object() ? TextToSign(element.get_object()) : json::serialize(element);
            }
        } else {
            text += json::serialize(*value);
        }
    }
    return text;
}

// ---- Answers

const json::string* CodeOf(const json::value& answer)
{
    const json::object* object = answer.if_object();
    const json::value* code = object ? object->if_contains("code") : nullptr;
    return code ? code->if_string() : nullptr;
}

// Codes that no caller handles: a new version is needed, or the service refuses this client. True when there is nothing
// for the caller in the answer.
bool TellMainWindow(const json::value& answer, const std::string& token)
{
    const json::string* code = CodeOf(answer);
    if (code && *code == data::kSignInAgain && !token.empty()) {
        nbase::PostTaskToThread(uthread::UI, [token] {
            if (token == GetViewerToken())
                TellOfRefusal();
        });
    }
    if (!code || (*code != "A0802" && *code != "A2000"))
        return false;
    if (CMainInterface* main = GetMainInterface())
        main->OnServerCode(std::string(*code));
    return true;
}

// With its data in the clear; whatever can't be decrypted stays as the service sent it.
std::string Decrypted(const std::string& answer, const CDataCenterPrivate::AnswerHeaders& headers,
                      const CDataCenterPrivate::SignedHeaders& asked)
{
    json::error_code error;
    json::value parsed = json::parse(answer, error);
    if (error || TellMainWindow(parsed, asked.GetToken()) || !CodeOf(parsed))
        return answer;
    const auto encrypted = headers.find("ecy");
    if (encrypted == headers.end() || encrypted->second != "1" || asked.key.empty())
        return answer;
    json::value* data = parsed.get_object().if_contains("data");
    if (!data || !data->is_string())
        return answer;

    const std::string cipher = base64::Base64Decode(std::string(data->get_string()));
    json::value plain = json::parse(aes::PKCS5Decode(cipher, asked.key, kNoVector), error);
    if (!error)
        *data = std::move(plain);
    return json::serialize(parsed);
}

std::string DomainListOf(const std::string& answer)
{
    const std::string cipher = base64::Base64Decode(answer);
    const std::string list = rsa::RSAPubDecode(cipher, utility::GetServiceConfig().domain_list_key);
    const bool is_cipher = cipher.size() / 3 >= answer.size() / 4 - 1; // and no page of something else on the way
    GetServerConfig().misfit = list.empty() && !cipher.empty() && is_cipher ? "domain_list_key" : nullptr;
    return list;
}

bool MayHandBack(Treatment treatment)
{
    if (treatment != Treatment::ForLoginWindow)
        return !GetAppGlobalState().quitting;
    CMainInterface* main = GetMainInterface();
    return main && main->IsLoginWindowVisible();
}

struct AnswerWithoutHeaders {
    CDataCenterPrivate::AnswerCallback callback;

    void operator()(const std::string& answer, const CDataCenterPrivate::AnswerHeaders&) const { callback(answer); }
};

// Who asked is gone by the time of the question, as when the viewer turns from page to page. The next one need not wait
// for it. What changes something is always sent.
bool IsPointless(const Endpoint& endpoint, const CDataCenterPrivate::HeadersCallback& callback)
{
    const auto* asker = callback.target<AnswerWithoutHeaders>();
    const std::string_view path = endpoint.path;
    const bool only_asks = endpoint.method == Method::Get || path.starts_with("/cms/") || path == "/auth/pc/userInfo";
    return only_asks && asker && nbase::IsExpired(asker->callback);
}

const char* LogName(const Endpoint& endpoint)
{
    if (endpoint.treatment == Treatment::Raw)
        return "RequestBodyAndHeadersOnNetNoReturnCheck";
    if (endpoint.treatment == Treatment::Encrypted)
        return "RequestBodyWithAesOnNet";
    return endpoint.method == Method::Get ? "GetBodyAndLogTime" : "PostAndLogTime";
}

} // namespace

ServerConfig& GetServerConfig()
{
    const utility::ServiceConfig& service = utility::GetServiceConfig();
    static ServerConfig& config = *new ServerConfig{service.api_host, service.web_address};
    return config;
}

CDataCenterPrivate::SignedHeaders CDataCenterPrivate::BuildHeaders(const std::string& token, const std::string& body,
                                                                   const Params& params)
{
    const auto& environment = CZQClientEnvManager::GetInstance();
    const utility::ServiceConfig& service = utility::GetServiceConfig();
    const std::string key = MakeRequestKey();
    const std::string device = utility::client::GetClientID();
    const std::string user = base64::Base64Encode(aes::PKCS5Encode(device, service.user_type_key, kNoVector));

    SignedHeaders headers{.key = key};
    headers.fields = {
        {"Content-Type", "application/json"},
        {"aesKey", base64::Base64Encode(rsa::RSAPubEncode(key, service.request_key))},
        {"clientType", environment.GetChannel()},
        {"deviceId", device},
        {"keke", "false"},
        {"lang", environment.GetLanguageCode()},
        {"timezone", environment.time_zone},
        {"usertype", to_lower(hex::HexEncode(hmac::HMacSha256(user, key)))},
        {"versionCode", environment.version_code},
    };
    if (!token.empty())
        headers.fields["token"] = token;
    if (service.send_plain_request_key)
        headers.fields["aesKey_Internal"] = key;
    headers.Sign(body, params, environment.GetServerTimestamp());
    return headers;
}

void CDataCenterPrivate::SignedHeaders::Sign(const std::string& body, const Params& params, std::int64_t now)
{
    time = now;
    fields["currentTime"] = std::to_string(time);
    fields["sign"] = params.empty() ? SignJsonBody(key, body, time) : SignQueryParams(key, params, time);
}

std::string CDataCenterPrivate::SignJsonBody(const std::string& key, const std::string& body, std::int64_t time)
{
    json::error_code error;
    const json::value parsed = json::parse(body, error);
    std::string text;
    if (const json::object* object = parsed.if_object())
        text = TextToSign(*object);
    else if (const json::array* array = parsed.if_array())
        for (const json::value& element : *array)
            text += element.is_object() ? TextToSign(element.get_object()) : "";
    return Sign(key, text, time);
}

std::string CDataCenterPrivate::SignQueryParams(const std::string& key, const Params& params, std::int64_t time)
{
    std::string text;
    for (const auto& [name, value] : params)
        text += value;
    return Sign(key, text, time);
}

std::string CDataCenterPrivate::SignedHeaders::GetToken() const
{
    const auto token = fields.find("token");
    return token == fields.end() ? std::string() : token->second;
}

bool CDataCenterPrivate::CheckResponseCode(const std::string& answer, const std::string& token)
{
    json::error_code error;
    const json::value parsed = json::parse(answer, error);
    return error || !TellMainWindow(parsed, token);
}

// Ids come from links and answers: what would end a value is escaped. The signature covers the plain value.
std::string CDataCenterPrivate::Address(const Endpoint& endpoint, const Params& params)
{
    std::string address = "https://" + GetServerConfig().api_host + endpoint.path;
    Params escaped;
    for (const auto& [name, value] : params)
        escaped[name] = url::UrlEncode(value);
    if (!escaped.empty())
        utility::url::UrlAppendParams(address, escaped);
    return address;
}

CDataCenterPrivate::Request CDataCenterPrivate::Build(const Endpoint& endpoint, const std::string& token,
                                                      const Params& params, const std::string& body)
{
    return {endpoint, Address(endpoint, params), BuildHeaders(token, body, params), body, params};
}

void CDataCenterPrivate::Ask(const Endpoint& endpoint, const std::string& token, AnswerCallback callback)
{
    Send(Build(endpoint, token), WithoutHeaders(std::move(callback)));
}

void CDataCenterPrivate::Ask(const Endpoint& endpoint, const std::string& token, const Params& params,
                             AnswerCallback callback)
{
    Send(Build(endpoint, token, params), WithoutHeaders(std::move(callback)));
}

void CDataCenterPrivate::Ask(const Endpoint& endpoint, const std::string& token, const std::string& body,
                             AnswerCallback callback)
{
    Send(Build(endpoint, token, {}, body), WithoutHeaders(std::move(callback)));
}

CDataCenterPrivate::HeadersCallback CDataCenterPrivate::WithoutHeaders(AnswerCallback callback)
{
    if (!callback)
        return nullptr;
    return AnswerWithoutHeaders{std::move(callback)};
}

void CDataCenterPrivate::Send(Request request, HeadersCallback callback)
{
    const Endpoint endpoint = request.endpoint;
    PostUnlessQuitting(endpoint.thread, [=, this, request = std::move(request)] {
        if (IsPointless(endpoint, callback))
            return;
        AnswerHeaders headers;
        std::string answer = Run(request, headers);
        nbase::PostTaskToThread(uthread::UI, ToWeakCallback([=] {
                                    if (callback && MayHandBack(endpoint.treatment))
                                        callback(answer, headers);
                                }));
    });
}

void CDataCenterPrivate::PostUnlessQuitting(uthread::ThreadId thread, std::function<void()> task)
{
    nbase::PostTaskToThread(thread, ToWeakCallback([task = std::move(task)] {
                                if (!GetAppGlobalState().quitting)
                                    task();
                            }));
}

std::string CDataCenterPrivate::Run(const Request& request, AnswerHeaders& answer_headers)
{
    Answer answer = Fetch(request);
    answer_headers = std::move(answer.headers);
    const Treatment treatment = request.endpoint.treatment;
    if (treatment == Treatment::Raw) {
        GetServerConfig().refuses_us = answer.IsRefusal();
        return answer.text;
    }
    if (treatment == Treatment::Encrypted)
        return Decrypted(answer.text, answer_headers, request.headers);
    if (!CheckResponseCode(answer.text, request.headers.GetToken()))
        return "invalidate";
    return treatment == Treatment::DomainList ? DomainListOf(answer.text) : answer.text;
}

CDataCenterPrivate::Answer CDataCenterPrivate::Fetch(Request request)
{
    Answer answer = FetchOnce(request);
    const utility::net::CHttpClient& service = CNetManager::GetInstance().GetHttpClient();
    const auto now = static_cast<std::int64_t>(service.GetServerTime());
    const std::int64_t off = now - request.headers.time;
    if (request.headers.time == 0 || now <= 0 || std::abs(off) < kSignatureLasts || !answer.IsRefusal())
        return answer;

    request.headers.Sign(request.body, request.params, now);
    answer = FetchOnce(request);
    if (data::WorthOf(answer.text) == data::Worth::Good) { // or it was refused for something else
        LOG(INFO) << "CDataCenterPrivate::Fetch the clock was off by " << off / 1000 << " s.";
        CZQClientEnvManager::GetInstance().SetServerTime(service.GetServerTime());
    }
    return answer;
}

CDataCenterPrivate::Answer CDataCenterPrivate::FetchOnce(const Request& request)
{
    const auto& [endpoint, url, headers, body, params] = request;
    CNetManager& net = CNetManager::GetInstance();
    const std::uint64_t start = utility::time::GetTickCountInMS();
    Answer answer;
    answer.text = endpoint.method == Method::Get
                      ? net.GetWithHeaders(url, headers.fields, answer.headers, answer.failure)
                      : net.Post(url, headers.fields, body, answer.failure);
    const std::string outcome = utility::log::Outcome(url, start, answer.failure, utility::log::WithoutQueries(url));
    LOG_IF(INFO, !outcome.empty()) << "CDataCenterPrivate::" << LogName(endpoint) << " request " << outcome;
    return answer;
}

// Nothing was done, so the same may be asked once more. Not everybody says it in words.
bool CDataCenterPrivate::Answer::IsRefusal() const
{
    return failure.starts_with("status 4") || data::WorthOf(text) == data::Worth::Refused;
}
