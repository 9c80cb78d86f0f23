#pragma once

#include <functional>
#include <map>
#include <optional>

// Decides when the pop-ups that come by themselves are shown: one at a time, by priority, when every check that could
// bring a more important one has ended, and never over the cover of another window. It knows no windows.
class CPopupQueue {
public:
    struct Popup {
        std::function<void()> show;
        bool exclusive = false; // only one of these in a row: showing it drops the others
    };

    // ---- The checks that may end in a pop-up
    void BeginSource() { ++sources_; }
    void EndSource();

    // ---- The pop-ups. Smaller numbers come first, equal ones in their order.
    void Add(int priority, Popup popup);
    std::optional<Popup> TakeNext(); // none while something has to be waited for
    bool IsEmpty() const { return popups_.empty(); }
    bool IsIdle() const { return !MustWait() && IsEmpty(); }
    void Clear(); // nothing follows a cover any more

    // ---- The cover. It nests.
    enum class Change { None, First, Last };
    Change Cover(bool next_after);
    Change Uncover();
    bool IsCovered() const { return covers_ > 0; }
    // After the last level: whether the next pop-up may come now.
    bool TakePermission();

    // The cover that goes next brings no pop-up.
    void Block() { ++blocks_; }
    void Unblock() { --blocks_; }

private:
    bool MustWait() const { return sources_ > 0 || covers_ > 0; }

    std::multimap<int, Popup> popups_;
    int sources_ = 0;
    int covers_ = 0;
    int blocks_ = 0; // covers that may go without bringing the next one
};
