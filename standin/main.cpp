#include <csignal>
#include <filesystem>
#include <iostream>
#include <map>
#include <string>

#include <sys/stat.h>

#include <glog/logging.h>

#include "standin/Common.h"
#include "standin/Server.h"
#include "standin/Service.h"

namespace {

namespace fs = std::filesystem;

constexpr char kUse[] = "vemo-standin [--folder DIR] [--cache DIR] [--port N] [--config FILE] [--frame-time N]\n"
                        "             [--draw-ahead]\n"
                        "  --folder DIR   where accounts and keys are kept ($XDG_DATA_HOME/vemo-standin)\n"
                        "  --cache DIR    where pictures and films are kept; several services can share it\n"
                        "                 (below the folder)\n"
                        "  --port N       the port on 127.0.0.1; 0 takes a free one (8443)\n"
                        "  --config FILE  the file that tells clients about this service\n"
                        "                 ($XDG_CONFIG_HOME/vemo/service.json)\n"
                        "  --frame-time N how many milliseconds each picture of a film shows (40)\n"
                        "  --draw-ahead   draws the pictures of all channel pages at once\n";

// An empty variable counts as unset. The second part is added only to the home folder, or to the
// current one when HOME is missing too.
fs::path UserFolder(const char* variable, const char* otherwise)
{
    const char* set = std::getenv(variable);
    const char* home = std::getenv("HOME");
    return set && *set ? fs::path(set) : fs::path(home ? home : ".") / otherwise;
}

// Looks beside the program itself, wherever it was started from; otherwise the path depends on the
// current folder.
fs::path DataFolder()
{
    const fs::path beside = fs::read_symlink("/proc/self/exe").parent_path() / "standin-data";
    return fs::exists(beside) ? beside : fs::path("standin/data");
}

} // namespace

int main(int count, char** values)
{
    google::InitGoogleLogging(values[0]);
    // Keeps the log out of files and off standard output, which carries the address.
    FLAGS_logtostderr = true;

    // These keys are also the list of what is accepted with a value, so a new option needs an
    // entry here.
    std::map<std::string, std::string> options{
        {"--folder", UserFolder("XDG_DATA_HOME", ".local/share") / "vemo-standin"},
        {"--cache", ""},
        {"--port", "8443"},
        {"--frame-time", "40"},
        {"--config", UserFolder("XDG_CONFIG_HOME", ".config") / "vemo" / "service.json"},
    };
    bool drawAhead = false;
    for (int i = 1; i < count; ++i) {
        const std::string option = values[i];
        if (option == "--draw-ahead") {
            drawAhead = true;
        } else if (options.contains(option) && i + 1 < count) {
            options[option] = values[++i];
        } else {
            std::cerr << kUse;
            return 2;
        }
    }

    std::signal(SIGPIPE, SIG_IGN); // an encoder that ends early must not end us
    try {
        // Has to come before the first folder is made: what is created from here on is for this
        // user alone.
        umask(077);
        const fs::path folder = fs::absolute(options["--folder"]);
        fs::create_directories(folder);
        const fs::path cache = options["--cache"].empty() ? folder : fs::absolute(options["--cache"]);
        standin::Service service(folder, cache, DataFolder());
        // A value that is no number throws here and ends the program with 1, as for the port
        // below.
        service.GetFilms().SetFrameTime(std::stoi(options["--frame-time"]));
        standin::Server server(std::stoi(options["--port"]), service.GetKeys().CertificateFile(),
                               service.GetKeys().CertificateKeyFile(),
                               [&](const standin::Request& request) { return service.Handle(request); });
        // Asks the server, not the options: with --port 0 only the server knows the number.
        const std::string host = "127.0.0.1:" + std::to_string(server.Port());
        // Set before any pictures are prepared and before Run takes the first request.
        service.SetHost(host);
        if (drawAhead)
            service.PrepareAll();
        // Whoever waits for the service waits for these two: connections are taken from here on.
        service.GetKeys().WriteServiceFile(options["--config"], host);
        standin::WriteWhole(folder / "port", std::to_string(server.Port()) + "\n");
        std::cout << "https://" << host << std::endl;
        server.Run();
    } catch (const std::exception& problem) {
        std::cerr << "vemo-standin: " << problem.what() << "\n";
        return 1;
    }
}
