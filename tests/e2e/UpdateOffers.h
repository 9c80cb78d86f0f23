#pragma once

#include <algorithm>
#include <thread>

#include <boost/json.hpp>

#include "tests/e2e/ClientFiles.h"

// Updates as the stand-in offers them and the client keeps them.
namespace packages {

namespace fs = std::filesystem;

inline constexpr int kPatience = 40000;
inline constexpr char kVersionInfo[] = "/config/pc/version/info/get";

inline Path ServiceFolder()
{
    return Path(std::getenv("XDG_DATA_HOME")) / "vemo-standin";
}

inline std::string ServiceAddress()
{
    const std::string port = ReadFile(ServiceFolder() / "port");
    return "https://127.0.0.1:" + port.substr(0, port.find('\n'));
}

// Everything below the folder of updates.
inline std::vector<Path> KeptFiles()
{
    std::vector<Path> files;
    for (const auto& entry : fs::recursive_directory_iterator(e2e::DataFolder() / "update"))
        if (entry.is_regular_file())
            files.push_back(entry);
    std::ranges::sort(files);
    return files;
}

// Puts a signed package on the service and gives its address.
inline std::string Publish(const std::string& name, const std::string& content)
{
    WriteFile(ServiceFolder() / "files" / name, content);
    Sign(ServiceFolder() / "files" / name, ServiceFolder() / "update.key");
    return ServiceAddress() + "/files/" + name;
}

inline void Offer(e2e::Viewer& viewer, int status, const std::string& address = {})
{
    boost::json::object update{{"updateStatus", status}};
    if (!address.empty())
        update["updateUrl"] = address;
    viewer.service.Control("wishes", serialize(boost::json::object{{"update", update}}));
}

// A pop-up comes after the whole start. Each look holds the client's UI thread, so there are few of them.
inline bool WaitForPopUp(e2e::Viewer& viewer, const std::string& control)
{
    const auto shows = [&] {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        return static_cast<bool>(viewer.reader.Find(control, 0));
    };
    return e2e::WaitUntil(shows, 3 * kPatience) && viewer.WaitForUninvited(control);
}

inline bool WaitForPrompt(e2e::Viewer& viewer)
{
    return WaitForPopUp(viewer, "update");
}

inline bool WaitUntilPromptIsGone(e2e::Viewer& viewer)
{
    return e2e::WaitUntil([&] { return !viewer.reader.Find("update", 0); }, kPatience);
}

} // namespace packages
