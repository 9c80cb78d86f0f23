#pragma once

#include <functional>
#include <vector>

#include "uikit/controls/Box.h"

// A control that a window or box uses of its layout file: its name there, and the member that is to point to it.
//
//     if (!FindParts(GetRoot(), {{L"title", title_}, {L"tag", tag_, SkinPart::Optional}}))
//         return;
struct SkinPart {
    enum Need { Required, Optional };

    template <class Type>
    SkinPart(const wchar_t* name, Type*& member, Need need = Required)
        : find([name, &member, need](ui::Box* skin) {
              if (need == Required)
                  member = skin ? skin->FindSubControl<Type>(name) : nullptr; // says in the log what is missing
              else
                  member = skin ? dynamic_cast<Type*>(skin->FindSubControl(name)) : nullptr;
              return member || need == Optional;
          })
    {
    }

    std::function<bool(ui::Box* skin)> find; // no skin: the member is cleared
};

// Looks for all of them, so that the log names everything that is missing.
bool FindParts(ui::Box* skin, const std::vector<SkinPart>& parts);

std::wstring TextOf(const std::wstring& text_id); // in the language of the interface

// What an event of the control does; the handlers after it run too.
void When(ui::Control& control, ui::EventType type, std::function<void()> action);
// The same for a click. For a name: false, with a line in the log, when the layout has no such control.
void WhenClicked(ui::Control& control, std::function<void()> action);
bool WhenClicked(ui::Box* skin, const wchar_t* name, std::function<void()> action);
