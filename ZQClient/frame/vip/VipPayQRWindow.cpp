#include "ZQClient/frame/vip/VipPayQRWindow.h"

#include <glog/logging.h>

#include <filesystem>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/QrBitmap.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"
#include "utility/FileSystem.h"
#include "utility/Time.h"

using utility::fs::FileSystem;

namespace {

constexpr unsigned kShowsMs = 300'000;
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

    WhenAnnounced(*this, EVENT_ID_ORDER_PAID, [this] { End(Paid); }); // also an earlier one: nobody pays twice
    WhenAnnounced(*this, EVENT_ID_ORDER_FAILED, [this](void* number) {
        if (*static_cast<const std::string*>(number) == order_sn_)
            End(Failed);
    });
    // Paid, or got elsewhere: who has opened this shall see it before they pay.
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (vip::GetAddedTime(change).count() > 0)
            End(TimedOut);
    });
    WhenSomebodyElseSignsIn([this] { PostMessage(WM_CLOSE); }); // after the window in which they did
    until_closed_.Start(kShowsMs, {}, [this] { End(TimedOut); });
}
