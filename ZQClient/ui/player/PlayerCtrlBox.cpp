/*
 * Turns clicks, drags and choices on the control bar into calls on the player, and shows the state
 * that the player announces. Attach has to find the parts first: the handlers use them untested,
 * while the setters called from outside return when theirs is still null. What a click changes
 * mostly comes back as an event, and the Show methods then read the new state. One popup at most
 * is open, kept together with its button, and the lists are filled anew at each click on their
 * button.
 */
#include "ZQClient/ui/player/PlayerCtrlBox.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/core/Constants.h"
#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/player/DanmuTracks.h"
#include "ZQClient/ui/player/PlayerClick.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"
#include "utility/String.h"

namespace {

constexpr int kPopupGap = 8;
constexpr int kRoomForLength = 560; // in a narrower picture the film's length goes

// 3:07, 1:03:07
std::wstring FormatTime(int milliseconds)
{
    // A negative time counts as 0 and the rest of a second is dropped: 187999 ms become 187
    // seconds, shown as 03:07. From 3600 seconds on the hours lead, so 3787 give 1:03:07.
    const int seconds = std::max(milliseconds, 0) / 1000;
    if (seconds < 3600)
        return ui::TextUtil::Printf(L"%02d:%02d", seconds / 60, seconds % 60);
    return ui::TextUtil::Printf(L"%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

// 1.25×, 2.0×
std::wstring FormatSpeed(float speed)
{
    // Rounding to hundredths first keeps float errors out of the digits. 1.25 becomes 125, whose
    // last digit is not 0, so both decimals show; 1.5 becomes 150 and shows one, 150 % 100 / 10 =
    // 5.
    const long hundredths = std::lround(speed * 100);
    return ui::TextUtil::Printf(hundredths % 10 ? L"%d.%02d×" : L"%d.%d×", static_cast<int>(hundredths / 100),
                                static_cast<int>(hundredths % 10 ? hundredths % 100 : hundredths % 100 / 10));
}

std::wstring NameOf(const channel::DefinitionStruct& definition)
{
    return utility::string::s2ws(definition.description.empty() ? definition.code : definition.description);
}

void SendBarClick(const char* button)
{
    SendPlayerClick(button, "播放控制栏");
}

// In the order of the album's details; the engine has the viewer's language first.
std::vector<channel::SubTitleStruct> LoadedSubtitles(CPlayerInterface& player)
{
    const std::vector<channel::SubTitleStruct> all = player.GetPlayInfo().record.subtitles;
    std::vector<channel::SubTitleStruct> loaded = player.GetPlayerSubtitleList();
    // The sort key is the place of the same address in the album's list. An address that is not
    // there yields the end and so sorts last, and the stable sort keeps such subtitles in the
    // engine's order.
    std::ranges::stable_sort(loaded, {}, [&all](const channel::SubTitleStruct& subtitle) {
        return std::ranges::find(all, subtitle.subtitlingUrl, &channel::SubTitleStruct::subtitlingUrl);
    });
    return loaded;
}

} // namespace

bool CPlayerCtrlBox::Attach()
{
    // When a part is missing, this returns before any handler is attached or any event listened
    // to.
    if (!FindParts(this, {{L"ctrl_bar", bar_},
                          {L"seek_bar", seek_bar_},
                          {L"seek_time", seek_time_},
                          {L"play_ctrl", play_},
                          {L"skip_ctrl", next_},
                          {L"volume_ctrl", volume_},
                          {L"time_now", time_now_},
                          {L"time_all", time_all_},
                          {L"danmu_ctrl", danmu_},
                          {L"subtitle_box", subtitle_},
                          {L"speed_ctrl", speed_},
                          {L"definition_ctrl", definition_},
                          {L"full_screen_ctrl", full_screen_},
                          {L"volume_popup", volume_popup_},
                          {L"volume_text", volume_text_},
                          {L"volume_slider", volume_slider_},
                          {L"subtitle_popup", subtitle_popup_},
                          {L"speed_popup", speed_popup_},
                          {L"definition_popup", definition_popup_}}))
        return false;

    // While the viewer drags, only the time shown follows; a change outside a drag seeks at once.
    When(*seek_bar_, ui::EventType::ValueChange, [this] { OnSeekBar(!seek_bar_->IsDragged()); });
    seek_bar_->AttachEvent(ui::EventType::MouseMove,
                           [this](ui::EventArgs* event) { return ShowSeekTime(event->mouse_point), true; });
    When(*seek_bar_, ui::EventType::MouseLeave, [this] { seek_time_->SetVisible(false); });
    WhenClicked(*play_, [] {
        // The click is named before the toggle, which would turn the answer of CanPause round.
        SendBarClick(CanPause() ? "暂停" : "播放");
        TogglePlay();
    });
    WhenClicked(*next_, [] {
        SendBarClick("下一集");
        if (CPlayerInterface* player = GetPlayerInterface())
            player->PlayNext();
    });
    WhenClicked(*volume_, [] {
        SendBarClick("静音");
        if (CPlayerInterface* player = GetPlayerInterface())
            player->SetMute(!player->IsMute());
    });
    // A mouse that rested there until the bar had gone does not enter again.
    for (const ui::EventType reached : {ui::EventType::MouseEnter, ui::EventType::MouseMove})
        When(*volume_, reached, [this] {
            // TogglePopup would close the popup if it were open already, and each move of the
            // mouse over the button comes here.
            if (open_popup_ != volume_popup_)
                TogglePopup(*volume_popup_, *volume_);
        });
    When(*volume_slider_, ui::EventType::ValueChange, [this] {
        if (CPlayerInterface* player = GetPlayerInterface())
            player->SetVolume(static_cast<int>(std::lround(volume_slider_->GetValue())));
    });
    WhenClicked(*danmu_, StepDanmuSwitch);
    WhenClicked(*subtitle_, [this] {
        SendBarClick("字幕");
        // Filled before it opens, so that the popup is measured with its new choices and the
        // chosen one can be found for the focus.
        FillSubtitles();
        TogglePopup(*subtitle_popup_, *subtitle_);
    });
    WhenClicked(*speed_, [this] {
        SendBarClick("倍速");
        FillSpeeds();
        TogglePopup(*speed_popup_, *speed_);
    });
    WhenClicked(*definition_, [this] {
        SendBarClick("清晰度");
        FillDefinitions();
        TogglePopup(*definition_popup_, *definition_);
    });
    // These have no popup of their own. A button that has one replaces the open popup through
    // TogglePopup.
    for (ui::Control* button : {play_, next_, danmu_})
        WhenClicked(*button, [this] { ClosePopup(); });
    for (ui::Control* button : {volume_, subtitle_, speed_, definition_})
        When(*button, ui::EventType::MouseHover, [this] {
            if (open_popup_)
                GetWindow()->SkipTooltip();
        });
    WhenClicked(*full_screen_, [] {
        CPlayerInterface* player = GetPlayerInterface();
        SendBarClick(player && player->IsFullScreen() ? "退出全屏" : "全屏");
        ToggleFullScreen();
    });

    seek_bar_->GetUIAProvider()->SetLabelledBy(*time_now_);
    // Gives the bar its first look from the stored setting, normal speed and the present play
    // state; from then on the events keep it up to date.
    ShowDanmuSwitch();
    ShowSpeed(1);
    ShowPlayState();
    ListenToPlayer();
    return true;
}

void CPlayerCtrlBox::SetPos(ui::UiRect rect)
{
    // The layout may place the box before Attach has found the label. Its visibility is settled
    // before the base class places the children.
    if (time_all_)
        time_all_->SetVisible(rect.GetWidth() >= kRoomForLength);
    Box::SetPos(rect);
}

// A listener only looks: the player tells its changes from within its own steps.
void CPlayerCtrlBox::ListenToPlayer()
{
    WhenAnnounced(*this, EVENT_ID_PLAYER_STATE_CHANGED, [this](void* state) {
        ShowPlayState();
        if (const int now = CEventBus::Number(state); now == PLAY_STATE_PLAYING || now == PLAY_STATE_PAUSED)
            ShowDefinition();
    });
    // The low 16 bits hold the speed in hundredths: 125 is shown as 1.25×. The mask drops whatever
    // the higher bits carry.
    WhenAnnounced(*this, EVENT_ID_PLAY_SPEED_CHANGED,
                  [this](void* value) { ShowSpeed(static_cast<float>(CEventBus::Number(value) & 0xFFFF) / 100); });
    WhenAnnounced(*this, EVENT_ID_PLAY_STARTED, [this] { ShowDefinition(); });
    WhenAnnounced(*this, EVENT_ID_DANMU_SWITCH_CHANGED, [this] { ShowDanmuSwitch(); });
    WhenAnnounced(*this, EVENT_ID_SUBTITLES_CHANGED, [this] {
        CPlayerInterface* player = GetPlayerInterface();
        const std::size_t count = player ? player->GetPlayerSubtitleList().size() : 0;
        if (count == 0)
            return; // the film has another stream now, which gets them one by one
        ShowSubtitleButton(true);
        // A complete list has one choice more than there are subtitles, for "off". With 3
        // subtitles, a list of 3 choices lacks one and is filled again, while one of 4 stays as it
        // is and keeps its focus.
        if (open_popup_ == subtitle_popup_ && static_cast<std::size_t>(subtitle_popup_->GetCount()) <= count) {
            FillSubtitles();
            PlacePopup();
        }
    });
}

// ---- What it shows

void CPlayerCtrlBox::ShowPlayState()
{
    // The button shows what a click would do, not what the film is doing.
    play_->ApplyClass(CanPause() ? L"ctrl_pause" : L"ctrl_play");
}

void CPlayerCtrlBox::ShowSpeed(float speed)
{
    speed_->SetText(FormatSpeed(speed));
}

void CPlayerCtrlBox::ShowDanmuSwitch()
{
    constexpr const wchar_t* looks[] = {L"ctrl_danmu_all", L"ctrl_danmu_selection", L"ctrl_danmu_off"};
    danmu_->ApplyClass(looks[GetDanmuSetting()]);
}

void CPlayerCtrlBox::ShowDefinition()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    // A copy of the list, so that the iterator found below and the end it is compared with belong
    // to the same vector. When the current quality is not in the list, the button hides.
    const auto definitions = player->GetPlayInfo().definitions;
    const auto current =
        std::ranges::find(definitions, player->GetCurrentDefinition(), &channel::DefinitionStruct::code);
    definition_->SetVisible(current != definitions.end());
    if (current != definitions.end())
        definition_->SetText(NameOf(*current));
}

void CPlayerCtrlBox::SetPosition(int position_ms, int duration_ms)
{
    // During a drag the engine's positions are ignored, or they would pull the bar away from the
    // mouse.
    if (!seek_bar_ || seek_bar_->IsDragged())
        return;
    if (duration_ms != duration_ms_) {
        duration_ms_ = duration_ms;
        // With no length the bar still gets a maximum of 1, while duration_ms_ keeps the 0 by
        // which OnSeekBar and ShowSeekTime know that there is nothing to point at.
        seek_bar_->SetMaxValue(std::max(duration_ms, 1));
        time_all_->SetText(L" / " + FormatTime(duration_ms));
    }
    seek_bar_->SetValue(position_ms);
    // The label changes once a second: 61000 to 61999 ms all show 01:01.
    if (position_ms / 1000 == shown_second_)
        return;
    shown_second_ = position_ms / 1000;
    time_now_->SetText(FormatTime(position_ms));
}

void CPlayerCtrlBox::SetVolume(int volume)
{
    if (!volume_slider_)
        return;
    volume_->ApplyClass(volume > 0 ? L"ctrl_volume" : L"ctrl_mute");
    volume_text_->SetText(std::to_wstring(volume));
    volume_slider_->SetValue(volume);
}

void CPlayerCtrlBox::SetNextEnabled(bool enabled)
{
    if (next_)
        next_->SetEnabled(enabled);
}

void CPlayerCtrlBox::ShowSubtitleButton(bool show)
{
    if (!subtitle_)
        return;
    // Closed while the button is still visible, since ClosePopup may hand the focus back to it.
    if (!show && open_popup_ == subtitle_popup_)
        ClosePopup();
    subtitle_->SetVisible(show);
}

void CPlayerCtrlBox::ShowDanmuButton(bool show)
{
    if (danmu_)
        danmu_->SetVisible(show);
}

void CPlayerCtrlBox::SetFullScreen(bool full_screen)
{
    if (full_screen_)
        full_screen_->ApplyClass(full_screen ? L"ctrl_full_screen_exit" : L"ctrl_full_screen");
}

void CPlayerCtrlBox::ShowBar(bool show)
{
    if (!bar_)
        return;
    if (!show) {
        ClosePopup();
        seek_time_->SetVisible(false);
    }
    bar_->SetVisible(show);
}

// ---- What it does

bool CPlayerCtrlBox::CanPause()
{
    CPlayerInterface* player = GetPlayerInterface();
    // A film that is under way but has a pause wished counts as paused, so the next click starts
    // it again.
    return player && !player->IsPauseWished() && IsUnderway(player->GetPlayState());
}

void CPlayerCtrlBox::TogglePlay()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    const int state = player->GetPlayState();
    // While the film waits for a membership or a login, a click does nothing here; in the other
    // states that cannot be paused it starts the film.
    if (CanPause())
        player->Pause(PLAY_STATE_PAUSED);
    else if (state != PLAY_STATE_PAUSED_FOR_VIP && state != PLAY_STATE_PAUSED_FOR_LOGIN)
        player->Start();
}

