#pragma once

#include "ZQClient/core/Language.h"
#include "ZQClient/ui/windows/DropDownWindow.h"

namespace ui {
class ListBox;
}

// The languages to choose from. A choice starts the client again, in that language.
class CLanguageTipWindow : public CDropDownWindow {
public:
    CLanguageTipWindow() { linger_ = 1000; }

    std::wstring GetSkinFile() const override { return L"LanguageTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"LanguageTipWindow"; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void OnLanguageItemClicked(const lang::Language& language);

    ui::ListBox* list_ = nullptr;
    ui::Control* current_ = nullptr;
};

// The language that the client runs in; an empty row when the table does not know it.
lang::Language GetCurrentLanguage();
