#pragma once

#include "ZQClient/ui/windows/ModalWindow.h"

// The base of windows that go away by themselves after a while.
class CLoginSucceedTipWindow : public CModalWindowImplBase {
protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    int duration_ = 2000; // milliseconds

private:
    void EndByTimer();
};
