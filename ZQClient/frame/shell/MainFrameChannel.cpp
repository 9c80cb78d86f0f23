/*
 * Builds the navigation bar from the service's answer and shows one page at a time beside it: a
 * channel as a list inside the main window, or a page that is a window of its own and is attached
 * to other_page_client_. The answer lands in items_, from which LoadChannelNavigator makes the
 * options and CreateChannelBoxPages fills channels_ and page_windows_ under the same ids. A switch
 * to a page goes through ShowChannelPage, which sets current_page_ first, since the marking, the
 * refreshing and the taking of answers all go by it. Content arrives later, and
 * LoadChannelPageData and ShowPageMissing accept it only while its page is still the current one.
 * Pages that don't show are not reloaded at once but get a refresh mark, which is looked at when
 * they show again.
 */
#include "ZQClient/frame/shell/MainFrameChannel.h"

#include <glog/logging.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/browse/ChannelMoreAlbumWindow.h"
#include "ZQClient/frame/browse/ChannelNetDisconnectPopWnd.h"
#include "ZQClient/frame/browse/ChannelPageLoadingWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/cards/EmptyPageBox.h"
#include "ZQClient/ui/cards/SubscribeButtons.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "utility/String.h"
#include "utility/Time.h"

using namespace std::chrono_literals;

using channel::ChannelNavigatorStruct;
using utility::string::ws2s;
using utility::time::GetTickCountInMS;

namespace {

// There is no WS_VISIBLE in it: a page window starts hidden and is brought up by AttachPage.
// WS_CLIPSIBLINGS keeps the page windows, which share one parent, from drawing over each other.
constexpr UINT kPageWindowStyle = WS_CHILD | WS_CLIPSIBLINGS;
constexpr UINT UWM_SUBSCRIBE_RESULT = UWM_SIDEBAR_SUBSCRIBE_TOAST; // from the cards of the channels

constexpr int kCaptionHeight = CChannelRows::kCaptionHeight;
// The pause before AskForFollowing tries again after it got no usable answer.
constexpr auto kBetweenQuestions = 30s;
constexpr std::uint64_t kPagesLast = 4 * 3600 * 1000; // milliseconds in which the viewer misses nothing

constexpr wchar_t kNavigatorGroup[] = L"channel_navigator_group";
constexpr char kComingSoonContent[] = "MOVIE_RESERVE";
constexpr char kHomePage[] = "首页"; // in usage events

// An entry may be seen under one name and left under another. The following page needs no row
// here, since it is an item of the bar and FindItem knows its name.
struct PseudoPage {
    int id;
    const char* name; // in usage events
    const char* page; // the same when it is left
};
constexpr PseudoPage kPseudoPages[] = {{SEARCH_PAGE_ID, "搜索页面", "搜索结果页"},
                                       {PERSONAL_PAGE_ID, "个人主页", "个人主页"},
                                       {CATEGORY_PAGE_ID, "分类页", kHomePage}};

// Null for a channel, which callers take as a sign to use the home page's name or none.
const PseudoPage* FindPseudoPage(int id)
{
    const auto* page = std::ranges::find(kPseudoPages, id, &PseudoPage::id);
    return page == std::end(kPseudoPages) ? nullptr : page;
}

// idText has to stay the decimal text of id: the answers for a page are matched by that text,
// while the maps use the number.
ChannelNavigatorStruct MakeItem(int id, std::wstring name, std::wstring name_in_events, std::string content_type)
{
    ChannelNavigatorStruct item;
    item.id = id;
    item.idText = std::to_string(id);
    item.name = std::move(name);
    item.cnName = std::move(name_in_events);
    item.redirectContentType = std::move(content_type);
    return item;
}

// Null for an option that carries no item, such as those that fill the bar before the answer is
// there. The item belongs to the option, so the pointer must not outlive it.
const ChannelNavigatorStruct* GetItem(const ui::Control* option)
{
    return option ? dynamic_cast<const ChannelNavigatorStruct*>(option->GetUserDataBase()) : nullptr;
}

void SendErrorEvent(const char* type)
{
    PingbackErrorsEvent event;
    event.errorsType = type;
    event.errorTime = std::to_string(utility::time::GetCurrentTimestampInMS());
    pingback::SendErrors(event);
}

} // namespace

// ---- The navigation bar, the last thing that the start waits for

void CMainFrameChannel::RequestChannelNavigatorData(StartStep::Then then)
{
    // The result of the handler becomes the outcome of the start step; false has it asked again.
    // The weak callback drops an answer that comes after the window has gone.
    CDataCenter::GetInstance().RequestNavigationBar(
        GetOwnToken(),
        ToWeakCallback([this, then](const std::string& answer, const utility::net::AnswerHeaders& headers) {
            then(OnChannelNavigatorDataResponse(answer, headers));
        }));
}

