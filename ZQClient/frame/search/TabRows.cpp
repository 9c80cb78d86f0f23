/*
 * Breaks tabs into rows by their estimated width and shows one row at a time; Find has to succeed
 * before Clear or Add, which use the controls it found.
 */
#include "ZQClient/frame/search/TabRows.h"

#include "ZQClient/ui/windows/Skin.h"

bool CTabRows::Find(ui::Box* skin)
{
    if (!FindParts(skin, {{L"tab_list", rows_}, {L"tab_scroll_left", back_}, {L"tab_scroll_right", on_}}))
        return false;
    WhenClicked(*back_, [this] { Turn(-1); });
    WhenClicked(*on_, [this] { Turn(1); });
    return true;
}

void CTabRows::Clear()
{
    rows_->RemoveAll();
}

void CTabRows::Add(const std::wstring& look, const std::wstring& text, const std::function<void()>& on_select)
{
    auto* tab = new ui::Option;
    tab->SetWindow(rows_->GetWindow()); // ApplyClass looks there for the style
    tab->ApplyClass(look);
    tab->SetText(text);
    const int width = tab->EstimateSize({row_width_, 0}).cx;
    const bool is_first = rows_->GetCount() == 0;
    // In a row of 284 without a gap, tabs of 100 bring used_ to 100 and 200; the third would make
    // 300 and opens a new row.
    if (is_first || used_ + gap_ + width > row_width_) {
        auto* row = new ui::HBox;
        row->GetLayout()->SetChildMargin(gap_);
        rows_->Add(row);
        // Cancels the gap that is added below, since the first tab of a row has none before it.
        used_ = -gap_;
    }
    used_ += gap_ + width;
    static_cast<ui::Box*>(rows_->GetItems().back())->Add(tab);
    if (is_first) {
        rows_->SelectItem(0);
        tab->Selected(true);
    }
    // Attached after the first tab was selected, so that selection does not call on_select.
    When(*tab, ui::EventType::Select, on_select);
    Turn(0);
}

void CTabRows::Turn(int rows)
{
    rows_->SelectItem(rows_->GetCurSel() + rows);
    for (ui::Control* arrow : {back_, on_})
        arrow->SetVisible(rows_->GetCount() > 1);
    back_->SetEnabled(rows_->GetCurSel() > 0);
    on_->SetEnabled(rows_->GetCurSel() < rows_->GetCount() - 1);
}
