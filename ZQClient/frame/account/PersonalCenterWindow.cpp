/*
 * Runs a page of tabs with one module window at a time under them, driven by the rows of kModules.
 * Choose empties the place and sets tab and tools for the new module; Attach then creates its
 * window on first need and puts it there. When MaySee refuses, UpdateWayIn shows a box in that
 * place, and AskForWayIn asks the service before a shop or sign-in window opens. Changes of viewer
 * arrive as announcements and go through the same steps. FindControls must have succeeded before
 * these steps run, and a non-null client_ is the sign of that.
 */
#include "ZQClient/frame/account/PersonalCenterWindow.h"

#include <glog/logging.h>

#include <algorithm>
#include <type_traits>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/frame/account/AccountMgrWindow.h"
#include "ZQClient/frame/account/CollectModuleWindow.h"
#include "ZQClient/frame/account/SubscribeModuleWindow.h"
#include "ZQClient/frame/download/DownloadedTaskWindow.h"
#include "ZQClient/frame/download/DownloadingTaskWindow.h"
#include "ZQClient/frame/history/HistoryModuleWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "utility/Time.h"

namespace {

constexpr char kPageName[] = "个人主页"; // in usage events
constexpr std::uintptr_t kRenewalTimer = 1;
constexpr int kBetweenViewerRenewals = 300'000;
constexpr std::uint64_t kStillWished = 3000; // milliseconds; who has waited longer reads what the page offers

constexpr int kTabGap = 24;
constexpr int kLeastTabGap = 8;
constexpr int kBesidePage = 48;  // the margin
constexpr int kBesideTabs = 380; // the edit bar in its longest language, and the margin
constexpr int kOneLine = 56;
constexpr int kTwoLines = 96;

// A module class that takes the owner gets it, another is built without arguments. The branch not
// taken is discarded for that class, so its constructor call need not compile.
template <class Window>
CModuleWindow* New(IPersonalCenterWindow* owner)
{
    if constexpr (std::is_constructible_v<Window, IPersonalCenterWindow*>)
        return new Window(owner);
    else
        return new Window;
}

enum class Tools { None, ClearHistory, EditBar };
enum class Audience { Everybody, Members, MembersAndLastViewer };

struct ModuleRow {
    const wchar_t* tab;
    CModuleWindow* (*make)(IPersonalCenterWindow* owner); // New<the module's class>
    const wchar_t* title;
    const char* page_view = ""; // its name in usage events; without one it is not reported
    Tools tools = Tools::None;
    Audience audience = Audience::Everybody;
    int event = 0; // of the bus, for OnNewDownloadTask
};

// In the order of PersonalModule.
constexpr ModuleRow kModules[] = {
    {L"watch_history", New<CHistoryModuleWindow>, L"ZQClientFullHistoryWindow", "历史记录", Tools::ClearHistory},

    {L"downloading", New<CDownloadingTaskWindow>, L"ZQClientDownloadingWindow", "", Tools::None, Audience::Members,
     EVENT_ID_DOWNLOAD_TASK_ADDED},
    {L"downloaded", New<CDownloadedTaskWindow>, L"ZQClientDownloadedWindow", "", Tools::None,
     Audience::MembersAndLastViewer, EVENT_ID_DOWNLOAD_TASK_FINISHED},

    {L"subscribe", New<CSubscribeModuleWindow>, L"ZQClientSubscribeWindow", "预约"},
    {L"collect", New<CCollectModuleWindow>, L"ZQClientFullCollectWindow", "收藏", Tools::EditBar},
    {L"account_mgr", New<CAccountMgrWindow>, L"ZQClientAccountMgrWindow", "账号管理"},
};
// Guards only the number of rows. A row in the wrong place still compiles, and its tab would open
// another module.
static_assert(std::size(kModules) == MODULE_COUNT);

} // namespace

// ---- The start

ui::Control* CPersonalCenterWindow::CreateControl(const std::wstring& name)
{
    return name == L"HistoryHCardBox" ? new CHistoryHCardBox : CreateSharedControl(name);
}

// ShowModule only attaches the history window here. Its list is loaded by the Refresh in
// ShowWithSource, when the page is really shown.
void CPersonalCenterWindow::InitWindow()
{
    if (!FindControls())
        return;
    for (int module = 0; module < MODULE_COUNT; ++module)
        When(*modules_[module].tab, ui::EventType::Select, [this, module] { OnTabSelected(module); });
    WhenClicked(*clear_history_, [this] { OnClearHistoryClicked(); });
    WhenClicked(*join_, [this] { OfferWayIn(); });
    WhenClicked(GetRoot(), L"net_refresh", [this] { OnTabSelected(current_); });
    header_.UpdateUserInfo();
    modules_[MODULE_ACCOUNT].tab->SetVisible(IsViewerSignedIn());
    Listen();
    ShowModule(MODULE_HISTORY);
    platform::SetTimer(GetHWND(), kRenewalTimer, kBetweenViewerRenewals);
}

