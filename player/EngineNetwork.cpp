#include <dlfcn.h>
#include <netdb.h>

#include "utility/HttpClient.h"

// How the engine reaches a server. It has no settings for that, but asks these functions of its core, by their names.
// It gets ours, because this library comes before the core in the process.

// Everything else goes straight to its server, so films do too, whatever the environment or the desktop says.
extern "C" char* vlc_getProxyUrl(const char*)
{
    return nullptr;
}

// The engine tries the addresses in their order, and waits for a dead one as long as the system does.
extern "C" int vlc_getaddrinfo_i11e(const char* host, unsigned port, const addrinfo* wanted, addrinfo** addresses)
{
    static const auto of_core =
        reinterpret_cast<decltype(&vlc_getaddrinfo_i11e)>(dlsym(RTLD_NEXT, "vlc_getaddrinfo_i11e"));
    const int error = of_core(host, port, wanted, addresses);
    if (error == 0 && wanted && wanted->ai_socktype == SOCK_STREAM)
        utility::net::PutAnsweringFirst(host, *addresses);
    return error;
}
