#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/main/InterfaceComponent.h"
#include "ZQClient/pipe/PipeServer.h"
#include "platform/window/Types.h"

namespace channel {
struct HomeSectionStruct;
}
namespace pay {
struct VipDiscountGoods;
}
namespace search {
struct HotSearchItem;
struct SearchResultItem;
} // namespace search
struct PingbackModularClickEvent;
class CCustomBaseBox;
class CModalParentWindow;
class CModalWindowImplBase;

// What the main window does for the other windows, registered as "main". UI thread, except where it says any thread.
class CMainInterface : public CInterface, public CIPCHandler {
public:
    // ---- The window and the end of the client
    virtual HWND GetHWND() = 0;
    virtual void ShowNormal() = 0; // also from the tray and from the minimised state
    virtual void ShowAndActivate() = 0;
    virtual void HideToTray() = 0;
    virtual bool EnableForModal(bool enable) = 0;
    virtual void Exit() = 0; // Quit follows soon
    virtual void Quit() = 0; // any thread
    virtual void ReStart() = 0;
    virtual void OnServerCode(const std::string& code) = 0; // any thread; an answer said "A0802" or "A2000"

    // ---- Pages
    virtual bool ShowChannelPage(int page_id) = 0;
    virtual bool ShowCurrentChannel() = 0; // the channel page that was shown before this page
    virtual bool ShowPersonalCenterModule(int module) = 0;
    virtual void SelectComingSoonChannel() = 0;
    virtual void SelectAllCategoryChannel() = 0;
    virtual int GetCurrentChannelId() = 0;
    virtual std::string GetCurrentPageName() = 0;
    virtual void GetCurrentPageInfo(std::string& id, std::string& name) = 0;
    virtual void GetPreviousPageInfo(std::string& id, std::string& name) = 0;
    virtual void RefreshCurrentPage() = 0;
    virtual void RefreshAllPages(bool show_toast) = 0;
    virtual void DropLastRefreshRecord() = 0;
    virtual void ShowChannelNetDisconnectWnd() = 0;
    virtual void HideChannelNetDisconnectWnd() = 0;
    virtual void ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct& section, CCustomBaseBox* asking_row,
                                         std::function<void()> on_close) = 0;

    // ---- Search
    virtual void Search(const std::wstring& keyword, int source, bool add_to_history) = 0;
    virtual void SearchWithKeyword(const std::wstring& keyword) = 0; // as if typed
    virtual void ClearSearchText() = 0;
    virtual const std::vector<search::HotSearchItem>& GetHotSearchList() = 0;
    virtual const std::vector<search::HotSearchItem>& GetHotSearchClassifyList(const std::string& code) = 0;
    virtual void ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, CCustomBaseBox* card) = 0;

    // ---- Windows over the main window
    virtual bool ShowHistoryFullWindow() = 0;
    virtual void ShowHistoryTip() = 0; // the history now agrees with the service's
    virtual bool ShowUserMessageFullWindow(bool show) = 0;
    virtual bool ShowSettingWindow(bool show) = 0;
    virtual bool IsLoginWindowVisible(bool other = false) = 0;
    virtual void OpenFeedBackWebPage() = 0;
    virtual void OpenRechargeAgreement() = 0;
    virtual void ShowAndSaveNews() = 0;

    virtual int DoModalWithObscureCover(CModalWindowImplBase* window) = 0; // its result; -1 when it can't be shown
    virtual void ClosePopupWindow() = 0;                                   // any thread; the window shown by that
    virtual HWND GetPopupHwnd() = 0;
    virtual void ClearPopupHwnd() = 0;

    virtual bool ShowObscureCoverWindow(bool show_next_on_hide) = 0; // nests
    virtual void HideObscureCoverWindow() = 0;
    virtual HWND GetObscureCoverHwnd() = 0;
    virtual void SetObscureCoverOwner(HWND window) = 0;

    virtual void ShowOrQueuePopup(std::function<void()> show, int priority, bool exclusive) = 0;
    virtual void ClearPopupQueue() = 0;
    virtual void BeginPopupBlock() = 0; // the next hidden cover does not bring the next pop-up
    virtual void EndPopupBlock() = 0;

    virtual bool ShowLoadingToast(bool show, std::function<void()> on_close) = 0;
    virtual void ClearLoadingToastCallbacks() = 0;
    virtual void CloseLoadingToast() = 0;
    virtual void HideLoadingToastAndShowTipToast(const std::wstring& text_id) = 0;

    // ---- Buying membership. Without a parent the window belongs to the main window; one that is open comes forward.
    using PreparePurchase = std::function<bool(HWND& parent, CModalParentWindow*& owner)>;
    using PurchaseFinished = std::function<void(HWND& parent)>;
    virtual bool RequestZimZimVIPPayWndInfo(HWND parent, const PingbackModularClickEvent& entry,
                                            PreparePurchase prepare, PurchaseFinished on_finished,
                                            const pay::VipDiscountGoods& discount,
                                            const std::pair<int, std::string>& preferential_key) = 0;
};

inline CMainInterface* GetMainInterface()
{
    return FindInterface<CMainInterface>("main");
}
