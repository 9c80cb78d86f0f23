#pragma once

#include <functional>

#include "uikit/core/WindowImplBase.h"

// A black child window for the picture of one preview. The mouse goes through it. An engine whose window disappears
// opens one of its own, so this one first retires, and goes when the engine has let go of it.
class CPreviewAnchorWindow : public ui::WindowImplBase {
public:
    // Hears what an engine or a preview posts to the window, its timers, and WM_DESTROY.
    using Listener = std::function<void(UINT message, WPARAM wParam, LPARAM lParam)>;

    // Hidden, and as large as its parent, which may belong to another process. None on failure.
    static CPreviewAnchorWindow* CreateIn(HWND parent, const std::wstring& title, Listener listener);

    void Retire();           // hidden, and its listener hears no more
    void RetireUntilEmpty(); // the same, and it goes by itself once no window lies in it

    std::wstring GetWindowClassName() const override { return L"ZQClientPreviewAnchorUI"; }
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"PreviewAnchorUI.xml"; }

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    Listener listener_;
    int waits_ = 0; // for its children
};
