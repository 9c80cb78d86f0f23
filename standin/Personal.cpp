#include "standin/Records.h"

#include <algorithm>

// What the service keeps of a viewer: history, favourites, reminders, messages and shields.
namespace standin {

namespace json = boost::json;

namespace {

constexpr std::size_t kMostHistory = 500;

std::string Id(const json::value& value)
{
    return value.is_string() ? std::string(value.as_string()) : json::serialize(value);
}

// What is kept under titles' ids, newest first, each made into a record of the answer.
json::array Newest(const Call& call, const json::object& kept, const char* time, const auto& record)
{
    std::vector<std::pair<std::int64_t, const json::object*>> entries;
    for (const auto& member : kept)
        entries.emplace_back(member.value().at(time).to_number<std::int64_t>(), &member.value().as_object());
    std::ranges::stable_sort(entries, std::greater<>(), &std::pair<std::int64_t, const json::object*>::first);
    json::array list;
    for (const auto& [when, entry] : entries) {
        if (const Title* title = call.GetCatalogue().Find(std::atoll(Id(entry->at("contentId")).c_str())))
            list.push_back(record(*title, *entry));
    }
    return list;
}

json::value History(Call& call)
{
    return call.Look([&](const json::object& user) {
        return Newest(call, user.at("history").as_object(), "timestamp",
                      [&](const Title& title, const json::object& entry) {
                          json::object record{{"contentId", std::to_string(title.id)},
                                              {"contentEpisodeId", entry.at("contentEpisodeId")},
                                              {"contentTitle", title.name.In(call.language)},
                                              {"category", title.Category()},
                                              {"episodeNo", entry.at("episodeNo")},
                                              {"horizontalUrl", records::Cover(call, title)},
                                              {"totalDuration", entry.at("totalDuration")},
                                              {"progress", entry.at("progress")},
                                              {"definition", entry.at("definition")},
                                              {"timestamp", entry.at("timestamp")},
                                              {"score", title.score}};
                          records::AddState(call, title, record);
                          return record;
                      });
    });
}

json::value DeleteHistory(Call& call)
{
    call.Change([&](json::object& user) {
        json::object& history = user.at("history").as_object();
        if (!call.body.is_array() || call.body.as_array().empty()) {
            history.clear();
            return;
        }
        for (const json::value& entry : call.body.as_array())
            history.erase(Id(entry.at("contentId")));
    });
    return nullptr;
}

json::value AddHistory(Call& call)
{
    if (!call.body.is_array())
        throw Refusal{"A0400", "A list was expected."};
    call.Change([&](json::object& user) {
        json::object& history = user.at("history").as_object();
        for (const json::value& entry : call.body.as_array()) {
            json::object record{{"contentId", Id(entry.at("contentId"))},
                                {"definition", entry.at("definition").as_string()}};
            for (const char* name :
                 {"category", "contentEpisodeId", "episodeNo", "progress", "timestamp", "totalDuration"})
                record[name] = entry.at(name).to_number<std::int64_t>();
            json::value& kept = history[Id(entry.at("contentId"))];
            const auto time = [](const json::value& one) { return one.at("timestamp").to_number<std::int64_t>(); };
            if (kept.is_null() || time(kept) <= time(record))
                kept = std::move(record);
        }
        while (history.size() > kMostHistory)
            history.erase(history.begin());
    });
    return nullptr;
}

json::value Following(Call& call)
{
    return call.Look([&](const json::object& user) {
        json::array list;
        for (json::value& value : Newest(
                 call, user.at("history").as_object(), "timestamp", [&](const Title&title, const json::object&entry) {
                     const int episode = entry.at("episodeNo").to_number<int>();
                     json::object record{
                         {"contentId", std::to_string(title.id)},
                         {"category", title.Category()},
                         {"subType", title.kind},
                         {"copyrightType", ""},
                         {"seriesNo", title.season},
                         {"seriesName", records::Filled(call.GetCatalogue().Word("season").In(call.language),
                                                        {std::to_string(title.season)})},
                         {"contentEpisodeId", entry.at("contentEpisodeId")},
                         {"contentEpisodeTitle", records::Filled(call.GetCatalogue().Word("episode").In(call.language),
                                                                 {std::to_string(episode)})},
                         {"episodeNo", episode},
                         {"contentTitle", title.name.In(call.language)},
                         {"progress", entry.at("progress")},
                         {"totalDuration", entry.at("totalDuration")},
                         {"definition", entry.at("definition")},
                         {"timestamp", entry.at("timestamp")},
                         {"verticalUrl", records::Poster(call, title)},
                         {"horizontalUrl", records::Cover(call, title)},
                         {"rankInfo", records::Rank(call, title)},
                         {"collectStatus",
                          user.at("favourites").as_object().contains(std::to_string(title.id)) ? 1 : 0},
                         {"score", title.score},
                         {"introduction", title.about.In(call.language)},
                         {"releaseTime", title.year},
                         {"tagList", records::TagNames(call, title)}};
                     records::AddState(call, title, record);
                     return record;
                 })) {
            // Films are watched, series are followed.
            if (value.at("category") == 1)
                list.push_back(std::move(value));
        }
        return list;
    });
}

json::value AddFavourite(Call& call)
{
    const std::string id = call.Text("contentId");
    if (!call.GetCatalogue().Find(std::atoll(id.c_str())))
        throw Refusal{"A0404", "There is no such title."};
    call.Change([&](json::object& user) {
        user.at("favourites").as_object()[id] = {{"contentId", id}, {"time", Now()}};
    });
    return nullptr;
}

json::value DeleteFavourites(Call& call)
{
    call.Change([&](json::object& user) {
        for (const json::value& favourite : call.body.at("deleteFavorites").as_array())
            user.at("favourites").as_object().erase(Id(favourite.at("contentId")));
    });
    return nullptr;
}

json::value Favourites(Call& call)
{
    const std::size_t size = call.PageSize(call.Number("size"));
    const std::size_t first = static_cast<std::size_t>(std::clamp<std::int64_t>(call.Number("page"), 0, 10000)) * size;
    return call.Look([&](const json::object& user) {
        std::size_t place = 0;
        const json::array all = Newest(call, user.at("favourites").as_object(), "time",
                                       [&](const Title& title, const json::object&) -> json::value {
                                           if (const std::size_t here = place++; here < first || here >= first + size)
                                               return nullptr; // nobody reads it
                                           json::object record{{"contentId", std::to_string(title.id)},
                                                               {"coverHorizontalUrl", records::Cover(call, title)},
                                                               {"coverVerticalUrl", records::Poster(call, title)},
                                                               {"id", title.id},
                                                               {"subType", title.kind},
                                                               {"title", title.name.In(call.language)},
                                                               {"type", title.Category()},
                                                               {"score", title.score}};
                                           records::AddState(call, title, record);
                                           return record;
                                       });
        const std::size_t last = std::min(all.size(), first + size);
        return json::object{{"content", json::array(all.begin() + std::min(first, last), all.begin() + last)},
                            {"endFlag", last == all.size()},
                            {"totalElements", all.size()}};
    });
}

json::value IsFavourite(Call& call)
{
    return call.Look(
        [&](const json::object& user) { return user.at("favourites").as_object().contains(call.Text("contentId")); });
}

json::value Reserve(Call& call)
{
    const std::string id = call.Text("contentId");
    const Title* title = call.GetCatalogue().Find(std::atoll(id.c_str()));
    if (!title)
        throw Refusal{"A0404", "There is no such title."};
    call.Change([&](json::object& user) {
        json::object& reserved = user.at("reserved").as_object();
        if (call.Text("status") == "true")
            reserved[id] = {{"contentId", id}, {"time", Now()}};
        else
            reserved.erase(id);
    });
    return nullptr;
}

// A reminder has the number of its title.
json::value CancelReminders(Call& call)
{
    call.Change([&](json::object& user) {
        for (const json::value& id : call.body.at("ids").as_array())
            user.at("reserved").as_object().erase(Id(id));
    });
    return nullptr;
}

json::value Reminders(Call& call)
{
    return call.Look([&](const json::object& user) {
        return Newest(call, user.at("reserved").as_object(), "time", [&](const Title& title, const json::object&) {
            json::object record{{"id", title.id},
                                {"category", title.Category()},
                                {"contentId", std::to_string(title.id)},
                                {"title", title.name.In(call.language)},
                                {"coverHorizontalUrl", records::Cover(call, title)},
                                {"status", title.IsComing() ? 0 : 1},
                                {"score", title.score}};
            records::AddState(call, title, record);
            return record;
        });
    });
}

json::value Messages(Call& call)
{
    constexpr std::int64_t day = 24 * 3600 * 1000LL;
    const json::array& messages = call.GetCatalogue().People().at("messages").as_array();
    const std::size_t page = static_cast<std::size_t>(std::max<std::int64_t>(call.NumberParameter("page"), 1));
    const std::size_t rows = call.PageSize(call.NumberParameter("rows"));
    json::array results;
    std::size_t next = (page - 1) * rows;
    for (; next < std::min(messages.size(), page * rows); ++next) {
        const json::value& message = messages[next];
        const std::int64_t time = Now() / day * day - message.at("days").to_number<std::int64_t>() * day;
        results.push_back({{"id", next + 1},
                           {"isRead", next > 0},
                           {"createTime", time},
                           {"updateTime", time},
                           {"createTimeStr", records::Day(time)},
                           {"content", message.at("text").at(static_cast<std::size_t>(call.language))},
                           {"targetLink", message.at("link")}});
    }
    return {{"currentPage", page}, {"results", results}, {"isEnd", next >= messages.size()}};
}

json::value SetShield(Call& call)
{
    call.Change(
        [&](json::object& user) { user.at("shields").as_object()[call.Text("id")] = call.Text("shieldOn") == "true"; });
    return nullptr;
}

json::value Shields(Call& call)
{
    return call.Look([&](const json::object& user) {
        json::array list;
        for (const char* id : {"1", "2"}) {
            const json::value* on = user.at("shields").as_object().if_contains(id);
            list.push_back({{"id", id}, {"shieldOn", on && on->as_bool()}, {"shieldMsg", ""}});
        }
        return list;
    });
}

json::value KeepMembership(Call&)
{
    return {{"flag", true}, {"days", 7}};
}

constexpr Endpoint kEndpoints[] = {
    {"GET", "/user/behavior/pc/history/findLimit", History},
    {"POST", "/user/behavior/pc/history/delBatch", DeleteHistory},
    {"POST", "/user/behavior/pc/history/addBatchLog", AddHistory},
    {"GET", "/user/behavior/pc/history/getBingeWatching", Following},
    {"POST", "/user/behavior/pc/favorites/add", AddFavourite},
    {"POST", "/user/behavior/pc/favorites/delete", DeleteFavourites},
    {"POST", "/user/behavior/pc/favorites/findNew", Favourites},
    {"POST", "/user/behavior/pc/favorites/isFavorites", IsFavourite},
    {"POST", "/user/behavior/pc/reserve/operation", Reserve},
    {"POST", "/user/behavior/pc/reserve/cancelBatch", CancelReminders},
    {"GET", "/user/behavior/pc/reserve/myReserveList", Reminders},
    {"GET", "/user/message", Messages, Proof::None, "0000"},
    {"POST", "/user/pc/shield/setInfo", SetShield},
    {"GET", "/user/pc/shield/getInfo", Shields},
    {"POST", "/behavior/v4/user/uninstall/cancel", KeepMembership, Proof::None, "0000"},
};

} // namespace

std::span<const Endpoint> PersonalEndpoints()
{
    return kEndpoints;
}

} // namespace standin
