#pragma once

#include "uikit/controls/Button.h"
#include "uikit/core/WindowImplBase.h"

class CPreviewDramaBase;

// The see-through window over the picture of a preview: the ring while it loads, the button for its sound, and the one
// that tries again. It tells its owner what the mouse does.
class IPreviewSimpCvrWndBase : public ui::WindowImplBase {
public:
    explicit IPreviewSimpCvrWndBase(CPreviewDramaBase& owner) : owner_(&owner) {}

    void SetClosing() { owner_ = nullptr; } // its owner hears no more
    void ShowLoading(bool show);
    void ShowRetry();
    void SetMuteIcon(bool muted);

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return GetWindowClassName() + L".xml"; }
    ui::Control* CreateControl(const std::wstring& name) override;

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void TellWhenClicked(ui::Control& control, void (*tell)(CPreviewDramaBase& owner));

    CPreviewDramaBase* owner_;
    bool is_built_ = false;
    ui::Button* mute_ = nullptr;
    ui::VBox* client_ = nullptr;
    ui::VBox* loading_box_ = nullptr;
    ui::VBox* retry_end_box_ = nullptr;
};

class CComingPreviewSimpCvrWnd : public IPreviewSimpCvrWndBase {
public:
    using IPreviewSimpCvrWndBase::IPreviewSimpCvrWndBase;
    std::wstring GetWindowClassName() const override { return L"ComingPreviewSimpCvrWndUI"; }
};

class CHoverPopWndSimpCvrWnd : public IPreviewSimpCvrWndBase {
public:
    using IPreviewSimpCvrWndBase::IPreviewSimpCvrWndBase;
    std::wstring GetWindowClassName() const override { return L"HoverPopWndSimpCvrWndUI"; }
};
