#pragma once

#include "uikit/controls/Progress.h"

namespace ui {

// Shows its value as an arc on a ring, from twelve o'clock on; a small picture may ride on the arc's end.
class CircleProgress : public Progress {
public:
    CircleProgress();
    ~CircleProgress() override;

    std::wstring GetType() const override { return L"CircleProgress"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    void SetValue(double value) override;
    void SetCircular(bool value) { ChangeLook(circular_, value); }
    void SetClockwise(bool value) { ChangeLook(clockwise_, value); }
    void SetCircleWidth(int pixels) { ChangeLook(circle_width_, pixels); }
    void SetBackgroundColor(const std::wstring& color) { ChangeLook(ring_color_, color); }
    void SetForegroundColor(const std::wstring& color) { ChangeLook(arc_color_, color); }
    void SetGradientColor(const std::wstring& color) { ChangeLook(arc_color2_, color); } // at the arc's bottom
    void SetIndicator(const std::wstring& path);

    void ClearImageCache() override;

protected:
    void PaintStatusImage(IRenderContext& context) override;

private:
    bool circular_ = true;
    bool clockwise_ = true;
    int circle_width_ = 1;
    std::wstring ring_color_;
    std::wstring arc_color_;
    std::wstring arc_color2_;
    std::unique_ptr<Image> indicator_;
};

} // namespace ui
