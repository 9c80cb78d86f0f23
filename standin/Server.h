#pragma once

#include <filesystem>
#include <functional>
#include <memory>

#include "standin/Http.h"

namespace standin {

// Speaks HTTPS on loopback: one request a connection, whatever it holds answered or closed.
class Server {
public:
    using Handler = std::function<Answer(const Request&)>;

    // Listens on "port" of 127.0.0.1, 0 for any that is free. The handler runs on several threads at once.
    Server(int port, const std::filesystem::path& certificate, const std::filesystem::path& key, Handler handler);
    ~Server();

    int Port() const;
    void Run(); // until the process is asked to end

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace standin
