#include "ZQClient/frame/notices/UpdateCheck.h"

#include <glog/logging.h>

#include <chrono>
#include <utility>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/update/UpdateStruct.h"
#include "ZQClient/frame/notices/UpdateWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Log.h"
#include "utility/ServiceConfig.h"

using namespace std::chrono_literals;

namespace {

constexpr int kForced = 2;
constexpr int kMostRangeErrorRetries = 4;
constexpr auto kAMoment = 200ms;

} // namespace

void CUpdateCheck::CheckUpdate()
{
    if (!GetLoginInterface() || std::exchange(versionCheckBusy, true))
        return;
    CDataCenter::GetInstance().RequestVersionInfo(
        GetViewerToken(), ToWeakCallback([this](const std::string& answer) { OnUpdateInfoResponse(answer); }));
}

void CUpdateCheck::OnUpdateInfoResponse(const std::string& answer)
{
    versionCheckBusy = false;
    if (answer.empty()) {
        LOG(ERROR) << "CUpdateCheck::OnUpdateInfoResponse get empty json str.";
        return;
    }
    const update::UpdateInfo info = update::parser::ParseUpdateInfo(answer);
    updatePackagePath = info.updateStatus == 0 ? L"" : update::GetPackagePath(info.updateUrl);
    if (info.updateStatus == 0) {
        LOG(INFO) << "CUpdateCheck::OnUpdateInfoResponse there is no update.";
        return;
    }
    if (updatePackagePath.empty()) {
        LOG(ERROR) << "CUpdateCheck::OnUpdateInfoResponse update status=" << info.updateStatus
                   << " update url=" << utility::log::Masked(info.updateUrl);
        return;
    }
    if (utility::GetServiceConfig().update_key.empty()) {
        LOG(ERROR) << "CUpdateCheck::OnUpdateInfoResponse service.json has no update_key, skip update.";
        return;
    }

    versionCheckBusy = true;
    updateForced = info.updateStatus == kForced;
    if (updateForced)
        host_.on_forced();
    update::FetchPackage(info.updateUrl, updatePackagePath,
                         ToWeakCallback([this](update::Fetched result) { OnPackageFetched(result); }));
}

void CUpdateCheck::OnPackageFetched(update::Fetched result)
{
    if (result == update::Fetched::Proved)
        return host_.queue_prompt(ToWeakCallback([this] { ShowUpateWindow(); }));
    versionCheckBusy = false;
    if (result == update::Fetched::RangeError)
        OnUpdatePackageRangeError();
}

void CUpdateCheck::OnUpdatePackageRangeError()
{
    if (rangeErrorRetries++ < kMostRangeErrorRetries)
        nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback([this] { CheckUpdate(); }), kAMoment);
}

void CUpdateCheck::ShowUpateWindow()
{
    const std::wstring reason = updateForced ? TextOf(L"STRID_MAINFRAME_FOREUPDATE_TIP") : L"";
    auto* prompt = new CUpdateWindow(updatePackagePath, reason, updateForced);
    if (!prompt->Open(nullptr, ToWeakCallback([this](int result) { OnPromptEnded(result); }),
                      {.name = L"ZQClientUpdateWindow"}))
        return;
    PingbackContentExposureEvent event;
    event.contentName = updateForced ? "强制更新" : "提示更新";
    event.contentType = "弹窗";
    event.exposurePage = "首页";
    pingback::SendContentExposure(event);
}

void CUpdateCheck::OnPromptEnded(int result)
{
    CMainInterface* main = GetMainInterface();
    if (result == CUpdateWindow::PackageChanged) {
        versionCheckBusy = false;
        CheckUpdate();
    } else if (result == CUpdateWindow::Accepted && main) {
        main->ClearPopupQueue();
        nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback([main] { main->Exit(); }), kAMoment);
    }
}
