#include <glog/logging.h>

#include <filesystem>
#include <iostream>

#include "utility/FileSystem.h"
#include "utility/LogFiles.h"
#include "utility/String.h"

// Tells the viewer of a crash: started without arguments after a dump was written, and with --mode=FEEDBACK by a viewer
// who wants to report something.

using utility::fs::FileSystem;
using utility::string::ws2s;

namespace {

std::filesystem::path NewestDump()
{
    std::filesystem::path newest;
    std::filesystem::file_time_type time = std::filesystem::file_time_type::min();
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(ws2s(FileSystem::get_dump_dir()), error)) {
        const auto written = entry.last_write_time(error);
        if (error || entry.path().extension() != ".DMP" || written < time)
            continue;
        newest = entry.path();
        time = written;
    }
    return newest;
}

void Tell(const std::string& text)
{
    LOG(INFO) << "Tindrel::main " << text;
    std::cout << text << std::endl;
}

} // namespace

int main(int count, char** arguments)
{
    utility::log::StartLogFiles("Tindrel");
    auto keys = utility::string::parse_cmdline(utility::string::join_cmdline(count, arguments));
    const std::string logs = "The logs are in " + ws2s(FileSystem::get_log_dir());

    if (keys[L"mode"] != L"FEEDBACK") {
        const std::filesystem::path dump = NewestDump();
        Tell(dump.empty() ? "A program of the client has crashed and left no dump."
                          : "A program of the client has crashed. Its dump is " + dump.string());
    }
    Tell(logs);
    google::FlushLogFiles(google::GLOG_INFO);
    return 0;
}
