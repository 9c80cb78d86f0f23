#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/window/Types.h"

using AtspiAccessible = struct _AtspiAccessible;

// Reads and works another program as a screen reader does: over the accessibility bus of the test's desktop. The
// program that is read runs in a process of its own.
//
//     desktop::ScreenReader reader;
//     reader.Find("searchbtn").Press();
//     CHECK(reader.Find("title").Text() == "Results");
namespace desktop {

// A control, or none. None answers everything with nothing.
class Element {
public:
    Element() = default;
    explicit Element(AtspiAccessible* accessible); // takes over its reference

    explicit operator bool() const { return accessible_ != nullptr; }

    std::string Name() const;
    std::string Role() const;
    std::string Description() const;
    std::string Text() const;
    double Value() const;
    bool Has(const std::string& state) const; // "focused", "checked", "enabled", "showing" ...
    RECT Place() const;                       // on the screen
    std::vector<Element> Children() const;
    Element Parent() const;
    Element Selected() const;

    std::vector<std::string> Actions() const;
    bool Do(const std::string& action);
    bool Press() { return Do("press"); }
    bool SetText(const std::string& text);
    bool SetValue(double value);
    bool TakeFocus();

private:
    friend class ScreenReader;
    std::shared_ptr<AtspiAccessible> accessible_;
};

class ScreenReader {
public:
    ScreenReader(); // after the Desktop

    // The control with that name in its layout, in any window of any program; waits until there is one that shows.
    Element Find(const std::string& name, int milliseconds = 5000) const;
    // The same, at once, hidden or not.
    Element FindNow(const std::string& name) const;
    std::vector<Element> Windows() const;
    // Every control on a line of its own, for a test that fails.
    std::string Tree() const;
};

} // namespace desktop
