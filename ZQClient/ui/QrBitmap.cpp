#include "ZQClient/ui/QrBitmap.h"

#include <qrencode.h>

#include <algorithm>
#include <memory>

namespace {

constexpr std::uint32_t kPixelsPerModule = 4;
constexpr std::uint32_t kBytesPerPixel = 3;
constexpr std::uint32_t kHeaderSize = 54;

void Put(std::string& file, std::size_t offset, std::uint32_t value, std::size_t bytes = 4)
{
    for (std::size_t i = 0; i < bytes; ++i)
        file[offset + i] = static_cast<char>(value >> (8 * i));
}

} // namespace

std::uint32_t QrBitmap::Encode(const std::string& text)
{
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> symbol(
        QRcode_encodeString(text.c_str(), 0, QR_ECLEVEL_H, QR_MODE_8, 1), QRcode_free);
    if (!symbol)
        return 0;

    const std::uint32_t modules = symbol->width;
    const std::uint32_t width = modules * kPixelsPerModule;
    const std::uint32_t row_size = width * kBytesPerPixel; // a multiple of 4, so rows need no filling
    file_.assign(kHeaderSize + row_size * width, '\xFF');

    std::fill_n(file_.begin(), kHeaderSize, '\0');
    Put(file_, 0, 'B' | 'M' << 8, 2);
    Put(file_, 2, file_.size());
    Put(file_, 10, kHeaderSize);
    Put(file_, 14, 40);
    Put(file_, 18, width);
    Put(file_, 22, -width); // rows run from top to bottom
    Put(file_, 26, 1, 2);
    Put(file_, 28, kBytesPerPixel * 8, 2);

    for (std::uint32_t y = 0; y < width; ++y) {
        for (std::uint32_t column = 0; column < modules; ++column) {
            const bool dark = symbol->data[y / kPixelsPerModule * modules + column] & 1;
            constexpr std::uint32_t module_size = kPixelsPerModule * kBytesPerPixel;
            if (dark)
                std::fill_n(file_.begin() + kHeaderSize + y * row_size + column * module_size, module_size, '\0');
        }
    }
    modules_ = symbol->width;
    return width;
}

bool QrBitmap::IsDark(int column, int row) const
{
    const std::size_t pixel = (static_cast<std::size_t>(row) * modules_ * kPixelsPerModule + column) * kPixelsPerModule;
    return file_[kHeaderSize + pixel * kBytesPerPixel] == '\0';
}
