#pragma once

#include <filesystem>

#include <boost/json.hpp>
#include <doctest/doctest.h>

#include "ZQClient/data/local/LocalData.h"
#include "tests/e2e/Viewer.h"
#include "utility/FileSystem.h"

namespace e2e {

// Before the client starts: leaves a signed-in viewer in its database, as an earlier run would have.
inline login::SavedUserInfo SignIn(Viewer& viewer, const std::string& email = "mira@example.org")
{
    const boost::json::value account =
        boost::json::parse(viewer.service.Control("sign-in", R"({"email": ")" + email + "\"}"));
    login::SavedUserInfo user;
    user.userId = account.at("userId").to_number<std::uint64_t>();
    user.token = account.at("token").as_string();
    user.accountType = 0;
    const std::wstring folder = utility::fs::FileSystem::get_appdata_dir();
    std::filesystem::create_directories(folder);
    REQUIRE(CLocalData(folder + L"zqclient.db").SaveUser(user));
    return user;
}

} // namespace e2e
