#pragma once

#include "ZQClient/data/json/ToJson.h"
#include "utility/String.h"

#include <boost/json.hpp>
#include <glog/logging.h>

#include <algorithm>
#include <cstdint>
#include <map>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

// Reads every record of the service from JSON, and writes those that are sent or stored. What a record has is said by
// a table beside its parser, in the record's namespace:
//
//     constexpr auto Table(data::Of<AlbumStruct>)
//     {
//         using R = AlbumStruct;
//         return data::Record{
//             kBecomesDefault,
//             Member("id", &R::id),          // missing or null: the field's first value
//             Member("score", &R::score, 0), // missing or null: 0, though its first value is -1
//             List("tagList", &R::tagList),  // read only when it is an array
//         };
//     }
//
// A number must fit its field exactly. A member of the wrong kind breaks its record.
//
// No answer may freeze the client: a text is cut at a length that none has, and a list at kMostItems unless its row
// says otherwise, as in List("episodeVo", &R::episodeVo).AtMost(3000).
namespace data {

using JsonValue = boost::json::value;
using JsonObject = boost::json::object;

constexpr std::size_t kMostItems = 200;
constexpr std::size_t kMostTextBytes = 8192;
constexpr std::size_t kMostBadges = 8;
constexpr std::size_t kMostEpisodes = 3000;

template <class Record>
struct Of {
};

// What becomes of a broken record: it breaks everything around it, its list goes without it, or a default one takes its
// place.
struct Broken {
    bool is_left_out = false;
    bool becomes_default = false;
    bool also_without_object = true; // ... and also when the value is no object at all
    const char* logged_as = nullptr;
};
constexpr Broken kBreaksAll{};
constexpr Broken kIsLeftOut{.is_left_out = true};
constexpr Broken kBecomesDefault{.becomes_default = true};

struct LeftOut : std::invalid_argument {
    using invalid_argument::invalid_argument;
};

template <class... Members>
struct Record {
    Broken broken;
    std::tuple<Members...> members;

