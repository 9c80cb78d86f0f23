/*
 * Hands the current preview to whoever can play it: the preview program at first, a stage in this
 * process once the program is lost. current_ holds what is wanted, apart from who plays it, so
 * StartCurrent can run when Play is called, when the program becomes ready and when the stage
 * takes over. The other commands go through Tell, which picks the receiver in the same order.
 */
#include "ZQClient/frame/preview/PreviewPlayer.h"

#include <glog/logging.h>

#include "SimplePlayer/preview/PreviewStage.h"
#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/frame/preview/PreviewProgram.h"
#include "player/EngineArguments.h"

namespace {

CZQClientEnvManager& PreviewEnvironment()
{
    return CZQClientEnvManager::GetInstance();
}

PreviewPlayerInitBlock EngineSettings(bool keep_logs)
{
    PreviewPlayerInitBlock settings{.volume = PreviewEnvironment().GetSettings().player.volume};
    FillTextField(settings.logPath, player::EngineLogFile("preview.", keep_logs)); // or it writes no log
    return settings;
}

} // namespace

CPreviewPlayer::CPreviewPlayer() = default;
CPreviewPlayer::~CPreviewPlayer() = default;

CPreviewPlayer& CPreviewPlayer::GetInstance()
{
    // Not destroyed at exit, so ShutdownPreview has to release the program and the stage.
    static CPreviewPlayer& player = *new CPreviewPlayer;
    return player;
}

// ---- The main window's part

void CPreviewPlayer::StartPreviewPlayer(HWND main_window)
{
    if (GetAppGlobalState().quitting)
        return;
    const auto on_lost = [this](const char* reason) {
        LOG(ERROR) << "CPreviewPlayer::StartPreviewPlayer the preview program " << reason
                   << "; the client plays previews itself.";
        CreatePreviewPlayerKernel();
    };
    program_ =
        std::make_unique<CPreviewProgram>(main_window, CPreviewProgram::Listener{[this] { StartCurrent(); }, on_lost});
    // A false result does not call on_lost, so the stage is created here.
    if (!program_->Start(EngineSettings(PreviewEnvironment().extra_log)))
        CreatePreviewPlayerKernel();
}

void CPreviewPlayer::CreatePreviewPlayerKernel()
{
    // This may run inside a method of the very program it destroys, by way of on_lost. That method
    // must not touch its members afterwards.
    program_.reset();
    if (own_stage_ || GetAppGlobalState().quitting)
        return;
    // The program's log may tell what became of it.
    own_stage_ = std::make_unique<CPreviewStage>(uthread::PLAYER_PREVIEW, EngineSettings(true), false);
    StartCurrent();
}

void CPreviewPlayer::MainWndHandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (program_)
        program_->MainWndHandleMessage(message, wParam, lParam);
}

void CPreviewPlayer::ShutdownPreview()
{
    current_.reset();
    // Quit comes before the reset, because the destructor kills a process that has not answered
    // it.
    if (program_)
        program_->Quit();
    program_.reset();
    own_stage_.reset();
}

// ---- The part of the preview's owner

void CPreviewPlayer::Play(const PreviewStartBlock& preview)
{
    Stop();
    current_ = preview;
    StartCurrent();
}

void CPreviewPlayer::StartCurrent()
{
    if (!current_)
        return;
    // Read at each start, as the setting may have changed while the preview waited. If nobody is
    // ready nothing is sent, and on_ready calls this again.
    current_->mute = IsMuted();
    if (own_stage_)
        own_stage_->OnStartPreview(*current_);
    else if (program_ && program_->IsReady())
        program_->StartPreview(*current_);
}

void CPreviewPlayer::ShowVideoWindow()
{
    if (program_)
        program_->OnAnchorCreated();
    Tell(UWM_PREVIEW_SHOW, 1);
}

void CPreviewPlayer::Stop()
{
    // A second Stop finds nothing and sends nothing.
    if (std::exchange(current_, std::nullopt))
        Tell(UWM_PREVIEW_STOP);
}

bool CPreviewPlayer::IsMuted() const
{
    return PreviewEnvironment().GetSettings().app.preview_mute != 0;
}

void CPreviewPlayer::SetMuted(bool muted)
{
    // Stored before it is sent, so a later StartCurrent uses the new value too.
    PreviewEnvironment().ChangeSettings([&](auto& settings) { settings.app.preview_mute = muted; });
    Tell(UWM_PREVIEW_MUTE, muted);
}

void CPreviewPlayer::Tell(UINT message, WPARAM wParam)
{
    if (own_stage_)
        own_stage_->HandleCommand(message, wParam);
    else if (program_)
        program_->Tell(message, wParam);
}
