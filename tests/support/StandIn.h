#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include <sys/types.h>

// A stand-in service of the test's own: started with its own folder and port, ended with the object. The
// service.json that it writes lies where the client looks for it, in this process's private user folders.
class StandIn {
public:
    struct Reply {
        long status = 0; // 0 when no whole answer came
        std::string body;
        std::map<std::string, std::string> headers; // names in small letters
    };
    using Headers = std::vector<std::pair<std::string, std::string>>;

    StandIn();
    explicit StandIn(const std::filesystem::path& folder); // with what an earlier one has left there
    ~StandIn();
    StandIn(const StandIn&) = delete;
    StandIn& operator=(const StandIn&) = delete;

    const std::string& Host() const { return host_; } // 127.0.0.1:port
    const std::filesystem::path& Folder() const { return folder_; }

    // A request to the service, its certificate verified.
    Reply Ask(const std::string& method, const std::string& address, const std::string& body = {},
              const Headers& headers = {}) const;

    // A request to the control path, which the stand-in's README describes; the answer's text.
    std::string Control(const std::string& method, const std::string& what, const std::string& body = {}) const;

    // As new: of what it was told and asked, nothing is left.
    void BeginAnew() const;

    // A service that is frozen answers nothing, and keeps its connections.
    void Freeze() const;
    void Thaw() const;

private:
    void Start();

    std::filesystem::path folder_;
    std::string host_;
    pid_t process_ = 0;
};
