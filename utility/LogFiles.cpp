/*
 * Sends glog's INFO, WARNING and ERROR output to one file for each severity and start day.
 * StartLogFiles clears out older days and sets flags and destinations before it initializes the
 * library, and LeaveLogFiles takes the destinations away again. Their shared state is glog's own
 * global settings.
 */
#include "utility/LogFiles.h"

#include <glog/logging.h>

#include <cstring>
#include <ctime>

#include "utility/FileSystem.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace utility::log {

namespace {

constexpr std::size_t kDaysKept = 10;

} // namespace

void StartLogFiles(const std::string& name)
{
    std::wstring folder = fs::FileSystem::get_log_dir();
    if (!fs::FileSystem::path_file_exists(folder))
        folder = fs::FileSystem::GetCurrentProcessDirectory();

    const std::time_t now = std::time(nullptr);
    std::tm today{};
    localtime_r(&now, &today);
    // Four digits for the year, two each for month and day, and the terminating null.
    char day[9];
    std::strftime(day, sizeof(day), "%Y%m%d", &today);

    FLAGS_logbuflevel = -1; // or a crash would take the last lines along
    // The library's own stamp would start a new file each time.
    FLAGS_timestamp_in_logfile_name = false;
    for (const google::LogSeverity severity : {google::GLOG_INFO, google::GLOG_WARNING, google::GLOG_ERROR}) {
        const std::string file = name + "-" + google::GetLogSeverityName(severity) + ".log";
        // Only a name made of this prefix and exactly as many digits as a day has is a candidate,
        // so other files in the folder, such as "NAME-INFO.log.old", are left alone.
        KeepNewest(folder, kDaysKept - 1, [&](const std::string& other) { // today's is the last
            return other.starts_with(file) && !other.ends_with(day) && other.size() == file.size() + std::strlen(day) &&
                   other.find_first_not_of("0123456789", file.size()) == std::string::npos;
        });
        google::SetLogDestination(severity, (string::ws2s(folder) + file + day).c_str());
        // An empty link name keeps glog from placing a symbolic link beside the file.
        google::SetLogSymlink(severity, "");
    }
    // glog also writes a fatal message to the files of the lower severities, so it needs none of
    // its own.
    google::SetLogDestination(google::GLOG_FATAL, "");

    static const std::string& program = *new std::string(name); // the library keeps the pointer
    // Initializing glog twice ends the program; a second call here only changes the destinations.
    if (!google::IsGoogleLoggingInitialized())
        google::InitGoogleLogging(program.c_str());
}

void LeaveLogFiles()
{
    for (const google::LogSeverity severity : {google::GLOG_INFO, google::GLOG_WARNING, google::GLOG_ERROR})
        google::SetLogDestination(severity, "");
}

} // namespace utility::log
