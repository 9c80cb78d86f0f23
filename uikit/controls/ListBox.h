#pragma once

#include "uikit/controls/Option.h"
#include "uikit/controls/ScrollableBox.h"

namespace ui {

// What a list item knows of its list.
class IListOwner {
public:
    virtual ~IListOwner() = default;

    virtual int GetCurSel() const = 0;
    virtual bool SelectItem(int index, bool take_focus = false, bool trigger = true) = 0;
    virtual void HandleMessageTemplate(EventArgs& event) = 0;
    virtual void EnsureVisible(const UiRect& item) = 0;
    virtual void StopScroll() {}
};

class ListContainerElement : public OptionBox {
public:
    ListContainerElement();

    std::wstring GetType() const override { return L"ListContainerElement"; }
    UIAControlProvider* GetUIAProvider() override;

    IListOwner* GetOwner() const { return owner_; }
    void SetOwner(IListOwner* owner) { owner_ = owner; }
    int GetIndex() const { return index_; }
    void SetIndex(int index) { index_ = index; }

    // Selects the item through its list; a list never unselects one this way.
    void Selected(bool selected, bool notify = false) override;
    void UnselectInGroup(bool notify) override { SelectOption(false, notify); }
    void SetFadeVisible(bool value) override;
    void HandleMessage(EventArgs& event) override;
    void InvokeDoubleClickEvent();

private:
    friend class ListBox; // selects and unselects without asking itself

    IListOwner* owner_ = nullptr;
    int index_ = -1;
};

// A scrolling box of items of which one, or none, is selected.
class ListBox : public ScrollableBox, public IListOwner {
public:
    explicit ListBox(std::unique_ptr<Layout> layout = std::make_unique<Layout>());

    std::wstring GetType() const override { return L"ListBox"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    int GetCurSel() const override { return current_; }
    // False, and nothing selected, when the item cannot be. "select" comes from the item, then from the list.
    bool SelectItem(int index, bool take_focus = false, bool trigger = true) override;
    void EnsureVisible(const UiRect& item) override;
    void StopScroll() override;

    bool Add(Control* control) override;
    bool AddAt(Control* control, std::size_t index) override;
    bool Remove(Control* control) override;
    bool RemoveAt(std::size_t index) override;
    void RemoveAll() override;
    bool SetItemIndex(Control* control, std::size_t index) override;

    virtual bool ScrollItemToTop(const std::wstring& name);
    virtual Control* GetTopItem() const;

    void HandleMessageTemplate(EventArgs& event) override { ScrollableBox::HandleMessageTemplate(event); }
    void HandleMessage(EventArgs& event) override;

protected:
    bool ButtonDown(EventArgs& event) override;

private:
    void NumberItems(std::size_t first, std::size_t last);
    bool SelectByKey(wchar_t key);

    int current_ = -1;
    bool scroll_select_ = false; // the wheel moves the selection
};

} // namespace ui
