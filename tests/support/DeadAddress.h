#pragma once

#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>

// While it lives, "localhost" has another address before its own, at which nobody answers on this port: so it is with
// many hosts where IPv6 leads nowhere.
class DeadAddress {
public:
    explicit DeadAddress(int port)
    {
        sockaddr_in address = {AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(0x7F000002)}, {}};
        const auto* place = reinterpret_cast<const sockaddr*>(&address);
        // The system lets nobody in once one waits.
        if (bind(listener_, place, sizeof address) != 0 || listen(listener_, 0) != 0 ||
            connect(waiting_, place, sizeof address) != 0)
            std::abort();
        exists = true;
    }
    ~DeadAddress()
    {
        exists = false;
        close(waiting_);
        close(listener_);
    }

    static inline bool exists = false;

private:
    const int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int waiting_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

// Libraries ask the program's own function before the system's.
extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* wanted, addrinfo** addresses)
{
    static const auto system_function = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const int error = system_function(host, service, wanted, addresses);
    addrinfo* dead = nullptr;
    if (error != 0 || !DeadAddress::exists || !host || std::strcmp(host, "localhost") != 0 ||
        system_function("127.0.0.2", service, wanted, &dead) != 0)
        return error;
    dead->ai_next = *addresses;
    *addresses = dead;
    return 0;
}
