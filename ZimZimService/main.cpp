#include <unistd.h>

#include <string>

#include "ZimZimService/Control.h"
#include "ZimZimService/Log.h"
#include "ZimZimService/Service.h"

int main(int count, char** arguments)
{
    const std::string command = count > 1 ? arguments[1] : "";
    if (count > 1)
        ZQTVService::Print("main run with param " + command);

    if (command == "--install") {
        if (ZQTVService::Install())
            return 0;
        ZQTVService::Print("install zqtv service failed.");
        return 1;
    }
    if (command == "--delete") {
        ZQTVService::Stop();
        ZQTVService::Delete();
    } else if (!ZQTVService::Run()) {
        ZQTVService::Print("main Run ZQTV Service failed.");
    }
    _exit(0); // clients that are still being served are not waited for
}
