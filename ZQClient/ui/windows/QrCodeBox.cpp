/*
 * Keeps a code and paints it as black squares on a white ground, centred in the box. New content
 * only asks for a repaint; the size of a module is worked out anew at each painting.
 */
#include "ZQClient/ui/windows/QrCodeBox.h"

#include <algorithm>
#include <utility>

#include "uikit/render/RenderContext.h"

namespace {

constexpr int kQuietModules = 2; // at least, on each side
constexpr std::uint32_t kWhite = 0xFFFFFFFF;
constexpr std::uint32_t kBlack = 0xFF000000;

} // namespace

bool CQrCodeBox::SetContent(const std::string& text)
{
    Invalidate();
    return code_.Encode(text);
}

void CQrCodeBox::SetCode(QrBitmap code)
{
    code_ = std::move(code);
    Invalidate();
}

int CQrCodeBox::SideFor(const QrBitmap& code, int pixels)
{
    return (code.CountModules() + 2 * kQuietModules) * pixels;
}

void CQrCodeBox::PaintStatusImage(ui::IRenderContext& context)
{
    const ui::UiRect place = GetPos();
    const int modules = code_.CountModules();
    // Whole pixels only: a box of 200 by 200 with 25 modules gives 200 / 29 = 6 a module. The code
    // is then 150 wide and starts 100 - 75 = 25 from the left edge.
    const int step = std::min(place.GetWidth(), place.GetHeight()) / (modules + 2 * kQuietModules);
    const int left = place.GetCenter().x - modules * step / 2;
    const int top = place.GetCenter().y - modules * step / 2;
    context.DrawColor(place, kWhite);
    for (int y = 0; y < modules; ++y)
        for (int x = 0; x < modules; ++x)
            if (code_.IsDark(x, y))
                context.DrawColor({left + x * step, top + y * step, left + (x + 1) * step, top + (y + 1) * step},
                                  kBlack);
}
