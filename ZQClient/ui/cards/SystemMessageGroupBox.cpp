/*
 * Lays out one group of messages: a time and, below it, a label for each message that has text.
 * GetLook supplies skin file, label width and gap, so a subclass changes the look without touching
 * the filling. SetGroupData clears the box first and can be called again.
 */
#include "ZQClient/ui/cards/SystemMessageGroupBox.h"

#include "ZQClient/data/login/LoginStruct.h"

bool CSystemMessageGroupBox::CustomInit()
{
    SetAttribute(L"height", L"auto");
    return BuildSkin(GetLook().file, {{L"message_time", message_time_}, {L"message_list", message_list_}});
}

void CSystemMessageGroupBox::ResetContent()
{
    if (!IsBuilt())
        return;
    message_time_->SetText({});
    message_list_->RemoveAll();
}

bool CSystemMessageGroupBox::SetGroupData(const std::vector<login::UserMessage>& messages)
{
    // No messages counts as success and leaves the old content; messages for a box not yet built
    // give false.
    if (messages.empty() || !IsBuilt())
        return messages.empty();
    ResetContent();
    // The first message lends its time to the whole group.
    message_time_->SetUTF8Text(messages.front().createTimeStr);
    for (const login::UserMessage& message : messages)
        if (!message.content.empty())
            message_list_->Add(CreateMessageLabel(message));
    return true;
}

ui::Label* CSystemMessageGroupBox::CreateMessageLabel(const login::UserMessage& message) const
{
    auto* label = new ui::Label;
    label->ApplyAttributeList(
        LR"(name="message" keyboard="true" height="auto" borderround="16,16" bkcolor="#0AFFFFFF" )"
        LR"(normaltextcolor="white65" textpadding="8,8,8,8" font="system_12" )"
        LR"(linelimit="false" singleline="false")");
    label->SetFixedWidth(GetLook().label_width);
    label->SetMargin({0, GetLook().above_label, 0, 0});
    label->SetUTF8Text(message.content);
    return label;
}
