#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "ZQClient/pipe/Socket.h"

// The running client's ear: each connection brings one message for the handler that is registered as "main", and gets
// "OK" or "ERROR". Two clients may serve one name for a while, as in a restart; the later one gets the messages.
class CPipeServer {
public:
    CPipeServer();

    // Serves until Stop is called; false when it can't go on. Runs on thread PIPE_SERVER.
    bool Init(const std::string& name);
    // From another thread. Returns when Init has, so that the handler may go; waits two seconds at most.
    void Stop();

private:
    bool Listen(const std::string& name);
    bool Serve();

    ipc::Descriptor stop_event_;
    ipc::Descriptor listener_;
    std::mutex mutex_;
    std::condition_variable ended_;
    bool serving_ = false;
};
