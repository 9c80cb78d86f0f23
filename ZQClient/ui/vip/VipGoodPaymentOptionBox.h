/*
 * Declares an option that keeps its own channel and callback. The label and the logo request come
 * with Init, not with the constructor.
 */
#pragma once

#include <functional>

#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Option.h"

// One way to pay, with its logo.
class CVipGoodPaymentOptionBox : public ui::OptionBox {
public:
    CVipGoodPaymentOptionBox(pay::PayChannel channel, std::function<void()> on_logo);

    void Init() override;
    const pay::PayChannel& GetChannel() const { return channel_; }
    const std::wstring& GetLogoPath() const { return logo_path_; } // empty until it is there

private:
    void HandleImage();
    void ShowImage(const std::wstring& path);

    pay::PayChannel channel_;
    std::function<void()> on_logo_;
    // Null until Init, and ShowImage uses it without a check, so loading must start after it is
    // set.
    ui::Label* name_ = nullptr;
    CWantedPicture logo_;
    std::wstring logo_path_;
};
