/*
 * Carries a page of one list through its loads. A derived page hands functions that ask and show
 * to Load for the whole content, or to LoadMore for what comes below; each has its own CPageLoad,
 * and a new whole content stops the other. has_content_ decides how trouble is shown: a page
 * without content changes to another view, one with content keeps it and gets a strip. Nothing is
 * loaded or arranged until InitWindow has found all the controls.
 */
#include "ZQClient/frame/browse/ListPageWindow.h"

#include <glog/logging.h>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/CardShapes.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/controls/ScrollBar.h"
#include "utility/String.h"

using utility::string::ws2s;

namespace {

constexpr int kFrame = 4; // beside the page; it counts, so that the grids change where those of the channels do

} // namespace

CListPageWindow::CListPageWindow(const channel::ChannelNavigatorStruct& item)
    : channel_id_(item.id), page_name_(ws2s(item.cnName))
{
}

void CListPageWindow::InitWindow()
{
    CCardShapes* shapes = nullptr;
    // The order matters: InitPage comes last, so a derived page finds client_ and the views ready.
    // If a part is missing, is_complete_ stays false, and Reload and OnSize leave the page alone.
    is_complete_ = FindParts(GetRoot(), {{L"client", client_}, {L"card_shapes", shapes}}) &&
                   views_.Find(GetRoot(), [this] { Reload(false, false); }) && InitPage();
    if (!is_complete_)
        return;
    shapes->SetRows([this](ui::Box& list) { return AddEmptyRow(list); });
    if (ui::ScrollBar* bar = client_->GetVerticalScrollBar())
        bar->SetAutoHideScroll(false);
    When(*client_, ui::EventType::ScrollChange, [this] { OnScroll(); });
    WhenEndMayBeNear(*client_, [this] { LoadNextPage(); });
    // OnSize arranges nothing before is_complete_ is set, so the first width is applied here.
    ArrangeCards(GetWindowPos().GetWidth() + kFrame);
}

LRESULT CListPageWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (is_complete_) {
        // Another width can change the columns and heights of the cards, so the place is taken
        // before they are arranged and found again after. The low word of lParam is the new width.
        place_.Remember(*client_);
        ArrangeCards(static_cast<int>(lParam & 0xFFFF) + kFrame);
        place_.Restore(*client_);
    }
    return CPageWindow::OnSize(message, wParam, lParam, handled);
}

void CListPageWindow::Reload(bool show_toast, bool announce_newest)
{
    refresh_mark = {};
    if (is_complete_)
        Refresh(show_toast, announce_newest);
}

void CListPageWindow::Load(std::function<void(CPageLoad::Answer)> ask, CPageLoad::Show show, bool show_toast,
                           bool announce_newest)
{
    if (!has_content_)
        views_.Show(CPageViews::Loading);
    // Such a load is repeated at growing intervals instead of ending after five seconds, since the
    // viewer has something to look at meanwhile.
    const bool is_unasked = has_content_ && !show_toast && !announce_newest;
    // Also runs by itself when the viewer closes the loading toast. The reason is set before the
    // view that displays it appears.
    const auto give_up = [this] {
        views_.SetFailure(load_.WhyNot());
        if (!has_content_)
            views_.Show(CPageViews::Failed);
    };
    const auto fail = [=, this] {
        LOG(ERROR) << "CListPageWindow::Load no answer for " << ws2s(GetWindowClassName()) << '.';
        give_up();
        // An unasked load gets here only after a refusal, as its other failures are tried again.
        // The viewer did not ask for it and sees no strip.
        if (!is_unasked)
            ShowFailureStrip(load_, [this] { Reload(true, false); });
    };
    load_.Start({.ask = std::move(ask),
                 .show = [=, this, show = std::move(show)](const std::string& answer) -> std::optional<bool> {
                     // The rows below are about to be replaced, and a late answer would add its
                     // rows to the wrong list.
                     more_.Stop();
                     // Read before show runs, because filling a page may scroll it to the top, as
                     // FillFollowingPage does.
                     const int place = has_content_ && !announce_newest ? client_->GetScrollPos().cy : 0;
                     if (!show(answer))
                         return std::nullopt;
                     // Showing has started or asked for another part, so the strip and the place
                     // are left as they are for now.
                     if (load_.IsRunning()) // the next step
                         return true;
                     HideFailureStrip();
                     if (place > 0) {
                         // The new rows need their heights before the old position can be set
                         // among them.
                         LayOutNow(*this);
                         client_->SetScrollPosY(place);
                     }
                     // False only when news was asked for and the page is empty; then the viewer
                     // is not told that this is the newest.
                     return !announce_newest || has_content_;
                 },
                 .fail = fail,
                 .give_up = give_up,
                 .with_toast = show_toast && has_content_, // else the page has a ring of its own
                 .announce_newest = announce_newest,
                 .is_unasked = is_unasked});
}

