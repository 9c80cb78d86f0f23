/*
 * Checks how windows behave when the service answers late, wrongly or not at all. A Form opens a
 * window and works its controls by name; the functions that return one bring a window to the point
 * just before a certain request, some of them going on from where another stopped. How the service
 * answers is set through its "weather", and its list of requests shows what was really asked. Both
 * outlast a single window, so they are cleared before a count and after a test that would
 * otherwise spoil the next.
 */
#include <doctest/doctest.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/frame/account/LoginWindow.h"
#include "ZQClient/frame/account/RegisterWindow.h"
#include "ZQClient/frame/settings/SettingsWindow.h"
#include "ZQClient/frame/vip/VipMembershipCodeWindow.h"
#include "tests/cards/CardPage.h"
#include "tests/support/FakeViewer.h"
#include "uikit/controls/RichEdit.h"

namespace {

constexpr char kAddress[] = "mira@example.org";
constexpr char kNewAddress[] = "una@example.org";

// A window that asks the service something when its main button is clicked.
struct Form {
    // A window that does not open ends the test here, so whoever gets a new Form starts with an
    // open window.
    Form(CardPage& page, CDialogWindow* form) : page(page), window(form)
    {
        REQUIRE(form->Open(page.window->GetHWND()));
    }

    // The window must have a control of this name, because the pointer that is found is
    // dereferenced as it is.
    ui::Control& operator[](const wchar_t* name) const { return *window->FindControl(name); }
    void Fill(const wchar_t* edit, const std::string& text) const
    {
        // The cast is to a reference, so a name that belongs to another kind of control throws
        // instead of being passed over.
        dynamic_cast<ui::RichEdit&>((*this)[edit]).SetUTF8Text(text);
    }
    void FillInCodeFor(const std::string& address) const // which was sent
    {
        const std::string answer = page.service.Control("POST", "code", R"({"to": ")" + address + "\"}");
        // The key with its quotes and colon is eight characters long and the code six: from
        // "code":"482913" this takes 482913.
        Fill(L"verify_code_edit", answer.substr(answer.find("\"code\":\"") + 8, 6));
    }
    // That next becomes visible is the sign that the answer has come and the window has moved on.
    // If it never does, the test ends here, so later steps can count on the new page.
    void Pass(const wchar_t* button, const wchar_t* next) const
    {
        (*this)[button].Activate();
        REQUIRE(desktop::WaitUntil([&] { return (*this)[next].IsVisible(); }));
    }

    // Only borrowed, so a Form must not outlive the page it was opened on.
    CardPage& page;
    ui::Ref<CDialogWindow> window;
};

// The search goes on one character after the last match, so overlapping matches count as well:
// "aa" is found twice in "aaa".
std::size_t CountOf(const std::string& word, const std::string& text)
{
    std::size_t count = 0;
    for (std::size_t at = text.find(word); at != std::string::npos; at = text.find(word, at + 1))
        ++count;
    return count;
}

// Ends with the code typed in and verify_btn not yet pressed. The text in intro_tip is awaited
// first, as the sign that the window is ready and a code for the address can be fetched.
Form CodeForPassword(CardPage& page)
{
    auto* window = new CResetPasswdWindow;
    window->SetAccountInfo({.type = AccountRecord::Email, .account = kAddress});
    Form form(page, window);
    REQUIRE(desktop::WaitUntil([&] { return !dynamic_cast<ui::Label&>(form[L"intro_tip"]).GetText().empty(); }));
    form.FillInCodeFor(kAddress);
    return form;
}

// Goes one step beyond CodeForPassword: the code has been accepted, which brings up commit_btn,
// and the new password is typed but not yet sent.
Form NewPassword(CardPage& page)
{
    Form form = CodeForPassword(page);
    form.Pass(L"verify_btn", L"commit_btn");
    form.Fill(L"new_passwd_edit", "lantern7");
    return form;
}

// Stops before verify_btn is pressed. Two rows of the table below start here, because one press
// leads both to the check of the address and to the sending of the code.
Form NewAddress(CardPage& page)
{
    Form form(page, new CRegisterWindow);
    form.Fill(L"create_account_email_edit", kNewAddress);
    form.Fill(L"new_passwd_edit", "quiet ferry 7");
    return form;
}

// The code can be fetched only after Pass, since pressing verify_btn is what makes the service
// send one. The password typed by NewAddress is still in the window when commit_btn is pressed.
Form CodeForAccount(CardPage& page)
{
    Form form = NewAddress(page);
    form.Pass(L"verify_btn", L"commit_btn");
    form.FillInCodeFor(kNewAddress);
    return form;
}

