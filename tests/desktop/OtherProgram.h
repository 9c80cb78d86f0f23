#pragma once

#include <sys/types.h>

#include <cstdint>
#include <vector>

#include "platform/window/Types.h"

struct _XDisplay;

namespace desktop {

// Another program on the test's desktop. It has windows of one colour, which go with it, and it can ask of the window
// manager what a task bar or the manager's own keys would.
class OtherProgram {
public:
    OtherProgram();
    ~OtherProgram();
    OtherProgram(const OtherProgram&) = delete;
    OtherProgram& operator=(const OtherProgram&) = delete;

    HWND Open(const RECT& place, std::uint32_t color);
    void OpenChild(HWND parent, const RECT& place, std::uint32_t color);
    void OpenTopPanel(int height, std::uint32_t color, int width = 0); // 0: the whole screen's
    void OpenBottomPanel(int height, std::uint32_t color);
    void Close(HWND window);
    int CountKeys(HWND window);                                         // that it has been given since the last count
    void PaintOver(HWND window, const RECT& part, std::uint32_t color); // whoever's it is

    void Activate(HWND window);
    void Move(HWND window, POINT corner);
    void Resize(HWND window, SIZE size);
    void SetFullScreen(HWND window, bool full_screen);
    void SetMaximized(HWND window, bool maximized);
    void Minimize(HWND window);
    void SendToDesktop(HWND window, unsigned long desktop);
    void KeepOneDesktop();      // or the wheel over the bare screen leads to the next
    void HoldBack(HWND window); // nothing new of it shows under GNOME until somebody undoes that

    std::vector<HWND> ManagedWindows() const;
    HWND ActiveWindow() const;
    HWND WindowAt(POINT place) const;                    // the innermost one that a click there reaches
    bool HasState(HWND window, const char* state) const; // "_NET_WM_STATE_ABOVE" ...
    bool IsHeldBack(HWND window) const;
    pid_t ServerProcess() const;

private:
    unsigned long Create(const RECT& place, std::uint32_t color);
    void OpenPanel(const RECT& place, const std::vector<unsigned long>& strut, std::uint32_t color);
    void Write(unsigned long window, const char* property, unsigned long type,
               const std::vector<unsigned long>& values);
    unsigned long Name(const char* atom) const;
    std::vector<unsigned long> Read(unsigned long window, const char* property) const;
    void Ask(HWND window, const char* request, const std::vector<unsigned long>& values);

    _XDisplay* display_;
};

} // namespace desktop
