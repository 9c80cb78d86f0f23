/*
 * Wires the strip's buttons to the search bar, the history button, the settings and the personal
 * centre, and passes the main window's calls on to them. InitControls builds search_,
 * history_button_ and settings_, which the later methods mostly use without a test for null, so it
 * has to succeed first. The personal centre is made apart from that, by a delayed task or by the
 * first call that needs it, whichever comes sooner. Showing and refreshing go by the page that the
 * channel layer reports as current.
 */
#include "ZQClient/frame/shell/MainFrameTopBar.h"

#include <chrono>
#include <stdexcept>

#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/frame/account/PersonalCenterWindow.h"
#include "ZQClient/frame/history/HistoryButton.h"
#include "ZQClient/frame/history/HistoryFullWindow.h"
#include "ZQClient/frame/search/SearchBar.h"
#include "ZQClient/frame/settings/SettingsButtons.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/core/MouseWatch.h"
#include "utility/System.h"

using namespace std::chrono_literals;

// ---- Start

CMainFrameTopBar::CMainFrameTopBar() = default;
CMainFrameTopBar::~CMainFrameTopBar() = default;

bool CMainFrameTopBar::InitControls()
{
    using ui::EventType;
    // The base class goes first: the code below already uses the search box, the history button
    // and other controls that are not looked up here.
    if (!CMainFrameChannel::InitControls())
        return false;
    // A skin without one of these buttons ends in an exception, not in false, so the handlers
    // further down can dereference all three.
    if (!FindParts(GetRoot(), {{L"main_setting_btn", main_setting_btn_},
                               {L"main_download_btn", main_download_btn_},
                               {L"download_app_btn", download_app_btn_}}))
        throw std::runtime_error("main client init failed.");

    // What was downloaded needs no service.
    for (ui::Control* button : {main_history_btn_, download_app_btn_, main_language_btn_})
        AttachNetGate(button, EventType::Click);
    AttachNetGate(main_search_btn_, EventType::Click);
    for (const EventType type : {EventType::SetFocus, EventType::Click, EventType::Return, EventType::TextChange})
        AttachNetGate(main_search_edit_, type);
    // The search bar does not switch pages itself. It calls back into ShowChannelPage, and
    // ShowSearchPage hands over the window to attach.
    search_ = std::make_unique<CSearchBar>(*main_search_edit_->GetParent(), *main_search_edit_, *main_search_btn_,
                                           [this] { ShowChannelPage(SEARCH_PAGE_ID); });

    AttachNetGate(main_history_btn_, EventType::MouseHover);
    // The condition is worked out at each call, so it goes by the page shown at that moment: true
    // for the category page and for ids below kFirstPseudoPage, but not for NO_PAGE.
    history_button_ = std::make_unique<CHistoryButton>(*main_history_btn_, [this] {
        const int page = GetCurrentChannelId();
        return page == CATEGORY_PAGE_ID || (page != NO_PAGE && page < kFirstPseudoPage);
    });
    WhenClicked(*main_history_btn_, [this] {
        // Who left the centre at the favourites comes back to the favourites; from the downloads
        // the button switches to the history. Before the centre exists GetPersonalCenterModule
        // answers MODULE_HISTORY, so the first branch is taken then, too.
        if (const int module = GetPersonalCenterModule(); module == MODULE_HISTORY || module == MODULE_FAVOURITES)
            ShowChannelPage(PERSONAL_PAGE_ID);
        else
            ShowPersonalCenterModule(MODULE_HISTORY);
        if (IsLoggedIn())
            RefreshViewer(false);
    });
    WhenClicked(*main_feedback_btn_, [this] { OpenFeedBackWebPage(); });
    AttachNetGate(main_language_btn_, EventType::MouseHover);
    settings_ = std::make_unique<CSettingsButtons>(*main_language_btn_);
    WhenClicked(*main_setting_btn_, [this] { ShowSettingWindow(true); });
    WhenClicked(*main_download_btn_, [this] { ShowPersonalCenterModule(MODULE_DOWNLOADED); });
    WhenClicked(*download_app_btn_, [] { utility::system::OpenLink(GetServerConfig().web_address + "/download"); });
    return true;
}

bool CMainFrameTopBar::InitWnd()
{
    // A click within the 300 ms creates the centre earlier; the task then finds it there and does
    // nothing.
    RunLater(300ms, [this] { CreatePersonalCenterPage(); }); // it hears of downloads, also unseen
    // The hook belongs to the whole toolkit and is not reset here, so the weak callback keeps it
    // from reaching a main window that is gone.
    ui::on_mouse_moved = ToWeakCallback([this] { OnViewerHere(); });
    return CMainFrameChannel::InitWnd();
}

void CMainFrameTopBar::InitWnd_NeedNet()
{
    CMainFrameChannel::InitWnd_NeedNet();
    search_->RequestPlaceholderAndHotSearch(); // after the first page
}

// Who comes back may have watched elsewhere; the window can have been in front all the time.
void CMainFrameTopBar::OnViewerHere()
{
    if (!personal_center_)
        return;
    personal_center_->OnViewerHere();
    RefreshOldPages();
}

