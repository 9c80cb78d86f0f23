/*
 * Declares the window through which the client commands the preview program. It refers to the
 * SharedPlayerData that main owns, and creates its stage only once valid settings have been read.
 */
#pragma once

#include <optional>

#include "SimplePlayer/SharedPlayerData.h"
#include "SimplePlayer/preview/PreviewStage.h"
#include "uikit/core/WindowImplBase.h"

// The window that the client talks to. It is never seen, and the program ends with it.
class CMainHideWnd : public ui::WindowImplBase {
public:
    explicit CMainHideWnd(SharedPlayerData& client) : client_(client) {}

    std::wstring GetWindowClassName() const override { return L"ChildProcessMainHideWindow"; }
    std::wstring GetSkinFolder() const override { return L"player/childprocess"; }
    std::wstring GetSkinFile() const override { return L"MainHideUI.xml"; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnFinalMessage(HWND window) override;

private:
    bool ReadSettings(PreviewPlayerInitBlock& settings);
    void OnStartPreview();
    // MeetClient lets indexes 0 to 11 through, so the result ends at WM_USER + 4011, just below
    // UWM_PREVIEW_START.
    UINT ChildMessage() const { return UWM_PREVIEW_CHILD + static_cast<UINT>(client_.index); }

    SharedPlayerData& client_;
    std::optional<CPreviewStage> stage_;
};
