/*
 * Ties two check boxes to switches that the service keeps. Refresh asks for their state,
 * OnShieldMsgResponse shows it, and a click goes through BlockCheckClick to OnShieldSet, which
 * moves the box only on success. The callbacks of the current round hang on shieldRequestAnchor:
 * resetting it drops answers still due, and while it is empty a signed-in viewer's click loads the
 * state instead of changing it.
 */
#include "ZQClient/frame/settings/ContentShields.h"

#include <glog/logging.h>

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/setting/SettingStruct.h"
#include "ZQClient/ui/windows/OffUntilAnswer.h"
#include "ZQClient/ui/windows/Skin.h"

CContentShields::CContentShields(ui::CheckBox& sex, ui::CheckBox& lgbt, Host host)
    : shields_{{{"1", &sex}, {"2", &lgbt}}}, host_(std::move(host))
{
    // The handlers keep this and references into shields_, so the object has to stay where it is
    // while the boxes can still send events.
    for (const Shield& shield : shields_)
        for (const ui::EventType type : {ui::EventType::Select, ui::EventType::Unselect})
            When(*shield.box, type, [this, &shield, type] { BlockCheckClick(shield, type == ui::EventType::Select); });
}

void CContentShields::Refresh(bool unavailable)
{
    const std::string token = GetViewerToken();
    for (const Shield& shield : shields_) {
        shield.box->Selected(false);
        // Signed out, the boxes stay enabled so that a click can ask for the sign-in. Signed in,
        // they wait disabled for the answer.
        shield.box->SetEnabled(!unavailable && token.empty());
    }
    shieldRequestAnchor.reset();
    if (unavailable || token.empty())
        return;
    shieldRequestAnchor = std::make_unique<nbase::SupportWeakCallback>();
    CDataCenter::GetInstance().RequestGetShieldInfo(
        token, shieldRequestAnchor->ToWeakCallback([this](const std::string& answer) { OnShieldMsgResponse(answer); }));
}

void CContentShields::OnShieldMsgResponse(const std::string& answer)
{
    const auto answered = setting::setting_parser::parse_shield_msg(answer);
    if (!answered) {
        LOG(ERROR) << "CSettingsWindow::OnShieldMsgResponse shield msg empty json.";
        shieldRequestAnchor.reset(); // a click asks again
        for (const Shield& shield : shields_)
            shield.box->SetEnabled(true);
        return host_.on_error(data::WhyNot(answer));
    }
    for (const setting::ShieldInfo& info : *answered) {
        const auto shield = std::ranges::find(shields_, info.id, &Shield::id);
        if (shield == shields_.end())
            continue;
        shield->box->SetEnabled(true);
        shield->box->Selected(info.shieldOn);
    }
    // A switch that the answer did not name is still disabled from Refresh, which is how it is
    // noticed here.
    if (std::ranges::any_of(shields_, [](const Shield& shield) { return !shield.box->IsEnabled(); }))
        host_.on_error(data::WhyNot(answer));
}

void CContentShields::BlockCheckClick(const Shield& shield, bool on)
{
    // The click has already flipped the box, so it is put back until the service agrees.
    shield.box->Selected(!on);
    const std::string token = GetViewerToken();
    if (token.empty())
        return host_.ask_to_sign_in();
    if (!shieldRequestAnchor)
        return Refresh(false);
    // Set as soon as a change is requested, whatever the answer will be.
    shieldChanged = true;
    const auto on_answer = [this, &shield, on](const std::string& answer) { OnShieldSet(shield, on, answer); };
    CDataCenter::GetInstance().RequestSetShieldInfo(
        token, {shield.id, on}, shieldRequestAnchor->ToWeakCallback(OffUntilAnswer({shield.box}, on_answer)));
}

void CContentShields::OnShieldSet(const Shield& shield, bool on, const std::string& answer)
{
    if (answer.empty())
        LOG(ERROR) << "CSettingsWindow::BlockCheckClick shield msg empty json.";
    else if (setting::setting_parser::IsSetSuccess(answer))
        return shield.box->Selected(on);
    host_.on_error(data::WhyNot(answer));
}
