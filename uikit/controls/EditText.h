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
    // One step back takes a typed word with its blank, all that an input method wrote at once, a row of deletions, or a
    // single change. A final one forgets the way back.
    enum class Change { Typed, TypedAlong, Deleted, Single, Final };
    using Selection = TextRange; // from where it began to the caret

    const StyledText& Get() const { return content_; }

    void Replace(TextRange range, const StyledText& inserted, Change kind, Selection before = {});
    void SetFormat(TextRange range, const CharFormat& format);
    void EndStep(); // the caret has gone elsewhere

    // False when there is nothing; else what is selected then.
    bool Undo(Selection& selection);
    bool Redo(Selection& selection);

private:
    struct Step {
        int position = 0;
        StyledText removed;
        StyledText inserted;
        Change kind = Change::Single;
        Selection before;
    };

    bool JoinLast(const Step& step);

    StyledText content_;
    std::vector<Step> steps_;
    std::size_t done_ = 0; // those after it were taken back
};

} // namespace ui