// Keeps the items and builds the bar from them when the start is far enough. An answer that parses
// but leaves no usable entry still counts as a success; navigator_built_ isn't set by it, so
// AskForNavigator can ask once more.
bool CMainFrameChannel::OnChannelNavigatorDataResponse(const std::string& answer,
                                                       const utility::net::AnswerHeaders& headers)
{
    auto items = channel::navigator_parser::Parse(answer);
    if (!items) {
        LOG(ERROR) << "CMainFrameChannel::OnChannelNavigatorDataResponse get empty channel navigator data.";
        // The step is repeated until it succeeds, so without this flag a lasting failure would
        // send the same event again and again.
        static bool reported = false;
        if (!std::exchange(reported, true))
            SendErrorEvent("左侧导航栏返回空");
        return false;
    }

    if (const auto time = headers.find("currentTime"); time != headers.end()) {
        // A time that is zero or has no leading digits is passed over. The clock is set before the
        // watch history hears of it, because the history is told that the time is now known.
        if (const std::uint64_t milliseconds = data::LeadingNumber(time->second)) {
            CZQClientEnvManager::GetInstance().SetServerTime(milliseconds);
            CLocalData::GetInstance().GetWatchHistory().OnTimeKnown();
        }
        LOG(INFO) << "CMainFrameChannel::OnChannelNavigatorDataResponse server time: " << time->second;
    }
    items_ = std::move(*items);
    // NO_PAGE is -1, so an entry with such an id would also pass for no page at all.
    std::erase_if(items_, [](const ChannelNavigatorStruct& item) { return item.id <= 0; }); // it can't be read
    // The second place is there only if the list isn't empty. The service's first entry stays
    // first and so remains the page to start with: A, B becomes A, following, B. The entry goes in
    // for everyone; whether it can be seen is up to ShowFollowingOption.
    if (!items_.empty())
        items_.insert(items_.begin() + 1, MakeItem(FOLLOWING_PAGE_ID, TextOf(L"STRID_FOLLOWING_NAVIGATOR"), L"你正在追",
                                                   kFollowingContent));
    // Earlier than that the items just wait here, and InitWnd_NeedNet builds the bar from them.
    if (IsNetInitDone())
        LoadChannelNavigator();
    return true;
}

// Cheap to call from any click: once the bar stands it does nothing, and Ask sends no second
// request while one is on its way.
void CMainFrameChannel::AskForNavigator()
{
    if (!navigator_built_)
        Ask(navigator_step_);
}

bool CMainFrameChannel::InitControls()
{
    if (!CMainFrameLoginAndVip::InitControls())
        return false;
    // This option carries an item like those of the bar, so one Select handler serves them both.
    // It isn't in items_, however, so its name in events comes from kPseudoPages.
    all_category_opt_->SetUserDataBase(std::make_unique<ChannelNavigatorStruct>(
        MakeItem(CATEGORY_PAGE_ID, L"全部分类", L"全部分类", kCategoryContent)));
    // Beside it stands what fills the bar until the service has told what belongs there.
    for (ui::Control* option : *GetOptionGroup(kNavigatorGroup))
        When(*option, ui::EventType::Select, [this, option] { OnChannelOptionSelected(*option); });
    channel_list_box_->GetVerticalScrollBar()->SetAutoHideScroll(false);
    // The gate has to be attached before the click handler, because it holds back just those
    // handlers that come after it.
    AttachNetGate(main_refresh_btn_, ui::EventType::Click);
    WhenClicked(*main_refresh_btn_, [this] { OnRefreshBtnClicked(); });
    return true;
}

bool CMainFrameChannel::InitWnd()
{
    if (!CMainFrameLoginAndVip::InitWnd())
        return false;
    // News about the same viewer leaves the pages alone; only a change to another one reloads
    // them.
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.IsOtherViewer())
            OnOtherViewer();
    });
    // Either event can mean that the viewer now follows something. AskForFollowing returns at once
    // when the entry already shows.
    for (const int news : {EVENT_ID_PLAYER_STOPPED, EVENT_ID_HISTORY_RENEWED})
        WhenAnnounced(*this, news, [this] { AskForFollowing(); });
    return true;
}

void CMainFrameChannel::InitWnd_NeedNet()
{
    CMainFrameLoginAndVip::InitWnd_NeedNet();
    if (!LoadChannelNavigator())
        LOG(ERROR) << "CMainFrameChannel::InitWnd_NeedNet load channel navigator faild:";
}

bool CMainFrameChannel::LoadChannelNavigator()
{
    // Without items the function stops here, so a bar that was built before stays as it is.
    empty_box_->SetFadeVisible(items_.empty());
    if (items_.empty())
        return false;
    // Both point to options of the old list, which RemoveAll takes away. The loop keeps the first
    // match and looks no further, so a pointer left set would never move on to the new option.
    following_option_ = nullptr;
    coming_soon_option_ = nullptr;
    channel_list_box_->RemoveAll();
    for (const ChannelNavigatorStruct& item : items_) {
        ui::Option* option = AddChannelOption(item);
        // The following entry must match its content type in full, while for the other it's enough
        // that kComingSoonContent occurs somewhere in the text.
        if (item.redirectContentType == kFollowingContent && !following_option_)
            following_option_ = option;
        else if (item.redirectContentType.find(kComingSoonContent) != std::string::npos && !coming_soon_option_)
            coming_soon_option_ = option;
    }
    // Hiding comes before asking, because AskForFollowing does nothing while the entry is visible.
    ShowFollowingOption(false);
    AskForFollowing();

    CreateChannelBoxPages();
    // Holds only if the first option has an item, that is, if there is a page to go to.
    navigator_built_ = FirstPage() != NO_PAGE;
    // NO_PAGE (-1), the channels and the following page (99999999) lie below 100000000 and give
    // way to the first page, as their old pages have just been removed. The search page
    // (100000001) stays.
    if (current_page_ < kFirstPseudoPage) // who has opened another page meanwhile stays there
        ShowChannelPage(FirstPage());
    return navigator_built_;
}

