#pragma once

#include <functional>
#include <string>

#include "SimplePlayer/preview/PreviewMemory.h"
#include "SimplePlayer/preview/PreviewProtocol.h"
#include "platform/nbase/WeakCallback.h"

// The process of the preview program, from the client's side. It is killed with this object, and with the client.
// Whatever becomes of it, no call here waits for more than a moment. UI thread.
class CPreviewProgram : public nbase::SupportWeakCallback {
public:
    struct Listener {
        std::function<void()> on_ready;
        std::function<void(const char* reason)> on_lost; // may destroy the program
    };

    CPreviewProgram(HWND main_window, Listener listener);
    ~CPreviewProgram() override;

    bool Start(const PreviewPlayerInitBlock& settings); // false at once, or on_lost later
    bool IsReady() const { return is_ready_; }
    void MainWndHandleMessage(UINT message, WPARAM wParam, LPARAM lParam);

    // Once it is ready. It is lost when it does not answer a start with its video window.
    void StartPreview(const PreviewStartBlock& preview);
    void OnAnchorCreated();
    void Tell(UINT message, WPARAM wParam);
    void Quit();

private:
    bool InitPreviewShareMemoryAndMutex(const PreviewPlayerInitBlock& settings);
    void StartPreviewPlayerProcess();
    void OnProcessStarted(int process);
    void OnChildMessage(WPARAM word, HWND window);
    void OnAliveTimer();
    void RemoveFiles();
    void Lose(const char* reason);
    UINT ChildMessage() const { return UWM_PREVIEW_CHILD + static_cast<UINT>(index_); }

    const HWND main_window_;
    const Listener listener_;
    int index_ = -1;
    std::string memory_file_; // both are there until the program has opened them
    std::string mutex_file_;
    CPreviewMemory memory_;

    int process_ = 0;
    HWND hidden_window_ = nullptr;
    bool is_ready_ = false;
    int alive_checks_ = 0;
    int silent_ticks_ = 0; // how long previews have been waiting for a video window
};
