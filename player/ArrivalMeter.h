#pragma once

#include <cstdint>
#include <map>

namespace player {

// Tells whether data arrives for a stream that is being opened. The engine counts nothing until it has opened it, so
// this asks the system: about all connections that the process has made since, which may be a few more than the
// engine's.
class ArrivalMeter {
public:
    void Restart();            // before the engine gets the address
    std::uint64_t TakeBytes(); // that came since the last call

private:
    using Connections = std::map<std::uint64_t, std::uint64_t>; // the bytes that each has received, by its inode
    static Connections Look();

    Connections older_;
    Connections last_;
};

} // namespace player
