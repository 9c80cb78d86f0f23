#pragma once

#include "uikit/controls/Slider.h"

// Shows how far the film has come, in milliseconds, and where a click would lead. It can be taken anywhere, not only at
// its thumb. While it is dragged it tells each value, at last with the button up.
class CPlayerSeekBar : public ui::Slider {
public:
    std::wstring GetType() const override { return L"PlayerSeekBar"; }
    bool IsDragged() const { return IsMouseFocused(); }

    void HandleMessage(ui::EventArgs& event) override;
    bool HasHotState() const override { return true; }

protected:
    void PaintStatusImage(ui::IRenderContext& context) override;

private:
    void SetPointedX(int x);

    int pointed_x_ = -1; // of the mouse
};
