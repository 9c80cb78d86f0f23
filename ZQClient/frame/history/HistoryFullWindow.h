#pragma once

#include "ZQClient/ui/windows/SheetWindow.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/ListBox.h"

// The whole history as a sheet over the main window. A click on a card plays it and ends the sheet.
class CHistoryFullWindow : public CSheetWindow {
public:
    std::wstring GetSkinFile() const override { return L"HistoryFullUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"HistoryFullWindow"; }

protected:
    void InitWindow() override;
    void Place(const ui::UiRect& below) override;
    void OnOpened() override;
    void OnCloseWish() override;

private:
    void LoadHistoryData();
    void ShowCardsInView();
    void ClearHistory();

    ui::Button* clear_all_ = nullptr;
    ui::ListBox* client_ = nullptr; // none when the skin lacks something
};
