#include "standin/Records.h"

#include <algorithm>
#include <ctime>

namespace standin::records {

namespace json = boost::json;

namespace {

constexpr std::int64_t kDay = 24 * 3600 * 1000LL;

std::string Picture(const Call& call, const Title& title, const std::string& name)
{
    const std::string copy = title.copy ? "." + std::to_string(title.copy) : "";
    return call.Address("/pictures/" + title.key + "/" + name + copy + ".jpg");
}

} // namespace

std::string Grouped(std::int64_t number)
{
    std::string text = std::to_string(number);
    for (std::ptrdiff_t at = static_cast<std::ptrdiff_t>(text.size()) - 3; at > 0; at -= 3)
        text.insert(static_cast<std::size_t>(at), ",");
    return text;
}

bool IsReserved(Call& call, const Title& title)
{
    return call.user != 0 && call.Look([&](const json::object& user) {
        return user.at("reserved").as_object().contains(std::to_string(title.id));
    });
}

std::string Poster(const Call& call, const Title& title)
{
    return Picture(call, title, "poster." + std::string(NameOf(call.language)));
}

std::string Cover(const Call& call, const Title& title)
{
    return Picture(call, title, "wide");
}

std::string Banner(const Call& call, const Title& title)
{
    return Picture(call, title, "banner");
}

std::string Jump(const Title& title)
{
    return "pimpim://jump/inner/drama?id=" + std::to_string(title.id) + "&type=" + std::to_string(title.Category());
}

std::string Filled(const std::string& text, std::initializer_list<std::string> values)
{
    std::string filled;
    std::size_t next = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::size_t end = text.find('}', i);
        if (text[i] != '{' || end == std::string::npos) {
            filled += text[i];
            continue;
        }
        const std::size_t which = end > i + 1 ? static_cast<std::size_t>(text[i + 1] - '0') : next++;
        if (which < values.size())
            filled += *(values.begin() + which);
        i = end;
    }
    return filled;
}

json::array Tags(const Call& call, const Title& title)
{
    json::array tags;
    for (const std::string& tag : title.tags)
        tags.push_back({{"id", Number(tag) % 10000}, {"name", call.GetCatalogue().Word(tag).In(call.language)}});
    return tags;
}

json::array TagNames(const Call& call, const Title& title)
{
    json::array names;
    for (const std::string& tag : title.tags)
        names.emplace_back(call.GetCatalogue().Word(tag).In(call.language));
    return names;
}

json::value Rank(const Call& call, const Title& title)
{
    const Catalogue& catalogue = call.GetCatalogue();
    const auto word = [&](const char* key) { return catalogue.Word(key).In(call.language); };
    if (title.IsComing())
        return nullptr;
    if (title.place <= 3)
        return {{"rankType", 0},
                {"rankDesc", Filled(word("rank heat"), {std::to_string(title.place), word(title.kind.c_str())})}};
    if (title.score >= 8.7)
        return {{"rankType", 3},
                {"rankDesc", Filled(word("rank score"), {std::to_string(title.score).substr(0, 3), "50"})}};
    if (Number(title.key) % 5 == 0)
        return {{"rankType", 2}, {"rankDesc", word("rank talk")}};
    if (Number(title.key) % 3 == 0)
        return {{"rankType", 1}, {"rankDesc", Filled(word("rank lists"), {Grouped(title.heat / 10 * 10)})}};
    return nullptr;
}

void AddState(const Call& call, const Title& title, json::object& record)
{
    // 1 still coming out, 2 complete; a film has neither.
    record["resourceStatus"] = title.IsFilm() || title.IsComing() ? 0 : title.out < title.episodes ? 1 : 2;
    record["resourceNum"] = title.IsFilm() ? 0 : title.out;
    json::array corners;
    if (!title.corner.empty())
        corners.push_back({{"id", Number(title.corner) % 100},
                           {"name", call.GetCatalogue().Word(title.corner).In(call.language)},
                           {"sort", 1}});
    record["cornerInfoList"] = std::move(corners);
}

std::int64_t OnlineTime(const Title& title)
{
    const std::int64_t today = Now() / kDay * kDay;
    return today + title.dueInDays * kDay + 12 * 3600 * 1000LL;
}

std::string Day(std::int64_t milliseconds)
{
    const std::time_t seconds = milliseconds / 1000;
    std::tm parts{};
    gmtime_r(&seconds, &parts);
    char text[16];
    std::strftime(text, sizeof(text), "%Y-%m-%d", &parts);
    return text;
}

std::int64_t Waiting(const Title& title)
{
    return 2000 + Number(title.key) % 40000;
}

json::object Album(Call& call, const Title& title)
{
    json::object album{
        {"id", title.id},
        {"category", title.Category()},
        {"contentType", title.IsFilm() ? "MOVIE" : "DRAMA"},
        {"jumpType", "DRAMA"},
        {"jumpAddress", Jump(title)},
        {"title", title.name.In(call.language)},
        {"imageUrl", Poster(call, title)},
        {"coverHorizontalUrl", Cover(call, title)},
        {"introduction", title.about.In(call.language)},
        {"year", title.year},
        {"releaseTime", title.year},
        {"tagList", TagNames(call, title)},
        {"rankInfo", Rank(call, title)},
    };
    if (title.score > 0)
        album["score"] = std::to_string(title.score).substr(0, 3); // a plain 8 would be ignored
    AddState(call, title, album);
    if (title.IsComing()) {
        album["onlineTime"] = Day(OnlineTime(title));
        const bool reserved = IsReserved(call, title);
        album["reserveNum"] = Grouped(Waiting(title) + reserved);
        album["reserved"] = reserved;
    }
    return album;
}

} // namespace standin::records
