#pragma once

#include <string>
#include <vector>

#include "uikit/controls/TextServices.h"

namespace ui {

// Characters and how each of them looks.
struct StyledText {
    std::wstring text;
    std::vector<CharFormat> formats; // as many

    StyledText() = default;
    StyledText(std::wstring plain, const CharFormat& format) : text(std::move(plain)), formats(text.size(), format) {}

    int GetLength() const { return static_cast<int>(text.size()); }
    StyledText Part(int start, int end) const;
    void Replace(int start, int end, const StyledText& other);
};

// The text of an edit with the way back.
class EditText {
public:
    const StyledText& Get() const { return content_; }

    // Other ways to change the text than by one's own hand forget the way back.
    void Replace(TextRange range, const StyledText& inserted, bool can_undo);
    void SetFormat(TextRange range, const CharFormat& format);
    void ForgetChanges();

    // False when there is nothing; else the range to select then.
    bool Undo(TextRange& selection);
    bool Redo(TextRange& selection);

private:
    struct Change {
        int position = 0;
        StyledText removed;
        StyledText inserted;
    };

    bool JoinLast(const Change& change);

    StyledText content_;
    std::vector<Change> changes_;
    std::size_t done_ = 0; // those after it were taken back
};

} // namespace ui
