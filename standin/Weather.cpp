/*
 * Keeps a list of rules that spoil answers and a numbered record of requests. Next picks the rule
 * for a request and hands out a copy of its effects, which Spoil later applies to the finished
 * answer. Answers that have to wait share a flag with this object: Release changes the one for
 * held answers, and a later answer the one for those to be overtaken. The mutex guards rules,
 * notes and both flag pointers.
 */
#include "standin/Weather.h"

#include <stdexcept>

namespace standin {

namespace json = boost::json;

namespace {

constexpr std::size_t kMostNotes = 5000;

// Nothing when the rule is no object or lacks the name; a value of the wrong type throws.
template <typename T>
std::optional<T> Effect(const json::value& rule, const char* name)
{
    const json::value* value = rule.is_object() ? rule.as_object().if_contains(name) : nullptr;
    return value ? std::optional<T>(json::value_to<T>(*value)) : std::nullopt;
}

} // namespace

bool PathMatches(const std::string& pattern, const std::string& path)
{
    if (pattern.ends_with('*'))
        return path.starts_with(pattern.substr(0, pattern.size() - 1));
    return pattern == path;
}

void Weather::Add(const json::value& value)
{
    const json::object& rule = value.as_object();
    const std::lock_guard lock(mutex_);
    rules_.push_back({json::value_to<std::string>(rule.at("path")), Effect<std::string>(value, "query").value_or(""),
                      Effect<int>(value, "times").value_or(-1), value});
}

void Weather::Clear()
{
    const std::lock_guard lock(mutex_);
    rules_.clear();
}

// Answers held so far share the old flag and go on once it is false; the new flag holds those that
// come later.
void Weather::Release()
{
    const std::lock_guard lock(mutex_);
    *std::exchange(held_, std::make_shared<bool>(true)) = false;
}

json::value Weather::Next(const Request& request)
{
    const std::lock_guard lock(mutex_);
    // The first rule that matches wins, in the order they were added.
    for (auto rule = rules_.begin(); rule != rules_.end(); ++rule) {
        if (!PathMatches(rule->path, request.path) || request.query.find(rule->query) == std::string::npos)
            continue;
        // Copied first, because erasing the rule destroys its effects. With "times" 2, left goes
        // to 1 and then to 0, and the second use removes the rule; -1 is never counted down.
        json::value effects = rule->effects;
        if (rule->left > 0 && --rule->left == 0)
            rules_.erase(rule);
        return effects;
    }
    return nullptr;
}

void Weather::Spoil(const json::value& rule, Answer& answer)
{
    if (rule.is_null())
        return;
    answer.delay = Effect<int>(rule, "delay").value_or(0);
    answer.rate = Effect<int>(rule, "rate").value_or(0);
    answer.part = Effect<double>(rule, "part").value_or(1);
    answer.status = Effect<int>(rule, "status").value_or(answer.status);
    if (const auto body = Effect<std::string>(rule, "body")) {
        answer.body = *body;
        answer.content = nullptr;
    }
    // Comes after "status" and overrides it.
    if (const auto location = Effect<std::string>(rule, "location")) {
        answer.status = 302;
        answer.headers.emplace_back("Location", *location);
    }
    const std::lock_guard lock(mutex_);
    if (Effect<bool>(rule, "held").value_or(false))
        answer.held = [held = held_] { return *held; };
    if (!Effect<bool>(rule, "overtaken").value_or(false))
        return;

    // The first answer waits until the next one that is to be overtaken has gone.
    if (waiting_) {
        answer.sent = [released = std::exchange(waiting_, nullptr)] { *released = true; };
    } else {
        waiting_ = std::make_shared<bool>(false);
        answer.held = [released = waiting_] { return !*released; };
    }
}

void Weather::Note(json::object request)
{
    const std::lock_guard lock(mutex_);
    // Forget does not reset the count, so a number that a caller remembers for Noted stays good.
    request["number"] = ++count_;
    notes_.push_back(std::move(request));
    if (notes_.size() > kMostNotes)
        notes_.pop_front();
}

json::array Weather::Noted(std::uint64_t after, const std::string& path) const
{
    const std::lock_guard lock(mutex_);
    json::array notes;
    for (const json::object& note : notes_) {
        if (note.at("number").to_number<std::uint64_t>() > after &&
            (path.empty() || PathMatches(path, json::value_to<std::string>(note.at("path")))))
            notes.push_back(note);
    }
    return notes;
}

void Weather::Forget()
{
    const std::lock_guard lock(mutex_);
    notes_.clear();
}

} // namespace standin
