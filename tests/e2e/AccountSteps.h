/*
 * Steps that poll the client's controls until something holds or the patience runs out. Those that
 * return a bool leave the verdict to the caller's CHECK or REQUIRE; the void ones use REQUIRE
 * themselves and so end the case when they fail. Inside WaitUntil a control is looked up with no
 * patience of its own, so that only the outer wait counts.
 */
#pragma once

#include <string>

#include <boost/json.hpp>
#include <doctest/doctest.h>

#include "tests/e2e/Viewer.h"
#include "utility/String.h"

// What a viewer does around their account. Each step waits until it can be done.
namespace e2e {

inline constexpr int kPatience = 30000; // milliseconds

inline bool Comes(Viewer& viewer, const std::string& control)
{
    return static_cast<bool>(viewer.reader.Find(control, kPatience));
}

// True at once for a control that has not come yet, so first make sure that it was there.
inline bool Goes(Viewer& viewer, const std::string& control)
{
    return WaitUntil([&] { return !viewer.reader.Find(control, 0); }, kPatience);
}

// A part of the text is enough. The control is looked up anew each time and may appear during the
// wait.
inline bool Says(Viewer& viewer, const std::string& control, const std::string& words)
{
    return WaitUntil([&] { return viewer.reader.Find(control, 0).Text().find(words) != std::string::npos; }, kPatience);
}

inline void Use(Viewer& viewer, const std::string& control)
{
    // Names the control in a failure, whose line would otherwise point only to this helper.
    CAPTURE(control);
    REQUIRE(WaitUntil([&] { return viewer.reader.Find(control, 0).Has("enabled"); }, kPatience));
    REQUIRE(viewer.Click(control));
}

// Into the field that has the keyboard by itself, in place of what it holds.
inline void TypeInto(Viewer& viewer, const std::string& edit, const std::string& text, const std::string& key)
{
    CAPTURE(edit);
    // Waits for the focus and never sets it, so a form that puts the keyboard elsewhere fails
    // here.
    REQUIRE(WaitUntil([&] { return viewer.reader.Find(edit, 0).Has("focused"); }, kPatience));
    viewer.screen.Key("Control+a");
    viewer.screen.Type(utility::string::s2ws(text));
    viewer.screen.Key(key);
}

inline std::string CodeSentTo(Viewer& viewer, const std::string& whom)
{
    // The address goes into the JSON as it is, so it must not contain quotes or backslashes.
    const std::string answer = viewer.service.Control("code", R"({"to": ")" + whom + "\"}");
    return boost::json::value_to<std::string>(boost::json::parse(answer).at("code"));
}

// The top bar's button takes clicks once the first page is there.
inline void WaitForFirstPage(Viewer& viewer)
{
    REQUIRE(viewer.MainWindow(kPatience));
    REQUIRE(Comes(viewer, "poster"));
}

inline bool IsSignedIn(Viewer& viewer)
{
    return viewer.reader.Find("main_login_btn", 0).Name() == "Account";
}

// Three waits in a row, so up to 90 seconds. The login pages have to be gone too, or they could
// take the next click.
inline bool GetsSignedIn(Viewer& viewer)
{
    return WaitUntil([&] { return IsSignedIn(viewer); }, kPatience) && Goes(viewer, "login_btn") &&
           Goes(viewer, "quick_login_login_btn");
}

inline void OpenUserCard(Viewer& viewer)
{
    const RECT button = viewer.reader.Find("main_login_btn").Place();
    // The card opens on hovering. Moving away first makes the pointer enter the button even if it
    // was resting there.
    viewer.screen.MoveMouse({button.left - 200, button.bottom + 400});
    viewer.screen.MoveMouse({button.left + 16, button.top + 16});
    REQUIRE(Comes(viewer, "tip_logout"));
}

inline void SignOut(Viewer& viewer)
{
    OpenUserCard(viewer);
    Use(viewer, "tip_logout");
}

inline void SignInByKeyboard(Viewer& viewer, const std::string& email, const std::string& password)
{
    // Tab has to lead to the password, since the next step waits for the focus there.
    TypeInto(viewer, "login_email_edit", email, "Tab");
    TypeInto(viewer, "password_edit", password, "Return");
}

} // namespace e2e
