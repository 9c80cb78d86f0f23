/*
 * Checks what the library keeps about a client: its IDs, the settings store, version numbers and
 * the service's configuration. The cases work in folders that HOME and XDG_CONFIG_HOME name, so
 * both must be set before the program starts. The identity case also needs a store that holds no
 * client ID yet, as it begins by reading an empty one.
 */
#include "utility/Client.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <filesystem>
#include <thread>
#include <vector>

#include "utility/FileSystem.h"
#include "utility/Registry.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

using namespace utility;
using namespace utility::client;

TEST_CASE("The client's identity")
{
    // An ID of 32 characters must come out the same on the next call; one of 36, the length of a
    // UUID with hyphens, is not compared.
    const std::string id = GenerateClientID();
    if (id.size() == 32)
        CHECK(GenerateClientID() == id);
    else
        CHECK(id.size() == 36);

    CHECK(ReadClientID() == "");
    CHECK(WriteClientID(id));
    CHECK(Write32ClientID(id));
    CHECK(ReadClientID() == id);
    CHECK(Read32ClientID() == id);
    // 256 characters still read back. An ID of 257 reads as empty, not as one cut to 256.
    for (std::size_t length : {256, 257}) {
        WriteClientID(std::string(length, 'x'));
        CHECK(ReadClientID().size() == (length == 256 ? 256 : 0));
    }
}

TEST_CASE("Random UUIDs")
{
    const std::string id = uuid::GenerateGUID();
    CHECK(id.size() == 36);
    for (std::size_t at : {8, 13, 18, 23})
        CHECK(id[at] == '-');
    // The third group begins at 14 with the version, 4; the fourth begins at 19 with the variant,
    // one of 8, 9, a and b.
    CHECK(id[14] == '4');
    CHECK(std::string("89ab").find(id[19]) != std::string::npos);
    CHECK(id != uuid::GenerateGUID());
}

TEST_CASE("What the installer writes for the whole machine")
{
    const std::string folder = std::string(std::getenv("HOME")) + "/machine";
    setenv("XDG_CONFIG_DIRS", (folder + ":/etc/xdg").c_str(), 1);
    // This read comes before the file exists, so a miss must not be remembered: the same call has
    // to find pc_7 below.
    CHECK(ReadChannelID() == "");
    std::filesystem::create_directories(folder + "/vemo");
    fs::FileSystem::save_local_string_file(string::s2ws(folder) + L"/vemo/registry.json",
                                           R"({"software\\vemoclient\\vemoclient":{"channelid":"pc_7"}})");
    CHECK(ReadChannelID() == "pc_7");
}

TEST_CASE("The settings store")
{
    using namespace utility::registry;
    const std::wstring key = LR"(SOFTWARE\Test)";
    std::wstring text = L"before";
    std::uint32_t number = 7;
    // Here 1 is success and 0 failure. A write does not create its key, and a failed read leaves
    // its output as it was.
    CHECK(WriteString(HKEY_CURRENT_USER, key, L"a", L"1") == 0);
    CHECK(CreateRegistryKey(HKEY_CURRENT_USER, key) == 1);
    CHECK(ReadString(HKEY_CURRENT_USER, key, L"a", text) == 0);
    CHECK(ReadDWORD(HKEY_CURRENT_USER, key, L"a", &number) == 0);
    CHECK(text == L"before");
    CHECK(number == 7);

    // ReadSmallString refuses a text this long, while ReadString returns all of it and finds key
    // and name whatever their case.
    CHECK(WriteString(HKEY_CURRENT_USER, key, L"a", std::wstring(5000, L'\u4E2D')) == 1);
    CHECK(ReadSmallString(HKEY_CURRENT_USER, key, L"a", text) == 0);
    CHECK(ReadString(HKEY_CURRENT_USER, LR"(software\TEST)", L"A", text) == 1);
    CHECK(text == std::wstring(5000, L'\u4E2D'));
    CHECK(WriteString(HKEY_CURRENT_USER, key, L"a", L"") == 1);
    CHECK(ReadSmallString(HKEY_CURRENT_USER, key, L"a", text) == 1);
    CHECK(text == L"");
    CHECK(Write32DWORD(HKEY_CURRENT_USER, key, L"n", 0xFFFFFFFF) == 1);
    CHECK(ReadDWORD(HKEY_CURRENT_USER, key, L"n", &number) == 1);
    CHECK(number == 0xFFFFFFFF);
    CHECK(CreateRegistryKey(HKEY_CURRENT_USER, key) == 1); // keeps what is there
    CHECK(ReadDWORD(HKEY_CURRENT_USER, key, L"n", &number) == 1);

    CHECK(updatelog::ReadBlockContent() == 0);
    CHECK(updatelog::WriteBlockContent());
    CHECK(updatelog::ReadBlockContent() == 1);

    // Writers do not undo each other.
    std::vector<std::thread> writers;
    // Each thread adds a name of its own to one key. Were a write to save an outdated copy of the
    // key, names added meanwhile would be lost.
    for (int i = 0; i < 8; ++i)
        writers.emplace_back([&, i] { WriteDWORD(HKEY_CURRENT_USER, key, L"w" + std::to_wstring(i), 1); });
    for (std::thread& writer : writers)
        writer.join();
    for (int i = 0; i < 8; ++i)
        CHECK(ReadDWORD(HKEY_CURRENT_USER, key, L"w" + std::to_wstring(i), &number) == 1);

    CHECK(ReadSmallString(HKEY_CURRENT_USER, LR"(SOFTWARE\Microsoft\Windows\CurrentVersion\Explorer\Shell Folders)",
                          L"Startup", text) == 1);
    CHECK(fs::FileSystem::path_is_folder(text));
}

