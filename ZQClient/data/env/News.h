#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The news pictures of the home page, and what the client remembers of those that it has shown.
namespace env::news {

struct NewsItem {
    std::uint64_t id = 0; // 0: could not be read
    std::string img;
    std::string url; // percent-encoded in the service's answer
    int needLogin = 0;
    int displayFrequency = 0; // how many times it may still be shown today
};

// As in std::tm: years since 1900, months from 0.
struct NewsDate {
    int year = 0;
    int mon = 0;
    int day = 0;
};

struct NewsFile {
    std::vector<std::uint64_t> showed_id;
    std::vector<std::uint64_t> showed_unlogin_id; // those of them that need no login
    std::vector<NewsItem> news;
    NewsDate date; // the day that the counters belong to
};

// Empty when the text is damaged.
NewsFile ParseNewsFile(const std::string& text);
std::string SerializeNewsFile(const NewsFile& file);

// The service's answer; false when it brings no list. The news stay as they were when it is another kind of answer.
bool parse_https_news(const std::string& answer, std::vector<NewsItem>& news);

} // namespace env::news
