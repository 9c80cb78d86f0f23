/*
 * Decides what the client shows about a membership: the button and its card, the reminder of an
 * expired one and the discount offers. A change of viewer comes in through OnViewerChanged, which
 * updates the button, takes down a banner that no longer fits and may start a reminder. A pop-up
 * is announced with begin_popup_source before it is known whether it will come; the check then
 * ends in ShowOrQueuePopup or in finish_popup_source. What waits in between is tested again before
 * it shows, since the viewer may have changed.
 */
#include "ZQClient/frame/vip/Membership.h"

#include <chrono>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/vip/OfferLimits.h"
#include "ZQClient/frame/vip/OpenOrders.h"
#include "ZQClient/frame/vip/VipExpiredRetainPopWnd.h"
#include "ZQClient/frame/vip/VipOfferWindows.h"
#include "ZQClient/frame/vip/VipRechargeTipWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/controls/Button.h"

using namespace std::chrono_literals;

namespace {

// Smaller numbers go first, so the reminder comes before the discount when both are waiting.
constexpr int kExpiryPriority = 2;
constexpr int kDiscountPriority = 3;
constexpr auto kNewsAfter = 4s;
constexpr int kExpiryMargin = 45;

// As usage events name them.
constexpr char kExpiryPopUp[] = "首页过期弹窗";
constexpr char kExpiryBanner[] = "首页过期横幅";
constexpr char kDiscountNews[] = "首页大弹窗";
constexpr char kOnHomePage[] = "首页";

// Nobody else has signed in, and nothing has been bought.
bool IsStill(const login::UserInfo& viewer)
{
    const login::UserInfo now = GetViewer();
    return now.userId == viewer.userId && now.userVipInfo == viewer.userVipInfo;
}

void ReportReminder(const char* reminder)
{
    PingbackEvent1 seen("UM_Event_BuyVideoExposure");
    seen.purchaseEntrance = reminder;
    pingback::SendPurchaseEntrance(seen);
}

// Takes the same name that ReportReminder sent when the reminder was shown, so the click and the
// purchase can be matched with it.
void RenewFrom(const char* reminder, const char* button)
{
    PingbackEvent2 wish("UM_Event_BuyVideoClick");
    wish.buttonName = "GETVIP";
    wish.place = reminder;
    pingback::SendBuyVideoButtonClick(wish);

    PingbackModularClickEvent click;
    click.buttonName = button;
    click.sourcePage = click.sourceChannel = click.sourceSection = reminder;
    OpenPurchase(click);
}

// Unlike RenewFrom this hands the offer on, so the purchase opens with the goods that the news
// showed.
void BuyFromNews(const pay::VipDiscountGoods& offer)
{
    PingbackContentClickEvent content;
    content.contentName = kDiscountNews;
    content.sourcePage = kOnHomePage;
    pingback::SendContentClick(content);

    PingbackModularClickEvent click;
    click.buttonName = "VEMO VIP";
    click.sourcePage = kOnHomePage;
    click.sourceChannel = kDiscountNews;
    OpenPurchase(click, offer);
}

} // namespace

CMembership::CMembership(Shell shell, login::VipLocalDiscountInfoStruct& counts)
    : shell_(std::move(shell)), counts_(counts)
{
    WhenViewerChanges(*this, [this](const ViewerChange& change) { OnViewerChanged(change); });
    COpenOrders::GetInstance(); // what was ordered in the last run is asked for, too
}

void CMembership::OnViewerChanged(const ViewerChange& change)
{
    UpdateButton();
    // Signed out or renewed: the banner is wrong from now on.
    if (!change.now.userVipInfo.HasExpired()) {
        // Cancel stops a banner that still waits for the main window to be seen, and the message
        // closes one that exists. banner_ is null from here on, so the next ShowBanner creates a
        // new window instead of using the closing one.
        banner_waits_.Cancel();
        platform::PostMessage(std::exchange(banner_, nullptr), WM_CLOSE, 0, 0);
    }
    // A user id of 0 means signed out. A mere change of the same viewer's data brings no reminder.
    if (change.IsOtherViewer() && change.now.userId)
        ShowVIPExpiredContinueTipWnd(change.now);
}

