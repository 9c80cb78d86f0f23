#include "ZQClient/data/http/WebPages.h"

#include "ZQClient/core/VersionText.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "utility/System.h"

void OpenUserAgreement()
{
    utility::system::OpenLink(GetServerConfig().web_address + "/in/art/agreement-pcvemo");
}

void OpenPrivacyPolicy()
{
    utility::system::OpenLink(GetServerConfig().web_address + "/in/art/privacy-pcvemo?ct=" +
                              CZQClientEnvManager::GetInstance().GetChannel() + "&cv=" + ShortVersionText());
}
