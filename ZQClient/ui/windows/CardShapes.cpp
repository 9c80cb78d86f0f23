/*
 * Paints placeholder shapes where the pictures and titles of a list will stand. SetPos schedules
 * Come after a short delay, Come has AddCards lay out empty rows, and PaintChild walks through
 * these and paints a shape for each part whose name it knows. Hiding the control frees the rows,
 * and only another SetPos schedules them again.
 */
#include "ZQClient/ui/windows/CardShapes.h"

#include <algorithm>
#include <utility>

#include "platform/nbase/WorkerThreads.h"

namespace {

constexpr std::chrono::milliseconds kUntilShown{50}; // most answers are there before, and need not wait for the shapes

constexpr int kMostRows = 12;
constexpr int kLineHeight = 14;
constexpr int kLongestLine = 200;
constexpr int kBesideLine = 40;

// A bar for a title of unknown length, in the room that it has.
ui::UiRect FitLine(const ui::Control& title)
{
    const ui::UiRect row = title.GetPos();
    const ui::UiRect room = title.GetParent()->GetPos();
    // A room 150 wide gives a bar of 110, one 300 wide gives the limit of 200.
    const int width = std::min(room.GetWidth() - kBesideLine, kLongestLine);
    const int left = title.IsMirror() ? row.right - width : row.left;
    // Centres the bar in its row: from 100 to 130 the top is 108 and the bottom 122.
    const int top = (row.top + row.bottom - kLineHeight) / 2;
    return {left, top, left + width, top + kLineHeight};
}

} // namespace

void CCardShapes::SetPos(ui::UiRect rect)
{
    const bool is_same = rect == GetPos();
    Control::SetPos(rect);
    if (!IsVisible() || rect.IsEmpty())
        return;
    // Existing rows are rebuilt only for a new rectangle. Without rows one delayed call is queued,
    // and is_coming_ keeps further layouts from queueing more.
    if (cards_ && !is_same)
        AddCards();
    else if (!cards_ && !std::exchange(is_coming_, true))
        nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback([this] { Come(); }), kUntilShown);
}

void CCardShapes::Come()
{
    // Cleared before the check, so that a control hidden meanwhile can be scheduled again by a
    // later SetPos.
    is_coming_ = false;
    if (!IsVisible() || GetPos().IsEmpty())
        return;
    AddCards();
    Invalidate();
}

void CCardShapes::SetInternVisible(bool value)
{
    Control::SetInternVisible(value);
    if (!IsVisible())
        cards_.reset();
}

void CCardShapes::AddCards()
{
    cards_ = std::make_unique<ui::VBox>();
    // The box is never added to a parent, so it gets its window here and its position below by
    // hand.
    cards_->SetWindow(GetWindow(), GetParent());
    shape_.ApplyClass(L"poster");
    int room = GetHeight();
    // In a height of 500, rows of 200 leave 300, 100 and then -100, so three are added. The limit
    // also ends the loop when rows have no height.
    for (int rows = 0; add_row_ && rows < kMostRows && room > 0; ++rows) {
        const ui::Control* row = add_row_(*cards_);
        if (!row)
            break;
        room -= row->GetFixedHeight();
    }
    cards_->SetPos(GetPos());
}

void CCardShapes::PaintChild(ui::IRenderContext& context, const ui::UiRect& update)
{
    if (!cards_)
        return;
    const auto paint = [&](ui::Control* control) -> ui::Control* {
        const std::wstring& name = control->GetName();
        if (name == L"poster" || name == L"album_bk")
            PaintShape(control->GetPos(), context, update);
        else if (name == L"title" || name == L"row_title")
            PaintShape(FitLine(*control), context, update);
        // Null means not found, so the search goes on through all visible controls.
        return nullptr;
    };
    cards_->FindControl(paint, ui::kFindVisible);
}

void CCardShapes::PaintShape(ui::UiRect place, ui::IRenderContext& context, const ui::UiRect& update)
{
    // One control serves as a stamp for every shape, so it has to be moved before each painting.
    shape_.SetPos(place);
    shape_.AlphaPaint(context, update);
}