    constexpr Record(Broken broken, Members... members) : broken(broken), members(members...) {}
};

// ---- values ----

template <class Record>
Record ReadRecord(const JsonValue& from);
template <class Record>
JsonValue WriteRecord(const Record& record);

template <class Number>
Number ReadNumber(const JsonValue& from)
{
    boost::json::error_code error;
    const Number number = from.to_number<Number>(error);
    if (error)
        throw std::invalid_argument(error.message());
    return number;
}

template <class Field>
void ReadValue(const JsonValue& from, Field& to)
{
    if constexpr (std::is_same_v<Field, bool>)
        to = from.as_bool();
    else if constexpr (std::is_arithmetic_v<Field>)
        to = ReadNumber<Field>(from);
    else
        to = ReadRecord<Field>(from);
}

inline std::string_view ReadBoundedText(const JsonValue& from)
{
    const std::string_view text = from.as_string();
    std::size_t length = std::min(text.size(), kMostTextBytes);
    while (length < text.size() && length > 0 && (text[length] & 0xC0) == 0x80) // not inside a character
        --length;
    return text.substr(0, length);
}

// Blanks and line breaks at the ends are no part of a text: a title would get a second, empty line.
inline std::string_view ReadTrimmedText(const JsonValue& from)
{
    constexpr std::string_view kBlanks = " \t\r\n";
    const std::string_view text = ReadBoundedText(from);
    const std::size_t first = std::min(text.find_first_not_of(kBlanks), text.size());
    return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

inline void ReadValue(const JsonValue& from, std::string& to)
{
    to = ReadTrimmedText(from);
}
inline void ReadValue(const JsonValue& from, std::wstring& to)
{
    to = utility::string::s2ws(ReadTrimmedText(from));
}

inline std::span<const JsonValue> FirstItems(const JsonValue& list, std::size_t most)
{
    const boost::json::array& array = list.as_array();
    if (array.size() > most)
        LOG(WARNING) << "data::ReadValue a list of " << array.size() << " items is cut to " << most << '.';
    return {array.data(), std::min(array.size(), most)};
}

template <class Item, class Add>
void ReadItems(const JsonValue& from, std::size_t most, Add add)
{
    for (const JsonValue& value : FirstItems(from, most)) {
        try {
            Item item{};
            ReadValue(value, item);
            add(std::move(item));
        } catch (const LeftOut& error) {
            LOG(ERROR) << "data::ReadItems an item is left out: " << error.what();
        }
    }
}

// Numbers never become controls, so a list of them stays whole.
template <class Item>
void ReadValue(const JsonValue& from, std::vector<Item>& to, std::size_t most = kMostItems)
{
    to.clear();
    to.reserve(std::min(from.as_array().size(), most));
    ReadItems<Item>(from, std::is_arithmetic_v<Item> ? SIZE_MAX : most,
                    [&](Item item) { to.push_back(std::move(item)); });
}

// Items that are kept by their `sort`; of two with the same one the later stays.
template <class Item>
void ReadValue(const JsonValue& from, std::map<int, Item>& to, std::size_t most = kMostItems)
{
    ReadItems<Item>(from, most, [&](Item item) {
        const int sort = item.sort;
        to.insert_or_assign(sort, std::move(item));
    });
}

// What an answer is about: a list of which nothing can be read is broken, not empty.
template <class Items>
void ReadMainList(const JsonValue& from, Items& to, std::size_t most)
{
    ReadValue(from, to, most);
    if (to.empty() && !from.get_array().empty())
        throw std::invalid_argument("none of its items can be read");
}

template <class Field>
JsonValue WriteValue(const Field& from)
{
    if constexpr (std::is_arithmetic_v<Field>)
        return from;
    else
        return WriteRecord(from);
}

inline JsonValue WriteValue(const std::string& from)
{
    return boost::json::string(from);
}

inline JsonValue WriteValue(const std::wstring& from)
{
    return WriteValue(utility::string::ws2s(from));
}

template <class Item>
JsonValue WriteValue(const std::vector<Item>& from)
{
    boost::json::array array;
    array.reserve(from.size());
    for (const Item& item : from)
        array.push_back(WriteValue(item));
    return array;
}

template <class Item>
JsonValue WriteValue(const std::map<int, Item>& from)
{
    boost::json::array array;
    for (const auto& [sort, item] : from)
        array.push_back(WriteValue(item));
    return array;
}

// ---- members ----

// The member of that name; null when it is missing or holds null.
inline const JsonValue* Find(const JsonObject& object, std::string_view name)
{
    const JsonValue* value = object.if_contains(name);
    return value && !value->is_null() ? value : nullptr;
}

// Reads one member; what goes wrong in it is told with its name.
template <class Action>
void ReadNamed(const char* name, Action read)
try {
    read();
} catch (const std::exception& error) {
    throw std::invalid_argument(std::string(name) + ": " + error.what());
}

// The missing value of a member whose table names none.
struct FirstValue {};

// A text, number or flag.
template <class R, class Field, class Missing>
struct Member {
    const char* name;
    Field R::*field;
    Missing missing;

    constexpr Member(const char* name, Field R::*field, Missing missing = {})
        : name(name), field(field), missing(missing)
    {
    }

    void Read(const JsonObject& from, R& to) const
    {
        if (const JsonValue* value = Find(from, name))
            ReadNamed(name, [&] { ReadValue(*value, to.*field); });
        else if constexpr (!std::is_same_v<Missing, FirstValue>)
            to.*field = missing;
    }
    void Write(const R& from, JsonObject& to) const { to.emplace(name, WriteValue(from.*field)); }
};
template <class R, class Field>
Member(const char*, Field R::*) -> Member<R, Field, FirstValue>;
template <class R, class Field, class Missing>
Member(const char*, Field R::*, Missing) -> Member<R, Field, Missing>;

// What a nested record or list must be. Where it need not be right, the field stays as it was.
enum class Need {
    Nothing,        // it may be missing, null or of another kind
    Key,            // it must be there, whatever it is
    NullOrRight,    // it must be there, and null or of the right kind
    Right,          // it must be there and of the right kind
    RightIfPresent, // it may be missing or null, but not of another kind
};

template <class R, class Field>
struct Nested {
    const char* name;
    Field R::*field;
    Need need;
    bool is_list;
    bool is_main = false;
    std::size_t most = kMostItems;

    constexpr Nested AtMost(std::size_t items) const { return {name, field, need, is_list, is_main, items}; }

    void ReadField(const JsonValue& from, Field& to) const
    {
        if constexpr (std::ranges::range<Field>)
            is_main ? ReadMainList(from, to, most) : ReadValue(from, to, most);
        else
            ReadValue(from, to);
    }
    void Read(const JsonObject& from, R& to) const
    {
        const JsonValue* value = from.if_contains(name);
        if (!value) {
            if (need == Need::Nothing || need == Need::RightIfPresent)
                return;
            throw std::invalid_argument(std::string(name) + " is missing");
        }
        if (is_list ? value->is_array() : value->is_object())
            return ReadNamed(name, [&] { ReadField(*value, to.*field); });
        if (need == Need::Right || (!value->is_null() && (need == Need::NullOrRight || need == Need::RightIfPresent)))
            throw std::invalid_argument(std::string(name) + " is of the wrong kind");
    }
    void Write(const R& from, JsonObject& to) const { to.emplace(name, WriteValue(from.*field)); }
};

template <class R, class Field>
constexpr Nested<R, Field> List(const char* name, Field R::*field, Need need = Need::Nothing)
{
    return {name, field, need, true};
}

// The list that a page is about.
template <class R, class Field>
constexpr Nested<R, Field> MainList(const char* name, Field R::*field, Need need)
{
    return {name, field, need, true, true};
}

template <class R, class Field>
constexpr Nested<R, Field> Object(const char* name, Field R::*field, Need need = Need::Nothing)
{
    return {name, field, need, false};
}

// A member that must be there and not null.
struct Required {
    const char* name;

    template <class R>
    void Read(const JsonObject& from, R&) const
    {
        if (!Find(from, name))
            throw std::invalid_argument(std::string(name) + " is missing");
    }
    template <class R>
    void Write(const R&, JsonObject&) const
    {
    }
};

// Whether the member is an object.
template <class R>
struct HasObject {
    const char* name;
    bool R::*field;

    void Read(const JsonObject& from, R& to) const
    {
        const JsonValue* value = Find(from, name);
        to.*field = value && value->is_object();
    }
    void Write(const R&, JsonObject&) const {}
};
template <class R>
HasObject(const char*, bool R::*) -> HasObject<R>;

// A member in a form of its own; Form::Read gets null when it is missing.
template <class Form, class R, class Field>
struct Formed {
    const char* name;
    Field R::*field;

    void Read(const JsonObject& from, R& to) const
    {
        ReadNamed(name, [&] { Form::Read(Find(from, name), to.*field); });
    }
    void Write(const R& from, JsonObject& to) const { to.emplace(name, Form::Write(from.*field)); }
};

template <class Form, class R, class Field>
constexpr Formed<Form, R, Field> As(const char* name, Field R::*field)
{
    return {name, field};
}

// A member that is read but never sent.
template <class Inner>
struct ReadOnly {
    Inner inner;

    template <class R>
    void Read(const JsonObject& from, R& to) const
    {
        inner.Read(from, to);
    }
    template <class R>
    void Write(const R&, JsonObject&) const
    {
    }
};
template <class Inner>
ReadOnly(Inner) -> ReadOnly<Inner>;

// Completes a record once the members before it have been read.
template <class Function>
struct Then {
    Function function;

    template <class R>
    void Read(const JsonObject&, R& to) const
    {
        function(to);
    }
    template <class R>
    void Write(const R&, JsonObject&) const
    {
    }
};
template <class Function>
Then(Function) -> Then<Function>;

// ---- forms ----

// The path of a file or folder, whose name may end in a blank.
struct Path {
    static void Read(const JsonValue* from, std::string& to)
    {
        if (from)
            to = ReadBoundedText(*from);
    }
    static void Read(const JsonValue* from, std::wstring& to)
    {
        if (from)
            to = utility::string::s2ws(ReadBoundedText(*from));
    }
    template <class Text>
    static JsonValue Write(const Text& from)
    {
        return WriteValue(from);
    }
};

// Text that begins with a decimal number, for a number.
struct DecimalText {
    static void Read(const JsonValue* from, std::uint64_t& to)
    {
        to = std::stoull(from ? std::string(from->as_string()) : std::string());
    }
};

// A number, for decimal text.
template <class Number>
struct NumberAsText {
    static void Read(const JsonValue* from, std::string& to)
    {
        to = std::to_string(from ? ReadNumber<Number>(*from) : Number());
    }
    static JsonValue Write(const std::string& from) { return std::stoll(from); }
};

// ---- records ----

template <class Record>
Record ReadRecord(const JsonValue& from)
{
    static constexpr auto table = Table(Of<Record>());
    try {
        Record record;
        const JsonObject& object = from.as_object();
        std::apply([&](const auto&... member) { (member.Read(object, record), ...); }, table.members);
        return record;
    } catch (const std::exception& error) {
        if (table.broken.is_left_out)
            throw LeftOut(error.what());
        if (!table.broken.becomes_default || !(from.is_object() || table.broken.also_without_object))
            throw;
        if (table.broken.logged_as)
            LOG(ERROR) << table.broken.logged_as << " parse json exception: " << error.what();
        return Record();
    }
}

template <class Record>
JsonValue WriteRecord(const Record& record)
{
    static constexpr auto table = Table(Of<Record>());
    JsonObject object;
    std::apply([&](const auto&... member) { (member.Write(record, object), ...); }, table.members);
    return object;
}

template <class Record>
std::string ToJson(const Record& record)
{
    return boost::json::serialize(WriteValue(record));
}

} // namespace data
