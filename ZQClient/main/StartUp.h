#pragma once

#include <string>

// What the client does before its main thread runs, step by step.
namespace startup {

// Whether this process is to be the client. Otherwise an installer is at work, or a client runs already and has got
// the request that this command line holds.
bool BecomeTheClient(int count, const char* const* arguments);

// The folders of this user; what downloads left half done is removed.
void CheckCacheDirs();

// Marker file, time zone, settings, launch mode, channel and language.
void FillEnvironment();

// The stored identity of this client, or a new one; logged with the version.
void CheckClientID();

// Processor and system as the service's requests name them; both are logged.
struct SystemInfo {
    std::string processor;
    std::string version;
};
SystemInfo GetSystemInfo();

// Where downloaded episodes go, if the settings have no such folder (any more). The start does not wait for the disk
// that it is on, so the worker threads must run.
void ChooseDownloadFolder();

} // namespace startup
