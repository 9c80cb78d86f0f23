#include "ZQClient/frame/notices/MessageFullWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/ui/cards/SystemMessageGroupBox.h"

void CMessageFullWindow::InitWindow()
{
    if (!messages_.Find(GetRoot(), [this] { LoadNextPage(); }))
        return;
    pages_.has_more = true;
    When(messages_.GetList(), ui::EventType::ScrollChange, [this] {
        if (messages_.GetList().GetScrollPos().cy > 0)
            LoadMoreAtEnd();
    });
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [this] { End(Cancelled); }); // the next page would be another viewer's
    LoadNextPage();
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
    if (!pages_.has_more || messages_.IsLoading())
        return;
    const ui::ListBox& list = messages_.GetList();
    if (list.GetScrollPos().cy >= list.GetScrollRange().cy)
        LoadNextPage();
}

void CMessageFullWindow::LoadNextPage()
{
    messages_.Load(pages_.count + 1, [this](const auto& page) { LoadUserMessages(page); });
}

void CMessageFullWindow::LoadUserMessages(const login::UserMessagePage& page)
{
    const auto before = static_cast<std::ptrdiff_t>(pages_.entries.size());
    pages_.Add(page.results,
               [](const login::UserMessage& message) { return std::pair(message.id, message.createTime); });
    if (page.results.empty() && page.isEnd) { // more may lie behind one that is only empty
        pages_.has_more = false;
        if (before > 0)
            Append(L"messages_end");
    }
    const std::vector<CMessageList::Messages> groups =
        CMessageList::GroupByDate({pages_.entries.begin() + before, pages_.entries.end()});
    for (const CMessageList::Messages& group : groups) {
        auto* box = new CSystemMessageFullGroupBox;
        messages_.GetList().Add(box);
        box->SetGroupData(group);
        if (&group != &groups.back())
            Append(L"messages_line");
    }
}

void CMessageFullWindow::Append(const wchar_t* class_name)
{
    auto* label = new ui::Label;
    label->SetName(class_name);
    messages_.GetList().Add(label);
    label->ApplyClass(class_name);
}
