#pragma once

#include <functional>
#include <gio/gio.h>
#include <string>
#include <vector>

#include "platform/window/Types.h"

// Reads and works another program as a screen reader does: over the accessibility bus of the test's desktop. The
// program that is read runs in a process of its own.
//
//     desktop::ScreenReader reader;
//     reader.Find("searchbtn").Press();
//     CHECK(reader.Find("title").Text() == "Results");
namespace desktop {

// A control, or none. None answers everything with nothing, and so does one that has gone.
class Element {
public:
    Element() = default;
    Element(std::string program, std::string path) : program_(std::move(program)), path_(std::move(path)) {}

    explicit operator bool() const { return !path_.empty(); }
    bool operator==(const Element&) const = default;

    std::string Id() const; // its name in the layout, or the class of a window
    std::string Name() const;
    std::string Role() const; // "push button", "check box", "text" ...
    std::string Description() const;
    std::string Text() const;
    double Value() const;
    bool Has(const std::string& state) const; // "focused", "checked", "enabled", "showing" ...
    RECT Place() const;                       // on the screen
    std::vector<Element> Children() const;
    Element Parent() const;
    Element Window() const; // that it is in
    Element Selected() const;

    std::vector<std::string> Actions() const;
    bool Do(const std::string& action);
    bool Press() { return Do("press"); }
    bool SetText(const std::string& text);
    bool SetValue(double value);
    bool TakeFocus();

    // The controls below this one with that name in their layout.
    std::vector<Element> FindAll(const std::string& name) const;
    // Those that are in sight.
    std::vector<Element> FindShowing() const;
    // The one that has the keyboard.
    Element FindFocused() const;

private:
    std::vector<Element> FindWith(int state) const;

    std::string program_;
    std::string path_;
};

class ScreenReader {
public:
    // The control with that name in its layout, in any window of any program; waits until there is one that is visible,
    // if only by scrolling.
    Element Find(const std::string& name, int milliseconds = 20000) const;
    // The same, at once, hidden or not.
    Element FindNow(const std::string& name) const;
    std::vector<Element> Windows() const;
    // What the keyboard has reached.
    Element Focused() const;
    // Every control on a line of its own, for a test that fails.
    std::string Tree() const;
};

// What a screen reader is told without asking, from the moment on in which this is made. Programs know of it for as
// long as it lives.
class Listener {
public:
    Listener();
    ~Listener();
    Listener(const Listener&) = delete;
    Listener& operator=(const Listener&) = delete;

    // A notification with such words.
    bool Hears(const std::string& words, int milliseconds = 20000);
    // That a control has a state from now on, or no longer.
    bool Hears(const Element& element, const std::string& state, bool holds, int milliseconds = 20000);
    bool HearsNewName(const Element& element, int milliseconds = 20000);

private:
    struct Change {
        Element element;
        std::string state;
        bool holds;
        std::string words; // of a notification that shows
    };
    bool Wait(const std::function<bool(const Change&)>& wanted, int milliseconds);

    std::vector<Change> changes_;
    GDBusConnection* bus_;
    GMainContext* context_;
    guint subscription_ = 0;
};

} // namespace desktop