int CMainFrameChannel::FirstPage() const
{
    const ui::Control* first = channel_list_box_->GetItemAt(0);
    return GetItem(first) ? GetItem(first)->id : NO_PAGE;
}

ui::Option* CMainFrameChannel::AddChannelOption(const ChannelNavigatorStruct& item)
{
    auto* option = new ui::Option;
    option->SetName(L"navigator_" + std::to_wstring(item.id));
    channel_list_box_->Add(option);
    option->ApplyClass(L"channel_opt");
    if (ui::UiResources::IsChinese())
        option->SetAttribute(L"textpadding", L"20,0,0,0");
    option->SetText(item.name);
    option->SetToolTipText(item.name);
    option->SetAutoToolTip(true);
    option->SetReselect(false);
    // A copy, so the option keeps its item when a later answer replaces items_.
    option->SetUserDataBase(std::make_unique<ChannelNavigatorStruct>(item));
    When(*option, ui::EventType::Select, [this, option] { OnChannelOptionSelected(*option); });
    return option;
}

// A real entry opens its page. A filler without an item, or a click before the network part of the
// start has run, asks for the navigation instead and leaves no page showing.
void CMainFrameChannel::OnChannelOptionSelected(const ui::Control& option)
{
    const ChannelNavigatorStruct* item = GetItem(&option);
    if (item && IsNetInitDone()) {
        // ShowChannelPage sets the current page before it marks the option, so a Select event for
        // that option finds equal ids and ends here instead of loading the page twice.
        if (item->id != current_page_)
            ShowChannelPage(item->id);
        return;
    }
    AskForNavigator();
    // Without a page, only the sentence shows that says why nothing comes.
    SetCurrentPageId(NO_PAGE);
    other_page_client_->Hide();
    virtual_page_client_parent_->SetVisible(false);
}

// On a page that the bar does not lead to, no entry is marked: a click on any of them leads back.
void CMainFrameChannel::MarkChannelOption(int page_id)
{
    for (ui::Control* member : *GetOptionGroup(kNavigatorGroup)) {
        auto* option = static_cast<ui::Option*>(member);
        // An option without an item never matches and so is never marked.
        const bool is_shown = GetItem(option) && GetItem(option)->id == page_id;
        if (option->IsSelected() != is_shown)
            option->Selected(is_shown);
        option->SetFont(is_shown ? L"system_bold_20" : L"system_16");
    }
}

void CMainFrameChannel::SelectComingSoonChannel()
{
    // Goes the way of a click: the Select event leads to OnChannelOptionSelected, which shows the
    // page. Nothing happens if the service has sent no such channel.
    if (coming_soon_option_)
        coming_soon_option_->Selected(true, true);
}

void CMainFrameChannel::SelectAllCategoryChannel()
{
    all_category_opt_->Selected(true, true);
}

// The pointer is good until the next navigation answer replaces items_. Pages outside the bar,
// such as search, give null.
const ChannelNavigatorStruct* CMainFrameChannel::FindItem(int page_id) const
{
    const auto item = std::ranges::find(items_, page_id, &ChannelNavigatorStruct::id);
    return item == items_.end() ? nullptr : &*item;
}

// ---- Pages

void CMainFrameChannel::CreateChannelBoxPages()
{
    // The category page is spared because it doesn't depend on the service's answer;
    // CreateCategoryPage makes it once and it lives through a rebuilding of the bar.
    for (const auto& [id, window] : page_windows_)
        if (id != CATEGORY_PAGE_ID)
            platform::DestroyWindow(window->GetHWND());
    std::erase_if(page_windows_, [](const auto& page) { return page.first != CATEGORY_PAGE_ID; });
    // The rows work on lists that belong to channel_page_client_, so they are cleared while the
    // lists still exist. Then the lists go, and the objects that refer to them last.
    for (auto& [id, rows] : channels_)
        rows.Clear();
    channel_page_client_->RemoveAll();
    channels_.clear();

    for (const ChannelNavigatorStruct& item : items_) {
        CPageWindow* window = MakePageWindow(item);
        // No window means an ordinary channel, which gets a list in the main window and the pool
        // of rows that the channels share.
        if (!window)
            channels_.try_emplace(item.id, CreateChannelList(), row_pool_, item);
        else if (CreateWindowLogged(*window, GetHWND(), L"spec_channel_" + std::to_wstring(item.id), kPageWindowStyle,
                                    "CMainFrameChannel::CreateChannelBoxPages", false))
            page_windows_[item.id] = window;
    }
}

