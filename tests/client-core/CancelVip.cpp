/*
 * Checks the text the uninstaller sends to the service, and how a flag and a number of days are
 * read from the answer.
 */
#include "ZQClient/installer/CancelVip.h"

#include <doctest/doctest.h>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/Client.h"

TEST_CASE("The uninstaller's request names the client")
{
    // Client id and version go into the request, so both are set first. Text is compared, so the
    // order of members counts.
    REQUIRE(utility::client::WriteClientID("ABC"));
    CZQClientEnvManager::GetInstance().version_code = "35";
    CHECK(
        installer::BuildUninstallCancelVIPRequest(installer::LEFT_FOR_UNINSTALLER) ==
        R"({"clientType":"windows_pc_vemo_default","clientVersion":"35","aliId":"ABC","userId":0,"operationType":1})");
}

TEST_CASE("The service's offer to stay")
{
    // The code must be exactly 0000. Missing days give 0, but days of the wrong type take the flag
    // with them.
    const struct {
        const char* answer;
        bool flag;
        int days;
    } cases[] = {
        {R"({"code":"0000","msg":"","data":{"flag":true,"days":7}})", true, 7},
        {R"({"code":"0000","data":{"flag":true}})", true, 0},
        {R"({"code":"0000","data":null})", false, 0},
        {R"({"code":"00000","msg":"","data":{"flag":true,"days":7}})", false, 0},
        {R"({"code":"0000","data":{"flag":true,"days":"7"}})", false, 0},
        {"", false, 0},
    };
    for (const auto& row : cases) {
        const auto result = installer::ParseUninstallCancelVIPResponse(row.answer);
        CHECK(result.flag == row.flag);
        CHECK(result.days == row.days);
    }
}
