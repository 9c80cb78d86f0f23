#pragma once

#include <cstdint>
#include <string>

// A text as a QR code: a 24-bit picture of four by four pixels a module, in the form of a BMP file.
class QrBitmap {
public:
    // The width in pixels; 0 when the text can't be encoded, and then the picture stays as it was.
    std::uint32_t Encode(const std::string& text);

    // The whole file; empty before the first success.
    const std::string& File() const { return file_; }

    int CountModules() const { return modules_; } // along one side
    bool IsDark(int column, int row) const;

private:
    std::string file_;
    int modules_ = 0;
};
