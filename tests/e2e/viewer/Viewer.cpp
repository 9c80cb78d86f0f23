#include "tests/e2e/Viewer.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

#include <arpa/inet.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/json.hpp>

#include "platform/window/Window.h"
#include "utility/HttpClient.h"

namespace e2e {

namespace {

namespace fs = std::filesystem;

fs::path UserFolder(const char* variable, const char* name)
{
    return fs::path(std::getenv(variable)) / name;
}

fs::path installed_programs; // empty without an Installation

fs::path FindProgram(const std::string& name)
{
    if (!installed_programs.empty() && fs::exists(installed_programs / name))
        return installed_programs / name;
    // A full path passes through unchanged, because joining a path with an absolute one yields the
    // latter. Programs that are not installed are taken from beside the test's own executable.
    return fs::read_symlink("/proc/self/exe").parent_path() / name;
}

// The window functions keep the first display that they see.
desktop::Desktop& TheDesktop()
{
    static desktop::Desktop screen(desktop::Kind::Full, {1920, 1080});
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        fs::remove_all(UserFolder(variable, "vemo"));
    fs::remove(UserFolder("XDG_DATA_HOME", "vemo-standin") / "state.json"); // what the test before has bought
    return screen;
}

} // namespace

bool WaitUntil(const std::function<bool()>& condition, int milliseconds)
{
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    // The condition is tested before the clock, so even a wait of 0 milliseconds looks once.
    while (!condition()) {
        if (std::chrono::steady_clock::now() > deadline)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

// ---- Installation

Installation::Installation() : prefix_(fs::path(std::getenv("HOME")) / "a prefix")
{
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    Program install("/usr/bin/env", {"cmake", "--install", build, "--prefix", prefix_});
    if (install.WaitForEnd(200000) != 0)
        throw std::runtime_error("the programs are not installed");
    // Set only after success, so a failed installation leaves FindProgram on the build.
    installed_programs = prefix_ / "lib/vemo";
}

Installation::~Installation()
{
    installed_programs.clear();
    // A destructor must not throw, so a failed removal is passed over.
    std::error_code ignored;
    fs::remove_all(prefix_, ignored);
}

// ---- Program

Program::Program(const std::string& name, const std::vector<std::string>& arguments) : file_(FindProgram(name))
{
    prctl(PR_SET_CHILD_SUBREAPER, 1); // what it starts and leaves becomes a child of the test
    // The argument array points into this string and the caller's vector, so both must live until
    // execv. All of it is built before the fork, leaving the child little to do.
    const std::string file = file_;
    std::vector<char*> values{const_cast<char*>(file.c_str())};
    for (const std::string& argument : arguments)
        values.push_back(const_cast<char*>(argument.c_str()));
    values.push_back(nullptr);

    id_ = fork();
    if (id_ != 0)
        return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    execv(file.c_str(), values.data());
    // Reached only when execv fails. It ends the child without running the exit handlers copied
    // from the test; 127 is then the exit code.
    _exit(127);
}

bool Program::IsRunning()
{
    int status = 0;
    // An ended child can be collected only once, so its code is kept and later calls don't ask
    // again.
    if (!exit_code_ && waitpid(id_, &status, WNOHANG) == id_)
        exit_code_ = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    return !exit_code_;
}

std::optional<int> Program::WaitForEnd(int milliseconds)
{
    WaitUntil([this] { return !IsRunning(); }, milliseconds);
    return exit_code_;
}

void Program::Kill()
{
    // Also collects a child that has already ended, so no signal goes to an id that may belong to
    // another process by now.
    if (!IsRunning())
        return;
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
    exit_code_ = -1;
}

bool Program::FollowRestart(int milliseconds)
{
    // This collects the old process, so the search below can't find it again. Any exit code but 0
    // counts as no restart.
    if (WaitForEnd(milliseconds) != 0)
        return false;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator("/proc", error)) {
        // Names that are not numbers, such as "self", become 0 and are skipped.
        const pid_t id = std::atoi(entry.path().filename().c_str());
        const bool is_the_program = id > 0 && fs::equivalent(entry.path() / "exe", file_, error);
        // For a living child waitpid gives 0, for a process that is not our child -1.
        if (is_the_program && waitpid(id, nullptr, WNOHANG) == 0) { // a child of ours, and alive
            id_ = id;
            exit_code_.reset();
            return true;
        }
    }
    return false;
}

// ---- Service

namespace {

// On 127.0.0.1, for this process and what it starts: nobody else gets it while the stand-in is stopped.
std::string TakePort()
{
    const int holder = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); // until the process ends
    const int yes = 1;
    setsockopt(holder, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    // Port 0 lets the kernel choose a free one, which getsockname then reports.
    sockaddr_in place{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof place;
    if (bind(holder, reinterpret_cast<sockaddr*>(&place), size) != 0 ||
        getsockname(holder, reinterpret_cast<sockaddr*>(&place), &size) != 0)
        throw std::runtime_error("no port for the stand-in");
    return std::to_string(ntohs(place.sin_port));
}

} // namespace

Service::Service() : port_(TakePort()), address_("https://127.0.0.1:" + port_)
{
    Start();
}

void Service::Start()
{
    const fs::path port_file = UserFolder("XDG_DATA_HOME", "vemo-standin") / "port";
    // An old file would pass for a sign of readiness. The wait below also asks for content, since
    // the file may exist before the port is written.
    fs::remove(port_file);
    // Pictures and films are the same for all tests: they are made once for this build.
    const fs::path cache = fs::read_symlink("/proc/self/exe").parent_path() / "standin-cache";
    // Replaces a program that is still running: the old one is killed before the new one starts.
    program_.emplace("vemo-standin",
                     std::vector<std::string>{"--port", port_, "--cache", cache, "--frame-time", "200"});
    const bool is_up = WaitUntil([&] { return fs::exists(port_file) && fs::file_size(port_file) > 0; }, 30000);
    if (!is_up)
        throw std::runtime_error("the stand-in does not start");
}

std::string Service::Control(const std::string& what, const std::string& body)
{
    utility::net::CHttpClient http;
    std::string log;
    std::string error;
    const std::string url = address_ + "/control/" + what;
    return body.empty() ? http.Get(url, {}, log, error).body : http.Post(url, {}, body, log, error);
}

void Service::Clear(const std::string& what)
{
    utility::net::CHttpClient().Delete(address_ + "/control/" + what, {});
}

int Service::CountRequests(const std::string& path)
{
    boost::system::error_code error;
    const boost::json::value requests = boost::json::parse(Control("requests?path=" + path), error);
    // An answer that is no JSON array counts as zero requests, so WaitForRequest goes on polling.
    return requests.is_array() ? static_cast<int>(requests.as_array().size()) : 0;
}

bool Service::WaitForRequest(const std::string& path, int count, int milliseconds)
{
    return WaitUntil([&] { return CountRequests(path) >= count; }, milliseconds);
}

// ---- Viewer

Viewer::Viewer() : screen(TheDesktop()) {}

bool Viewer::Click(const std::string& control)
{
    const desktop::Element element = reader.Find(control);
    if (!element)
        return false;
    const RECT place = element.Place();
    screen.Click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    return true;
}

bool Viewer::WaitForUninvited(const std::string& control, int milliseconds)
{
    const bool shows = bool(reader.Find(control, milliseconds));
    // Time for the window to begin taking input, as its appearance alone is not enough.
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    return shows;
}

std::string Viewer::ReadQrCode()
{
    const fs::path picture = UserFolder("XDG_RUNTIME_DIR", "screen.png");
    const fs::path text = UserFolder("XDG_RUNTIME_DIR", "screen.txt");
    const std::string command =
        "zbarimg --quiet --raw --nodbus -Sdisable -Sqrcode.enable " + picture.string() + " > " + text.string();
    // Takes a new picture for each try; zbarimg exits with a code other than 0 while it finds no
    // QR code.
    const auto is_read = [&] { return screen.Look().Save(picture), std::system(command.c_str()) == 0; };
    if (!WaitUntil(is_read, 20000))
        return {};
    std::string address;
    // Reads up to the first white space, so only the first code counts if several are found.
    std::ifstream(text) >> address;
    return address;
}

bool Viewer::OpenOnPhone(const std::string& address)
{
    std::string log;
    std::string error;
    return !utility::net::CHttpClient().Get(address, {}, log, error).body.empty();
}

bool Viewer::ScanQrCode(const std::string& more)
{
    const std::string address = ReadQrCode();
    return !address.empty() && OpenOnPhone(address + more);
}

HWND Viewer::MainWindow(int milliseconds)
{
    HWND window = nullptr;
    const auto is_shown = [&] {
        // The frame alone is not enough: its close button must show too. On a timeout the window
        // found is dropped and null returned.
        return (window = platform::FindWindow(L"VemoClientMainFrame", {})) && reader.Find("main_close_btn", 0);
    };
    return WaitUntil(is_shown, milliseconds) ? window : nullptr;
}

bool Viewer::WaitUntilHidden(int milliseconds)
{
    return WaitUntil([this] { return !reader.Find("main_close_btn", 0); }, milliseconds);
}

} // namespace e2e
