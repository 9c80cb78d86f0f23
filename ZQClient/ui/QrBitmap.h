#pragma once

#include <string>
#include <vector>

// A text as a QR code.
class QrBitmap {
public:
    bool Encode(const std::string& text); // false when it can't be encoded, and then the code stays as it was

    int CountModules() const { return modules_; } // along one side
    bool IsDark(int column, int row) const { return is_dark_[row * modules_ + column]; }

private:
    std::vector<bool> is_dark_; // row by row
    int modules_ = 0;
};