// channel_page_client_ holds the list, and the reference is good until CreateChannelBoxPages
// empties that box. The list starts hidden; ShowList makes it visible.
ui::ListBox& CMainFrameChannel::CreateChannelList()
{
    auto* list = new ui::ListBox(std::make_unique<ui::VLayout>());
    channel_page_client_->Add(list);
    list->ApplyAttributeList(L"bkcolor=\"window\" vscrollbar=\"true\" holdend=\"true\" vscrollunit=\"50\"");
    list->GetVerticalScrollBar()->SetAutoHideScroll(false);
    list->AttachEvent(ui::EventType::ScrollChange,
                      [this](ui::EventArgs* event) { return OnChannelScrollChange(event); });
    list->SetVisible(false);
    return *list;
}

// The page of what a viewer follows goes when they sign out.
bool CMainFrameChannel::IsThere(int page_id) const
{
    // Tells whether the viewer may go back to a page, not whether it was created: any id passes
    // except NO_PAGE and the following page while its entry is hidden.
    return page_id != NO_PAGE &&
           (page_id != FOLLOWING_PAGE_ID || (following_option_ && following_option_->IsOwnVisible()));
}

// Leads back to the page before the current one, for instance from search to the channel that was
// open. If that was the following page and its entry is hidden by now, the first page takes its
// place.
bool CMainFrameChannel::ShowCurrentChannel()
{
    return ShowChannelPage(IsThere(previous_page_) ? previous_page_ : FirstPage());
}

// The result tells whether the page could be shown; the current page has changed even when it is
// false. Calling it for the page that is already current is allowed and shows that page anew,
// which the button for trying again relies on.
bool CMainFrameChannel::ShowChannelPage(int page_id)
{
    HideChannelNetDisconnectWnd();
    // The banner of the page that is left must not go on turning; ShowChannel starts the one of
    // the new page.
    platform::KillTimer(GetHWND(), kBannerTimer);
    if (page_id != current_page_) {
        page_load_.Stop(); // the page that it was for is loaded when it shows again
        if (IsThere(current_page_) && page_id != SEARCH_PAGE_ID)
            ClearSearchText(); // words go with the page that the viewer leaves, and with no other
    }
    // This must come before CurrentChannel below, which looks up the new page by current_page_.
    SetCurrentPageId(page_id);
    MarkChannelOption(page_id);

    if (CChannelRows* rows = CurrentChannel())
        return ShowChannel(page_id, *rows), true;
    switch (page_id) {
    case SEARCH_PAGE_ID:
        return ShowSearchPage();
    case PERSONAL_PAGE_ID:
        return ShowPersonalCenterPage();
    case CATEGORY_PAGE_ID:
        return CreateCategoryPage();
    default:
        return ShowSpecChannelWnd(page_id);
    }
}

void CMainFrameChannel::ShowChannel(int page_id, CChannelRows& rows)
{
    // The loading page stays up until ShowList hides it, once an answer has filled the list or put
    // a message in its place.
    if (!rows.HasRows()) {          // the page itself shows that it is being loaded
        other_page_client_->Hide(); // shown anew, it begins to wait anew
        AttachPage(GetLoadingPage());
        RefreshChannelPage(page_id, {.keep_scroll_position = true});
        return;
    }
    rows.FitWindow(GetWindowPos().GetSize()); // it may have got another size meanwhile
    ShowList(rows, rows.GetList().GetScrollPos().cy);
    rows.ReturnToPlace();
    if (CBannerBox* banner = rows.GetBanner())
        banner->StartTurning();
    // The mark isn't taken back here but in LoadChannelPageData, when the data has come. If the
    // request fails, the next showing tries again.
    if (rows.refresh_mark.needsRefresh)
        RefreshChannelPage(page_id, {.with_toast = rows.refresh_mark.showToastOnRefresh, .keep_scroll_position = true});
}

bool CMainFrameChannel::ShowSpecChannelWnd(int page_id)
{
    const auto page = page_windows_.find(page_id);
    if (page == page_windows_.end()) {
        LOG(ERROR) << "CMainFrameChannel::ShowChannelPage channel id " << page_id << "not exist.";
        return false;
    }
    CPageWindow& window = *page->second;
    if (window.IsEmpty())
        window.Reload(false, false);
    else if (std::exchange(window.refresh_mark.needsRefresh, false))
        window.Reload(window.refresh_mark.showToastOnRefresh, false);
    AttachPage(window.GetHWND());
    return true;
}

bool CMainFrameChannel::CreateCategoryPage()
{
    // Made when it is first wanted. After a failure nothing is stored, so the next click tries
    // again.
    if (!page_windows_.contains(CATEGORY_PAGE_ID)) {
        CPageWindow* window = MakePageWindow(*GetItem(all_category_opt_));
        if (!CreateWindowLogged(*window, GetHWND(), L"ZQClientCategoryWindow", kPageWindowStyle,
                                "CMainFrameChannel::CreateCategoryPage", false))
            return false;
        page_windows_[CATEGORY_PAGE_ID] = window;
    }
    return ShowSpecChannelWnd(CATEGORY_PAGE_ID);
}

HWND CMainFrameChannel::GetLoadingPage()
{
    // One window serves every channel, as only one page shows at a time.
    if (!loading_page_) {
        auto* window = new CChannelPageLoadingWindow;
        if (CreateWindowLogged(*window, GetHWND(), L"ChannelPageLoadingWindow", kPageWindowStyle,
                               "CMainFrameChannel::GetLoadingPage", false))
            loading_page_ = window->GetHWND();
    }
    return loading_page_;
}

