#pragma once

#include <optional>

#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/account/ServiceModuleWindow.h"
#include "uikit/controls/Label.h"

// What the viewer signs in with, and the way to another password.
class CAccountMgrWindow : public CServiceModuleWindow {
public:
    using CServiceModuleWindow::CServiceModuleWindow;

    std::wstring GetSkinFile() const override { return L"AccountMgrUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"AccountMgrWindow"; }

protected:
    void InitWindow() override;

    void Ask(const std::string& token, CPageLoad::Answer on_answer) override;
    bool Fill(const std::string& answer) override;
    void Clear() override { account_.reset(); }
    bool IsEmpty() const override { return !account_; }
    void ShowContent() override;

private:
    void ChangePassword();
    static void OnPasswordChanged(std::uint64_t user_id);

    std::optional<login::AccountInfo> account_;
    ui::Label* email_ = nullptr;
    ui::Label* phone_ = nullptr;
    ui::Control* change_password_ = nullptr;
};