void CPlayerCtrlBox::ToggleFullScreen()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    if (player->IsFullScreen())
        player->ExitFullScreen();
    else
        player->EnterFullScreen();
}

void CPlayerCtrlBox::StepDanmuSwitch()
{
    SendBarClick("弹幕");
    // Goes round all, selection, off: from 2, (2 + 1) % 3 leads back to 0.
    const int next = (GetDanmuSetting() + 1) % (DANMU_OFF + 1);
    // Stored before it is announced, because ShowDanmuSwitch reads the setting and not the number
    // sent with the event.
    CZQClientEnvManager::GetInstance().ChangeSettings([&](auto& settings) { settings.danmu.danmu_switch = next; });
    CEventBus::Instance().NotifyNumber(EVENT_ID_DANMU_SWITCH_CHANGED, next);
}

bool CPlayerCtrlBox::OnSeekBar(bool let_go)
{
    ClosePopup();
    if (duration_ms_ < 1)
        return true; // a bar without a length knows no places
    const int position = static_cast<int>(seek_bar_->GetValue());
    // Noted together with the label. If the film is at second 10 and the viewer drags to 90, a
    // note still saying 10 would make SetPosition skip its update and leave 01:30 standing.
    shown_second_ = position / 1000;
    time_now_->SetText(FormatTime(position));
    CPlayerInterface* player = GetPlayerInterface();
    if (let_go && player) {
        SendBarClick("进度条");
        player->SeekTo(position);
    }
    return true;
}