bool CPersonalCenterWindow::FindControls()
{
    const CEditBar::List favourites{.set_edit_mode =
                                        [this](bool on) {
                                            // Addressed by module and not through Shown(), which
                                            // gives another window or none once Choose has
                                            // switched tabs.
                                            if (CModuleWindow* window = modules_[MODULE_FAVOURITES].window)
                                                window->SetEditMode(on);
                                        },
                                    .select_all = [this] { return Shown() ? Shown()->SelectAll() : 0; },
                                    .delete_selected = [this] { OnDeleteBtnClicked(); }};
    std::vector<SkinPart> parts{{L"clear_history", clear_history_},
                                {L"edit_tools", edit_tools_},
                                {L"tab_row", tab_row_},
                                {L"members_only", members_only_},
                                {L"net_disconnect_box", net_disconnect_box_},
                                {L"join", join_}};
    for (int module = 0; module < MODULE_COUNT; ++module)
        parts.emplace_back(kModules[module].tab, modules_[module].tab);
    // client_ is looked up last, after the rest was found and bound. So one test of client_
    // answers for the other controls too.
    return FindParts(GetRoot(), parts) && edit_bar_.Bind(GetRoot(), favourites) &&
           header_.Bind(GetRoot(), [this](const char* button) { StartPurchase(button); }) &&
           FindParts(GetRoot(), {{L"client", client_}});
}

void CPersonalCenterWindow::Listen()
{
    WhenViewerChanges(*this, [this](const ViewerChange& change) { OnViewerChanged(change); });
    WhenAnnounced(*this, EVENT_ID_LOGIN_STATE_CHANGED, [this] { OnViewerTold(); });
    WhenAnnounced(*this, EVENT_ID_HISTORY_CLEARED, [this] {
        if (platform::IsWindowVisible(GetHWND()))
            ShowDelSuccessToast();
    });
    for (int module = 0; module < MODULE_COUNT; ++module)
        if (kModules[module].event)
            WhenAnnounced(*this, kModules[module].event, [this, module] {
                // A window that exists is told of the task. Otherwise it is created but not
                // attached, so the place under the tabs stays as it is.
                if (CModuleWindow* window = modules_[module].window)
                    window->OnNewDownloadTask();
                else
                    Make(module);
            });
}

// ---- Which module shows

CModuleWindow* CPersonalCenterWindow::Make(int module)
{
    // After a failed creation the entry stays null, so the next call tries again.
    if (modules_[module].window)
        return modules_[module].window;
    CModuleWindow* window = kModules[module].make(this);
    if (CreateWindowLogged(*window, GetHWND(), kModules[module].title, WS_CHILD, "CPersonalCenterWindow::ShowModule",
                           false))
        modules_[module].window = window;
    return modules_[module].window;
}

CModuleWindow* CPersonalCenterWindow::Shown() const
{
    return client_->GetAttachedWindow() ? modules_[current_].window : nullptr;
}

// The old window is detached before current_ changes. Shown() pairs the attached state with
// current_, so in the other order it would name the new module's window while the old one still
// stands there.
void CPersonalCenterWindow::Choose(int module)
{
    client_->Hide();
    client_->AttachWindow(nullptr);
    current_ = module;
    // A wish belongs to the tab it was made on. Without this, a late answer could open a shop over
    // a module that is open to the viewer.
    wished_at_ = 0;
    modules_[module].tab->Selected(true);
    clear_history_->SetVisible(kModules[module].tools == Tools::ClearHistory);
    edit_tools_->SetVisible(kModules[module].tools == Tools::EditBar);
    edit_bar_.Enable(false); // until the module has something
    FitTabRow();
    UpdateWayIn();
}

// Expects Choose to have set current_ to this module, since Shown() reads current_. UpdateWayIn
// runs again at the end because the place is filled now and the boxes that Choose may have shown
// have to go.
CModuleWindow* CPersonalCenterWindow::Attach(int module)
{
    CModuleWindow* window = Make(module);
    if (!window)
        return nullptr;
    GetRoot()->SetPos(platform::GetClientRect(GetHWND())); // it needs its size for what it loads
    client_->AttachWindow(window->GetHWND());
    client_->Show();
    UpdateWayIn();
    return window;
}

// True means that a window is attached, so the caller may use Shown() without a test. Someone
// signed in without VIP gets a members' module here, whereas OnTabSelected asks MaySee alone and
// offers them a way in.
bool CPersonalCenterWindow::ShowModule(int module)
{
    if (!client_ || module < 0 || module >= MODULE_COUNT)
        return false;
    Choose(module);
    // Who is signed out would read in an empty list that their downloads are gone. A former member still sees theirs.
    return (IsViewerSignedIn() || MaySee(module)) && Attach(module);
}

