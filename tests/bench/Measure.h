/*
 * Reads the processor time and memory of another process from Linux's /proc, prints results in one
 * common form, and gives a benchmark user folders of its own. PrivateFolders works through
 * environment variables, so it has to exist before a client is started that should inherit them.
 */
#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

// What the benchmarks of the whole client share.
namespace bench {

inline double ProcessorSeconds(pid_t process)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string field;
    double ticks = 0;
    // Fields 14 and 15 are the user and system time in clock ticks: 250 and 50 at 100 ticks a
    // second give 3 seconds. Fields are split at spaces, so the process name must not contain one.
    for (int i = 1; i <= 15 && file >> field; ++i)
        if (i >= 14)
            ticks += std::stod(field);
    return ticks / static_cast<double>(sysconf(_SC_CLK_TCK));
}

inline double ResidentMegabytes(pid_t process)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double pages = 0;
    // The second number, the resident pages, overwrites the first, the total size: 25600 pages of
    // 4096 bytes give 100.
    file >> pages >> pages;
    return pages * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1048576;
}

inline void Print(const char* name, double value, const char* unit)
{
    std::printf("%s %.1f %s\n", name, value, unit);
    std::fflush(stdout);
}

// User folders that nothing else uses; they go with this object.
class PrivateFolders {
public:
    PrivateFolders()
    {
        // An array and not a pointer to a literal, because mkdtemp writes the name it chose over
        // the X's.
        char home[] = "/tmp/vemo-bench-XXXXXX";
        if (!mkdtemp(home))
            std::abort();
        path_ = home;
        setenv("HOME", home, 1);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
            setenv(variable, (path_ / variable).c_str(), 1);
        setenv("XDG_RUNTIME_DIR", home, 1);
    }
    ~PrivateFolders()
    {
        // With an error code remove_all reports failure there instead of throwing out of the
        // destructor.
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    const std::filesystem::path& Path() const { return path_; }

private:
    std::filesystem::path path_;
};

} // namespace bench
