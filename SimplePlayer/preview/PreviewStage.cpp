/*
 * Plays previews by posting tasks to the engine's thread and listening to what arrives at the
 * video window. OnStartPreview makes or reuses that window, starts its timer and queues the play.
 * Positions, states and ticks then come to OnVideoMessage on the UI thread; the watch judges
 * positions and ticks, and Act tells the notify window or has the engine seek. OnPlayerStop raises
 * a shared count that voids the tasks queued through AskEngine before it. Tasks hold copies of
 * what they need and do not touch the stage itself, so they may outlive it.
 */
#include "SimplePlayer/preview/PreviewStage.h"

#include <glog/logging.h>

#include "SimplePlayer/preview/PreviewAnchorWindow.h"
#include "player/PlayerMessages.h"
#include "player/VLCPlayer.h"
#include "utility/Time.h"

using player::VLCPlayer;
using utility::time::GetTickCountInMS;

namespace {

constexpr std::uintptr_t TIMER_ID_CHILD_STALL_CHECK = 2049;

} // namespace

CPreviewStage::CPreviewStage(uthread::ThreadId engine_thread, const PreviewPlayerInitBlock& settings, bool with_sound,
                             std::function<void()> on_ready)
    : engine_thread_(engine_thread), engine_(std::make_shared<VLCPlayer>())
{
    // The settings are copied, because the caller's block may be gone before the task runs.
    nbase::PostTaskToThread(engine_thread_, [engine = engine_, settings, with_sound, on_ready = std::move(on_ready)] {
        engine->Init(nullptr, settings.logPath, with_sound, settings.volume);
        if (on_ready)
            on_ready();
    });
}

CPreviewStage::~CPreviewStage()
{
    OnPlayerStop();
    // Queued behind the stop, so that the last reference is dropped on the engine's thread.
    // Without this task, engine_ could be the last one and the engine would be destroyed here.
    nbase::PostTaskToThread(engine_thread_, [engine = std::move(engine_)] {});
}

// ---- What the client asks for

void CPreviewStage::HandleCommand(UINT message, WPARAM wParam)
{
    // Stop and mute need no test of video_ here: OnPlayerStop makes its own, and muting concerns
    // the engine alone.
    if (message == UWM_PREVIEW_STOP)
        OnPlayerStop();
    else if (message == UWM_PREVIEW_MUTE)
        OnSetMute(wParam != 0);
    else if (message == UWM_PREVIEW_SHOW && video_)
        video_->ShowWindow(wParam != 0, false);
    else if (message == UWM_PREVIEW_ZORDER && video_)
        platform::SetWindowPos(video_->GetHWND(), reinterpret_cast<HWND>(wParam), 0, 0, 0, 0,
                               SWP_NOACTIVATE | SWP_NOMOVE | SWP_NOSIZE);
}

void CPreviewStage::OnStartPreview(const PreviewStartBlock& preview)
{
    // The block was written by another process, so both texts must be known to end inside their
    // fields before they are used as strings.
    if (!platform::IsWindow(preview.notifyWindow) || !IsTextFieldEnded(preview.url) || !IsTextFieldEnded(preview.uuid))
        return;
    notify_window_ = preview.notifyWindow;
    if (!video_)
        video_ = CPreviewAnchorWindow::CreateIn(notify_window_, L"ZQClientSimplePlayerAnchorWindowClass",
                                                std::bind_front(&CPreviewStage::OnVideoMessage, this));
    const HWND window = video_ ? video_->GetHWND() : nullptr;
    // Sent on failure too, with lParam 0, and then followed by UWM_PREVIEW_STOP.
    Notify(UWM_PREVIEW_ANCHOR_CREATED, 1, reinterpret_cast<LPARAM>(window));
    if (!window)
        return Notify(UWM_PREVIEW_STOP);

    // A new watch forgets the positions and stalls of the preview before. It counts ticks rather
    // than time, so its limits hold only with the one-second timer below.
    watch_ = CPreviewWatch(preview.loopStartMs, preview.loopEndMs, GetTickCountInMS());
    platform::SetTimer(window, TIMER_ID_CHILD_STALL_CHECK, 1000);
    // The block is captured by value, as the caller's copy is a local. A failed Play is posted to
    // the video window, and so reaches OnPlayerState on the UI thread like a failure that the
    // engine reports.
    AskEngine([window, preview](VLCPlayer& engine) {
        engine.SetPlayerAnchorWnd(window);
        if (!engine.Play(preview.url))
            platform::PostMessage(window, UWM_PLAYER_STATE_CHANGED, 0, player::Failed);
        engine.SetMute(preview.mute); // first: not a note is to be heard
        engine.SetTime(preview.startMs);
        engine.SetRate(preview.rate);
        engine.SetVolume(preview.volume);
        engine.SetUUID(preview.uuid);
    });
}

