#pragma once

#include "ZQClient/ui/windows/DialogWindow.h"

// Says for two seconds that episodes were added. Accepted: the viewer wants to see the list.
class CPlayerDownloadStartedTipWindow : public CDialogWindow {
public:
    std::wstring GetSkinFile() const override { return L"DownloadStartedTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientDownloadStartedTipWindow"; }

protected:
    void InitWindow() override;
};
