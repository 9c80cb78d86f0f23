/*
 * Builds the notice for a page without content; its button calls the given retry or, without one,
 * refreshes the main window's current page.
 */
#include "ZQClient/ui/cards/EmptyPageBox.h"

#include "ZQClient/core/MainInterface.h"
#include "uikit/controls/Button.h"

bool CEmptyPageBox::CustomInit()
{
    ui::Control* picture = nullptr;
    ui::Label* text = nullptr;
    ui::Button* refresh = nullptr;
    if (!BuildSkin(L"ctx/EmptyPageUI.xml", {{L"picture", picture}, {L"text", text}, {L"refresh", refresh}}))
        return false;
    // Only the retry form replaces the layout's picture and texts, so why_id_ matters just here.
    if (try_again_) {
        picture->SetBkImage(L"public/page/failed.svg");
        text->SetTextId(why_id_);
        refresh->SetTextId(L"STRID_RETRY");
        return WhenClicked(*refresh, try_again_), true;
    }
    WhenClicked(*refresh, [] {
        if (CMainInterface* main = GetMainInterface())
            main->RefreshCurrentPage();
    });
    return true;
}
