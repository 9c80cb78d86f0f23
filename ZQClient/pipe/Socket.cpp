/*
 * Holds the socket basics: closing descriptors with their owner, building a socket's path and
 * address, and checking by user id who is at the other end.
 */
#include "ZQClient/pipe/Socket.h"

#include <unistd.h>

#include <cstring>

#include "ZQClient/data/ipc/RuntimeFolder.h"

namespace ipc {

void Descriptor::Reset(int number)
{
    if (number_ >= 0)
        close(number_);
    number_ = number;
}

std::string GetSocketPath(const std::string& name)
{
    const std::string folder = GetRuntimeFolder();
    return folder.empty() ? std::string() : folder + name;
}

bool FillAddress(const std::string& path, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    // One byte stays free for the terminating null: a sun_path of 108 bytes takes a path of 107 at
    // most.
    if (path.empty() || path.size() >= sizeof(address.sun_path))
        return false;
    std::memcpy(address.sun_path, path.data(), path.size());
    return true;
}

bool IsPeerAllowed(int socket)
{
    ucred peer{};
    socklen_t size = sizeof(peer);
    // The kernel supplies these credentials, not the peer's message.
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && (peer.uid == geteuid() || peer.uid == 0);
}

} // namespace ipc
