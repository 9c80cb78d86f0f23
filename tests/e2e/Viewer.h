#pragma once

#include <sys/types.h>

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "tests/desktop/Desktop.h"
#include "tests/desktop/ScreenReader.h"
#include "tests/desktop/Tray.h"

// The whole client as a viewer has it: its own program on a desktop of the test's own, against a stand-in service.
//
//     e2e::Viewer viewer;
//     e2e::Client client;
//     viewer.Click("main_refresh_btn");
//     CHECK(viewer.service.WaitForRequest("/home/pc/getHome"));
namespace e2e {

// No message loop runs meanwhile: the test has no windows, and the screen reader's library bears none.
bool WaitUntil(const std::function<bool()>& condition, int milliseconds = 20000);

// Everything as `cmake --install` puts it, in a prefix of the test's own. While this object lives, Program and Client
// start what is installed; the stand-in, which is not, still comes from the build.
class Installation {
public:
    Installation();
    ~Installation();
    Installation(const Installation&) = delete;
    Installation& operator=(const Installation&) = delete;

    const std::filesystem::path& Prefix() const { return prefix_; }

private:
    std::filesystem::path prefix_;
};

// A program from the folder of the tests, or any by its full path. It ends with this object, and with the test.
class Program {
public:
    Program(const std::string& name, const std::vector<std::string>& arguments);
    ~Program() { Kill(); }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    pid_t Id() const { return id_; }
    bool IsRunning();
    // Its exit code; none when it runs on, -1 when a signal ended it.
    std::optional<int> WaitForEnd(int milliseconds = 20000);
    void Kill();
    // Waits until it has ended and started itself again; from then on this object stands for the new process.
    bool FollowRestart(int milliseconds = 30000);

private:
    std::filesystem::path file_;
    pid_t id_ = 0;
    std::optional<int> exit_code_;
};

class Client : public Program {
public:
    explicit Client(const std::vector<std::string>& arguments = {}) : Program("VemoClient", arguments) {}
};

// The stand-in. Its bad days and what it was asked are reached over its control path.
class Service {
public:
    Service();

    void Start(); // at the same address as before
    void Stop() { program_.reset(); }
    const std::string& Address() const { return address_; } // https://...

    // The answer to a request to /control/..., which is a POST when it has a body.
    std::string Control(const std::string& what, const std::string& body = {});
    // For example {"path": "/home/pc/getHome", "delay": 2000, "times": 1}.
    void Clear(const std::string& what); // "weather" or "requests"
    void Spoil(const std::string& rule) { Control("weather", rule); }
    int CountRequests(const std::string& path);
    bool WaitForRequest(const std::string& path, int count = 1, int milliseconds = 20000);

private:
    const std::string port_;
    const std::string address_;
    std::optional<Program> program_;
};

// A viewer with a new machine: nothing of the client's is left from the test before.
class Viewer {
public:
    Viewer();

    desktop::Desktop& screen; // 1920 x 1080; one for all tests of a process
    desktop::ScreenReader reader;
    Service service;
    std::optional<desktop::Tray> tray{std::in_place};

    // A control that shows, by its name in the layout; a real mouse click on its middle.
    bool Click(const std::string& control);
    // For a control in a window that comes by itself, which takes no click and no key at first.
    bool WaitForUninvited(const std::string& control, int milliseconds = 20000);
    std::string ReadQrCode(); // on the screen; empty when none can be read in time
    bool OpenOnPhone(const std::string& address);
    // As a phone does: reads the QR code on the screen and opens its address, with more of a query behind it.
    bool ScanQrCode(const std::string& more = {});
    // The client's main window; none while there is none that can be seen.
    HWND MainWindow(int milliseconds = 20000);
    bool WaitUntilHidden(int milliseconds = 20000);
};

} // namespace e2e
