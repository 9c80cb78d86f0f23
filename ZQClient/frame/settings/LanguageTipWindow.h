#pragma once

#include "ZQClient/core/Language.h"
#include "ZQClient/ui/windows/DropDownWindow.h"

// The languages to choose from. A choice starts the client again, in that language.
class CLanguageTipWindow : public CDropDownWindow {
public:
    CLanguageTipWindow() { linger_ = 1000; }

    std::wstring GetSkinFile() const override { return L"LanguageTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"LanguageTipWindow"; }

protected:
    void InitWindow() override;

private:
    void OnLanguageItemClicked(const lang::Language& language);
};

// The language that the client runs in; an empty row when the table does not know it.
lang::Language GetCurrentLanguage();
