#pragma once

#include <functional>
#include <string>
#include <vector>

#include "uikit/controls/Control.h"

// For a question to the service: the buttons are off until the answer, so that a slow service shows and nobody asks
// twice. Enter in a field activates the button, and so waits as well.
std::function<void(const std::string&)> OffUntilAnswer(const std::vector<ui::Control*>& buttons,
                                                       std::function<void(const std::string&)> on_answer);