// ---- The top bar's button

void CMembership::AttachButton(ui::Button& button)
{
    // Set before the handlers are attached, because the card is placed under button_ without a
    // test for null.
    button_ = &button;
    for (const ui::EventType type : {ui::EventType::Click, ui::EventType::MouseHover})
        When(button, type, ToWeakCallback([this] { ShowVipRechargeTipWindow(); }));
}

void CMembership::UpdateButton()
{
    // The viewer can change before the top bar has attached its button.
    if (button_)
        button_->SetTextId(GetVipButtonTextId());
}

void CMembership::ShowVipRechargeTipWindow()
{
    // Made at the first use and then kept. When Prepare declines, nothing is shown or refreshed.
    if (!card_)
        card_ = new CVipRechargeTipWindow;
    if (!card_->Prepare(*button_))
        return;
    // The card is filled before it appears, so it does not show the viewer before. The refresh
    // comes last and does not hold it up.
    card_->UpdateUserInfo();
    card_->ShowUnder(*button_);
    RefreshViewer(false); // somebody may have paid on a phone
}

// ---- A membership that has ended

void CMembership::ShowVIPExpiredContinueTipWnd(const login::UserInfo& user)
{
    CLoginInterface* login = GetLoginInterface();
    login::VipRechargeContinueInfo record;
    login->GetVipRechargeContinueInfo(record);
    // The exchange tells whether this is the user of the last call and remembers the new one in
    // the same step. The time is the server's, not the computer's, and is turned from milliseconds
    // into seconds.
    const ExpiryReminder reminder =
        ChooseExpiryReminder(user.userVipInfo, std::exchange(last_user_, user.userId) == user.userId, record,
                             CZQClientEnvManager::GetInstance().GetServerTimestamp() / 1000);
    // The record is written back whatever was chosen, also when no reminder follows.
    login->SetVipRechargeContinueInfo(record);
    if (reminder == ExpiryReminder::Banner) {
        // Bound to banner_waits_ and not to the whole object, so that OnViewerChanged can call off
        // just this banner.
        ShowOnceSeen(GetMainInterface()->GetHWND(), banner_waits_.ToWeakCallback([this] { ShowBanner(); }));
    } else if (reminder == ExpiryReminder::PopUp) {
        shell_.begin_popup_source();
        GetMainInterface()->ShowOrQueuePopup(ToWeakCallback([this] { ShowVIPExpiredContinueBigWnd(); }),
                                             kExpiryPriority, true);
    }
}

void CMembership::ShowVIPExpiredContinueBigWnd()
{
    // It may have waited behind the window in which the viewer has renewed, or signed out.
    if (!GetViewer().userVipInfo.HasExpired())
        return;
    const auto on_result = [](int result) {
        if (result == CDialogWindow::Accepted)
            RenewFrom(kExpiryPopUp, "VEMO VIP");
    };
    // The reminder is reported as seen only when the window has really opened.
    if ((new CVipExpiredRetainBigWnd)->Open(nullptr, on_result))
        ReportReminder(kExpiryPopUp);
}

void CMembership::ShowBanner()
{
    const HWND main = GetMainInterface()->GetHWND();
    // A banner that still exists is shown again; a new one is made only when its window is gone.
    if (!platform::IsWindow(banner_)) {
        auto* banner = new CVipExpiredRetainPopWnd([] { RenewFrom(kExpiryBanner, "VEMO GETVIP"); });
        if (!CreateWindowLogged(*banner, main, L"VipExpiredRetainPopWnd", kPopupStyle, "CMembership::ShowBanner"))
            return;
        // The handle is kept, not the object, because IsWindow can tell whether the window still
        // exists.
        banner_ = banner->GetHWND();
        shell_.attach_popup(banner_, ToWeakCallback([this](const WINDOWPOS* position, int offset) {
                                return PlaceBanner(position, offset);
                            }));
    }
    OnMainWindowShown(true);
    HoldClicks(banner_);
    ReportReminder(kExpiryBanner);
}