LRESULT CMainFrameTopBar::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // In a narrow window the search box needs the room of the language's name.
    constexpr int kNarrow = 1120;
    constexpr int kSmallest = 960; // a small screen and a tiling window manager go below it
    // Sizes that come before the controls are found are passed over. So is minimizing, which says
    // nothing about the width the window will come back with.
    if (message == WM_SIZE && wParam != SIZE_MINIMIZED && main_language_btn_) {
        const int width = LOWORD(static_cast<std::uintptr_t>(lParam));
        const int icon_only = main_feedback_btn_->GetFixedWidth();
        // At 1120 and above the button is as wide as its content. At 1000 it gets the width of the
        // feedback button, and at 900 the loop below hides it with the other two.
        main_language_btn_->SetFixedWidth(width < kNarrow ? icon_only : ui::kAuto, true, false);
        // The settings have the language, too.
        for (ui::Control* button : {main_feedback_btn_, main_language_btn_, download_app_btn_})
            button->SetVisible(width >= kSmallest);
    }
    // Activation is only noted: without a return here the search bar and the base class still get
    // the message.
    if (message == WM_ACTIVATE && wParam != WA_INACTIVE)
        OnViewerHere();
    // The search bar is asked before the base class, and what it has handled goes no further.
    if (search_ && search_->HandleMessage(message, wParam))
        return 0;
    return CMainFrameChannel::HandleMessage(message, wParam, lParam);
}

// ---- The personal centre

bool CMainFrameTopBar::CreatePersonalCenterPage()
{
    if (personal_center_)
        return true;
    // The pointer is stored only when the window could be created. After a failure it stays null,
    // and the next call tries again.
    auto* window = new CPersonalCenterWindow;
    if (CreateWindowLogged(*window, GetHWND(), L"ZQClientPersonalCenterWindow", WS_CHILD | WS_CLIPSIBLINGS,
                           "CMainFrameTopBar::CreatePersonalCenterPage", false))
        personal_center_ = window;
    return personal_center_ != nullptr;
}

int CMainFrameTopBar::GetPersonalCenterModule() const
{
    return personal_center_ ? personal_center_->GetCurrentModule() : MODULE_HISTORY;
}

bool CMainFrameTopBar::ShowPersonalCenterPage()
{
    if (!CreatePersonalCenterPage())
        return false;
    std::string id, name;
    GetPreviousPageInfo(id, name);
    AttachPage(personal_center_->GetHWND());
    personal_center_->ShowWithSource(id, name);
    return true;
}

bool CMainFrameTopBar::ShowPersonalCenterModule(int module)
{
    if (!CreatePersonalCenterPage())
        return false;
    ShowNormal();
    platform::SetActiveWindow(GetHWND());
    // The module is chosen before the page is brought up, so that the module shown last does not
    // appear first.
    personal_center_->ShowModule(module);
    return ShowChannelPage(PERSONAL_PAGE_ID);
}

// ---- Windows over the main window

bool CMainFrameTopBar::ShowHistoryFullWindow()
{
    return (new CHistoryFullWindow)->Open(nullptr, {}, {.name = L"ZQClientFullHistoryWindow"});
}

bool CMainFrameTopBar::ShowSettingWindow(bool show)
{
    // The second argument is true while the net initialisation is unfinished, so it is worked out
    // anew for each call.
    return settings_->ShowSettingWindow(show, !IsNetInitDone());
}

void CMainFrameTopBar::ShowHistoryTip()
{
    history_button_->OnHistorySynced();
}

// ---- Pages

bool CMainFrameTopBar::RefreshCurrentTopBarPage()
{
    // False means only that AllowRefresh has refused. On a page of another layer nothing is
    // refreshed and the answer is still true.
    if (personal_center_ && GetCurrentChannelId() == PERSONAL_PAGE_ID) {
        if (!AllowRefresh())
            return false;
        personal_center_->Refresh(true, true);
    } else if (search_->IsPageShown()) {
        if (!AllowRefresh())
            return false;
        search_->RefreshPage(true, true);
    }
    return true;
}

void CMainFrameTopBar::RefreshAllTopBarPages(bool show_toast)
{
    // A centre that is not on screen is only marked, together with the wish for a toast, instead
    // of being refreshed now. The hot searches are requested whatever page is shown.
    if (personal_center_ && GetCurrentChannelId() == PERSONAL_PAGE_ID)
        personal_center_->Refresh(show_toast, false);
    else if (personal_center_)
        personal_center_->refresh_mark = {.needsRefresh = true, .showToastOnRefresh = show_toast};
    if (search_->IsPageShown())
        search_->RefreshPage(show_toast, false);
    search_->GetHotSearches().RequestHotSearchLists();
}

// ---- Search

bool CMainFrameTopBar::ShowSearchPage()
{
    // Without a page window there is nothing to attach, and false tells the caller that no page
    // was put in place.
    if (!search_->GetPageWindow())
        return false;
    AttachPage(search_->GetPageWindow());
    return true;
}

void CMainFrameTopBar::Search(const std::wstring& keyword, int source, bool add_to_history)
{
    search_->Search(keyword, source, add_to_history);
}

void CMainFrameTopBar::SearchWithKeyword(const std::wstring& keyword)
{
    // What the box still holds is cleared before the search starts; the keyword then counts as
    // typed and goes into the history.
    search_->ClearSearchText();
    search_->Search(keyword, SEARCH_TYPED, true);
}

void CMainFrameTopBar::ClearSearchText()
{
    search_->ClearSearchText();
}

const std::vector<search::HotSearchItem>& CMainFrameTopBar::GetHotSearchList()
{
    // The list is not copied here, so a caller that needs it beyond the life of search_ has to
    // copy it.
    return search_->GetHotSearches().Get();
}

const std::vector<search::HotSearchItem>& CMainFrameTopBar::GetHotSearchClassifyList(const std::string& code)
{
    return search_->GetHotSearches().Get(code);
}

void CMainFrameTopBar::ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, CCustomBaseBox* card)
{
    // The card is passed on by reference, so a call without one does nothing.
    if (card)
        search_->ShowSearchAlbumEpisodesListWnd(album, *card);
}
