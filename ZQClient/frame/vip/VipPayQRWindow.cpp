#include "ZQClient/frame/vip/VipPayQRWindow.h"

#include <glog/logging.h>

#include <filesystem>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/QrBitmap.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"
#include "utility/FileSystem.h"
#include "utility/Time.h"

using utility::fs::FileSystem;

namespace {

constexpr std::uintptr_t TIMER_ID_VIP_PAY_STATUS_POLL = 348;
constexpr int kTickMs = 5000;
constexpr int kFirstPollTick = 3; // nobody pays faster
constexpr int kLastPollTick = 60;

constexpr wchar_t kCodeFile[] = L"vippayscan.bmp";
constexpr int kAroundCode = 32;

} // namespace

std::optional<CVipPayQRWindow::Code> CVipPayQRWindow::DrawCode(const std::string& order_sn)
{
    QrBitmap bitmap;
    const int side = bitmap.Encode(GetServerConfig().web_address + "/pc-pay-portlet?orderSn=" + order_sn);
    const std::wstring folder = FileSystem::get_user_cache_dir();
    FileSystem::clear_directory(folder, kCodeFile);
    const std::wstring path = folder + std::to_wstring(utility::time::GetCurrentTimestampInMS()) + kCodeFile;
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    if (side > 0 && FileSystem::save_local_string_file(path, bitmap.File()) == 1)
        return Code{path, side};
    LOG(ERROR) << "CVipPayQRWindow::DrawCode the picture of the payment page could not be made.";
    return {};
}

CVipPayQRWindow::CVipPayQRWindow(Code code, std::string order_sn)
    : CVipDialog(L"VipPayQrUI.xml", L"AppVIPPayQRWindowClass"), code_(std::move(code)), order_sn_(std::move(order_sn))
{
}

void CVipPayQRWindow::InitWindow()
{
    ui::Box* ground = nullptr;
    ui::Control* image = nullptr;
    ui::RichEdit* tip = nullptr;
    if (!FindParts(GetRoot(), {{L"qr_image_bk", ground}, {L"qr_image", image}, {L"qr_tip1", tip}}))
        return;
    image->SetBkImage(code_.path);
    ground->SetFixedWidth(code_.side + kAroundCode);
    ground->SetFixedHeight(code_.side + kAroundCode);

    tip->AddColorTextWithFont(TextOf(L"STRID_VIP_PAY_QR_TIP1_1"), L"white", L"system_bold_16");
    tip->AddColorTextWithFont(TextOf(L"STRID_VIP_PAY_QR_TIP1_2"), L"#FFF9A044", L"system_bold_underline_16");
    tip->AddColorTextWithFont(TextOf(L"STRID_VIP_PAY_QR_TIP1_3"), L"white", L"system_bold_16");
    tip->SetFixedHeight(tip->GetNaturalSize(tip->GetFixedWidth()).cy + 4);

    platform::SetTimer(GetHWND(), TIMER_ID_VIP_PAY_STATUS_POLL, kTickMs);
    // Paid, or got elsewhere: who has opened this shall see it before they pay.
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (vip::GetAddedTime(change).count() > 0)
            End(TimedOut);
    });
}

LRESULT CVipPayQRWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_TIMER && wParam == TIMER_ID_VIP_PAY_STATUS_POLL)
        return OnPollTimer(), 0;
    return CVipDialog::HandleMessage(message, wParam, lParam);
}

void CVipPayQRWindow::OnPollTimer()
{
    const int tick = ++poll_ticks_;
    if (tick < kFirstPollTick || tick > kLastPollTick)
        return;
    CDataCenter::GetInstance().RequestVipDeliverStatus(
        GetViewerToken(), order_sn_,
        ToWeakCallback([this, tick](const std::string& answer) { OnDeliverStatus(answer, tick); }));
}

void CVipPayQRWindow::OnDeliverStatus(const std::string& answer, int tick)
{
    const int state = pay::vip_pay_parser::IsVipPaySuccess(answer);
    if (state != 0)
        End(state > 0 ? Paid : Failed);
    else if (tick == kLastPollTick)
        End(TimedOut);
}