void CPlayerCtrlBox::ShowSeekTime(ui::CPoint mouse)
{
    if (duration_ms_ < 1)
        return;
    const ui::UiRect bar = seek_bar_->GetPos();
    // The text goes in before PlaceOver, which centres the label by its estimated width. The mouse
    // position is held within the bar, so the label does not wander past its ends.
    seek_time_->SetText(FormatTime(static_cast<int>(seek_bar_->ValueAt(mouse))));
    seek_time_->SetVisible(true);
    PlaceOver(*seek_time_, std::clamp(mouse.x, bar.left, bar.right), bar.top);
}

void CPlayerCtrlBox::PlaceOver(ui::Control& control, int middle, int bottom)
{
    const ui::UiRect room = GetPos();
    const int width = control.EstimateSize(room.GetSize()).cx;
    // Measured from the side where reading starts, which is the right one in a mirrored layout.
    const int from_start = IsMirror() ? room.right - middle : middle - room.left;
    // In a room 800 wide, a popup of 200 may start at 592 at most: centred on 780 it would start
    // at 680, so it is moved back and ends 8 short of the edge. In a room too narrow for it, the
    // outer max keeps the limits of the clamp in order.
    const int most = std::max(room.GetWidth() - width - kPopupGap, kPopupGap);
    control.SetMargin({std::clamp(from_start - width / 2, kPopupGap, most), 0, 0, room.bottom - bottom});
}

