#pragma once

#include <doctest/doctest.h>

#include "uikit/controls/Box.h"
#include "uikit/controls/XmlBuilder.h"
#include "uikit/core/Window.h"

// Controls in a window that has no screen window: they are laid out, found and told of each other's events all the
// same.
struct ControlTree {
    explicit ControlTree(const std::wstring& layout, ui::CSize size = {400, 400})
    {
        root = dynamic_cast<ui::Box*>(ui::XmlBuilder().Create(L"<Window>" + layout + L"</Window>", {}, &window));
        REQUIRE(root);
        window.AttachRoot(root);
        root->SetPos({{}, size});
    }

    template <typename Type = ui::Control>
    Type* Find(const std::wstring& name) const
    {
        auto* control = dynamic_cast<Type*>(window.FindControl(name));
        REQUIRE(control);
        return control;
    }

    ui::Window window;
    ui::Box* root = nullptr;
};
