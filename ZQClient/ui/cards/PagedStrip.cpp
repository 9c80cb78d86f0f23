/*
 * Pages a row of cards by hiding those before first_, which lets the rest move up. A turn sets
 * first_ through ShowFrom, which ends in Update. Update first lets FillUp bring cards back when
 * there is room, then shows each button by what lies on its side. Attach comes first, as without a
 * strip the other calls find nothing to turn.
 */
#include "ZQClient/ui/cards/PagedStrip.h"

#include <algorithm>

namespace {

// Only a change: this runs with every layout, and a change asks for another.
void SetShown(ui::Control* control, bool show)
{
    if (control && control->IsOwnVisible() != show)
        control->SetFadeVisible(show);
}

} // namespace

void CPagedStrip::Attach(ui::Box* strip, ui::Button* left, ui::Button* right, std::function<void()> on_turned)
{
    strip_ = strip;
    left_ = left;
    right_ = right;
    on_turned_ = std::move(on_turned);
    if (left_)
        left_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return TurnLeft(); }));
    if (right_)
        right_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return TurnRight(); }));
    Update();
}

void CPagedStrip::Reset()
{
    first_ = 0;
    Update();
}

// The last card needs no gap after it, so one gap is added to the width: 1000 wide with cards of
// 190 and gaps of 10 gives 1010 / 200 = 5. With cards it is at least 1, so a turn moves on even in
// a very narrow row.
int CPagedStrip::CountFitting() const
{
    if (!strip_ || strip_->GetCount() == 0)
        return 0;
    const int gap = strip_->GetLayout()->GetChildMargin();
    const int step = strip_->GetItemAt(0)->GetFixedWidth() + gap;
    return step > 0 ? std::max((strip_->GetWidth() + gap) / step, 1) : 1;
}

void CPagedStrip::Update()
{
    if (!strip_)
        return;
    FillUp();
    SetShown(left_, first_ > 0);
    SetShown(right_, first_ + CountFitting() < strip_->GetCount());
}

// Goes from the end, so the hidden cards nearest to the visible ones return first. With 10 cards,
// first_ at 7 and room for 5, cards 6 and 5 come back and first_ becomes 5.
void CPagedStrip::FillUp()
{
    const std::vector<ui::Control*>& cards = strip_->GetItems();
    auto missing = CountFitting() - std::ranges::count_if(cards, &ui::Control::IsOwnVisible);
    for (auto card = cards.rbegin(); card != cards.rend() && missing > 0; ++card) {
        if ((*card)->IsOwnVisible())
            continue;
        SetShown(*card, true);
        first_ = std::max(first_ - 1, 0);
        --missing;
    }
}

bool CPagedStrip::TurnLeft()
{
    return first_ > 0 && ShowFrom(std::max(first_ - CountFitting(), 0));
}

bool CPagedStrip::TurnRight()
{
    const int fitting = CountFitting();
    const int count = strip_ ? strip_->GetCount() : 0;
    // The last page is kept full: with 12 cards, 5 to a page and first_ at 5, it starts at 7, not
    // 10.
    return first_ + fitting < count && ShowFrom(std::min(first_ + fitting, count - fitting));
}

bool CPagedStrip::ShowFrom(int first)
{
    first_ = first;
    for (int i = 0; i < strip_->GetCount(); ++i)
        SetShown(strip_->GetItemAt(i), i >= first);
    Update();
    if (on_turned_)
        on_turned_();
    return true;
}
