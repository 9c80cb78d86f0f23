#include "ZQClient/frame/notices/MessageList.h"

#include <glog/logging.h>

#include <algorithm>
#include <utility>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/ScrollBar.h"

bool CMessageList::Find(ui::Box* skin)
{
    if (!FindParts(skin, {{L"content_root_box", content_root_box_},
                          {L"empty_root_box", empty_root_box_},
                          {L"empty_text", empty_text_},
                          {L"client", client_}}))
        return false;
    if (ui::ScrollBar* bar = client_->GetVerticalScrollBar())
        bar->SetAutoHideScroll(false);
    return true;
}

bool CMessageList::RequestUserMessages(int page, OnPage on_page)
{
    const int question = ++question_;
    const std::string token = GetViewerToken();
    if (std::exchange(token_, token) != token && page == 1) {
        client_->RemoveAll();
        ShowList();
    }
    if (token.empty())
        return ShowInstead(L"STRID_MESSAGES_SIGN_IN"), false;

    const auto on_answer = [this, question, on_page = std::move(on_page)](const std::string& answer) {
        if (question != question_)
            return;
        const auto answered = login::user_message::ParseUserMessagePage(answer);
        LOG_IF(ERROR, !answered) << "CMessageList::RequestUserMessages get empty json data.";
        on_page(answered);
    };
    CDataCenter::GetInstance().RequestUserMessage(token, "system_message", page, ToWeakCallback(on_answer));
    return true;
}

void CMessageList::ShowList()
{
    content_root_box_->SetVisible(true);
    empty_root_box_->SetVisible(false);
}

void CMessageList::ShowInstead(const std::wstring& text_id)
{
    empty_text_->SetTextId(text_id);
    content_root_box_->SetVisible(false);
    empty_root_box_->SetVisible(true);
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
