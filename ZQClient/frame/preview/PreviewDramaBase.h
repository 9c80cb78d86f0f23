#pragma once

#include "ZQClient/ui/cards/PreviewOwner.h"
#include "uikit/core/Window.h"

class CPreviewAnchorWindow;
class IPreviewSimpCvrWndBase;

// Makes a window the owner of its cards' previews. Over the card's control lie, from the back:
//
//     the back anchor   our child window, as large as what is seen of the control; hidden until the picture moves
//     the video window  made in it by whoever plays, mostly another process
//     the cover         a pop-up that takes the mouse
//
// Each try of each preview has a back anchor of its own, to which its player reports. So nothing that comes late is
// taken for news of the next preview, and the picture goes at once without the other process's help. A preview ends
// when the mouse leaves it, when its control goes out of sight, and when another window comes to the front.
class CPreviewDramaBase : public CPreviewOwner {
public:
    explicit CPreviewDramaBase(ui::Window& window) : window_(window) {}
    virtual ~CPreviewDramaBase();

    void PreviewDrama(ui::Control* source, const PreviewRequest& request) override;
    void StopPreview() override;
    void StopPreviewIfLeft() override;

    // ---- What its cover tells
    void OnPictureClick();
    virtual void OnMouseOverPicture() {}
    void TogglePreviewMute();
    void RetryPreviewDrama(bool manual);
    void CheckPreviewSoon() { CheckPreviewIn(0); }

protected:
    virtual bool IsCursorOutsidePreview();
    bool IsCursorOnPreview() const;
    bool IsInFront() const;      // this one, its cover, the one that it is a pop-up of, or only the small player
    bool AttachPreviewToOwner(); // follows the control; false when none of it is seen

private:
    bool CreateCover();
    void StartPlaying();
    void StopPlaying();
    void HandlePreviewMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void OnAnchorCreated(HWND video_window);
    void ShowPreviewAnchor();
    void OnDramaRePlayDataResponse(const std::string& answer);
    void CheckPreviewIn(int milliseconds);

    ui::Window& window_;
    ui::Ref<ui::Control> source_;
    PreviewRequest request_;
    int failures_ = 0; // in a row

    ui::Ref<CPreviewAnchorWindow> back_anchor_;
    HWND video_window_ = nullptr;
    ui::Ref<IPreviewSimpCvrWndBase> cover_;
    ui::UiRect placed_;           // where the control was when the three windows above were last placed over it
    ui::UiRect placed_in_sight_;  // and the part of it that was in view
    HWND focus_before_ = nullptr; // a click on the cover takes it

    nbase::WeakCallbackFlag next_check_;
    nbase::WeakCallbackFlag new_address_;
};
