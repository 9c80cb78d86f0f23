#pragma once

#include <functional>

#include "ZQClient/ui/cards/CustomBaseBox.h"

// Stands on a channel page that has no titles or, with a way to try again, on one that did not load.
class CEmptyPageBox : public CCustomBaseBox {
public:
    CEmptyPageBox() = default;
    CEmptyPageBox(std::function<void()> try_again, const wchar_t* why_id)
        : try_again_(std::move(try_again)), why_id_(why_id)
    {
    }

    bool CustomInit() override;

private:
    std::function<void()> try_again_;
    const wchar_t* why_id_ = nullptr;
};
