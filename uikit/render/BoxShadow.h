#pragma once

#include <string>

#include "uikit/core/Geometry.h"

namespace ui {

// The soft shadow under a control, as its attribute says:  color='black' offset='0,8' blurradius='24' blursize='24'
struct BoxShadow {
    std::wstring color; // of the global colours; empty: no shadow
    CPoint offset;
    int blur_radius = 2;
    int blur_size = 2; // how far it reaches beyond the control
    int spread_size = 2;
    bool exclude = true; // nothing is painted below the control itself

    // Pairs that the text does not hold keep their values.
    void SetBoxShadowString(const std::wstring& text);
    bool HasShadow() const { return !color.empty(); }
};

} // namespace ui
