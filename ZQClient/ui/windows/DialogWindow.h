#pragma once

#include <functional>
#include <memory>
#include <string>

#include "ZQClient/ui/windows/PlaceWatcher.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/core/WindowImplBase.h"

class CWindowCover;

// A window over another one, which is dimmed and takes no input meanwhile. Whatever ends it, its maker gets one result
// and the cover goes. It runs no loop of its own.
//
//     (new CNewsWindow(item))->Open(nullptr, ToWeakCallback([this](int result) { ... }));
//
// A button named "close", "close_btn" or "wnd_close", Esc and the desktop's wish to close all lead to OnCloseWish.
class CDialogWindow : public ui::WindowImplBaseSysCmdCloseThis {
public:
    enum Result { Accepted = 0, Cancelled = 1 }; // a window may have further ones of its own
    using OnResult = std::function<void(int result)>;

    struct Options {
        std::wstring name;             // of the native window; else its class's
        bool show_next_on_hide = true; // whether the next pop-up that waits may follow
    };

    CDialogWindow();
    ~CDialogWindow() override;

    // Over the main window (none), the player's window or another dialog. When it cannot be shown this gives false, and
    // Cancelled follows in a task, as it does when the window dies with its owner.
    bool Open(HWND over, OnResult on_result, const Options& options);
    bool Open(HWND over, OnResult on_result = {}) { return Open(over, std::move(on_result), Options()); }
    // Hides it and gives the result, once. The cover stays until that call returns, so that the next window can follow
    // without a flash; the object goes with a later message.
    void End(int result);
    bool HasEnded() const { return has_ended_; }

    std::wstring GetSkinFolder() const override { return L"main"; }

protected:
    virtual void OnCloseWish() { End(Cancelled); }
    virtual void OnOpened() {} // it shows and has the keyboard: the moment to give a field the focus
    // Before it shows, and when the window below (this rectangle on the screen) changes: over its middle.
    virtual void Place(const ui::UiRect& below);
    HWND GetCovered() const { return covered_; }

    LRESULT OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnClose(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    void OnFinalMessage(HWND window) override;

private:
    void GiveInputBack();
    void CancelLater();

    std::unique_ptr<CWindowCover> cover_;
    HWND covered_ = nullptr;
    CPlaceWatcher below_;
    OnResult on_result_;
    bool has_ended_ = false;
};

// Texts are language ids, or texts with ids in brackets. An empty one keeps what the message box says by itself.
struct Question {
    std::wstring text;
    std::wstring extra_text;
    std::wstring yes_text; // the verb: "STRID_DELETE"
    std::wstring no_text;
};

// Asks in a message box over the dimmed window and returns at once. Bind the callbacks weakly.
void Confirm(HWND over, Question question, std::function<void()> on_yes, std::function<void()> on_no = {});
