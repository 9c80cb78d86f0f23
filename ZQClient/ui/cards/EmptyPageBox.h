#pragma once

#include "ZQClient/ui/cards/CustomBaseBox.h"

// Stands on a channel page that has no titles.
class CEmptyPageBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
};
