/*
 * Turns the value of one pair into whole numbers, stopping at the first that cannot be read.
 */
#include "uikit/render/AttributePairs.h"

#include <climits>
#include <cwchar>
#include <string>

namespace ui {

void ReadNumbers(std::wstring_view text, std::initializer_list<int*> numbers)
{
    // A view need not end in a zero, which wcstol relies on.
    const std::wstring copy(text);
    const wchar_t* at = copy.c_str();
    for (int* number : numbers) {
        wchar_t* end = nullptr;
        const long value = std::wcstol(at, &end, 10);
        if (end == at)
            return;
        *number = static_cast<int>(std::clamp<long>(value, INT_MIN, INT_MAX));
        if (*end == 0)
            return;
        at = end + 1;
    }
}

} // namespace ui
