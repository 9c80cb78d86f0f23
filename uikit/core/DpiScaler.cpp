/*
 * Scales by a percentage that counts only once adaptation is on: EnableAdaptation must come before
 * SetScaleFromDpi, which otherwise drops its value.
 */
#include "uikit/core/DpiScaler.h"

#include <cmath>

namespace ui {

namespace {

int Rounded(double value)
{
    return static_cast<int>(std::lround(value));
}

} // namespace

DpiScaler* DpiScaler::Instance()
{
    static DpiScaler instance;
    return &instance;
}

int DpiScaler::ScaleInt(int& value) const
{
    if (GetScale() != 100)
        value = Rounded(value * GetScale() / 100.0);
    return value;
}

void DpiScaler::ScaleSize(CSize& size) const
{
    ScaleInt(size.cx);
    ScaleInt(size.cy);
}

void DpiScaler::ScaleRect(UiRect& rect) const
{
    CSize size = rect.GetSize();
    ScaleSize(size);
    // The size is scaled by itself, so equal sizes stay equal wherever they lie: at 150, left 1
    // and right 2 become 2 and 4.
    rect = UiRect({ScaleInt(rect.left), ScaleInt(rect.top)}, size);
}

int DpiScaler::UnscaleInt(int value) const
{
    return GetScale() == 100 ? value : Rounded(value * 100.0 / GetScale());
}

bool DpiScaler::EnableAdaptation()
{
    adapt_ = true;
    return true;
}

void DpiScaler::SetScaleFromDpi(int dpi)
{
    if (adapt_)
        scale_ = Rounded(dpi * 100 / 96.0);
}

} // namespace ui
