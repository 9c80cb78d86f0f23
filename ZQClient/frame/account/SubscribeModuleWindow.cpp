#include "ZQClient/frame/account/SubscribeModuleWindow.h"

#include <algorithm>
#include <utility>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/ui/cards/SubscribeModuleBoxes.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "utility/Time.h"

using Reminder = channel::SubscribeAlbumStruct;

namespace {

constexpr std::uint64_t kBetweenRenewals = 60'000; // milliseconds

} // namespace

void CSubscribeModuleWindow::InitWindow()
{
    ui::Option* not_launched_tab = nullptr;
    const CEditBar::List list{.set_edit_mode = [this](bool on) { launched_.SetEditMode(on); },
                              .select_all = [this] { return launched_.SelectAll(); },
                              .delete_selected = [this] { OnDeleteBtnClicked(); }};
    const auto fill_coming = [this](CNotLaunchedSubscribeModuleBox& card, std::size_t index) {
        const Reminder& reminder = coming_[index];
        card.SetSubscribeAlbumData(reminder, !taken_back_.contains(data::WholeNumber(reminder.contentId)));
    };
    const auto fill_out = [this](CLaunchedSubscribeAlbumBox& card, std::size_t index) {
        card.SetSubScribeAlbumData(out_[index]);
    };
    if (!FindParts(GetRoot(),
                   {{L"not_launched", not_launched_tab}, {L"launched", launched_tab_}, {L"ctrl_box", ctrl_box_}}) ||
        !not_launched_.Bind<CNotLaunchedSubscribeModuleBox>(GetRoot(), L"not_launched_container_parent",
                                                            L"not_launched_container", fill_coming) ||
        !launched_.Bind<CLaunchedSubscribeAlbumBox>(GetRoot(), L"launched_container_parent", L"launched_container",
                                                    fill_out) ||
        !edit_bar_.Bind(GetRoot(), list) || !InitModule())
        return;
    launched_.on_ticked = [this](int count) { edit_bar_.SetCount(count); };
    WhenSubscriptionChanges(ToWeakCallback([this](std::uint64_t content_id, std::optional<bool> is_subscribed) {
        if (is_subscribed == true)
            taken_back_.erase(content_id);
        else if (is_subscribed == false)
            taken_back_.insert(content_id);
    }));
    not_launched_tab->Selected(true);
    edit_bar_.Enable(false);
    for (ui::Option* tab : {not_launched_tab, launched_tab_})
        When(*tab, ui::EventType::Select, [this] {
            if (!IsEmpty() || !load_.IsRunning())
                ShowContent();
        });
}

LRESULT CSubscribeModuleWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != UWM_SIDEBAR_SUBSCRIBE_TOAST)
        return CServiceModuleWindow::HandleMessage(message, wParam, lParam);
    CToastWindow::Show(GetHWND(), wParam == 1 ? L"STRID_SUBSCRIBE_SUCCEED" : L"STRID_SUBSCRIBE_CANCEL", {}, -1,
                       GetHWND());
    return 0;
}

LRESULT CSubscribeModuleWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (IsBuilt())
        ArrangeCards(LOWORD(lParam));
    return CServiceModuleWindow::OnSize(message, wParam, lParam, handled);
}

void CSubscribeModuleWindow::ArrangeCards(int width)
{
    not_launched_.ArrangeCards(width);
    launched_.ArrangeCards(width);
}

// ---- Loading

void CSubscribeModuleWindow::Ask(const std::string& token, CPageLoad::Answer on_answer)
{
    CDataCenter::GetInstance().RequestMyReserveList(token, std::move(on_answer));
}

