#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageViews.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/ListBox.h"

// What the drop-down and the full window of the viewer's messages share: the list, how a page of it is loaded, and what
// stands there while there is nothing to show.
class CMessageList {
public:
    using Messages = std::vector<login::UserMessage>;

    bool Find(ui::Box* skin, const std::function<void()>& try_again);
    ui::ListBox& GetList() const { return *client_; }

    // The list keeps what it has until `show` changes it.
    void Load(int page, const std::function<void(const login::UserMessagePage& page)>& show);
    bool IsLoading() const { return load_.IsRunning(); }

    // In the order in which the dates first appear.
    static std::vector<Messages> GroupByDate(const Messages& messages);

private:
    void ShowListOr(CPageViews::View view);

    ui::ListBox* client_ = nullptr;
    ui::Label* empty_text_ = nullptr;
    CPageViews views_;
    CPageLoad load_;
    std::string token_; // whose messages the list holds
};
