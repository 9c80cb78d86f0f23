/*
 * Adds the layer of bullet comments to the player's control cover. Events on the bus tell it of
 * play state, speed and the comment switch, while the position comes through SetPosition. Album
 * and episode are remembered, so that a change of the switch can load the same episode again in
 * the new mode.
 */
#include "ZQClient/frame/player/cover/PlayerSimplCvrDanmuWnd.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/ui/player/DanmuBox.h"

ui::Control* CPlayerSimplCvrDanmuWnd::CreateControl(const std::wstring& name)
{
    return name == L"DanmuBox" ? new CDanmuBox : CPlayerSimplCvrWndPlayCtrl::CreateControl(name);
}

std::vector<SkinPart> CPlayerSimplCvrDanmuWnd::GetParts()
{
    std::vector<SkinPart> parts = CPlayerSimplCvrWndPlayCtrl::GetParts();
    parts.emplace_back(L"danmu_tracks_window_box", danmu_);
    return parts;
}

void CPlayerSimplCvrDanmuWnd::AttachHandlers()
{
    CPlayerSimplCvrWndPlayCtrl::AttachHandlers();
    WhenAnnounced(*this, EVENT_ID_PLAYER_STATE_CHANGED,
                  [this](void* state) { danmu_->SetPlaying(CEventBus::Number(state) == PLAY_STATE_PLAYING); });
    WhenAnnounced(*this, EVENT_ID_PLAY_SPEED_CHANGED, [this](void* value) {
        // The low 16 bits hold the speed in hundredths, so 150 becomes a rate of 1.5; what the
        // upper bits carry is masked off.
        danmu_->SetRate(static_cast<float>(CEventBus::Number(value) & 0xFFFF) / 100);
    });
    WhenAnnounced(*this, EVENT_ID_DANMU_SWITCH_CHANGED, [this] {
        // Cleared first, since the comments on show were chosen for the former mode. If the switch
        // is now off, the request only cancels.
        danmu_->Clear();
        RequestDanmu();
    });
}

void CPlayerSimplCvrDanmuWnd::UpdateMode()
{
    CPlayerSimplCvrWndPlayCtrl::UpdateMode();
    danmu_->SetVisible(display_mode_ != DISPLAY_MODE_SMALL_WINDOW);
}

void CPlayerSimplCvrDanmuWnd::SetPosition(int position_ms, int duration_ms)
{
    CPlayerSimplCvrWndPlayCtrl::SetPosition(position_ms, duration_ms);
    if (is_complete_)
        danmu_->SetPosition(position_ms);
}

void CPlayerSimplCvrDanmuWnd::LoadDanmu(const std::string& album_id, const std::string& episode_id)
{
    if (!is_complete_)
        return;
    album_id_ = album_id;
    episode_id_ = episode_id;
    RequestDanmu();
}

void CPlayerSimplCvrDanmuWnd::ClearDanmu()
{
    // Cancelled first, so no late answer fills the box again. With the episode id empty, a later
    // turn of the switch loads nothing.
    loader_.Cancel();
    episode_id_.clear();
    if (is_complete_)
        danmu_->Clear();
}

void CPlayerSimplCvrDanmuWnd::RequestDanmu()
{
    const int mode = GetDanmuDisplayMode();
    if (mode == DANMU_OFF || episode_id_.empty())
        return loader_.Cancel();
    // Adds to what is there, because file and live list arrive separately.
    loader_.Load(album_id_, episode_id_, mode == DANMU_SELECTION,
                 [this](const channel::DanmuMap& comments) { danmu_->Add(comments); });
}

int CPlayerSimplCvrDanmuWnd::GetDanmuDisplayMode() const
{
    return GetDanmuSetting();
}

int CPlayerSimplCvrDanmuWnd::CheckDanmuInput(const std::wstring& text) const
{
    // Text that would be altered for display is refused, and so is an empty one.
    return !text.empty() && CDanmuTracks::ShownText(text) == text;
}
