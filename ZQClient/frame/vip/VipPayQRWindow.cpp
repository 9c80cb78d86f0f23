#include "ZQClient/frame/vip/VipPayQRWindow.h"

#include <glog/logging.h>

#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/windows/QrCodeBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/RichEdit.h"

namespace {

constexpr unsigned kShowsMs = 300'000;
constexpr int kPixelsPerModule = 4;
constexpr int kAroundCode = 16;

} // namespace

std::optional<QrBitmap> CVipPayQRWindow::DrawCode(const std::string& order_sn)
{
    QrBitmap code;
    if (code.Encode(GetServerConfig().web_address + "/pc-pay-portlet?orderSn=" + order_sn))
        return code;
    LOG(ERROR) << "CVipPayQRWindow::DrawCode the payment page's address makes no code.";
    return {};
}

CVipPayQRWindow::CVipPayQRWindow(QrBitmap code, std::string order_sn)
    : CVipDialog(L"VipPayQrUI.xml", L"AppVIPPayQRWindowClass"), code_(std::move(code)), order_sn_(std::move(order_sn))
{
}

void CVipPayQRWindow::InitWindow()
{
    ui::Box* ground = nullptr;
    CQrCodeBox* image = nullptr;
    ui::RichEdit* tip = nullptr;
    if (!FindParts(GetRoot(), {{L"qr_image_bk", ground}, {L"qr_image", image}, {L"qr_tip1", tip}}))
        return;
    const int side = CQrCodeBox::SideFor(code_, kPixelsPerModule) + kAroundCode;
    ground->SetFixedWidth(side);
    ground->SetFixedHeight(side);
    image->SetCode(std::move(code_));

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
    until_closed_.Start(kShowsMs, {}, [this] { EndByItself(*this, [this] { End(TimedOut); }); });
}
