#pragma once

#include <optional>

#include "ZQClient/frame/vip/VipDialog.h"
#include "ZQClient/ui/windows/CountDown.h"

// Shows the page that pays an order as a code for the viewer's phone, until something has become of it.
class CVipPayQRWindow : public CVipDialog {
public:
    enum Outcome { Paid = Accepted, ClosedByViewer = Cancelled, Failed, TimedOut };

    struct Code {
        std::wstring path;
        int side = 0; // pixels
    };
    // Writes the picture of the order's page in place of the one before.
    static std::optional<Code> DrawCode(const std::string& order_sn);

    CVipPayQRWindow(Code code, std::string order_sn);

private:
    void InitWindow() override;

    Code code_;
    std::string order_sn_;
    CCountDown until_closed_; // sleep counts, as it does for the order
};
