#include "ZimZimService/Control.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>
#include <utility>

#include "ZimZimService/Log.h"
#include "ZimZimService/SystemBus.h"
#include "ZimZimService/Trust.h"
#include "utility/String.h"

namespace ZQTVService {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr char kUnit[] = "vemo-video-service.service";
constexpr auto kLongestStop = 30s;

const SystemBus::Object kManager{"org.freedesktop.systemd1", "/org/freedesktop/systemd1",
                                 "org.freedesktop.systemd1.Manager"};

// Empty when a unit can't name it.
fs::path OwnPath()
{
    std::error_code error;
    const std::string path = fs::read_symlink("/proc/self/exe", error);
    const auto is_special = [](unsigned char byte) { return byte < 0x20 || byte == '"' || byte == '\\'; };
    return std::ranges::any_of(path, is_special) ? "" : path;
}

fs::path UnitFile()
{
    return OwnPath().replace_filename(kUnit);
}

bool WriteUnitFile()
{
    std::string program = OwnPath();
    utility::string::replace_all(program, "%", "%%");
    std::ofstream file(UnitFile());
    file << "[Unit]\n"
            "Description=Vemo Video Service\n"
            "\n"
            "[Service]\n"
            "Type=notify\n"
         << "ExecStart=\"" << program << "\"\n"
         << "RuntimeDirectory=vemo\n"
            "StateDirectory=vemo-service\n"
            "StateDirectoryMode=0700\n"
            "# A package stops the service that has started it, and must live on.\n"
            "KillMode=process\n"
            "\n"
            "[Install]\n"
            "WantedBy=multi-user.target\n";
    file.close();
    std::error_code error;
    if (file)
        fs::permissions(UnitFile(), static_cast<fs::perms>(0644), error);
    return file && !error;
}

void RemoveUnitFile()
{
    std::error_code ignored;
    fs::remove(UnitFile(), ignored);
}

bool IsInstalled(SystemBus& bus)
{
    return bus.Call(kManager, "GetUnitFileState", "s", kUnit);
}

// "active", "deactivating", "inactive" and so on.
std::optional<std::string> QueryState(SystemBus& bus)
{
    const char* path = nullptr;
    const char* state = nullptr;
    if (bus.Call(kManager, "LoadUnit", "s", kUnit) && bus.Read("o", &path) &&
        bus.GetProperty({kManager.owner, path, "org.freedesktop.systemd1.Unit"}, "ActiveState", "s", &state))
        return state;
    return {};
}

bool IsStopped(const std::string& state)
{
    return state == "inactive" || state == "failed";
}

bool StartUnit(SystemBus& bus)
{
    return bus.Call(kManager, "StartUnit", "ss", kUnit, "replace");
}

// Its lines bear the name of its caller.
void StopAndWait(std::source_location caller = std::source_location::current())
{
    const auto deadline = std::chrono::steady_clock::now() + kLongestStop;
    const auto is_late = [&] { return std::chrono::steady_clock::now() > deadline; };
    SystemBus bus;
    const auto say = [&](const std::string& text) { Log("ZQTV Video Service Stop " + text, caller); };
    const auto fail = [&](const std::string& text) { Log("ZQTV Video Service Stop " + text, bus.GetError(), caller); };

    if (!bus)
        return fail("OpenSCManager failed=");
    if (!IsInstalled(bus))
        return fail("OpenService failed=");
    std::optional<std::string> state = QueryState(bus);
    if (!state)
        return fail("QueryServiceStatusEx failed=");
    if (IsStopped(*state))
        return say("Service is already stopped.");

    bool was_asked = false;
    while (!IsStopped(*state)) {
        if (is_late())
            return say(was_asked ? "Wait timed out." : "Service stop timeout.");
        if (!was_asked && state == "deactivating") {
            say("Service stop pending...");
        } else if (!std::exchange(was_asked, true)) {
            if (!bus.Call(kManager, "StopUnit", "ss", kUnit, "replace"))
                return fail("ControlService failed =");
            Log("Wait for the service to stop.", caller);
        }
        std::this_thread::sleep_for(was_asked ? 100ms : 1000ms);
        if (!(state = QueryState(bus)))
            return fail("QueryServiceStatusEx failed =");
    }
    say("Service stopped successfully.");
}

} // namespace

bool Install()
{
    if (OwnPath().empty())
        return Log("ZQTV Video Service Install failed: GetModuleFileName NULL."), false;
    if (!IsOutOfUsersReach(OwnPath())) {
        Log("ZQTV Video Service Install failed: users can change " + OwnPath().string() +
            " or a folder above it, and would decide what runs with full rights.");
        return false;
    }
    SystemBus bus;
    if (!bus)
        return Log("ZQTV Video Service Install failed: OpenSCManager failed :", bus.GetError()), false;
    if (IsInstalled(bus))
        return Start();

    if (!WriteUnitFile())
        return Log("ZQTV Video Service Install CreateService failed", errno), false;
    const int for_this_boot_only = false;
    const int replace_links = true;
    if (!bus.Call(kManager, "EnableUnitFiles", "asbb", 1, UnitFile().c_str(), for_this_boot_only, replace_links) ||
        !bus.Call(kManager, "Reload")) {
        RemoveUnitFile();
        return Log("ZQTV Video Service Install CreateService failed", bus.GetError()), false;
    }
    Log("ZQTV Video Service Install CreateService succeed.");
    Log(StartUnit(bus) ? "ZQTV Video Service Install StartService succeed."
                       : "ZQTV Video Service Install StartService Fail.");
    Log("ZQTV Video Service Install End.");
    return true;
}

bool Start()
{
    SystemBus bus;
    if (!bus)
        return Log("ZQTV Video Service Start OpenSCManager failed=", bus.GetError()), false;
    const std::optional<std::string> state = QueryState(bus);
    if (!state)
        return Log("ZQTV Video Service Start OpenService failed=", bus.GetError()), false;
    if (!IsStopped(*state))
        return Log("ZQTV Video Service Start StartService failed=", EALREADY), false;
    if (!StartUnit(bus))
        return Log("ZQTV Video Service Start StartService failed=", bus.GetError()), false;
    Log("ZQTV Video Service Start succeed.");
    Log("ZQTV Video Service Start End.");
    return true;
}

void Stop()
{
    StopAndWait();
    Log("ZQTV Video Service Stop Service End.");
}

void Delete()
{
    SystemBus bus;
    if (!bus)
        return Log("ZQTV Video Service Delete OpenSCManager Fail=", bus.GetError());
    if (!IsInstalled(bus))
        return Log("ZQTV Video Service Delete OpenService Fail=", bus.GetError());

    const int for_this_boot_only = false;
    if (bus.Call(kManager, "DisableUnitFiles", "asb", 1, kUnit, for_this_boot_only) && bus.Call(kManager, "Reload")) {
        RemoveUnitFile();
        Log("ZQTV Video Service Delete DeleteService succeed.");
    } else {
        Log("ZQTV Video Service Delete DeleteService Fail=", bus.GetError());
    }
    Log("ZQTV Video Service Delete End.");
}

} // namespace ZQTVService
