#pragma once

#include "platform/nbase/WeakCallback.h"
#include "uikit/core/Ref.h"

class CMessageFullWindow;
class CMessageTipWindow;
namespace ui {
class Control;
}

// The bell of the top bar: the mouse over it brings the newest messages, a click all of them.
class CMessageButton : public nbase::SupportWeakCallback {
public:
    explicit CMessageButton(ui::Control& button);

    bool ShowUserMessageFullWindow(bool show);

private:
    void ShowMessageTipWindow();
    void MarkSeen();

    ui::Control& button_;
    CMessageTipWindow* tip_ = nullptr; // lives as long as the main window
    ui::Ref<CMessageFullWindow> full_; // while it shows
};
