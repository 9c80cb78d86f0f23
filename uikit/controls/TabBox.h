#pragma once

#include "uikit/controls/Box.h"

namespace ui {

// Pages of which one is shown. With the fade switch the new one slides in while the old one slides out.
class TabBox : public Box {
public:
    using Box::Box;

    std::wstring GetType() const override { return L"TabBox"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    int GetCurSel() const { return current_; }
    // Each gives false when there is no such page. "select" comes with the new and the old index.
    bool SelectItem(int index);
    bool SelectItem(const Control* page);
    bool SelectItem(const std::wstring& name);
    bool IsFadeSwitch() const { return fade_switch_; }
    void SetFadeSwitch(bool value);

    // A hidden page is see-through and leaves the mouse alone.
    void ShowPage(int index) { SetPageShown(GetItemAt(index), true); }
    void HidePage(int index) { SetPageShown(GetItemAt(index), false); }

    bool Add(Control* control) override;
    bool AddAt(Control* control, std::size_t index) override;
    bool Remove(Control* control) override;
    bool RemoveAt(std::size_t index) override;
    void RemoveAll() override;

    void DoInit() override;

private:
    static void SetPageShown(Control* page, bool shown);
    void HideAsPage(Control* page);
    void Slide(Control* page, int from, int to, std::function<void()> done);

    int current_ = -1;
    int initial_ = -1; // asked for before the box was initialised
    bool initialised_ = false;
    bool fade_switch_ = false;
};

} // namespace ui
