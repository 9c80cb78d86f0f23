#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include <boost/json.hpp>

namespace standin {

enum class Language { English, Chinese, Arabic };

// The catalogue's language for a client's language code; English for those that have none of their own.
Language LanguageOf(std::string_view code);
std::string_view NameOf(Language language); // en, zh, ar

// A text in the catalogue's three languages.
struct Words {
    std::array<std::string, 3> texts;
    const std::string& In(Language language) const { return texts[static_cast<std::size_t>(language)]; }
};

struct Title {
    int id = 0;
    std::string key;  // also the name of its pictures
    std::string kind; // film, series, anime, show
    Words name;
    Words about;
    int year = 0;
    double score = 0; // 0 until it has one
    int episodes = 0; // 0 for a film
    int out = 0;      // how many of them can be watched
    std::vector<std::string> tags;
    std::string area;
    std::string corner;
    int dueInDays = 0;       // above 0: coming soon
    std::string firstSeason; // the key of the title that this one continues
    int season = 1;
    std::string art; // the family of shapes of a picture that no artist has drawn
    std::vector<std::string> colours;
    int heat = 0;  // how much it is watched
    int place = 0; // among its kind, by heat, from 1
    int copy = 0;  // of another title: the same film, with pictures at addresses of its own

    bool IsFilm() const { return episodes == 0; }
    int Category() const { return IsFilm() ? 0 : 1; }
    bool IsComing() const { return dueInDays > 0; }
    // What can be watched, or the trailer of what is coming.
    int EpisodeCount() const { return IsFilm() || IsComing() ? 1 : out; }
};

struct Row {
    std::string key;
    Words name;
    std::string type;
    std::vector<const Title*> titles;
};

struct Channel {
    int id = 0;
    Words name;
    std::string type;
    std::string kind;
    std::vector<const Title*> banner;
    std::vector<Row> rows;
};

struct Collection {
    Words name;
    std::string picture;
    std::string jump;
    const Title* title = nullptr;
};

// Everything that can be watched, and how the channels show it. Read once; never changes.
class Catalogue {
public:
    // With copies of its titles where there are to be more.
    explicit Catalogue(const std::filesystem::path& data, std::size_t titles = 0);

    const std::vector<Title>& Titles() const { return titles_; }
    const Title* Find(long long id) const;
    const Title* Find(std::string_view key) const;

    const std::vector<Channel>& Channels() const { return channels_; }
    const std::vector<Collection>& Collections() const { return collections_; }

    const Words& Word(const std::string& key) const;

    // people.json, membership.json and accounts.json as they stand.
    const boost::json::object& People() const { return people_; }
    const boost::json::object& Membership() const { return membership_; }
    const boost::json::array& Accounts() const { return accounts_; }

    // What viewers have written over an episode: bullet comments, the earliest first.
    boost::json::array Comments(const Title& title, int episode, int seconds, int count) const;
    // The subtitles of an episode in one of the languages of people.json; empty when there is no such language.
    std::string Subtitles(const Title& title, int episode, int seconds, const std::string& language) const;

    // Titles that can be watched, best first: by "heat", "score", "year" or "mix", a fixed shuffle of "salt".
    std::vector<const Title*> Sorted(const std::string& order, const std::string& salt = {}) const;
    std::vector<const Title*> Coming() const;
    std::vector<const Title*> Seasons(const Title& title) const;
    // The titles most like this one.
    std::vector<const Title*> Related(const Title& title, std::size_t most) const;

private:
    Row FillRow(const std::string& key, const boost::json::object& row, const std::string& kind) const;

    std::vector<Title> titles_; // the originals, then their first copies, and so on
    std::size_t originals_ = 0;
    std::vector<Channel> channels_;
    std::vector<Collection> collections_;
    std::map<std::string, Words, std::less<>> words_;
    boost::json::object people_;
    boost::json::object membership_;
    boost::json::array accounts_;
};

} // namespace standin
