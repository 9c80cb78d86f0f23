/*
 * Decides from the playing position which offer to show, and carries it out on a click. Marks,
 * position and permission each come through a setter that leads to Update, which compares
 * FindOffer with what was declined and touches the controls only when the offer changes. Attach
 * has to succeed before that, since Update uses the labels it finds.
 */
#include "ZQClient/ui/player/PlayerSkipTip.h"

#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/ui/player/PlayerClick.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"

namespace {
constexpr const char* kModule = "播放器提示";
constexpr int kLongestStep = 3000; // milliseconds; a seek goes further
} // namespace

bool CPlayerSkipTip::Attach()
{
    ui::Button* close = nullptr;
    if (!FindParts(this, {{L"skip_tip_text", text_}, {L"skip_tip_btn", skip_}, {L"skip_tip_close", close}}))
        return false;
    WhenClicked(*skip_, [this] { OnSkip(); });
    WhenClicked(*close, [this] {
        SendPlayerClick("关闭跳过提示", kModule);
        // Only this kind of offer is silenced: after closing the one for the intro, the one for
        // the next episode can still appear.
        declined_ = offer_;
        Update();
    });
    return true;
}

void CPlayerSkipTip::SetMarks(const Marks& marks)
{
    // Setting equal marks again keeps the viewer's refusal; different marks clear it.
    if (std::exchange(marks_, marks) != marks)
        declined_ = OFFER_NONE;
    Update();
}

void CPlayerSkipTip::SetPosition(int position_ms)
{
    const int step = position_ms - std::exchange(position_ms_, position_ms);
    const bool plays_on = step >= 0 && step < kLongestStep;
    // While the film plays on, an offer whose time is over stays until MayGo agrees. A step from
    // 89000 to 89500 counts as playing on; one to 95000, or any step back, updates at once.
    if (!plays_on || offer_ == OFFER_NONE || FindOffer() != OFFER_NONE || MayGo(GetScreenRect(*this)))
        Update();
}

void CPlayerSkipTip::SetAllowed(bool allowed)
{
    is_allowed_ = allowed;
    Update();
}

CPlayerSkipTip::Offer CPlayerSkipTip::FindOffer() const
{
    // The end is exclusive, so with both marks at 0 no position fits.
    if (position_ms_ >= marks_.intro_start_ms && position_ms_ < marks_.intro_end_ms)
        return OFFER_INTRO;
    const bool is_in_credits = marks_.credits_start_ms > 0 && position_ms_ >= marks_.credits_start_ms;
    return is_in_credits && marks_.next_episode > 0 ? OFFER_NEXT : OFFER_NONE;
}

void CPlayerSkipTip::Update()
{
    const Offer found = FindOffer();
    const Offer offer = is_allowed_ && found != declined_ ? found : OFFER_NONE;
    if (std::exchange(offer_, offer) == offer)
        return;
    SetVisible(offer != OFFER_NONE);
    if (offer == OFFER_NONE)
        return;
    const std::wstring next = L"[STRID_NEXT_UP_FORE]" + std::to_wstring(marks_.next_episode) + L"[STRID_NEXT_UP_BACK]";
    text_->SetTextId(offer == OFFER_INTRO ? L"STRID_OPENING_TITLES" : next);
    skip_->SetTextId(offer == OFFER_INTRO ? L"STRID_SKIP" : L"STRID_PLAY_NOW");
}

void CPlayerSkipTip::OnSkip()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player || offer_ == OFFER_NONE)
        return;
    SendPlayerClick(offer_ == OFFER_INTRO ? "跳过片头" : "跳过片尾", kModule);
    // SetPosition can leave an offer up past its time, so a late click only refreshes the tip and
    // skips nothing.
    if (FindOffer() != offer_) // the titles have just ended
        return Update();
    player->EpisodeListAction(offer_, 0);
}
