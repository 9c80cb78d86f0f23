#pragma once

#include <functional>

#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Label.h"

// What lies over a page that has nothing to show: its grey shapes, with a ring after a second; the word that it is
// empty; or that it did not load, with a button to try again. The layout includes main/PageViews.xml after its own
// "loading_box".
class CPageViews {
public:
    enum View { Content, Loading, Empty, Failed };

    // False when the layout lacks one of them.
    bool Find(ui::Box* skin, const std::function<void()>& try_again);
    void Show(View view);
    void SetFailure(const wchar_t* text_id); // why it did not load
    View GetShown() const { return view_; }

private:
    View view_ = Content;
    ui::Box* loading_box_ = nullptr;
    ui::Control* ring_ = nullptr;
    ui::Box* empty_box_ = nullptr;
    ui::Box* net_disconnect_box_ = nullptr;
    ui::Label* failure_ = nullptr;
    nbase::WeakCallbackFlag ring_timer_;
};
