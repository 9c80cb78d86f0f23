#pragma once

#include <functional>

#include "uikit/controls/Box.h"
#include "uikit/controls/Button.h"

// "Edit", and in its place "Delete (3)", "Select all" and "Cancel", over a list whose cards can be ticked. Its controls
// are those of main/EditBar.xml.
class CEditBar {
public:
    struct List {
        std::function<void(bool on)> set_edit_mode;
        std::function<int()> select_all; // how many are ticked then
        std::function<void()> delete_selected;
    };

    bool Bind(ui::Box* skin, List list); // false when a control is missing

    void Enable(bool enabled); // whether there is something to edit; ends the edit mode
    void Leave() { SetEditing(false); }
    bool IsEditing() const { return edit_box_->IsOwnVisible(); }

    void SetCount(int count);        // of the ticked cards
    void SetDeleting(bool deleting); // "Delete" rests meanwhile

private:
    void SetEditing(bool on);
    void UpdateDeleteButton();

    List list_;
    int count_ = 0;
    bool is_deleting_ = false;

    ui::Button* edit_ = nullptr;
    ui::HBox* edit_box_ = nullptr;
    ui::Button* delete_ = nullptr;
};
