#pragma once

#include <string>
#include <vector>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/search/SearchStruct.h"

// A main window that does nothing. Tests override what they look at, and register it as "main".
class EmptyMainWindow : public CMainInterface {
public:
    bool HandleIPCMessage(const std::string&) override { return {}; }
    void ClosePopupWindow() override {}
    void Exit() override {}
    void Quit() override {}
    void ReStart() override {}
    HWND GetHWND() override { return {}; }
    void HideToTray() override {}
    void ShowNormal() override {}
    void ShowAndActivate() override {}
    void MakePlayer() override {}
    bool EnableForModal(bool) override { return {}; }
    void OnServerCode(const std::string&) override {}
    void OpenFeedBackWebPage() override {}
    void OpenRechargeAgreement() override {}
    bool ShowCurrentChannel() override { return {}; }
    bool ShowChannelPage(int) override { return {}; }
    int GetCurrentChannelId() override { return {}; }
    std::string GetCurrentPageName() override { return {}; }
    void GetCurrentPageInfo(std::string&, std::string&) override {}
    void GetPreviousPageInfo(std::string&, std::string&) override {}
    void RefreshCurrentPage() override {}
    void RefreshAllPages(bool) override {}
    void DropLastRefreshRecord() override {}
    void ShowChannelNetDisconnectWnd(const wchar_t*, std::function<void()>) override {}
    void HideChannelNetDisconnectWnd() override {}
    void ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct&, const CCustomBaseBox&,
                                 std::function<void()>) override
    {
    }
    void SelectComingSoonChannel() override {}
    void SelectAllCategoryChannel() override {}
    void Search(const std::wstring&, int, bool) override {}
    void SearchWithKeyword(const std::wstring&) override {}
    void ClearSearchText() override {}
    const std::vector<search::HotSearchItem>& GetHotSearchList() override { return hot_searches; }
    const std::vector<search::HotSearchItem>& GetHotSearchClassifyList(const std::string&) override
    {
        return hot_searches;
    }
    void ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem&, CCustomBaseBox*) override {}
    bool ShowHistoryFullWindow() override { return {}; }
    bool ShowUserMessageFullWindow(bool) override { return {}; }
    bool ShowSettingWindow(bool) override { return {}; }
    bool ShowPersonalCenterModule(int) override { return {}; }
    bool IsLoginWindowVisible(bool) override { return {}; }
    void ShowHistoryTip() override {}
    void ShowAndSaveNews() override {}
    int DoModalWithObscureCover(CModalWindowImplBase*) override { return {}; }
    HWND GetPopupHwnd() override { return {}; }
    void ClearPopupHwnd() override {}
    bool ShowLoadingToast(bool, std::function<void()>) override { return {}; }
    void ClearLoadingToastCallbacks() override {}
    void CloseLoadingToast() override {}
    void HideLoadingToastAndShowTipToast(const std::wstring&) override {}
    bool ShowObscureCoverWindow(bool) override { return {}; }
    void HideObscureCoverWindow() override {}
    HWND GetObscureCoverHwnd() override { return {}; }
    void SetObscureCoverOwner(HWND) override {}
    void BeginPopupBlock() override {}
    void EndPopupBlock() override {}
    void ShowOrQueuePopup(std::function<void()>, int, bool) override {}
    void ClearPopupQueue() override {}
    bool RequestZimZimVIPPayWndInfo(HWND, const PingbackModularClickEvent&, BeforePurchase, AfterPurchase,
                                    const pay::VipDiscountGoods&, const PreferentialKey&) override
    {
        return {};
    }

    std::vector<search::HotSearchItem> hot_searches;
};
