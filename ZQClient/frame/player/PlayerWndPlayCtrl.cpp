#include "ZQClient/frame/player/PlayerWndPlayCtrl.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/ViewerVip.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "utility/FileSystem.h"

namespace {

enum SubtitleMode { SUBTITLE_SHOWN = 0, SUBTITLE_OFF = 2 };

} // namespace

bool CPlayerWndPlayCtrl::IsStreaming() const
{
    return play_state_ == PLAY_STATE_FIRST_POSITION || play_state_ == PLAY_STATE_PLAYING || IsPaused();
}

// ---- Start, pause, stop

bool CPlayerWndPlayCtrl::Start()
{
    if (play_state_ == PLAY_STATE_ENDED || play_state_ == PLAY_STATE_NO_NEXT_EPISODE)
        return RePlay();
    const int limit = GetTryWatchLimit();
    if (!IsPaused() || (limit > 0 && front_.position_ms >= limit))
        return false;
    HideTryWatchEndWindows();
    StartPlayerKernel();
    return true;
}

bool CPlayerWndPlayCtrl::Pause(int reason)
{
    if (play_state_ != PLAY_STATE_PLAYING && play_state_ != PLAY_STATE_FIRST_POSITION)
        return false;
    PausePlayerKernel(reason);
    SaveHistory(true);
    SendVideoPlayProcess(STAGE_PAUSED);
    return true;
}

bool CPlayerWndPlayCtrl::Stop(int flag)
{
    if (play_state_ == PLAY_STATE_STOPPED || play_state_ == PLAY_STATE_CLOSED)
        return false;
    SaveHistory(true);
    if (flag == 1)
        CLocalData::GetInstance().GetWatchHistory().Write(); // the client ends
    SendVideoPlay(false);
    InternalStop();
    SetPlayState(PLAY_STATE_STOPPED);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_STOPPED, 0);
    return true;
}

// ---- Position

void CPlayerWndPlayCtrl::SetPosition(int position_ms)
{
    front_.position_ms = position_ms;
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetPosition(position_ms, front_.record.durationMs);
}

void CPlayerWndPlayCtrl::SeekToRatio(float ratio)
{
    SeekTo(static_cast<int>(std::clamp(ratio, 0.0f, 1.0f) * static_cast<float>(front_.record.durationMs)));
}

void CPlayerWndPlayCtrl::SeekBy(int seconds)
{
    SeekTo(front_.position_ms + seconds * 1000);
}

void CPlayerWndPlayCtrl::SeekTo(int ms)
{
    const int limit = GetTryWatchLimit();
    const int position = std::clamp(ms, 0, limit > 0 ? limit : std::max(front_.record.durationMs, 0));
    const bool has_ended = play_state_ == PLAY_STATE_ENDED || play_state_ == PLAY_STATE_NO_NEXT_EPISODE;
    if (!IsStreaming() && !has_ended)
        return;
    SetPosition(position);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAYER_SEEKED, position / 1000);
    if (has_ended)
        PlayAgainAt(position, PLAY_STATE_REQUESTING);
    else
        SetPlayerKernelTime(position);
}

int CPlayerWndPlayCtrl::GetTryWatchLimit()
{
    return IsViewerVip() ? 0 : static_cast<int>(front_.record.trialPosition);
}

// ---- Sound and speed

void CPlayerWndPlayCtrl::SetMute(bool mute)
{
    SetPlayerKernelMute(mute);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetVolume(mute ? 0 : preferred_volume_);
}

bool CPlayerWndPlayCtrl::ChangeVolumeBy(int delta)
{
    SetVolume(std::clamp(GetVolume() + delta, 0, 100));
    return true;
}

void CPlayerWndPlayCtrl::SetVolume(int volume)
{
    preferred_volume_ = std::clamp(volume, 0, 100);
    if (is_muted_ && preferred_volume_ > 0)
        SetPlayerKernelMute(false);
    SetPlayerKernelVolume(preferred_volume_);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetVolume(preferred_volume_);
}

void CPlayerWndPlayCtrl::SetSpeed(float speed, int flag)
{
    if (flag == 0)
        preferred_speed_ = speed;
    front_.record.rate = speed;
    SetPlayerKernelRate(speed);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAY_SPEED_CHANGED, flag << 16 | std::lround(speed * 100));
}

// ---- Quality

bool CPlayerWndPlayCtrl::ChangeResolution(const std::string& definition, int, int)
{
    if (!IsStreaming() || definition == front_.record.requestedDefinition ||
        std::ranges::find(front_.definitions, definition, &channel::DefinitionStruct::code) == front_.definitions.end())
        return false;
    preferred_definition_ = definition;
    front_.record.requestedDefinition = definition;
    InternalStopBack();
    if (definition != front_.record.definition)
        ChangeDefinition();
    return true;
}

// ---- Subtitles

void CPlayerWndPlayCtrl::LoadSubtitles()
{
    const std::string wanted = CZQClientEnvManager::GetInstance().GetSettings().subtitle.name;
    const bool off = GetSubtitleMode() == SUBTITLE_OFF;
    std::vector<channel::SubTitleStruct> subtitles = front_.record.subtitles;
    const auto chosen = std::ranges::find(subtitles, wanted, &channel::SubTitleStruct::language);
    if (chosen != subtitles.end())
        std::rotate(subtitles.begin(), chosen, chosen + 1);

    for (std::size_t i = 0; i < subtitles.size(); ++i) {
        const channel::SubTitleStruct& subtitle = subtitles[i];
        const std::wstring path = SubtitleFile(subtitle);
        const auto add = [this, subtitle, select = i == 0 && !off, uuid = front_.record.uuid] {
            if (front_.record.uuid == uuid)
                AddSubtitleOnPLAYER(subtitle, select);
        };
        if (utility::fs::FileSystem::path_file_exists(path)) {
            add();
            continue;
        }
        CDataCenter::GetInstance().DownloadSubtitle(
            subtitle.subtitlingUrl, subtitle.languageAbbr, path,
            ToWeakCallback([this, add](bool ok, std::int64_t, const std::string& language, const std::wstring&) {
                if (ok)
                    add();
                else
                    SendPlayErrors("字幕下载失败", "no subtitles in " + language);
            }));
    }
}

void CPlayerWndPlayCtrl::SelectSubtitle(const channel::SubTitleStruct& subtitle)
{
    SetSubtitleLanguage(subtitle.language, SUBTITLE_SHOWN);
    SetSubtitle(subtitle.trackId);
}

bool CPlayerWndPlayCtrl::SetSubtitleLanguage(const std::string& language, int mode)
{
    env::ClientSettings settings = CZQClientEnvManager::GetInstance().GetSettings();
    settings.subtitle.mode = mode;
    if (!language.empty())
        settings.subtitle.name = language;
    return CZQClientEnvManager::GetInstance().SaveSettings(settings);
}

std::string CPlayerWndPlayCtrl::GetSubtitleLanguage()
{
    return CZQClientEnvManager::GetInstance().GetSettings().subtitle.name;
}

int CPlayerWndPlayCtrl::GetSubtitleMode()
{
    return CZQClientEnvManager::GetInstance().GetSettings().subtitle.mode;
}

void CPlayerWndPlayCtrl::SetSubtitle(int track)
{
    SetPlayerKernelSubtitle(track);
}
