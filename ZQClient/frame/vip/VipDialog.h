#pragma once

#include "ZQClient/ui/windows/DialogWindow.h"

// A window of the membership. By itself it is one that only asks: its button gives Accepted.
class CVipDialog : public CDialogWindow {
public:
    CVipDialog(std::wstring layout, std::wstring class_name, const wchar_t* accept_button = nullptr)
        : layout_(std::move(layout)), class_name_(std::move(class_name)), accept_button_(accept_button)
    {
    }

    std::wstring GetSkinFolder() const override { return L"main/vip"; }
    std::wstring GetSkinFile() const override { return layout_; }
    std::wstring GetWindowClassName() const override { return class_name_; }

protected:
    void InitWindow() override;
    // What is one viewer's own is no more to be seen then. The same one, signing in again, finds it as it was.
    void WhenSomebodyElseSignsIn(std::function<void()> action);
    // In place of the one before. The keyboard stays where it is.
    void ShowToast(const std::wstring& text_id, const std::wstring& text = {}, int milliseconds = -1);
    void RaiseToast(); // over a cover that has come since

private:
    std::wstring layout_;
    std::wstring class_name_;
    const wchar_t* accept_button_;
    std::uint64_t viewer_ = 0; // the last one who was signed in
    HWND toast_ = nullptr;
};

// ---- Those that only ask

// Accepted: the viewer stays in the purchase window.
struct CVipMinRetainPopWnd : CVipDialog {
    CVipMinRetainPopWnd() : CVipDialog(L"VipMinRetainPopWnd.xml", L"VipMinRetainPopWndClass", L"return_btn") {}
};

// Accepted: the viewer wants to renew the membership that has ended. It goes by itself after a while.
class CVipExpiredRetainBigWnd : public CVipDialog {
public:
    CVipExpiredRetainBigWnd() : CVipDialog(L"VipExpiredBigWnd.xml", L"VipExpiredRetainBigWndClass", L"open_vip_btn") {}

private:
    void OnOpened() override;
};

// Accepted: the subscription is to end.
class CZimZimVIPSubscriptionMsgBox : public CVipDialog {
public:
    CZimZimVIPSubscriptionMsgBox()
        : CVipDialog(L"VIPSubscriptionMgrMsgBoxUI.xml", L"VIPSubscriptionMgrMsgBoxWindowClass", L"confirm")
    {
    }

private:
    void InitWindow() override;
};
