#pragma once

#include <functional>

#include "ZQClient/ui/cards/CustomBaseBox.h"

// Stands on a channel page that has no titles or, with a way to try again, on one that did not load.
class CEmptyPageBox : public CCustomBaseBox {
public:
    explicit CEmptyPageBox(std::function<void()> try_again = {}) : try_again_(std::move(try_again)) {}

    bool CustomInit() override;

private:
    std::function<void()> try_again_;
};
