/*
 * Plays a viewer against a real client by keyboard and mouse, while the service is told to lose,
 * delay or refuse single answers. The cases go through registering and signing in by password, by
 * the code on the screen and by one click, and through answers that come too late. A fault has to
 * be set before the step that sends the request, or the step meets a healthy service. The viewer
 * is made before the client and so outlives it, which lets a second client start with what the
 * first one stored. Passwords, codes and tokens gathered on the way are looked for in the logs at
 * the end.
 */
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

namespace {

// Read from the client's own database instead of its windows, so it tells what is stored at this
// moment. A token has to be fetched again after each step that may replace it.
login::SavedUserInfo LastViewer()
{
    login::SavedUserInfo user;
    CLocalData(utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db").LoadQuickLoginUser(user);
    return user;
}

std::string AllLogs()
{
    std::ostringstream text;
    // The order of a directory_iterator is unspecified, so lines are in sequence only within one
    // file. The temporary ifstream lives until the end of the whole expression, long enough for
    // its buffer to be read out.
    for (const auto& file : std::filesystem::directory_iterator(utility::fs::FileSystem::get_log_dir()))
        text << std::string(std::istreambuf_iterator<char>(std::ifstream(file.path()).rdbuf()), {});
    return text.str();
}

// The line that was written last tells that the others are there too.
void CheckLogsKeep(const std::vector<std::string>& secrets, const std::string& last_line)
{
    // The logs are read anew at each try, for up to a minute, as the client may still be writing.
    REQUIRE(WaitUntil([&] { return AllLogs().find(last_line) != std::string::npos; }, 60000));
    // One copy serves for all the secrets, taken only after the last line was seen.
    const std::string logs = AllLogs();
    // A hit passes only behind a dot or a digit: 482913 is let through in 01.482913 and in
    // 01.7482913, but not after a blank or a quote. Going on from at + 1 also finds hits that
    // overlap.
    for (const std::string& secret : secrets) {
        // Something shorter would turn up in the logs by chance, and an empty token, which was
        // never stored, would match everywhere.
        REQUIRE(secret.size() >= 6);
        // A code of six digits may also be the fraction of a second in a line's time.
        for (std::size_t at = logs.find(secret); at != std::string::npos; at = logs.find(secret, at + 1))
            CHECK_MESSAGE((logs[at - 1] == '.' || std::isdigit(logs[at - 1])), logs.substr(at - 60, 120));
    }
}

} // namespace

TEST_CASE("A viewer registers, signs out and signs in again by keyboard; that lasts over a kill")
{
    Viewer viewer;
    // The first is the new account's password, the second a wrong one for signing in. Both are
    // used by index below, so codes and tokens are only added behind them.
    std::vector<std::string> secrets{"quiet ferry 7", "not this one"};
    {
        // The block ends this client before the next one starts, while the viewer and what was
        // stored stay.
        Client client;
        WaitForFirstPage(viewer);
        Use(viewer, "main_login_btn");
        Use(viewer, "create_account");
        TypeInto(viewer, "create_account_email_edit", "ida.example.org", "Return");
        CHECK(Says(viewer, "verify_warning_tip", "Not an e-mail address"));
        // This address is well formed but taken, which shows only once the password is long
        // enough: seven characters are refused, thirteen pass.
        TypeInto(viewer, "create_account_email_edit", "tor@example.org", "Tab");
        TypeInto(viewer, "new_passwd_edit", "seven 7", "Return");
        CHECK(Says(viewer, "verify_warning_tip", "Too short"));
        TypeInto(viewer, "new_passwd_edit", secrets[0], "Return");
        CHECK(Says(viewer, "verify_warning_tip", "has an account"));

        // Refused without a reason, there is no code to wait for.
        viewer.service.Spoil(R"({"path": "/user/auth/pc/register/captcha/send", "times": 1,
                                 "body": "{\"code\": \"B0001\", \"msg\": \"\"}"})");
        // A blank that was copied along is no part of the address, nor of the code.
        TypeInto(viewer, "create_account_email_edit", "ida@example.org ", "Return");
        // The spoiled answer has an empty msg, so these words are the client's own.
        CHECK(Says(viewer, "verify_warning_tip", "did not work"));
        // A second click sends no second code.
        viewer.service.Spoil(R"({"path": "/user/auth/pc/register/check", "times": 1, "delay": 1000})");
        // The first Return sends the form again as it stands. The check is held back for a second,
        // so the second Return falls into the time when the first is still under way.
        viewer.screen.Key("Return");
        viewer.screen.Key("Return");
        TypeInto(viewer, "verify_code_edit", "1", "Return");
        // One is the refused request, the other comes from the two Returns together. The code's
        // field has had the keyboard by now, so the sending is over.
        CHECK(viewer.service.CountRequests("/user/auth/pc/register/captcha/send") == 2);
        CHECK(Says(viewer, "verify_warning_tip", "code is wrong"));
        secrets.push_back(CodeSentTo(viewer, "ida@example.org"));
        // 482913 is typed as "482 913 ". The copy keeps the secret itself without blanks, as the
        // logs are searched for it.
        const std::string read_aloud = std::string(secrets.back()).insert(3, " ") + " ";
        TypeInto(viewer, "verify_code_edit", read_aloud, "Return");
        REQUIRE(GetsSignedIn(viewer));
        secrets.push_back(LastViewer().token);

        SignOut(viewer);
        CHECK(Says(viewer, "quick_login_account", "ida@example.org"));
        // Signing out keeps a user for the one click, and the token stored with it may differ from
        // the one before.
        secrets.push_back(LastViewer().token);
        REQUIRE(Goes(viewer, "tip")); // the page behind it has loaded, and its toast has left the keyboard alone
        viewer.screen.Key("Tab");
        viewer.screen.Key("Return"); // another account
        viewer.service.Spoil(R"({"path": "/user/auth/pc/login", "times": 1, "part": 0})");
        SignInByKeyboard(viewer, "ida@example.org", secrets[1]);
        REQUIRE(viewer.service.WaitForRequest("/user/auth/pc/login"));
        // The answer was lost, but the address stays, so that only the password has to be typed
        // again.
        CHECK(viewer.reader.Find("login_email_edit").Text() == "ida@example.org");
        TypeInto(viewer, "password_edit", secrets[0], "Return");
        REQUIRE(GetsSignedIn(viewer));
        secrets.push_back(LastViewer().token);
        CheckLogsKeep(secrets, "CLoginWindow::OnLoginResponse response 00000");
        // Killed, the client can't save anything on its way out: what the next one finds had been
        // stored before.
        client.Kill();
    }
    // A service that stumbles at the start signs nobody out, and leaves no empty window.
    viewer.service.Spoil(R"([{"path": "/auth/pc/refreshToken", "times": 1, "code": "B0001"},
                             {"path": "/home/pc/navigationBar", "times": 1, "status": 502, "body": "<html>"},
                             {"path": "/auth/pc/userInfo", "times": 1, "part": 0},
                             {"path": "/auth/pc/userInfo", "times": 1, "code": "B0001"}])");
    // Started after the faults are set, so that its first requests meet them. There are two for
    // userInfo, one lost and one refused, so the client has to ask more than twice.
    Client client;
    WaitForFirstPage(viewer);
    REQUIRE(GetsSignedIn(viewer));
    CHECK(LastViewer().account == "ida@example.org");
}

