#include "ZQClient/frame/account/EditBar.h"

#include <algorithm>

#include "ZQClient/ui/windows/Skin.h"

bool CEditBar::Bind(ui::Box* skin, List list)
{
    ui::Button* select_all = nullptr;
    ui::Button* cancel = nullptr;
    if (!FindParts(skin, {{L"edit", edit_},
                          {L"edit_box", edit_box_},
                          {L"delete", delete_},
                          {L"select_all", select_all},
                          {L"edit_cancel", cancel}}))
        return false;
    list_ = std::move(list);
    WhenClicked(*edit_, [this] { SetEditing(true); });
    WhenClicked(*cancel, [this] { SetEditing(false); });
    WhenClicked(*select_all, [this] { SetCount(list_.select_all()); });
    WhenClicked(*delete_, list_.delete_selected);
    UpdateDeleteButton();
    return true;
}

void CEditBar::Enable(bool enabled)
{
    edit_->SetEnabled(enabled);
    Leave();
}

void CEditBar::SetEditing(bool on)
{
    edit_->SetVisible(!on);
    edit_box_->SetVisible(on);
    list_.set_edit_mode(on);
    SetCount(0);
}

void CEditBar::SetCount(int count)
{
    count_ = std::max(count, 0);
    UpdateDeleteButton();
}

void CEditBar::SetDeleting(bool deleting)
{
    is_deleting_ = deleting;
    UpdateDeleteButton();
}

void CEditBar::UpdateDeleteButton()
{
    delete_->SetEnabled(count_ > 0 && !is_deleting_);
    delete_->SetTextId(count_ > 0 ? L"[STRID_DELETE] (" + std::to_wstring(count_) + L")" : L"STRID_DELETE");
}
