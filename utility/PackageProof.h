#pragma once

#include <cstdint>
#include <string>

#include "utility/File.h"

// An update package is a program file. Its proof is the operator's Ed25519 signature of the whole file, which lies
// beside it, on the server as on the disk.
namespace utility::package {

inline constexpr char kSignatureSuffix[] = ".sig";
inline constexpr std::int64_t kSignatureSize = 64;
inline constexpr std::int64_t kLargestSize = std::int64_t{1} << 30;

// Opens a plain file to read. None for a link, a folder, a pipe or a device, which are not even opened.
File OpenPlainFile(const std::string& path);

// What the signature's file holds; empty when that is no plain file of the right size.
std::string ReadSignature(const std::string& path);

// Whether the holder of that key (PEM, `update_key` of service.json) has signed exactly what the plain file holds. It
// reads all of the file, from the disk and not into memory: not for the UI thread, and for files that only this user
// can change. One that is cut short meanwhile ends the program.
bool IsProved(const std::string& path, const std::string& signature, const std::string& public_key);

} // namespace utility::package
