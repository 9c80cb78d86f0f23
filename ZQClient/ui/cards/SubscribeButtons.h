#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "ZQClient/ui/cards/CardActions.h"
#include "platform/nbase/WeakCallback.h"
#include "platform/window/Messages.h"
#include "uikit/controls/Button.h"

// Posted to the window of the buttons when the service has taken a change: 1 reminds the viewer, 2 no longer does.
inline constexpr UINT UWM_SIDEBAR_SUBSCRIBE_TOAST = WM_APP + 105;

// What the viewer has changed, or nothing when the service was only asked, or has refused. The listener is bound
// weakly.
using SubscriptionListener = std::function<void(std::uint64_t content_id, std::optional<bool> is_subscribed)>;
void WhenSubscriptionChanges(SubscriptionListener listener);

// The two buttons of a title that is not out yet: remind me, and don't. The one that can be used is shown; with them
// how many wait for the title, this viewer included.
class CSubscribeButtons : public nbase::SupportWeakCallback {
public:
    // on_asked runs after each question to the service.
    void Attach(ui::Button* subscribe, ui::Button* un_subscribe, std::function<void()> on_asked = {});
    // The count is the service's own text.
    void Show(const CardContent& content, bool is_subscribed, const std::string& count = {});

    std::function<void(const std::wstring& text)> show_count;

private:
    bool OnClick(bool subscribe);
    void OnNews(std::optional<bool> is_subscribed);
    void ShowState();

    ui::Button* subscribe_ = nullptr;
    ui::Button* un_subscribe_ = nullptr;
    std::function<void()> on_asked_;
    CardContent content_;
    bool is_subscribed_ = false;
    std::string count_;
};
