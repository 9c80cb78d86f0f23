#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "ZQClient/data/login/LoginStruct.h"
#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/ListBox.h"

// What the drop-down and the full window of the viewer's messages share: the question to the service, and a list or a
// sentence in its place.
class CMessageList : public nbase::SupportWeakCallback {
public:
    using Messages = std::vector<login::UserMessage>;
    using OnPage = std::function<void(const std::optional<login::UserMessagePage>& page)>; // none: no answer

    bool Find(ui::Box* skin);
    ui::ListBox& GetList() const { return *client_; }

    // Only the last question is answered. Signed out it gives false, and says so in place of the list.
    bool RequestUserMessages(int page, OnPage on_page);

    void ShowList();
    void ShowInstead(const std::wstring& text_id);

    // In the order in which the dates first appear.
    static std::vector<Messages> GroupByDate(const Messages& messages);

private:
    ui::Box* content_root_box_ = nullptr;
    ui::Box* empty_root_box_ = nullptr;
    ui::Label* empty_text_ = nullptr;
    ui::ListBox* client_ = nullptr;
    int question_ = 0;
    std::string token_; // whose messages the list holds
};
