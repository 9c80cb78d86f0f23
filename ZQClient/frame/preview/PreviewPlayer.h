#pragma once

#include <memory>
#include <optional>

#include "SimplePlayer/preview/PreviewProtocol.h"

class CPreviewProgram;
class CPreviewStage;

// Who plays the previews of this client: the preview program, or, from the moment when that fails, an engine of our own
// without sound. Either tells the preview's notify window the same things. UI thread.
class CPreviewPlayer {
public:
    static CPreviewPlayer& GetInstance();

    // ---- The main window's part
    void StartPreviewPlayer(HWND main_window);
    void MainWndHandleMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void ShutdownPreview();

    // ---- The part of the preview's owner
    void Play(const PreviewStartBlock& preview); // as soon as somebody can, and again when the program is lost
    void ShowVideoWindow();                      // the answer to UWM_PREVIEW_ANCHOR_CREATED
    void Stop();

    bool HasSound() const { return !own_stage_; }
    bool IsMuted() const;
    void SetMuted(bool muted); // remembered for later previews and later starts

private:
    CPreviewPlayer();
    ~CPreviewPlayer();
    void CreatePreviewPlayerKernel(); // our own engine, in place of the program
    void StartCurrent();
    void Tell(UINT message, WPARAM wParam = 0);

    std::unique_ptr<CPreviewProgram> program_;
    std::unique_ptr<CPreviewStage> own_stage_;
    std::optional<PreviewStartBlock> current_;
};
