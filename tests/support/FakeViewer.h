#pragma once

#include <functional>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/login/SavedUserInfo.h"
#include "tests/support/StandIn.h"

// Somebody who may be signed in, and may be a member.
class FakeViewer : public CLoginInterface {
public:
    // Who sits at the client. One for the process: its threads outlive the test.
    static FakeViewer& Get()
    {
        static auto& viewer = *new FakeViewer;
        CInterfaceComponent::GetInstance().Register("login", &viewer);
        return viewer;
    }

    std::string token; // signed in while there is one
    std::uint64_t id = 7;
    bool is_vip = false;
    login::UserVipInfo vip;
    login::SavedUserInfo saved;     // who was here in the last run
    std::function<void()> on_login; // the login window was asked for
    int refusals = 0;               // that it was told of
    int questions = 0;              // for who it is

    // At the service too, so that it takes changes.
    void SignIn(const StandIn& service)
    {
        const std::string answer = service.Control("POST", "sign-in", R"({"email": "mira@example.org"})");
        const std::size_t begin = answer.find("\"token\":\"") + 9;
        token = answer.substr(begin, answer.find('"', begin) - begin);
    }

private:
    bool IsLoggedIn() override { return !token.empty(); }
    std::string GetToken() override { return token; }
    std::string GetStoredToken() override { return {}; }
    bool IsVip() override { return is_vip; }
    login::UserInfo GetUserInfo() override
    {
        return token.empty() ? login::UserInfo() : login::UserInfo{.userId = id, .userVipInfo = vip};
    }
    login::SavedUserInfo GetSavedUserInfo() override { return saved; }
    void RefreshUserInfo(bool, int) override { ++questions; }
    void OnRefused() override { ++refusals; }
    bool Login(HWND, CModalParentWindow*) override
    {
        if (on_login)
            on_login();
        return true;
    }
    void Logout(bool, bool) override {}
    bool IsUserInfoUnreachable() override { return false; }
    bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo&) override { return false; }
    void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo&) override {}
    bool CheckPlayDiscountQuota() override { return false; }
    void CountPlayDiscountShown() override {}
};
