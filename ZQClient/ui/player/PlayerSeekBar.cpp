/*
 * Draws a slider as bars laid over each other and moves its value to wherever it is pressed.
 * HandleMessage notes the mouse's x in pointed_x_, with -1 for no mouse, and then passes every
 * event on to the base slider. A changed x asks for a repaint, in which PaintStatusImage reads it.
 */
#include "ZQClient/ui/player/PlayerSeekBar.h"

#include <algorithm>

#include "uikit/render/RenderContext.h"

void CPlayerSeekBar::SetPointedX(int x)
{
    if (x == pointed_x_)
        return;
    pointed_x_ = x;
    Invalidate();
}

void CPlayerSeekBar::HandleMessage(ui::EventArgs& event)
{
    if (event.type == ui::EventType::ButtonDown || event.type == ui::EventType::PointerDown ||
        event.type == ui::EventType::InternalDoubleClick)
        SetValue(ValueAt(event.mouse_point)); // the thumb comes to the mouse
    else if (event.type == ui::EventType::MouseMove)
        SetPointedX(event.mouse_point.x);
    else if (event.type == ui::EventType::MouseLeave)
        SetPointedX(-1);
    Slider::HandleMessage(event);
}

void CPlayerSeekBar::PaintStatusImage(ui::IRenderContext& context)
{
    const ui::UiRect item = GetPos();
    const bool is_hot = IsDragged() || pointed_x_ >= 0;
    const int half = is_hot ? 3 : 2;
    const ui::CPoint thumb = GetThumbRect().GetCenter();
    const int start = IsMirror() ? item.right : item.left;

    const auto draw_to = [&](int x, const wchar_t* color) {
        x = std::clamp(x, item.left, item.right);
        // Bars grow from the right edge when mirrored, hence min and max: an item from 100 to 500
        // with x at 300 fills 300 to 500.
        const ui::UiRect part(std::min(start, x), thumb.y - half, std::max(start, x), thumb.y + half);
        if (!part.IsEmpty())
            context.FillRoundRect(part, {2 * half, 2 * half}, GetColor(color));
    };
    // Painted from back to front: the whole track, the part up to the mouse, then the played part,
    // which covers what lies under it.
    draw_to(IsMirror() ? item.left : item.right, L"white30");
    if (pointed_x_ >= 0 && !IsDragged())
        draw_to(pointed_x_, L"white50");
    draw_to(thumb.x, L"app_default_hot_color");
    if (is_hot)
        context.FillEllipse({thumb.x - 7, thumb.y - 7, thumb.x + 7, thumb.y + 7}, GetColor(L"app_default_hot_color"));
}
