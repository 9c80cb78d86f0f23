#pragma once

#include <string>

#include "utility/Client.h"

// The running client's version, "1.100.0.0", and the same without its last number.
inline std::string ShortVersionText()
{
    const auto version = utility::client::GetClientVersion();
    return std::to_string(version.major) + "." + std::to_string(version.minor) + "." + std::to_string(version.build);
}

inline std::string VersionText()
{
    return ShortVersionText() + "." + std::to_string(utility::client::GetClientVersion().revision);
}
