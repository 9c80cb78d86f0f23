#pragma once

#include <string>

#include "ZQClient/pipe/Socket.h"

// A second start's line to the running client. No call waits for longer than a few seconds.
class CPipeClient {
public:
    bool Open(const std::string& name);
    bool Write(const std::string& message);
    // The answer; empty when none comes.
    std::string Read();

private:
    ipc::Descriptor socket_;
};

// Hands a message to the running client: over its socket or, where that does not answer, to its main window. False when
// nobody took it: a client may have just begun, or be about to end.
bool SendToRunningInstance(const std::string& message);
