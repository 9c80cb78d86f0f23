#include <filesystem>
#include <iostream>
#include <map>
#include <string>

#include <sys/stat.h>

#include <glog/logging.h>

#include "standin/Keys.h"
#include "standin/Server.h"
#include "standin/Service.h"

namespace {

namespace fs = std::filesystem;

constexpr char kUse[] = "vemo-standin [--folder DIR] [--port N] [--config FILE]\n"
                        "  --folder DIR   where accounts, keys, pictures and films are kept\n"
                        "                 ($XDG_DATA_HOME/vemo-standin)\n"
                        "  --port N       the port on 127.0.0.1; 0 takes a free one (8443)\n"
                        "  --config FILE  the file that tells clients about this service\n"
                        "                 ($XDG_CONFIG_HOME/vemo/service.json)\n";

fs::path UserFolder(const char* variable, const char* otherwise)
{
    const char* set = std::getenv(variable);
    const char* home = std::getenv("HOME");
    return set && *set ? fs::path(set) : fs::path(home ? home : ".") / otherwise;
}

fs::path DataFolder()
{
    const fs::path beside = fs::read_symlink("/proc/self/exe").parent_path() / "standin-data";
    return fs::exists(beside) ? beside : fs::path("standin/data");
}

} // namespace

int main(int count, char** values)
{
    google::InitGoogleLogging(values[0]);
    FLAGS_logtostderr = true;

    std::map<std::string, std::string> options{
        {"--folder", UserFolder("XDG_DATA_HOME", ".local/share") / "vemo-standin"},
        {"--port", "8443"},
        {"--config", UserFolder("XDG_CONFIG_HOME", ".config") / "vemo" / "service.json"},
    };
    for (int i = 1; i < count; i += 2) {
        if (!options.contains(values[i]) || i + 1 == count) {
            std::cerr << kUse;
            return 2;
        }
        options[values[i]] = values[i + 1];
    }

    try {
        umask(077);
        const fs::path folder = fs::absolute(options["--folder"]);
        fs::create_directories(folder);
        standin::Service service(folder, DataFolder());
        standin::Server server(std::stoi(options["--port"]), service.GetKeys().CertificateFile(),
                               service.GetKeys().CertificateKeyFile(),
                               [&](const standin::Request& request) { return service.Handle(request); });
        const std::string host = "127.0.0.1:" + std::to_string(server.Port());
        service.SetHost(host);
        service.GetPictures().DrawAhead();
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
