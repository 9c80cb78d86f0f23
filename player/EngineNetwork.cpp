#include <dlfcn.h>
#include <netdb.h>

#include <string_view>

#include "utility/HttpClient.h"

// How the engine reaches a server. It has no settings for that, but asks these functions of its core, by their names.
// It gets ours, because this library comes before the core in the process.

// Everything else goes straight to its server, so films do too, whatever the environment or the desktop says.
extern "C" char* vlc_getProxyUrl(const char*)
{
    return nullptr;
}

// The engine would wait for dead name servers, and for dead addresses, as long as the system does. It gets the
// addresses that pages are fetched from, and goes on checking certificates against the host's name.
extern "C" int vlc_getaddrinfo_i11e(const char* host, unsigned port, const addrinfo* wanted, addrinfo** addresses)
{
    static const auto of_core =
        reinterpret_cast<decltype(&vlc_getaddrinfo_i11e)>(dlsym(RTLD_NEXT, "vlc_getaddrinfo_i11e"));
    static const auto is_stopped = reinterpret_cast<bool (*)()>(dlsym(RTLD_NEXT, "vlc_killed"));
    if (!host || !wanted || wanted->ai_socktype != SOCK_STREAM || wanted->ai_family != AF_UNSPEC)
        return of_core(host, port, wanted, addresses);
    addrinfo** end = addresses;
    *end = nullptr;
    for (const std::string& address : utility::net::AddressesOf(host, port, is_stopped))
        if (of_core(address.c_str(), port, wanted, end) == 0)
            end = &(*end)->ai_next;
        else
            *end = nullptr;
    return *addresses ? 0 : EAI_AGAIN;
}

// Over HTTP/2 the engine goes on asking a connection that has been lost, and waits for ever. So it is not offered: pages
// and downloads do without it, too.
extern "C" void* vlc_tls_SocketOpenTLS(void* credentials, const char* host, unsigned port, const char* service,
                                       const char* const* protocols, char** chosen)
{
    static const auto of_core =
        reinterpret_cast<decltype(&vlc_tls_SocketOpenTLS)>(dlsym(RTLD_NEXT, "vlc_tls_SocketOpenTLS"));
    if (protocols && *protocols && std::string_view(*protocols) == "h2")
        ++protocols;
    return of_core(credentials, host, port, service, protocols, chosen);
}
