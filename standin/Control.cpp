/*
 * Steers the service during tests: the rest of the path picks a control that changes or shows part
 * of the state behind the ordinary answers. Control checks the peer, parses the body and passes
 * both to AnswerControl, whose result or exception becomes the JSON answer. Account data is
 * reached through the store's Change and Look, wishes under wishesMutex_.
 */
#include <algorithm>

#include "standin/Accounts.h"
#include "standin/Service.h"

// The control path: bad days, wishes and a look behind the scenes, for tests on the same machine. README.md
// describes it.
namespace standin {

namespace json = boost::json;

namespace {

// The one whom a request names.
json::object& AccountIn(json::object& state, const json::value& body)
{
    // An id of 0 means that nobody was found. Callers use the returned reference only inside the
    // Change callback that gave them the state.
    const std::uint64_t user = accounts::FindByEmail(state, json::value_to<std::string>(body.at("email")));
    if (!user)
        throw std::runtime_error("no such account");
    return accounts::Get(state, user);
}

} // namespace

Answer Service::Control(const Request& request)
{
    Answer answer;
    if (request.peer != "127.0.0.1" && request.peer != "::1") {
        answer.status = 404;
        return answer;
    }
    try {
        // An empty body becomes JSON null. Controls that need a field then throw, and the catch
        // below makes a 400 of it.
        const json::value body = request.body.empty() ? json::value() : json::parse(request.body);
        answer.body = json::serialize(AnswerControl(request, body));
    } catch (const std::exception& problem) {
        answer.status = 400;
        answer.body = json::serialize(json::object{{"problem", problem.what()}});
    }
    return answer;
}

void Service::ShowTitles(std::size_t count)
{
    // Only a count above the normal catalogue's builds a larger one, which is appended to larger_
    // beside the earlier ones. Smaller counts, 0 among them, go back to the normal catalogue.
    shown_ = count > catalogue_.Titles().size() ? &larger_.emplace_back(data_, count) : &catalogue_;
}

json::value Service::AnswerControl(const Request& request, const json::value& body)
{
    // substr throws when the path is shorter than the prefix, which also ends as a 400.
    const std::string what = request.path.substr(std::string("/control/").size());
    const bool isGet = request.method == "GET";

    if (what == "all" && request.method == "DELETE") {
        weather_.Clear();
        weather_.Forget();
        store_.Clear();
        OpenAccounts();
        // One lock covers wishes_ and shown_ together, because "wishes" below changes both under
        // it as well.
        const std::lock_guard lock(wishesMutex_);
        wishes_.clear();
        shown_ = &catalogue_;
        return json::object();
    }
    if (what == "weather") {
        if (request.method == "DELETE")
            weather_.Clear();
        else if (body.is_array())
            std::ranges::for_each(body.as_array(), [&](const json::value& rule) { weather_.Add(rule); });
        else
            weather_.Add(body);
        return json::object();
    }
    if (what == "release") {
        weather_.Release();
        return json::object();
    }
    if (what == "requests") {
        // An empty "after" is read as 0.
        if (isGet)
            return weather_.Noted(std::strtoull(request.Parameter("after").c_str(), nullptr, 10),
                                  request.Parameter("path"));
        weather_.Forget();
        return json::object();
    }
    if (what == "wishes" && !isGet) {
        const std::lock_guard lock(wishesMutex_);
        // Wishes are merged: names that are not sent keep their values. "now" is stored as the
        // current milliseconds, so that "expired" can be compared with the times in film
        // addresses.
        for (const auto& [name, value] : body.as_object())
            wishes_[name] = value == "now" ? json::value(Now()) : value;
        // A value that is not an integer counts as 0 and brings the normal catalogue back; without
        // "titles" the choice stays as it is.
        if (const json::value* titles = body.as_object().if_contains("titles"))
            ShowTitles(titles->is_int64() ? static_cast<std::size_t>(titles->as_int64()) : 0);
        return wishes_;
    }
    if (what == "sign-in") {
        return store_.Change([&](json::object& state) -> json::value {
            json::object& user = AccountIn(state, body);
            if (const json::value* days = body.as_object().if_contains("days")) {
                // 0 ends the membership; so many days before now, when negative.
                json::object& vip = user.at("vip").as_object();
                // 30 days, for example, are 2,592,000,000 ms, more than 32 bits hold with a sign;
                // hence the 64-bit number.
                vip["expireTime"] = Now() + days->to_number<std::int64_t>() * 24 * 3600 * 1000;
                vip["level"] = 1;
                vip.erase("profile"); // what it still kept back of a payment
            }
            const std::uint64_t id = user.at("id").to_number<std::uint64_t>();
            return {{"userId", id}, {"token", accounts::GiveToken(state, id)}};
        });
    }
    if (what == "watch") {
        const Title* title = GetCatalogue().Find(body.at("id").to_number<std::int64_t>());
        const int episode = body.at("episode").to_number<int>();
        if (!title)
            throw std::runtime_error("no such title");
        return store_.Change([&](json::object& state) -> json::value {
            const std::string id = std::to_string(title->id);
            // History is keyed by title, so another episode of the same title replaces the entry.
            return AccountIn(state, body).at("history").as_object()[id] = {
                       {"contentId", id},
                       {"definition", "QUIBO_HD"},
                       {"category", title->Category()},
                       {"contentEpisodeId", Films::EpisodeId(*title, episode)},
                       {"episodeNo", episode},
                       {"progress", body.at("progress")},
                       {"timestamp", Now()},
                       {"totalDuration", Films::Seconds(*title, episode)}};
        });
    }
    if (what == "sign-out") {
        return store_.Change([&](json::object& state) -> json::value {
            accounts::DropTokens(state, accounts::FindByEmail(state, json::value_to<std::string>(body.at("email"))));
            return json::object();
        });
    }
    if (what == "code") {
        return store_.Look([&](const json::object& state) {
            // at throws when no code is kept for "to", and the caller gets a 400.
            return json::value(state.at("codes").at(json::value_to<std::string>(body.at("to"))));
        });
    }
    if (what == "keep") {
        return store_.Change([&](json::object& state) -> json::value {
            json::object& list = AccountIn(state, body).at(body.at("list").as_string()).as_object();
            list.clear();
            // Indexed by IsComing: [0] counts titles that are out, [1] those to come. With "out" 2
            // and "coming" 1, the loop keeps the first two and the first one of each kind in
            // catalogue order; further titles only push the counters below zero.
            std::int64_t wanted[] = {body.at("out").as_int64(), body.at("coming").as_int64()};
            for (const Title& title : GetCatalogue().Titles()) {
                const std::string id = std::to_string(title.id);
                // The time of an entry is moved back by the last five digits of its id, so entries
                // made in one go get different times.
                if (wanted[title.IsComing()]-- > 0)
                    list[id] = {{"contentId", id}, {"time", Now() - title.id % 100000}};
            }
            return list.size();
        });
    }
    if (what == "film") {
        const Title* title = GetCatalogue().Find(std::atoll(request.Parameter("id").c_str()));
        if (!title)
            throw std::runtime_error("no such title");
        // A missing, zero or negative episode counts as 1.
        const int episode = std::max(1, std::atoi(request.Parameter("episode").c_str()));
        // Room for "#", six digits and the closing zero; Colour stays within 24 bits.
        char colour[8];
        std::snprintf(colour, sizeof(colour), "#%06x", Films::Colour(*title, episode));
        return {{"name", title->name.In(Language::English)},
                {"colour", colour},
                {"seconds", Films::Seconds(*title, episode)}};
    }
    if (what == "store")
        return store_.Look([](const json::object& state) { return json::value(state); });
    if (what == "state")
        return {{"drawn", prepared_.load()}, {"titles", GetCatalogue().Titles().size()}};
    throw std::runtime_error("no such control");
}

} // namespace standin
