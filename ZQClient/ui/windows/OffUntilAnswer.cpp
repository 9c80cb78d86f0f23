/*
 * Switches buttons off and wraps the handler of an answer, so that they are on again before it
 * runs.
 */
#include "ZQClient/ui/windows/OffUntilAnswer.h"

#include <utility>

#include "uikit/core/Ref.h"

std::function<void(const std::string&)> OffUntilAnswer(const std::vector<ui::Control*>& buttons,
                                                       std::function<void(const std::string&)> on_answer)
{
    for (ui::Control* button : buttons)
        button->SetEnabled(false);
    // Held as refs and tested later, since a button may be gone before the answer comes.
    return [buttons = std::vector<ui::Ref<ui::Control>>(buttons.begin(), buttons.end()),
            on_answer = std::move(on_answer)](const std::string& answer) {
        for (ui::Control* button : buttons)
            if (button)
                button->SetEnabled(true);
        on_answer(answer);
    };
}
