#pragma once

#include "uikit/controls/ListBox.h"

namespace ui {

class ComboWindow;

// Shows the selected entry of a list, which opens in a window of its own below or above.
class Combo : public Box {
public:
    Combo();
    ~Combo() override;

    std::wstring GetType() const override { return L"Combo"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    // ---- Entries
    bool Add(Control* control) override;
    bool Remove(Control* control) override;
    bool RemoveAt(std::size_t index) override;
    void RemoveAll() override;
    int GetCount() const override { return list_->GetCount(); }
    Control* GetListItemAt(std::size_t index) const { return list_->GetItemAt(index); }

    int GetCurSel() const { return current_; }
    std::wstring GetText() const; // of the selected entry
    // "select" comes only while the list is open.
    bool SelectItem(int index, bool trigger = false);

    // ---- The open list
    void Activate() override;
    void Deactivate() override;
    bool IsActivated() const override;

    void SetTextPadding(UiRect padding);
    void SetDropBoxSize(CSize size) { drop_size_ = size; } // its width (0: the combo's) and greatest height

protected:
    void PaintText(IRenderContext& context) override;

private:
    friend class ComboWindow;
    bool UpdateSelection(int index);
    bool OnListSelect();
    void NotifySelect(int index, int old_index);
    void OnDropDownGone();

    ComboWindow* drop_down_ = nullptr; // deletes itself
    std::unique_ptr<ListBox> list_;
    int current_ = -1;
    CSize drop_size_{0, 150};
    bool popup_top_ = false;
    UiRect text_padding_;
};

} // namespace ui