Form MembershipCode(CardPage& page)
{
    Form form(page, new CZimZimVIPMembershipCodeWindow);
    form.Fill(L"code_edit", "VEMO-30-SLOW");
    return form;
}

} // namespace

TEST_CASE(
    "A button that has asked the service is off until the answer, whatever that is, and can then be pressed again")
{
    // In each row, open brings a window to the point where button sends a request to path. The
    // edit is the one typed into while that request runs, to see that a changed text does not turn
    // the button on too early.
    const struct {
        std::string name;
        Form (*open)(CardPage& page);
        const wchar_t* button;
        const wchar_t* edit;
        const char* path;
    } forms[] = {
        {"the code for a password", CodeForPassword, L"verify_btn", L"verify_code_edit",
         "/user/auth/pc/forgot/captcha/check"},
        {"a new password", NewPassword, L"commit_btn", L"new_passwd_edit", "/user/auth/pc/pwd/reset"},
        {"the check of an address", NewAddress, L"verify_btn", L"create_account_email_edit",
         "/user/auth/pc/register/check"},
        {"the code for an address", NewAddress, L"verify_btn", L"create_account_email_edit",
         "/user/auth/pc/register/captcha/send"},
        {"a new account", CodeForAccount, L"commit_btn", L"verify_code_edit", "/user/auth/pc/registerAndLogin"},
        {"a membership code", MembershipCode, L"redeem_btn", L"code_edit", "/user/pc/vipcode/submitVipCode"},
    };
    CardPage::Run([&](CardPage& page) {
        for (const auto& row : forms) {
            CAPTURE(row.name);
            // This comes before the window opens, because opening may itself ask the service and
            // must not meet a rule left over from the row before.
            page.service.Control("DELETE", "weather");
            const Form form = row.open(page);
            ui::Control& button = form[row.button];
            const auto count_requests = [&] {
                const std::string asked = page.service.Control("GET", std::string("requests?path=") + row.path);
                return CountOf("\"path\"", asked);
            };
            // Forgets what was asked on the way here, so that the counts of 1 and 2 below come
            // from the presses of this row alone.
            page.service.Control("DELETE", "requests");
            std::string rules;
            // Builds a list of three rules, each good for one request, so the three presses below
            // meet them in turn: a first answer after 400 ms, an error code after 1500 ms, and a
            // last one after 400 ms. The opening bracket is written while rules is still empty, a
            // comma before each later rule, and the closing bracket when the list is sent.
            for (const char* answer :
                 {R"("delay": 400, "part": 0)", R"("delay": 1500, "code": "B0001")", R"("delay": 400)"})
                rules += std::string(rules.empty() ? "[" : ",") + R"({"times": 1, "path": ")" + row.path + "\", " +
                         answer + "}";
            page.service.Control("POST", "weather", rules + "]");

            // Moves the focus by keyboard until it rests on the button, and gives up after 20
            // presses so that a button out of reach cannot hang the test.
            for (int tabs = 0; form.window->GetFocusControl() != &button && tabs < 20; ++tabs) {
                page.screen.Key("Tab");
                desktop::RunFor(50);
            }
            page.screen.Key("Return");
            REQUIRE(desktop::WaitUntil([&] { return !button.IsEnabled(); }));
            // The button is off at this moment; the count of 1 below shows that this second press
            // asked nothing.
            page.screen.Key("Return");
            REQUIRE(desktop::WaitUntil([&] { return button.IsEnabled(); }));
            CHECK(count_requests() == 1);

            desktop::RunFor(50);
            // No Tab goes before this press, so it also tests that the keyboard still reaches the
            // button after its time off.
            page.screen.Key("Return"); // without looking for it again
            REQUIRE(desktop::WaitUntil([&] { return !button.IsEnabled(); }));
            auto& edit = dynamic_cast<ui::RichEdit&>(form[row.edit]);
            edit.SetFocus();
            // Both a changed text and Return in the edit could set the form going again. This
            // answer takes 1500 ms, so it is still on its way when the button is looked at 200 ms
            // later.
            edit.SetText(edit.GetText() + L" ");
            page.screen.Key("Return");
            desktop::RunFor(200);
            CHECK(!button.IsEnabled());
            REQUIRE(desktop::WaitUntil([&] { return button.IsEnabled(); }));
            CHECK(count_requests() == 2);

            button.Activate();
            // Looked at without waiting, so Activate itself must have turned the button off.
            CHECK(!button.IsEnabled());
            form.window->End(CDialogWindow::Cancelled); // before the answer
        }
        page.service.Control("DELETE", "weather");
    });
}

