/*
 * Passes clicks and mouse movements over a preview's picture on to the owner, and shows the state
 * the owner sets: loading, playing or to be tried again. InitWindow finds the controls of the skin
 * and attaches the clicks; until that has worked, is_built_ stays false and the calls that change
 * the look do nothing. Everything that reaches the owner goes through owner_, which SetClosing
 * empties.
 */
#include "ZQClient/frame/preview/PreviewSimpCvrWnd.h"

#include "ZQClient/frame/preview/PreviewDramaBase.h"
#include "ZQClient/frame/preview/PreviewPlayer.h"
#include "ZQClient/ui/windows/Skin.h"

using ClickTestBox = ui::ButtonBox; // the picture, which takes a click like a button

ui::Control* IPreviewSimpCvrWndBase::CreateControl(const std::wstring& name)
{
    return name == L"ClickTestBox" ? new ClickTestBox : nullptr;
}

void IPreviewSimpCvrWndBase::InitWindow()
{
    ClickTestBox* picture = nullptr;
    ui::ButtonBox* retry = nullptr;
    // When a part is missing, nothing is attached and the pointers are not used again.
    is_built_ = FindParts(GetRoot(), {{L"click_check_bk", picture},
                                      {L"mute", mute_},
                                      {L"client", client_},
                                      {L"loading_box", loading_box_},
                                      {L"retry_end_box", retry_end_box_},
                                      {L"retry", retry}});
    if (!is_built_)
        return;
    SetMuteIcon(CPreviewPlayer::GetInstance().IsMuted());
    ShowLoading(true);
    TellWhenClicked(*picture, [](CPreviewDramaBase& owner) { owner.OnPictureClick(); });
    TellWhenClicked(*mute_, [](CPreviewDramaBase& owner) { owner.TogglePreviewMute(); });
    TellWhenClicked(*retry, [](CPreviewDramaBase& owner) { owner.RetryPreviewDrama(true); });
}

void IPreviewSimpCvrWndBase::TellWhenClicked(ui::Control& control, void (*tell)(CPreviewDramaBase&))
{
    // The click reads owner_ when it happens, not when it is attached, so SetClosing also silences
    // handlers that already exist.
    WhenClicked(control, [this, tell] {
        if (owner_)
            tell(*owner_);
    });
}

void IPreviewSimpCvrWndBase::ShowLoading(bool show)
{
    if (!is_built_)
        return;
    loading_box_->SetVisible(show);
    client_->SetVisible(!show);
    retry_end_box_->SetVisible(false);
    // Asked anew at each change of state.
    mute_->SetVisible(CPreviewPlayer::GetInstance().HasSound());
}

void IPreviewSimpCvrWndBase::ShowRetry()
{
    if (!is_built_)
        return;
    // This hides the retry box as well, so the box must be shown after it.
    ShowLoading(false);
    retry_end_box_->SetVisible(true);
}

void IPreviewSimpCvrWndBase::SetMuteIcon(bool muted)
{
    if (!is_built_)
        return;
    // The picture shows the present state, the tooltip what a click will do: muted gives mute_on
    // and STRID_UNMUTE.
    const std::wstring file = muted ? L"main/mute_on_36.png" : L"main/mute_off_36.png";
    mute_->SetForeStateImage(ui::kNormal, L"file='" + file + L"' dest='6,6,30,30'");
    mute_->SetToolTipTextId(muted ? L"STRID_UNMUTE" : L"STRID_MUTE");
}

LRESULT IPreviewSimpCvrWndBase::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // The whole window counts as client area, so the mouse arrives as WM_MOUSEMOVE and not as a
    // non-client message.
    if (message == WM_NCHITTEST)
        return HTCLIENT;
    if (owner_ && message == WM_MOUSEMOVE)
        owner_->OnMouseOverPicture();
    if (owner_ && (message == WM_MOUSELEAVE || message == WM_KILLFOCUS))
        owner_->CheckPreviewSoon();
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
