#pragma once

#include <string>

// A name that one process of this user can hold. It is free again when the holder releases it or ends, however it ends.
class CNamedLock {
public:
    CNamedLock() = default;
    ~CNamedLock() { Release(); }
    CNamedLock(const CNamedLock&) = delete;
    CNamedLock& operator=(const CNamedLock&) = delete;

    // False when another process holds the name. Where the system gives no lock at all, everybody has it.
    bool Take(const std::string& name);
    void Release();

private:
    int file_ = -1;
};

inline constexpr char kInstallerLock[] = "VemoClientAppInstallerGloabalMutex"; // held while an installer works
inline constexpr char kInstanceLock[] = "VemoClientAppGloabalMutex";           // held by the running client