// Meant for the rows of the current channel alone, because the scroll handler called at the end
// works on that one and not on the argument.
void CMainFrameChannel::ShowList(CChannelRows& rows, int scroll_position)
{
    ui::ListBox& list = rows.GetList();
    HideChannelNetDisconnectWnd();
    for (ui::Control* other : channel_page_client_->GetItems())
        other->SetVisible(other == &list);
    other_page_client_->Hide();
    virtual_page_client_parent_->SetVisible(false);
    channel_page_client_->SetVisible(true);
    PlaceUnderCaption(rows);
    LayOutNow(*this);
    // Only after the layout does the list know how far it can scroll; an earlier position might be
    // cut off.
    list.SetScrollPosY(scroll_position);
    // Called by hand, since a position that stays the same need not raise an event, yet the
    // caption and the posters have to fit the list that has just appeared.
    OnChannelScrollChange(nullptr);
}

void CMainFrameChannel::AttachPage(HWND window)
{
    if (window != other_page_client_->GetAttachedWindow())
        other_page_client_->Hide();
    channel_page_client_->SetVisible(false);
    virtual_page_client_parent_->SetVisible(true);
    // A page window has no banner to slide under the caption, so it keeps the caption's room free.
    caption_box_placeholder_->SetVisible(true);
    LayOutNow(*this); // the window needs the place that it is about to get
    other_page_client_->AttachWindow(window);
    other_page_client_->Show();
}

// Null when the current page is a window or there is none; callers use that to tell the two kinds
// of page apart.
CChannelRows* CMainFrameChannel::CurrentChannel()
{
    const auto page = channels_.find(current_page_);
    return page == channels_.end() ? nullptr : &page->second;
}

CPageWindow* CMainFrameChannel::CurrentPageWindow()
{
    const auto page = page_windows_.find(current_page_);
    return page == page_windows_.end() ? nullptr : page->second;
}

// ---- Their names in usage events

std::string CMainFrameChannel::GetPageName(int page_id, int kind)
{
    // Other kinds have no name in this layer.
    if (kind != 0)
        return {};
    if (const ChannelNavigatorStruct* item = FindItem(page_id))
        return ws2s(item->cnName);
    const PseudoPage* page = FindPseudoPage(page_id);
    return page ? page->name : "";
}

// Prefers the name that the viewer reads in the bar to the one for events: for the following page
// the text of STRID_FOLLOWING_NAVIGATOR, not "你正在追".
std::string CMainFrameChannel::GetCurrentPageName()
{
    const ChannelNavigatorStruct* item = FindItem(current_page_);
    return item ? ws2s(item->name) : GetPageName(current_page_, 0);
}

void CMainFrameChannel::GetCurrentPageInfo(std::string& id, std::string& name)
{
    // With no page open this gives "-1" and an empty name.
    id = std::to_string(current_page_);
    name = GetPageName(current_page_, 0);
}

void CMainFrameChannel::GetPreviousPageInfo(std::string& id, std::string& name)
{
    id = std::to_string(previous_page_);
    name = GetPageName(previous_page_, 0);
}

void CMainFrameChannel::SetCurrentPageId(int page_id)
{
    // Showing the same page anew is no switch: it sends no events and leaves previous_page_ as the
    // way back.
    if (page_id == current_page_)
        return;
    previous_page_ = std::exchange(current_page_, page_id);
    const std::uint64_t now = GetTickCountInMS();
    // The old start time is taken out as the new one goes in. A page shown at 10000 and left at
    // 25000 reports a duration of 15000.
    const std::uint64_t shown_since = std::exchange(page_switched_, now);

    // The other pages tell themselves that they are seen.
    if (CurrentChannel() || page_id == CATEGORY_PAGE_ID) {
        // The new page is already the current one here. Its view counts for the home page, and
        // sourcePage and distinctId say which channel it was.
        PingbackPageEvent view(PINGBACK_PAGE_VIEW);
        view.pageName = kHomePage;
        view.distinctId = std::to_string(page_id);
        view.sourcePage = GetPageName(page_id, 0);
        pingback::SendPage(view);
    }
    if (previous_page_ != NO_PAGE) {
        const PseudoPage* page = FindPseudoPage(previous_page_);
        // Leaving search reports "搜索结果页" with an empty source, leaving the categories reports "首页"
        // with the source "分类页", and leaving a channel reports "首页" with the channel's own name.
        const bool names_itself = previous_page_ == SEARCH_PAGE_ID || previous_page_ == PERSONAL_PAGE_ID;
        PingbackPageEvent leave(PINGBACK_PAGE_LEAVE);
        leave.pageName = page ? page->page : kHomePage;
        leave.sourcePage = names_itself ? "" : GetPageName(previous_page_, 0);
        leave.distinctId = std::to_string(previous_page_);
        leave.duration = std::to_string(now - shown_since);
        pingback::SendPage(leave);
    }
}

// ---- The list of a channel

