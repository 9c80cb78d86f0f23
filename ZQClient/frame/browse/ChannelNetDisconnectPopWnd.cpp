#include "ZQClient/frame/browse/ChannelNetDisconnectPopWnd.h"

#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/controls/Button.h"

namespace {

constexpr int kLongestText = 1024;
constexpr int kAroundTexts = 40;
constexpr int kHeight = 34;

} // namespace

void CChannelNetDisconnectPopWnd::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"label1", reason_}, {L"label2", action_}}))
        return;
    WhenClicked(GetRoot(), L"refresh", [this] {
        ShowWindow(false, false);
        if (try_again)
            try_again();
    });
}

void CChannelNetDisconnectPopWnd::Explain(const wchar_t* text_id)
{
    if (!action_)
        return;
    reason_->SetTextId(text_id);
    SetInitSize(FitLabelToText(*reason_, kLongestText).cx + FitLabelToText(*action_, kLongestText).cx + kAroundTexts,
                kHeight);
}
