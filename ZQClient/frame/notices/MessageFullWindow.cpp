#include "ZQClient/frame/notices/MessageFullWindow.h"

#include "ZQClient/ui/cards/SystemMessageGroupBox.h"

void CMessageFullWindow::InitWindow()
{
    if (!messages_.Find(GetRoot()) || !FindParts(GetRoot(), {{L"loading_box", loading_box_}}))
        return;
    When(messages_.GetList(), ui::EventType::ScrollChange, [this] {
        if (messages_.GetList().GetScrollPos().cy > 0)
            LoadMoreAtEnd();
    });
    RequestUserMessages(1);
}

// A list that is at its end, or too short to scroll, does not move.
LRESULT CMessageFullWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_MOUSEWHEEL && static_cast<std::int16_t>(wParam >> 16) < 0)
        LoadMoreAtEnd();
    return CSheetWindow::HandleMessage(message, wParam, lParam);
}

void CMessageFullWindow::LoadMoreAtEnd()
{
    if (messagesLoading || messagesEndReached)
        return;
    const ui::ListBox& list = messages_.GetList();
    if (list.GetScrollPos().cy >= list.GetScrollRange().cy)
        RequestUserMessages(messagePage + 1);
}

void CMessageFullWindow::RequestUserMessages(int page)
{
    messagePage = page;
    messagesLoading = true;
    loading_box_->SetVisible(
        messages_.RequestUserMessages(page, [this](const auto& answer) { OnUserMessagesResponse(answer); }));
}

void CMessageFullWindow::OnUserMessagesResponse(const std::optional<login::UserMessagePage>& page)
{
    loading_box_->SetVisible(false);
    messagesLoading = false;
    if (page && !page->results.empty())
        return LoadUserMessages(page->results);

    messagesEndReached = page && page->isEnd;
    if (messagePage == 1)
        messages_.ShowInstead(messagesEndReached ? L"STRID_EMPTY_MESSAGES" : L"STRID_NETWORK_FAILED");
    else if (messagesEndReached)
        Append(L"messages_end");
    if (!messagesEndReached)
        --messagePage; // it is asked for again
}

void CMessageFullWindow::LoadUserMessages(const CMessageList::Messages& messages)
{
    const std::vector<CMessageList::Messages> groups = CMessageList::GroupByDate(messages);
    for (const CMessageList::Messages& group : groups) {
        auto* box = new CSystemMessageFullGroupBox;
        messages_.GetList().Add(box);
        box->SetGroupData(group);
        if (&group != &groups.back())
            Append(L"messages_line");
    }
    messages_.ShowList();
}

void CMessageFullWindow::Append(const wchar_t* class_name)
{
    auto* label = new ui::Label;
    label->SetName(class_name);
    messages_.GetList().Add(label);
    label->ApplyClass(class_name);
}
