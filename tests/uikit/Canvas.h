#pragma once

#include <cstdint>
#include <cstring>
#include <memory>

#include "uikit/render/RenderContext.h"
#include "uikit/render/RenderFactory.h"

// A small picture to draw on and look at.
class Canvas {
public:
    Canvas(int width, int height, ui::ARGB ground = 0) : context_(ui::RenderFactory_Cairo().CreateRenderContext())
    {
        context_->Resize(width, height);
        context_->DrawColor({0, 0, width, height}, ground);
    }

    ui::IRenderContext& operator*() { return *context_; }
    ui::IRenderContext* operator->() { return context_.get(); }

    // Premultiplied.
    std::uint32_t At(int x, int y)
    {
        std::uint32_t pixel = 0;
        std::memcpy(&pixel, context_->GetBits() + (std::size_t(y) * context_->GetWidth() + x) * 4, 4);
        return pixel;
    }

    // The smallest rectangle around everything that was drawn on a transparent ground.
    ui::UiRect Drawn()
    {
        ui::UiRect drawn;
        for (int y = 0; y < context_->GetHeight(); ++y)
            for (int x = 0; x < context_->GetWidth(); ++x)
                if (At(x, y) != 0)
                    drawn.Union({x, y, x + 1, y + 1});
        return drawn;
    }

private:
    std::unique_ptr<ui::IRenderContext> context_;
};
