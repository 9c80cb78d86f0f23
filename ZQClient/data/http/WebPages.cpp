#include "ZQClient/data/http/WebPages.h"

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "utility/Client.h"
#include "utility/System.h"

void OpenUserAgreement()
{
    utility::system::OpenLink(GetServerConfig().web_address + "/in/art/agreement-pcvemo");
}

void OpenPrivacyPolicy()
{
    const utility::client::ClientVersion version = utility::client::GetClientVersion();
    utility::system::OpenLink(GetServerConfig().web_address + "/in/art/privacy-pcvemo?ct=" +
                              CZQClientEnvManager::GetInstance().GetChannel() + "&cv=" + std::to_string(version.major) +
                              "." + std::to_string(version.minor) + "." + std::to_string(version.build));
}
