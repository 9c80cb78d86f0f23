#pragma once

#include <string>

// Where requests go and where the viewer's browser is sent. The addresses of service.json at first; the main window
// replaces them at start-up when the domain list names others.
struct ServerConfig {
    std::string api_host;    // host or host:port
    std::string web_address; // https://host, without a slash at its end
};

ServerConfig& GetServerConfig();
