#include <ifaddrs.h>
#include <netpacket/packet.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>

#include "utility/Client.h"
#include "utility/CrashDump.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/Registry.h"
#include "utility/String.h"

namespace utility::client {

namespace {

const std::wstring kProductKey = LR"(SOFTWARE\VemoClient)";
const std::wstring kClientKey = LR"(SOFTWARE\VemoClient\VemoClient)";

// The hardware addresses of all adapters, in the order of their names, which stays the same from start to start.
std::string AdapterAddresses()
{
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0)
        return "";
    std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(list, freeifaddrs);
    std::map<std::string, std::string> addresses;
    for (const ifaddrs* adapter = list; adapter; adapter = adapter->ifa_next) {
        if (!adapter->ifa_addr || adapter->ifa_addr->sa_family != AF_PACKET)
            continue;
        const auto* hardware = reinterpret_cast<const sockaddr_ll*>(adapter->ifa_addr);
        std::string bytes(reinterpret_cast<const char*>(hardware->sll_addr),
                          std::min<std::size_t>(hardware->sll_halen, sizeof hardware->sll_addr));
        if (bytes.find_first_not_of('\0') == std::string::npos)
            continue;
        std::string& text = addresses[adapter->ifa_name];
        for (char byte : bytes)
            text += (text.empty() ? "" : "-") + encrypt::hex::HexEncode({byte});
    }
    std::string all;
    for (const auto& [name, text] : addresses)
        all += text;
    return all;
}

// The system's UUID, where this user may read it. The kernel has put its bytes in order.
std::string FirmwareUUID()
{
    std::string uuid;
    fs::FileSystem::load_local_string_file(L"/sys/class/dmi/id/product_uuid", uuid);
    std::transform(uuid.begin(), uuid.end(), uuid.begin(), [](unsigned char digit) { return std::toupper(digit); });
    uuid = uuid.substr(0, uuid.find('\n'));
    bool says_nothing =
        uuid.find_first_not_of("0-") == std::string::npos || uuid.find_first_not_of("F-") == std::string::npos;
    return says_nothing ? "" : uuid;
}

// Kept from the first reading on: each request and each usage event names it.
struct KnownID {
    std::mutex mutex;
    std::wstring id;
};

KnownID& GetKnownID()
{
    static KnownID& known = *new KnownID;
    return known;
}

} // namespace

std::string GenerateClientID()
{
    std::string hardware = AdapterAddresses() + FirmwareUUID();
    return hardware.empty() ? uuid::GenerateGUID() : encrypt::md5::GetMD5(hardware);
}

std::wstring ReadWClientID()
{
    KnownID& known = GetKnownID();
    const std::lock_guard lock(known.mutex);
    if (known.id.empty())
        registry::ReadSmallString(registry::HKEY_CURRENT_USER, kProductKey, L"ClientID", known.id);
    return known.id;
}

std::string GetClientID()
{
    const std::string stored = ReadClientID();
    return stored.empty() ? GenerateClientID() : stored;
}

std::string ReadClientID()
{
    return string::ws2s(ReadWClientID());
}
std::string Read32ClientID()
{
    return ReadClientID();
}

bool WriteClientID(const std::string& id)
{
    bool written = registry::CreateRegistryKey(registry::HKEY_CURRENT_USER, kProductKey) &&
                   registry::WriteString(registry::HKEY_CURRENT_USER, kProductKey, L"ClientID", string::s2ws(id));
    {
        const std::lock_guard lock(GetKnownID().mutex);
        GetKnownID().id.clear(); // it is read again, in case it was not written
    }
    system::PrepareDumpName();
    return written;
}

bool Write32ClientID(const std::string& id)
{
    return WriteClientID(id);
}

std::string ReadChannelID()
{
    std::wstring channel;
    registry::Read32SmallString(registry::HKEY_LOCAL_MACHINE, kClientKey, L"ChannelID", channel);
    return string::ws2s(channel);
}

std::uint32_t updatelog::ReadBlockContent()
{
    std::uint32_t value = 0;
    registry::Read32DWORD(registry::HKEY_CURRENT_USER, kClientKey, L"ContentBlockTip", &value);
    return value;
}

bool updatelog::WriteBlockContent()
{
    return registry::Create32RegistryKey(registry::HKEY_CURRENT_USER, kClientKey) &&
           registry::Write32DWORD(registry::HKEY_CURRENT_USER, kClientKey, L"ContentBlockTip", 1);
}

} // namespace utility::client

std::string utility::uuid::GenerateGUID()
{
    std::string bytes(16, '\0');
    if (getentropy(bytes.data(), bytes.size()) != 0)
        throw std::system_error(errno, std::generic_category(), "no random bytes");
    bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40); // version 4
    bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80); // variant 10
    std::string text = string::to_lower(encrypt::hex::HexEncode(bytes));
    for (std::size_t group : {20, 16, 12, 8})
        text.insert(group, 1, '-');
    return text;
}
