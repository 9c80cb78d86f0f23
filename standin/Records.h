#pragma once

#include <initializer_list>
#include <string>

#include <boost/json.hpp>

#include "standin/Service.h"

// The records that many answers share.
namespace standin::records {

std::string Poster(const Call& call, const Title& title);
std::string Cover(const Call& call, const Title& title); // landscape
std::string Banner(const Call& call, const Title& title);

// The address that carries a title's id and category.
std::string Jump(const Title& title);

// A text with its "{}" filled in order, or by number as "{1}".
std::string Filled(const std::string& text, std::initializer_list<std::string> values);

boost::json::array Tags(const Call& call, const Title& title);
boost::json::array TagNames(const Call& call, const Title& title);
boost::json::value Rank(const Call& call, const Title& title);

// "resourceStatus", "resourceNum" and "cornerInfoList", which every card shows.
void AddState(const Call& call, const Title& title, boost::json::object& record);

// The record behind an album card.
boost::json::object Album(Call& call, const Title& title);

std::int64_t OnlineTime(const Title& title);     // milliseconds since 1970
std::string Day(std::int64_t milliseconds);      // 2026-01-12
std::int64_t Waiting(const Title& title);        // how many have asked to be told
bool IsReserved(Call& call, const Title& title); // by the viewer who asks
std::string Grouped(std::int64_t number);        // 12,628
boost::json::array List(const std::vector<const Title*>& titles, auto record)
{
    boost::json::array list;
    for (const Title* title : titles)
        list.push_back(record(*title));
    return list;
}

} // namespace standin::records
