#pragma once

#include <sys/socket.h>
#include <sys/un.h>

#include <string>

namespace ipc {

// A file descriptor that is closed with its owner.
class Descriptor {
public:
    explicit Descriptor(int number = -1) : number_(number) {}
    ~Descriptor() { Reset(); }
    Descriptor(Descriptor&& other) noexcept : number_(other.Release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        Reset(other.Release());
        return *this;
    }

    int Get() const { return number_; }
    explicit operator bool() const { return number_ >= 0; }
    int Release()
    {
        const int number = number_;
        number_ = -1;
        return number;
    }
    void Reset(int number = -1);

private:
    int number_;
};

std::string GetSocketPath(const std::string& name);
// False when the path is too long for a socket.
bool FillAddress(const std::string& path, sockaddr_un& address);
// Only this user and the administrator may talk to the client.
bool IsPeerAllowed(int socket);

} // namespace ipc
