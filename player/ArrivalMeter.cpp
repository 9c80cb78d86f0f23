/*
 * Walks the process's open descriptors and asks the kernel how much each TCP connection has
 * received. Restart must come before the first TakeBytes, since it marks the connections that
 * don't count.
 */
#include "player/ArrivalMeter.h"

#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>

namespace player {

ArrivalMeter::Connections ArrivalMeter::Look()
{
    Connections connections;
    std::error_code error;
    for (std::filesystem::directory_iterator file("/proc/self/fd", error), end; file != end; file.increment(error)) {
        const int descriptor = std::atoi(file->path().filename().c_str());
        struct stat status {};
        tcp_info info{};
        socklen_t size = sizeof(info);
        // Files and pipes fail here and drop out. Two descriptors of one socket share an inode and
        // count once.
        if (getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size) == 0 && fstat(descriptor, &status) == 0)
            connections[status.st_ino] = info.tcpi_bytes_received;
    }
    return connections;
}

void ArrivalMeter::Restart()
{
    older_ = Look();
    last_.clear();
}

std::uint64_t ArrivalMeter::TakeBytes()
{
    Connections now = Look();
    std::uint64_t bytes = 0;
    // A new connection begins at 0 in last_: totals of 500, then 800 give 500 and 300.
    for (const auto& [inode, received] : now)
        if (!older_.contains(inode) && received > last_[inode])
            bytes += received - last_[inode];
    last_ = std::move(now);
    return bytes;
}

} // namespace player
