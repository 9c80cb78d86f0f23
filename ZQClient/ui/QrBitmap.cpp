/*
 * Turns a text into a square grid of dark and light modules with libqrencode, at its highest error
 * correction level.
 */
#include "ZQClient/ui/QrBitmap.h"

#include <qrencode.h>

#include <memory>

bool QrBitmap::Encode(const std::string& text)
{
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> symbol(
        QRcode_encodeString(text.c_str(), 0, QR_ECLEVEL_H, QR_MODE_8, 1), QRcode_free);
    if (!symbol)
        return false;
    modules_ = symbol->width;
    is_dark_.clear();
    // The lowest bit is the colour; the higher ones tell a module's role.
    for (int module = 0; module < modules_ * modules_; ++module)
        is_dark_.push_back(symbol->data[module] & 1);
    return true;
}
