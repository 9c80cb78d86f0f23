/*
 * Serves wishes to buy membership one at a time. Request puts covers up and asks for the stock,
 * OnStock turns the answer into the purchase window or a toast, and Finish clears everything and
 * calls back whoever has asked. A purchase is running exactly while wishes_ is not empty, so a way
 * out that skipped Finish would leave later wishes queued behind a dead one.
 */
#include "ZQClient/frame/vip/VipPurchase.h"

#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/frame/vip/VipPayWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"

namespace {

constexpr int kPaidToastMs = 3000;

} // namespace

CVipPurchase::CVipPurchase()
{
    WhenAnnounced(*this, EVENT_ID_PLAYER_STATE_CHANGED, [this](void* state) {
        if (CEventBus::Number(state) == PLAY_STATE_CLOSED)
            OnPlayerClosed();
    });
    // A code can be paid when it has long closed, also while nobody was signed in or the client did not run. The
    // purchase window tells of it itself.
    WhenAnnounced(*this, EVENT_ID_ORDER_PAID, [this] {
        if (!window_)
            ShowOnceHere(ToWeakCallback([] {
                CToastWindow::Show(GetFamilyHead(platform::GetForegroundWindow()), L"STRID_VIP_RECHARGE_SUCCESS", {},
                                   kPaidToastMs);
            }));
    });
}

void CVipPurchase::Request(Wish wish)
{
    wishes_.push_back(std::move(wish));
    // A later wish opens nothing: its goods and entry go unused, and it only waits for its
    // on_finished.
    if (wishes_.size() > 1) {
        platform::SetForegroundWindow(window_);
        return;
    }
    Wish& first = wishes_.front();
    CMainInterface* main = GetMainInterface();
    CModalParentWindow* owner = nullptr;
    // prepare runs before the main window is filled in as parent, so it can still see that the
    // wish named none.
    if (!main || !main_cover_.emplace() || (first.prepare && !first.prepare(first.parent, owner)))
        return Finish();
    if (!first.parent)
        first.parent = main->GetHWND();
    loading_ = std::make_unique<CLoadingCover>(first.parent, [this] { Finish(); });
    if (!*loading_)
        return Finish();
    // The answer is tied to the cover, not to this object. Finish destroys the cover, and a stock
    // that arrives later opens no window.
    vip::RequestStock(loading_->ToWeakCallback([this](vip::Stock stock) { OnStock(std::move(stock)); }));
    RefreshViewer(false);
}

void CVipPurchase::RunAfterwards(std::function<void()> then)
{
    if (wishes_.empty())
        return then();
    wishes_.push_back({.on_finished = [then = std::move(then)](HWND&) { then(); }});
}

void CVipPurchase::OnStock(vip::Stock stock)
{
    if (!stock.why_not)
        return ShowZimZimVIPPayWindow(std::move(stock));
    // Read before Finish, which empties wishes_.
    const HWND over = platform::GetTopLevel(wishes_.front().parent);
    Finish();
    CToastWindow::Show(over, stock.why_not);
}

void CVipPurchase::ShowZimZimVIPPayWindow(vip::Stock stock)
{
    // An empty loading_ tells OnPlayerClosed that there is a window to close, not a request to
    // drop.
    const std::unique_ptr<CLoadingCover> loading = std::move(loading_);
    loading->Dismiss();
    // A copy, because the entry is still read after Open, and Finish empties wishes_.
    const Wish wish = wishes_.front();
    auto* window = new CZimZimVIPPayWindow(std::move(stock), wish.discount, wish.key);
    if (!window->Open(wish.parent, ToWeakCallback([this](int) { Finish(); }), {.name = L"AppVIPPayWindow"}))
        return;
    window_ = window->GetHWND();

    PingbackPageEvent seen(PINGBACK_PAGE_VIEW);
    seen.pageName = "VIP充值页";
    seen.sourcePage = wish.entry.buttonName;
    seen.distinctId = seen.sourceChannel = wish.entry.sourceChannel;
    seen.sourceSection = wish.entry.sourceSection;
    pingback::SendPage(seen);
}

// The player only hides, and what lies over it would wait unseen.
void CVipPurchase::OnPlayerClosed()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (wishes_.empty() || !player || wishes_.front().parent != player->GetHWND())
        return;
    if (loading_)
        Finish();
    else
        platform::PostMessage(window_, WM_CLOSE, 0, 0);
}

// The state is cleared and wishes_ swapped for an empty list before the first callback. So a
// callback may call Request and starts a new purchase instead of joining the one that ends.
void CVipPurchase::Finish()
{
    window_ = nullptr;
    loading_.reset();
    main_cover_.reset();
    for (Wish& wish : std::exchange(wishes_, {})) {
        if (wish.on_finished)
            wish.on_finished(wish.parent);
    }
}
