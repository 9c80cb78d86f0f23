#pragma once

#include <charconv>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace data {

inline bool BeginsWithDigit(std::string_view text)
{
    return !text.empty() && text[0] >= '0' && text[0] <= '9';
}

// The whole number that a text begins with; 0 without one, or when the type can't hold it.
template <class Number = std::uint64_t>
Number LeadingNumber(std::string_view text)
{
    Number number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// The number that a text is; 0 when it is anything else: "12abc" is not the id of title 12.
inline std::uint64_t WholeNumber(std::string_view text)
{
    std::uint64_t number = 0;
    return std::from_chars(text.data(), text.data() + text.size(), number).ptr == text.data() + text.size() ? number
                                                                                                            : 0;
}

// The number that a text begins with, whatever the locale. Throws when a float can't hold it.
inline float LeadingFloat(std::string_view text)
{
    float number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        throw std::out_of_range("a number is out of range");
    return number;
}

} // namespace data
