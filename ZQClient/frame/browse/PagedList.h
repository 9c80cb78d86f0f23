#pragma once

#include <algorithm>
#include <functional>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "uikit/controls/ScrollableBox.h"

// Entries that come in pages, of which the service decides how long they are.
template <class Entry>
struct CPages {
    std::vector<Entry> entries;
    int count = 0;      // of the pages that came
    std::string cursor; // where the next one begins, if the service says so
    bool has_more = false;
    bool has_grown = true; // by the last page

    // An entry that is there already has moved on to this page meanwhile. The key tells one from another.
    template <class Key>
    void Add(const std::vector<Entry>& page, Key key)
    {
        ++count;
        const std::size_t before = entries.size();
        std::set<std::decay_t<std::invoke_result_t<Key, const Entry&>>> known;
        for (const Entry& entry : entries)
            known.insert(std::invoke(key, entry));
        for (const Entry& entry : page)
            if (known.insert(std::invoke(key, entry)).second)
                entries.push_back(entry);
        has_grown = entries.size() > before;
    }

    // How many have to come until a viewer who has scrolled through so many is at the same place again.
    int CountMissing(std::size_t before, const ui::ScrollableBox& list) const
    {
        const bool ends = count > 0 && (!has_more || !has_grown);
        return ends || list.GetScrollPos().cy == 0 ? 0 : static_cast<int>(before - std::min(before, entries.size()));
    }
};

// Whenever the end of the list may have come near: the viewer scrolls, or tries to where nothing scrolls any more, or
// the list or what is in it has got another size.
void WhenEndMayBeNear(ui::ScrollableBox& list, std::function<void()> action);
