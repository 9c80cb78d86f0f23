#pragma once

#include <functional>
#include <string>

#include "platform/nbase/WeakCallback.h"

class CContinueWatchTipWindow;
class CHistoryTipWindow;
namespace ui {
class Control;
}

// The history button of the top bar, and when its two pop-ups show: the drop-down while the mouse rests on it, and the
// offer to watch on when a signed-in viewer arrives.
class CHistoryButton : public nbase::SupportWeakCallback {
public:
    // The offer is only made while the viewer browses.
    CHistoryButton(ui::Control& button, std::function<bool()> is_browsing);

    void OnHistorySynced();

private:
    void OnHistoryButtonEnter();
    void OnHistoryButtonHover();
    void OnHistoryButtonLeave();
    void ShowHistoryTipWindow();
    void ShowContinueWatchWnd();
    void HideWindows();
    void RenewWindows();

    ui::Control& button_;
    std::function<bool()> is_browsing_;
    CHistoryTipWindow* drop_down_ = nullptr; // both live as long as the main window, from their first use
    CContinueWatchTipWindow* continue_watch_ = nullptr;
    bool is_mouse_over_ = false;
    bool is_history_synced_ = false;
    bool is_offer_pending_ = false; // it waits until the history is synced
    bool is_offer_made_ = false;
    nbase::WeakCallbackFlag offer_waits_;
};