// ---- Lists

void CPlayerCtrlBox::TogglePopup(ui::Box& popup, ui::Control& button)
{
    // Asked before ClosePopup, which forgets the open popup. A second click on the same button
    // therefore only closes it.
    const bool open = open_popup_ != &popup;
    ClosePopup();
    if (!open)
        return;
    open_popup_ = &popup;
    popup_button_ = &button;
    popup.SetVisible(true);
    PlacePopup();
    if (!button.IsFocused()) // opened with the mouse
        return;
    // Opened by key, the list takes the focus at the choice that is switched on, so the arrows go
    // on from there. Without such a choice, a first step down enters the list.
    const auto chosen = std::ranges::find_if(
        popup.GetItems(), [](ui::Control* choice) { return choice->GetUIAProvider()->IsToggledOn(); });
    if (chosen == popup.GetItems().end())
        return void(MoveInMenu(VK_DOWN));
    (*chosen)->ScrollIntoView();
    (*chosen)->SetFocus();
}

void CPlayerCtrlBox::PlacePopup()
{
    const ui::UiRect button = popup_button_->GetPos();
    // Leaves a gap above and below: with the button 500 below the top of the box, the list may be
    // 484 high. The limit is set before PlaceOver estimates the size.
    open_popup_->SetMaxHeight(button.top - GetPos().top - 2 * kPopupGap); // a film may have forty languages
    PlaceOver(*open_popup_, button.GetCenter().x, button.top - kPopupGap);
}