TEST_CASE("The answer about a further code leaves what is typed meanwhile")
{
    CardPage::Run([](CardPage& page) {
        const Form form = NewAddress(page);
        form.Pass(L"verify_btn", L"commit_btn");
        const char* path = "/user/auth/pc/register/captcha/send";
        page.service.Control("POST", "weather", std::string(R"({"delay": 500, "path": ")") + path + "\"}");
        page.service.Control("DELETE", "requests");
        // Made visible by hand, which spares the test that wait.
        form[L"resend_code"].SetVisible(true); // a minute later
        form[L"resend_code"].Activate();
        form.Fill(L"verify_code_edit", "123");
        // Far longer than the 500 ms of the delay, so the answer has arrived before the text is
        // compared.
        desktop::RunFor(1500);
        CHECK(CountOf("\"path\"", page.service.Control("GET", std::string("requests?path=") + path)) == 1);
        CHECK(dynamic_cast<ui::RichEdit&>(form[L"verify_code_edit"]).GetText() == L"123");
        page.service.Control("DELETE", "weather");
    });
}

TEST_CASE("Who signs in is told whose fault it was that nobody knows who they are")
{
    const struct {
        std::string answer;
        std::wstring words;
    } rows[] = {{"", L"No connection"}, {"<html>Bad gateway", L"That did not work"}};
    CardPage::Run([&](CardPage& page) {
        const Form form(page, new CLoginWindow);
        for (auto [answer, words] : rows) {
            // The event is sent by hand, so no service takes part. The label is read straight
            // afterwards, which means the window has to deal with the event before Notify returns.
            CEventBus::Instance().Notify(EVENT_ID_USER_INFO_UPDATED, &answer);
            CHECK(dynamic_cast<ui::Label&>(form[L"login_failed_tip"]).GetText().starts_with(words));
        }
    });
}

TEST_CASE("That the sign-in has ended is not said to whoever has signed in again")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer::Get().SignIn(page.service);
        const Form form = MembershipCode(page);
        const auto& error = dynamic_cast<ui::Label&>(form[L"edit_err_tip"]);
        page.service.Control("POST", "weather", R"({"path": "/user/pc/vipcode/submitVipCode", "code": "A0230"})");
        form[L"redeem_btn"].Activate();
        REQUIRE(desktop::WaitUntil([&] { return error.GetText().starts_with(L"Your sign-in has ended"); }));
        const login::UserInfo nobody;
        const login::UserInfo viewer{.userId = 7};
        // The viewer first goes and then comes back. The check at the top of the loop therefore
        // runs once before anything changes and once after the sign-out, which must leave the
        // message alone; only the sign-in may clear it, and that is checked after the loop.
        for (auto [before, now] : {std::pair(&viewer, &nobody), std::pair(&nobody, &viewer)}) {
            CHECK(!error.GetText().empty());
            ViewerChange change{*before, *now};
            CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
        }
        CHECK(error.GetText().empty());
        page.service.Control("DELETE", "weather");
        FakeViewer::Get().token = "";
    });
}

TEST_CASE("A switch of hidden content whose state is unknown can be clicked, which asks for it again")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(page.service);
        // Two ways for the first question to go wrong. The rule holds for one request, so the
        // question asked by the click gets a proper answer.
        for (const std::string effect : {R"("code": "B0001")", R"("part": 0)"}) {
            CAPTURE(effect);
            page.service.Control("POST", "weather",
                                 R"({"times": 1, "delay": 300, "path": "/user/pc/shield/getInfo", )" + effect + "}");
            auto* window = new CSettingsWindow;
            REQUIRE(window->Open(page.window->GetHWND()));
            window->Refresh(false);
            auto& hides = dynamic_cast<ui::CheckBox&>(*window->FindControl(L"block_lgbt"));
            // In the first round the spoilt answer leaves the state unknown, yet the switch comes
            // on and the click asks again. In the second the state is known, so the click changes
            // it, and the lines after the loop wait for that answer.
            for (int question = 0; question < 2; ++question) {
                CHECK(!hides.IsEnabled());
                REQUIRE(desktop::WaitUntil([&] { return hides.IsEnabled(); }));
                hides.Activate(); // the second one is a change, and waits for its own answer
            }
            CHECK(!hides.IsEnabled());
            REQUIRE(desktop::WaitUntil([&] { return hides.IsEnabled(); }));
            CHECK(window->FindControl(L"block_sex")->IsEnabled());
            window->End(CDialogWindow::Cancelled);
        }
        viewer.token = "";
    });
}
