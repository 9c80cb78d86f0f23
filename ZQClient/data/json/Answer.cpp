#include "ZQClient/data/json/Answer.h"

#include "utility/Log.h"

#include <algorithm>

namespace data {

namespace {

// Some answers carry nothing but a sign-in token as their "data".
std::string WithoutTextData(const std::string& answer)
{
    boost::json::error_code error;
    JsonValue root = boost::json::parse(answer, error);
    JsonValue* data = !error && root.is_object() ? root.get_object().if_contains("data") : nullptr;
    if (!data || !data->is_string() || data->get_string().empty())
        return answer;
    *data = "***";
    return boost::json::serialize(root);
}

} // namespace

void LogAnswer(const AnswerRules& rules, const char* text, const std::string& answer)
{
    if (!text)
        return;
    const bool with_answer = std::string_view(text).ends_with(": ");
    LOG(ERROR) << rules.parser << ' ' << text
               << (with_answer ? utility::log::Masked(WithoutTextData(answer)) : std::string());
}

bool ReadText(const AnswerRules& rules, const std::string& text, const ReadJson& read)
try {
    // All that is parsed lies in a few blocks, which are freed at once.
    boost::json::monotonic_resource memory(std::max<std::size_t>(text.size(), 1024));
    boost::json::error_code error;
    const JsonValue root = boost::json::parse(text, error, &memory);
    if (!error)
        return read(root);
    LogAnswer(rules, rules.not_json, text);
    return false;
} catch (const std::exception& error) {
    const std::string reason = error.what();
    if (rules.exception)
        LOG(ERROR) << rules.parser << ' ' << rules.exception << (reason.empty() ? "Unknown exception" : reason);
    return false;
}

Judgement Judge(const AnswerRules& rules, const std::string& answer, const ReadJson& read_data)
{
    Judgement judgement;
    judgement.good = ReadText(rules, answer, [&](const JsonValue& root) {
        if (!root.is_object() && !rules.needs_object)
            return false;
        const JsonObject& object = root.as_object();
        ReadValue(object.at("code"), judgement.code);
        if (judgement.code != rules.success) {
            if (rules.needs_message)
                ReadValue(object.at("msg"), judgement.message);
            LogAnswer(rules, rules.wrong_code, answer);
            return false;
        }
        const bool right_kind = !read_data || read_data(object.at("data"));
        if (!right_kind)
            LogAnswer(rules, rules.wrong_data, answer);
        return right_kind;
    });
    return judgement;
}

Worth WorthOf(const std::string& answer, const char* success)
{
    if (answer == "invalidate") // the main window handles it
        return Worth::Refused;
    const Judgement judgement =
        Judge({.parser = "data::WorthOf", .success = success, .exception = nullptr, .needs_message = false}, answer);
    if (judgement.good)
        return Worth::Good;
    return judgement.code.empty() || judgement.code.starts_with("B0") ? Worth::Missing : Worth::Refused;
}

const wchar_t* WhyNot(const std::string& answer)
{
    const AnswerRules silent{.parser = "data::WhyNot",
                             .success = kSignInAgain,
                             .wrong_code = nullptr,
                             .exception = nullptr,
                             .needs_message = false};
    if (Judge(silent, answer).good)
        return L"STRID_SIGN_IN_ENDED";
    // What comes over a verified connection is the service's, or its gateway's: the viewer's router is not to blame.
    return answer.empty() ? L"STRID_NETWORK_FAILED" : L"STRID_LOGIN_ERROR_STH_FAILED";
}

} // namespace data
