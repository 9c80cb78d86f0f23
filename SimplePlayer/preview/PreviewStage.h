#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "SimplePlayer/preview/PreviewProtocol.h"
#include "SimplePlayer/preview/PreviewWatch.h"
#include "platform/nbase/WorkerThreads.h"

class CPreviewAnchorWindow;
namespace player {
class VLCPlayer;
}

// Plays one preview at a time, in a video window that it makes inside the preview's notify window, and tells that
// window how it goes. It belongs to the UI thread and drives its engine on another one.
class CPreviewStage {
public:
    // on_ready runs on the engine's thread, once the engine is there.
    CPreviewStage(uthread::ThreadId engine_thread, const PreviewPlayerInitBlock& settings, bool with_sound,
                  std::function<void()> on_ready = {});
    ~CPreviewStage();
    CPreviewStage(const CPreviewStage&) = delete;
    CPreviewStage& operator=(const CPreviewStage&) = delete;

    // What the client asks for with UWM_PREVIEW_STOP, _SHOW, _MUTE and _ZORDER; other messages are left alone.
    void HandleCommand(UINT message, WPARAM wParam);
    void OnStartPreview(const PreviewStartBlock& preview); // one that is not sound is ignored

private:
    void OnPlayerStop();
    void OnSetMute(int mute);
    void OnVideoMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void OnPlayerState(LPARAM state);
    void Act(const CPreviewWatch::Findings& findings);
    void Notify(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const;
    void AskEngine(std::function<void(player::VLCPlayer& engine)> task); // unless the preview is over by then

    const uthread::ThreadId engine_thread_;
    // Tasks hold these two, so that the engine ends on its own thread.
    std::shared_ptr<player::VLCPlayer> engine_;
    std::shared_ptr<std::atomic<int>> stops_ = std::make_shared<std::atomic<int>>();

    CPreviewAnchorWindow* video_ = nullptr;
    HWND notify_window_ = nullptr;
    CPreviewWatch watch_;
};
