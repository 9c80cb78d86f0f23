#pragma once

#include "uikit/core/Window.h"

namespace ui {

// The base of the program's windows: the content comes from a layout file, and there is a handler for each message that
// such a window may want. Windows are made with new and delete themselves after their last message.
//
// A handler is called with `handled` true; one that clears it leaves the message to ui::Window.
class WindowImplBase : public Window, public IUIMessageFilter {
public:
    // The folder of the layout and its pictures below the theme's folder, and the layout's name in it.
    virtual std::wstring GetSkinFolder() const = 0;
    virtual std::wstring GetSkinFile() const = 0;
    std::wstring GetWindowClassName() const override = 0;
    UINT GetClassStyle() const override { return CS_DBLCLKS; }

    // The control for an element name that the toolkit does not know, or none.
    virtual Control* CreateControl(const std::wstring& name);
    void BringToFront();
    void SetTitleText(const std::wstring& text);

    LRESULT MessageHandler(UINT, WPARAM, LPARAM, bool&) override { return 0; }

protected:
    void OnFinalMessage(HWND window) override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    // Once, when the layout stands: its controls can be found by name.
    virtual void InitWindow() {}
    virtual UINT GetStyle() const;
    // Where the system menu's "close" of an owned window goes next on its way up; none ends the way.
    virtual HWND GetCloseParent(HWND window) const;

    virtual LRESULT OnNcActivate(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnNcCalcSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnWindowPosChanging(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnNcPaint(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnGetMinMaxInfo(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);
    virtual LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled);

    // For derived windows; here they leave the message alone.
    virtual LRESULT OnClose(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnDestroy(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnMouseWheel(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnMouseHover(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnChar(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnKeyDown(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnKillFocus(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnSetFocus(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnLButtonDown(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnLButtonUp(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }
    virtual LRESULT OnMouseMove(UINT, WPARAM, LPARAM, bool& handled) { return Leave(handled); }

    static LRESULT Leave(bool& handled)
    {
        handled = false;
        return 0;
    }

private:
    LRESULT OnCreate();
    bool OnButtonClick(EventArgs* event);
    void ShowMaximizeButton(bool show);
    LRESULT HitTestBorders(CPoint point, const UiRect& content) const;
};

// The system menu's "close" goes to this window alone, not to its owners.
class WindowImplBaseSysCmdCloseThis : public WindowImplBase {
protected:
    HWND GetCloseParent(HWND window) const override;
};

} // namespace ui