int CMembership::PlaceBanner(const WINDOWPOS* position, int offset)
{
    const ui::UiRect main = platform::GetWindowRect(GetMainInterface()->GetHWND());
    const ui::UiRect whole = platform::GetWindowRect(banner_);
    const ui::UiRect content = GetContentRect(banner_);
    UINT flags = SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE;
    // From the main window's move only showing and hiding are taken over; size, order and
    // activation of the banner stay as they are.
    if (position)
        flags |= position->flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    // The visible content, not the window's edge, keeps the margin. With main.bottom 800, offset 0
    // and content that ends 90 below the window's top, the top goes to 800 - 45 - 90 = 665 and the
    // content ends at 755.
    platform::SetWindowPos(banner_, nullptr, main.GetCenter().x - whole.GetWidth() / 2,
                           main.bottom - offset - kExpiryMargin - (content.bottom - whole.top), 0, 0, flags);
    // The height taken up above the offset: content 80 high takes 80 + 45 = 125.
    return content.GetHeight() + kExpiryMargin;
}

void CMembership::OnMainWindowShown(bool is_shown)
{
    if (!platform::IsWindow(banner_))
        return;
    platform::SetWindowPos(banner_, nullptr, 0, 0, 0, 0,
                           SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE |
                               (is_shown ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
}

// ---- Discounts, each kind twice a day

void CMembership::ScheduleDiscountNews()
{
    // Announced now and not after the four seconds, so that the queue already waits for this
    // check. Each way out of the check has to end it again.
    shell_.begin_popup_source();
    nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback([this] { CheckVipDiscountNews(); }), kNewsAfter);
}

void CMembership::CheckVipDiscountNews()
{
    const std::string token = GetViewerToken();
    if (token.empty() || !CheckDailyQuota(counts_.MDNC, counts_.MDNT, std::time(nullptr)))
        return shell_.finish_popup_source();
    SaveCounts();
    // The viewer is captured with the request, so the answer can be held against whoever is signed
    // in when it arrives.
    CDataCenter::GetInstance().RequestExpiredVipDiscountInfo(
        token,
        ToWeakCallback([this, viewer = GetViewer()](const std::string& answer) { OnDiscountNews(answer, viewer); }));
}

void CMembership::OnDiscountNews(const std::string& answer, const login::UserInfo& viewer)
{
    // When the viewer has changed, the answer is not even parsed, and the empty offer takes the
    // same way out as an answer without goods.
    const auto offer = IsStill(viewer) ? pay::vip_pay_parser::ParseVipDiscountNews(answer) : pay::VipDiscountGoods();
    if (offer.marketGoodsId < 1)
        return shell_.finish_popup_source();
    // Counted when the offer is queued, not when it shows: one that is dropped while waiting has
    // still used up one of the day's showings.
    ++counts_.MDNC;
    SaveCounts();
    const auto show = [this, offer, viewer] {
        if (IsStill(viewer)) // it may have waited behind a film
            ShowVipDiscountNewsWnd(offer);
    };
    GetMainInterface()->ShowOrQueuePopup(ToWeakCallback(show), kDiscountPriority, true);
}

void CMembership::ShowVipDiscountNewsWnd(const pay::VipDiscountGoods& offer)
{
    (new CVipDiscountNewsWindow(offer))->Open(nullptr, [offer](int result) {
        if (result == CDialogWindow::Accepted)
            BuyFromNews(offer);
    });
}

// Asking adds no showing here; the caller has to report one through CountPlayDiscountShown.
bool CMembership::CheckPlayDiscountQuota()
{
    const bool is_allowed = CheckDailyQuota(counts_.PDNC, counts_.PDNT, std::time(nullptr));
    SaveCounts();
    return is_allowed;
}

void CMembership::CountPlayDiscountShown()
{
    ++counts_.PDNC;
    SaveCounts();
}

void CMembership::SaveCounts()
{
    // The counts are stored under the user id, so with nobody signed in they are not written.
    if (IsViewerSignedIn())
        CLocalData::GetInstance().UpdateUserVipLocalDiscountInfo(GetViewer().userId, counts_);
}