bool CMainFrameChannel::LoadChannelPageData(const std::string& navigation_id, const channel::ChannelPageStruct& page,
                                            bool keep_scroll_position)
{
    // The viewer may have moved on while the request was under way. An answer whose id isn't that
    // of the current page is turned down and changes nothing.
    const ChannelNavigatorStruct* item = FindItem(current_page_);
    CChannelRows* rows = CurrentChannel();
    if (!item || !rows || item->idText != navigation_id)
        return false;
    rows->refresh_mark = {};
    platform::KillTimer(GetHWND(), kBannerTimer);
    // Read before Fill changes the list; otherwise the place where the viewer was would be lost.
    const int scroll_position = keep_scroll_position ? rows->GetList().GetScrollPos().cy : 0;
    // The service has answered but there is nothing to show, so this message comes without a way
    // to try again, unlike the one in ShowPageMissing.
    if (!rows->Fill(page, scroll_position, GetWindowPos().GetSize())) {
        ShowInsteadOfRows(*rows, new CEmptyPageBox);
        SendErrorEvent("首页无内容");
        return false;
    }
    ShowList(*rows, scroll_position);
    if (!platform::IsWindowVisible(GetHWND())) // its first pictures are decoded while it is first drawn
        rows->GetList().UpdateImageCacheInView(true);
    // At the start the window thus appears with its first channel already filled. Later calls have
    // no effect.
    ComeUp();
    return true;
}

void CMainFrameChannel::ShowInsteadOfRows(CChannelRows& rows, CEmptyPageBox* word)
{
    rows.ShowInstead(word);
    ShowList(rows, 0);
}

bool CMainFrameChannel::ShowPageMissing(const std::string& navigation_id)
{
    const ChannelNavigatorStruct* item = FindItem(current_page_);
    CChannelRows* rows = CurrentChannel();
    // Rows that are already there are worth more than a message, so a failed refresh leaves them
    // in place.
    if (!item || !rows || item->idText != navigation_id || rows->HasRows())
        return false;
    // Trying again goes through ShowChannelPage, which puts up the loading page and sends a new
    // request as long as the channel has no rows.
    ShowInsteadOfRows(*rows, new CEmptyPageBox([this] { ShowChannelPage(current_page_); }, page_load_.WhyNot()));
    return true;
}

// Also called by ShowList with a null event, so the argument must stay unused.
bool CMainFrameChannel::OnChannelScrollChange(ui::EventArgs*)
{
    CChannelRows* rows = CurrentChannel();
    if (!rows || rows->GetList().GetCount() == 0)
        return true;
    const int height = GetWindowPos().GetHeight();
    ShadeCaption(rows->GetBanner(), rows->GetList().GetScrollPos().cy);
    rows->LoadPosters(height, height - kCaptionHeight);
    return true;
}

// A banner lies under the caption, but the scroll bar must not: the window would move with it.
void CMainFrameChannel::PlaceUnderCaption(const CChannelRows& rows)
{
    const bool has_banner = rows.GetBanner() != nullptr;
    caption_box_placeholder_->SetVisible(!has_banner);
    // With a banner the list reaches up behind the caption, and the scroll bar begins below it.
    // Without one the list itself begins lower, and the usual gap of 2 is enough.
    rows.GetList().SetScrollBarPadding({2, has_banner ? kCaptionHeight : 2, 2, 2});
}

// Over the banner's picture the caption has no ground. It is solid before the banner's texts pass below it.
void CMainFrameChannel::ShadeCaption(const CBannerBox* banner, int scrolled)
{
    // Suppose a caption 60 high and texts at 300. Unscrolled, 240 remain, cut to 60, and the
    // opacity is 0. At 210 scrolled, 30 remain and it is 255 - 127 = 128. From 240 on it is 255.
    // Without a banner or texts it stays 0.
    const int texts = banner ? banner->GetTextTop() : 0;
    const int until_texts = texts > 0 ? texts - kCaptionHeight - scrolled : kCaptionHeight;
    const int opacity = 255 - std::clamp(until_texts, 0, kCaptionHeight) * 255 / kCaptionHeight;
    // The mask drops the colour's own alpha, so the opacity can take the first two digits: 128
    // gives #80 followed by the colour.
    const std::uint32_t color = ui::UiResources::GetTextColor(L"window") & 0xFFFFFF;
    caption_box_->SetBkColor(opacity == 0 ? L"" : ui::TextUtil::Printf(L"#%02X%06X", opacity, color));
    // For a banner 400 high this stays visible until the list has been scrolled by more than 350.
    caption_box_placeholder2_->SetFadeVisible(!banner || banner->GetFixedHeight() - 50 >= scrolled);
}

LRESULT CMainFrameChannel::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // A minimised window reports no size that rows could be fitted to. Otherwise the low word is
    // the width and the high word the height: 0x02D00500 means 1280 by 720.
    if (CChannelRows* rows = CurrentChannel(); rows && wParam != SIZE_MINIMIZED) {
        rows->FitWindow({static_cast<int>(lParam & 0xFFFF), static_cast<int>(lParam >> 16 & 0xFFFF)});
        rows->ReturnToPlace();
    }
    return CMainFrameLoginAndVip::OnSize(message, wParam, lParam, handled);
}

