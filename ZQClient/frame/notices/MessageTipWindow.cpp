#include "ZQClient/frame/notices/MessageTipWindow.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/cards/SystemMessageGroupBox.h"

void CMessageTipWindow::InitWindow()
{
    is_complete_ = messages_.Find(GetRoot(), [this] { RequestUserMessages(); });
    WhenClicked(GetRoot(), L"more", [this] {
        Hide();
        if (CMainInterface* main = GetMainInterface())
            main->ShowUserMessageFullWindow(true);
    });
}

void CMessageTipWindow::RequestUserMessages()
{
    if (is_complete_)
        messages_.Load(1, [this](const auto& page) { LoadUserMessages(page.results); });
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
}
