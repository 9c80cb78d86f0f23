#pragma once

#include "platform/window/Types.h"
#include "uikit/controls/Box.h"

// A box that keeps a native window over its own place: a page of the main window, the picture of the player. The window
// keeps a visibility of its own: only Show and Hide change it, whatever happens to the box or its parents.
class CWindowBox : public ui::Box {
public:
    std::wstring GetType() const override { return L"WindowBox"; }

    // In place of the window before, which stays as it is.
    void AttachWindow(HWND window, ui::UiRect inset = {});
    HWND GetAttachedWindow() const { return attached_.window; }
    HWND GetInnerWindow() const override { return attached_.window; }
    bool IsAttachedVisible() const;

    void Show(); // without activating it
    void Hide();

    void SetPos(ui::UiRect rect) override;

protected:
    struct Attached {
        HWND window = nullptr;
        ui::UiRect inset; // how far its edges lie inside the box
    };
    void Place(const Attached& attached) const;

private:
    Attached attached_;
};

// The same with a see-through window over the first, for controls over a film.
class CWindowTransCoverBox : public CWindowBox {
public:
    std::wstring GetType() const override { return L"TransCoverWindowBox"; }

    void AttachCover(HWND window, ui::UiRect inset = {});
    HWND GetCover() const { return cover_.window; }
    HWND GetInnerWindow() const override { return cover_.window ? cover_.window : GetAttachedWindow(); }

    void Show(bool with_cover);
    void Hide(bool with_cover);

    void SetPos(ui::UiRect rect) override;

private:
    Attached cover_;
};
