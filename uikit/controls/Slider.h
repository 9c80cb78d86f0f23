#pragma once

#include "uikit/controls/Progress.h"

namespace ui {

class StateImages;

// A progress bar with a thumb that the viewer drags; clicks on the bar and the wheel move it too.
class Slider : public Progress {
public:
    Slider();
    ~Slider() override;

    std::wstring GetType() const override { return L"Slider"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    int GetChangeStep() const { return step_; } // of the wheel
    void SetChangeStep(int step) { step_ = step; }
    void SetThumbSize(CSize size);
    UiRect GetThumbRect() const;
    void SetThumbStateImage(int state, const std::wstring& image);
    void SetProgressBarPadding(UiRect padding);
    void SetWheelEnabled(bool value) { wheel_enabled_ = value; }
    double ValueAt(CPoint point) const; // that a click there would choose

    UiRect GetProgressPos() const override;
    bool HasHotState() const override;
    void HandleMessage(EventArgs& event) override;
    void ClearImageCache() override;

protected:
    void PaintBkColor(IRenderContext& context) override;
    void PaintStatusImage(IRenderContext& context) override;

private:
    void ChangeValue(double value);
    template <typename Painter>
    void PaintTrack(IRenderContext& context, Painter paint);

    int step_ = 1;
    CSize thumb_size_{10, 10};
    std::unique_ptr<StateImages> thumb_images_;
    UiRect bar_padding_;
    bool wheel_enabled_ = true;
};

} // namespace ui
