#pragma once

#include <cstdint>
#include <string>

// Small values that outlive the program, below keys such as LR"(SOFTWARE\VemoClient)". The user's lie in
// $XDG_CONFIG_HOME/vemo/registry.json, the machine's in /etc/xdg/vemo/registry.json. Letter case does not count.
// Every function gives 1 or 0; a failed read leaves the output alone. The forms with "32" are the same.
namespace utility::registry {

enum HKEY { HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE };

int CreateRegistryKey(HKEY root, const std::wstring& key);
int Create32RegistryKey(HKEY root, const std::wstring& key);

int ReadString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value);
// Fails for more than 256 characters.
int ReadSmallString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value);
int Read32SmallString(HKEY root, const std::wstring& key, const std::wstring& name, std::wstring& value);
int ReadDWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t* value);
int Read32DWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t* value);

// The key must exist.
int WriteString(HKEY root, const std::wstring& key, const std::wstring& name, const std::wstring& value);
int Write32String(HKEY root, const std::wstring& key, const std::wstring& name, const std::wstring& value);
int WriteDWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t value);
int Write32DWORD(HKEY root, const std::wstring& key, const std::wstring& name, std::uint32_t value);

} // namespace utility::registry
