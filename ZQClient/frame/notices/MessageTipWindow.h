#pragma once

#include "ZQClient/frame/notices/MessageList.h"
#include "ZQClient/ui/windows/DropDownWindow.h"

// The viewer's newest messages, under the message button.
class CMessageTipWindow : public CDropDownWindow {
public:
    void RequestUserMessages();

    std::wstring GetSkinFile() const override { return L"MessageTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"MessageTipWindow"; }

protected:
    void InitWindow() override;

private:
    void LoadUserMessages(const CMessageList::Messages& messages);

    CMessageList messages_;
    bool is_complete_ = false; // the layout has all its controls
};