TEST_CASE("The code on the screen signs in, also after it has expired; one click does the next time")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    viewer.service.Spoil(R"({"path": "/user/pc/qrcode/info", "times": 1, "part": 0})");
    Use(viewer, "main_login_btn");
    // The button is there because the first request for a code got no answer.
    Use(viewer, "login_qr_retry");
    const std::string expired = viewer.ReadQrCode();
    REQUIRE(expired.starts_with("https://"));
    viewer.service.Spoil(R"({"path": "/user/pc/qrcode/state", "times": 1, "code": "A0412"})");
    std::string address;
    // Each reading is assigned before it is compared, so address holds the new code when the wait
    // ends.
    REQUIRE(WaitUntil([&] { return (address = viewer.ReadQrCode()) != expired; }, kPatience));
    REQUIRE(viewer.ScanQrCode("&email=tor@example.org"));
    REQUIRE(GetsSignedIn(viewer));
    const std::string token = LastViewer().token;

    SignOut(viewer);
    CHECK(Says(viewer, "quick_login_name", "Tor Aske"));
    Use(viewer, "quick_login_login_btn");
    REQUIRE(GetsSignedIn(viewer));
    OpenUserCard(viewer);
    CHECK(viewer.reader.Find("tip_nick_name").Text() == "Tor Aske");
    // Of the code's address only what follows the first = is secret. The two tokens are those from
    // before and after the one click.
    CheckLogsKeep({address.substr(address.find('=') + 1), token, LastViewer().token}, "login use token response 00000");

    // Without an answer the click can be repeated. Refused, only the password is left to type; when it was for the
    // token, the next time, too.
    Use(viewer, "tip_logout");
    // Each entry serves one request, in this order: the first click gets no answer, the second is
    // refused but keeps the token, the third is refused because of the token.
    viewer.service.Spoil(R"([{"path": "/auth/pc/fastLogin", "times": 1, "part": 0},
                             {"path": "/auth/pc/fastLogin", "times": 1, "code": "A2000"},
                             {"path": "/auth/pc/fastLogin", "times": 1, "code": "A0230"}])");
    Use(viewer, "quick_login_login_btn");
    // The one click further up sent the first request, so the second is the one without an answer.
    // Only then is the next click a repetition.
    REQUIRE(viewer.service.WaitForRequest("/auth/pc/fastLogin", 2));
    Use(viewer, "quick_login_login_btn");
    REQUIRE(Says(viewer, "phone_num_edit", "41555027"));
    viewer.screen.Key("Escape");
    REQUIRE(Goes(viewer, "login_btn"));
    Use(viewer, "main_login_btn");
    Use(viewer, "quick_login_login_btn");
    CHECK(Says(viewer, "phone_num_edit", "41555027"));
    // No waiting is needed, since the password page has already shown its number. Without the way
    // back, the token is no longer offered.
    CHECK_FALSE(viewer.reader.Find("back_quick_login", 0));
    viewer.screen.Key("Escape");
    REQUIRE(Goes(viewer, "login_btn"));
    Use(viewer, "main_login_btn");
    // The window now opens with the password page at once; before, it took a click on the quick
    // login to get here.
    TypeInto(viewer, "phone_num_edit", "41555027", "Tab");
    TypeInto(viewer, "password_edit", "ropes777", "Return");
    CHECK(GetsSignedIn(viewer));
}

