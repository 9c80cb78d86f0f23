#pragma once

#include <string>

#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/core/WindowImplBase.h"

// What a module may ask of the personal centre, which outlives it. UI thread.
class IPersonalCenterWindow {
public:
    virtual ~IPersonalCenterWindow() = default;

    virtual void EnableClearHistory(bool enabled) = 0;
    virtual void EnableEdit(bool enabled) = 0; // also ends the edit mode
    virtual void SetDeleteCount(int count) = 0;
    virtual void ShowDelSuccessToast() = 0; // nothing is ticked any more
    virtual void SetDeleting(bool deleting) = 0;
    virtual void Refresh(bool with_loading_toast, bool with_result_toast) = 0; // the module that shows
};

// One of the things that the personal centre shows under its tabs: a child window, made when it is first needed. A new
// one is a row of kModules in PersonalCenterWindow.cpp; its constructor takes an IPersonalCenterWindow* or nothing.
class CModuleWindow : public ui::WindowImplBase {
public:
    std::wstring GetSkinFolder() const override { return L"main"; }

    // Each time the module comes into view, and when the viewer asks for it.
    virtual void Refresh(bool /*with_loading_toast*/, bool /*with_result_toast*/) {}
    // While it stays in view, every few minutes and with each move of whoever is there: what may have changed since.
    // It is asked for once; the next renewal is the next try.
    virtual void Renew() {}
    // For what must be known unseen, too: the module that shows is refreshed anyway.
    virtual void OnSignedIn() {}
    // Nothing of the viewer's may stay.
    virtual void OnSignedOut() = 0;

    // ---- The centre's tools, for the module whose row names them
    virtual void ClearHistory() {} // the viewer has confirmed it
    virtual void SetEditMode(bool /*on*/) {}
    virtual int SelectAll() { return 0; } // ticks all cards without their events; how many they are
    virtual void DeleteSelected() {}      // the viewer has confirmed it

    // The event that the module's row names. A module that is not there yet is made instead.
    virtual void OnNewDownloadTask() {}
};
