#pragma once

#include <cstdint>
#include <string>

// Who this client is: its identity, its distribution channel and its version.
namespace utility::client {

// Made from the network adapters and the firmware of this machine, or random where both say nothing. Never empty;
// stores nothing.
std::string GenerateClientID();

// The stored identity, empty when there is none. The settings store has one view; the forms with "32" are the same.
std::string ReadClientID();
std::string GetClientID(); // the stored one, else a generated one
std::string Read32ClientID();
std::wstring ReadWClientID();
bool WriteClientID(const std::string& id);
bool Write32ClientID(const std::string& id);

// The distribution channel, which whoever installs the client writes into the machine's settings store.
std::string ReadChannelID();

namespace updatelog {
std::uint32_t ReadBlockContent();
bool WriteBlockContent();
} // namespace updatelog

struct ClientVersion {
    std::int16_t major = 0;
    std::int16_t minor = 0;
    std::int16_t build = 0;
    std::int16_t revision = 0;
};

// Of the running program, also when a library asks; all zero when it has none.
ClientVersion GetClientVersion();
ClientVersion GetFileVersion(const std::wstring& path);
// "1.2.3" or "1.2.3.4"; what can't be read stays 0.
ClientVersion ParseClientVersion(const std::string& text);

bool BiggerThan(const ClientVersion& a, const ClientVersion& b);
bool Equals(const ClientVersion& a, const ClientVersion& b);
// The same without the revision.
bool BiggerThan3(const ClientVersion& a, const ClientVersion& b);
bool Equals3(const ClientVersion& a, const ClientVersion& b);

} // namespace utility::client

namespace utility::uuid {

// A random UUID in lower case. Throws when the system gives no random bytes.
std::string GenerateGUID();

} // namespace utility::uuid
