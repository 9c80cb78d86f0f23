#include "ZQClient/frame/notices/MessageTipWindow.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/cards/SystemMessageGroupBox.h"

void CMessageTipWindow::InitWindow()
{
    is_complete_ = messages_.Find(GetRoot());
    WhenClicked(GetRoot(), L"more", [this] {
        Hide();
        if (CMainInterface* main = GetMainInterface())
            main->ShowUserMessageFullWindow(true);
    });
}

void CMessageTipWindow::RequestUserMessages()
{
    if (is_complete_)
        messages_.RequestUserMessages(1, [this](const auto& page) { OnUserMessagesResponse(page); });
}

void CMessageTipWindow::OnUserMessagesResponse(const std::optional<login::UserMessagePage>& page)
{
    if (page && !page->results.empty())
        LoadUserMessages(page->results);
    else if (page)
        messages_.ShowInstead(L"STRID_EMPTY_MESSAGES");
    else if (messages_.GetList().GetItems().empty())
        messages_.ShowInstead(L"STRID_NETWORK_FAILED");
}

void CMessageTipWindow::LoadUserMessages(const CMessageList::Messages& messages)
{
    ui::ListBox& list = messages_.GetList();
    list.RemoveAll();
    for (const CMessageList::Messages& group : CMessageList::GroupByDate(messages)) {
        auto* box = new CSystemMessageGroupBox;
        list.Add(box);
        box->SetGroupData(group);
    }
    list.SetScrollPosY(0);
    messages_.ShowList();
}