TEST_CASE("Versions")
{
    const ClientVersion own = GetClientVersion();
    CHECK(own.major >= 1);
    CHECK(Equals(GetFileVersion(fs::FileSystem::GetCurrentProcessDirectory() + L"libutility.so"), own));
    CHECK(Equals(GetFileVersion(L"/bin/sh"), {}));
    CHECK(Equals(GetFileVersion(L"/etc/passwd"), {}));

    // Parsing needs two parts, takes four at most and skips text after a part's digits: "3rc1"
    // counts as 3. A part keeps 16 bits, so 70000 becomes 70000 - 65536 = 4464, but one as long as
    // 99999999999 ends the parsing.
    for (const auto& [text, version] : {std::pair<std::string, ClientVersion>{"10.20.30.40", {10, 20, 30, 40}},
                                        {" 7.8.9", {7, 8, 9, 0}},
                                        {"1.2.3.4.5", {1, 2, 3, 4}},
                                        {"1.2.", {1, 2, 0, 0}},
                                        {"1.2.x", {1, 2, 0, 0}},
                                        {"r1.2.3", {}},
                                        {"1.+2.3rc1.70000", {1, 2, 3, 4464}},
                                        {"1.99999999999.3", {1, 0, 0, 0}},
                                        {"12", {}},
                                        {"", {}}}) {
        CAPTURE(text);
        CHECK(Equals(ParseClientVersion(text), version));
    }
    CHECK(BiggerThan({1, 2, 3, 9}, {1, 2, 3, 0}));
    CHECK_FALSE(BiggerThan3({1, 2, 3, 9}, {1, 2, 3, 0}));
    // 40000 in a signed 16-bit field is -25536, and the comparison takes it as negative, so below
    // 1.
    CHECK_FALSE(BiggerThan({1, 0, -25536, 0}, {1, 0, 1, 0}));
    CHECK(Equals3({2, 1, 0, 7}, {2, 1, 0, 9}));
    CHECK_FALSE(Equals({2, 1, 0, 7}, {2, 1, 0, 9}));
}

TEST_CASE("The service's configuration")
{
    const std::wstring folder = string::s2ws(std::getenv("XDG_CONFIG_HOME")) + L"/vemo/";
    std::filesystem::create_directories(string::ws2s(folder));
    fs::FileSystem::save_local_string_file(folder + L"service.json", R"({
        "api_host": "127.0.0.1:8443", "certificate_file": "certificates/ca.pem", "request_key_seed": 7,
        "send_plain_request_key": true, "user_type_key": 12, "cloud_log": {"access_key_id": "id"}})");
    const ServiceConfig& config = GetServiceConfig();
    CHECK(config.api_host == "127.0.0.1:8443");
    // A relative certificate path counts from the folder of service.json.
    CHECK(config.certificate_file == string::ws2s(folder) + "certificates/ca.pem");
    CHECK(config.request_key_seed == 7);
    CHECK(config.send_plain_request_key);
    // A number where text belongs leaves this field empty and does not spoil the others.
    CHECK(config.user_type_key == "");
    CHECK(config.cloud_log.access_key_id == "id");
    CHECK(config.file == folder + L"service.json");
}
