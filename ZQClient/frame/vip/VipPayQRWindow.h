#pragma once

#include <optional>

#include "ZQClient/frame/vip/VipDialog.h"
#include "ZQClient/ui/QrBitmap.h"
#include "ZQClient/ui/windows/CountDown.h"

// Shows the page that pays an order as a code for the viewer's phone, until something has become of it.
class CVipPayQRWindow : public CVipDialog {
public:
    enum Outcome { Paid = Accepted, ClosedByViewer = Cancelled, Failed, TimedOut };

    static std::optional<QrBitmap> DrawCode(const std::string& order_sn); // of the order's page

    CVipPayQRWindow(QrBitmap code, std::string order_sn);

private:
    void InitWindow() override;

    QrBitmap code_;
    std::string order_sn_;
    CCountDown until_closed_; // sleep counts, as it does for the order
};
