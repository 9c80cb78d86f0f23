#pragma once

#include <functional>
#include <string>

// The package of a new version on its way from the service to its start. Without its proof (utility/PackageProof.h) it
// gets neither its name nor the right to run. Called on the UI thread, which gets the answers too; bind them weakly.
namespace update {

// Where the package of that address is kept. Empty unless the address is https and ends in a plain name.
std::wstring GetPackagePath(const std::string& url);

enum class Fetched { Proved, Failed, RangeError };
// Downloads the package and its signature, unless the two lie there already and prove each other.
void FetchPackage(const std::string& url, const std::wstring& path, std::function<void(Fetched)> done);

enum class Started { Yes, NotProved, Failed };
void StartPackage(const std::wstring& path, std::function<void(Started)> done);

} // namespace update
