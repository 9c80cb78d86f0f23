/*
 * Connects a layout file with code: FindParts fills member pointers by name, and the When
 * functions attach plain actions to events. Both forms of WhenClicked end in When, whose handler
 * holds the action.
 */
#include "ZQClient/ui/windows/Skin.h"

#include "uikit/core/LangStrings.h"

bool FindParts(ui::Box* skin, const std::vector<SkinPart>& parts)
{
    bool complete = true;
    // The search stands left of the &&; on the right it would be skipped after the first miss.
    for (const SkinPart& part : parts)
        complete = part.find(skin) && complete;
    return complete;
}

std::wstring TextOf(const std::wstring& text_id)
{
    return ui::LangStrings::Instance()->GetText(text_id);
}

void When(ui::Control& control, ui::EventType type, std::function<void()> action)
{
    control.AttachEvent(type, [action = std::move(action)](ui::EventArgs*) { return action(), true; });
}

void WhenClicked(ui::Control& control, std::function<void()> action)
{
    When(control, ui::EventType::Click, std::move(action));
}

bool WhenClicked(ui::Box* skin, const wchar_t* name, std::function<void()> action)
{
    ui::Control* control = skin ? skin->FindSubControl<ui::Control>(name) : nullptr;
    if (control)
        WhenClicked(*control, std::move(action));
    return control != nullptr;
}
