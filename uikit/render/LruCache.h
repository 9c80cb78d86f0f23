#pragma once

#include <list>
#include <map>
#include <utility>

namespace ui {

// Keeps what was used most recently.
template <typename Key, typename Value>
class LruCache {
public:
    explicit LruCache(std::size_t limit) : limit_(limit) {}

    // Made by the function at the first request; good until the next one.
    template <typename Make>
    Value& Get(const Key& key, Make&& make)
    {
        const auto found = places_.find(key);
        if (found != places_.end()) {
            entries_.splice(entries_.begin(), entries_, found->second);
            return entries_.front().second;
        }
        if (entries_.size() == limit_) {
            places_.erase(entries_.back().first);
            entries_.pop_back();
        }
        entries_.emplace_front(key, make());
        places_.emplace(key, entries_.begin());
        return entries_.front().second;
    }

    void Clear()
    {
        places_.clear();
        entries_.clear();
    }

private:
    std::size_t limit_;
    std::list<std::pair<Key, Value>> entries_;
    std::map<Key, typename std::list<std::pair<Key, Value>>::iterator> places_;
};

} // namespace ui
