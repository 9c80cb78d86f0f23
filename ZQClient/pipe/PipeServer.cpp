/*
 * Serves one local Unix socket from a single thread. Init marks the server as running, Listen puts
 * the socket in place, and Serve polls the stop event, the open connections and the listener until
 * told to end; Answer handles one message per connection, after which it is closed. Stop comes
 * from another thread: it signals stop_event_ and then waits on ended_ until serving_, which the
 * mutex guards, is false.
 */
#include "ZQClient/pipe/PipeServer.h"

#include <glog/logging.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <vector>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/data/ipc/IPCMessage.h"

namespace {

bool Fail(const char* what)
{
    LOG(ERROR) << "CPipeServer::Init " << what << " failed:" << errno;
    return false;
}

// The request of one connection. Too long a message, or none, gets no answer.
void Answer(int connection)
{
    char request[ipc::kLongestMessage + 1] = {};
    // MSG_TRUNC returns the real length of the packet even when it was cut, which is how too long
    // a message is noticed. The buffer has one zeroed byte more than is read, so the text stays
    // terminated.
    const ssize_t size = recv(connection, request, ipc::kLongestMessage, MSG_TRUNC | MSG_DONTWAIT);
    if (size <= 0 || size > static_cast<ssize_t>(ipc::kLongestMessage))
        return;
    auto* handler = FindInterface<CIPCHandler>("main");
    const std::string answer = handler && handler->HandleIPCMessage(request) ? "OK" : "ERROR";
    // The terminating null goes along, so "OK" is 3 bytes. MSG_NOSIGNAL keeps a peer that has
    // already gone from raising SIGPIPE.
    send(connection, answer.c_str(), answer.size() + 1, MSG_NOSIGNAL | MSG_DONTWAIT);
}

} // namespace

CPipeServer::CPipeServer() : stop_event_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

bool CPipeServer::Init(const std::string& name)
{
    {
        std::lock_guard lock(mutex_);
        serving_ = true;
    }
    const bool stopped = Listen(name) && Serve();
    listener_.Reset();
    std::lock_guard lock(mutex_);
    serving_ = false;
    ended_.notify_all();
    return stopped;
}

void CPipeServer::Stop()
{
    // Nothing reads the event back, so it stays signalled: a Stop that comes before the first poll
    // still ends Serve.
    eventfd_write(stop_event_.Get(), 1);
    std::unique_lock lock(mutex_);
    ended_.wait_for(lock, std::chrono::seconds(2), [this] { return !serving_; });
}

bool CPipeServer::Listen(const std::string& name)
{
    const std::string path = ipc::GetSocketPath(name);
    // Takes the place of an older socket in one step, and is never removed: it may be a younger client's by then.
    const std::string own_path = path + "." + std::to_string(getpid());
    sockaddr_un address;
    listener_.Reset(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (!listener_ || !stop_event_ || !ipc::FillAddress(own_path, address))
        return Fail("CreateNamedPipe");
    unlink(own_path.c_str());
    // The rename comes last, so whoever finds the public path meets a socket that already listens
    // and has its narrow rights.
    if (bind(listener_.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 ||
        chmod(own_path.c_str(), 0600) != 0 || listen(listener_.Get(), SOMAXCONN) != 0 ||
        std::rename(own_path.c_str(), path.c_str()) != 0)
        return Fail("CreateNamedPipe");
    return true;
}

bool CPipeServer::Serve()
{
    constexpr std::size_t most_connections = 64;
    std::vector<ipc::Descriptor> connections;
    bool pause = false; // after a connection that the system could not give
    while (true) {
        // The order matters below: the stop event is entry 0, connection i - 1 is entry i, and the
        // listener, when it is polled at all, is last.
        std::vector<pollfd> waiting{{stop_event_.Get(), POLLIN, 0}};
        for (const auto& connection : connections)
            waiting.push_back({connection.Get(), POLLIN, 0});
        if (!pause && connections.size() < most_connections)
            waiting.push_back({listener_.Get(), POLLIN, 0});

        if (poll(waiting.data(), waiting.size(), pause ? 100 : -1) < 0 && errno != EINTR)
            return Fail("poll");
        if (waiting.front().revents)
            return true;
        pause = false;

        // Goes backwards so that erasing one doesn't shift those still to be visited. A hang-up
        // counts too: Answer finds nothing to read and the connection is closed.
        for (std::size_t i = connections.size(); i > 0; --i) {
            if (!waiting[i].revents)
                continue;
            Answer(connections[i - 1].Get());
            connections.erase(connections.begin() + (i - 1));
        }
        if (waiting.back().fd != listener_.Get() || !waiting.back().revents)
            continue;
        ipc::Descriptor connection(accept4(listener_.Get(), nullptr, nullptr, SOCK_CLOEXEC));
        // A failed accept can leave the listener readable, and poll would return at once each
        // time. Leaving it out for one round of at most 100 ms prevents a busy loop.
        if (!connection)
            pause = true;
        else if (ipc::IsPeerAllowed(connection.Get()))
            connections.push_back(std::move(connection));
    }
}