bool CMainFrameChannel::OnTimer(std::uintptr_t timer)
{
    if (timer == kBannerTimer)
        RotateBanner();
    // The layer before is named first, so it hears of the banner's timer too.
    return CMainFrameLoginAndVip::OnTimer(timer) || timer == kBannerTimer;
}

void CMainFrameChannel::RotateBanner()
{
    const CChannelRows* rows = CurrentChannel();
    // The timer runs on while the window is hidden, for instance in the tray; the banner just
    // doesn't turn.
    if (!rows || !platform::IsWindowVisible(GetHWND()))
        return;
    if (CBannerBox* banner = rows->GetBanner())
        banner->Turn();
}

// ---- Loading again

bool CMainFrameChannel::RefreshChannelPage(int page_id, Refresh refresh)
{
    const ChannelNavigatorStruct* item = FindItem(page_id);
    const auto page = channels_.find(page_id);
    // Anything that is no channel ends here, NO_PAGE included, which ReloadAllPages makes use of.
    if (!item || page == channels_.end())
        return false;
    // A refresh without a toast over existing rows is one that the viewer didn't ask for. The
    // first loading of an empty channel doesn't count as such.
    refresh.is_unasked = !refresh.with_toast && page->second.HasRows();
    RequestChannelPageData(item->idText, refresh);
    return true;
}

void CMainFrameChannel::OnRefreshBtnClicked()
{
    AskForNavigator();
    if (current_page_ != NO_PAGE)
        RefreshCurrentPage();
}

bool CMainFrameChannel::AllowRefresh()
{
    return refresh_limit_.Allow(GetTickCountInMS());
}

void CMainFrameChannel::RefreshCurrentPage()
{
    if (CurrentChannel()) {
        // A visible attached window means that the loading page stands in for the list, so a
        // request was already made. The limit is asked last, so a click turned down for this
        // reason doesn't reach it.
        if (other_page_client_->IsAttachedVisible() || !AllowRefresh())
            return;
        RefreshChannelPage(current_page_, {.with_toast = true, .announce_newest = true});
    } else if (CPageWindow* window = CurrentPageWindow()) {
        if (!other_page_client_->IsAttachedVisible() || !AllowRefresh())
            return;
        window->Reload(true, true);
    } else if (!RefreshCurrentTopBarPage()) {
        // Nothing was reloaded, so the viewer's data isn't asked for either.
        return;
    }
    RefreshViewer();
}

void CMainFrameChannel::RefreshAllPages(bool show_toast)
{
    ReloadAllPages(show_toast);
    RefreshViewer();
}

// Loads the current page now and marks the others to be loaded when they show, which spares the
// service a burst of requests.
void CMainFrameChannel::ReloadAllPages(bool show_toast)
{
    pages_refreshed_ = GetTickCountInMS();
    const CRefreshMark mark{.needsRefresh = true, .showToastOnRefresh = show_toast};
    for (auto& [id, rows] : channels_)
        rows.refresh_mark = mark;
    // The current window is reloaded below and needs no mark. The current channel keeps its mark
    // until its data arrives.
    for (const auto& [id, window] : page_windows_)
        window->refresh_mark = id == current_page_ ? CRefreshMark{} : mark;
    // With a toast the list starts again at the top; a silent reload leaves the viewer where they
    // were.
    RefreshChannelPage(CurrentChannel() ? current_page_ : NO_PAGE,
                       {.with_toast = show_toast, .keep_scroll_position = !show_toast});
    if (CPageWindow* window = CurrentPageWindow())
        window->Reload(show_toast, false);
    RefreshAllTopBarPages(show_toast);
}

void CMainFrameChannel::RefreshOldPages()
{
    // The limit is 14400000 milliseconds, so after a reload at 1000000 the pages are old from
    // 15400001 on. Refreshing a single page doesn't put this off, as only ReloadAllPages sets the
    // time.
    if (GetTickCountInMS() - pages_refreshed_ > kPagesLast && !IsPlayerWindowForeground()) // it may end a film
        RefreshAllPages(false);
}

// ---- Another viewer sees other pages

void CMainFrameChannel::OnOtherViewer()
{
    // follower_ is the token for which something followed was found, so the entry shows at once
    // for that viewer. This comes before the reload because hiding the entry can change the
    // current page.
    ShowFollowingOption(IsLoggedIn() && follower_ == GetToken());
    ReloadAllPages(GetStoredToken().empty()); // silently when the start has restored the sign-in
}

void CMainFrameChannel::DoLoginSucceed(bool request_vip)
{
    CMainFrameLoginAndVip::DoLoginSucceed(request_vip);
    // If the bar could not be built so far, signing in is another occasion to ask for it.
    AskForNavigator();
    AskForFollowing(); // what was just watched may be the first
}

void CMainFrameChannel::ShowFollowingOption(bool show)
{
    if (!following_option_)
        return;
    if (show && !following_option_->IsOwnVisible())
        HoldClicks(*channel_list_box_); // the entries below make room
    following_option_->SetVisible(show);
    // If the hidden entry was the selected one, its page has to go too: the first other entry is
    // selected with its event, and that opens its page.
    if (show || !following_option_->IsSelected())
        return;
    for (ui::Control* option : channel_list_box_->GetItems())
        if (option != following_option_)
            return static_cast<ui::Option*>(option)->Selected(true, true);
}

