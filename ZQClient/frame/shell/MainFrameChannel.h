#pragma once

#include "ZQClient/frame/shell/MainFrameLoginAndVip.h"

// The layer of the navigation bar and the pages: which page shows, when it is loaded again, how large its cards are.
class CMainFrameChannel : public CMainFrameLoginAndVip {
public:
    // ---- CMainInterface
    bool ShowCurrentChannel() override;
    bool ShowChannelPage(int page_id) override;
    int GetCurrentChannelId() override;
    std::string GetCurrentPageName() override;
    void GetCurrentPageInfo(std::string& id, std::string& name) override;
    void GetPreviousPageInfo(std::string& id, std::string& name) override;
    void RefreshCurrentPage() override;
    void RefreshAllPages(bool show_toast) override;
    void DropLastRefreshRecord() override;
    void ShowChannelNetDisconnectWnd() override;
    void HideChannelNetDisconnectWnd() override;
    void ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct& section, CCustomBaseBox* row,
                                 std::function<void()> on_close) override;
    void SelectComingSoonChannel() override;
    void SelectAllCategoryChannel() override;

protected:
    std::string GetPageName(int page_id, int kind) override;
};
