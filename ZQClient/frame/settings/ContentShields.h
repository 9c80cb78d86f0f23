#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>

#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/CheckBox.h"

// The two switches of the settings that hide content. The service keeps them for the account, and a switch shows only
// what the service has said.
class CContentShields {
public:
    struct Host {
        std::function<void()> ask_to_sign_in;
        std::function<void(const wchar_t* why)> on_error;
    };
    CContentShields(ui::CheckBox& sex, ui::CheckBox& lgbt, Host host);

    // For whoever is signed in now. Answers that are still on their way are dropped.
    void Refresh(bool unavailable);
    bool HasChanged() const { return shieldChanged; }

private:
    struct Shield {
        std::string id;
        ui::CheckBox* box;
    };

    void OnShieldMsgResponse(const std::string& answer);
    void BlockCheckClick(const Shield& shield, bool on);
    void OnShieldSet(const Shield& shield, bool on, const std::string& answer);

    const std::array<Shield, 2> shields_;
    Host host_;
    bool shieldChanged = false;
    std::unique_ptr<nbase::SupportWeakCallback> shieldRequestAnchor; // none: a click asks for the shields first
};
