#pragma once

#include <string>
#include <vector>

using AtkObject = struct _AtkObject;

namespace ui {

class Control;
class Window;

// The program on the accessibility bus: its windows, and below them their controls.
namespace AccessibilityBridge {

// Connects to the bus without keeping the program waiting. Where there is none, nothing is ever asked.
void Start();
// Somebody listens to what the program tells, as a screen reader does for as long as it runs.
bool IsHeard();

// Above a window: the one that it is a child of, or the program.
AtkObject* GetParent(const Window* window);
int GetIndexInParent(const Window* window); // after the controls of that
std::vector<Window*> GetWindowsIn(const Window* around);
void AddWindow(Window* window);
void RemoveWindow(Window* window);
void WindowActivated(Window* window, bool active);
void ControlAdded(Control* control);
void NameChanged(Control* control); // and with it the names of the boxes around it
// Says words to who cannot see them come. Controls that are "announced" in their layout call it by themselves.
void Say(const std::wstring& words);

} // namespace AccessibilityBridge

} // namespace ui
