/*
 * Adds the playing controls, notices, tips and the keyboard to the cover. Keys come in two halves:
 * OnPlayerKeyDown records those meant for the film in pressed_keys_, and OnPlayerKeyUp acts on
 * recorded ones, so a release whose press went elsewhere does nothing. Holding the right key is
 * the exception: its repeats start fast play, and rate_before_ above zero marks that state until
 * EndFastPlay restores the rate. UpdateMode hides the controls in the small window and behind a
 * notice, so notice_ has to be set before it is called.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrWndPlayCtrl.h"

#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr int kSeekSeconds = 15;
constexpr int kVolumeStep = 10;
// The tip in OnPlayerKeyDown spells this rate out as text, so the two change together.
constexpr float kFastRate = 3.0F;
constexpr std::uintptr_t kTipTimer = 1204;
constexpr int kTipMs = 1500;
constexpr int kWordMs = 4000;
constexpr std::uint64_t kKeysRestAfterMs = 10'000;

} // namespace

std::vector<SkinPart> CPlayerSimplCvrWndPlayCtrl::GetParts()
{
    std::vector<SkinPart> parts = CPlayerSimplCvrWndBaseAndInit::GetParts();
    parts.insert(parts.end(), {{L"player_ctr_box", controls_},
                               {L"player_vip_good_tip_root", vip_tip_},
                               {L"player_vip_good_tip_text", vip_tip_text_},
                               {L"player_vip_good_tip_price", vip_tip_price_},
                               {L"player_vip_good_tip_gift", vip_tip_gift_},
                               {L"player_vip_good_tip_open", vip_tip_open_},
                               {L"player_vip_good_tip_close", vip_tip_close_},
                               {L"skip_tip", skip_tip_},
                               {L"notice_box", notice_},
                               {L"notice_text", notice_text_},
                               {L"speed_tip", speed_tip_},
                               {L"speed_tip_text", speed_tip_text_}});
    return parts;
}

void CPlayerSimplCvrWndPlayCtrl::AttachHandlers()
{
    // If either fails, is_complete_ is false again and the methods that check it do nothing,
    // though the parts were found.
    is_complete_ = controls_->Attach() && skip_tip_->Attach();
    CPlayerSimplCvrWndBaseAndInit::AttachHandlers();
    WhenClicked(*vip_tip_open_, [] {
        if (CPlayerInterface* player = GetPlayerInterface())
            player->OpenVipPayWindow("播放器赠送提示");
    });
    WhenClicked(*vip_tip_close_, [this] {
        HideTipAnimated();
        if (CPlayerInterface* player = GetPlayerInterface())
            player->ClearFavorableVipGoods();
    });
    WhenAnnounced(*this, EVENT_ID_PLAYER_STATE_CHANGED, [this] { OnPlayStateChanged(); });
}

void CPlayerSimplCvrWndPlayCtrl::UpdateMode()
{
    CPlayerSimplCvrWndBaseAndInit::UpdateMode();
    const bool has_controls = display_mode_ != DISPLAY_MODE_SMALL_WINDOW && !notice_->IsOwnVisible();
    controls_->SetFullScreen(display_mode_ == DISPLAY_MODE_FULL_SCREEN);
    controls_->SetVisible(has_controls);
    skip_tip_->SetAllowed(has_controls);
    TogglePopup(false); // its button is elsewhere now
    if (has_controls)
        return;
    // HideTip has no branch for TIP_LOGIN or TIP_SKIP; the skip tip follows SetAllowed above.
    for (const int tip : {TIP_VIP, TIP_LOGIN, TIP_SKIP})
        HideTip(tip);
}

void CPlayerSimplCvrWndPlayCtrl::ShowBars(bool show)
{
    if (!show) {
        // Closing comes before clearing the focus; the other way round, the list's button would
        // keep it inside a hidden bar.
        controls_->ClosePopup(); // its button gets the focus
        SetFocusControl(nullptr);
    }
    CPlayerSimplCvrWndBaseAndInit::ShowBars(show);
    controls_->ShowBar(show);
}

// A control that has the focus belongs to who works with the keys, until the keys rest: then they mean the film again.
// Who hears where the focus is, and does not see it, finds it where it was.
bool CPlayerSimplCvrWndPlayCtrl::MustKeepBars() const
{
    // Last key at 50,000 ms: a check at 57,000 keeps the bars, one at 60,000 no longer does, as
    // 10,000 is not below the limit. Without a focused control the keys do not count at all.
    const bool has_keys = GetFocusControl() && (ui::AccessibilityBridge::IsHeard() ||
                                                utility::time::GetTickCountInMS() - last_key_ms_ < kKeysRestAfterMs);
    return has_keys || notice_->IsOwnVisible() || (controls_->IsInUse() && IsMouseOverWindow(GetHWND()));
}

void CPlayerSimplCvrWndPlayCtrl::OnMouseMoved()
{
    controls_->OnMouseMoved(platform::ScreenToClient(GetHWND(), platform::GetCursorPos()));
}

bool CPlayerSimplCvrWndPlayCtrl::CloseWhatLiesOver()
{
    return controls_->ClosePopup();
}

// ---- What the player tells

void CPlayerSimplCvrWndPlayCtrl::BeginPlay(bool is_online)
{
    is_online_ = is_online;
    if (!is_complete_)
        return;
    // A click still waiting for its double would otherwise pause what plays next.
    ForgetPress();
    // Releases of keys pressed before now find nothing here and are swallowed.
    pressed_keys_.clear();
    HoldClicks(GetHWND());
    notice_->SetVisible(false);
    skip_tip_->SetMarks({});
    controls_->ShowSubtitleButton(false);
    controls_->ShowDanmuButton(is_online);
    // Comes last, with the notice already gone, so the controls can return.
    UpdateMode();
}

void CPlayerSimplCvrWndPlayCtrl::ShowNotice(const std::wstring& text_id)
{
    if (!is_complete_)
        return;
    notice_text_->SetTextId(text_id);
    notice_->SetVisible(true);
    UpdateMode();
    WakeBars();
}

void CPlayerSimplCvrWndPlayCtrl::SetPosition(int position_ms, int duration_ms)
{
    if (!is_complete_)
        return;
    // With pressed_keys_ emptied, a late release of the key cannot seek as well.
    if (rate_before_ > 0 && !platform::IsKeyDown(VK_RIGHT)) { // let go where no key reaches the player
        pressed_keys_.clear();
        EndFastPlay();
    }
    controls_->SetPosition(position_ms, duration_ms);
    skip_tip_->SetPosition(position_ms);
}

void CPlayerSimplCvrWndPlayCtrl::SetSkipMarks(const CPlayerSkipTip::Marks& marks)
{
    if (is_complete_)
        skip_tip_->SetMarks(marks);
}

void CPlayerSimplCvrWndPlayCtrl::SetVolume(int volume)
{
    if (is_complete_)
        controls_->SetVolume(volume);
}

void CPlayerSimplCvrWndPlayCtrl::SetNextEnabled(bool enabled)
{
    if (is_complete_)
        controls_->SetNextEnabled(enabled);
}

void CPlayerSimplCvrWndPlayCtrl::TogglePopup(bool show)
{
    if (is_complete_ && !show)
        controls_->ClosePopup();
}

bool CPlayerSimplCvrWndPlayCtrl::HasControls() const
{
    return is_complete_ && GetRoot()->IsOwnVisible() && !notice_->IsOwnVisible();
}

// ---- Tips

void CPlayerSimplCvrWndPlayCtrl::HideTip(int kind)
{
    if (kind == TIP_VIP)
        HideTipAnimated();
    else if (kind == TIP_SPEED && is_complete_)
        speed_tip_->SetVisible(false);
}

void CPlayerSimplCvrWndPlayCtrl::HideTipAnimated()
{
    if (is_complete_ && vip_tip_->IsOwnVisible())
        vip_tip_->SetFadeVisible(false);
}

void CPlayerSimplCvrWndPlayCtrl::ShowVipGiftTip(const pay::FavorableVipGoods& goods)
{
    if (!is_complete_)
        return;
    vip_tip_text_->SetUTF8Text(goods.goodsName);
    vip_tip_price_->SetText(FormatPriceWithUnit(goods.localUnit, goods.localPrice));
    vip_tip_gift_->SetTextId(GetGiftTextId(goods.giveConfigs));
    vip_tip_gift_->SetVisible(!vip_tip_gift_->GetText().empty());
    vip_tip_->SetFadeVisible(true);
}

bool CPlayerSimplCvrWndPlayCtrl::IsVipTipVisible() const
{
    return is_complete_ && vip_tip_->IsVisible();
}

void CPlayerSimplCvrWndPlayCtrl::ShowSpeedTip(const std::wstring& text_id, int milliseconds)
{
    // Callers have checked is_complete_ by now.
    speed_tip_text_->SetTextId(text_id);
    speed_tip_->SetVisible(true);
    // One timer serves all these tips. A time of 0 stops one still running, or the 1500 ms of a
    // volume tip would also hide the tip of a key being held.
    if (milliseconds > 0)
        platform::SetTimer(GetHWND(), kTipTimer, milliseconds);
    else
        platform::KillTimer(GetHWND(), kTipTimer);
}

void CPlayerSimplCvrWndPlayCtrl::ShowWord(const std::wstring& text_id)
{
    // During fast play a word would replace its tip and, after four seconds, leave none.
    if (is_complete_ && rate_before_ <= 0)
        ShowSpeedTip(text_id, kWordMs);
}

// ---- Keys

bool CPlayerSimplCvrWndPlayCtrl::OnPlayerKeyDown(int key)
{
    // Noted before the returns below, so keys taken by a control or a menu also count as work with
    // the keys.
    last_key_ms_ = utility::time::GetTickCountInMS();
    CPlayerInterface* player = GetPlayerInterface();
    // Swallowed and not recorded, so the release does nothing either.
    if (IsDeaf())
        return true;
    if (!is_complete_ || !player || IsKeyOfFocus(static_cast<WPARAM>(key)))
        return false;
    if (controls_->MoveInMenu(key))
        return true;
    if (key == VK_TAB) {
        WakeBars(); // it goes to what shows
        Window* const window = FromHandle(platform::GetFocus());
        return window && window->MoveFocusByTab(!platform::IsKeyDown(VK_SHIFT));
    }
    // The key that comes again without having been let go is held.
    if (pressed_keys_.insert(key).second || key != VK_RIGHT)
        return false;
    // Later repeats are swallowed, and so is holding the key while nothing plays.
    if (rate_before_ > 0 || player->GetPlayState() != PLAY_STATE_PLAYING)
        return true;
    // Read before SetSpeed changes it: from 1.5 it goes to 3.0, and EndFastPlay returns to 1.5.
    rate_before_ = player->GetRate();
    player->SetSpeed(kFastRate, 1);
    ShowSpeedTip(L"[STRID_SPEED] 3.0×", 0);
    return true;
}

void CPlayerSimplCvrWndPlayCtrl::EndFastPlay()
{
    // Release, lost focus and SetPosition may all try to end the same fast play; the exchange lets
    // the first through and makes the rest do nothing.
    const float rate = std::exchange(rate_before_, 0.0F);
    if (rate <= 0)
        return;
    HideTip(TIP_SPEED);
    if (CPlayerInterface* player = GetPlayerInterface())
        player->SetSpeed(rate, 1);
}

bool CPlayerSimplCvrWndPlayCtrl::OnPlayerKeyUp(int key)
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!is_complete_ || !player)
        return false;
    if (!pressed_keys_.erase(key))
        return true; // it has pressed a control, or closed a window
    // Taken before EndFastPlay resets it; otherwise letting go after fast play would also seek 15
    // seconds.
    const bool was_fast = rate_before_ > 0;
    if (key == VK_RIGHT)
        EndFastPlay();
    switch (key) {
    case VK_ESCAPE:
        // Escape undoes one thing per press. In full screen with a list open, the first closes it,
        // the second drops the focus its button got, and the third leaves full screen.
        if (CloseWhatLiesOver())
            return true;
        if (GetFocusControl()) {
            SetFocusControl(nullptr);
            return true;
        }
        if (!player->IsFullScreen())
            return false;
        player->ExitFullScreen();
        return true;
    case VK_SPACE:
        CPlayerCtrlBox::TogglePlay();
        break;
    case VK_LEFT:
    case VK_RIGHT:
        if (!was_fast)
            player->SeekBy(key == VK_LEFT ? -kSeekSeconds : kSeekSeconds);
        break;
    case VK_UP:
    case VK_DOWN:
        player->ChangeVolumeBy(key == VK_UP ? kVolumeStep : -kVolumeStep);
        // Read from the player after the change, so the tip shows what it now has, and 0 while
        // muted.
        ShowSpeedTip(L"[STRID_VOLUME] " + std::to_wstring(player->IsMute() ? 0 : player->GetVolume()), kTipMs);
        break;
    default:
        return false;
    }
    WakeBars();
    return true;
}

LRESULT CPlayerSimplCvrWndPlayCtrl::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const int key = static_cast<int>(wParam);
    switch (message) {
    case WM_KEYDOWN:
        if (OnPlayerKeyDown(key))
            return 0;
        break;
    case WM_KEYUP:
        if (OnPlayerKeyUp(key))
            return 0;
        break;
    case WM_KILLFOCUS:
        // The releases may go to another window now, so no key may stay pressed and no fast play
        // go on.
        pressed_keys_.clear();
        EndFastPlay();
        break;
    case WM_POINTERUP:
    case WM_LBUTTONUP:
        WakeBars(); // a mouse that only clicks has not come to rest
        break;
    case WM_TIMER:
        // The hide and loading timers belong to the base, which gets them through the call at the
        // end.
        if (wParam != kTipTimer)
            break;
        platform::KillTimer(GetHWND(), kTipTimer);
        HideTip(TIP_SPEED);
        return 0;
    default:
        break;
    }
    return CPlayerSimplCvrWndBaseAndInit::HandleMessage(message, wParam, lParam);
}
