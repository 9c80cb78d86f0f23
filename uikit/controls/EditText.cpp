/*
 * Holds an edit's text and formats together with the steps that lead back and forth. Replace
 * records what goes and what comes, then changes the content; Undo and Redo swap the two and move
 * done_ along the list. JoinLast lets typing or deleting grow the last step until EndStep closes
 * it.
 */
#include "uikit/controls/EditText.h"

#include <cwctype>
#include <glib.h>
#include <utility>

namespace ui {

namespace {

constexpr std::size_t kMostSteps = 200;

// Of a script that puts no blanks between words, as Chinese, Japanese and Thai: its lines break without them.
bool IsWithoutBlanks(wchar_t letter)
{
    switch (g_unichar_break_type(static_cast<gunichar>(letter))) {
    case G_UNICODE_BREAK_IDEOGRAPHIC:
    case G_UNICODE_BREAK_CONDITIONAL_JAPANESE_STARTER:
    case G_UNICODE_BREAK_COMPLEX_CONTEXT:
        return true;
    default:
        return false;
    }
}

// A blank does not begin a word, so it joins the word before it, and the next letter opens a new
// step. A script without blanks gets a step for each letter, while a combining mark stays with its
// letter.
bool BeginsWord(wchar_t before, wchar_t letter)
{
    if (std::iswspace(static_cast<wint_t>(letter)) || g_unichar_ismark(static_cast<gunichar>(letter)))
        return false;
    return std::iswspace(static_cast<wint_t>(before)) || IsWithoutBlanks(before) || IsWithoutBlanks(letter);
}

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

void EditText::Replace(TextRange range, const StyledText& inserted, Change kind, Selection before)
{
    // A new change drops the steps that were taken back; they no longer fit the text.
    steps_.resize(done_);
    if (kind == Change::Final) {
        steps_.clear();
    } else {
        // Has to be built before the content changes, since it copies what is about to be removed.
        Step step{range.start, content_.Part(range.start, range.end), inserted, kind, before};
        if (!JoinLast(step))
            steps_.push_back(std::move(step));
        if (steps_.size() > kMostSteps)
            steps_.erase(steps_.begin());
    }
    done_ = steps_.size();
    content_.Replace(range.start, range.end, inserted);
}

// Only while the caret stands where the last step left it.
bool EditText::JoinLast(const Step& step)
{
    if (steps_.empty() || steps_.back().kind == Change::Single || step.kind == Change::Single)
        return false;
    Step& last = steps_.back();
    const bool deletes = step.kind == Change::Deleted;
    if (deletes != (last.kind == Change::Deleted))
        return false;
    if (deletes) {
        // Backspace moves to the front, so its text goes before the rest: "c" removed at 2, then
        // "b" at 1, gives "bc". Delete stays in place and appends.
        const int end = step.position < last.position ? 0 : last.removed.GetLength();
        last.removed.Replace(end, end, step.removed);
        last.position = step.position;
        return true;
    }
    // TypedAlong skips this test and joins whatever the words are.
    if (step.kind == Change::Typed && BeginsWord(last.inserted.text.back(), step.inserted.text.front()))
        return false;
    last.inserted.Replace(last.inserted.GetLength(), last.inserted.GetLength(), step.inserted);
    return true;
}

// Records no step, so Undo has nothing to take back for it.
void EditText::SetFormat(TextRange range, const CharFormat& format)
{
    std::fill(content_.formats.begin() + range.start, content_.formats.begin() + range.end, format);
}

void EditText::EndStep()
{
    // A Single step accepts no more text in JoinLast.
    if (done_ > 0)
        steps_[done_ - 1].kind = Change::Single;
}

bool EditText::Undo(Selection& selection)
{
    if (done_ == 0)
        return false;
    const Step& step = steps_[--done_];
    content_.Replace(step.position, step.position + step.inserted.GetLength(), step.removed);
    selection = step.before;
    // Closes the step before the undone one, lest new typing grow into it.
    EndStep();
    return true;
}

bool EditText::Redo(Selection& selection)
{
    if (done_ == steps_.size())
        return false;
    const Step& step = steps_[done_++];
    content_.Replace(step.position, step.position + step.removed.GetLength(), step.inserted);
    // The caret lands behind the inserted text, with nothing selected.
    selection.start = selection.end = step.position + step.inserted.GetLength();
    EndStep();
    return true;
}

} // namespace ui