void CPersonalCenterWindow::OnTabSelected(int module)
{
    Choose(module);
    if (!MaySee(module))
        return AskForWayIn();
    if (CModuleWindow* window = Attach(module))
        window->Refresh(false, false);
    // Reached only for a module the viewer may see. The download tabs have an empty name and are
    // not reported.
    if (*kModules[module].page_view)
        SendPageView();
}

// For a signed-in viewer only VIP opens a members' module. Signed out, "downloading" is closed,
// while "downloaded" opens if GetOwnerOfDownloads names somebody.
bool CPersonalCenterWindow::MaySee(int module) const
{
    const Audience audience = kModules[module].audience;
    if (audience == Audience::Everybody || IsViewerSignedIn())
        return audience == Audience::Everybody || IsViewerVip();
    return audience == Audience::MembersAndLastViewer && !GetOwnerOfDownloads().empty();
}

void CPersonalCenterWindow::UpdateWayIn()
{
    // An attached window counts as open even where MaySee says no, so a former member's list is
    // not covered by a box.
    const bool is_closed = !Shown() && !MaySee(current_);
    net_disconnect_box_->SetVisible(is_closed && IsViewerUnknown());
    members_only_->SetVisible(is_closed && !IsViewerUnknown());
    join_->SetTextId(IsViewerSignedIn() ? L"STRID_GO_VIP_NOW" : L"STRID_PCCENTER_LOGIN_TITLE");
}

// Whoever has bought VIP on a phone needs no shop, and whoever is still signed in no sign-in window, behind which
// nobody would ask for them any more. The service knows.
void CPersonalCenterWindow::AskForWayIn()
{
    if (GetOwner().empty())
        return OfferWayIn();
    // Stamped before the request, so that the answer finds the wish however soon it comes.
    wished_at_ = utility::time::GetTickCountInMS();
    RefreshViewer();
}

void CPersonalCenterWindow::OnViewerTold()
{
    UpdateWayIn();
    // The first answer uses up the wish. Stamped at 10000, an answer at 12500 is 2500 later and
    // may open a window, one at 13000 is not under 3000 and may not. With no wish the stamp is 0,
    // and the difference is the whole tick count, which is too large from 3000 on.
    const bool is_wished = utility::time::GetTickCountInMS() - std::exchange(wished_at_, 0) < kStillWished;
    if (is_wished && LacksVip() && platform::IsWindowVisible(GetHWND()))
        OfferWayIn();
}

void CPersonalCenterWindow::OfferWayIn()
{
    // If the viewer clicks the button while the service is still being asked, the answer must not
    // open a second window.
    wished_at_ = 0;
    if (IsViewerSignedIn())
        StartPurchase(CPersonalCenterHeader::kOpenVipButton);
    else
        GetLoginInterface()->Login(nullptr, nullptr);
}

void CPersonalCenterWindow::ShowWithSource(const std::string& channel, const std::string& page)
{
    if (!client_)
        return;
    source_channel_ = channel;
    source_page_ = page;
    // The mark is read for the argument before Refresh clears it.
    Refresh(refresh_mark.needsRefresh && refresh_mark.showToastOnRefresh, false);
    SendPageView();
}

void CPersonalCenterWindow::Refresh(bool with_loading_toast, bool with_result_toast)
{
    // Cleared even when nothing can be loaded below, so a mark does not outlive the showing it was
    // meant for.
    refresh_mark = {};
    if (!client_ || (!Shown() && !MaySee(current_)))
        return;
    edit_bar_.Leave();
    if (CModuleWindow* window = Attach(current_))
        window->Refresh(with_loading_toast, with_result_toast);
}

// The order matters when one viewer follows another: the windows first drop what belonged to the
// old one, then the page is opened for the new one. With nobody signed in now, it ends after
// UpdateWayIn.
void CPersonalCenterWindow::OnViewerChanged(const ViewerChange& change)
{
    if (change.IsOtherViewer() && change.before.userId)
        OnSignedOut();
    UpdateWayIn();
    if (!change.now.userId)
        return;
    header_.UpdateUserInfo();
    modules_[MODULE_ACCOUNT].tab->SetVisible(true);
    if (!Shown() && MaySee(current_)) // what the viewer signed in or paid for
        Refresh(false, false);
    // Runs after Refresh, so a window that was created there hears of the sign-in as well.
    for (const Module& module : modules_)
        if (module.window && change.IsOtherViewer())
            module.window->OnSignedIn();
}

