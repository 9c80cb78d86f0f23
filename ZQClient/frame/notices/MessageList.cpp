#include "ZQClient/frame/notices/MessageList.h"

#include <glog/logging.h>

#include <algorithm>
#include <utility>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/windows/Skin.h"

bool CMessageList::Find(ui::Box* skin, const std::function<void()>& try_again)
{
    return FindParts(skin, {{L"client", client_}, {L"empty_text", empty_text_}}) && views_.Find(skin, try_again);
}

void CMessageList::Load(int page, const std::function<void(const login::UserMessagePage& page)>& show)
{
    const std::string token = GetViewerToken();
    if (std::exchange(token_, token) != token && page == 1)
        client_->RemoveAll();
    empty_text_->SetTextId(token.empty() ? L"STRID_MESSAGES_SIGN_IN" : L"STRID_EMPTY_MESSAGES");
    if (token.empty())
        return load_.Stop(), ShowListOr(CPageViews::Empty);

    views_.Show(CPageViews::Loading);
    const auto ask = [token, page](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestUserMessage(token, "system_message", page, std::move(answer));
    };
    const auto show_page = [this, show](const login::UserMessagePage& messages) {
        show(messages);
        ShowListOr(CPageViews::Empty);
    };
    const auto fail = [this] {
        LOG(ERROR) << "CMessageList::Load no answer.";
        views_.SetFailure(load_.WhyNot());
        ShowListOr(CPageViews::Failed);
    };
    load_.Start({.ask = ask,
                 .show = WhatIsReadBy(login::user_message::ParseUserMessagePage, show_page),
                 .fail = fail,
                 .success = "0000"});
}

void CMessageList::ShowListOr(CPageViews::View view)
{
    views_.Show(client_->GetCount() > 0 ? CPageViews::Content : view);
}

std::vector<CMessageList::Messages> CMessageList::GroupByDate(const Messages& messages)
{
    std::vector<Messages> groups;
    for (const login::UserMessage& message : messages) {
        const auto group = std::ranges::find(groups, message.createTimeStr,
                                             [](const Messages& known) { return known.front().createTimeStr; });
        (group == groups.end() ? groups.emplace_back() : *group).push_back(message);
    }
    return groups;
}
