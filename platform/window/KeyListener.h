#pragma once

#include <functional>
#include <string>

namespace platform {

// A key in the desktop's own terms, as assistive programs want it.
struct KeyStroke {
    bool is_down;
    unsigned symbol;
    unsigned code;
    unsigned modifiers;
    unsigned time;
    std::string text; // that it writes, else its name
};

// Hears of every key before the window does, and answers whether it has used it up. There is one listener, or none.
void SetKeyListener(std::function<bool(const KeyStroke&)> listener);

} // namespace platform
