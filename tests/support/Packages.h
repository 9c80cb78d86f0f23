#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <doctest/doctest.h>

#include "tests/e2e/Viewer.h"

// Update packages, made and signed with the commands that the README gives the operator.
namespace packages {

using Path = std::filesystem::path;

inline std::string ReadFile(const Path& file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

inline void WriteFile(const Path& file, const std::string& content)
{
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << content;
}

// Its exit code.
inline int RunTool(const std::vector<std::string>& command)
{
    return e2e::Program("/usr/bin/env", command).WaitForEnd(60000).value_or(-1);
}

// The public half.
inline std::string MakeKey(const Path& key)
{
    REQUIRE(RunTool({"openssl", "genpkey", "-algorithm", "ed25519", "-out", key}) == 0);
    REQUIRE(RunTool({"openssl", "pkey", "-in", key, "-pubout", "-out", key.string() + ".pub"}) == 0);
    return ReadFile(key.string() + ".pub");
}

inline void Sign(const Path& package, const Path& key)
{
    REQUIRE(RunTool({"openssl", "pkeyutl", "-sign", "-rawin", "-inkey", key, "-in", package, "-out",
                     package.string() + ".sig"}) == 0);
}

} // namespace packages
