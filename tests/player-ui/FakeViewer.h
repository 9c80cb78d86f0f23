/*
 * Answers the client's questions about who is signed in from two public fields that a test may
 * change at any time. Token, membership and being signed in are read afresh at each question, so a
 * change counts from the next one on. An empty token means that nobody is signed in, and clearing
 * it signs the viewer out.
 */
#pragma once

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/login/SavedUserInfo.h"
#include "tests/support/StandIn.h"

// Somebody who may be signed in, and may be a member.
class FakeViewer : public CLoginInterface {
public:
    std::string token;
    bool is_vip = false;

    // At the service too, so that it takes changes.
    void SignIn(const StandIn& service)
    {
        const std::string answer = service.Control("POST", "sign-in", R"({"email": "mira@example.org"})");
        // The searched text is nine characters long, so begin lands on the first character of the
        // token, which ends before the next quote.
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
        login::UserInfo user;
        user.userId = 7;
        return user;
    }
    login::SavedUserInfo GetSavedUserInfo() override { return {}; }
    void RefreshUserInfo(bool, int) override {}
    bool Login(HWND, CModalParentWindow*) override { return true; }
    void Logout(bool, bool) override {}
    bool IsUserInfoUnreachable() override { return false; }
    bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo&) override { return false; }
    void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo&) override {}
    bool CheckPlayDiscountQuota() override { return false; }
    void CountPlayDiscountShown() override {}
};
