/*
 * Converts the stored news record and the service's news answer between JSON and structs. Each
 * Table pairs JSON names with struct members for reading and writing by type. A file that can't be
 * parsed becomes an empty record; an answer that can't be parsed leaves the caller's list alone.
 */
#include "ZQClient/data/env/News.h"

#include "ZQClient/data/json/Answer.h"

namespace env::news {

using data::Member;

constexpr auto Table(data::Of<NewsItem>)
{
    using R = NewsItem;
    return data::Record(data::kBecomesDefault, Member("id", &R::id), Member("img", &R::img), Member("url", &R::url),
                        Member("needLogin", &R::needLogin), Member("displayFrequency", &R::displayFrequency));
}

constexpr auto Table(data::Of<NewsDate>)
{
    return data::Record(data::kBecomesDefault, Member("year", &NewsDate::year), Member("mon", &NewsDate::mon),
                        Member("day", &NewsDate::day));
}

constexpr auto Table(data::Of<NewsFile>)
{
    using R = NewsFile;
    constexpr auto list = data::Need::RightIfPresent;
    return data::Record(data::kBecomesDefault, data::List("showed_id", &R::showed_id, list),
                        data::List("showed_unlogin_id", &R::showed_unlogin_id, list),
                        data::List("news", &R::news, list), data::Object("date", &R::date));
}

NewsFile ParseNewsFile(const std::string& text)
{
    boost::json::error_code error;
    const data::JsonValue value = boost::json::parse(text, error);
    return error ? NewsFile() : data::ReadRecord<NewsFile>(value);
}

std::string SerializeNewsFile(const NewsFile& file)
{
    return data::ToJson(file);
}

bool parse_https_news(const std::string& answer, std::vector<NewsItem>& news)
{
    boost::json::error_code error;
    const data::JsonValue value = boost::json::parse(answer, error);
    if (error)
        return false;
    const data::JsonObject* object = value.if_object();
    // A root that is no object leaves both pointers null, so it empties the news further down.
    const data::JsonValue* code = object ? object->if_contains("code") : nullptr;
    const data::JsonValue* list = object ? object->if_contains("data") : nullptr;
    // A refusal such as "10001" is logged and keeps the old news. This must stand before the next
    // test, which clears them.
    if (code && code->is_string() && code->as_string() != "00000") {
        data::LogAnswer({.parser = "env::news::parse_https_news"}, "parse json failed: ", answer);
        return false;
    }
    if (!code || !code->is_string() || !list) {
        news.clear();
        return false;
    }
    // "data": null counts as present but not as a list: the old news stay.
    if (!list->is_array())
        return false;
    data::ReadValue(*list, news);
    return true;
}

} // namespace env::news
