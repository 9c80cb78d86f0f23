#pragma once

#include "uikit/controls/Label.h"

namespace ui {

// A bar that is filled as far as its value has come, or in which a block runs round while nobody knows how far that is.
class Progress : public Label {
public:
    Progress();
    ~Progress() override;

    std::wstring GetType() const override { return L"Progress"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    double GetValue() const { return value_; } // painting brings it into the range
    virtual void SetValue(double value);
    int GetMinValue() const { return min_; }
    void SetMinValue(int value) { ChangeLook(min_, value); }
    int GetMaxValue() const { return max_; }
    void SetMaxValue(int value) { ChangeLook(max_, value); }
    bool IsHorizontal() const { return horizontal_; }
    void SetHorizontal(bool value) { ChangeLook(horizontal_, value); }
    void SetReverse(bool value) { reverse_ = value; } // from the other end

    void SetProgressColor(const std::wstring& color) { ChangeLook(progress_color_, color); }
    void SetProgressImage(const std::wstring& image);
    void SetStretchForeImage(bool value) { ChangeLook(stretch_fore_image_, value); } // else the picture is cut

    void SetMarquee(bool value);
    void SetMarqueeWidth(int pixels) { ChangeLook(marquee_width_, pixels); }
    void SetMarqueeStep(int pixels) { ChangeLook(marquee_step_, pixels); }
    virtual void Play(); // one step of the marquee

    // The filled part, from the control's top left.
    virtual UiRect GetProgressPos() const;

    void ClearImageCache() override;

protected:
    void PaintStatusImage(IRenderContext& context) override;
    // How far the value has come, 0 to 1.
    double GetFraction() const;

private:
    void PaintMarquee(IRenderContext& context);
    void PaintProgressImage(IRenderContext& context, const UiRect& filled);

    bool horizontal_ = true;
    bool reverse_ = false;
    bool stretch_fore_image_ = true;
    int min_ = 0;
    int max_ = 100;
    double value_ = 0;
    std::wstring progress_color_;
    std::unique_ptr<Image> progress_image_;

    bool marquee_ = false;
    int marquee_width_ = 10;
    int marquee_step_ = 4;
    int marquee_position_ = 0;
    nbase::WeakCallbackFlag marquee_timer_;
};

} // namespace ui
