#pragma once

#include <map>
#include <vector>

#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/frame/browse/ChannelRows.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "ZQClient/frame/browse/RefreshLimit.h"
#include "ZQClient/frame/shell/MainFrameLoginAndVip.h"
#include "utility/HttpClient.h"
#include "utility/Time.h"

class CChannelNetDisconnectPopWnd;
class CEmptyPageBox;

// The layer of the navigation bar and the pages: which page shows, when it is loaded again, how large its cards are.
//
// An ordinary channel is a list in channel_page_client, under the navigation bar and the caption. All other pages, and
// the one that stands for a list that is being loaded, are windows of their own, in other_page_client. One page shows
// at a time: ShowList and AttachPage put theirs in place of whatever stood there.
class CMainFrameChannel : public CMainFrameLoginAndVip {
public:
    // ---- CMainInterface
    bool ShowCurrentChannel() override;
    bool ShowChannelPage(int page_id) override;
    int GetCurrentChannelId() override { return current_page_; }
    std::string GetCurrentPageName() override;
    void GetCurrentPageInfo(std::string& id, std::string& name) override;
    void GetPreviousPageInfo(std::string& id, std::string& name) override;
    void RefreshCurrentPage() override;
    void RefreshAllPages(bool show_toast) override;
    void DropLastRefreshRecord() override { refresh_limit_.DropLast(); }
    void ShowChannelNetDisconnectWnd(const wchar_t* why_id, std::function<void()> try_again) override;
    void HideChannelNetDisconnectWnd() override;
    void ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct& section, const CCustomBaseBox& row,
                                 std::function<void()> on_close) override;
    void SelectComingSoonChannel() override;
    void SelectAllCategoryChannel() override;

    bool LoadChannelPageData(const std::string& navigation_id, const channel::ChannelPageStruct& page,
                             bool keep_scroll_position) override;
    bool ShowPageMissing(const std::string& navigation_id) override;

protected:
    bool InitControls() override;
    bool InitWnd() override;
    void InitWnd_NeedNet() override;
    bool OnTimer(std::uintptr_t timer) override;
    std::string GetPageName(int page_id, int kind) override;
    void DoLoginSucceed(bool request_vip) override;
    void RefreshOldPages(); // a window that is never closed would show those of last week

    bool OnChannelScrollChange(ui::EventArgs* event) override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    void AttachPage(HWND window);
    bool AllowRefresh(); // counts it

private:
    // ---- The navigation bar
    void RequestChannelNavigatorData(StartStep::Then then);
    bool OnChannelNavigatorDataResponse(const std::string& answer, const utility::net::AnswerHeaders& headers);
    void AskForNavigator(); // unless the bar stands
    bool LoadChannelNavigator();
    ui::Option* AddChannelOption(const channel::ChannelNavigatorStruct& item);
    void OnChannelOptionSelected(const ui::Control& option);
    void MarkChannelOption(int page_id);
    void ShowFollowingOption(bool show); // leaves its page when it goes
    void AskForFollowing();
    const channel::ChannelNavigatorStruct* FindItem(int page_id) const;

    // ---- Pages
    void CreateChannelBoxPages();
    ui::ListBox& CreateChannelList();
    void ShowChannel(int page_id, CChannelRows& rows);
    void ShowList(CChannelRows& rows, int scroll_position);
    bool ShowSpecChannelWnd(int page_id);
    bool CreateCategoryPage();
    HWND GetLoadingPage();
    int FirstPage() const; // of the navigation bar
    bool IsThere(int page_id) const;
    void SetCurrentPageId(int page_id);
    CChannelRows* CurrentChannel(); // none for a page that is a window
    CPageWindow* CurrentPageWindow();

    // ---- The list of a channel
    void ShowInsteadOfRows(CChannelRows& rows, CEmptyPageBox* word);
    void ShadeCaption(const CBannerBox* banner, int scrolled);
    void PlaceUnderCaption(const CChannelRows& rows);
    void RotateBanner();

    // ---- Loading again
    bool RefreshChannelPage(int page_id, Refresh refresh);
    void ReloadAllPages(bool show_toast); // without asking who the viewer is
    void OnOtherViewer();
    void OnRefreshBtnClicked();

    int PositionNetDisconnectWnd(const WINDOWPOS* position, int offset);

    std::vector<channel::ChannelNavigatorStruct> items_;
    std::map<int, CChannelRows> channels_;
    std::map<int, CPageWindow*> page_windows_; // each lives as long as its native window
    ui::Option* following_option_ = nullptr;
    std::string follower_; // the token of a viewer who follows something
    nbase::WeakCallbackFlag next_following_question_;
    ui::Option* coming_soon_option_ = nullptr;
    HWND loading_page_ = nullptr;
    int current_page_ = NO_PAGE;
    int previous_page_ = NO_PAGE;
    std::uint64_t page_switched_ = 0; // ticks

    StartStep& navigator_step_ =
        AddStartStep([this](StartStep::Then then) { RequestChannelNavigatorData(std::move(then)); });
    bool navigator_built_ = false;

    CRefreshLimit refresh_limit_;
    std::uint64_t pages_refreshed_ = utility::time::GetTickCountInMS(); // all of them

    CChannelNetDisconnectPopWnd* net_disconnect_window_ = nullptr; // lives as long as the main window
    nbase::WeakCallbackFlag net_disconnect_goes_;
};
