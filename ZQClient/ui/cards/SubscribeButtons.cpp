#include "ZQClient/ui/cards/SubscribeButtons.h"

#include <vector>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "uikit/core/Window.h"

namespace {

// A title may stand on several pages. All of them show what one has changed.
using Listener = std::function<void(std::uint64_t content_id, bool is_subscribed)>;
std::vector<Listener> listeners;

} // namespace

void CSubscribeButtons::Attach(ui::Button* subscribe, ui::Button* un_subscribe, std::function<void()> on_asked)
{
    subscribe_ = subscribe;
    un_subscribe_ = un_subscribe;
    on_asked_ = std::move(on_asked);
    subscribe_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnClick(true); }));
    un_subscribe_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnClick(false); }));
    std::erase_if(listeners, [](const Listener& listener) { return nbase::IsExpired(listener); });
    listeners.push_back(ToWeakCallback([this](std::uint64_t content_id, bool is_subscribed) {
        if (content_id == content_.id)
            ShowState(is_subscribed);
    }));
}

void CSubscribeButtons::Show(const CardContent& content, bool is_subscribed)
{
    content_ = content;
    if (!subscribe_)
        return;
    EnableButtons(true);
    ShowState(is_subscribed);
}

bool CSubscribeButtons::OnClick(bool subscribe)
{
    if (content_.id == 0)
        return false;
    std::string token;
    if (CLoginInterface* login = GetLoginInterface()) {
        if (!login->IsLoggedIn()) {
            login->Login(subscribe_->GetWindow()->GetHWND(), nullptr); // over the player, from its side bar
            return true;
        }
        token = login->GetToken();
    }
    CDataCenter::GetInstance().RequestReserveOperation(
        token, std::to_string(content_.id), content_.category, subscribe,
        ToWeakCallback(
            [this, id = content_.id, subscribe](const std::string& answer) { OnAnswer(answer, id, subscribe); }));
    EnableButtons(false); // the click was taken
    if (on_asked_)
        on_asked_();
    return true;
}

void CSubscribeButtons::OnAnswer(const std::string& answer, std::uint64_t content_id, bool subscribe)
{
    static const data::AnswerRules rules{.parser = "CSubscribeButtons::OnAnswer", .not_json = "subsribe drama failed."};
    if (content_id == content_.id) // the card may have got another title meanwhile
        EnableButtons(true);
    if (!data::Judge(rules, answer).good) {
        if (ui::Window* window = subscribe_->GetWindow())
            CToastWindow::Show(window->GetHWND(), L"STRID_LOGIN_ERROR_STH_FAILED");
        return;
    }
    for (const Listener& listener : listeners)
        listener(content_id, subscribe);
    if (ui::Window* window = subscribe_->GetWindow())
        window->PostMessage(UWM_SIDEBAR_SUBSCRIBE_TOAST, subscribe ? 1 : 2);
}

void CSubscribeButtons::EnableButtons(bool enabled)
{
    for (ui::Button* button : {subscribe_, un_subscribe_})
        button->SetEnabled(enabled);
}

void CSubscribeButtons::ShowState(bool is_subscribed)
{
    subscribe_->SetFadeVisible(!is_subscribed);
    un_subscribe_->SetFadeVisible(is_subscribed);
}
