#pragma once

#include "ZQClient/frame/preview/PreviewDramaBase.h"
#include "ZQClient/ui/cards/HoverPopup.h"
#include "uikit/core/WindowImplBase.h"

class CShadowWindow;

// The enlarged card over the poster on which the mouse rests, with its shadow and its preview. Each top-level window
// with cards has one, which is only ever hidden. It takes the mouse but leaves the focus where it is.
class CHoverPopAlbumWindow : public ui::WindowImplBase, public CPreviewDramaBase, public CHoverPopup {
public:
    static void OfferToCards(); // from now on
    static void CloseAll();

    CHoverPopAlbumWindow() : CPreviewDramaBase(static_cast<ui::Window&>(*this)) {}

    CHoverPopAlbumBox* GetCard() override { return card_; }
    bool MayOpenOver(const ui::Control& poster) override;
    void OpenOver(ui::Control& poster, ui::UiRect place) override;
    void HideIfLeft() override;

    std::wstring GetWindowClassName() const override { return L"ZQClientHoverPopAlbumWindow"; }
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"HoverPopAlbumUI.xml"; }
    void ShowWindow(bool show = true, bool take_focus = true) override;

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool IsCursorOutsidePreview() override;
    void OnMouseOverPicture() override { was_on_preview_ = true; } // also between two checks

private:
    void ShowShadow();
    bool IsPosterInPlace() const;
    bool IsCursorOnPoster() const;

    CHoverPopAlbumBox* card_ = nullptr;
    ui::Ref<CShadowWindow> shadow_window_; // lives as long as our owner

    ui::Ref<ui::Control> poster_; // that it lies over
    ui::UiRect poster_place_;     // on the screen
    bool was_on_preview_ = false; // the mouse
};
