#pragma once

#include <atomic>
#include <string>

// Where requests go and where the viewer's browser is sent. The addresses of service.json at first; the main window
// replaces them at start-up when the domain list names others.
struct ServerConfig {
    std::string api_host;    // host or host:port
    std::string web_address; // https://host, without a slash at its end
    // The member of service.json that the service's own list has shown to be wrong. Any thread.
    std::atomic<const char*> misfit = nullptr;
    std::atomic<bool> refuses_us = false; // it said "no" to the last question of the start. Any thread
};

ServerConfig& GetServerConfig();
