#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "platform/window/Types.h"

class CCustomBaseBox;
class CModalParentWindow;
class CModalWindowImplBase;
struct PingbackModularClickEvent;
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

// What the personal centre can show.
enum PersonalModule : int {
    MODULE_HISTORY = 0,
    MODULE_DOWNLOADING = 1,
    MODULE_DOWNLOADED = 2,
    MODULE_REMINDERS = 3,
    MODULE_FAVOURITES = 4,
    MODULE_ACCOUNT = 5,
    MODULE_COUNT
};

enum SearchSource { SEARCH_FROM_HISTORY = 0, SEARCH_SUGGESTED = 1, SEARCH_TYPED = 2 };

// What every window may ask of the main window. Found by GetMainInterface, null while there is no main window.
// All of it belongs to the UI thread; the operations marked so move there by themselves.
class CMainInterface : public CInterface, public CIPCHandler {
public:
    // What runs before the purchase window opens over its parent, and after it has closed.
    using BeforePurchase = std::function<bool(HWND& parent, CModalParentWindow*& owner)>;
    using AfterPurchase = std::function<void(HWND& parent)>;
    using PreferentialKey = std::pair<std::int64_t, std::string>; // goods, and the plan of one of their offers

    // ---- The client
    virtual void ClosePopupWindow() = 0; // any thread: closes what DoModalWithObscureCover shows
    virtual void Exit() = 0;             // begins the end; Quit follows
    virtual void Quit() = 0;             // any thread
    virtual void ReStart() = 0;
    virtual HWND GetHWND() = 0;
    virtual void HideToTray() = 0;
    virtual void ShowNormal() = 0;
    virtual void ShowAndActivate() = 0;
    virtual void MakePlayer() = 0; // unless it is there; see NeedPlayer
    virtual bool EnableForModal(bool enable) = 0;
    virtual void OnServerCode(const std::string& code) = 0; // any thread
    virtual void OpenFeedBackWebPage() = 0;
    virtual void OpenRechargeAgreement() = 0;

    // ---- Pages
    virtual bool ShowCurrentChannel() = 0; // the channel shown before the page of now
    virtual bool ShowChannelPage(int page_id) = 0;
    virtual int GetCurrentChannelId() = 0; // -1 before any page
    virtual std::string GetCurrentPageName() = 0;
    virtual void GetCurrentPageInfo(std::string& id, std::string& name) = 0;
    virtual void GetPreviousPageInfo(std::string& id, std::string& name) = 0;
    virtual void RefreshCurrentPage() = 0; // as often as is allowed
    virtual void RefreshAllPages(bool show_toast) = 0;
    virtual void DropLastRefreshRecord() = 0;
    // Until a page has loaded.
    virtual void ShowChannelNetDisconnectWnd(const wchar_t* why_id, std::function<void()> try_again) = 0;
    virtual void HideChannelNetDisconnectWnd() = 0;
    virtual void ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct& section, const CCustomBaseBox& row,
                                         std::function<void()> on_close) = 0;
    virtual void SelectComingSoonChannel() = 0;
    virtual void SelectAllCategoryChannel() = 0;

    // ---- Search
    virtual void Search(const std::wstring& keyword, int source, bool add_to_history) = 0;
    virtual void SearchWithKeyword(const std::wstring& keyword) = 0; // as if it was typed
    virtual void ClearSearchText() = 0;
    virtual const std::vector<search::HotSearchItem>& GetHotSearchList() = 0;
    virtual void ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, CCustomBaseBox* card) = 0;

    // ---- Windows over the main window
    virtual bool ShowUserMessageFullWindow(bool show) = 0;
    virtual bool ShowSettingWindow(bool show) = 0;
    virtual bool ShowPersonalCenterModule(int module) = 0;
    virtual bool IsLoginWindowVisible(bool reserved = false) = 0; // or only waits for its minimised owner
    virtual void ShowHistoryTip() = 0;
    virtual void ShowAndSaveNews() = 0;

    // One for all: while it is there, this only adds who else learns that the viewer closes it. All callers say true.
    virtual bool ShowLoadingToast(bool show, std::function<void()> on_close) = 0;
    virtual void CloseLoadingToast() = 0;
    virtual void HideLoadingToastAndShowTipToast(const std::wstring& text_id) = 0;

    // The cover that dims the main window. It nests: each Show needs its Hide.
    virtual bool ShowObscureCoverWindow(bool show_next_on_hide = true) = 0;
    virtual void HideObscureCoverWindow() = 0;
    virtual HWND GetObscureCoverHwnd() = 0;
    virtual void SetObscureCoverOwner(HWND window) = 0; // gets the cover's system close

    // Pop-ups that come by themselves wait for one another.
    virtual void BeginPopupBlock() = 0;
    virtual void EndPopupBlock() = 0;
    virtual void ShowOrQueuePopup(std::function<void()> show, int priority, bool exclusive) = 0;
    virtual void ClearPopupQueue() = 0;

    // Loads the membership offers and shows the purchase window; over the main window when no parent is given.
    // It returns false at once, and holds the other pop-ups back by itself. `on_finished` runs however that ends.
    virtual bool RequestZimZimVIPPayWndInfo(HWND parent, const PingbackModularClickEvent& entry, BeforePurchase prepare,
                                            AfterPurchase on_finished, const pay::VipDiscountGoods& discount,
                                            const PreferentialKey& key) = 0;

    // ---- Nothing in the client calls these; they complete the interface
    virtual const std::vector<search::HotSearchItem>& GetHotSearchClassifyList(const std::string& code) = 0;
    virtual bool ShowHistoryFullWindow() = 0;
    // Runs the window modally over the cover; -1 when the cover or the window cannot be made.
    virtual int DoModalWithObscureCover(CModalWindowImplBase* window) = 0;
    virtual HWND GetPopupHwnd() = 0;
    virtual void ClearPopupHwnd() = 0;
    virtual void ClearLoadingToastCallbacks() = 0;
};

inline CMainInterface* GetMainInterface()
{
    return FindInterface<CMainInterface>("main");
}
