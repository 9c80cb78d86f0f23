#include "ZQClient/data/http/DataCenterStruct.h"

#include "ZQClient/data/json/Answer.h"

using namespace data;

constexpr auto Table(Of<CategoryFilterQuery>)
{
    using R = CategoryFilterQuery;
    return Record{
        kBreaksAll,
        Member("area", &R::area),
        Member("category", &R::category),
        Member("clientType", &R::clientType),
        List("crTagIds", &R::crTagIds),
        List("invisibleTagIds", &R::invisibleTagIds),
        Member("from", &R::from),
        Member("order", &R::order),
        Member("params", &R::params),
        Member("sort", &R::sort),
        Member("year", &R::year),
        Member("size", &R::size),
        Member("subtitles", &R::subtitles),
    };
}

namespace dc {

constexpr auto Table(Of<SearchWithKeyWordRequest>)
{
    using R = SearchWithKeyWordRequest;
    return Record{
        kBreaksAll,
        Member("from", &R::from),
        Member("searchKeyWord", &R::searchKeyWord),
        Member("size", &R::size),
        Member("sort", &R::sort),
    };
}

constexpr auto Table(Of<DomainInfo>)
{
    using R = DomainInfo;
    return Record{
        kBreaksAll,         Member("clientType", &R::clientType),
        Member("i", &R::i), Member("all", &R::all),
        Member("a", &R::a), Member("s", &R::s),
        Member("v", &R::v), Member("w", &R::w),
        List("n", &R::n),   List("auditCodes", &R::auditCodes),
    };
}

std::vector<DomainInfo> ParseDomainInfoArray(const std::string& text)
{
    std::vector<DomainInfo> domains;
    auto read = [&](const JsonValue& list) {
        if (list.is_array())
            ReadValue(list, domains);
        return list.is_array();
    };
    if (!ReadText({.parser = "dc::ParseDomainInfoArray"}, text, read))
        domains.clear();
    return domains;
}

} // namespace dc

template std::string data::ToJson(const CategoryFilterQuery&);
template std::string data::ToJson(const dc::SearchWithKeyWordRequest&);