bool CPlayerCtrlBox::MoveInMenu(int key)
{
    // The volume popup holds a slider and is no menu, so keys are not taken for it.
    return open_popup_ && open_popup_ != volume_popup_ &&
           GetWindow()->MoveInMenu(static_cast<WPARAM>(key), open_popup_);
}

bool CPlayerCtrlBox::ClosePopup()
{
    if (!open_popup_)
        return false;
    // Forgotten first, so whatever the focus change or the hiding sets off finds no popup open.
    // The focus goes back to the button only if it was inside the popup, and before that is
    // hidden.
    ui::Box* const popup = std::exchange(open_popup_, nullptr);
    if (const ui::Control* focus = GetWindow()->GetFocusControl(); focus && popup->IsChild(focus))
        popup_button_->SetFocus();
    popup->SetVisible(false);
    return true;
}

bool CPlayerCtrlBox::IsInUse() const
{
    const bool has_list = open_popup_ && open_popup_ != volume_popup_; // the volume opens by itself
    // Before Attach bar_ is null, which keeps the other parts from being touched.
    return bar_ && (has_list || seek_bar_->IsDragged() || volume_slider_->IsMouseFocused());
}

// The volume opens under the mouse, and closes when that has gone elsewhere.
void CPlayerCtrlBox::OnMouseMoved(ui::CPoint point)
{
    if (!open_popup_ || open_popup_ != volume_popup_ || volume_slider_->IsMouseFocused())
        return;
    ui::UiRect place = volume_popup_->GetPos();
    place.Inflate(kPopupGap, kPopupGap);
    // The popup ends 8 above the button. Stretching its place down to the button's foot lets the
    // mouse cross that gap without closing it.
    place.bottom = volume_->GetPos().bottom;
    if (!place.IsEmpty() && !place.Contains(point) && !volume_->GetPos().Contains(point))
        ClosePopup();
}

