#pragma once

#include "ZQClient/frame/notices/UpdatePackage.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "uikit/controls/Button.h"

// Offers a new version whose package is there. Accepted means that the package has started. A forced update can't be
// turned down.
class CUpdateWindow : public CDialogWindow {
public:
    static constexpr int PackageChanged = 2; // a result: it has lost its proof meanwhile

    // Without a reason the layout's own sentence stays.
    CUpdateWindow(std::wstring package_path, std::wstring reason, bool is_forced)
        : package_path_(std::move(package_path)), reason_(std::move(reason)), is_forced_(is_forced)
    {
    }

    std::wstring GetSkinFolder() const override { return L"main/update"; }
    std::wstring GetSkinFile() const override { return L"UpdateUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientUpdateUI"; }

protected:
    void InitWindow() override;
    void OnCloseWish() override;
    HWND GetCloseParent(HWND window) const override;

private:
    void OnUpdateClicked();
    void OnPackageStarted(update::Started result);
    void SetStarting(bool is_starting);

    const std::wstring package_path_;
    const std::wstring reason_;
    const bool is_forced_;
    bool is_starting_ = false;
    ui::Button* update_ = nullptr;
    ui::Button* cancel_update_ = nullptr;
};
