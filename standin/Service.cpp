#include "standin/Service.h"

#include <algorithm>
#include <chrono>

#include <glog/logging.h>

#include "standin/Cipher.h"

namespace standin {

namespace json = boost::json;

namespace {

std::vector<std::span<const Endpoint>> AllEndpoints()
{
    return {PageEndpoints()};
}

const Endpoint* FindEndpoint(const Request& request)
{
    for (const auto& group : AllEndpoints()) {
        for (const Endpoint& endpoint : group) {
            if (request.path == endpoint.path && request.method == endpoint.method)
                return &endpoint;
        }
    }
    return nullptr;
}

Answer Envelope(const std::string& code, const std::string& message, json::value data)
{
    Answer answer;
    answer.body = json::serialize(json::object{{"code", code}, {"msg", message}, {"data", std::move(data)}});
    return answer;
}

Answer NotFound()
{
    Answer answer;
    answer.status = 404;
    answer.type = "text/plain";
    answer.body = "not found";
    return answer;
}

// The body as the record keeps it: without passwords.
json::value Shown(json::value body)
{
    if (json::object* object = body.if_object()) {
        for (auto& member : *object) {
            if (member.key() == "pwd" || member.key() == "password")
                member.value() = "***";
        }
    }
    return body;
}

} // namespace

std::int64_t Now()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

const Catalogue& Call::GetCatalogue() const
{
    return service.GetCatalogue();
}

std::string Call::Text(std::string_view name) const
{
    const json::value* value = body.is_object() ? body.as_object().if_contains(name) : nullptr;
    if (!value || value->is_null())
        return {};
    return value->is_string() ? std::string(value->as_string()) : json::serialize(*value);
}

std::int64_t Call::Number(std::string_view name) const
{
    return std::strtoll(Text(name).c_str(), nullptr, 10);
}

std::int64_t Call::NumberParameter(const std::string& name) const
{
    return std::strtoll(request.Parameter(name).c_str(), nullptr, 10);
}

void Call::RequireUser() const
{
    if (user == 0)
        throw Refusal{"A0230", "Sign in again."};
}

std::string Call::Address(const std::string& path) const
{
    return "https://" + service.Host() + path;
}

Service::Service(const std::filesystem::path& folder, const std::filesystem::path& data)
    : keys_(folder),
      catalogue_(data),
      store_(folder / "state.json"),
      pictures_(catalogue_, data, folder / "pictures"),
      films_(catalogue_, folder / "films")
{
}

Answer Service::Handle(const Request& request)
{
    if (request.path.starts_with("/control/"))
        return Control(request);

    const std::int64_t began = Now();
    const json::value weather = weather_.Next(request.path);
    std::string remark;
    Answer answer;
    try {
        answer = Dispatch(request, weather, remark);
    } catch (const std::exception& problem) {
        LOG(ERROR) << "Service::Handle " << request.method << " " << request.path << " " << problem.what();
        remark = problem.what();
        answer = Envelope("B0001", "The service has a problem.", nullptr);
    }
    weather_.Spoil(weather, answer);
    answer.headers.emplace_back("currentTime", std::to_string(Now()));

    boost::system::error_code error;
    json::value body = json::parse(request.body, error);
    weather_.Note({{"time", began},
                   {"method", request.method},
                   {"path", request.path},
                   {"query", request.query},
                   {"body", error ? json::value(request.body) : Shown(std::move(body))},
                   {"language", request.Header("lang")},
                   {"range", request.Header("Range")},
                   {"user", UserOf(request.Header("token"))},
                   {"status", answer.status},
                   {"remark", remark}});
    VLOG(1) << "Service::Handle " << request.method << " " << request.path << " " << remark;
    return answer;
}

Answer Service::Dispatch(const Request& request, const json::value& weather, std::string& remark)
{
    if (const Endpoint* endpoint = FindEndpoint(request))
        return AnswerCall(*endpoint, request, weather, remark);
    if (request.path.starts_with("/config/high_defense_domain_prd_win_pc_vemo_")) {
        const std::string channel = request.path.substr(request.path.rfind('_') + 1);
        Answer answer;
        answer.type = "text/plain";
        answer.body =
            keys_.SealDomainList(json::serialize(json::array{json::object{{"clientType", "windows_pc_vemo_" + channel},
                                                                          {"i", host_},
                                                                          {"s", "https://" + host_},
                                                                          {"all", 0},
                                                                          {"a", ""},
                                                                          {"v", 1},
                                                                          {"w", ""},
                                                                          {"n", json::array()},
                                                                          {"auditCodes", json::array()}}}));
        return answer;
    }
    return AnswerFile(request);
}

Answer Service::AnswerCall(const Endpoint& endpoint, const Request& request, const json::value& weather,
                           std::string& remark)
{
    const Proven proven = Check(request, keys_, endpoint.proof);
    if (!proven.problem.empty()) {
        remark = "refused: " + proven.problem;
        LOG(WARNING) << "Service::AnswerCall refused " << request.path << ": " << proven.problem;
        return Envelope("A0340", "The request is not valid: " + proven.problem + ".", nullptr);
    }
    boost::system::error_code error;
    Call call{*this, request, json::parse(request.body, error), LanguageOf(request.Header("lang")),
              UserOf(request.Header("token"))};
    try {
        if (weather.is_object() && weather.as_object().contains("code"))
            throw Refusal{json::value_to<std::string>(weather.at("code")), "As you wished."};
        json::value data = endpoint.answer(call);
        if (weather.is_object() && weather.as_object().contains("data"))
            data = weather.at("data");
        if (!endpoint.sealed)
            return Envelope(endpoint.success, "ok", std::move(data));
        const std::string sealed = cipher::ToBase64(cipher::Aes(proven.key, json::serialize(data)));
        Answer answer = Envelope(endpoint.success, "ok", json::value(sealed));
        answer.headers.emplace_back("ecy", "1");
        return answer;
    } catch (const Refusal& refusal) {
        remark = refusal.code;
        return Envelope(refusal.code, refusal.message, nullptr);
    }
}

Answer Service::AnswerFile(const Request& request)
{
    if (request.method != "GET" && request.method != "HEAD")
        return NotFound();
    Answer answer;
    if (request.path.starts_with("/pictures/")) {
        std::optional<Pictures::Picture> picture = pictures_.Get(request.path.substr(10), request.query);
        if (!picture)
            return NotFound();
        answer.type = picture->type;
        answer.headers.emplace_back("ETag", "\"" + cipher::ToHex(cipher::Md5(picture->bytes)) + "\"");
        answer.body = std::move(picture->bytes);
        return answer;
    }
    return NotFound();
}

Answer Service::Control(const Request& request)
{
    if (request.peer != "127.0.0.1" && request.peer != "::1")
        return NotFound();
    Answer answer;
    answer.body = "{}";
    return answer;
}

std::uint64_t Service::UserOf(const std::string& token)
{
    if (token.empty())
        return 0;
    return store_.Look([&](const json::object& state) -> std::uint64_t {
        const json::value* user = state.at("tokens").as_object().if_contains(token);
        return user ? user->to_number<std::uint64_t>() : 0;
    });
}

} // namespace standin
