/*
 * Hands out waiting pop-ups one at a time, held back by the counts of running checks and of
 * covers, while a third count says how many covers may go without bringing the next one.
 */
#include "ZQClient/frame/shell/PopupQueue.h"

namespace {

// So high that TakePermission does not count it down to zero in practice.
constexpr int kForGood = 1'000'000;

} // namespace

void CPopupQueue::EndSource()
{
    // One end too many changes nothing, so the count cannot go below zero and hide a later check.
    if (sources_ > 0)
        --sources_;
}

void CPopupQueue::Add(int priority, Popup popup)
{
    popups_.emplace(priority, std::move(popup));
}

std::optional<CPopupQueue::Popup> CPopupQueue::TakeNext()
{
    if (MustWait() || popups_.empty())
        return {};
    Popup next = std::move(popups_.begin()->second);
    popups_.erase(popups_.begin());
    if (next.exclusive)
        std::erase_if(popups_, [](const auto& entry) { return entry.second.exclusive; });
    return next;
}

void CPopupQueue::Clear()
{
    popups_.clear();
    blocks_ = kForGood;
}

CPopupQueue::Change CPopupQueue::Cover(bool next_after)
{
    const bool is_first = ++covers_ == 1;
    // Cover(true) and a second Cover give two covers and one block. The inner Uncover takes that
    // block back, so after the last one TakePermission says yes.
    if (!is_first || !next_after)
        ++blocks_;
    return is_first ? Change::First : Change::None;
}

CPopupQueue::Change CPopupQueue::Uncover()
{
    if (covers_ == 0)
        return Change::None;
    if (--covers_ == 0)
        return Change::Last;
    TakePermission();
    return Change::None;
}

bool CPopupQueue::TakePermission()
{
    if (blocks_ <= 0)
        return true;
    --blocks_;
    return false;
}