void CPlayerCtrlBox::AddChoice(ui::Box& list, const std::wstring& text, bool is_chosen, std::function<void()> choose,
                               bool for_members)
{
    auto* choice = new ui::ButtonBox;
    list.Add(choice);
    choice->ApplyClass(L"player_choice");
    choice->SetText(text);
    choice->GetUIAProvider()->SetChosen(is_chosen);
    if (is_chosen)
        choice->SetStateTextColor(ui::kNormal, L"app_default_hot_color");
    // There is one mark at most, and the one for members takes the place of the one for the chosen
    // quality.
    if (is_chosen || for_members) {
        auto* mark = new ui::Control;
        choice->Add(mark);
        mark->ApplyClass(for_members ? L"player_choice_vip" : L"player_choice_mark");
    }
    WhenClicked(*choice, ToWeakCallback([this, text, choose = std::move(choose)] {
        const auto act = choose; // closing may end this handler's owner
        if (open_popup_ == speed_popup_)
            speed_->SetText(text); // a screen reader reads the button that gets the focus back
        ClosePopup();
        if (!ui::AccessibilityBridge::IsHeard())
            GetWindow()->SetFocusControl(nullptr); // the next key means the film
        // Runs last, when the list is closed and the focus has settled, as it may open the pay
        // window.
        act();
    }));
}

void CPlayerCtrlBox::FillSubtitles()
{
    subtitle_popup_->RemoveAll();
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    // "Off" leads the list and is marked by the mode; while it is, no language is marked, even if
    // its track is still the selected one.
    const bool is_off = player->GetSubtitleMode() == SUBTITLE_OFF;
    AddChoice(*subtitle_popup_, TextOf(L"STRID_OFF"), is_off, [player] {
        player->SetSubtitleLanguage({}, SUBTITLE_OFF);
        player->SetSubtitleOn(false);
    });
    for (const channel::SubTitleStruct& subtitle : LoadedSubtitles(*player))
        AddChoice(*subtitle_popup_, utility::string::s2ws(subtitle.language),
                  !is_off && subtitle.trackId == player->GetSubtitle(), [player, address = subtitle.subtitlingUrl] {
                      // Another stream of the film has other tracks.
                      const auto now = player->GetPlayerSubtitleList();
                      // Looked up by address at the moment of the click, because the tracks may
                      // have changed since the list was filled. An address that is gone changes
                      // nothing.
                      const auto chosen = std::ranges::find(now, address, &channel::SubTitleStruct::subtitlingUrl);
                      if (chosen == now.end())
                          return;
                      player->SetSubtitleOn(true);
                      player->SelectSubtitle(*chosen);
                  });
}

void CPlayerCtrlBox::FillSpeeds()
{
    speed_popup_->RemoveAll();
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    // Floats are compared with a tolerance, so a rate of 1.2499 still marks 1.25.
    for (const float speed : kPlaySpeeds)
        AddChoice(*speed_popup_, FormatSpeed(speed), std::abs(player->GetRate() - speed) < 0.01F,
                  [player, speed] { player->SetSpeed(speed, 0); });
}

void CPlayerCtrlBox::FillDefinitions()
{
    definition_popup_->RemoveAll();
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    const std::string current = player->GetCurrentDefinition();
    for (const channel::DefinitionStruct& definition : player->GetPlayInfo().definitions) {
        // Only 1080 asks for membership, and only of a viewer without it.
        const bool needs_vip = definition.is1080 && !IsViewerVip();
        // Copies the code, as the choice is clicked long after this loop has ended.
        const auto change = [player, code = definition.code] { player->ChangeResolution(code, 0, 0); };
        // For a viewer without membership the change is not made here but handed to the pay window
        // as its callback.
        const auto choose = [player, needs_vip, change] {
            if (needs_vip)
                player->OpenVipPayWindow("清晰度", nullptr, change);
            else
                change();
        };
        AddChoice(*definition_popup_, NameOf(definition), definition.code == current, choose, needs_vip);
    }
}