TEST_CASE("Who turns to another account while the service is silent is not signed in by its late answer")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    // doctest runs the whole case once for each SUBCASE, with a new viewer and client. Here the
    // sign-in itself is late; in the other it is answered after 7 seconds, and then the question
    // whose account it is hangs for another 9.5.
    SUBCASE("to the password")
    {
        viewer.service.Spoil(R"({"path": "/user/auth/pc/login", "times": 1, "delay": 12000})");
    }
    SUBCASE("to whose it is")
    {
        viewer.service.Spoil(R"([{"path": "/user/auth/pc/login", "times": 1, "delay": 7000},
                                 {"path": "/auth/pc/userInfo", "times": 1, "delay": 9500}])");
    }
    Use(viewer, "main_login_btn");
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(Says(viewer, "login_failed_tip", "No connection"));
    Use(viewer, "login_email_edit");
    TypeInto(viewer, "login_email_edit", "tor@example.org", "Tab");
    // This wait has to run its full 8 seconds to pass. The other address is already typed, but its
    // password is not, so a sign-in now could only be Mira's.
    CHECK_FALSE(WaitUntil([&] { return IsSignedIn(viewer); }, 8000)); // the answer comes meanwhile
    TypeInto(viewer, "password_edit", "ropes777", "Return");
    REQUIRE(GetsSignedIn(viewer));
    OpenUserCard(viewer);
    CHECK(viewer.reader.Find("tip_nick_name").Text() == "Tor Aske");
}
