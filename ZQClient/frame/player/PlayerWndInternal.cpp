#include "ZQClient/frame/player/PlayerWndInternal.h"

#include <glog/logging.h>

#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/ui/player/WindowBox.h"
#include "platform/window/Window.h"

CPlayerWndInternal::CPlayerWndInternal() = default;
CPlayerWndInternal::~CPlayerWndInternal() = default;

// ---- The engines

bool CPlayerWndInternal::InitWnd_InitControl()
{
    return CPlayerWndBaseAndInit::InitWnd_InitControl() && CreateFrontAnchor();
}

bool CPlayerWndInternal::InitWnd_InitListener()
{
    return CPlayerWndBaseAndInit::InitWnd_InitListener();
}

bool CPlayerWndInternal::CreateFrontAnchor()
{
    return false;
}

void CPlayerWndInternal::InitPlayerKernel() {}
void CPlayerWndInternal::SavePreferences() {}

HWND CPlayerWndInternal::GetAnchorHWND()
{
    return platform::IsWindow(front_.anchor_window) ? front_.anchor_window : nullptr;
}

int CPlayerWndInternal::GetVolume()
{
    return preferred_volume_;
}

int CPlayerWndInternal::GetEngineVolume()
{
    return preferred_volume_;
}

void CPlayerWndInternal::DoInternalPlay(const EnginePlay&) {}
void CPlayerWndInternal::DoInternalBackPlay(const EnginePlay&) {}
void CPlayerWndInternal::StartPlayerKernel() {}
void CPlayerWndInternal::PausePlayerKernel(int) {}
void CPlayerWndInternal::SeekPlayerKernel(int) {}
void CPlayerWndInternal::SetPlayerKernelVolume(int) {}
void CPlayerWndInternal::SetPlayerKernelRate(float) {}
void CPlayerWndInternal::SetPlayerKernelMute(bool) {}
void CPlayerWndInternal::SetPlayerKernelSubtitle(int) {}
void CPlayerWndInternal::StartPlayerKernelAfterSwitch(int, float, int) {}
void CPlayerWndInternal::InternalStop(bool) {}
void CPlayerWndInternal::InternalStopBack() {}

bool CPlayerWndInternal::CreateBackAnchor()
{
    return false;
}

void CPlayerWndInternal::AskVideoSize() {}

void CPlayerWndInternal::SwapSides()
{
    std::swap(front_, back_);
}

// ---- Subtitles

void CPlayerWndInternal::AddSubtitle(const channel::SubTitleStruct&, bool) {}

std::vector<channel::SubTitleStruct> CPlayerWndInternal::GetSubtitles()
{
    return {};
}

std::vector<channel::SubTitleStruct> CPlayerWndInternal::GetPlayerSubtitleList()
{
    return {};
}

int CPlayerWndInternal::GetSubtitle()
{
    return -1;
}

int CPlayerWndInternal::SetSubtitleOn(bool on)
{
    is_subtitle_on_ = on;
    return 1;
}

// ---- The window

void CPlayerWndInternal::OnCloseWnd()
{
    DoClosePlayer(true);
    CPlayerWndBaseAndInit::OnCloseWnd();
}

void CPlayerWndInternal::DoClosePlayer(bool)
{
    Stop(0);
    if (platform::GetWindowExtendedStyle(GetHWND()) & WS_EX_TOPMOST) {
        platform::SetWindowPos(GetHWND(), HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        ShowMainFrameButton(true);
        ShowTopmostButtons(false);
    }
    ResetPlayData();
    SetSpeed(1.0f, 1);
    SetPlayState(PLAY_STATE_CLOSED);
}

void CPlayerWndInternal::ResetPlayData()
{
    drama_detail_ = {};
    front_.record = {};
    back_.record = {};
    SetMediaTitle({});
}

void CPlayerWndInternal::ResetPlayRecord()
{
    const PlayRecord old = front_.record;
    PlayRecord& record = front_.record;
    record = {};
    record.episodeId = old.episodeId;
    record.requestedEpisodeId = old.requestedEpisodeId;
    record.episodeIndex = old.episodeIndex;
    record.definition = old.definition;
    record.requestedDefinition = old.requestedDefinition;
    record.rate = old.rate;
    record.requestedRate = old.requestedRate;
    record.subtitleMode = old.subtitleMode == 2 ? 2 : 0;
}

void CPlayerWndInternal::SetMediaTitle(const std::wstring& title)
{
    platform::SetWindowText(GetHWND(), title);
    if (media_title_)
        media_title_->SetText(title);
}
