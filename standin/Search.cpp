/*
 * Answers search, filter, ranking and coming-soon requests with JSON. A list of titles usually
 * starts as the catalogue's own sorted list, loses what does not fit, is cut to length and then
 * becomes records in the language of the call. Nothing is kept between calls: PageOf finds the
 * next page from a cursor in the request, so pages fit together only while the same request yields
 * the same order. Filters hands out the values that Filtered later reads back, which ties the two
 * together. The table at the end connects each handler with its method and path.
 */
#include "standin/Records.h"

#include <algorithm>

// Searching, filtering and rankings.
namespace standin {

namespace json = boost::json;

namespace {

using records::List;

// Works byte by byte on its own copy of the text. The lambda takes an unsigned char because
// std::tolower is undefined for negative values, which a plain char may hold for bytes above 127.
std::string Lower(std::string text)
{
    std::ranges::transform(text, text.begin(), [](unsigned char letter) { return std::tolower(letter); });
    return text;
}

// How well a title answers a search: 0 not at all.
int Match(const Call& call, const Title& title, const std::string& wanted)
{
    // An empty string is found at place 0 of every name, so without this check an empty search
    // would score 4 for the whole catalogue instead of finding nothing.
    if (wanted.empty())
        return 0;
    int best = 0;
    // Every text of the name counts, not only the one in the call's language. Only the title's
    // side is lowered here, so "wanted" must arrive in lower case.
    for (const std::string& name : title.name.texts) {
        const std::size_t at = Lower(name).find(wanted);
        // For a title named "Star Road", "star" is found at place 0 and scores 4, "road" is found
        // further in and scores 3. The best of all names wins.
        best = std::max(best, at == 0 ? 4 : at != std::string::npos ? 3 : 0);
    }
    if (best)
        return best;
    // A tag scores 2 only when its whole word in the call's language equals the search; a part of
    // it is not enough. The description, tried last, scores 1 for a hit anywhere.
    for (const std::string& tag : title.tags) {
        if (Lower(call.GetCatalogue().Word(tag).In(call.language)) == wanted)
            return 2;
    }
    return Lower(title.about.In(call.language)).find(wanted) != std::string::npos ? 1 : 0;
}

// Gives the titles that match at all, best match first and hotter titles first among equals.
// Search and Suggestions share it, so both show the same order.
std::vector<const Title*> Found(const Call& call, const std::string& text)
{
    // Cuts trailing spaces: for "star  " the last other letter is at 3, so 4 letters stay. When
    // there is none, npos + 1 wraps to 0 and the result is empty, which matches nothing.
    const std::string wanted = Lower(text.substr(0, text.find_last_not_of(' ') + 1));
    std::vector<const Title*> titles = call.GetCatalogue().Sorted("heat");
    std::erase_if(titles, [&](const Title* title) { return Match(call, *title, wanted) == 0; });
    // The sort has to be stable: it keeps the order by heat from Sorted among titles with the same
    // score, of which there are many since scores only run from 1 to 4.
    std::ranges::stable_sort(titles, std::greater<>(), [&](const Title* title) { return Match(call, *title, wanted); });
    return titles;
}

// The part of a list that follows the entry with the cursor "sort", which is its place. Every entry's record gets
// its own cursor.
json::array PageOf(const Call& call, const std::vector<const Title*>& titles, const auto& record)
{
    // A negative cursor counts as 0 and one beyond the end as the end, which gives an empty page.
    // The clamp to 0 comes before the cast, as a negative number would turn into a huge unsigned
    // one.
    const std::size_t first =
        std::min<std::size_t>(static_cast<std::size_t>(std::max<std::int64_t>(call.Number("sort"), 0)), titles.size());
    const std::size_t size = call.PageSize(call.Number("size"));
    json::array page;
    for (std::size_t i = first; i < std::min(titles.size(), first + size); ++i) {
        json::object entry = record(*titles[i]);
        // The cursor is the place counted from 1, which is also the index of the following entry.
        // With pages of 20, the last entry of the first page has index 19 and cursor "20", and the
        // next page starts at index 20.
        entry["sort"] = std::to_string(i + 1);
        page.push_back(std::move(entry));
    }
    return page;
}

// The first episodes, and the last ones after a gap, as the buttons of a search result.
json::array EpisodeButtons(const Title& title)
{
    json::array buttons;
    // A film counts as having no episodes here, so its list of buttons stays empty.
    const int count = title.IsFilm() ? 0 : title.EpisodeCount();
    // Episodes 1 to 4 get paidMode 0, those from 5 on get 1.
    const auto add = [&](int number, bool gap) {
        buttons.push_back({{"ellipsis", gap}, {"paidMode", number > 4 ? 1 : 0}, {"seriesNo", number}});
    };
    // Up to 9 episodes are all listed. With 12, the buttons are 1 to 5, then 6 marked as the gap,
    // then 10, 11 and 12; 7 to 9 are left out. The gap is a single entry, since only number 6 can
    // make it.
    for (int number = 1; number <= count; ++number) {
        if (count <= 9 || number <= 5 || number > count - 3)
            add(number, false);
        else if (number == 6)
            add(number, true);
    }
    return buttons;
}

json::value Search(Call& call)
{
    return PageOf(call, Found(call, call.Text("searchKeyWord")), [&](const Title& title) {
        json::object result{{"id", std::to_string(title.id)},
                            {"domainType", title.Category()},
                            {"name", title.name.In(call.language)},
                            {"coverVerticalUrl", records::Poster(call, title)},
                            {"coverHorizontalUrl", records::Cover(call, title)},
                            {"releaseTime", std::to_string(title.year)},
                            {"score", title.score},
                            {"introduction", title.about.In(call.language)},
                            {"subType", title.kind},
                            {"episodeVo", EpisodeButtons(title)},
                            {"rankInfo", records::Rank(call, title)},
                            {"categoryTag", records::Tags(call, title)}};
        records::AddState(call, title, result);
        return result;
    });
}

// The ten hottest titles of a kind, or of all kinds when "kind" is empty.
json::array Hottest(const Call& call, const std::string& kind)
{
    std::vector<const Title*> titles = call.GetCatalogue().Sorted("heat");
    std::erase_if(titles, [&](const Title* title) { return !kind.empty() && title->kind != kind; });
    // Comes after the filter, so that ten titles of the kind remain if there are that many. The
    // minimum matters too: a plain resize to 10 would fill a shorter list with null pointers,
    // which List would then be given.
    titles.resize(std::min<std::size_t>(titles.size(), 10));
    return List(titles, [&](const Title& title) {
        json::object entry{{"id", std::to_string(title.id)},
                           {"title", title.name.In(call.language)},
                           {"category", title.Category()},
                           {"viewCount", title.heat * 81},
                           {"releaseTime", title.year},
                           {"introduction", title.about.In(call.language)},
                           {"score", title.score},
                           {"coverVerticalUrl", records::Poster(call, title)},
                           {"tagList", records::Tags(call, title)},
                           {"rankInfo", records::Rank(call, title)}};
        records::AddState(call, title, entry);
        return entry;
    });
}

json::value HotSearches(Call& call)
{
    // The empty braces become an empty string, which switches the filter by kind off.
    return Hottest(call, {});
}

json::value HotSearchesOfKind(Call& call)
{
    const std::string code = call.Text("code");
    // Every code other than these two, an empty one included, gives series.
    return Hottest(call, code == "MOVIE" ? "film" : code == "COMIC" ? "anime" : "series");
}

json::value Suggestions(Call& call)
{
    // At least 1 and at most 50 names: a size of 0 gives one, 500 gives 50. Clamping before the
    // cast keeps a negative size from becoming a huge one.
    const std::size_t most = static_cast<std::size_t>(std::clamp<std::int64_t>(call.Number("size"), 1, 50));
    json::array names;
    for (const Title* title : Found(call, call.Text("searchKeyWord"))) {
        if (names.size() < most)
            names.emplace_back(title->name.In(call.language));
    }
    return {{"searchResults", names}};
}

json::value PlaceHolders(Call& call)
{
    // The divisor is a day in milliseconds, so the second argument stays the same for a whole day
    // and changes with the next.
    std::vector<const Title*> titles = call.GetCatalogue().Sorted("mix", std::to_string(Now() / (24 * 3600 * 1000LL)));
    titles.resize(std::min<std::size_t>(titles.size(), 5));
    return List(titles, [&](const Title& title) {
        return json::object{{"placeHolder", title.name.In(call.language)}};
    });
}

// A channel of the filter page: "word" is the catalogue key of its shown name, "params" the kind
// that IsOfKind tests. The client gets "params" with the channel, and Filtered reads a field of
// the same name.
struct Kind {
    int id;
    const char* word;
    const char* params;
};
constexpr Kind kKinds[] = {{1, "filter all", ""}, {2, "series", "series"}, {3, "film", "film"},
                           {4, "anime", "anime"}, {5, "show", "show"},     {6, "documentary", "documentary"},
                           {7, "kids", "kids"}};

// An empty kind admits everything. A tag counts as much as the kind itself, so a film tagged
// "kids" belongs to both channels. Filters and Filtered both ask here, which keeps the offered
// choices in line with the titles found.
bool IsOfKind(const Title& title, const std::string& kind)
{
    return kind.empty() || title.kind == kind || std::ranges::count(title.tags, kind);
}

json::value Filters(Call& call)
{
    const Catalogue& catalogue = call.GetCatalogue();
    const auto word = [&](const std::string& key) { return catalogue.Word(key).In(call.language); };
    const auto option = [](const std::string& name, const std::string& params, const char* type) {
        return json::value{{"name", name}, {"params", params}, {"screeningType", type}};
    };
    // "All", then what the titles of this kind have.
    const auto choices = [&](const std::string& kind, const char* type, const auto& values) {
        // Collects each value once, and only from titles of this kind, so no choice is offered
        // that no title of the channel has.
        std::vector<std::string> keys;
        for (const Title& title : catalogue.Titles()) {
            for (const std::string& value : values(title)) {
                if (IsOfKind(title, kind) && !std::ranges::count(keys, value))
                    keys.push_back(value);
            }
        }
        // Sorts by key, not by translated word, so the order is the same in every language.
        std::ranges::sort(keys);
        // The empty params of "all" are what Filtered takes as no limit.
        json::array items{option(word("filter all"), "", type)};
        for (const std::string& key : keys)
            items.push_back(option(word(key), key, type));
        return items;
    };
    json::array years{option(word("filter all"), "", "year")};
    for (int year = 2025; year >= 2022; --year)
        years.push_back(option(std::to_string(year), std::to_string(year), "year"));
    // A negative year means that year or any before it. It has to stay one below the last year of
    // the loop above, or titles in between would fit no choice.
    years.push_back(option(word("earlier"), "-2021", "year"));
    json::array subtitles{option(word("filter all"), "", "subtitles")};
    // Subtitle languages are known by their place in the list, counted from 1, so reordering
    // "languages" changes the params.
    int number = 0;
    for (const json::value& language : catalogue.People().at("languages").as_array())
        subtitles.push_back(
            option(json::value_to<std::string>(language.at("name")), std::to_string(++number), "subtitles"));
    json::array orders;
    // The catalogue key has "order " in front, while the params are the bare word that Filtered
    // passes on to Sorted.
    for (const char* order : {"heat", "year", "score"})
        orders.push_back(option(word(std::string("order ") + order), order, "order"));

    json::array channels;
    for (const Kind& kind : kKinds) {
        // Numbers the groups of one channel: the captured id starts at 0 and grows with each call.
        // The groups therefore get 1 to 5 in the order in which they are added below.
        const auto group = [&, id = 0](const char* name, json::array items) mutable {
            return json::value{{"id", ++id}, {"name", word(name)}, {"items", std::move(items)}};
        };
        // A call changes the captured id, which the const "group" does not allow, so a copy that
        // is not const does the counting.
        auto next = group;
        json::array groups;
        // A title has one area but may have several tags; wrapping the area in a vector lets
        // "choices" walk through both in the same way.
        groups.push_back(next("filter area", choices(kind.params, "area", [](const Title& title) {
                                  return std::vector<std::string>{title.area};
                              })));
        groups.push_back(
            next("filter kind", choices(kind.params, "category", [](const Title& title) { return title.tags; })));
        // Years, subtitles and orders do not depend on the kind. They are built once and copied
        // into each channel, so they must not be moved from here.
        groups.push_back(next("filter year", years));
        groups.push_back(next("filter subtitles", subtitles));
        groups.push_back(next("filter order", orders));
        channels.push_back(
            {{"id", kind.id}, {"name", word(kind.word)}, {"params", kind.params}, {"screeningItems", groups}});
    }
    return channels;
}

// Finds the titles that meet every condition at once, in the asked order, and gives one page of
// them. An empty text or a year of 0 sets no condition.
json::value Filtered(Call& call)
{
    const std::string area = call.Text("area");
    const std::string tag = call.Text("category");
    const int year = static_cast<int>(call.Number("year"));
    const std::string order = call.Text("order");
    std::vector<const Title*> titles = call.GetCatalogue().Sorted(order);
    // A positive year must match exactly. With -2021 a title of 2021 stays, as 2021 is not greater
    // than 2021, while one of 2022 goes.
    std::erase_if(titles, [&](const Title* title) {
        return !IsOfKind(*title, call.Text("params")) || (!area.empty() && title->area != area) ||
               (!tag.empty() && !std::ranges::count(title->tags, tag)) || (year > 0 && title->year != year) ||
               (year < 0 && title->year > -year);
    });
    return PageOf(call, titles, [&](const Title& title) {
        json::object drama{{"id", std::to_string(title.id)},
                           {"domainType", title.Category()},
                           {"ifErotic", false},
                           {"ifSameSex", false},
                           {"name", title.name.In(call.language)},
                           {"score", std::to_string(title.score).substr(0, 3)},
                           {"coverVerticalUrl", records::Poster(call, title)},
                           {"rankInfo", records::Rank(call, title)}};
        records::AddState(call, title, drama);
        return drama;
    });
}

json::value Rankings(Call& call)
{
    // The rankings on offer. An empty kind takes in all titles, "order" goes to Sorted, and "word"
    // is the catalogue key of the title shown.
    static constexpr struct {
        int id;
        const char* kind;
        const char* order;
        const char* word;
    } lists[] = {{1, "", "heat", "order heat"}, {2, "series", "heat", "series"}, {3, "film", "heat", "film"},
                 {4, "anime", "heat", "anime"}, {5, "show", "heat", "show"},     {6, "", "score", "order score"}};
    // 0 asks for all rankings. Another number gives the one with that id, or an empty array when
    // there is none.
    const std::int64_t wanted = call.NumberParameter("rankingId");
    json::array rankings;
    for (const auto& list : lists) {
        if (wanted != 0 && wanted != list.id)
            continue;
        std::vector<const Title*> titles = call.GetCatalogue().Sorted(list.order);
        // The first character of an empty kind is the closing zero, so the test is false and
        // nothing is erased. The cut to 50 follows the filter, so it counts titles of the kind
        // only.
        std::erase_if(titles, [&](const Title* title) { return *list.kind && title->kind != list.kind; });
        titles.resize(std::min<std::size_t>(titles.size(), 50));
        const Words& word = call.GetCatalogue().Word(list.word);
        const Words& section = call.GetCatalogue().Word("order heat");
        // The fields that start with "cn" are always Chinese, whatever the language of the call.
        rankings.push_back({{"endFlag", true},
                            {"homeSectionName", section.In(call.language)},
                            {"cnName", section.In(Language::Chinese)},
                            {"rankingId", list.id},
                            {"title", word.In(call.language)},
                            {"cnTitle", word.In(Language::Chinese)},
                            {"totalElements", titles.size()},
                            {"rankingContents", List(titles, [&](const Title& title) {
                                 json::object content{{"contentId", std::to_string(title.id)},
                                                      {"category", title.Category()},
                                                      {"rankingValue", title.heat},
                                                      {"title", title.name.In(call.language)},
                                                      {"verticalImage", records::Poster(call, title)},
                                                      {"jumpAddress", records::Jump(title)},
                                                      {"score", title.score}};
                                 records::AddState(call, title, content);
                                 return content;
                             })}});
    }
    return rankings;
}

json::value ComingSoon(Call& call)
{
    return List(call.GetCatalogue().Coming(), [&](const Title& title) {
        // Added to the number waiting as 0 or 1, so the caller's own reservation shows: 1200
        // waiting become 1201. Both reserve numbers below use the same sum and have to change
        // together.
        const bool reserved = records::IsReserved(call, title);
        json::object entry{{"id", title.id},
                           {"category", title.Category()},
                           {"title", title.name.In(call.language)},
                           {"coverHorizontalUrl", records::Cover(call, title)},
                           {"coverVerticalUrl", records::Poster(call, title)},
                           {"imageUrl", records::Poster(call, title)},
                           {"mediaUrl", call.service.GetFilms().Address(call.service.Host(), title, 1, "QUIBO_SD")},
                           {"releaseTime", title.year},
                           {"introduction", title.about.In(call.language)},
                           {"onlineTime", records::Day(records::OnlineTime(title))},
                           {"reserveNum", records::Grouped(records::Waiting(title) + reserved)},
                           {"reserveNumVal", records::Waiting(title) + reserved},
                           {"reserved", reserved},
                           {"tagList", records::Tags(call, title)}};
        records::AddState(call, title, entry);
        return entry;
    });
}

constexpr Endpoint kEndpoints[] = {
    {"POST", "/cms/pc/search/searchWithKeyWord", Search},
    {"POST", "/cms/pc/search/hot", HotSearches},
    {"POST", "/cms/pc/search/hot/classify", HotSearchesOfKind},
    {"POST", "/cms/pc/search/searchLenovo", Suggestions},
    {"GET", "/cms/pc/search/placeHolder/list", PlaceHolders},
    {"GET", "/cms/pc/search/screen/condition", Filters},
    {"POST", "/cms/pc/search/screen/list", Filtered},
    {"GET", "/home/pc/getHomeRank", Rankings},
    {"GET", "/cms/pc/reserve/more", ComingSoon},
};

} // namespace

// The span points into a constexpr array with static storage, so it stays valid for as long as the
// program runs.
std::span<const Endpoint> SearchEndpoints()
{
    return kEndpoints;
}

} // namespace standin