void CListPageWindow::ShowContent(bool has_content)
{
    has_content_ = has_content;
    views_.Show(has_content ? CPageViews::Content : CPageViews::Empty);
}

// The view on the screen stays as it was, so the caller has to go on with ShowContent or Load.
void CListPageWindow::ForgetContent()
{
    load_.Stop();
    more_.Stop();
    has_content_ = false;
    HideFailureStrip(); // it said why that content had not loaded
}

void CListPageWindow::LoadMore(std::function<void(CPageLoad::Answer)> ask, CPageLoad::Show show)
{
    // Scrolling near the end calls this again and again; one request at a time keeps the same rows
    // from being added twice.
    if (more_.IsRunning())
        return;
    more_.Start({.ask = std::move(ask),
                 .show =
                     [this, show = std::move(show)](const std::string& answer) {
                         const std::optional<bool> shown = show(answer);
                         if (shown)
                             HideFailureStrip();
                         // No result means the answer could not be read: it is tried again for up
                         // to five seconds, and then the strip appears.
                         return shown;
                     },
                 .fail = [this] { ShowFailureStrip(more_, [this] { LoadNextPage(); }); }});
}

// Does nothing for a page without content or one that is hidden. The strip belongs to the main
// window and may outlast the page, hence the weak callback.
void CListPageWindow::ShowFailureStrip(const CPageLoad& load, std::function<void()> try_again)
{
    CMainInterface* main = GetMainInterface();
    if (main && has_content_ && platform::IsWindowVisible(GetHWND()))
        main->ShowChannelNetDisconnectWnd(load.WhyNot(), ToWeakCallback(std::move(try_again)));
}

void CListPageWindow::HideFailureStrip()
{
    CMainInterface* main = GetMainInterface();
    if (main && platform::IsWindowVisible(GetHWND())) // else the strip speaks of another page
        main->HideChannelNetDisconnectWnd();
}

bool CListPageWindow::IsNearEnd(int pixels) const
{
    // The difference is what can still be scrolled: a range of 2000 at position 1600 leaves 400,
    // which is near for 450 pixels. A range of 0 is always near, so a short list goes on loading.
    return client_->GetScrollRange().cy - client_->GetScrollPos().cy < pixels;
}

void CListPageWindow::EmboldenWhenSelected(ui::Option& tab)
{
    const auto set_font = [&tab](ui::EventArgs*) {
        tab.SetFont(tab.IsSelected() ? L"system_bold_16" : L"system_16");
        tab.Arrange(); // it has another width now
        return true;
    };
    // The tab may be selected already, and no event will come for that, so the font is set once by
    // hand.
    set_font(nullptr);
    tab.AttachEvent(ui::EventType::Select, set_font);
    tab.AttachEvent(ui::EventType::Unselect, set_font);
}

void CListPageWindow::SetChannelOf(CCustomBaseBox& box) const
{
    box.SetSourceChannel(page_name_);
    box.SetSourceChannelPrefix(std::to_string(channel_id_));
}

void CListPageWindow::ReportPageView(const std::string& section) const
{
    PingbackPageEvent view(PINGBACK_PAGE_VIEW);
    view.pageName = "首页";
    view.distinctId = std::to_string(channel_id_);
    view.sourcePage = page_name_;
    view.sourceChannel = section;
    pingback::SendPage(view);
}
