#include "ZQClient/frame/notices/MessageButton.h"

#include "ZQClient/frame/notices/MessageFullWindow.h"
#include "ZQClient/frame/notices/MessageTipWindow.h"
#include "ZQClient/ui/windows/Skin.h"

CMessageButton::CMessageButton(ui::Control& button) : button_(button)
{
    WhenClicked(button_, [this] {
        if (tip_)
            tip_->Hide();
        MarkSeen();
        ShowUserMessageFullWindow(true);
    });
    When(button_, ui::EventType::MouseHover, [this] {
        ShowMessageTipWindow();
        MarkSeen();
    });
}

void CMessageButton::MarkSeen()
{
    button_.SetStateImage(ui::kNormal, L"main/icon/empty_msg_normal.png");
}

void CMessageButton::ShowMessageTipWindow()
{
    if (!tip_)
        tip_ = new CMessageTipWindow;
    const bool was_shown = tip_->IsShown();
    if (tip_->ShowUnder(button_) && !was_shown)
        tip_->RequestUserMessages();
}

bool CMessageButton::ShowUserMessageFullWindow(bool show)
{
    if (full_ && !show)
        full_->End(CDialogWindow::Cancelled);
    if (full_ || !show)
        return true;
    auto* window = new CMessageFullWindow;
    if (window->Open(nullptr, ToWeakCallback([this](int) { full_ = nullptr; }), {.name = L"ZQClientFullMessageWindow"}))
        full_ = window;
    return full_ != nullptr;
}
