#pragma once

#include <functional>
#include <string>

#include "ZQClient/frame/notices/UpdatePackage.h"
#include "platform/nbase/WeakCallback.h"

// Asks whether there is a newer client, fetches its package and has the viewer asked. One offer in a run.
class CUpdateCheck : public nbase::SupportWeakCallback {
public:
    struct Host {
        std::function<void(std::function<void()> show)> queue_prompt;
        std::function<void()> on_forced; // this version is too old for the service
    };
    explicit CUpdateCheck(Host host) : host_(std::move(host)) {}

    void CheckUpdate();

private:
    void OnUpdateInfoResponse(const std::string& answer);
    void OnPackageFetched(update::Fetched result);
    void OnUpdatePackageRangeError();
    void ShowUpateWindow();
    void OnPromptEnded(int result);

    Host host_;
    bool versionCheckBusy = false; // and still after a prompt
    std::wstring updatePackagePath;
    bool updateForced = false;
    int rangeErrorRetries = 0;
};
