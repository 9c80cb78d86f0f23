/*
 * Declares the layer that adds the top strip to CMainFrameChannel. The public overrides take
 * requests from the rest of the client, while the protected ones are there for the base classes to
 * call at the start, for messages and for pages. The helper classes are only declared here, so the
 * constructor and the destructor must be defined in the .cpp, where unique_ptr can see the
 * complete types.
 */
#pragma once

#include "ZQClient/frame/shell/MainFrameChannel.h"

class CHistoryButton;
class CPersonalCenterWindow;
class CSettingsButtons;
class CSearchBar;

// The layer of the strip at the top: search, history, downloads, settings, language, the personal centre.
class CMainFrameTopBar : public CMainFrameChannel {
public:
    CMainFrameTopBar();
    ~CMainFrameTopBar() override;

    // ---- CMainInterface
    bool ShowHistoryFullWindow() override;
    bool ShowSettingWindow(bool show) override;
    bool ShowPersonalCenterModule(int module) override;
    void ShowHistoryTip() override;
    void Search(const std::wstring& keyword, int source, bool add_to_history) override;
    void SearchWithKeyword(const std::wstring& keyword) override;
    void ClearSearchText() override;
    const std::vector<search::HotSearchItem>& GetHotSearchList() override;
    const std::vector<search::HotSearchItem>& GetHotSearchClassifyList(const std::string& code) override;
    void ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, CCustomBaseBox* card) override;

protected:
    bool InitControls() override;
    bool InitWnd() override;
    int GetPersonalCenterModule() const override;
    void InitWnd_NeedNet() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool RefreshCurrentTopBarPage() override;
    void RefreshAllTopBarPages(bool show_toast) override;
    bool ShowSearchPage() override;
    bool ShowPersonalCenterPage() override;

private:
    void OnViewerHere();
    // False when the window could not be created; callers must then leave personal_center_ alone.
    bool CreatePersonalCenterPage(); // unless it is there

    // Null until InitControls has found the buttons it works on, like settings_ and search_.
    std::unique_ptr<CHistoryButton> history_button_;
    CPersonalCenterWindow* personal_center_ = nullptr; // lives as long as the main window
    std::unique_ptr<CSettingsButtons> settings_;
    std::unique_ptr<CSearchBar> search_;
    // The three buttons are not owned; InitControls finds them among the controls of the window.
    ui::Button* main_setting_btn_ = nullptr;
    ui::Button* main_download_btn_ = nullptr;
    ui::Button* download_app_btn_ = nullptr;
};
