#pragma once

#include <memory>
#include <vector>

#include "uikit/controls/Control.h"
#include "uikit/controls/Layout.h"

namespace ui {

// A control that holds others and places them by its layout. It owns them, hears the events that they hand up, and
// passes on what concerns all of them: window, visibility, enabled state.
class Box : public Control {
public:
    explicit Box(std::unique_ptr<Layout> layout = std::make_unique<Layout>());
    ~Box() override;

    std::wstring GetType() const override { return L"Box"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    // ---- Children, in the order of layout and painting. Adding gives them to the box.
    virtual bool Add(Control* control);
    virtual bool AddAt(Control* control, std::size_t index);
    virtual bool Remove(Control* control);
    virtual bool RemoveAt(std::size_t index);
    virtual void RemoveAll();
    virtual int GetCount() const { return static_cast<int>(items_.size()); }
    virtual Control* GetItemAt(std::size_t index) const { return index < items_.size() ? items_[index] : nullptr; }
    virtual int GetItemIndex(const Control* control) const; // -1 for a stranger
    virtual bool SetItemIndex(Control* control, std::size_t index);
    bool HasItem(const Control* control) const { return GetItemIndex(control) >= 0; }
    const std::vector<Control*>& GetItems() const { return items_; }

    // The next list item that can be selected, from the index on; backwards it turns round at the first. -1: none.
    virtual int FindSelectable(int index, bool forward) const;
    // The first control below the box with that name, whatever its case.
    Control* FindSubControl(const std::wstring& name);
    // The same as the type that the caller expects; a line in the log when it is not there.
    template <typename Type>
    Type* FindSubControl(const std::wstring& name);

    // Removed children stay alive and belong to the caller while this is off.
    virtual bool IsAutoDestroyChild() const { return auto_destroy_; }
    virtual void SetAutoDestroyChild(bool value) { auto_destroy_ = value; }
    // Removed children live until the window's current message is over.
    virtual bool IsDelayedDestroy() const { return delayed_destroy_; }
    virtual void SetDelayedDestroy(bool value) { delayed_destroy_ = value; }
    virtual bool IsMouseChildEnabled() const { return mouse_child_enabled_; }
    virtual void SetMouseChildEnabled(bool value) { mouse_child_enabled_ = value; }
    void SetSyncChildState(bool value); // children show the box's state and fade with it
    bool HasHotState() const override { return sync_child_state_ || Control::HasHotState(); }

    std::wstring GetWords(bool whole_only = false) override;
    virtual Layout* GetLayout() const { return layout_.get(); }
    virtual void ResetLayout(std::unique_ptr<Layout> layout);
    virtual UiRect GetPaddingPos() const; // the room of the children
    // Whether the box can scroll now, and how far its content is moved to the left and up.
    virtual bool IsScrollable() const { return false; }
    virtual CPoint GetContentOffset() const { return {}; }

    // ---- Events of the box and of everything below it
    void AttachBubbledEvent(EventType type, EventCallback callback) { bubbled_events_[type] += std::move(callback); }
    void AttachXmlBubbledEvent(EventType type, EventCallback callback)
    {
        xml_bubbled_events_[type] += std::move(callback);
    }
    void HandleMessageTemplate(EventArgs& event) override;

    using Control::SetWindow;
    void SetWindow(Window* window, Box* parent, bool init = true) override;
    CSize EstimateSize(CSize available) override;
    void SetPos(UiRect rect) override;
    void SetVisible(bool value) override;
    void SetInternVisible(bool value) override;
    void SetEnabled(bool value) override;
    void SetReceivePointerMsg(bool value) override;
    Control* FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point = {}) override;
    void PaintChild(IRenderContext& context, const UiRect& update) override;
    void LoadImageCache() override;
    void UnloadImageCache() override;
    void ClearImageCache() override;

protected:
    Control* FindInBox(const FindControlProc& find, std::uint32_t flags, CPoint point, CPoint scroll_offset);
    // Paints one child, in the box's state where that is asked for.
    void PaintItem(Control& child, IRenderContext& context, const UiRect& update);
    UiRect WithoutPadding(UiRect rect) const;
    bool RemoveItemsFrom(const std::vector<Control*>& controls);

    std::unique_ptr<Layout> layout_;
    std::vector<Control*> items_;

private:
    void TakeIn(Control* control);
    void DisposeOf(std::vector<Control*> controls);
    void LetGo(Control* control);

    EventMap bubbled_events_;
    EventMap xml_bubbled_events_;
    bool auto_destroy_ = true;
    bool delayed_destroy_ = false;
    bool mouse_child_enabled_ = true;
    bool sync_child_state_ = false;
};

void LogMissingControl(const std::wstring& box, const std::wstring& name, bool other_type);

template <typename Type>
Type* Box::FindSubControl(const std::wstring& name)
{
    Control* control = FindSubControl(name);
    auto* found = dynamic_cast<Type*>(control);
    if (!found)
        LogMissingControl(GetName(), name, control != nullptr);
    return found;
}

class HBox : public Box {
public:
    HBox() : Box(std::make_unique<HLayout>()) {}
    std::wstring GetType() const override { return L"HBox"; }
};

class VBox : public Box {
public:
    VBox() : Box(std::make_unique<VLayout>()) {}
    std::wstring GetType() const override { return L"VBox"; }
};

class TileBox : public Box {
public:
    TileBox() : Box(std::make_unique<TileLayout>()) { mouse_enabled_ = true; }
    std::wstring GetType() const override { return L"TileBox"; }
    // Removes all of them with one new layout; false when none was there.
    virtual bool RemoveItems(const std::vector<Control*>& controls) { return RemoveItemsFrom(controls); }
};

} // namespace ui
