#pragma once

#include "uikit/core/Geometry.h"

namespace ui {

// The one place where the pixels of layout files become pixels of the screen. Until adaptation is switched on they are
// the same.
class DpiScaler {
public:
    static DpiScaler* Instance();

    int GetScale() const { return adapt_ ? scale_ : 100; }
    float GetScaleFactor() const { return static_cast<float>(GetScale()) / 100.0f; }

    // Change the value in place; the number is also returned.
    int ScaleInt(int& value) const;
    int ScaleInt(int&& value) const { return ScaleInt(value); }
    void ScaleSize(CSize& size) const;
    void ScaleRect(UiRect& rect) const;
    int UnscaleInt(int value) const;

    bool EnableAdaptation();
    void SetScaleFromDpi(int dpi);
    int GetMainMonitorDpi() const { return 96; }

private:
    int scale_ = 100;
    bool adapt_ = false;
};

} // namespace ui
