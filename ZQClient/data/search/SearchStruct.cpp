/*
 * Turns the answers of the search service into result cards, suggestions, hot searches, texts for
 * the search box and episode lists. Four of the five parsers go through ParseList with the Table
 * of their element type; suggestions are plain texts without a table, so a callback picks them
 * out. Each parser returns an optional, which keeps a failed answer apart from an empty list. The
 * tables do not fill position and rank, which are left to the owners of the lists.
 */
#include "ZQClient/data/search/SearchStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace search {

using namespace data;

constexpr auto Table(Of<CategoryTag>)
{
    using R = CategoryTag;
    return Record{
        kBreaksAll,
        Member("id", &R::id, 0),
        Member("name", &R::name),
    };
}

// The table names only the struct's own fields; the base class UserDataBase takes no part in
// reading.
constexpr auto Table(Of<EpisodeStructInSearchAlbum>)
{
    using R = EpisodeStructInSearchAlbum;
    return Record{
        kBreaksAll,
        Member("ellipsis", &R::ellipsis),
        Member("paidMode", &R::paidMode, 0),
        Member("seriesNo", &R::seriesNo),
    };
}

// Broken items have a rule of their own here, where hot searches use kIsLeftOut. A default item
// has an id with all bits set, so test the id before using it. The key rankInfo is read twice, for
// whether the object is there and for its contents, because a default RankInfoStruct would not
// tell the two cases apart.
constexpr auto Table(Of<SearchResultItem>)
{
    using R = SearchResultItem;
    return Record{
        Broken{.becomes_default = true, .also_without_object = false},
        As<DecimalText>("id", &R::id),
        Member("name", &R::name),
        Member("domainType", &R::domainType, 0),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("releaseTime", &R::releaseTime),
        Member("score", &R::score, 0),
        Member("introduction", &R::introduction),
        Member("sort", &R::sort),
        Member("subType", &R::subType),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        List("episodeVo", &R::episodeVo, Need::RightIfPresent).AtMost(kMostEpisodes),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
        List("categoryTag", &R::categoryTag, Need::RightIfPresent),
    };
}

// id is a text here but a 64-bit number in SearchResultItem, so the two need converting before
// they can be compared.
constexpr auto Table(Of<HotSearchItem>)
{
    using R = HotSearchItem;
    return Record{
        kIsLeftOut,
        Member("id", &R::id),
        Member("title", &R::title),
        Member("category", &R::category),
        Member("introduction", &R::introduction),
        As<NumberAsText<int>>("releaseTime", &R::releaseTime),
        Member("score", &R::score, 0),
        As<NumberAsText<int>>("viewCount", &R::viewCount),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("tagList", &R::tagList),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
    };
}

constexpr auto Table(Of<SearchPlaceHolder>)
{
    using R = SearchPlaceHolder;
    return Record{
        kIsLeftOut,
        Member("language", &R::language),
        Member("placeHolder", &R::placeHolder),
    };
}

constexpr auto Table(Of<SearchAlbumEpisodeInfo>)
{
    using R = SearchAlbumEpisodeInfo;
    return Record{
        kIsLeftOut,
        Member("id", &R::id),
        Member("name", &R::name),
        Member("seriesNo", &R::seriesNo, 0),
        Member("paidMode", &R::paidMode, 0),
    };
}

namespace search_parser {

std::optional<SearchResultPage> ParseSearchResult(const std::string& answer)
{
    auto results = ParseList<SearchResultItem>({.parser = "search::search_parser::ParseSearchResult"}, answer);
    // No list means no page, while an empty list still gives a page without results.
    if (!results)
        return {};
    // keyword stays empty until the caller sets it. Moving the vector spares a copy of the items.
    return SearchResultPage{.results = std::move(*results)};
}

std::optional<std::vector<std::wstring>> ParseSearchLenovo(const std::string& answer)
{
    using Texts = std::vector<std::wstring>;
    return ReadAnswer<Texts>({.parser = "search::search_parser::ParseSearchLenovo"}, answer,
                             [](const JsonValue& data, Texts& texts) {
                                 // The order of the tests matters: only an object can be asked for
                                 // its member, and the || stops before that for other data.
                                 if (!data.is_object() || !data.get_object().at("searchResults").is_array())
                                     return false;
                                 ReadValue(data.get_object().at("searchResults"), texts);
                                 // Callers never get an empty text: "a", "", "b" becomes "a", "b".
                                 // An array of nothing but empty texts gives an empty list, not a
                                 // failure.
                                 std::erase(texts, L"");
                                 return true;
                             });
}

std::optional<std::vector<HotSearchItem>> ParseHotSearchList(const std::string& answer)
{
    return ParseList<HotSearchItem>({.parser = "search::search_parser::ParseHotSearchList"}, answer);
}

std::optional<std::vector<SearchPlaceHolder>> ParseSearchPlaceHolder(const std::string& answer)
{
    return ParseList<SearchPlaceHolder>({.parser = "search::search_parser::ParseSearchPlaceHolder"}, answer);
}

// The limit passed along is the same constant that episodeVo has in a search result, so changing
// it affects both.
std::optional<std::vector<SearchAlbumEpisodeInfo>> ParseSearchAlbumEpisodeInfo(const std::string& answer)
{
    return ParseList<SearchAlbumEpisodeInfo>({.parser = "search::search_parser::ParseSearchAlbumEpisodeInfo"}, answer,
                                             kMostEpisodes);
}

} // namespace search_parser

} // namespace search
