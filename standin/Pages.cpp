#include "standin/Records.h"

#include <algorithm>

// Start-up and the channel pages.
namespace standin {

namespace json = boost::json;

namespace {

json::value NavigationBar(Call& call)
{
    const json::value hidden = call.service.Wish("hidden");
    json::array items;
    for (const Channel& channel : call.GetCatalogue().Channels()) {
        if (hidden.is_array() && std::ranges::count(hidden.as_array(), json::value(channel.id)) > 0)
            continue;
        items.push_back({{"id", channel.id},
                         {"name", channel.name.In(call.language)},
                         {"cnName", channel.name.In(Language::Chinese)},
                         {"redirectContentType", channel.type}});
    }
    return {{"navigationBarItemList", items}};
}

json::object Section(const Call& call, const Words& name, const std::string& key, const std::string& type,
                     json::array albums)
{
    return {{"homeSectionId", Number(key) % 100000},
            {"homeSectionName", name.In(call.language)},
            {"cnName", name.In(Language::Chinese)},
            {"homeSectionType", type},
            {"recommendContentVOList", std::move(albums)}};
}

json::value HomePage(Call& call)
{
    const Catalogue& catalogue = call.GetCatalogue();
    const auto channel = std::ranges::find(catalogue.Channels(), call.NumberParameter("navigationId"), &Channel::id);
    if (channel == catalogue.Channels().end())
        throw Refusal{"A0404", "There is no such channel."};

    json::array sections;
    if (!channel->banner.empty()) {
        json::object banner =
            Section(call, channel->name, "banner", "BANNER", records::List(channel->banner, [&](const Title& title) {
                        json::object album = records::Album(call, title);
                        album["imageUrl"] = records::Banner(call, title);
                        return album;
                    }));
        banner["bannerProportion"] = 0.5;
        sections.push_back(std::move(banner));
    }
    for (const Row& row : channel->rows) {
        json::array albums = records::List(row.titles, [&](const Title& title) { return records::Album(call, title); });
        if (row.type == "BLOCK_GROUP") {
            for (const Collection& collection : catalogue.Collections())
                albums.push_back({{"id", collection.title ? collection.title->id : 0},
                                  {"category", collection.title ? collection.title->Category() : 0},
                                  {"title", collection.name.In(call.language)},
                                  {"imageUrl", call.Address("/pictures/" + collection.picture + "/wide.jpg")},
                                  {"jumpAddress", collection.jump}});
        }
        json::object section = Section(call, row.name, row.key, row.type, std::move(albums));
        section["bannerProportion"] = row.type == "BLOCK_GROUP" ? 16.0 / 9 : 1.0;
        sections.push_back(std::move(section));
    }
    return {{"page", call.NumberParameter("page")}, {"recommendItems", std::move(sections)}};
}

// Nothing to update and no news unless the control path has something on offer.
json::value Update(Call& call)
{
    const json::value wish = call.service.Wish("update");
    json::object update{{"updateStatus", 0}, {"updateStatusDesc", ""}, {"updateUrl", ""}};
    if (wish.is_object()) {
        update["updateUrl"] = call.Address("/updates/vemo-update.run");
        for (const auto& [name, value] : wish.as_object())
            update[name] = value;
    }
    return {{"updateInfo", update}};
}

json::value News(Call& call)
{
    const json::value news = call.service.Wish("news");
    return news.is_null() ? json::value(json::array()) : news;
}

constexpr Endpoint kEndpoints[] = {
    {"GET", "/home/pc/navigationBar", NavigationBar},
    {"GET", "/home/pc/getHome", HomePage},
    {"GET", "/config/pc/version/info/get", Update},
    {"GET", "/config/pc/home/popup", News},
};

} // namespace

std::span<const Endpoint> PageEndpoints()
{
    return kEndpoints;
}

} // namespace standin
