/*
 * Turns a request into an answer. Handle sends paths under /control/ to the control path; the
 * others ask the weather, go through Dispatch and are noted with their outcome. Dispatch tries the
 * endpoint tables first, then moved and redirected files, the sealed domain list and last the
 * files. For an endpoint, AnswerCall proves the request, gathers body, language and user in a
 * Call, and wraps what comes back in an envelope of code, msg and data. Wishes, kept under a lock
 * of their own, bend several of these steps. The constructor fills an empty store with accounts,
 * and PrepareAll works on a thread beside the requests.
 */
#include "standin/Service.h"

#include <algorithm>

#include <sys/resource.h>

#include <glog/logging.h>

#include "standin/Accounts.h"
#include "standin/Cipher.h"

namespace standin {

namespace json = boost::json;

namespace {

constexpr std::int64_t kMinute = 60 * 1000;
// In milliseconds, as are the times it is compared with: 5 * 60 * 1000 = 300000.
constexpr std::int64_t kSignatureLasts = 5 * kMinute;
constexpr char kMoved[] = "/moved";

const Endpoint* FindEndpoint(const Request& request)
{
    // The list holds spans, not copies of endpoints, so the pointer returned reaches into the
    // tables and stays good after the loop. Path and method must both match exactly: a GET to a
    // path that is listed for POST finds nothing and goes on as a file.
    for (const auto& group : {PageEndpoints(), PlaybackEndpoints(), SignInEndpoints(), PersonalEndpoints(),
                              SearchEndpoints(), MembershipEndpoints()}) {
        for (const Endpoint& endpoint : group) {
            if (request.path == endpoint.path && request.method == endpoint.method)
                return &endpoint;
        }
    }
    return nullptr;
}

Answer Envelope(const std::string& code, const std::string& message, json::value data)
{
    // The status is left as Answer has it, so a refusal differs from a success by the code in the
    // body, not by its HTTP status.
    Answer answer;
    answer.body = json::serialize(json::object{{"code", code}, {"msg", message}, {"data", std::move(data)}});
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

const Catalogue& Call::GetCatalogue() const
{
    return service.GetCatalogue();
}

std::string Call::Text(std::string_view name) const
{
    // A body that is no object, a missing member and a null all give the empty text, so callers
    // need one test for "not given".
    const json::value* value = body.is_object() ? body.as_object().if_contains(name) : nullptr;
    if (!value || value->is_null())
        return {};
    // Other kinds come as their JSON text: the number 42 gives "42".
    return value->is_string() ? std::string(value->as_string()) : json::serialize(*value);
}

std::int64_t Call::Number(std::string_view name) const
{
    // By way of Text, so 7 and "7" both give 7. What is missing or does not begin with a number
    // gives 0.
    return std::strtoll(Text(name).c_str(), nullptr, 10);
}

std::int64_t Call::NumberParameter(const std::string& name) const
{
    return std::strtoll(request.Parameter(name).c_str(), nullptr, 10);
}

std::size_t Call::PageSize(std::int64_t asked) const
{
    // Without a whole number as the wish, a page holds 100: asked for 0 it gives 1, for 20 it
    // gives 20, for 250 it gives 100.
    const json::value most = service.Wish("page");
    return static_cast<std::size_t>(std::clamp<std::int64_t>(asked, 1, most.is_int64() ? most.as_int64() : 100));
}

// The refusal is caught in AnswerCall, so an endpoint can call this, or Change and Look which do,
// without handling it.
void Call::RequireUser() const
{
    if (user == 0)
        throw Refusal{"A0230", "Sign in again."};
}

std::string Call::Address(const std::string& path) const
{
    return "https://" + service.Host() + path;
}

// Members are built in the order in which the class declares them: the catalogue must stand before
// the pictures and films that are given it, and the pictures before the films. The thread is
// declared last, so it is stopped and joined before anything it uses goes away.
Service::Service(const std::filesystem::path& folder, const std::filesystem::path& cache,
                 const std::filesystem::path& data)
    : files_(folder / "files"),
      keys_(folder),
      data_(data),
      catalogue_(data),
      store_(folder / "state.json"),
      pictures_(catalogue_, data, cache / "pictures"),
      films_(catalogue_, pictures_, cache / "films")
{
    std::filesystem::create_directories(files_);
    OpenAccounts();
}

void Service::OpenAccounts()
{
    // Accounts kept from an earlier run stay as they are; the catalogue's are used only when there
    // is no user at all.
    if (!store_.Look([](const json::object& state) { return state.at("users").as_object().empty(); }))
        return;
    store_.Change([&](json::object& state) {
        for (const json::value& one : catalogue_.Accounts()) {
            const auto text = [&](const char* name) { return json::value_to<std::string>(one.at(name)); };
            const std::uint64_t user = accounts::Create(
                state, {text("email"), text("countryCode"), text("mobile"), text("password"), text("name")});
            // With 0 days the account is made without a membership.
            if (const int days = one.at("days").to_number<int>(); days > 0)
                accounts::AddMembership(accounts::Get(state, user), days);
        }
    });
}

void Service::PrepareAll()
{
    preparing_ = std::jthread([this](const std::stop_token& stop) {
        setpriority(PRIO_PROCESS, 0, 10); // this thread only: whoever waits for an answer comes first
        pictures_.DrawAll(stop);
        // Set once the pictures are through, before the films begin; it stays false when the stop
        // came during the drawing.
        prepared_ = !stop.stop_requested();
        for (const Channel& channel : catalogue_.Channels()) {
            for (const Title* title : channel.banner) {
                // MakeBeginning is not given the stop token, so the stop is looked at before each
                // film; after it the loops run out without work.
                if (!stop.stop_requested())
                    films_.MakeBeginning(*title);
            }
        }
        LOG(INFO) << "Service::PrepareAll " << (stop.stop_requested() ? "stopped" : "done");
    });
}

json::value Service::Wish(const std::string& name) const
{
    // Requests run on several threads. The wish is copied out under the lock, so the caller holds
    // nothing that a later change could move.
    const std::lock_guard lock(wishesMutex_);
    const json::value* wish = wishes_.if_contains(name);
    return wish ? *wish : json::value();
}

Answer Service::Handle(const Request& request)
{
    // Control requests leave here, before the weather is asked, so they use up none of it and are
    // not noted below.
    if (request.path.starts_with("/control/"))
        return Control(request);

    const std::int64_t began = Now();
    // Asked once for a request, and the same value goes to Dispatch and to Spoil.
    const json::value weather = weather_.Next(request);
    std::string remark;
    Answer answer;
    // Refusals become answers in AnswerCall already. What arrives here is an unexpected failure,
    // such as a member that at() does not find, and it must still end in an answer.
    try {
        answer = Dispatch(request, weather, remark);
    } catch (const std::exception& problem) {
        LOG(ERROR) << "Service::Handle " << request.method << " " << request.path << " " << problem.what();
        remark = problem.what();
        answer = Envelope("B0001", "The service has a problem.", nullptr);
    }
    weather_.Spoil(weather, answer);
    // The clock that AnswerCall judges by, so a client that takes its time from this header signs
    // with a time that fits.
    answer.headers.emplace_back("currentTime", std::to_string(Clock()));
    answer.headers.emplace_back("UM_Event_Country", "PT");
    // HTTP header names mean the same in either case; this shows whether a client keeps to that.
    // The values stay as they are.
    if (Wish("capitals") == true)
        for (auto& [name, value] : answer.headers)
            std::ranges::transform(name, name.begin(), [](unsigned char letter) { return std::toupper(letter); });

    // Parsed anew for the record, as the Call had its own copy. A body that is not JSON is noted
    // as its plain text.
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

std::int64_t Service::Clock() const
{
    const json::value ahead = Wish("clock");
    // The wish counts minutes: 10 puts this clock 600000 ms ahead, and a negative number puts it
    // behind.
    return Now() + (ahead.is_int64() ? ahead.as_int64() * kMinute : 0);
}

// Takes the request by value because it may cut the front off the path before the file is looked
// for.
Answer Service::Dispatch(Request request, const json::value& weather, std::string& remark)
{
    if (const Endpoint* endpoint = FindEndpoint(request))
        return AnswerCall(*endpoint, request, weather, remark);
    // A second slash makes it a file for the redirect: "/pictures/7/face.png" has one, "/scan" has
    // not.
    const bool isFile = request.path.find('/', 1) != std::string::npos;
    if (request.path.starts_with(kMoved)) {
        // The size counts the closing zero, hence the 1: six characters go, and
        // "/moved/pictures/a.png" becomes "/pictures/a.png". This case stands before the redirect,
        // or a client that follows it would be sent on without end.
        request.path.erase(0, std::size(kMoved) - 1);
    } else if (const json::value status = Wish("redirect"); status.is_int64() && isFile) {
        Answer answer;
        answer.status = static_cast<int>(status.as_int64());
        answer.headers.emplace_back("Location", kMoved + request.path + "?" + request.query);
        return answer;
    }
    if (request.path.starts_with("/config/high_defense_domain_prd_win_pc_vemo_")) {
        // What follows the last underscore; a path ending in "_vemo_abc" gives "abc", which goes
        // back as part of clientType.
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
    Proven proven = Check(request, keys_, endpoint.proof);
    // Judged only while a clock is wished for. With a wish of 6, a client that signs by the real
    // time is 360000 ms off, more than 300000, and is refused; once it follows the currentTime
    // header it passes.
    const std::int64_t age = Clock() - std::atoll(request.Header("currentTime").c_str());
    if (endpoint.proof == Proof::Common && !Wish("clock").is_null() && std::abs(age) > kSignatureLasts)
        proven.problem = "it was signed at another time";
    if (!proven.problem.empty()) {
        remark = "refused: " + proven.problem;
        LOG(WARNING) << "Service::AnswerCall refused " << request.path << ": " << proven.problem;
        return Envelope("A0340", "The request is not valid: " + proven.problem + ".", nullptr);
    }
    boost::system::error_code error;
    // A body that cannot be parsed becomes null, and Text then finds no member in it.
    Call call{*this, request, json::parse(request.body, error), LanguageOf(request.Header("lang")),
              UserOf(request.Header("token"))};
    try {
        // A wished code is thrown before the endpoint runs, so nothing changes in the store.
        // Wished data replaces the result afterwards, so what the endpoint did stays done.
        if (weather.is_object() && weather.as_object().contains("code"))
            throw Refusal{json::value_to<std::string>(weather.at("code")), "As you wished."};
        json::value data = endpoint.answer(call);
        if (weather.is_object() && weather.as_object().contains("data"))
            data = weather.at("data");
        if (!endpoint.sealed || Wish("plain") == true)
            return Envelope(endpoint.success, "ok", std::move(data));
        // Only the data is encrypted, with the key that the request brought; code and msg stay
        // readable, and the header "ecy" tells the client to decrypt.
        const std::string sealed = cipher::ToBase64(cipher::Aes(proven.key, json::serialize(data)));
        Answer answer = Envelope(endpoint.success, "ok", json::value(sealed));
        answer.headers.emplace_back("ecy", "1");
        return answer;
    } catch (const Refusal& refusal) {
        remark = refusal.code;
        return Envelope(refusal.code, refusal.message, nullptr);
    }
}

std::uint64_t Service::UserOf(const std::string& token)
{
    return store_.Look([&](const json::object& state) { return accounts::UserOf(state, token); });
}

} // namespace standin
