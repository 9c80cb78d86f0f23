/*
 * Keeps the reminder buttons of a title in step wherever they stand. A click marks the title as
 * awaited, tells all listeners so that its buttons go off, and sends the request; the answer lifts
 * the mark and tells them again, with the new state if the service took it. Each CSubscribeButtons
 * registers one listener in Attach and reacts only to the id it shows. The listeners and the
 * awaited ids are shared by all instances.
 */
#include "ZQClient/ui/cards/SubscribeButtons.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "uikit/core/Ref.h"
#include "uikit/core/Window.h"

namespace {

// A title may stand on several pages, and a card may get another title at any time. All buttons of a title show what
// one of them has changed, and are off until the service has answered.
std::vector<SubscriptionListener> listeners;
// Ids with a request under way. Kept here and not in the buttons, so a card that gets such a title
// later also starts with its buttons off.
std::set<std::uint64_t> awaited;

void Tell(std::uint64_t content_id, std::optional<bool> is_subscribed = {})
{
    // A listener must not register another one from here: push_back could move the vector under
    // this loop.
    for (const SubscriptionListener& listener : listeners)
        listener(content_id, is_subscribed);
}

// One more or less does not change a count like "1.2K".
std::string Add(int viewers, const std::string& count)
{
    // "1,234" and 1 give "1235", without the comma; "1.2K" and an empty text come back as they
    // are; "0" and -1 stay at 0.
    std::string digits = count;
    std::erase(digits, ',');
    if (digits.empty() || digits.find_first_not_of("0123456789") != std::string::npos)
        return count;
    return std::to_string(std::max<std::int64_t>(data::LeadingNumber<std::int64_t>(digits) + viewers, 0));
}

// The card may be gone by now.
void OnAnswer(const std::string& answer, std::uint64_t content_id, bool subscribe, ui::Window* window)
{
    static const data::AnswerRules rules{.parser = "CSubscribeButtons::OnAnswer", .not_json = "subsribe drama failed."};
    // Has to come before Tell, as ShowState looks here to decide whether the buttons are on.
    awaited.erase(content_id);
    if (!data::Judge(rules, answer).good) {
        Tell(content_id);
        if (window)
            CToastWindow::Show(window->GetHWND(), L"STRID_LOGIN_ERROR_STH_FAILED");
        return;
    }
    Tell(content_id, subscribe);
    if (window)
        window->PostMessage(UWM_SIDEBAR_SUBSCRIBE_TOAST, subscribe ? 1 : 2);
}

} // namespace

void WhenSubscriptionChanges(SubscriptionListener listener)
{
    // There is no call to unregister; expired listeners are dropped when the next one is added.
    std::erase_if(listeners, [](const SubscriptionListener& other) { return nbase::IsExpired(other); });
    listeners.push_back(std::move(listener));
}

// Draws nothing itself: the buttons get their state from the next Show or the next news.
void CSubscribeButtons::Attach(ui::Button* subscribe, ui::Button* un_subscribe, std::function<void()> on_asked)
{
    subscribe_ = subscribe;
    un_subscribe_ = un_subscribe;
    on_asked_ = std::move(on_asked);
    subscribe_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnClick(true); }));
    un_subscribe_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnClick(false); }));
    WhenSubscriptionChanges(ToWeakCallback([this](std::uint64_t content_id, std::optional<bool> is_subscribed) {
        if (content_id == content_.id)
            OnNews(is_subscribed);
    }));
}

void CSubscribeButtons::Show(const CardContent& content, bool is_subscribed, const std::string& count)
{
    content_ = content;
    is_subscribed_ = is_subscribed;
    count_ = count;
    if (subscribe_)
        ShowState();
}

bool CSubscribeButtons::OnClick(bool subscribe)
{
    if (content_.id == 0)
        return false;
    CLoginInterface* login = GetLoginInterface();
    // The click ends at the sign-in; no request is sent for it.
    if (login && !login->IsLoggedIn()) {
        login->Login(subscribe_->GetWindow()->GetHWND(), nullptr); // over the player, from its side bar
        return true;
    }
    // The id is copied and this is not captured: by the time of the answer the card may show
    // another title or be gone.
    const auto on_answer = [id = content_.id, subscribe, window = ui::Ref(subscribe_->GetWindow())](
                               const std::string& answer) { OnAnswer(answer, id, subscribe, window); };
    // Marked before the request goes out, so that even an immediate answer finds the mark to lift.
    awaited.insert(content_.id);
    Tell(content_.id);
    CDataCenter::GetInstance().RequestReserveOperation(GetViewerToken(), std::to_string(content_.id), content_.category,
                                                       subscribe, on_answer);
    if (on_asked_)
        on_asked_();
    return true;
}

void CSubscribeButtons::OnNews(std::optional<bool> is_subscribed)
{
    // The count moves only when the state flips: "41" becomes "42" on the first yes, and a
    // repeated yes leaves "42".
    if (is_subscribed && std::exchange(is_subscribed_, *is_subscribed) != *is_subscribed)
        count_ = Add(is_subscribed_ ? 1 : -1, count_);
    ShowState();
}

void CSubscribeButtons::ShowState()
{
    for (ui::Button* button : {subscribe_, un_subscribe_})
        button->SetEnabled(!awaited.contains(content_.id));
    subscribe_->SetFadeVisible(!is_subscribed_);
    un_subscribe_->SetFadeVisible(is_subscribed_);
    if (show_count)
        show_count(FormatSubscribers(count_));
}