void CPreviewStage::OnPlayerStop()
{
    if (!video_)
        return;
    const HWND window = video_->GetHWND();
    // Cleared before the window is destroyed, so a second stop returns at the top, and Retire
    // keeps the later WM_DESTROY from coming back here.
    std::exchange(video_, nullptr)->Retire();
    // Voids the waiting tasks. The stop below is not posted through AskEngine, so it runs whatever
    // the count is.
    ++*stops_;
    const auto stop = [engine = engine_] {
        const std::uint64_t start = GetTickCountInMS();
        engine->Stop();
        engine->SetPlayerAnchorWnd(nullptr);
        LOG(INFO) << "CPreviewStage::OnPlayerStop stop preview player kernel elapsed "
                  << static_cast<double>(GetTickCountInMS() - start) / 1000 << "seconds.";
    };
    // The window has to last until the engine has stopped and given up its anchor, so it is
    // destroyed only in the second function.
    uthread::AskThread(engine_thread_, stop, [window] { platform::DestroyWindow(window); });
}

// The answer is posted from within the task, so the notify window hears of the change after the
// engine got it, and not at all when a stop came first.
void CPreviewStage::OnSetMute(int mute)
{
    AskEngine([mute, notify_window = notify_window_](VLCPlayer& engine) {
        engine.SetMute(mute);
        platform::PostMessage(notify_window, UWM_PREVIEW_MUTE_CHANGED, static_cast<WPARAM>(mute), 0);
    });
}

void CPreviewStage::AskEngine(std::function<void(VLCPlayer&)> task)
{
    // The count is saved now, when the task is posted. If it is 2 here and a stop makes it 3
    // before the task runs, the task sees the difference and does nothing.
    nbase::PostTaskToThread(engine_thread_,
                            [engine = engine_, stops = stops_, before = stops_->load(), task = std::move(task)] {
                                if (*stops == before)
                                    task(*engine);
                            });
}

// ---- How it goes

void CPreviewStage::OnVideoMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case UWM_PLAYER_TIME_CHANGED:
        return Act(watch_.OnPlayerProgress(static_cast<int>(wParam), static_cast<int>(lParam), GetTickCountInMS()));
    case UWM_PLAYER_STATE_CHANGED:
        return OnPlayerState(lParam);
    case WM_TIMER:
        return Act(watch_.OnTick(GetTickCountInMS()));
    case WM_DESTROY: // with the client's window
        return OnPlayerStop();
    }
}

void CPreviewStage::OnPlayerState(LPARAM state)
{
    if (state != player::Ended && state != player::Failed)
        return;
    // Otherwise the position of a film that no longer moves could be counted as a stall. video_ is
    // set here, because the listener is silenced when it is cleared.
    platform::KillTimer(video_->GetHWND(), TIMER_ID_CHILD_STALL_CHECK);
    // An end counts as played once a position of 0 or more was reported; without one it is told as
    // a failure.
    if (state == player::Ended && watch_.HasPlayed()) // what is no film ends too, at once
        AskEngine([](VLCPlayer& engine) { engine.Pause(); });
    else
        Act({.failed = true});
}

void CPreviewStage::Act(const CPreviewWatch::Findings& findings)
{
    // An optional that holds false is set all the same, so the end of buffering is sent as 0 and
    // only an empty one is skipped.
    if (findings.buffering)
        Notify(UWM_PREVIEW_BUFFERING, *findings.buffering);
    if (findings.failed)
        Notify(UWM_PREVIEW_ERROR);
    if (findings.seek)
        AskEngine([position = *findings.seek](VLCPlayer& engine) { engine.SetTime(position); });
}

void CPreviewStage::Notify(UINT message, WPARAM wParam, LPARAM lParam) const
{
    platform::PostMessage(notify_window_, message, wParam, lParam);
}
