/*
 * Takes one account through a forgotten password and then through a change on the account page,
 * each time with a code sent to its phone. The steps build on each other: the number typed at the
 * start receives both codes, and the password set first gives access to the page where the second
 * is set. After the change the viewer is signed out and only the new password counts.
 */
#include "tests/e2e/AccountSteps.h"

using namespace e2e;

TEST_CASE("A forgotten password is replaced by phone, and changed again on the account page")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    Use(viewer, "main_login_btn");
    Use(viewer, "phone_mode");
    REQUIRE(Says(viewer, "area_code_edit", "+"));
    viewer.screen.Key("Home"); // the plus stays in front, and for the zeros
    viewer.screen.Type(L"٠٠٣٥١");
    // The typed digits read 00351. The zeros stand for the plus, and the rest is turned into plain
    // digits.
    CHECK(Says(viewer, "area_code_edit", "+351"));
    viewer.screen.Key("Tab");
    TypeInto(viewer, "phone_num_edit", "900 000 000", "Tab");
    Use(viewer, "forgot_password");
    CHECK(Says(viewer, "login_failed_tip", "no such account"));
    // One number in three scripts, Persian, Arabic and full-width, which has to reach the service
    // as 912555018.
    TypeInto(viewer, "phone_num_edit", "۹۱۲ ٥٥٥ ０１８", "Tab");

    // Closed by the desktop, it leaves the login window usable.
    Use(viewer, "forgot_password");
    REQUIRE(Says(viewer, "intro_tip", "your phone"));
    viewer.screen.Key("Alt+F4");
    REQUIRE(Goes(viewer, "verify_code_edit"));

    viewer.service.Spoil(R"({"path": "/user/auth/pc/mobile/forgot/captcha/send", "times": 1, "part": 0})");
    Use(viewer, "forgot_password");
    CHECK(Says(viewer, "verify_warning_tip", "No connection"));
    // Only the first sending was spoiled, so this one brings the code without closing the window.
    Use(viewer, "resend_code");
    REQUIRE(Says(viewer, "intro_tip", "your phone"));
    // Copied codes bring a mark of direction and a hard blank along.
    TypeInto(viewer, "verify_code_edit", "\u200E" + CodeSentTo(viewer, "+351 912555018") + "\u00A0", "Return");
    TypeInto(viewer, "new_passwd_edit", "8 digits", "Return");
    TypeInto(viewer, "password_edit", "8 digits", "Return");
    REQUIRE(GetsSignedIn(viewer));

    Use(viewer, "main_login_btn");
    Use(viewer, "account_mgr");
    CHECK(Says(viewer, "account_email", "mira@example.org"));
    CHECK(Says(viewer, "account_phone", "+351 912555018"));
    Use(viewer, "change_password");
    REQUIRE(Says(viewer, "intro_tip", "your phone"));
    TypeInto(viewer, "verify_code_edit", CodeSentTo(viewer, "+351 912555018"), "Return");
    TypeInto(viewer, "new_passwd_edit", "lantern7", "Return");
    REQUIRE(Goes(viewer, "account_mgr"));
    CHECK_FALSE(IsSignedIn(viewer));

    // No click signs in with what the old password got.
    Use(viewer, "main_login_btn");
    TypeInto(viewer, "phone_num_edit", "912555018", "Tab");
    CHECK_FALSE(viewer.reader.Find("back_quick_login", 0));
    TypeInto(viewer, "password_edit", "lantern7", "Return");
    CHECK(GetsSignedIn(viewer));
}
