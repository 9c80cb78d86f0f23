#pragma once

#include "platform/nbase/WeakCallback.h"

namespace ui {

// Brings up the desktop's keyboard for people without one, and puts it away. The last wish wins; a desktop that has no
// such keyboard is left alone.
class OnScreenKeyboardManager : public nbase::SupportWeakCallback {
public:
    static OnScreenKeyboardManager* Instance();
    void ShowOSK(bool show);

private:
    void OnShowTimer();

    bool wanted_visible_ = false;
};

} // namespace ui
