#pragma once

#include "ZQClient/data/json/Record.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Judges the answers of the service: {"code": ..., "msg": ..., "data": ...}.
namespace data {

// How one parser takes its answers. A text is what it logs, followed by the answer when it ends in a colon and a
// blank; null means that it keeps silent.
struct AnswerRules {
    const char* parser; // its qualified name heads each of its log lines
    const char* success = "00000";
    const char* not_json = nullptr;
    const char* wrong_code = "parse json failed: ";
    const char* wrong_data = nullptr;
    const char* exception = "parse json exception: "; // followed by what went wrong
    bool needs_message = true;                        // a wrong code without "msg" is an exception
    bool needs_object = true;                         // an answer that is no object is an exception
};

// Takes a value and says whether it was of the right kind; throws when something in it is broken.
using ReadJson = std::function<bool(const JsonValue& value)>;

// Hands over what a text holds, whatever it is. False after any failure; never throws.
bool ReadText(const AnswerRules& rules, const std::string& text, const ReadJson& read);

struct Judgement {
    bool good = false;
    std::string code;    // empty when there was none to read
    std::string message; // with a wrong code
};

// Hands over "data" when the code is right; without `read_data` the code alone decides. Never throws.
Judgement Judge(const AnswerRules& rules, const std::string& answer, const ReadJson& read_data = nullptr);

// What an answer is worth, the same everywhere. Only a good one changes what the client believes, a refusal is said in
// words, and what is missing is asked for again: no answer, a page of something else on the way, the service's own
// fault.
enum class Worth { Good, Refused, Missing };
Worth WorthOf(const std::string& answer, const char* success = "00000");

inline constexpr char kSignInAgain[] = "A0230"; // the code for a token that is not, or no longer, good

// What the viewer is told when an answer is not good: a language id. Only when none came is it their network.
const wchar_t* WhyNot(const std::string& answer);

// One line in the log: the parser's name, the text, and the answer with its secrets masked.
void LogAnswer(const AnswerRules& rules, const char* text, const std::string& answer);

// What `read` makes of "data"; nothing after any failure.
template <class Result, class Read>
std::optional<Result> ReadAnswer(const AnswerRules& rules, const std::string& answer, Read read)
{
    std::optional<Result> result(std::in_place);
    if (!Judge(rules, answer, [&](const JsonValue& data) { return read(data, *result); }).good)
        result.reset();
    return result;
}

// "data" as a list of records. Nothing when it can't be read, which is not the same as an empty list: nobody may say
// that there is none, and it is asked for again.
template <class Item>
std::optional<std::vector<Item>> ParseList(const AnswerRules& rules, const std::string& answer,
                                           std::size_t most = kMostItems)
{
    return ReadAnswer<std::vector<Item>>(rules, answer, [most](const JsonValue& data, std::vector<Item>& result) {
        if (data.is_array())
            ReadMainList(data, result, most);
        return data.is_array();
    });
}

// "data" as a record that holds a list. Nothing when it can't be read, like a list.
template <class Page>
std::optional<Page> ParsePage(const AnswerRules& rules, const std::string& answer)
{
    return ReadAnswer<Page>(rules, answer, [](const JsonValue& data, Page& result) {
        if (data.is_object())
            ReadValue(data, result);
        return data.is_object();
    });
}

// What `read` makes of "data"; a default result after any failure.
template <class Result, class Read>
Result ParseAnswer(const AnswerRules& rules, const std::string& answer, Read read)
{
    return ReadAnswer<Result>(rules, answer, read).value_or(Result());
}

// "data" as one record; a default one after any failure.
template <class Item>
Item ParseRecord(const AnswerRules& rules, const std::string& answer)
{
    return ParsePage<Item>(rules, answer).value_or(Item());
}

} // namespace data
