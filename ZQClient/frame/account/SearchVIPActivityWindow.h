#pragma once

#include <string>

#include "ZQClient/ui/windows/DialogWindow.h"

// Says what came of asking for the days of membership that the uninstaller offers.
class CSearchVIPActivityWindow : public CDialogWindow {
public:
    enum class Status { Success, Received, Unknown }; // given now; given before; the service did not answer

    CSearchVIPActivityWindow(Status status, int days, const wchar_t* why_unknown)
        : status_(status), days_(days), why_unknown_(why_unknown)
    {
    }

    std::wstring GetSkinFolder() const override { return L"main/search"; }
    std::wstring GetSkinFile() const override { return L"SearchVIPActivityUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"SearchVIPActivityWindow"; }

protected:
    void InitWindow() override;
    void OnOpened() override;
    void OnCloseWish() override { OnOkClick(); }

private:
    void OnOkClick();

    Status status_;
    int days_;
    const wchar_t* why_unknown_; // a language id
    ui::Control* ok_btn_ = nullptr;
};
