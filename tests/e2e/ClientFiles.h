#pragma once

#include "tests/support/Packages.h"

// What the client keeps on the disk, and what it hands to the viewer's browser.
namespace e2e {

inline packages::Path DataFolder()
{
    return packages::Path(std::getenv("XDG_DATA_HOME")) / "vemo";
}

// The severity is INFO, WARNING or ERROR.
inline std::string ReadLog(const std::string& severity)
{
    std::string log;
    std::error_code error;
    for (const auto& file : std::filesystem::directory_iterator(DataFolder() / "log", error))
        if (file.path().filename().string().starts_with("VemoClient-" + severity))
            log += packages::ReadFile(file);
    return log;
}

inline int CountInLog(const std::string& severity, const std::string& text)
{
    const std::string log = ReadLog(severity);
    int count = 0;
    for (std::size_t at = log.find(text); at != std::string::npos; at = log.find(text, at + 1))
        ++count;
    return count;
}

// Takes the browser's place for the programs that start from now on.
class Browser {
public:
    Browser()
    {
        packages::WriteFile(folder_ / "xdg-open", "#!/bin/sh\necho \"$@\" >> \"$0.links\"\n");
        permissions(folder_ / "xdg-open", std::filesystem::perms::owner_all);
        setenv("PATH", (folder_.string() + ":" + std::getenv("PATH")).c_str(), 1);
    }
    ~Browser() { remove_all(folder_); }

    std::string Links() const { return packages::ReadFile(folder_ / "xdg-open.links"); } // one a line

private:
    const packages::Path folder_ = packages::Path(std::getenv("HOME")) / "browser";
};

} // namespace e2e
