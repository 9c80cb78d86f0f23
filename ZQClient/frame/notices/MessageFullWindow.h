#pragma once

#include "ZQClient/frame/browse/PagedList.h"
#include "ZQClient/frame/notices/MessageList.h"
#include "ZQClient/ui/windows/SheetWindow.h"

// All messages of the viewer; the next page comes when the list is scrolled to its end.
class CMessageFullWindow : public CSheetWindow {
public:
    std::wstring GetSkinFile() const override { return L"MessageFullUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"MessageFullWindow"; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void LoadMoreAtEnd();
    void LoadNextPage();
    void LoadUserMessages(const login::UserMessagePage& page);
    void Append(const wchar_t* class_name);

    CMessageList messages_;
    CPages<login::UserMessage> pages_;
};
