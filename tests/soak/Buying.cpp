#include "tests/soak/Checks.h"
#include "tests/soak/Steps.h"

#include "tests/e2e/Pages.h"
#include "tests/e2e/Shopping.h"
#include "utility/String.h"

using e2e::WaitUntil;

namespace soak {

namespace {

struct Account {
    const char* email;
    const char* password;
};
constexpr Account kAccounts[] = {{"mira@example.org", "lantern7"}, {"tor@example.org", "ropes777"}};

void Fill(Run& run, const char* edit, const std::string& text)
{
    Expect(run.Click(edit), std::string("there is no ") + edit);
    run.viewer.screen.Key("Control+a");
    run.viewer.screen.Type(utility::string::s2ws(text));
}

// In the window that asks for it.
void SignIn(Run& run, const Account& account)
{
    run.Say(std::string("sign in as ") + account.email);
    Expect(static_cast<bool>(run.Seen("password_edit", 30000)), "nobody is asked to sign in");
    Pause(600); // it may have come by itself
    Fill(run, "login_email_edit", account.email);
    Fill(run, "password_edit", account.password);
    run.viewer.screen.Key("Return");
    Expect(WaitUntil([&] { return !run.Seen("password_edit"); }, 30000), "the sign-in does not end");
}

// The order whose code shows after a click on Pay; empty when none comes, as money is on its way.
std::string AskForCode(Run& run)
{
    const std::int64_t now = Now();
    if (run.Seen("qr_image"))
        run.viewer.screen.Key("Escape");
    if (!run.Seen("pay_btn"))
        e2e::AskForPurchase(run.viewer);
    const auto shows = [&] {
        run.Click("pay_btn", 3000);
        if (run.Seen("password_edit", 1000))
            SignIn(run, kAccounts[0]);
        return static_cast<bool>(run.Seen("qr_image", 3000));
    };
    if (!WaitUntil(shows, 12000))
        return {};
    const boost::json::object known = run.Known();
    std::string last;
    for (const auto& [number, order] : known.at("orders").as_object())
        if (TimeOf(order, "made") > now)
            last = number;
    return last;
}

void CloseCode(Run& run, const Account&)
{
    run.Say("close the code");
    run.viewer.screen.Key("Escape");
}

// The client hears of it when it asks for the payment.
void EndSignIn(Run& run, const Account& account, const Account& next)
{
    run.Say("the sign-in ends");
    run.viewer.service.Control("sign-out", std::string(R"({"email": ")") + account.email + "\"}");
    SignIn(run, next);
}

void SignInAgain(Run& run, const Account& account)
{
    EndSignIn(run, account, account);
}

// Who could pay for somebody else.
void LeaveToAnother(Run& run, const Account& account)
{
    EndSignIn(run, account, kAccounts[account.email == kAccounts[0].email]);
    Expect(WaitUntil([&] { return !run.Seen("qr_image"); }, 1500), "the next viewer gets the code of the one before");
}

void Kill(Run& run, const Account&)
{
    run.Say("kill the client");
    run.client.reset();
    run.StartClient();
}

void Translate(Run& run, const Account&)
{
    CloseWindows(run);
    SpeakLanguage(run, "ar");
}

} // namespace

// A code shows, something comes between, the phone pays before or after that, and the viewer asks to pay once more.
void BuyWithInterruption(Run& run, Dice& dice)
{
    void (*const interrupt)(Run & run, const Account& account) =
        dice.Pick({CloseCode, SignInAgain, SignInAgain, LeaveToAnother, Kill, Translate});
    const std::string late = dice.Pick({"", "&late=20", "&late=40"});
    const bool pays_before = dice.Below(2) == 0;
    const std::string order = AskForCode(run);
    if (order.empty())
        return;
    const auto pay = [&] {
        run.Say("pay " + order + late);
        run.viewer.OpenOnPhone(run.viewer.service.Address() + "/pc-pay-portlet?orderSn=" + order + late);
    };
    const boost::json::object known = run.Known();
    const std::string user = serialize(known.at("orders").at(order).at("user"));
    const bool is_first = known.at("users").at(user).at("email") == kAccounts[0].email;
    if (pays_before)
        pay();
    interrupt(run, kAccounts[is_first ? 0 : 1]);
    if (!pays_before)
        pay();
    Pause(10000);
    AskForCode(run);
    CheckOrders(run);
}

} // namespace soak