void CPersonalCenterWindow::OnSignedOut()
{
    header_.ShowNobody();
    edit_bar_.Enable(false);
    for (const Module& module : modules_)
        if (module.window)
            module.window->OnSignedOut();
    modules_[MODULE_ACCOUNT].tab->SetVisible(false);
    // The account tab has just been hidden, so the page cannot stay on it and falls back to
    // history. For another module that is now closed, choosing it again takes its window away and
    // shows the way in.
    if (current_ == MODULE_ACCOUNT && ShowModule(MODULE_HISTORY))
        Shown()->Refresh(false, false);
    else if (!MaySee(current_))
        Choose(current_);
}

void CPersonalCenterWindow::OnViewerHere()
{
    // The history window is renewed even while another module is shown, but only if it exists and
    // a sync is due. The shown module is renewed on each call.
    CModuleWindow* window = modules_[MODULE_HISTORY].window;
    if (window && history::IsSyncDue()) {
        window->Renew();
        if (LacksVip()) // they may have bought it on a phone
            RefreshViewer(false);
    }
    if (CModuleWindow* shown = Shown())
        shown->Renew();
}

// While a list stands open the viewer may be watching elsewhere, and titles come out.
LRESULT CPersonalCenterWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_TIMER || wParam != kRenewalTimer)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    if (CModuleWindow* window = IsOnScreen(GetHWND()) ? Shown() : nullptr)
        window->Renew();
    return 0;
}

// ---- The tools

// In a narrow window they stand under the tabs, and these closer together.
void CPersonalCenterWindow::FitTabRow()
{
    const int count = static_cast<int>(std::size(modules_));
    const int room = ui::UiRect(platform::GetClientRect(GetHWND())).GetWidth();
    int tabs = 0;
    for (const Module& module : modules_)
        tabs += module.tab->EstimateSize({}).cx;
    // With 500 pixels of tabs in a room of 600, (600 - 48 - 500) / 5 gives a gap of 10. A room of
    // 1024 would give 95, which is cut to 24, and a negative result becomes 8.
    const int gap = std::clamp((room - kBesidePage - tabs) / (count - 1), kLeastTabGap, kTabGap);
    modules_[0].tab->GetParent()->GetLayout()->SetChildMargin(gap);
    // Reckons with the full gap, not the squeezed one: 500 pixels of tabs need 380 + 500 + 6 * 24
    // = 1024 for one line. Below that the row grows to two lines, unless the module has no tools.
    const bool fits = kBesideTabs + tabs + count * kTabGap <= room;
    tab_row_->SetFixedHeight(fits || kModules[current_].tools == Tools::None ? kOneLine : kTwoLines);
}

LRESULT CPersonalCenterWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // A size message may come before the controls are found, and FitTabRow would then use null
    // pointers.
    if (client_)
        FitTabRow();
    return WindowImplBase::OnSize(message, wParam, lParam, handled);
}

void CPersonalCenterWindow::OnClearHistoryClicked()
{
    // The callback is tied to the window shown at the click. A change of tab before the answer
    // does not redirect it, and if that window is gone by then nothing runs.
    if (CModuleWindow* window = Shown())
        Confirm(
            nullptr,
            {L"STRID_SURE_CLEAR_WATCH_HISTORY", L"STRID_SURE_CLEAR_WATCH_HISTORY_EX", L"STRING_OK", L"STRING_CANCEL"},
            window->ToWeakCallback([window] { window->ClearHistory(); }));
}

void CPersonalCenterWindow::OnDeleteBtnClicked()
{
    if (CModuleWindow* window = Shown())
        Confirm(nullptr, {L"STRID_SURE_CLEAR_COLLECT", L"STRID_SURE_CLEAR_COLLECT_EX", L"STRING_OK", L"STRING_CANCEL"},
                window->ToWeakCallback([window] { window->DeleteSelected(); }));
}

void CPersonalCenterWindow::ShowDelSuccessToast()
{
    edit_bar_.SetCount(0);
    CToastWindow::Show(new CToastWithIconWindow(L"STRID_DELETE_SUCCESS", {}), GetHWND(), GetHWND());
}

// ---- Membership and usage events

void CPersonalCenterWindow::StartPurchase(const char* button)
{
    PingbackModularClickEvent click;
    click.buttonName = button;
    click.sourcePage = source_page_;
    click.sourceChannel = kPageName;
    OpenPurchase(click);
}

void CPersonalCenterWindow::SendPageView() const
{
    PingbackPageEvent view(PINGBACK_PAGE_VIEW);
    view.pageName = kPageName;
    // Empty when no module is attached, so a closed module is not reported as viewed.
    view.sourcePage = Shown() ? kModules[current_].page_view : "";
    view.distinctId = "100000002";
    pingback::SendPage(view);
}
