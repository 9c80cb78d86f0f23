/*
 * Loads the catalogue from JSON files and answers questions about it: lists of titles in various
 * orders, and made-up comments and subtitles. The constructor reads the titles, ranks them, adds
 * copies, and only then builds channels, rows and collections, because these hold pointers into
 * the vector of titles, which must not grow afterwards. Rows are filled through Sorted and Coming,
 * so they need the full list as well. What looks random is derived from Number of a key, so the
 * same question gets the same answer. Errors in the data surface as exceptions while loading.
 */
#include "standin/Catalogue.h"

#include <algorithm>
#include <stdexcept>

#include "standin/Common.h"

namespace standin {

namespace json = boost::json;

namespace {

constexpr std::size_t kFewest = 10; // albums in a row
constexpr std::size_t kMost = 21;
// Ids of the originals have to stay below this, since Find divides an id by it to learn which
// round of copies to search.
constexpr int kBetweenCopies = 10'000; // of their numbers

// The array holds the texts in the order of the Language values; fewer than three make at() throw.
Words ReadWords(const json::value& value)
{
    Words words;
    for (std::size_t i = 0; i < words.texts.size(); ++i)
        words.texts[i] = json::value_to<std::string>(value.as_array().at(i));
    return words;
}

std::string Text(const json::object& object, std::string_view key)
{
    const json::value* value = object.if_contains(key);
    return value ? json::value_to<std::string>(*value) : std::string();
}

// The fallback is for a missing key only. A value that is no number, or does not fit an int
// exactly, throws.
int Int(const json::object& object, std::string_view key, int otherwise = 0)
{
    const json::value* value = object.if_contains(key);
    return value ? value->to_number<int>() : otherwise;
}

std::vector<std::string> Texts(const json::object& object, std::string_view key)
{
    const json::value* value = object.if_contains(key);
    return value ? json::value_to<std::vector<std::string>>(*value) : std::vector<std::string>();
}

Title ReadTitle(const json::object& object)
{
    Title title;
    title.id = Int(object, "id");
    title.key = Text(object, "key");
    title.kind = Text(object, "kind");
    title.name = ReadWords(object.at("name"));
    title.about = ReadWords(object.at("about"));
    title.year = Int(object, "year");
    title.score = object.contains("score") ? object.at("score").to_number<double>() : 0;
    title.episodes = Int(object, "episodes");
    title.out = Int(object, "out");
    title.tags = Texts(object, "tags");
    title.area = Text(object, "area");
    title.corner = Text(object, "corner");
    title.dueInDays = Int(object, "due");
    title.firstSeason = Text(object, "of");
    title.season = Int(object, "season", 1);
    title.art = Text(object, "art");
    title.colours = Texts(object, "colours");
    // Score and year set the level and the key spreads titles within it: a score of 8 in 2023
    // gives 72000 + 9000, plus a remainder by 24000.
    title.heat = static_cast<int>(title.score * 9000 + (title.year - 2020) * 3000 + Number(title.key) % 24000);
    return title;
}

bool Share(const std::vector<std::string>& some, const std::vector<std::string>& others)
{
    return std::ranges::any_of(some, [&](const auto& one) { return std::ranges::count(others, one) > 0; });
}

} // namespace

// Goes by the first two letters, so "zh-TW" and "zh" are both Chinese. An empty code is English.
Language LanguageOf(std::string_view code)
{
    if (code.starts_with("zh"))
        return Language::Chinese;
    return code.starts_with("ar") ? Language::Arabic : Language::English;
}

std::string_view NameOf(Language language)
{
    static constexpr std::string_view names[] = {"en", "zh", "ar"};
    return names[static_cast<std::size_t>(language)];
}

Catalogue::Catalogue(const std::filesystem::path& data, std::size_t count)
{
    const json::value titles = json::parse(ReadWhole(data / "titles.json"));
    for (const json::value& title : titles.as_array())
        titles_.push_back(ReadTitle(title.as_object()));
    // A title that is out counts itself, so places start at 1, and two that tie at the top both
    // get 2. This runs before the copying, so that copies take over the place of their original
    // and do not count.
    for (Title& title : titles_)
        title.place = static_cast<int>(std::ranges::count_if(titles_, [&](const Title& other) {
            return other.kind == title.kind && !other.IsComing() && other.heat >= title.heat;
        }));
    originals_ = titles_.size();
    // The index runs on into the copies, so each round copies the one before: id 17 becomes 10017,
    // then 20017. The title is copied out first because push_back may move the vector's elements.
    for (std::size_t i = 0; titles_.size() < count; ++i) {
        Title copy = titles_[i];
        ++copy.copy;
        copy.id += kBetweenCopies;
        titles_.push_back(std::move(copy));
    }
    const json::value words = json::parse(ReadWhole(data / "words.json"));
    for (const auto& [key, texts] : words.as_object())
        words_[key] = ReadWords(texts);

    people_ = json::parse(ReadWhole(data / "people.json")).as_object();
    membership_ = json::parse(ReadWhole(data / "membership.json")).as_object();
    accounts_ = json::parse(ReadWhole(data / "accounts.json")).as_array();

    const json::value plan = json::parse(ReadWhole(data / "channels.json"));
    const json::object& rows = plan.at("rows").as_object();
    for (const json::value& value : plan.at("channels").as_array()) {
        const json::object& object = value.as_object();
        Channel channel{Int(object, "id"), ReadWords(object.at("name")), Text(object, "type"), Text(object, "kind")};
        // Find throws on an unknown key, so a banner holds no null pointers.
        for (const std::string& key : Texts(object, "banner"))
            channel.banner.push_back(Find(key));
        for (const std::string& key : Texts(object, "rows"))
            channel.rows.push_back(FillRow(key, rows.at(key).as_object(), channel.kind));
        channels_.push_back(std::move(channel));
    }
    for (const json::value& value : plan.at("collections").as_array()) {
        const json::object& object = value.as_object();
        collections_.push_back({ReadWords(object.at("name")), Text(object, "picture"), Text(object, "jump"),
                                object.contains("title") ? Find(Text(object, "title")) : nullptr});
    }
}

const Title* Catalogue::Find(long long id) const
{
    // Each round of copies is a block as long as the originals. With 200 of them, id 20017 is
    // looked for from index 400 to 599. Negative ids are looked for among the originals, and a
    // block past the end gives null.
    const std::size_t first = static_cast<std::size_t>(std::max(id, 0LL) / kBetweenCopies) * originals_;
    for (std::size_t i = first; i < std::min(first + originals_, titles_.size()); ++i)
        if (titles_[i].id == id)
            return &titles_[i];
    return nullptr;
}

// Copies share their original's key and stand behind it, so the first match is the original.
// Unlike the search by id, this throws when nothing is found.
const Title* Catalogue::Find(std::string_view key) const
{
    const auto found = std::ranges::find(titles_, key, &Title::key);
    if (found == titles_.end())
        throw std::runtime_error("the catalogue names a title that it does not hold: " + std::string(key));
    return &*found;
}

const Words& Catalogue::Word(const std::string& key) const
{
    const auto found = words_.find(key);
    if (found == words_.end())
        throw std::runtime_error("the catalogue has no word for " + key);
    return found->second;
}

std::vector<const Title*> Catalogue::Sorted(const std::string& order, const std::string& salt) const
{
    std::vector<const Title*> titles;
    for (const Title& title : titles_) {
        if (!title.IsComing())
            titles.push_back(&title);
    }
    // For "year" the remainder stays below 90000, less than the 100000 that a year is worth, so
    // the key only orders titles within one year. An order not named here, or an empty one, goes
    // by heat.
    const auto weight = [&](const Title* title) -> double {
        if (order == "score")
            return title->score;
        if (order == "year")
            return title->year * 100000.0 + Number(title->key) % 90000;
        return order == "mix" ? Number(title->key + salt) : title->heat;
    };
    // Copies weigh the same as their original in each order; the stable sort keeps the original
    // ahead of them.
    std::ranges::stable_sort(titles, std::greater<>(), weight);
    return titles;
}

std::vector<const Title*> Catalogue::Coming() const
{
    std::vector<const Title*> titles;
    for (const Title& title : titles_) {
        if (title.IsComing())
            titles.push_back(&title);
    }
    std::ranges::sort(titles, {}, &Title::dueInDays);
    return titles;
}

std::vector<const Title*> Catalogue::Seasons(const Title& title) const
{
    // A later season has to name the first one, not the one before it, or it is not found from the
    // others. The given title is part of the result.
    const std::string& first = title.firstSeason.empty() ? title.key : title.firstSeason;
    std::vector<const Title*> seasons;
    for (const Title& other : titles_) {
        if (other.key == first || other.firstSeason == first)
            seasons.push_back(&other);
    }
    std::ranges::sort(seasons, {}, &Title::season);
    return seasons;
}

// The salted shuffle comes first and the stable sort keeps it among equals, so titles without much
// in common still vary from one title to the next. The given title is dropped by address, so it
// has to be the catalogue's own object.
std::vector<const Title*> Catalogue::Related(const Title& title, std::size_t most) const
{
    std::vector<const Title*> titles = Sorted("mix", title.key);
    std::erase(titles, &title);
    std::ranges::stable_sort(titles, std::greater<>(), [&](const Title* other) {
        const auto shared = std::ranges::count_if(
            other->tags, [&](const auto& tag) { return std::ranges::count(title.tags, tag) > 0; });
        // A shared tag outweighs the kind: two shared tags in another kind make 4, one in the same
        // kind makes 3.
        return shared * 2 + (other->kind == title.kind);
    });
    titles.resize(std::min(most, titles.size()));
    return titles;
}

json::array Catalogue::Comments(const Title& title, int episode, int seconds, int count) const
{
    const json::array& texts = people_.at("comments").as_array();
    json::array comments;
    for (int i = 0; i < count; ++i) {
        // Episodes get different numbers as long as count is at most 1000; beyond that, they run
        // into those of the next episode.
        const unsigned which = Number(title.key + std::to_string(episode * 1000 + i));
        // Tenths of a second, spread evenly with some disorder.
        const int time = (i * 10 + static_cast<int>(which % 10)) * seconds / count;
        comments.push_back({{"d", texts[which / 10 % texts.size()]},
                            {"p", std::to_string(time / 10) + "." + std::to_string(time % 10) + ",1,25,16777215"},
                            {"a", ""},
                            {"e", ""}});
    }
    return comments;
}

std::string Catalogue::Subtitles(const Title& title, int episode, int seconds, const std::string& language) const
{
    const json::array& languages = people_.at("languages").as_array();
    // The position found here is also the column in each entry of "lines", so both lists must keep
    // the same order of languages.
    const auto found = std::ranges::find_if(
        languages, [&](const json::value& one) { return one.at("code") == json::value(language); });
    if (found == languages.end())
        return {};
    const json::array& lines = people_.at("lines").as_array();
    std::string text;
    // A cue lasts 4.5 seconds and the next starts 6 after it. An episode of 20 seconds gets cues
    // at 3, 9 and 15, the last ending at 19.5; the condition keeps each end inside the episode.
    for (int i = 0, second = 3; second + 4 < seconds; ++i, second += 6) {
        char times[48];
        std::snprintf(times, sizeof(times), "%02d:%02d:%02d,000 --> %02d:%02d:%02d,500", second / 3600,
                      second / 60 % 60, second % 60, (second + 4) / 3600, (second + 4) / 60 % 60, (second + 4) % 60);
        // Cues walk through the lines in turn, and each episode starts one line further on.
        const json::value& line = lines[(Number(title.key) + episode + i) % lines.size()];
        text += std::to_string(i + 1) + "\n" + times + "\n" +
                json::value_to<std::string>(line.at(found - languages.begin())) + "\n\n";
    }
    return text;
}

Row Catalogue::FillRow(const std::string& key, const json::object& row, const std::string& kind) const
{
    Row filled{key, ReadWords(row.at("name")), Text(row, "type")};
    if (filled.type == "MOVIE_RESERVE")
        filled.titles = Coming();
    // A row with a type of its own is done here; apart from MOVIE_RESERVE, it carries no titles.
    if (!filled.type.empty())
        return filled;

    filled.type = "SINGLE_ALBUM";
    const std::vector<std::string> tags = Texts(row, "tags");
    const std::vector<std::string> areas = Texts(row, "areas");
    const std::string pick = Text(row, "pick");
    // "film" and "anime" go by kind alone and ignore tags and areas. "complete" first drops films
    // and unfinished titles, then applies both lists, where an empty list admits everything.
    const auto belongs = [&](const Title* title) {
        if (pick == "complete" && (title->IsFilm() || title->out < title->episodes))
            return false;
        if (pick == "film" || pick == "anime")
            return title->kind == pick;
        return (tags.empty() || Share(title->tags, tags)) && (areas.empty() || std::ranges::count(areas, title->area));
    };
    std::vector<const Title*> others;
    // The salt matters for "mix" only: there, one row is shuffled differently in channels of
    // different kinds.
    for (const Title* title : Sorted(Text(row, "order"), key + kind)) {
        if (!kind.empty() && title->kind != kind)
            continue;
        (belongs(title) ? filled.titles : others).push_back(title);
    }
    // A row that is too short to slide is filled up with what else the channel has.
    for (const Title* title : others) {
        if (filled.titles.size() >= kFewest)
            break;
        filled.titles.push_back(title);
    }
    // With 4 matches, up to 6 others are added; with 30, the last 9 are cut. A kind with fewer
    // than 10 titles still leaves a short row.
    filled.titles.resize(std::min(filled.titles.size(), kMost));
    return filled;
}

} // namespace standin
