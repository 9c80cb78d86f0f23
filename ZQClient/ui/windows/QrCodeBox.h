#pragma once

#include <string>

#include "ZQClient/ui/QrBitmap.h"
#include "uikit/controls/Control.h"

// A QR code on white, as large as whole pixels allow, so that it is sharp at every size. It is never mirrored, and what
// it says is written to no file. Layout files call it QrCodeBox.
class CQrCodeBox : public ui::Control {
public:
    std::wstring GetType() const override { return L"QrCodeBox"; }
    bool SetContent(const std::string& text); // false when it can't be encoded
    void SetCode(QrBitmap code);
    // The side of a box that shows the code with so many pixels a module.
    static int SideFor(const QrBitmap& code, int pixels);

protected:
    void PaintStatusImage(ui::IRenderContext& context) override;

private:
    QrBitmap code_;
};
