#pragma once

#include <algorithm>
#include <string_view>

namespace ui {

// Calls the function for each pair of a text like  file='a.png' fade='128'  until one is malformed. Pairs stand one
// blank apart; more white space is allowed before a key and, where the caller says so, around its "=".
template <typename Function>
void ForEachPair(std::wstring_view text, bool spaces_around_equals, Function function)
{
    const auto skip_spaces = [&text] {
        text.remove_prefix(std::min(
            text.size(),
            std::size_t(std::find_if(text.begin(), text.end(), [](wchar_t c) { return c > L' '; }) - text.begin())));
    };
    const auto take = [&text](wchar_t character) {
        if (text.empty() || text.front() != character)
            return false;
        text.remove_prefix(1);
        return true;
    };
    do {
        skip_spaces();
        const auto key_end =
            std::find_if(text.begin(), text.end(), [](wchar_t c) { return c == L'=' || c <= L' '; }) - text.begin();
        const std::wstring_view key = text.substr(0, key_end);
        text.remove_prefix(key_end);
        if (spaces_around_equals)
            skip_spaces();
        if (!take(L'='))
            return;
        if (spaces_around_equals)
            skip_spaces();
        if (!take(L'\''))
            return;
        const std::size_t value_end = text.find(L'\'');
        if (value_end == std::wstring_view::npos)
            return;
        if (value_end > 0)
            function(key, text.substr(0, value_end));
        text.remove_prefix(value_end + 1);
    } while (take(L' '));
}

// Whole numbers with one character of any kind between them; missing ones stay as they are.
void ReadNumbers(std::wstring_view text, std::initializer_list<int*> numbers);

} // namespace ui
