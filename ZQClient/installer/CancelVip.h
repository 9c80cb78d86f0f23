#pragma once

#include <string>

// What the service may offer a member who removes the client.
namespace installer {

enum CancelVipOperation { LEFT_FOR_UNINSTALLER = 1, ASKED_BY_UNINSTALLER = 2 };
// Who asks, as JSON text. The first is written to kRequestFile at every logout, the second sent to the service.
std::string BuildUninstallCancelVIPRequest(int operation);
inline constexpr wchar_t kRequestFile[] = L"UnInstallU.json"; // in the application-data folder

struct UninstallCancelVIPResult {
    bool flag = false; // there is an offer
    int days = 0;
};
UninstallCancelVIPResult ParseUninstallCancelVIPResponse(const std::string& answer);

} // namespace installer