bool CSubscribeModuleWindow::Fill(const std::string& answer)
{
    const auto reminders = channel::subscribe_parser::parse(answer);
    if (!reminders)
        return false;
    ArrangeCards(GetWindowPos().GetWidth());
    renewal_.Cancel();
    std::vector<Reminder> before[] = {std::exchange(coming_, {}), std::exchange(out_, {})};
    for (const Reminder& reminder : *reminders)
        if (reminder.id != 0 && (reminder.status == 0 || reminder.status == 1))
            (reminder.status == 0 ? coming_ : out_).push_back(reminder);
    if (!std::exchange(taken_back_, {}).empty())
        before[0].clear(); // the cards show it
    not_launched_.ShowChange(before[0], coming_);
    launched_.ShowChange(before[1], out_);
    edit_bar_.Enable(!launched_.IsEmpty());
    renewal_due_ = utility::time::GetTickCountInMS() + kBetweenRenewals;
    return true;
}

// Only titles that have come out since change the list by themselves: a reminder that was taken back keeps its place.
void CSubscribeModuleWindow::Renew()
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    if (coming_.empty() || now < renewal_due_ || load_.IsRunning() || !platform::IsWindowVisible(GetHWND()))
        return;
    renewal_due_ = now + kBetweenRenewals; // also when no answer comes
    const auto show = [this](const std::string& answer) {
        const auto has_come_out = [this](const Reminder& reminder) {
            return reminder.status == 1 && std::ranges::count(coming_, reminder.id, &Reminder::id) > 0;
        };
        const auto reminders = channel::subscribe_parser::parse(answer);
        if (!reminders || edit_bar_.IsEditing() || std::ranges::none_of(*reminders, has_come_out))
            return;
        ShowByItself([&] {
            HoldClicks(GetHWND());
            Fill(answer);
            ShowContent();
        });
    };
    Ask(GetViewerToken(), renewal_.ToWeakCallback(show));
}

void CSubscribeModuleWindow::Clear()
{
    renewal_.Cancel();
    coming_.clear();
    out_.clear();
    not_launched_.SetCount(0, 0);
    launched_.SetCount(0, 0);
    edit_bar_.Enable(false);
}

void CSubscribeModuleWindow::ShowContent()
{
    const bool is_launched = launched_tab_->IsSelected();
    ctrl_box_->SetVisible(is_launched && !launched_.IsEmpty());
    if ((is_launched ? launched_ : not_launched_).IsEmpty())
        ShowPage(L"empty_box");
    else
        ShowPage(is_launched ? L"launched_container_parent" : L"not_launched_container_parent");
}

// ---- Deleting

void CSubscribeModuleWindow::OnDeleteBtnClicked()
{
    Confirm(nullptr, {L"STRID_SURE_DEL_SUBSCRIBE", L"STRID_SURE_DEL_SUBSCRIBE_EX", L"STRING_OK", L"STRING_CANCEL"},
            ToWeakCallback([this] { DeleteTicked(); }));
}

void CSubscribeModuleWindow::DeleteTicked()
{
    std::vector<std::uint64_t> ids;
    for (const Reminder& reminder : launched_.GetTicked(out_))
        ids.push_back(reminder.id);
    if (ids.empty() || !IsViewerSignedIn())
        return;
    edit_bar_.SetDeleting(true);
    const auto on_answer =
        launched_.DeleteTicked(channel::subscribe_parser::BatchDelLaunchedSubscribeIsSuccess,
                               [this](CModuleGrid::Deletion deletion) { OnDeletionEnded(deletion); });
    CDataCenter::GetInstance().RequestReserveCancelBatch(GetViewerToken(), ids, ToWeakCallback(on_answer));
}

void CSubscribeModuleWindow::OnDeletionEnded(CModuleGrid::Deletion deletion)
{
    edit_bar_.SetDeleting(false);
    if (deletion == CModuleGrid::Deletion::ListReplaced)
        return Refresh(false, false);
    if (deletion == CModuleGrid::Deletion::Failed)
        return ShowFailureToast();
    launched_.RemoveLeaving(out_);
    edit_bar_.Enable(!launched_.IsEmpty());
    ShowContent();
    owner_->ShowDelSuccessToast();
}
