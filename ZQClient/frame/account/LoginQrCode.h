#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>

#include "ZQClient/core/GrowingPause.h"
#include "platform/nbase/WeakCallback.h"

class CQrCodeBox;
namespace ui {
class Box;
class Control;
} // namespace ui

// The side of the login window that shows a code for the viewer's phone, and asks the service whether it was read. A
// code that has expired is replaced.
class CLoginQrCode {
public:
    using OnGranted = std::function<void(const std::string& answer)>; // as that of a sign-in by password

    bool Init(ui::Box* skin, OnGranted on_granted);
    void RequestLoginQrCode(); // begins, or begins anew
    void Stop() { running_.Cancel(); }
    bool IsRunning() const { return running_.HasUsed(); }

private:
    void OnLoginQrCodeResponse(const std::string& answer);
    void AskForState();
    void OnQrCodeLoginStatusResponse(const std::string& answer);
    void ShowOnly(const ui::Control* shown);

    CQrCodeBox* code_ = nullptr;
    ui::Control* loading_ = nullptr;
    ui::Control* failed_ = nullptr;
    OnGranted on_granted_;
    std::string oauth_key_;
    std::uint64_t next_question_ = 0; // ticks; 0: as soon as may be
    GrowingPause before_next_try_{std::chrono::milliseconds(1500), std::chrono::seconds(5)};
    nbase::WeakCallbackFlag running_;
};
