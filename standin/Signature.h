#pragma once

#include <cstdint>
#include <string>

#include <boost/json.hpp>

#include "standin/Http.h"
#include "standin/Keys.h"

namespace standin {

// How a client proves a request: with the common header set, with the signature of a download request, or not.
enum class Proof { None, Common, Download };

struct Proven {
    std::string problem; // empty when everything matches
    std::string key;     // the key that the client made for this request
};

Proven Check(const Request& request, const Keys& keys, Proof proof);

// What the signature of a body covers, without the time: the values of its members in the order of their names.
std::string SignedText(const boost::json::value& body);

} // namespace standin
