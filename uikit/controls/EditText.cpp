#include "uikit/controls/EditText.h"

#include <cwctype>

namespace ui {

namespace {

constexpr std::size_t kMostChanges = 200;

} // namespace

StyledText StyledText::Part(int start, int end) const
{
    StyledText part;
    part.text = text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start));
    part.formats.assign(formats.begin() + start, formats.begin() + end);
    return part;
}

void StyledText::Replace(int start, int end, const StyledText& other)
{
    text.replace(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start), other.text);
    formats.erase(formats.begin() + start, formats.begin() + end);
    formats.insert(formats.begin() + start, other.formats.begin(), other.formats.end());
}

void EditText::Replace(TextRange range, const StyledText& inserted, bool can_undo)
{
    if (!can_undo) {
        ForgetChanges();
    } else {
        changes_.resize(done_);
        Change change{range.start, content_.Part(range.start, range.end), inserted};
        if (!JoinLast(change))
            changes_.push_back(std::move(change));
        if (changes_.size() > kMostChanges)
            changes_.erase(changes_.begin());
        done_ = changes_.size();
    }
    content_.Replace(range.start, range.end, inserted);
}

// A word that was typed, or a row of characters that were deleted, is one change.
bool EditText::JoinLast(const Change& change)
{
    if (changes_.empty())
        return false;
    Change& last = changes_.back();
    const bool types = change.removed.text.empty() && change.inserted.GetLength() == 1;
    if (types && !last.inserted.text.empty() && last.position + last.inserted.GetLength() == change.position) {
        const bool new_word = std::iswspace(static_cast<wint_t>(last.inserted.text.back())) &&
                              !std::iswspace(static_cast<wint_t>(change.inserted.text.front()));
        if (new_word)
            return false;
        last.inserted.Replace(last.inserted.GetLength(), last.inserted.GetLength(), change.inserted);
        return true;
    }
    const bool deletes = change.inserted.text.empty() && last.inserted.text.empty() && change.removed.GetLength() == 1;
    if (!deletes)
        return false;
    if (change.position + 1 == last.position) {
        last.removed.Replace(0, 0, change.removed);
        last.position = change.position;
        return true;
    }
    if (change.position != last.position)
        return false;
    last.removed.Replace(last.removed.GetLength(), last.removed.GetLength(), change.removed);
    return true;
}

void EditText::SetFormat(TextRange range, const CharFormat& format)
{
    std::fill(content_.formats.begin() + range.start, content_.formats.begin() + range.end, format);
}

void EditText::ForgetChanges()
{
    changes_.clear();
    done_ = 0;
}

bool EditText::Undo(TextRange& selection)
{
    if (done_ == 0)
        return false;
    const Change& change = changes_[--done_];
    content_.Replace(change.position, change.position + change.inserted.GetLength(), change.removed);
    selection = {change.position, change.position + change.removed.GetLength()};
    return true;
}

bool EditText::Redo(TextRange& selection)
{
    if (done_ == changes_.size())
        return false;
    const Change& change = changes_[done_++];
    content_.Replace(change.position, change.position + change.removed.GetLength(), change.inserted);
    selection.start = selection.end = change.position + change.inserted.GetLength();
    return true;
}

} // namespace ui