// At the start already before it is known who that is, so that the entry comes before the first page.
void CMainFrameChannel::AskForFollowing()
{
    // The token is kept with the request, so the answer can be tied to the viewer for whom it was
    // sent.
    const std::string token = GetOwnToken();
    if (token.empty() || !following_option_ || following_option_->IsOwnVisible())
        return;
    CDataCenter::GetInstance().RequestBingeWatchingForPlayer(
        token, ToWeakCallback([this, token](const std::string& answer) {
            if (token != GetOwnToken())
                return;
            // Only the lack of a usable answer leads to another try after the pause. An answer
            // that says nothing is followed ends the matter until an event or a sign-in asks
            // again.
            if (data::WorthOf(answer) == data::Worth::Missing) {
                next_following_question_.Cancel(); // many things ask, and each would go on by itself
                return nbase::PostDelayedTaskToThread(
                    uthread::UI, next_following_question_.ToWeakCallback([this] { AskForFollowing(); }),
                    kBetweenQuestions);
            }
            const auto followed = channel::following_relate_list_parser::ParseFollowingListData(answer);
            if (!followed || followed->empty())
                return;
            // Noted even when the sign-in isn't complete yet; OnOtherViewer then finds the same
            // token and shows the entry without asking again.
            follower_ = token;
            ShowFollowingOption(IsLoggedIn());
        }));
}

// ---- Windows over the pages

void CMainFrameChannel::ShowChannelNetDisconnectWnd(const wchar_t* why_id, std::function<void()> try_again)
{
    // The window is made once and used again. If that fails, the pointer stays null and the next
    // call starts over.
    if (!net_disconnect_window_) {
        auto* window = new CChannelNetDisconnectPopWnd;
        if (!CreateWindowLogged(*window, GetHWND(), L"ChannelNetDisconnectPopWnd", kPopupStyle,
                                "CMainFrameChannel::ShowChannelNetDisconnectWnd"))
            return;
        net_disconnect_window_ = window;
        AttachPopupWindow(window->GetHWND(), [this](const WINDOWPOS* position, int offset) {
            return PositionNetDisconnectWnd(position, offset);
        });
    }
    // A hiding that an earlier call has set going would otherwise take away the message that is
    // about to show.
    net_disconnect_goes_.Cancel();
    net_disconnect_window_->Explain(why_id);
    net_disconnect_window_->try_again = std::move(try_again);
    // The layout passes over hidden windows unless they are named first, and this one is still
    // hidden.
    PlaceBeforeShowing(net_disconnect_window_->GetHWND());
    LayoutAttachedPopups();
    if (!platform::IsWindowVisible(GetHWND()))
        return;
    // It comes seconds after the click: the viewer may be typing in a dialog by now, or watching.
    net_disconnect_window_->ShowWindow(true, MayInterrupt(GetHWND()));
}

void CMainFrameChannel::HideChannelNetDisconnectWnd()
{
    // The hiding may come later, so it is tied to net_disconnect_goes_, through which a new
    // message can call it off.
    if (net_disconnect_window_)
        EndByItself(*net_disconnect_window_,
                    net_disconnect_goes_.ToWeakCallback([this] { net_disconnect_window_->ShowWindow(false, false); }));
}

int CMainFrameChannel::PositionNetDisconnectWnd(const WINDOWPOS* position, int offset)
{
    constexpr int margin = 70;
    const HWND window = net_disconnect_window_->GetHWND();
    const ui::UiRect main = platform::GetWindowRect(GetHWND());
    const ui::UiRect popup = platform::GetWindowRect(window);
    UINT flags = SWP_NOSIZE | SWP_NOACTIVATE | SWP_NOZORDER;
    // When the main window is shown or hidden, this one follows in the same step. Without a
    // position its visibility stays as it is.
    if (position)
        flags |= position->flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    // With the main window at left 100, 1200 wide and bottom 900, and a popup of 400 by 60 with
    // offset 0, the place is 500, 770. The room taken is 130, by which the next popup moves up.
    platform::SetWindowPos(window, nullptr, main.left + (main.GetWidth() - popup.GetWidth()) / 2,
                           main.bottom - popup.GetHeight() - offset - margin, 0, 0, flags);
    return popup.GetHeight() + margin;
}

void CMainFrameChannel::ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct& section, const CCustomBaseBox& row,
                                                std::function<void()> on_close)
{
    auto* window = new CChannelMoreAlbumWindow;
    // The albums are filled in only when the window could be opened. on_close hears that it has
    // closed, but not with what result.
    if (window->Open(nullptr, [on_close](int) { on_close(); }, {.name = L"ZQClientSettingWindow"}))
        window->FillAlbums(section, row);
}

LRESULT CMainFrameChannel::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != UWM_SUBSCRIBE_RESULT)
        return CMainFrameLoginAndVip::HandleMessage(message, wParam, lParam);
    // A wParam of 1 stands for a subscription made; any other value is shown as one cancelled.
    CToastWindow::Show(GetHWND(), wParam == 1 ? L"STRID_SUBSCRIBE_SUCCEED" : L"STRID_SUBSCRIBE_CANCEL");
    return 0;
}
