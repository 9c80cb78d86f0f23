#pragma once

#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Button.h"

// A row of cards of one width with a button at each end that turns its pages. The cards before the first visible one
// are hidden, so that the others move up. A button shows while there is more on its side.
class CPagedStrip : public nbase::SupportWeakCallback {
public:
    // Without buttons the strip has one page. on_turned runs after another page has come into view.
    void Attach(ui::Box* strip, ui::Button* left, ui::Button* right, std::function<void()> on_turned = {});
    void Reset();  // for new cards
    void Update(); // after each layout

    int CountFitting() const; // whole cards on a page; 0 without cards
    bool TurnLeft();
    bool TurnRight();

private:
    void FillUp(); // a row that has become wider
    bool ShowFrom(int first);

    ui::Box* strip_ = nullptr;
    ui::Button* left_ = nullptr;
    ui::Button* right_ = nullptr;
    std::function<void()> on_turned_;
    int first_ = 0;
};
