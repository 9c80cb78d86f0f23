#pragma once

#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <resolv.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>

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

// While it lives, it alone knows where "localhost" is.
class NameServer {
public:
    NameServer()
    {
        sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
            getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            std::abort();
        place = address;
        exists = true;
        thread_ = std::thread([this] { Serve(); });
    }
    ~NameServer()
    {
        exists = false;
        sendto(socket_, "", 0, 0, reinterpret_cast<const sockaddr*>(&place), sizeof place);
        thread_.join();
        close(socket_);
    }

    std::atomic<std::uint32_t> address = INADDR_LOOPBACK;
    std::atomic<int> lost = 0; // so many questions to come get no answer
    std::atomic<int> questions = 0;
    std::atomic<int> answers = 0;

    static inline std::atomic<bool> exists = false;
    static inline sockaddr_in place = {};

private:
    void Serve()
    {
        sockaddr_in peer = {};
        socklen_t size = sizeof peer;
        char buffer[512];
        for (ssize_t length = 0;
             (length = recvfrom(socket_, buffer, sizeof buffer, 0, reinterpret_cast<sockaddr*>(&peer), &size)) > 0;) {
            std::string message(buffer, static_cast<std::size_t>(length));
            message.resize(message.find('\0', 12) + 5); // behind the one question
            const bool is_for_ipv4 = message[message.size() - 3] == 1;
            if (is_for_ipv4) {
                ++questions;
                if (lost > 0 && lost-- > 0)
                    continue;
            }
            message.replace(2, 10, {'\x81', '\x80', 0, 1, 0, is_for_ipv4, 0, 0, 0, 0});
            if (is_for_ipv4) {
                const std::uint32_t found = htonl(address);
                message.append({'\xC0', 12, 0, 1, 0, 1, 0, 0, 0, 0, 0, 4});
                message.append(reinterpret_cast<const char*>(&found), sizeof found);
            }
            sendto(socket_, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&peer), size);
            answers += is_for_ipv4;
        }
    }

    const int socket_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    std::thread thread_;
};

// Libraries ask the program's own function before the system's. Weak, because several sources of a program have it.
extern "C" __attribute__((weak)) int getaddrinfo(const char* host, const char* service, const addrinfo* wanted,
                                                 addrinfo** addresses)
{
    static const auto system_function = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const bool is_ours = host && std::strcmp(host, "localhost") == 0;
    if (is_ours && NameServer::exists) {
        if (!(_res.options & RES_INIT))
            res_init();
        _res.nsaddr_list[0] = NameServer::place;
        _res.nscount = 1;
        _res.options |= RES_NORELOAD;
        host = "vemo.test."; // the system knows localhost without asking
    }
    const int error = system_function(host, service, wanted, addresses);
    addrinfo* dead = nullptr;
    if (error != 0 || !DeadAddress::exists || !is_ours || system_function("127.0.0.2", service, wanted, &dead) != 0)
        return error;
    dead->ai_next = *addresses;
    *addresses = dead;
    return 0;
}
