#pragma once

#include <string>

namespace data {

// A record, or a list of records, as compact JSON text: the body of a request, or a text to store. Every record
// whose header says "Written with data::ToJson" has one; its members come in the order of its table.
template <class Record>
std::string ToJson(const Record& record);

} // namespace data
