#pragma once

#include <string>
#include <vector>

#include "ZQClient/frame/search/HotSearches.h"
#include "ZQClient/frame/search/TabRows.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/WindowImplBase.h"

class CFlowBox;

// A window under the search box. It leaves the keyboard in the box until it is asked to take it, or clicked; then it
// goes with the focus, which goes back to the box when the viewer types on.
class CSearchDropDown : public ui::WindowImplBaseSysCmdCloseThis {
public:
    void ShowUnder(const ui::Control& box);
    void Hide() { ShowWindow(false, false); }
    bool TakeKeyboard(); // until Esc; false when it does not show

    std::wstring GetSkinFolder() const override { return L"main"; }

protected:
    virtual int GetContentHeight() const = 0;    // 0: nothing to show
    virtual ui::Control* GetChoices() const = 0; // where the keyboard begins
    bool FitHeight();                            // hides it, and false, when there is nothing to show
    void SearchFor(std::wstring keyword, int source, bool add_to_history);

    LRESULT OnKeyDown(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnChar(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnKillFocus(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT, WPARAM, LPARAM, bool&) override { return Hide(), 0; }

private:
    LRESULT GoOnInBox(UINT message, WPARAM wParam, LPARAM lParam);

    ui::UiRect box_; // on the screen, as wide as this window
};

// Under the empty box: what the viewer searched for, and what others do.
class CSearchHotAndHistoryWindow : public CSearchDropDown {
public:
    void FillHistory(const std::vector<std::wstring>& keywords);
    void FillHotLists(const CHotSearches& lists); // they outlive the window

    std::wstring GetSkinFile() const override { return L"SearchHotAndHistoryUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientSearchHistoryFrame"; }

private:
    void InitWindow() override;
    int GetContentHeight() const override;
    ui::Control* GetChoices() const override;
    void ShowHotList(const CHotSearches::List& list);

    bool is_complete_ = false;
    ui::ScrollableBox* scroll_box_ = nullptr;
    ui::Box* history_box_ = nullptr;
    CFlowBox* history_client_ = nullptr;
    ui::Box* hot_box_ = nullptr;
    ui::Box* hot_client_ = nullptr;
    CTabRows tabs_{284, 0};
};

// While the viewer types: what may be meant.
class CSearchLenovoWindow : public CSearchDropDown {
public:
    void FillSuggestions(const std::vector<std::wstring>& suggestions);

    std::wstring GetSkinFile() const override { return L"SearchLenovoUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientSearchLenovoFrame"; }

private:
    void InitWindow() override;
    int GetContentHeight() const override;
    ui::Control* GetChoices() const override { return client_; }

    ui::ScrollableBox* client_ = nullptr;
};
