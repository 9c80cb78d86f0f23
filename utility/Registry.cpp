/*
 * Keeps registry-like values in one JSON file for each root: an object of keys, each an object of
 * named values. Writes go through Change, which locks, loads, edits and saves the whole store;
 * reads go through Find, which loads the file anew without the lock. Nothing is cached between
 * calls, so a read sees what other processes have saved.
 */
#include "utility/Registry.h"

#include <sys/file.h>

#include <boost/json.hpp>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <optional>
#include <sstream>

#include "utility/File.h"
#include "utility/FileSystem.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace utility::registry {

namespace {

namespace json = boost::json;
using fs::FileSystem;

// Gives the first folder of the list that already has a store, otherwise the first of the list, so
// that a write has a place to go. With "/a:/b" and a store only below /b, the result is
// "/b/vemo/". An empty variable counts as unset.
std::wstring MachineFolder()
{
    const char* folders = std::getenv("XDG_CONFIG_DIRS");
    std::istringstream list(folders && *folders ? folders : "/etc/xdg");
    std::wstring first;
    for (std::string folder; std::getline(list, folder, ':');) {
        std::wstring here = string::s2ws(folder) + L"/vemo/";
        if (FileSystem::path_file_exists(here + L"registry.json"))
            return here;
        if (first.empty())
            first = here;
    }
    return first;
}

std::wstring StoreFolder(HKEY root)
{
    return root == HKEY_CURRENT_USER ? ConfigFolder() : MachineFolder();
}

// The JSON lookup is exact, so writers and readers must both fold. A member put into the file by
// hand with capital letters is not found.
std::string Folded(const std::wstring& name)
{
    return string::to_lower(string::ws2s(name));
}

// All keys with their values.
json::object Load(const std::wstring& folder)
{
    std::string text;
    boost::system::error_code ignored;
    FileSystem::load_local_string_file(folder + L"registry.json", text);
    // With an error code, parse gives null instead of throwing, so broken text counts as a store
    // without keys.
    json::value value = json::parse(text, ignored);
    return value.is_object() ? value.get_object() : json::object();
}

// Changes the store as one step, whoever else does too. change(keys) says whether there is something to write.
int Change(HKEY root, const std::function<bool(json::object&)>& change)
{
    const std::wstring folder = StoreFolder(root);
    // A failure here needs no check of its own: without the folder the lock file can't be opened,
    // and the call gives 0.
    std::error_code ignored;
    std::filesystem::create_directories(string::ws2s(folder), ignored);
    // The lock has a file of its own, so it doesn't depend on what saving does to registry.json.
    // Each call opens it anew, which makes flock keep threads of one process apart as well as
    // processes. It is held until the function returns, after the save.
    File lock(open(string::ws2s(folder + L"registry.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!lock || flock(lock.Get(), LOCK_EX) != 0)
        return 0;
    json::object keys = Load(folder);
    // When change gives false, nothing is saved and the result is 0.
    return change(keys) && FileSystem::save_local_string_file(folder + L"registry.json", json::serialize(keys));
}

int Write(HKEY root, const std::wstring& key, const std::wstring& name, const json::value& value)
{
    return Change(root, [&](json::object& keys) {
        // Without the key nothing is created and the store stays as it is. An existing value is
        // replaced, whatever its type was.
        json::value* values = keys.if_contains(Folded(key));
        if (values && values->is_object())
            values->get_object()[Folded(name)] = value;
        return values && values->is_object();
    });
}

// Values that the desktop has, not we: the folder whose programs start with the session.
std::optional<json::value> DesktopValue(const std::string& key, const std::string& name)
{
    // Both names arrive folded, so they are compared in lower case. Only the key's ending counts,
    // and the root plays no part.
    if (!key.ends_with("\\explorer\\shell folders") || name != "startup")
        return std::nullopt;
    std::string folder = string::ws2s(BaseFolder("XDG_CONFIG_HOME", "/.config")) + "autostart";
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    return json::value(folder);
}

// A desktop value goes before a stored one of the same name. The result is a copy, because the
// loaded store ends with this function.
std::optional<json::value> Find(HKEY root, const std::wstring& key, const std::wstring& name)
{
    if (auto value = DesktopValue(Folded(key), Folded(name)))
        return value;
    json::object keys = Load(StoreFolder(root));
    const json::value* values = keys.if_contains(Folded(key));
    const json::value* value = values && values->is_object() ? values->get_object().if_contains(Folded(name)) : nullptr;
    return value ? std::optional(*value) : std::nullopt;
}

} // namespace

int CreateRegistryKey(HKEY root, const std::wstring& key)
{
    // emplace leaves a key that exists alone, so creating it again keeps its values. The comma
    // makes the answer true either way.
    return Change(root, [&](json::object& keys) { return keys.emplace(Folded(key), json::object()), true; });
}

int ReadString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value)
{
    auto found = Find(root, key, name);
    if (!found || !found->is_string())
        return 0;
    std::wstring text = string::s2ws(std::string_view(found->get_string()));
    // A JSON string may hold a null character; the text ends before the first one.
    value = text.substr(0, text.find(L'\0'));
    return 1;
}

int ReadSmallString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value)
{
    constexpr std::size_t kLongest = 256;
    std::wstring text;
    // Reads into a local text first, so that one too long leaves the caller's value alone. The
    // length is counted after conversion: 256 code points pass, 257 fail.
    if (!ReadString(root, key, name, text) || text.size() > kLongest)
        return 0;
    value = text;
    return 1;
}

int ReadDWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t* value)
{
    auto found = Find(root, key, name);
    // A missing value becomes null, which is no number. Numbers that don't fit, such as -1, 1.5 or
    // 4294967296, fail the same way.
    const auto number = json::try_value_to<std::uint32_t>(found.value_or(nullptr));
    if (!number)
        return 0;
    *value = *number;
    return 1;
}

int WriteString(HKEY root, const std::wstring& key, const std::wstring& name, const std::wstring& value)
{
    return Write(root, key, name, json::value(string::ws2s(value)));
}

int WriteDWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t value)
{
    return Write(root, key, name, json::value(value));
}

int Create32RegistryKey(HKEY root, const std::wstring& key)
{
    return CreateRegistryKey(root, key);
}

int Read32SmallString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value)
{
    return ReadSmallString(root, key, name, value);
}

int Read32DWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t* value)
{
    return ReadDWORD(root, key, name, value);
}

int Write32String(HKEY root, const std::wstring& key, const std::wstring& name, const std::wstring& value)
{
    return WriteString(root, key, name, value);
}

int Write32DWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t value)
{
    return WriteDWORD(root, key, name, value);
}

} // namespace utility::registry
